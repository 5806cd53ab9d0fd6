// Colored instance: a posed model drawn straight onto a picture of full colours. Not called by the engine.
#pragma once

#include <optional>
#include <vector>

#include "present/world/texture-catalog.h"
#include "present/world/viewport.h"
#include "sim/models/model-runtime.h"

namespace zq::present::world_renderer {

struct ClipArea {
  i32 left = 0, top = 0, width = 0, height = 0;
};
struct UnitProjection {
  formats::objects3d::FixedVector3 origin;  // of the unit in the world, 16.16
  i32 map_left = 0, map_top = 0;            // the map pixel in the view's corner
  i32 screen_left = 0, screen_top = 0;      // that corner on the surface
  std::optional<ClipArea> clip;
  f32 scale = 0;  // 0 counts as 1
};
UnitProjection unit_projection_for_viewport(const BattlefieldViewport& view,
                                            const formats::objects3d::FixedVector3& origin);

struct UnitMaterialState {
  bool hold_first_frame = false;  // moving textures stand still
  std::optional<u8> logo;         // the player's emblem
  bool under_construction = false;
  u8 shimmer_colour = 0, shimmer_edge_colour = 0;  // palette indices
  f32 build_progress = 0;                          // what is left: 1 fresh, 0 finished
  u8 outline_colour = 0;
  bool draw_outline = false;  // of each piece's selection
  i32 depth_bias = 0;
  struct FaceCursor {
    u64 object = 0, primitive = 0;
    u16 frame = 0;
  };
  std::vector<FaceCursor> cursors;  // of moving textures that are not at their first frame
  bool shaded = false;
  bool cast_shadow = false;
  i32 shadow_ground = 0;  // height of the ground, 16.16

  u16 cursor_for(u64 object, u64 primitive) const;
};

struct ColoredInstanceReport {
  u64 coloured = 0, textured = 0;  // faces that were drawn
  u64 missing_textures = 0;        // faces that were not
  u64 hidden_pieces = 0;
  std::optional<RenderFailure> failure;
};
// `catalog` may be null. Different threads may draw at the same time.
ColoredInstanceReport render_colored_instance(Surface& surface, const sim::model_runtime::Instance& instance,
                                              const PaletteBytes& palette, const UnitProjection& projection,
                                              const TextureCatalog* catalog, const UnitMaterialState& material);

// From here on no pixel of the thread's picture is darkened twice; 0 ends that.
void begin_shadow_pass(u32 width, u32 height);

}  // namespace zq::present::world_renderer
