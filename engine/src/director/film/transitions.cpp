/*
 * Draws the frames of a transition from the outgoing and the incoming picture. `blend_transition`
 * checks the sizes and turns the step into a fraction, `done` of `all`, which each kind then uses
 * in its own way: fades and dissolves mix the pixels of the whole picture, wipes and checkerboards
 * copy pieces of rows from either picture.
 */
#include "director/film/transitions.h"

#include <algorithm>

namespace zq::media::director {
namespace {

using formats::zqscript::TransitionKind;

struct Blend {
  const u8 *outgoing, *incoming;
  u8* output;
  u64 width, height;
  u64 done, all;  // neither the first frame nor the last is one of the two pictures alone

  // Shares in 256ths.
  void mix(u64 outgoing_share, u64 incoming_share) const {
    // The two shares add up to at most 256, so the largest sum, 256 * 255 + 128 = 65408, fits 16
    // bits. Adding 128 rounds to the nearest: equal shares of 255 and 0 give 128.
    const u8 *a = outgoing, *b = incoming;
    const u16 of_a = static_cast<u16>(outgoing_share), of_b = static_cast<u16>(incoming_share);
    std::transform(a, a + width * height * 3, b, output,
                   [=](u8 x, u8 y) { return static_cast<u8>(static_cast<u16>(of_a * x + of_b * y + 128) >> 8); });
  }
  // Columns `left` to `right` of a row, of which the first `filled` are the new picture's.
  void reveal(u64 row, u64 left, u64 right, u64 filled) const {
    const auto at = [&](u64 column) { return (row * width + column) * 3; };
    // The last cell of a row may be narrower than the others, so the filled part is cut at its
    // right edge.
    const u64 edge = std::min(left + filled, right);
    std::copy(incoming + at(left), incoming + at(edge), output + at(left));
    std::copy(outgoing + at(edge), outgoing + at(right), output + at(edge));
  }
};

// The old picture darkens to black in the first half, then the new one brightens. With three
// frames, `way` is 128, 256 and 384: half the old, black, half the new.
void fade(const Blend& blend) {
  const u64 way = blend.done * 512 / blend.all;
  way < 256 ? blend.mix(256 - way, 0) : blend.mix(0, way - 256);
}

void dissolve(const Blend& blend) {
  const u64 way = blend.done * 256 / blend.all;
  blend.mix(256 - way, way);
}

// The edge moves from left to right: at a width of 1920, three frames put it at 480, 960 and 1440.
void wipe(const Blend& blend) {
  for (u64 row = 0; row < blend.height; ++row) blend.reveal(row, 0, blend.width, blend.done * blend.width / blend.all);
}

// The even cells fill from their left edges, then the odd ones.
void draw_checkerboard(const Blend& blend) {
  const u64 side = checkerboard_cell(static_cast<u32>(blend.height));
  const bool second_half = 2 * blend.done >= blend.all;
  // Each half of the transition fills one colour of cells. With cells of 120 pixels and three
  // frames, the even cells are filled to 60, 120 and 120, the odd ones to 0, 0 and 60.
  const u64 filling = (2 * blend.done - (second_half ? blend.all : 0)) * side / blend.all;
  const u64 filled[2] = {second_half ? side : filling, second_half ? filling : 0};
  for (u64 row = 0; row < blend.height; ++row) {
    for (u64 left = 0; left < blend.width; left += side)
      blend.reveal(row, left, std::min(left + side, blend.width), filled[(row / side + left / side) % 2]);
  }
}

}  // namespace

u32 checkerboard_cell(u32 height) {
  constexpr u32 rows = 9;
  // A height below 9 would give 0, by which the drawing divides and steps.
  return std::max(height / rows, 1u);
}

bool blend_transition(TransitionKind kind, u32 step, u32 count, std::span<const u8> outgoing,
                      std::span<const u8> incoming, u32 width, u32 height, std::span<u8> output) {
  const u64 bytes = u64{width} * height * 3;
  // The first test also refuses a count of 0, for which no step is valid.
  if (step >= count || outgoing.size() != bytes || incoming.size() != bytes || output.size() != bytes) return false;
  // One is added to both, so step 0 of 3 is a quarter of the way and step 2 three quarters.
  const Blend blend{outgoing.data(), incoming.data(), output.data(), width, height, u64{step} + 1, u64{count} + 1};
  switch (kind) {
    case TransitionKind::fade:
      fade(blend);
      return true;
    case TransitionKind::wipe:
      wipe(blend);
      return true;
    case TransitionKind::dissolve:
      dissolve(blend);
      return true;
    case TransitionKind::checkerboard:
      draw_checkerboard(blend);
      return true;
  }
  return false;
}

}  // namespace zq::media::director
