/*
 * Fills tables that turn palette indices into the index of the colour nearest to a mixed, shaded,
 * lit, grey or bluish one. Each builder sorts the palette by brightness once, works out the wanted
 * channels for each place in its table and searches the sorted colours near that brightness. The
 * session functions prefer a ready table from a file when its size fits and build one otherwise.
 * Builders and copies write only where the display has both the flag and the memory for a table.
 */
#include "present/colour-tables.h"

#include <algorithm>
#include <cstring>

namespace zq::present {
namespace {

constexpr i32 brightness_window = 40;

// Holds a reference, so the palette must outlive it, and a palette that changes needs a new one:
// the sorted values would no longer fit.
struct NearestColour {
  const Palette& palette;
  std::array<i32, 256> values;
  std::array<u8, 256> order;

  explicit NearestColour(const Palette& from) : palette(from) {
    sort_palette_by_brightness(palette, values.data(), order.data());
  }
  u8 operator()(i32 red, i32 green, i32 blue) const {
    return find_nearest_sorted_color(palette, values.data(), order.data(), red, green, blue);
  }
  u8 scaled(const PaletteEntry& entry, f64 factor) const {
    // The product is cut to a whole number and held at 255: 200 by 1.5 gives 255, 101 by 0.5 gives
    // 50.
    const auto channel = [factor](u8 value) { return std::min(255, static_cast<i32>(value * factor)); };
    return (*this)(channel(entry.red), channel(entry.green), channel(entry.blue));
  }
};

bool has(const DisplayContext& context, u16 bit, const u8* table) { return (context.flags & bit) && table; }

// 32 rows, each brighter than the one before.
const u8* build_rows(const Palette& palette, u8* table, auto factor_of_row) {
  const NearestColour nearest{palette};
  for (std::size_t row = 0; row < 32; ++row) {
    // Asked once for each row in rising order; the shade table's factor adds up from call to call
    // and depends on it.
    const f64 factor = factor_of_row(row);
    for (std::size_t i = 0; i < 256; ++i) table[row * 256 + i] = nearest.scaled(palette[i], factor);
  }
  return table;
}

// The answer speaks of the file alone. With a fitting file it is `file` even when the display
// lacks the table and the copy does nothing.
TableSource load(std::span<const u8> file, std::size_t size, auto copy, auto build) {
  if (file.size() == size) {
    copy(file.data());
    return TableSource::file;
  }
  build();
  return file.empty() ? TableSource::built : TableSource::built_for_wrong_size;
}

}  // namespace

void sort_palette_by_brightness(const Palette& palette, i32* values, u8* order) {
  for (std::size_t i = 0; i < 256; ++i) {
    values[i] = palette[i].red + palette[i].green + palette[i].blue;
    order[i] = static_cast<u8>(i);
  }
  // The order of equals matters, so no library sort can simply stand in. Sums 5, 5, 3 become 3, 5,
  // 5 with the order 2, 1, 0: the swap of the first and last puts index 1 ahead of index 0, where
  // a stable sort would give 2, 0, 1.
  for (std::size_t i = 0; i < 256; ++i) {
    for (std::size_t j = i + 1; j < 256; ++j) {
      if (values[j] >= values[i]) continue;
      std::swap(values[i], values[j]);
      std::swap(order[i], order[j]);
    }
  }
}

u8 find_nearest_sorted_color(const Palette& palette, const i32* values, const u8* order, i32 red, i32 green, i32 blue) {
  const i32 brightness = red + green + blue;
  const i32* const end = values + 256;
  // The values must be in rising order for this search. For a wanted 100, 100, 100 the sum is 300,
  // and entries with sums from 260 to 340 are compared; others are passed over without a look at
  // their channels.
  const i32* at = std::lower_bound(values, end, brightness - brightness_window);
  i32 least = INT32_MAX;
  u8 best = 0;
  for (; at != end && *at <= brightness + brightness_window; ++at) {
    const u8 index = order[at - values];
    const PaletteEntry& entry = palette[index];
    const i32 dr = entry.red - red, dg = entry.green - green, db = entry.blue - blue;
    const i32 distance = dr * dr + dg * dg + db * db;
    // Of equally near colours the first in sorted order stays, because only a smaller distance
    // replaces it.
    if (distance < least) least = distance, best = index;
  }
  // For channels up to 255 a distance is at most 3 * 255 * 255 = 195075, so INT32_MAX still
  // standing means that the window was empty.
  if (least != INT32_MAX) return best;
  return order[at == end ? 0 : at - values];
}

const u8* build_alpha_table(DisplayContext& context, const Palette& palette) {
  if (!has(context, alpha_table_present, context.alpha_table)) return nullptr;
  const NearestColour nearest{palette};
  for (std::size_t a = 0; a < 256; ++a) {
    // The diagonal, as a * 257 is a * 256 + a. A colour mixed with itself keeps its own index; a
    // search might find another index with the same colour.
    context.alpha_table[a * 257] = static_cast<u8>(a);
    // Mixing is the same both ways, so each pair is searched once and written twice: 32640
    // searches for 65280 places.
    for (std::size_t b = 0; b < a; ++b) {
      const PaletteEntry &one = palette[a], &other = palette[b];
      const u8 mixed =
          nearest((one.red + other.red) >> 1, (one.green + other.green) >> 1, (one.blue + other.blue) >> 1);
      context.alpha_table[a * 256 + b] = context.alpha_table[b * 256 + a] = mixed;
    }
  }
  return context.alpha_table;
}

const u8* build_shade_table(DisplayContext& context, const Palette& palette) {
  if (!has(context, shade_table_present, context.shade_table)) return nullptr;
  // Added up row by row, as the game's own tables were.
  return build_rows(palette, context.shade_table, [sum = 0.0](std::size_t) mutable {
    const f64 factor = sum;
    // Row 0 is black and row 31 gets about 2.13. Multiplying by the row instead would round
    // differently, and a channel could then be cut to another whole number.
    sum += 0.06875;
    return factor;
  });
}

const u8* build_light_table(DisplayContext& context, const Palette& palette) {
  if (!has(context, light_table_present, context.light_table)) return nullptr;
  // Row 0 has the factor 1, the colour as it is; row 30 has 2, and row 31 goes slightly beyond.
  return build_rows(palette, context.light_table,
                    [](std::size_t row) { return 1 + static_cast<f64>(row) * (1.0 / 30); });
}

const u8* build_gray_table(DisplayContext& context, const Palette& palette) {
  if (!has(context, gray_table_present, context.gray_table)) return nullptr;
  const NearestColour nearest{palette};
  for (std::size_t i = 0; i < 256; ++i) {
    const i32 mean = (palette[i].red + palette[i].green + palette[i].blue) / 3;
    context.gray_table[i] = nearest(mean, mean, mean);
  }
  return context.gray_table;
}

const u8* build_blue_table(DisplayContext& context, const Palette& palette) {
  if (!has(context, blue_table_present, context.blue_table)) return nullptr;
  const NearestColour nearest{palette};
  // Channels are halved and blue gets 50 more, which stays within a byte at 127 + 50 = 177. For
  // example 200, 100, 60 looks for 100, 50, 80.
  for (std::size_t i = 0; i < 256; ++i)
    context.blue_table[i] = nearest(palette[i].red >> 1, palette[i].green >> 1, (palette[i].blue >> 1) + 50);
  return context.blue_table;
}

void copy_alpha_table(DisplayContext& context, const u8* bytes) {
  if (bytes && has(context, alpha_table_present, context.alpha_table))
    std::memcpy(context.alpha_table, bytes, alpha_table_bytes);
}
void copy_shade_table(DisplayContext& context, const u8* bytes) {
  if (bytes && has(context, shade_table_present, context.shade_table))
    std::memcpy(context.shade_table, bytes, row_table_bytes);
}
void copy_light_table(DisplayContext& context, const u8* bytes) {
  if (bytes && has(context, light_table_present, context.light_table))
    std::memcpy(context.light_table, bytes, row_table_bytes);
}

TableSource load_session_alpha_table(DisplayContext& context, const Palette& palette, std::span<const u8> file) {
  return load(
      file, alpha_table_bytes, [&](const u8* bytes) { copy_alpha_table(context, bytes); },
      [&] { build_alpha_table(context, palette); });
}
TableSource load_session_shade_table(DisplayContext& context, const Palette& palette, std::span<const u8> file) {
  return load(
      file, row_table_bytes, [&](const u8* bytes) { copy_shade_table(context, bytes); },
      [&] { build_shade_table(context, palette); });
}
TableSource load_session_light_table(DisplayContext& context, const Palette& palette, std::span<const u8> file) {
  return load(
      file, row_table_bytes, [&](const u8* bytes) { copy_light_table(context, bytes); },
      [&] { build_light_table(context, palette); });
}
void init_session_gray_table(DisplayContext& context, const Palette& palette) { build_gray_table(context, palette); }
void init_session_blue_table(DisplayContext& context, const Palette& palette) { build_blue_table(context, palette); }

std::array<TableSource, 3> load_session_tables(DisplayContext& context, const Palette& palette,
                                               const PaletteTableFiles& files) {
  // Braces run the three calls from left to right, and callers get the sources in that order:
  // alpha, shade, light. The grey and blue tables have no files and are built each time.
  const std::array sources{load_session_alpha_table(context, palette, files.alpha),
                           load_session_shade_table(context, palette, files.shade),
                           load_session_light_table(context, palette, files.light)};
  init_session_gray_table(context, palette);
  init_session_blue_table(context, palette);
  return sources;
}

}  // namespace zq::present
