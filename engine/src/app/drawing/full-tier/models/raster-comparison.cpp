/*
 * Compares two pictures of the same models pixel by pixel and sorts each pixel that either holds
 * into one kind of agreement. Small shifts are told from real differences by looking at the eight
 * neighbours as well. The counts are then held against bounds, as shares or plain numbers.
 */
#include "app/drawing/full-tier/models/raster-comparison.h"

#include <algorithm>
#include <cstdlib>

namespace zq::app::full {
namespace {

bool inside(const ModelRasters& r, i32 x, i32 y) { return x >= 0 && y >= 0 && x < r.width && y < r.height; }
// Four bytes a pixel here, three in the processor's picture: at a width of 10, pixel (3, 2) starts
// at byte 92 here and 69 there. The pixel must be inside.
const u8* card_at(const ModelRasters& r, i32 x, i32 y) {
  return &r.card[static_cast<std::size_t>(y * r.width + x) * 4];
}
const u8* processor_at(const ModelRasters& r, i32 x, i32 y) {
  return &r.processor[static_cast<std::size_t>(y * r.width + x) * 3];
}

// Red, green and blue may each differ by up to 4. Alpha is not compared.
bool match(const u8* one, const u8* other) {
  return std::equal(one, one + 3, other, [](u8 a, u8 b) { return std::abs(a - b) <= 4; });
}

template <class Test>
bool any_around(const ModelRasters& r, i32 x, i32 y, Test&& test) {
  // Walks the block of nine, the pixel itself included: 5 is the one to the right. Places outside
  // the picture are skipped.
  for (i32 i = 0; i < 9; ++i)
    if (const i32 u = x + i % 3 - 1, v = y + i / 3 - 1; inside(r, u, v) && test(u, v)) return true;
  return false;
}

// Answers which counter the pixel belongs to. The first test that fits decides, so the order
// matters: coverage comes before colour, and partly clear card pixels are set apart before colours
// are compared.
u64 ModelRasterComparison::*kind_of(const ModelRasters& r, i32 x, i32 y) {
  using Kinds = ModelRasterComparison;
  if (r.card_holds(x, y) != r.processor_holds(x, y))
    return r.alone(x, y) ? &Kinds::far_coverage : &Kinds::near_coverage;
  const u8 *card = card_at(r, x, y), *processor = processor_at(r, x, y);
  if (card[3] < 255) return &Kinds::shadowed;
  if (match(card, processor)) return &Kinds::same;
  if (any_around(r, x, y,
                 [&](i32 u, i32 v) { return r.processor_holds(u, v) && match(processor_at(r, u, v), card); }) &&
      any_around(r, x, y,
                 [&](i32 u, i32 v) { return card_at(r, u, v)[3] == 255 && match(card_at(r, u, v), processor); }))
    return &Kinds::texel_phase;
  // The picture's own border makes no edge, since pixels beyond it are not looked at.
  const bool edge = any_around(r, x, y, [&](i32 u, i32 v) { return !r.card_holds(u, v) || !r.processor_holds(u, v); });
  return edge ? &Kinds::edge_colour : &Kinds::far;
}

f64 share(u64 part, u64 whole) { return whole ? static_cast<f64>(part) / static_cast<f64>(whole) : 0; }

}  // namespace

// Shadowed pixels are left out of the whole, as their colours were not compared.
f64 ModelRasterComparison::far_share() const { return share(far, same + texel_phase + edge_colour + far); }
f64 ModelRasterComparison::far_coverage_share() const { return share(far_coverage, drawn); }

bool ModelRasters::card_holds(i32 x, i32 y) const { return inside(*this, x, y) && card_at(*this, x, y)[3]; }

// This picture has no alpha, so a pixel is held when it differs from the background at all.
bool ModelRasters::processor_holds(i32 x, i32 y) const {
  return inside(*this, x, y) && !std::equal(background.begin(), background.end(), processor_at(*this, x, y));
}

bool ModelRasters::alone(i32 x, i32 y) const {
  const bool on_card = card_holds(x, y);
  return on_card != processor_holds(x, y) &&
         !any_around(*this, x, y, [&](i32 u, i32 v) { return on_card ? processor_holds(u, v) : card_holds(u, v); });
}

// Each drawn pixel adds to just one kind, so the kinds sum to `drawn`.
ModelRasterComparison compare_model_rasters(const ModelRasters& rasters) {
  ModelRasterComparison counts;
  for (i32 y = 0; y < rasters.height; ++y)
    for (i32 x = 0; x < rasters.width; ++x) {
      if (!rasters.card_holds(x, y) && !rasters.processor_holds(x, y)) continue;
      ++counts.drawn;
      ++(counts.*kind_of(rasters, x, y));
    }
  return counts;
}

// An empty comparison fails. Coverage passes by number or by share: with bounds of 20 and 0.01, 15
// of 500 pass by number and 50 of 10000 by share.
bool within_bounds(const ModelRasterComparison& comparison, const ModelRasterBounds& bounds) {
  const bool covered =
      comparison.far_coverage <= bounds.far_coverage || comparison.far_coverage_share() <= bounds.far_coverage_share;
  return comparison.drawn && covered && comparison.far_share() <= bounds.far_share;
}

}  // namespace zq::app::full
