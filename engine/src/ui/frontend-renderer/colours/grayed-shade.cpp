/*
 * Recolours an area as gray and darker, using the screen's palettes and shade table. The gray
 * table is kept per thread until the palette changes, then combined with a shade row into a single
 * table that a ColourMap applies.
 */
#include "ui/frontend-renderer/colours/grayed-shade.h"

#include "present/colour-tables.h"
#include "ui/frontend-renderer/colours/colour-map.h"
#include "ui/frontend-renderer/screen-resources.h"

namespace zq::ui::frontend_renderer {
namespace {

using Indices = ColourMap::Indices;

constexpr std::size_t shade_bytes = 32 * 256, level = 12;

Indices build_gray_table(const PaletteBytes& palette) {
  Indices table{};
  present::DisplayContext display;
  display.gray_table = table.data();
  display.flags = present::gray_table_present;
  present::build_gray_table(display, present::palette_from_bytes(palette));
  return table;
}

// Building one takes long, and screens rarely change their palette.
const Indices& gray_table_of(const PaletteBytes& palette) {
  thread_local PaletteBytes built_from{};
  thread_local Indices table = build_gray_table(built_from);
  if (built_from != palette) {
    built_from = palette;
    table = build_gray_table(palette);
  }
  return table;
}

}  // namespace

void gray_and_shade(Surface& surface, const Rect32& rect, const ScreenResources& screen) {
  const PaletteBytes* palette = screen.background.palette ? &*screen.background.palette
                                : screen.game_palette     ? &*screen.game_palette
                                                          : nullptr;
  if (!palette || screen.shade.size() != shade_bytes) return;
  // A copy, because the kept table must stay unshaded for the next call.
  Indices indices = gray_table_of(screen.game_palette ? *screen.game_palette : *palette);
  // Each shade row has 256 entries. Gray index 200 reads row 11, entry 3016, while index 100 reads
  // row 12, entry 3172.
  for (u8& index : indices) index = screen.shade[(index > 127 ? level - 1 : level) * 256 + index];
  // Lives on between calls, so colours already found are reused while palette and table stay the
  // same.
  thread_local ColourMap map;
  map.use(*palette, indices);
  map.apply(surface, rect);
}

}  // namespace zq::ui::frontend_renderer
