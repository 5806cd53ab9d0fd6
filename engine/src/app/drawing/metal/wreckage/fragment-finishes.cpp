/*
 * Chooses a material for a shard by going from its original piece to the bound replacement piece,
 * and there to the largest solid surface of the fitting kind. If that kind is absent, the other is
 * taken and marked as a fallback. Each way out leaves a reason in the result, for the receipts.
 */
#include "app/drawing/metal/wreckage/fragment-finishes.h"

#include "app/drawing/metal/state.h"

namespace zq::app {
namespace {

namespace render = kry::render;

const render::UnitVisualSurface* largest_surface(const render::UnitVisualPiece& piece, bool tinted) {
  const render::UnitVisualSurface* best = nullptr;
  // Below zero, so that even a box without area can be chosen.
  f32 best_size = -1;
  for (const render::UnitVisualSurface& surface : piece.surfaces) {
    const render::UnitVisualMesh& finest = surface.meshes[0];
    if (surface.tinted != tinted || !finest.mesh || !solid_surface(surface)) continue;
    const auto [dx, dy, dz] = finest.max - finest.min;
    // Half the area of the bounding box: 2 by 3 by 1 gives 6 + 3 + 2 = 11.
    const f32 size = dx * dy + dy * dz + dz * dx;
    // On equal sizes the earlier surface stays.
    if (!std::isfinite(size) || size <= best_size) continue;
    best = &surface;
    best_size = size;
  }
  return best;
}

std::string_view reason_for(const FragmentFinish& finish) {
  if (!finish.fallback) return finish.owner ? "matched-owner" : "matched-structure";
  return finish.owner ? "source-unmarked-replacement-owner" : "source-marked-replacement-structure";
}

}  // namespace

FragmentFinish fragment_finish(MetalState& state, const formats::objects3d::Object& object,
                               const present::model::PreparedPrimitive& primitive) {
  FragmentFinish finish;
  finish.piece_name = object.name;
  // Returns what is filled in so far, so a failure still carries the names already found.
  const auto none = [&](std::string_view reason) {
    finish.reason = reason;
    return finish;
  };
  const auto loose = state.visuals.loose_visuals.find(&object);
  if (loose == state.visuals.loose_visuals.end()) return none("unbound-source-piece");
  finish.owner_name = loose->second.entry->identity.unit_key;
  const auto& pieces = resolve_visual_binding(state, *loose->second.entry)->visual->pieces;
  if (loose->second.piece >= pieces.size()) return none("missing-replacement-piece");

  const bool emblem = primitive.flags & present::model::primitive_logo;
  const render::UnitVisualSurface* surface = largest_surface(pieces[loose->second.piece], emblem);
  if (!surface) surface = largest_surface(pieces[loose->second.piece], !emblem);
  if (!surface) return none("no-eligible-replacement-finish");
  finish.material = surface->material;
  finish.owner = surface->tinted;
  finish.fallback = surface->tinted != emblem;
  finish.surface_name = surface->name;
  finish.reason = reason_for(finish);
  return finish;
}

}  // namespace zq::app
