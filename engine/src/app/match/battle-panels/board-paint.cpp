/*
 * Paints shades, pictures and text for panels laid out in board units, and converts those units to
 * pixels of the paint target. Everything passes through board_canvas, so a panel keeps its
 * distance from the upper right corner at any text scale. Shading works on palette colours:
 * colours_at_level finds what each index becomes, and the palette index turns the target's RGB
 * pixels into indices and back.
 */
#include "app/match/battle-panels/board-paint.h"

#include <algorithm>
#include <numeric>
#include <optional>

#include "app/core/runtime/runtime.h"
#include "app/drawing/full-tier/world-quads.h"
#include "app/match/hud/overlay-area.h"
#include "app/match/hud/side-column/hud-pages.h"
#include "app/match/hud/side-column/side-hud.h"
#include "present/display-context.h"
#include "present/rectangles.h"
#include "present/text/game-text.h"
#include "ui/frontend-renderer/colours/palette-index.h"
#include "ui/frontend-renderer/picture-drawing.h"
#include "ui/frontend-renderer/text/game-text-drawing.h"

namespace zq::app {
namespace {

using formats::gaf::RenderedFrame;

constexpr i32 right_edge = 640, upper_edge = 32;

ui::frontend_renderer::ScaledText board_text(Runtime& runtime, std::string_view text) {
  return {.font = hud_page(runtime).resources.font, .text = text, .scale = hud_text_scale(runtime)};
}

// Both edges of the part belong to it, and it must lie within the picture, as nothing is checked
// here. Pixels and mask hold one entry per point and are cut alike.
RenderedFrame cut(const RenderedFrame& whole, const Rect32& part) {
  RenderedFrame picture;
  picture.width = static_cast<u16>(part.right - part.left + 1);
  picture.height = static_cast<u16>(part.bottom - part.top + 1);
  for (i32 row = part.top; row <= part.bottom; ++row) {
    // Row 2 of a picture 10 wide, cut from column 3, begins at entry 23.
    const std::ptrdiff_t first = row * whole.width + part.left, end = first + picture.width;
    picture.pixels.insert(picture.pixels.end(), whole.pixels.begin() + first, whole.pixels.begin() + end);
    picture.mask.insert(picture.mask.end(), whole.mask.begin() + first, whole.mask.begin() + end);
  }
  return picture;
}

// What the game's tables make of each colour at that level. Nothing when it lacks the table.
std::optional<std::vector<u8>> colours_at_level(Runtime& runtime, i32 level) {
  const auto& art = hud_page(runtime).resources;
  // The shading gets its tables from the bound display, so one that has just these tables is bound
  // for the moment.
  present::DisplayContext display, *before = present::display_context();
  display.shade_table = art.shade.empty() ? nullptr : const_cast<u8*>(art.shade.data());  // which are only read
  display.light_table = art.light.empty() ? nullptr : const_cast<u8*>(art.light.data());
  present::SurfaceBuffer colours = present::create_surface(256, 1);
  // The surface is a strip in which point i has colour i. After shading, entry i tells what colour
  // i turns into.
  std::iota(colours.storage.begin(), colours.storage.end(), u8{0});
  Rect32 all{0, 0, 255, 0};
  present::bind_display(&display);
  const bool shaded = present::shade_rect_level(&colours.surface, &all, level);
  // The display above lives only in this function. Without this line a pointer to it would stay
  // bound after the return.
  present::bind_display(before);
  return shaded ? std::optional{std::move(colours.storage)} : std::nullopt;
}

ui::frontend_renderer::PaletteIndex& match_palette_index(Runtime& runtime) {
  // One index per thread is kept between calls and set to the current palette each time. Callers
  // share it, so a reference from an earlier call follows the latest palette too.
  thread_local ui::frontend_renderer::PaletteIndex index;
  index.use(hud_look(runtime).palette);
  return index;
}

// Letters of the game's font keep their shades; outline letters have one colour.
void light_up(Runtime& runtime, ui::frontend_renderer::ScaledText& line, ui::frontend_renderer::PaletteBytes& palette,
              u8 highlight) {
  const auto lit = colours_at_level(runtime, highlight);
  if (!lit) return;
  auto& index = match_palette_index(runtime);
  // Outline letters take a single ink: the usual letter colour is looked up in the palette, lit,
  // and turned back into RGB.
  if (ui::frontend_renderer::needs_text_runs(line.text, true)) {
    constexpr u8 usual[3] = {195, 195, 155};
    const u8* ink = index.colour((*lit)[index(usual)]);
    line.ink = Rgb{ink[0], ink[1], ink[2]};
    return;
  }
  // Palette entries are four bytes apart; the three colour bytes are replaced and the fourth
  // stays.
  for (std::size_t i = 0; i < 256; ++i) std::copy_n(index.colour((*lit)[i]), 3, &palette[i * 4]);
}

}  // namespace

CanvasPoint board_canvas(Runtime& runtime, i32 x, i32 y) {
  const i32 scale = hud_text_scale(runtime);
  const auto area = overlay_area_on_picture(runtime);
  // Point (640, 32) falls on the area's upper right corner. At scale 2, x = 600 lies 80 pixels to
  // the left of it.
  return {scale * (x - right_edge) + area.x + area.width, scale * (y - upper_edge) + area.y};
}

void shade_board_rect(Runtime& runtime, const Rect32& rect, i32 level) {
  present::world_renderer::Surface& target = paint_target(runtime);
  // The rectangle includes its right and bottom edges. Adding 1 before scaling and taking 1 pixel
  // off afterwards covers whole units: at scale 2, a rectangle one unit wide fills two pixels.
  const CanvasPoint from = board_canvas(runtime, rect.left, rect.top),
                    to = board_canvas(runtime, std::min(rect.right + 1, right_edge), rect.bottom + 1);
  const Rect32 area = ui::frontend_renderer::clip_to(target, {from.x, from.y, to.x - 1, to.y - 1});
  // When this takes over the shading, the target's pixels must not be shaded a second time below.
  if (paint_world_level(runtime, target, {from.x, from.y, to.x - from.x, to.y - from.y}, level)) return;
  const auto shaded = colours_at_level(runtime, level);
  auto& index = match_palette_index(runtime);
  // Without a table the loop doesn't run and the picture stays as it was. Otherwise each pixel
  // goes from RGB to an index, through the shades, and back to RGB, so results are colours of the
  // palette.
  for (i32 y = area.top; shaded && y <= area.bottom; ++y) {
    u8* row = &target.pixels[static_cast<std::size_t>(y) * target.width * 3];
    for (i32 x = area.left; x <= area.right; ++x)
      std::copy_n(index.colour((*shaded)[index(row + 3 * x)]), 3, row + 3 * x);
  }
}

void draw_board_text(Runtime& runtime, std::string_view text, i32 x, i32 y, i32 width, u8 highlight) {
  auto line = board_text(runtime, text);
  // Characters go from the end until the text fits. The width is in board units, so 119 at scale 2
  // allows 238 pixels. A text of which nothing fits ends up empty.
  while (!line.text.empty() && ui::frontend_renderer::scaled_text_width(line) > width * line.scale)
    line.text = line.text.substr(0, present::last_character_start(line.text));
  // Taken by value, because light_up overwrites the entries for this one text.
  auto palette = hud_look(runtime).palette;
  if (highlight) light_up(runtime, line, palette, highlight);
  auto& target = paint_target(runtime);
  const CanvasPoint at = board_canvas(runtime, x, y);
  ui::frontend_renderer::draw_scaled_text(
      target, line, at.x, at.y, palette,
      {0, 0, board_canvas(runtime, std::min(x + width, right_edge), y).x - 1, static_cast<i32>(target.height) - 1});
}

void draw_board_picture(Runtime& runtime, const RenderedFrame& whole, Rect32 part, const Rect32& rect) {
  const i32 width = rect.right - rect.left + 1, shown = std::min(width, right_edge - rect.left);
  // Leaving here when nothing is shown also keeps the division below from a width of zero.
  if (shown <= 0 || part.right < part.left || part.bottom < part.top) return;
  // The part shrinks in proportion to what is shown, rounded up to whole columns. If 56 of 112
  // units are shown, a part 30 columns wide keeps (30 * 56 - 1) / 112 + 1 = 15.
  part.right = part.left + ((part.right - part.left + 1) * shown - 1) / width;
  const RenderedFrame picture = cut(whole, part);
  const CanvasPoint from = board_canvas(runtime, rect.left, rect.top),
                    to = board_canvas(runtime, rect.left + shown, rect.bottom + 1);
  ui::frontend_renderer::blit_stretched(paint_target(runtime), picture, from.x, from.y, to.x - from.x, to.y - from.y,
                                        hud_look(runtime).palette);
}

i32 board_text_width(Runtime& runtime, std::string_view text) {
  // Measured in pixels and rounded down to board units, the unit in which callers align text.
  return ui::frontend_renderer::scaled_text_width(board_text(runtime, text)) / hud_text_scale(runtime);
}

}  // namespace zq::app
