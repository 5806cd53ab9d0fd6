/*
 * Finds the detailed replacement for a game model, prepares it on first use and drops it again
 * when no frame asks for it. A model and unit name are registered once, with an identity built
 * from the model file; a second table remembers the answer by definition, refusals included.
 * Resolving turns an entry into a binding of meshes and materials and stamps it with the current
 * frame, which the release step compares with its limit. Entries stay in the cache, so the
 * pointers to them held by the other tables remain good. The bounds for the combat cameras go
 * through the same path and use the original model where there is no replacement.
 */
#include "app/drawing/metal/scene/bindings.h"

#include <cstring>
#include <iostream>

#include "app/core/clocks/loading-phase.h"
#include "app/drawing/metal/state.h"
#include "assets/store/asset-store.h"
#include "base/sha256.h"
#include "data/legacy-defs.h"
#include "present/model/model-renderer.h"
#include "sim/orders/units/unit-spawn.h"
#include "ui/battle-panels/shared-cameras.h"

namespace zq::app {
namespace {

namespace render = kry::render;

// A name that fills its field has no terminating zero, so the length is bounded by the field: four
// characters in a field of four are all taken.
template <std::size_t size>
std::string text_of(const char (&field)[size]) {
  return {field, strnlen(field, size)};
}

std::string model_signature(AssetStore& store, const UnitDef& definition) {
  const std::string model = sim::unit_spawn::base_name(text_of(definition.object_name)).value();
  const auto file = store.read("objects3d/" + model + ".3do");
  return base::sha256::digest_text(base::sha256::digest_of(file.bytes));
}

// The caller must have made sure that there is a visual pack. Null means that the pack has nothing
// for this unit name.
CachedVisual* register_pairing(MetalState& state, AssetStore& store, const UnitDef& definition,
                               const SharedModel& model, bool detached) {
  const std::string name = text_of(definition.unit_name);
  if (!state.materials.unit_visual_pack->has(name)) return nullptr;
  VisualBindings& visuals = state.visuals;
  const std::pair key{model.get(), name};
  if (const auto known = visuals.visual_cache.find(key); known != visuals.visual_cache.end()) return &known->second;

  // Built before the entry is stored, so an exception while the file is read leaves no half-made
  // entry in the cache.
  auto identity = render::unit_model_identity(name, model_signature(store, definition), *model);
  // The entry shares ownership of the model, so the address in its key cannot pass to another
  // model while the entry exists. Map elements do not move, which lets others keep pointers to it.
  CachedVisual& entry = visuals.visual_cache[key] = {model, std::move(identity), nullptr, 0};
  // If one model serves several unit names, its pieces stay with the entry that was registered
  // first.
  for (u32 piece = 0; piece < model->objects.size(); ++piece)
    visuals.loose_visuals.try_emplace(&model->objects[piece], LooseVisual{&entry, piece});
  if (detached) {
    ++state.counters.detached_sources;
    std::cout << "detached source registered: " << name << ", " << model->objects.size()
              << " retained original piece identities" << std::endl;
  }
  return &entry;
}

// The finer levels then begin at distances that no camera comes near.
void skip_finest_levels(render::UnitVisualLods& lods, unsigned levels) {
  // With 2 levels, distances[1] becomes 0.001 and distances[2] 0.002, so level 2 takes over almost
  // at once and the order stays ascending. The meshes are shared and constant, so a changed copy
  // replaces each one.
  if (!levels) return;
  for (auto& piece : lods) {
    for (auto& surface : piece) {
      render::MeshLods coarse = *surface;
      for (unsigned level = 1; level <= levels; ++level) coarse.distances[level] = static_cast<f32>(level) * 0.001f;
      surface = std::make_shared<const render::MeshLods>(std::move(coarse));
    }
  }
}

std::shared_ptr<const VisualBinding> resolve(MetalMaterials& materials, const CachedVisual& entry) {
  const std::string& name = entry.identity.unit_key;
  const LoadingPhase phase{"unit-visual.resolve", true, name};
  // Names the missing material in the error text, which then goes into the exception if the pack
  // refuses the visual.
  const auto material = [&](std::string_view key, std::string& error) {
    SharedMaterial found = bound_material(materials, key);
    if (!found) error = "required unit material is unavailable: " + std::string{key};
    return found;
  };
  std::string error;
  const auto visual = materials.unit_visual_pack->resolve(entry.identity, material, error);
  if (!visual)
    throw UnitVisualFailure("declared unit visual refused for " + name + ": " +
                            (error.empty() ? "replacement did not resolve" : error));
  // The levels are changed in this binding alone; the visual it came from stays as it was.
  VisualBinding binding{entry.model, visual, render::unit_visual_lods(*visual)};
  skip_finest_levels(binding.lods, minimum_native_lod());
  return std::make_shared<const VisualBinding>(std::move(binding));
}

render::UnitVisualBounds replacement_bounds(ModelCaches& scratch, const render::UnitVisualModel& visual,
                                            const render::ModelInstance& instance, render::RotationWords rotation,
                                            render::Vec3 position) {
  render::build_piece_matrices(instance, rotation, {}, scratch.pose);
  // The buffers are reused between calls, so they are reset to the size of this visual. Pieces
  // that the instance does not mention stay hidden.
  scratch.placed_pieces.assign(visual.pieces.size(), render::identity());
  scratch.shown_pieces.assign(visual.pieces.size(), 0);
  for (std::size_t k = 0; k < instance.pieces.size(); ++k) {
    const auto& piece = instance.pieces[k];
    if (piece.object >= visual.pieces.size()) return {};
    // Matrices follow the order of the instance, while the visual is indexed by object number: if
    // piece 0 of the instance has object 3, matrix 0 goes to slot 3. A number beyond the visual's
    // pieces gives up the whole calculation.
    scratch.placed_pieces[piece.object] = render::placed_piece_matrix(scratch.pose.matrices[k], position);
    scratch.shown_pieces[piece.object] = piece.flags & sim::model_runtime::piece_visible;
  }
  return render::posed_visual_bounds(visual, scratch.placed_pieces, 0, scratch.shown_pieces);
}

}  // namespace

CachedVisual* register_visual_model(MetalState& state, AssetStore& store, const UnitDef* definition,
                                    const SharedModel& model, bool detached) {
  if (!definition || !model || !state.materials.unit_visual_pack) return nullptr;
  auto& answers = state.visuals.by_definition;
  const std::pair key{model.get(), definition};
  // A null answer counts as known too, so a refused unit is not looked up again. A known answer
  // also skips the count of detached sources. If registering throws, nothing is stored and the
  // next call tries again.
  if (const auto known = answers.find(key); known != answers.end()) return known->second;
  CachedVisual* entry = register_pairing(state, store, *definition, model, detached);
  return answers[key] = entry;
}

const std::shared_ptr<const VisualBinding>& resolve_visual_binding(MetalState& state, CachedVisual& entry) {
  // Stamped on every request, also when the binding exists already; this is what keeps a visual in
  // use from being released.
  entry.last_used_frame = state.frame_counter;
  if (entry.binding) return entry.binding;
  entry.binding = resolve(state.materials, entry);
  // A binding can be released and resolved many times, but insertion succeeds only once for each
  // name, so the message appears once.
  if (state.visuals.announced_units.insert(entry.identity.unit_key).second)
    std::cout << "Detailed unit visual bound: " << entry.identity.unit_key << ", " << entry.identity.pieces.size()
              << " original pieces, three view-selected mesh levels" << std::endl;
  return entry.binding;
}

const VisualBinding* visual_binding(MetalState& state, AssetStore& store, const UnitDef* definition,
                                    const render::ModelInstance& instance) {
  CachedVisual* entry = register_visual_model(state, store, definition, instance.model, false);
  return entry ? resolve_visual_binding(state, *entry).get() : nullptr;
}

void release_unused_visual_bindings(MetalState& state) {
  constexpr u64 frames_kept = 3;
  // A visual last used in frame 10 is kept through frame 13 and released in frame 14. Adding on
  // the left avoids an unsigned wrap in the first frames. Only the binding goes; the identity
  // stays for the next request.
  for (auto& [key, entry] : state.visuals.visual_cache)
    if (entry.last_used_frame + frames_kept < state.frame_counter) entry.binding.reset();
}

std::optional<VisualSubject> visual_subject(MetalState& state, AssetStore& store, const UnitDef* definition,
                                            const render::ModelInstance& instance, const Unit& unit) {
  constexpr f32 least_radius = 2;
  const VisualBinding* binding = visual_binding(state, store, definition, instance);
  const render::Vec3 position = scene_point({unit.x, unit.y, unit.z});
  const render::RotationWords rotation = present::model::rotation_of(unit);
  const render::UnitVisualBounds bounds =
      binding ? replacement_bounds(state.models, *binding->visual, instance, rotation, position)
              : render::original_visual_bounds(instance, rotation, position, state.models.pose);
  // Without valid bounds there is no box to aim at, and the caller gets nothing instead of a
  // subject.
  if (!bounds.valid) return std::nullopt;
  // Bounds from -3 to 5 give a half extent of 4. Only the radius is raised to the minimum, so a
  // tiny unit keeps its true box.
  return VisualSubject{bounds.center, (bounds.max - bounds.min) * 0.5f, std::max(bounds.radius, least_radius),
                       binding != nullptr};
}

render::Vec4 team_tint(const MetalState& state, u8 team) {
  const auto& colours = ui::hud::kPlayerDotColors;
  // A team number beyond the colour table takes the first colour instead of reading past the end.
  return render::palette_tint(state.palette, colours[team < colours.size() ? team : 0]);
}

}  // namespace zq::app
