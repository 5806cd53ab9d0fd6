/*
 * Turns a posed unit into draw instances, along with the triangle and surface counts and the
 * bounds. Matrices and visibility are first sorted from the pose's order into that of the visual's
 * pieces, and then the pieces and the loose draws go through the same emitting step. A unit
 * without a visual gives an empty view.
 */
#include "workbench/review/pose-view.h"

#include <algorithm>

#include "render/visuals/posing.h"
#include "render/visuals/unit-surfaces.h"

namespace kry::workbench {

UnitView pose_view(const UnitModel& unit, const ModelInstance& posed, std::span<const LooseDraw> loose,
                   std::uint64_t detail, render::Vec4 team, bool hidden_parts) {
  UnitView view;
  if (!unit.visual) return view;
  const auto& pieces = unit.visual->pieces;
  // Three levels exist, so a detail of 7 is drawn as 2.
  const std::uint64_t level = std::min<std::uint64_t>(detail, 2);

  thread_local render::PoseScratch scratch;
  render::build_piece_matrices(posed, {}, {}, scratch);
  // A piece that no posed state refers to keeps the identity matrix and stays hidden.
  std::vector<render::Mat4> matrices(pieces.size(), render::identity());
  std::vector<std::uint8_t> visible(pieces.size());
  for (std::size_t i = 0; i < posed.pieces.size(); ++i) {
    const auto& state = posed.pieces[i];
    if (state.object >= pieces.size()) continue;
    matrices[state.object] = render::placed_piece_matrix(scratch.matrices[i], {});
    visible[state.object] = state.flags & zq::sim::model_runtime::piece_visible;
  }

  const auto emit = [&](std::size_t piece, const render::Mat4& matrix) {
    if (piece >= pieces.size()) return;
    for (const auto& surface : pieces[piece].surfaces) {
      const auto& mesh = surface.meshes[level].mesh;
      if (!mesh) continue;
      view.instances.emplace_back(render::unit_surface_instance(surface, matrix, team, 1)).mesh = mesh;
      view.triangles += mesh->indices.size() / 3;
      ++view.surfaces;
    }
  };
  for (std::size_t piece = 0; piece < pieces.size(); ++piece) {
    // `hidden_parts` affects what is drawn here; the bounds below still go by the script's
    // visibility, and loose draws aren't passed to them.
    if (hidden_parts || visible[piece]) emit(piece, matrices[piece]);
  }
  for (const LooseDraw& draw : loose) emit(draw.object, draw.matrix);
  view.bounds = render::posed_visual_bounds(*unit.visual, matrices, level, visible);
  return view;
}

}  // namespace kry::workbench
