// RGB bridge: lets drawing in palette colours work on a picture of full colours.
//
// A part of the frame is offered as an 8-bit canvas. What is drawn there goes back into the frame; all other pixels
// keep their full colour. The canvas may be coarser than the frame, and single regions of it finer, for smooth edges.
#pragma once

#include "present/surface.h"

namespace zq::present::model {

struct RgbFrame {
  u8* data = nullptr;  // red, green, blue
  u32 width = 0, height = 0;
  u32 stride = 0;  // bytes from row to row
};

// Colours that were looked up before, by their hash.
struct ColourCache {
  std::vector<u32> keys;
  std::vector<u8> values;
  void clear();
};

// What the frame shows before anything is drawn on it, as colours and as their first indices in the palette. Both have
// a frame's width and height, without gaps. It spares looking the colours up.
struct KnownGround {
  const u8* colours = nullptr;
  const u8* indices = nullptr;
};

struct RgbBridge {
  Surface canvas;                                // draw here what was opened
  std::vector<u8> canvas_pixels, shadow_pixels;  // the second as the first was before anything was drawn
  std::vector<u8> tile_flags;                    // of 32 x 32 canvas pixels: 1 its grid holds, 2 it is open,
                                                 // 4 the frame shows the known ground there
  std::vector<u32> dirty_tiles;                  // those that are open
  u32 tiles_x = 0, tiles_y = 0;

  // The places of the frame that the canvas reads, with their colours as last seen.
  std::vector<u8> rgb_grid, index_grid;
  i32 column_count = 0, row_count = 0;
  std::vector<i32> column_of, row_of;                    // of each canvas pixel
  std::vector<std::size_t> column_offsets, row_offsets;  // bytes in the frame
  bool contiguous = false;                               // canvas columns are neighbours in the frame
  bool exact = false;                                    // a canvas pixel is a frame pixel
  std::array<u8, 256> canonical{};                       // the first index of each colour
  bool layout_ready = false;
  u64 mapped_pixels = 0;  // colours that were looked up

  RgbFrame frame;
  Rect32 rect;
  f32 scale = 1;  // frame pixels to the canvas pixel
  Palette palette{};
  std::vector<u32> exact_keys;  // the palette's own colours
  std::vector<u8> exact_values;
  ColourCache cache;
  u32 generation = 0;  // counts the palettes
  KnownGround ground;  // of this frame; used where a canvas pixel is a frame pixel
};

// A slice of the canvas that one thread draws on its own.
struct BridgeBand {
  Surface canvas;
  i32 first_row = 0, end_row = 0;              // of the canvas
  i32 frame_first_row = 0, frame_end_row = 0;  // that it writes
  std::vector<u32> dirty_tiles;
  ColourCache cache;  // empty: it uses the bridge's
  u32 generation = 0;
  u64 mapped_pixels = 0;
};

// A part of the canvas at `factor` times its resolution.
struct SampledRegion {
  Surface surface;
  std::vector<u8> pixels, base, as_filled;
  i32 x0 = 0, y0 = 0, x1 = -1, y1 = -1;  // on the canvas
  u32 factor = 1;
};

// For each frame: begin, then open, draw and end as often as needed. `rect` is inclusive and in frame pixels, all other
// rectangles are in canvas pixels.
void bridge_begin(RgbBridge& bridge, const RgbFrame& frame, const Rect32& rect, f32 scale, const Palette& palette,
                  const KnownGround& ground = {});
void bridge_open(RgbBridge& bridge, const Rect32& rect);  // the canvas clips to it from then on
void bridge_end(RgbBridge& bridge);                       // writes back all that was opened
void bridge_open_sampled(RgbBridge& bridge, SampledRegion& region, const Rect32& rect, u32 factor);
void bridge_end_sampled(const RgbBridge& bridge, const SampledRegion& region);
u8 bridge_index(RgbBridge& bridge, u8 red, u8 green, u8 blue);  // the nearest colour
// For each index the first one of the same colour.
std::array<u8, 256> first_indices(const Palette& palette);

// Cuts the canvas into bands that may be drawn at the same time. All but one need colours of their own.
i32 bridge_split(RgbBridge& bridge, i32 requested, std::vector<BridgeBand>& bands);
void bridge_band_colours(const RgbBridge& bridge, BridgeBand& band);
void bridge_open(RgbBridge& bridge, BridgeBand& band, const Rect32& rect);
void bridge_end(RgbBridge& bridge, BridgeBand& band);
// The frame's rows of this band now show the known ground and nothing else.
void bridge_show_ground(RgbBridge& bridge, BridgeBand& band);
// Before something is drawn on the frame itself: what was opened there is written back. `rect` is in frame pixels.
void bridge_release(RgbBridge& bridge, BridgeBand& band, const Rect32& rect);
void bridge_open_sampled(RgbBridge& bridge, BridgeBand& band, SampledRegion& region, const Rect32& rect, u32 factor);
void bridge_end_sampled(const RgbBridge& bridge, const BridgeBand& band, const SampledRegion& region);
u8 bridge_index(RgbBridge& bridge, BridgeBand& band, u8 red, u8 green, u8 blue);
void bridge_join_band(RgbBridge& bridge, BridgeBand& band);

}  // namespace zq::present::model
