// Card draw mask: the pixels of a frame that the graphics card draws in its own way, and not as the processor would.
#pragma once

#include <span>
#include <vector>

#include "checks/frames/frame-comparison.h"

namespace zq::present::world_renderer {
struct FogGrid;
}

namespace zq::app {

struct WorldDrawList;

// A byte for each pixel of a frame.
struct FrameMask {
  u32 width = 0, height = 0;
  std::vector<u8> marks = std::vector<u8>(std::size_t{width} * height);

  void mark(const Area& area);
  void mark_line(i32 x0, i32 y0, i32 x1, i32 y1, i32 radius);  // nothing when an end is far outside
  bool touches(const Area& area) const;
};
FrameMask enlarged(const FrameMask& mask, u32 factor);  // each pixel becomes a block

// `quads` count from the battlefield's corner; `scale` is the frame's pixels to one of the map.
std::vector<u8> card_draw_mask(const WorldDrawList& list, const present::world_renderer::FogGrid& fog,
                               std::span<const Area> quads, const Area& battlefield, f32 scale, u32 width, u32 height);

}  // namespace zq::app
