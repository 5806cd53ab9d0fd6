// From a unit's 3DO model to its prepared surfaces, and from those to a scene's instances.
#pragma once

#include "formats/objects3d.h"
#include "render/packs/units/visual-model.h"
#include "render/scene/camera.h"

namespace kry::render {

UnitModelIdentity unit_model_identity(std::string unit_key, std::string source_signature,
                                      const zq::formats::objects3d::Model& model);

// By piece, then by surface. A level that the pack omits draws nothing.
using UnitVisualLods = std::vector<std::vector<std::shared_ptr<const MeshLods>>>;
UnitVisualLods unit_visual_lods(const UnitVisualModel& model);

unsigned select_unit_visual_lod(const std::array<float, 3>& distances, const Camera& camera, Vec3 point);
unsigned select_unit_visual_lod(const UnitVisualModel& model, const Camera& camera, Vec3 point);

// `palette` has four bytes an entry. White beyond its end.
Vec4 palette_tint(std::span<const std::uint8_t> palette, std::uint64_t index);

// Shows level 0; the caller adds `lods`.
Instance unit_surface_instance(const UnitVisualSurface& surface, const Mat4& piece_world, Vec4 tint,
                               std::uint32_t pick_id);

}  // namespace kry::render
