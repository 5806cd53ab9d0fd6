// From a unit's 3DO model to a scene's instances.
#include "render/visuals/unit-surfaces.h"

#include "render/scene/placement.h"

namespace kry::render {

// Turns a unit's model into what a scene draws. unit_model_identity lists the pieces with their
// sizes, unit_visual_lods makes one shared mesh set for each surface, and unit_surface_instance
// places a single surface in the world. Pieces and surfaces keep the model's order throughout, so
// a mesh set is found by the same two indices as the surface it belongs to.
UnitModelIdentity unit_model_identity(std::string unit_key, std::string source_signature,
                                      const zq::formats::objects3d::Model& model) {
  UnitModelIdentity identity{std::move(unit_key), std::move(source_signature)};
  // The number of a piece is the size of the list before it is added, so the first is 0 and the
  // second 1.
  for (const auto& object : model.objects)
    identity.pieces.push_back({static_cast<std::uint32_t>(identity.pieces.size()), object.name, object.parent,
                               static_cast<std::uint32_t>(object.vertices.size()),
                               static_cast<std::uint32_t>(object.primitives.size())});
  return identity;
}

UnitVisualLods unit_visual_lods(const UnitVisualModel& model) {
  UnitVisualLods pieces;
  for (const UnitVisualPiece& piece : model.pieces) {
    auto& surfaces = pieces.emplace_back();
    for (const UnitVisualSurface& surface : piece.surfaces) {
      const auto& [fine, middle, coarse] = surface.meshes;
      surfaces.push_back(
          std::make_shared<const MeshLods>(MeshLods{{fine.mesh, middle.mesh, coarse.mesh}, model.lod_distances, true}));
    }
  }
  return pieces;
}

unsigned select_unit_visual_lod(const std::array<float, 3>& distances, const Camera& camera, Vec3 point) {
  return select_mesh_lod(distances, camera, point);
}

unsigned select_unit_visual_lod(const UnitVisualModel& model, const Camera& camera, Vec3 point) {
  return select_mesh_lod(model.lod_distances, camera, point);
}

Vec4 palette_tint(std::span<const std::uint8_t> palette, std::uint64_t index) {
  // Adding one lets the last entry lack its fourth byte, which is never read: 1023 bytes still
  // give 256 entries, 1022 only 255. The test also comes before the multiplication, so a huge
  // index cannot wrap around into the palette.
  if (index >= (palette.size() + 1) / 4) return {1, 1, 1, 1};
  const auto entry = palette.subspan(4 * index);
  return {entry[0] / 255.0f, entry[1] / 255.0f, entry[2] / 255.0f, 1};
}

Instance unit_surface_instance(const UnitVisualSurface& surface, const Mat4& piece_world, Vec4 tint,
                               std::uint32_t pick_id) {
  return {.mesh = surface.meshes[0].mesh,
          .model = multiply(piece_world, surface.rest),
          .tint = surface.tinted ? tint : Vec4{1, 1, 1, 1},
          .pick_id = pick_id,
          .material = surface.material};
}

}  // namespace kry::render
