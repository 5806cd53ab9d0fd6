#include "ui/frontend-renderer/focus-glow.h"

#include <algorithm>

namespace zq::ui::frontend_renderer {
namespace {

constexpr std::size_t table_bytes = 32 * 256;
constexpr i32 greyed_level = 12;
constexpr struct {
  i32 distance;
  i32 level;
} rings[] = {{1, 31}, {2, 28}, {3, 24}, {4, 19}, {5, 13}, {6, 6}};

u8* pixel_at(Surface& surface, i32 x, i32 y) {
  return &surface.pixels[(static_cast<std::size_t>(y) * surface.width + static_cast<u32>(x)) * 3];
}

// What the table makes of colours, kept while it draws: neighbours are mostly alike.
class ShadedColours {
 public:
  ShadedColours(const PaletteBytes& palette, std::span<const u8> row) : palette_(palette), row_(row) {}

  const u8* of(const u8* colour) {
    const u32 key = static_cast<u32>(colour[0] << 16 | colour[1] << 8 | colour[2]) + 1;
    Slot& slot = slots_[(key * 0x9E3779B1u) >> 22];
    if (slot.key != key) slot = {key, row_[nearest_index(palette_, colour)]};
    return &palette_[slot.index * std::size_t{4}];
  }

 private:
  struct Slot {
    u32 key = 0;
    u8 index = 0;
  };
  const PaletteBytes& palette_;
  std::span<const u8> row_;
  std::array<Slot, 1024> slots_{};
};

}  // namespace

u8 exact_index(const PaletteBytes& palette, const u8* colour) {
  for (std::size_t i = 0; i < 256; ++i) {
    if (std::equal(colour, colour + 3, &palette[i * 4])) return static_cast<u8>(i);
  }
  return 0;
}

u8 nearest_index(const PaletteBytes& palette, const u8* colour) {
  i32 least = INT32_MAX;
  std::size_t nearest = 0;
  for (std::size_t i = 0; i < 256 && least; ++i) {
    i32 difference = 0;
    for (std::size_t c = 0; c < 3; ++c) {
      const i32 d = palette[i * 4 + c] - colour[c];
      difference += d * d;
    }
    if (difference >= least) continue;
    least = difference;
    nearest = i;
  }
  return static_cast<u8>(nearest);
}

void draw_focus_glow(Surface& surface, const Rect32& gadget, const Rect32& panel, const PaletteBytes& palette,
                     std::span<const u8> light) {
  const Rect32 area = clip_to(surface, panel);
  for (const auto& ring : rings) {
    const Rect32 r{gadget.left - ring.distance, gadget.top - ring.distance, gadget.right + ring.distance,
                   gadget.bottom + ring.distance};
    const auto row = light.subspan(static_cast<std::size_t>(ring.level) * 256, 256);
    const auto brighten = [&](i32 x, i32 y) {
      if (x < area.left || x > area.right || y < area.top || y > area.bottom) return;
      const u8 lit = row[exact_index(palette, pixel_at(surface, x, y))];
      put_pixel(surface, x, y, &palette[lit * std::size_t{4}]);
    };
    for (i32 x = r.left; x <= r.right; ++x) brighten(x, r.top), brighten(x, r.bottom);
    for (i32 y = r.top; y <= r.bottom; ++y) brighten(r.left, y), brighten(r.right, y);
  }
}

void shade(Surface& surface, const Rect32& rect, const PaletteBytes& palette, std::span<const u8> table) {
  if (table.size() != table_bytes) return;
  ShadedColours shaded{palette, table.subspan(greyed_level * 256, 256)};
  const Rect32 area = clip_to(surface, rect);
  for (i32 y = area.top; y <= area.bottom; ++y) {
    for (i32 x = area.left; x <= area.right; ++x) put_pixel(surface, x, y, shaded.of(pixel_at(surface, x, y)));
  }
}

}  // namespace zq::ui::frontend_renderer
