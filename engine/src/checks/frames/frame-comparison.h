// Frame comparison: how far two pictures of the same moment lie apart.
#pragma once

#include <array>
#include <filesystem>
#include <span>
#include <string>

#include "present/world/viewport.h"

namespace zq::app {

using FramePicture = present::world_renderer::Surface;

struct Area {
  i32 x = 0, y = 0, width = 0, height = 0;

  bool contains(i32 column, i32 row) const { return column >= x && column < x + width && row >= y && row < y + height; }
  Area grown(i32 margin) const { return {x - margin, y - margin, width + 2 * margin, height + 2 * margin}; }
  Area times(i32 factor) const { return {x * factor, y * factor, width * factor, height * factor}; }
  Area within(u32 frame_width, u32 frame_height) const;
};
inline Area whole_area(const FramePicture& frame) {
  return {0, 0, static_cast<i32>(frame.width), static_cast<i32>(frame.height)};
}

inline std::array<u8, 3> colour_at(const FramePicture& frame, i32 x, i32 y) {
  const u8* pixel = &frame.pixels[(static_cast<std::size_t>(y) * frame.width + static_cast<std::size_t>(x)) * 3];
  return {pixel[0], pixel[1], pixel[2]};
}

struct FrameComparison {
  u32 most = 0;    // of any channel; 255 for frames of different sizes
  f64 mean = 0;    // of all channels
  u64 pixels = 0;  // that were compared
  u64 differing = 0;

  void add(const FrameComparison& other);
};
FrameComparison compare(const FramePicture& presented, const FramePicture& reference, const Area& area,
                        const Area& left_out);

struct MaskedFrameComparison {
  FrameComparison beside, under;  // where the mask is 0, and where it is not
};
MaskedFrameComparison compare_masked(const FramePicture& presented, const FramePicture& reference, const Area& area,
                                     const Area& left_out, std::span<const u8> mask);

// Around all pixels of `within` in which the pictures differ; empty when there are none.
Area changed_area(const FramePicture& a, const FramePicture& b, const Area& within);

FramePicture enlarged(const FramePicture& frame, u32 factor);  // each pixel becomes a block

void write_png(const std::filesystem::path& path, const FramePicture& frame);  // throws std::runtime_error
std::string zoom_text(f32 zoom);                                               // "2.5", "4"

}  // namespace zq::app
