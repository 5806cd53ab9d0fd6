/*
 * Grays and darkens an area of a screen. A pixel goes from its nearest palette index through the
 * gray table, then through a row of the shade table, and the resulting index is looked up in the
 * screen's palette. A cache per thread keeps results for colours already met. `prepare` has to run
 * before `darker`, since it fills the tables and allocates the slots.
 */
#include "ui/frontend-renderer/grayed-shade.h"

#include <algorithm>
#include <vector>

#include "present/colour-tables.h"
#include "ui/frontend-renderer/focus-glow.h"
#include "ui/frontend-renderer/screen-resources.h"

namespace zq::ui::frontend_renderer {
namespace {

using GrayTable = std::array<u8, 256>;

constexpr std::size_t shade_bytes = 32 * 256, level = 12;

GrayTable build_gray_table(const PaletteBytes& palette) {
  GrayTable table{};
  present::DisplayContext display;
  display.gray_table = table.data();
  display.flags = present::gray_table_present;
  present::build_gray_table(display, present::palette_from_bytes(palette));
  return table;
}

// What the tables make of each colour, kept from frame to frame: screens have few colours and change seldom.
struct Shade {
  PaletteBytes palette{}, gray_palette{};
  std::vector<u8> table;
  GrayTable gray{};
  struct Slot {
    u32 key = 0;  // the colour and a bit that is always set
    u8 index = 0;
  };
  std::vector<Slot> slots;

  void prepare(const PaletteBytes& colours, const PaletteBytes& for_gray, const std::vector<u8>& shade) {
    // Cached results depend on both palettes and the shade table, so a change in one of them
    // empties the slots. Empty slots also mark the first call, when the comparisons mean nothing
    // yet.
    if (!slots.empty() && palette == colours && gray_palette == for_gray && table == shade) return;
    // Has to compare before the next line overwrites gray_palette.
    if (slots.empty() || gray_palette != for_gray) gray = build_gray_table(for_gray);
    palette = colours, gray_palette = for_gray, table = shade;
    slots.assign(4096, {});
  }
  const u8* darker(const u8* colour) {
    const u32 key = 1u << 24 | static_cast<u32>(colour[0] << 16 | colour[1] << 8 | colour[2]);
    Slot& slot = slots[key * 0x9E3779B1u >> 20];
    if (slot.key != key) {
      const std::size_t index = gray[nearest_index(palette, colour)];
      // The upper half of the indices uses row 11 and the lower half row 12: index 200 reads byte
      // 3016, index 100 byte 3172.
      slot = {key, table[(index > 127 ? level - 1 : level) * 256 + index]};
    }
    return &palette[slot.index * std::size_t{4}];
  }
};

}  // namespace

void gray_and_shade(Surface& surface, const Rect32& rect, const ScreenResources& screen) {
  // The background's own palette goes first for the colours, but the gray table is built from the
  // game's palette where there is one.
  const PaletteBytes* palette = screen.background.palette ? &*screen.background.palette
                                : screen.game_palette     ? &*screen.game_palette
                                                          : nullptr;
  if (!palette || screen.shade.size() != shade_bytes) return;
  thread_local Shade shade;
  shade.prepare(*palette, screen.game_palette ? *screen.game_palette : *palette, screen.shade);
  const Rect32 area = clip_to(surface, rect);
  for (i32 y = area.top; y <= area.bottom; ++y) {
    u8* row = &surface.pixels[static_cast<std::size_t>(y) * surface.width * 3];
    for (i32 x = area.left; x <= area.right; ++x) std::copy_n(shade.darker(row + x * 3), 3, row + x * 3);
  }
}

}  // namespace zq::ui::frontend_renderer
