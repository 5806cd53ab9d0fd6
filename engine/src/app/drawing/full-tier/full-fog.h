// The fog of war on the graphics card: grey ground where nobody looks, and black where nobody has been.
#pragma once

#include "app/drawing/full-tier/terrain-plan.h"
#include "present/world/fog-grid.h"

namespace zq::app::full_fog {

using present::world_renderer::FogGrid;
using FogPlacement = full_terrain::TerrainView;  // whose origin is the one that the grid was built for

struct GreyedLevel {
  u8 level = 0;  // of the atlas
  card::Sampling sampling = card::Sampling::nearest;
  f32 weight = 1;
};

// Upper left, upper right, lower left, lower right.
std::array<f32, 4> corner_alphas(u8 bits);
// Of one of several layers that are to cover `alpha` together. `rest`: the weight of those drawn after it.
f32 pass_alpha(f32 alpha, f32 weight, f32 rest);

// What makes the ground lighter or darker as a row of the light or shade table does.
struct LevelQuad {
  card::Colour colour;
  card::Blend blend = card::Blend::alpha;
};
LevelQuad level_quad(i32 level);

// All answer how many quads they took.
u32 append_unseen_terrain(card::CardFrame& frame, const FogGrid& grid, const full_terrain::TerrainAtlas& atlas,
                          std::span<const card::PageHandle> greyed_pages, std::span<const GreyedLevel> levels,
                          const FogPlacement& placement, const card::Destination& to);
u32 append_unseen_dither(card::CardFrame& frame, const FogGrid& grid, const card::Colour& colour,
                         const FogPlacement& placement, const card::Destination& to);
u32 append_unmapped(card::CardFrame& frame, const FogGrid& grid, const card::Colour& colour,
                    const FogPlacement& placement, const card::Destination& to);

}  // namespace zq::app::full_fog
