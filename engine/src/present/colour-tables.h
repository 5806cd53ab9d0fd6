// Colour tables: what mixing, shading, lighting and greying make of each colour of a palette.
#pragma once

#include "present/display-context.h"

namespace zq::present {

// Each fills the table when the display has it, and answers it; else null.
const u8* build_alpha_table(DisplayContext& context, const Palette& palette);  // [a][b]: half of each
const u8* build_shade_table(DisplayContext& context,
                            const Palette& palette);  // [row][colour]: from black to twice as bright
const u8* build_light_table(DisplayContext& context, const Palette& palette);  // [row][colour]: from the colour on
const u8* build_gray_table(DisplayContext& context, const Palette& palette);
const u8* build_blue_table(DisplayContext& context, const Palette& palette);  // as if under water

// `bytes` are as many as the table has; null is ignored.
void copy_alpha_table(DisplayContext& context, const u8* bytes);
void copy_shade_table(DisplayContext& context, const u8* bytes);
void copy_light_table(DisplayContext& context, const u8* bytes);

enum class TableSource : u8 { file, built, built_for_wrong_size };
TableSource load_session_alpha_table(DisplayContext& context, const Palette& palette, std::span<const u8> file);
TableSource load_session_shade_table(DisplayContext& context, const Palette& palette, std::span<const u8> file);
TableSource load_session_light_table(DisplayContext& context, const Palette& palette, std::span<const u8> file);
void init_session_gray_table(DisplayContext& context, const Palette& palette);
void init_session_blue_table(DisplayContext& context, const Palette& palette);

// What the game has ready in its files; empty where it has nothing.
struct PaletteTableFiles {
  std::span<const u8> alpha, shade, light;
};
std::array<TableSource, 3> load_session_tables(DisplayContext& context, const Palette& palette,
                                               const PaletteTableFiles& files);

// The colours from dark to bright, by the sum of their channels. How equals are ordered decides which of two equally
// near colours is found below.
void sort_palette_by_brightness(const Palette& palette, i32* values, u8* order);
u8 find_nearest_sorted_color(const Palette& palette, const i32* values, const u8* order, i32 red, i32 green, i32 blue);

}  // namespace zq::present
