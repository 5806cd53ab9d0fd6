/*
 * Builds the drawing state kept for one match and keeps it in step with the simulation.
 * match_models returns the kept object while the runtime still points at the same match and
 * otherwise builds a new one, with palette and textures first and the renderer's callbacks after.
 * observe_match_tick compares the world with what was last seen and feeds the motion, shot and
 * debris records from which frames between ticks are drawn. It dereferences the match, so its
 * models must have been made while one was there. The remaining functions load and prepare models,
 * copy out their faces, and drop or count kept pictures.
 */
#include "app/drawing/scene/match-models.h"

#include <algorithm>
#include <cstdio>
#include <exception>

#include "app/core/painting/sprite-files.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/output/window/session-display.h"
#include "app/drawing/scene/motion/unit-poses.h"
#include "app/match/console/match-console.h"
#include "app/match/effects/effect-sprites.h"
#include "app/match/hud/active-palette.h"
#include "app/match/setup/match-content.h"
#include "app/screens/settings/profile-layers.h"
#include "assets/store/asset-store.h"
#include "data/data-warnings.h"
#include "data/mods/mod-profile.h"
#include "formats/decoded.h"
#include "present/colour-tables.h"
#include "sim/match-runtime/land/scenery.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/units/spawn-bridge.h"
#include "sim/match-runtime/units/unit-instance.h"
#include "sim/orders/routes/unit-movement.h"

