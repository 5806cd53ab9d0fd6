/*
 * Breaks a scroll bar down into placed pictures: the track from end to end, then the knob on it.
 * Pieces may overlap, so they have to be drawn in the order of the list. An upright knob is
 * stretched to its size, while a lying one is a single picture.
 */
#include "ui/gadgets/lists/slider-pieces.h"

#include <algorithm>

namespace zq::ui::gui_input {
namespace {

std::vector<SliderPiece> stand(const ScrollArea& track, i32 knob_pos, i32 knob_size, const SliderSizes& sizes) {
  const auto& [x, y, w, h] = track;
  std::vector<SliderPiece> pieces{{0, x, y}};
  // A missing picture has size 0, and the loop would never end with a step of 0.
  const i32 step = std::max<i32>(sizes[1].height, 1);
  for (i32 at = y + sizes[0].height; at + step < y + h; at += step) pieces.push_back({1, x, at});
  pieces.push_back({2, x, y + h - sizes[2].height});

  const i32 size = std::min<i32>(h - 6, knob_size), knob_x = x + sizes[2].width / 2 - sizes[3].width / 2;
  // Both edges belong to the knob. With y 0, h 100, size 20 and knob_pos 10 it covers 13 to 32;
  // with knob_pos 90 it stops at 77 to 96.
  const i32 bottom = std::min(y + h - 4, y + knob_pos + size + 2), top = std::min(bottom - size + 1, y + knob_pos + 3);
  const i32 middle = std::max<i32>(sizes[4].height, 1);
  pieces.push_back({3, knob_x, top});
  for (i32 at = top + sizes[3].height; at + middle <= bottom; at += middle) pieces.push_back({4, knob_x, at});
  // One more middle piece, flush with the bottom, fills the gap that whole steps leave.
  pieces.push_back({4, knob_x, bottom - middle + 1});
  pieces.push_back({5, knob_x, bottom - sizes[5].height + 1});
  return pieces;
}

std::vector<SliderPiece> lie(const ScrollArea& track, i32 knob_pos, const SliderSizes& sizes) {
  const auto& [x, y, w, h] = track;
  std::vector<SliderPiece> pieces{{0, x, y}};
  const i32 step = std::max<i32>(sizes[1].width, 1);
  for (i32 at = x + sizes[0].width; at + step < x + w; at += step) pieces.push_back({1, at, y});
  pieces.push_back({2, x + w - sizes[2].width, y});
  pieces.push_back(
      {3, std::min(x + w - sizes[3].width - 3, x + knob_pos + 3), y + sizes[2].height / 2 - sizes[3].height / 2});
  return pieces;
}

}  // namespace

std::vector<SliderPiece> slider_pieces(const ScrollArea& track, i32 knob_pos, i32 knob_size, const SliderSizes& sizes) {
  return track.width < track.height ? stand(track, knob_pos, knob_size, sizes) : lie(track, knob_pos, sizes);
}

}  // namespace zq::ui::gui_input
