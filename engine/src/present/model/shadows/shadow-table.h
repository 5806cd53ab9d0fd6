// Shadow table: how dark the shadows of units are, which fade as the view is zoomed out.
#pragma once

#include "present/surface.h"

namespace zq::present::model {

struct ModelDisplay;

inline constexpr i32 full_level = 64;
f32 shadow_strength(f32 zoom);  // 1 at full size, down to 0 at a quarter
i32 shadow_level(f32 zoom);     // the same from `full_level` to 0

using ColourMarks = std::array<bool, 256>;
void note_shadow_colours(const Sprite* sprite, ColourMarks& colours);  // marks those that the sprite draws with

class ShadowTable {
 public:
  // A blend table of 256 rows in which the marked colours are weaker; null at full strength or none, and without the
  // display's own table. Builds only when something changed.
  const u8* prepare(const ModelDisplay& display, i32 level, const ColourMarks& colours);
  u64 builds() const { return builds_; }

 private:
  std::vector<u8> table_, source_;
  Palette palette_{};
  ColourMarks colours_{};
  i32 level_ = 0;
  u64 builds_ = 0;
};

}  // namespace zq::present::model
