// Flat shapes that turn to the camera: beams between two points, and sprites as billboards.
#pragma once

#include <array>
#include <map>
#include <unordered_map>

#include "formats/pictures/gaf.h"
#include "render/scene/scene.h"

namespace zq::app {

struct MetalState;

struct FlatShapes {
  std::shared_ptr<const kry::render::Mesh> beam_mesh;
  std::map<std::array<i32, 4>, std::shared_ptr<const kry::render::Mesh>> quads;  // by size and origin
  // The first for one frame only, since the next may have another picture at the same address.
  std::unordered_map<const formats::gaf::RenderedFrame*, std::shared_ptr<const kry::render::Texture>> by_frame;
  std::unordered_map<u64, std::shared_ptr<const kry::render::Texture>> by_content;
  std::vector<std::size_t> selection_beams;  // rising places in the scene; close-ups leave them out
};

void add_beam(MetalState& state, kry::render::Vec3 from, kry::render::Vec3 to, kry::render::Vec4 colour);
void add_billboard(MetalState& state, const formats::gaf::RenderedFrame& frame, kry::render::Vec3 position);

}  // namespace zq::app