namespace zq::app {
namespace {

// Leaves the sprite empty unless the first frame is a single plain picture. A frame made of layers
// is refused, and so is one whose pixel count doesn't fit its size: 8 by 4 must come with exactly
// 32 pixels.
void take_shadow_sprite(Runtime& runtime, MatchModels& models) {
  load_effect_archive(runtime);
  const auto* sequence = gaf_sequence(runtime.effect_sprites.make().effects, "shadow");
  const formats::gaf::Frame* frame = formats::gaf::frame_at(sequence, 0);
  if (!frame || !frame->layers.empty() || frame->pixels.size() != std::size_t{frame->width} * frame->height) return;
  // The pixels are copied into the models first because the sprite holds a bare pointer to them.
  // Changing the size of shadow_pixels later would leave that pointer dangling.
  models.shadow_pixels = frame->pixels;
  Sprite& sprite = models.shadow_sprite;
  sprite.width = frame->width;
  sprite.height = frame->height;
  sprite.origin_x = frame->origin_x;
  sprite.origin_y = frame->origin_y;
  sprite.key = frame->transparent;
  sprite.pixels = models.shadow_pixels.data();
}

// Needs models.match to be set. The callbacks capture nothing and get their context through the
// untyped host pointer, so whatever is stored in renderer.host must be a SceneRendererHost;
// planning puts its own there for each draw.
void connect_renderer(Runtime& runtime, MatchModels& models) {
  present::model::ModelRenderer& renderer = models.renderer;
  if (const auto* profile = mod_profile(runtime)) {
    const auto& composite = profile->limits.model_composite;
    renderer.composite_width = composite.width;
    renderer.composite_height = composite.height;
    renderer.fixed_composite = composite.clamp_oversize;
  }
  renderer.world = models.match->state.world.get();
  renderer.host = &models.renderer_host;
  renderer.ground_height = [](void* host, const FixedVec3& position) {
    return static_cast<SceneRendererHost*>(host)->models->match->sample_terrain_height(position.x, position.z);
  };
  renderer.carried_model = [](void* host, const Unit& unit) {
    const SceneRendererHost& scene = *static_cast<SceneRendererHost*>(host);
    // A carried unit must come from the same moment as its carrier: the pose between ticks when
    // that is what is drawn, else the model as the last tick left it.
    return scene.presented ? presented_unit(*scene.models, unit.index) : unit_model(*scene.models, unit.index);
  };
}

// Reaches the kept states in four places: standing units, units in motion, the build preview and
// features. It asks for the models without making them, so releasing or counting before the first
// frame does nothing.
template <class Visit>
void each_model_state(Runtime& runtime, Visit&& visit) {
  MatchModels* models = runtime.match_models.get();
  if (!models) return;
  for (const auto& unit : models->unit_states)
    if (unit) visit(unit->state);
  for (UnitMotion& motion : models->motions)
    if (motion.shown) visit(motion.shown->state);
  visit(models->preview.state);
  if (!runtime.feature_draws) return;
  for (FeatureDraw& feature : runtime.feature_draws.get()->draws)
    if (feature.model) visit(feature.model->state);
}

}  // namespace

MatchModels& match_models(Runtime& runtime) {
  // Two null matches also count as the same, so models made without a match are returned again
  // until one starts.
  if (runtime.match_models && runtime.match_models.get()->match == runtime.match.get())
    return *runtime.match_models.get();
  runtime.match_models.reset();
  MatchModels& models = runtime.match_models.make();
  models.match = runtime.match.get();
  models.palette = load_active_palette(runtime.assets);
  for (std::size_t i = 0; i < models.palette.size(); ++i) {
    const PaletteEntry& entry = models.palette[i];
    // Entries are four bytes apart and three are written: entry 5 fills bytes 20 to 22, and byte
    // 23 keeps its initial value.
    std::ranges::copy(std::array{entry.red, entry.green, entry.blue},
                      models.palette_bytes.begin() + static_cast<std::ptrdiff_t>(i * 4));
  }
  present::model::build_model_display(models.display, models.palette);
  if (const SessionDisplay* session = runtime.session_display.get())  // the game may bring a table of its own
    present::copy_alpha_table(models.display.context, session->display.alpha_table);
  models.library.textures = present::model::load_texture_library(runtime.assets);
  // What follows reads the match's world or serves drawing it. Without a match the caller gets
  // palette, display and textures, but a renderer with no world or callbacks.
  if (!runtime.match) return models;
  connect_renderer(runtime, models);
  // The renderer's own light stays when the console has set none.
  models.renderer.light = console_displays(runtime).light.value_or(models.renderer.light);
  models.feature_unit.state_flags = unit_state::structure | unit_state::on_sonar;  // all see what has sunk
  models.feature_unit.state_flags2 = keeps_depth_plane;
  take_shadow_sprite(runtime, models);
  return models;
}

std::shared_ptr<const formats::objects3d::Model> load_object_model(const AssetStore& assets, const char* what,
                                                                   const std::string& name) {
  if (name.empty()) return nullptr;
  const std::string path = "objects3d/" + name + ".3do";
  try {
    auto model = ui::decoded::require(formats::objects3d::load_3do(assets.read(path).bytes), name);
    // Has to come before the move below, which empties the local model.
    data::warn_of_dropped_faces(path, model);
    return std::make_shared<const formats::objects3d::Model>(std::move(model));
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s %s: %s\n", what, path.c_str(), error.what());
  }
  return nullptr;
}

const present::model::PreparedModel* prepared_unit_model(Runtime& runtime, MatchModels& models,
                                                         const formats::objects3d::Model* model) {
  if (!model) return nullptr;
  if (const auto* known = present::model::find_prepared_model(models.library, model)) return known;
  // The bare pointer is matched by identity to a loaded type, because preparing takes the shared
  // pointer that the type holds.
  for (const auto& type : match_content(runtime).loaded_types)
    if (type.model.get() == model) return present::model::prepare_model(models.library, type.model);
  return nullptr;
}

// The result is 0 for a selectable object and -1 otherwise. An unknown model or an object number
// past the end also gives -1, and then out is left empty.
i32 loaded_match_primitives(Runtime& runtime, const formats::objects3d::Model& model, u32 object,
                            std::vector<sim::effect_particles::PiecePrimitive>& out) {
  out.clear();
  const auto* prepared = prepared_unit_model(runtime, match_models(runtime), &model);
  if (!prepared || object >= prepared->objects.size()) return -1;
  const auto& source = model.objects[object].primitives;
  for (const auto& face : prepared->objects[object].primitives) {
    // A prepared face names its source primitive by index, so the two lists needn't have the same
    // order or length.
    const auto& primitive = source[face.primitive];
    sim::effect_particles::PiecePrimitive& shape = out.emplace_back();
    shape.colour = face.colour;
    shape.kind = static_cast<u32>(primitive.vertices.size());
    std::copy_n(primitive.vertices.begin(), std::min<std::size_t>(shape.kind, std::size(shape.vertices)),
                shape.vertices);
    shape.flags = face.flags;
  }
  return prepared->objects[object].selectable ? 0 : -1;
}

void release_model_images(Runtime& runtime) {
  each_model_state(runtime, [](present::model::ModelState& state) {
    state = {};
    // Planning skips the search for changed pieces on copies between ticks unless this flag is
    // set, so an emptied state has to carry it.
    state.transforms_dirty = true;
  });
}

u32 cached_model_images(Runtime& runtime) {
  u32 count = 0;
  // The comparison adds 1 or 0. A state counts once when it has a body picture, and its shadow
  // picture isn't counted.
  each_model_state(
      runtime, [&count](const present::model::ModelState& state) { count += state.image.sprite.pixels != nullptr; });
  return count;
}

void observe_match_tick(MatchModels& models) {
  sim::match_runtime::Match& match = *models.match;
  const World& world = *match.state.world;
  MatchPresentation& shown = models.presentation;
  const u32 tick = static_cast<u32>(world.game_tick);
  // Units can be added without the tick advancing, so the spawn count is compared as well.
  const bool news = !shown.observed || shown.tick != tick || shown.units != match.spawn->units_so_far;
  // The span changes only when the tick does, so further frames within a tick keep theirs. A first
  // observation has nothing to compare with and spans 1, which is also the least later on.
  if (!shown.observed || shown.tick != tick)
    shown.steps = shown.observed ? std::max(batch_ticks(shown.tick, tick), 1u) : 1;
  shown.observed = true;
  shown.tick = tick;
  shown.units = match.spawn->units_so_far;

  // Slot 0 means no unit. Without news the condition fails at once and the whole pass is skipped.
  for (std::size_t i = 1; news && i < world.unit_count; ++i) {
    const Unit& unit = world.units[i];
    // The list grows only for occupied slots: with 4 entries, a unit in slot 9 makes it 10 long,
    // while free slots past the end are passed over.
    if (i >= models.motions.size()) {
      if (!unit.type_index) continue;
      models.motions.resize(i + 1);
    }
    UnitMotion& motion = models.motions[i];
    // Type 0 marks a free slot. A slot that is free or has no instance gets its motion cleared
    // below, so that its next unit isn't drawn gliding from where the last one stood.
    const auto* runtime = unit.type_index ? &match.spawn->runtimes[i] : nullptr;
    if (runtime && runtime->instance)
      observe_unit(motion, tick, runtime->generation, unit, runtime->instance->model);
    else if (motion.observed)
      motion = {};
  }
  // Shots and debris are observed on every call, news or not. A negative count is taken as none,
  // since the cast would turn it into a huge length.
  const std::span shots{world.projectiles, static_cast<std::size_t>(std::max(world.projectile_count, 0))};
  observe_shots(models.flight, tick, shots);
  observe_debris(models.debris, tick, match.scenery->effects->debris);
}

}  // namespace zq::app
