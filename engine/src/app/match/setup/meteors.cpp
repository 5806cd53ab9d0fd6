/*
 * Drives meteor showers from settings that come from the map's schema or, failing that, from the
 * game's defaults. A reset chooses the settings and readies the state for a new match; steps then
 * launch meteors through hooks that lead back to the match. The state is kept with what is saved
 * and loaded, and chance is drawn from the match itself. Steps and strikes do nothing without a
 * match, but a reset needs one.
 */
#include "app/match/setup/meteors.h"

#include <stdexcept>
#include <string>

#include "app/core/runtime/runtime.h"
#include "app/match/setup/feature-art.h"
#include "app/match/setup/match-content.h"
#include "app/screens/frontend/maps/selected-map.h"
#include "app/screens/saves/save-load-state.h"
#include "assets/store/asset-store.h"
#include "data/data-layout.h"
#include "data/text-keys.h"
#include "sim/match-runtime/land/features.h"
#include "sim/match-runtime/match.h"

namespace zq::app {
namespace {

namespace environment = sim::world_environment;
namespace tdf = formats::tdf;

constexpr i32 no_weapon = 1;  // weapons are counted from 1 here, and the first one stands for none

// A number that is absent reads as 0, which is how complete() later tells that the block lacks it.
environment::MeteorSettings read_settings(const tdf::Block* block) {
  environment::MeteorSettings settings;
  data::defs::set_text(settings.weapon, tdf::find_text(block, "MeteorWeapon"));
  settings.radius = tdf::get_int(block, "MeteorRadius", 0);
  settings.density = static_cast<f32>(tdf::get_double(block, "MeteorDensity", 0));
  settings.duration = static_cast<f32>(tdf::get_double(block, "MeteorDuration", 0));
  settings.interval = static_cast<f32>(tdf::get_double(block, "MeteorInterval", 0));
  return settings;
}

// The weapon is left out on purpose: both callers look at it separately.
bool complete(const environment::MeteorSettings& s) {
  return s.radius != 0 && s.density != 0 && s.duration != 0 && s.interval != 0;
}

// Those that the map has stay where the game has no defaults.
environment::MeteorSettings defaults(const Runtime& runtime, const environment::MeteorSettings& otherwise) {
  const std::string path = data::defs::data_path(data::defs::DataDirectory::gamedata, "meteor.tdf");
  const auto file = runtime.assets.load_file_contents(path);
  if (!file) return otherwise;
  tdf::OwnedDocument document;
  if (!document.parse({reinterpret_cast<const char*>(file->data()), file->size()})) {
    throw std::runtime_error("cannot parse " + path);
  }
  const tdf::Block* block = tdf::find_child(&document.root, "Default");
  if (!block) return otherwise;
  const environment::MeteorSettings settings = read_settings(block);
  if (!tdf::find_value(block, "MeteorWeapon") || !complete(settings))
    throw std::runtime_error("bogus meteor defaults in " + path);
  return settings;
}

// The match's own source of chance, so that the same seed brings the same sky.
i32 next_random(void* user) {
  u32& seed = static_cast<Runtime*>(user)->match->random_lcg;
  // Unsigned arithmetic wraps at 32 bits, and bits 16 to 30 make the answer, from 0 to 32767. A
  // seed of 1 becomes 2745024 and gives 41.
  seed = seed * 214013 + 2531011;
  return static_cast<i32>(seed >> 16 & 0x7FFF);
}

void launch(void* user, i32 weapon, const FixedVec3& position, const FixedVec3& velocity) {
  launch_meteor(*static_cast<Runtime*>(user)->match, weapon, position, velocity, true);
}

}  // namespace

environment::MeteorState& match_meteors(Runtime& runtime) { return runtime.save_load.make().meteors; }

void reset_meteors(Runtime& runtime) {
  environment::MeteorSettings settings = read_settings(schema_section(runtime));
  environment::MeteorState& meteors = match_meteors(runtime);
  const bool wanted = settings.weapon[0] != 0;
  if (!wanted) settings = {};
  // Defaults replace the map's settings whole, not key by key: a map with a weapon and a radius
  // but no density loses both to the defaults. A map without a weapon gets them too, though its
  // showers are switched off.
  if (!wanted || !complete(settings)) settings = defaults(runtime, settings);
  wanted ? environment::enable_meteors(meteors) : environment::disable_meteors(meteors);
  environment::configure_meteors(meteors, settings);
  environment::reset_meteors(meteors, runtime.match->world, {&runtime, nullptr, find_weapon, nullptr});
}

void step_meteors(Runtime& runtime) {
  // Leaving here also leaves the match's random seed as it was.
  if (!runtime.match || runtime.match->world.judged_elsewhere) return;
  environment::step_meteors(match_meteors(runtime), runtime.match->world, {&runtime, next_random, nullptr, launch});
}

void start_meteor_strike(Runtime& runtime) {
  if (!runtime.match) return;
  // The strike may draw chance but gets no launch hook, so through these hooks meteors are
  // launched only by step_meteors.
  environment::start_meteor_strike(match_meteors(runtime), runtime.match->world,
                                   {&runtime, next_random, nullptr, nullptr});
}

}  // namespace zq::app
