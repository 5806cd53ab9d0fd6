/*
 * Weakens the rows of a blend table so that unit shadows fade while the view zooms out. The zoom
 * gives a level from 0 to 64, the sprites mark the palette indices they draw with, and
 * ShadowTable::prepare then rebuilds the marked rows for that level. It keeps copies of all that
 * it built from, so a call with the same input returns the finished table.
 */
#include "present/model/shadows/shadow-table.h"

#include <algorithm>
#include <cmath>

#include "present/model/model-display.h"

namespace zq::present::model {
namespace {

struct Colour {
  i32 red, green, blue;
};
i32 distance(const PaletteEntry& entry, const Colour& colour) {
  const i32 red = entry.red - colour.red, green = entry.green - colour.green, blue = entry.blue - colour.blue;
  return red * red + green * green + blue * blue;
}
bool same_colour(const PaletteEntry& a, const PaletteEntry& b) {
  return a.red == b.red && a.green == b.green && a.blue == b.blue;
}

// The colour between `below` and what a full shadow makes of it.
u8 weaker(const Palette& palette, u8 dark, u8 below, i32 level) {
  const PaletteEntry &d = palette[dark], &j = palette[below];
  // 32 is half of 64, so the shift rounds. At level 16, from 100 towards 0: (0 + 48 * 100 + 32) >>
  // 6 = 75.
  const auto mix = [level](u8 to, u8 from) { return (level * to + (full_level - level) * from + 32) >> 6; };
  const Colour wanted{mix(d.red, j.red), mix(d.green, j.green), mix(d.blue, j.blue)};
  // The search starts from the nearer end, and only a strictly nearer colour replaces it.
  u8 best = distance(d, wanted) < distance(j, wanted) ? dark : below;
  i32 least = distance(palette[best], wanted);
  for (std::size_t i = 0; i < palette.size() && least; ++i) {
    const i32 other = distance(palette[i], wanted);
    if (other < least) least = other, best = static_cast<u8>(i);
  }
  return same_colour(palette[best], j) ? below : best;
}

}  // namespace

f32 shadow_strength(f32 zoom) {
  if (zoom >= 1) return 1;
  // Written as a negation so that a zoom that is not a number ends here too.
  if (!(zoom > 0.25f)) return 0;
  // Zoom 0.5 gives t = 0.5 and strength 1 - 2 * 0.25 = 0.5, which is level 32.
  const f32 t = std::clamp(-0.5f * std::log2(zoom), 0.0f, 1.0f);
  return std::clamp(1 - (3 - 2 * t) * t * t, 0.0f, 1.0f);
}

i32 shadow_level(f32 zoom) {
  const f32 strength = shadow_strength(zoom);
  if (strength <= 0) return 0;
  if (strength >= 1) return full_level;
  // A partial strength stays within 1 to 63, since prepare returns null for both 0 and 64.
  return std::clamp(static_cast<i32>(std::lround(strength * full_level)), 1, full_level - 1);
}

void note_shadow_colours(const Sprite* sprite, ColourMarks& colours) {
  if (!sprite || (!sprite->pixels && !sprite->child_count)) return;
  if (sprite->compressed || sprite->child_count) {
    colours[0] = true;
    return;
  }
  const std::size_t size = std::size_t{sprite->width} * sprite->height;
  for (std::size_t i = 0; i < size; ++i)
    if (sprite->pixels[i] != sprite->key) colours[sprite->pixels[i]] = true;
}

const u8* ShadowTable::prepare(const ModelDisplay& display, i32 level, const ColourMarks& colours) {
  const u8* alpha = display.context.alpha_table;
  if (level < 1 || level >= full_level || !alpha) return nullptr;
  const std::span<const u8> full{alpha, alpha_table_bytes};
  // The contents are compared and not the pointer, as the display's table may change in place.
  if (level == level_ && colours == colours_ && palette_ == display.palette && std::ranges::equal(full, source_))
    return table_.data();
  source_.assign(full.begin(), full.end());
  table_ = source_;
  palette_ = display.palette;
  colours_ = colours;
  level_ = level;
  for (std::size_t i = 0; i < 256; ++i) {
    // The row is the drawn index and the column the one below. Unmarked rows keep their full
    // strength.
    if (!colours[i]) continue;
    u8* row = &table_[i * 256];
    for (std::size_t below = 0; below < 256; ++below)
      if (row[below] != below) row[below] = weaker(palette_, row[below], static_cast<u8>(below), level);
  }
  ++builds_;
  return table_.data();
}

}  // namespace zq::present::model
