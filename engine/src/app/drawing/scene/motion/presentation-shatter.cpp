/*
 * Keeps a separate effect world for the fragments of shattered pieces, so that they fly without
 * being added to the match's own effects. `capture_presentation_shatter` takes a debris event,
 * creates that world on first use, brings it up to the event's tick, seeds its random numbers and
 * lets the effect service add the fragments. `advance_presentation_shatter` then moves the world
 * on to the match's tick. Both work only while the models belong to the match in question, and
 * they share the seed and the tick held in `PresentationShatter`.
 */
#include "app/drawing/scene/motion/presentation-shatter.h"

#include <algorithm>

#include "app/core/runtime/runtime.h"
#include "app/core/services/offline-services.h"
#include "app/drawing/scene/match-models.h"
#include "sim/match-runtime/land/effects.h"
#include "sim/match-runtime/land/scenery.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/units/spawn-bridge.h"
#include "sim/match-runtime/units/unit-instance.h"

namespace zq::app {
namespace {

namespace particles = sim::effect_particles;

PresentationShatter& shatter_of(void* user) { return *static_cast<PresentationShatter*>(user); }

// The product and sum wrap at 32 bits, and the new seed is itself the number returned, so the
// order of draws decides each later one.
u32 next_random(PresentationShatter& shatter) { return shatter.seed = shatter.seed * 1'664'525 + 1'013'904'223; }

// The ground is the match's, chance is not.
particles::EffectHost host_of(PresentationShatter& shatter) {
  // The callbacks get `shatter` as their user pointer, so the host must not outlive it.
  particles::EffectHost host;
  host.user = &shatter;
  // Takes bits 16 to 30 of the draw, which gives 0 to 32,767.
  host.random_cosmetic = [](void* user) { return static_cast<i32>(next_random(shatter_of(user)) >> 16 & 0x7FFF); };
  host.grid_height = [](void* user, const FixedVec3& position) {
    // The match's host has its own user pointer, which must be passed on instead of the one
    // received here.
    const particles::EffectHost ground = effect_host(*shatter_of(user).match);
    return ground.grid_height(ground.user, position);
  };
  host.ground_height = [](void* user, const FixedVec3& position) {
    const particles::EffectHost ground = effect_host(*shatter_of(user).match);
    return ground.ground_height(ground.user, position);
  };
  host.synced_rand = [](void* user, u32 bound) {
    // A number is drawn even for a bound of 0, so the sequence moves on by one in either case.
    const u32 value = next_random(shatter_of(user));
    return bound != 0 ? value % bound : 0;
  };
  return host;
}

// Mixes the values byte by byte, lowest byte first, so the seed depends on nothing but the event,
// its tick and number, and the slot's generation. The order and the byte counts are part of the
// result: changing either gives other flights.
u32 seed_of(const sim::unit_effects::Event& event, u32 tick, u64 number, u32 generation) {
  u32 hash = 0x811C9DC5;
  const auto fold = [&hash](u64 value, u32 bytes) {
    for (; bytes > 0; --bytes, value >>= 8) hash = (hash ^ static_cast<u8>(value)) * 0x01000193;
  };
  fold(event.unit.index, 4);
  fold(event.piece, 4);
  fold(tick, 4);
  fold(number, 8);
  fold(generation, 8);
  fold(static_cast<u32>(event.value), 4);
  fold(event.debris_flags, 4);
  return hash;
}

std::unique_ptr<PresentationShatter> new_shatter(sim::match_runtime::Match& match, u32 tick) {
  auto shatter = std::make_unique<PresentationShatter>();
  shatter->match = &match;
  shatter->tick = tick;
  particles::EffectWorld& world = shatter->world;
  std::ranges::copy(match.scenery->effects->fx, world.fx);
  std::ranges::copy(match.scenery->effects->flash_tiers, world.flash_tiers);
  world.lava = match.scenery->effects->lava;
  world.no_sea_level_trigger = match.scenery->effects->no_sea_level_trigger;
  return shatter;
}

// Goes tick by tick, explosions before particles, because both may draw from the same random
// sequence. A tick that is already reached or past changes nothing.
void advance(PresentationShatter& shatter, u32 tick) {
  const particles::EffectHost host = host_of(shatter);
  for (; shatter.tick < tick; ++shatter.tick) {
    particles::tick_explosions(shatter.world, shatter.match->world, host);
    particles::tick_particles(shatter.world, shatter.match->world, host);
  }
}

u32 flying_fragments(const particles::EffectWorld& world) {
  return static_cast<u32>(std::ranges::count_if(world.fragments, &particles::ShatterFragment::in_use));
}

void log_capture(PresentationShatter& shatter, PresentationShatter::Capture capture) {
  constexpr std::size_t longest_log = 64;
  // The caller has checked that the unit has an instance. If the piece isn't found, the piece's
  // fields keep their defaults.
  const sim::model_runtime::Instance& model = shatter.match->instance(capture.event.unit.index)->model;
  if (const auto* piece = model.find_piece(capture.event.piece)) {
    capture.object = piece->object;
    if (piece->object < model.model->objects.size()) capture.name = model.model->objects[piece->object].name;
    capture.piece_origin = piece->origin;
    capture.piece_turn = piece->turn;
  }
  ++shatter.captured;
  shatter.fragments += capture.fragments;
  // Only the log is cut to 64 entries; the two totals above go on counting.
  if (shatter.captures.size() == longest_log) shatter.captures.pop_front();
  shatter.captures.push_back(std::move(capture));
}

// None while nobody looks at the match.
MatchModels* shown_models(const sim::match_runtime::Match* match, MatchModels* models) {
  return models && models->match == match ? models : nullptr;
}

}  // namespace

void capture_presentation_shatter(Runtime& runtime, const sim::unit_effects::Event& event, u32 tick, u64 number) {
  MatchModels* const models = shown_models(runtime.match.get(), runtime.match_models.get());
  const bool shatters =
      event.kind == sim::unit_effects::EventKind::debris && (event.debris_flags & particles::debris_shatter) != 0;
  if (!models || !shatters || !models->match->instance(event.unit.index)) return;
  if (!models->shatter) models->shatter = new_shatter(*models->match, tick);
  PresentationShatter& shatter = *models->shatter;
  // Fragments already in flight must reach the event's tick first, with the old seed. Only then
  // are they counted and the seed replaced, so earlier flights can't disturb the new burst.
  advance(shatter, tick);
  const Unit& unit = models->match->state.units[event.unit.index];
  const u32 generation = models->match->spawn->runtime(unit).generation, before = flying_fragments(shatter.world);
  shatter.seed = seed_of(event, tick, number, generation);
  match_services(runtime).effects.shatter_presentation(event, shatter.world, host_of(shatter));
  // The difference counts what this event added: 40 in use before and 65 after are logged as 25.
  log_capture(shatter, {event,
                        tick,
                        number,
                        generation,
                        flying_fragments(shatter.world) - before,
                        unit.type_index,
                        {unit.x, unit.y, unit.z}});
}

void advance_presentation_shatter(const sim::match_runtime::Match& match, MatchModels* state) {
  MatchModels* const models = shown_models(&match, state);
  if (models && models->shatter) advance(*models->shatter, static_cast<u32>(models->match->world.game_tick));
}

}  // namespace zq::app
