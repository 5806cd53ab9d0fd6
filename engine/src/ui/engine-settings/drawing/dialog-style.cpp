/*
 * Turns small character drawings into marks at compile time and builds the dialog's shared
 * controls from filled rectangles, outlines, blends, marks and boxed text. The functions keep no
 * state: the brush brings the surface, placement and fonts, and the caller passes the look in a
 * small state struct. Later calls paint over earlier ones, so a control goes from its background
 * to its outline and then to its text or knob. Callers that must confine text or rows to a
 * rectangle put the placement from clipped_to into a new brush.
 */
#include "ui/engine-settings/drawing/dialog-style.h"

#include <algorithm>

namespace zq::ui::engine_settings {
namespace {

constexpr u32 dimming = 115;  // of 256

// The literal's closing zero is left out, so the 63 characters of options_ink give 63 pixels.
// Adjacent literals join into one string without row ends, so the row length is known only from
// the width given to the Mark.
template <std::size_t size>
consteval std::array<u8, size - 1> ink(const char (&rows)[size]) {
  std::array<u8, size - 1> pixels{};
  for (std::size_t i = 0; i + 1 < size; ++i) pixels[i] = rows[i] == '#';
  return pixels;
}

constexpr auto options_ink =
    ink("......#.."
        "#########"
        "......#.."
        "........."
        "..#......"
        "#########"
        "..#......");
constexpr auto padlock_ink =
    ink(".###."
        "#...#"
        "#...#"
        "#####"
        "##.##"
        "#####"
        "#####");
constexpr auto choice_arrow_ink =
    ink("#######"
        ".#####."
        "..###.."
        "...#...");
constexpr auto open_arrow_ink =
    ink("....."
        "#####"
        ".###."
        "..#.."
        ".....");
constexpr auto closed_arrow_ink =
    ink(".#..."
        ".##.."
        ".###."
        ".##.."
        ".#...");
constexpr auto small_letters_ink =
    ink("####..##."
        "...#.#..#"
        "..#..#..#"
        ".##..#..#"
        ".#...#..#"
        "#....#.#."
        "####..#.#");
constexpr auto large_letters_ink =
    ink("#####...###."
        "....#..#...#"
        "...#...#...#"
        "...#...#...#"
        "..#....#...#"
        ".#.....#...#"
        ".#.....#.#.#"
        "#......#..#."
        "#####...##.#");

}  // namespace

namespace marks {
// Width times height must equal the number of characters drawn above, as in 9 x 7 = 63; a wrong
// width would shear the picture.
const Mark options{9, 7, options_ink}, padlock{5, 7, padlock_ink}, choice_arrow{7, 4, choice_arrow_ink},
    open_arrow{5, 5, open_arrow_ink}, closed_arrow{5, 5, closed_arrow_ink}, small_letters{9, 7, small_letters_ink},
    large_letters{12, 9, large_letters_ink};
}

void fill(const TextBrush& brush, const SourceRect& rect, const Colour& colour) {
  frontend_renderer::fill_source_rect(brush.surface, brush.placement, rect, colour);
}
void outline(const TextBrush& brush, const SourceRect& rect, const Colour& colour) {
  frontend_renderer::draw_outline(brush.surface, brush.placement, rect, colour);
}
void dim(const TextBrush& brush, const SourceRect& rect) {
  frontend_renderer::blend_source_rect(brush.surface, brush.placement, rect, colour::panel, dimming);
}
void focus_ring(const TextBrush& brush, const SourceRect& rect) {
  // Grows the rectangle by 2 on each side: a control at x 10 with width 20 gets a ring at x 8 with
  // width 24. A clip that ends at the control's edge would cut the ring off.
  outline(brush, {rect.x - 2, rect.y - 2, rect.width + 4, rect.height + 4}, colour::focus);
}
void raise_edge(const TextBrush& brush, const SourceRect& rect) {
  frontend_renderer::draw_bevel(brush.surface, brush.placement, rect, colour::edge_light, colour::edge_dark);
}
void mark(const TextBrush& brush, const Mark& picture, i32 x, i32 y, const Colour& colour) {
  frontend_renderer::draw_mark(brush.surface, brush.placement, picture, x, y, colour);
}

void draw_button(const TextBrush& brush, const SourceRect& rect, std::string_view text, ButtonKind kind,
                 const ButtonState& state, Wording wording) {
  const Colour* ink = nullptr;
  if (kind == ButtonKind::primary) {
    fill(brush, rect, state.held ? colour::accent_held : state.hovered ? colour::accent_light : colour::accent);
    outline(brush, rect, colour::accent_light);
    ink = &colour::on_accent;
  } else {
    // At rest there is no fill, so whatever lies beneath shows through; a caller that needs a
    // plain ground must fill it first.
    if (state.hovered || state.held)
      fill(brush, rect, state.held && kind == ButtonKind::sinking ? colour::band : colour::hover);
    outline(brush, rect, state.hovered ? colour::control_hover : colour::edge);
    ink = state.hovered ? &colour::text : &colour::button_text;
  }
  draw_boxed_text(brush, text, rect, *ink, {.align = Align::centre, .wording = wording});
  if (state.focused) focus_ring(brush, rect);
}

void draw_slider(const TextBrush& brush, const SourceRect& rect, i32 stop, i32 stops, const ControlState& state) {
  constexpr i32 knob_width = 7, narrowest_ticks = 4;
  const SourceRect track{rect.x, rect.y + 4, rect.width, 4};
  fill(brush, track, colour::well);
  outline(brush, track, colour::edge);
  const i32 column = knob_column(rect, stop, stops);
  // Runs from inside the track's outline up to the knob's column, 2 high in the 4 high track.
  fill(brush, {rect.x + 1, rect.y + 5, column - rect.x - 1, 2}, state.locked ? colour::edge : colour::accent);
  // Two stops are the least that can be divided by stops - 1. Ticks closer than 4 are left out: at
  // width 107, 26 stops give 100 / 25 = 4 and are drawn, while 27 give 3 and aren't.
  if (stops >= 2 && (rect.width - knob_width) / (stops - 1) >= narrowest_ticks) {
    for (i32 i = 0; i < stops; ++i) fill(brush, {knob_column(rect, i, stops), rect.y + 12, 1, 2}, colour::edge);
  }
  const SourceRect knob{column - knob_width / 2, rect.y, knob_width, 12};
  fill(brush, knob, state.locked ? colour::control_hover : state.hovered ? colour::accent_light : colour::accent);
  outline(brush, knob, colour::on_accent);
}

void draw_switch(const TextBrush& brush, const SourceRect& rect, bool on, const ControlState& state) {
  fill(brush, rect, colour::well);
  outline(brush, rect, state.hovered ? colour::control_hover : colour::edge);
  const SwitchHalves halves = switch_halves(rect);
  // Both words stay visible and the filled half tells the value; a locked switch that is on loses
  // its accent but keeps its side.
  if (on) {
    fill(brush, halves.on, state.locked ? colour::control_hover : colour::accent);
  } else {
    fill(brush, halves.off, colour::off_selected);
  }
  draw_boxed_text(brush, "OFF", halves.off, on ? colour::dim : colour::text, {.align = Align::centre});
  draw_boxed_text(brush, "ON", halves.on, on ? colour::on_accent : colour::dim, {.align = Align::centre});
}

void draw_scroll_bar(const TextBrush& brush, const ScrollArea& area, const Scrolling& scrolling, bool hovered) {
  fill(brush, area.bar, colour::well);
  outline(brush, area.bar, hovered ? colour::control_hover : colour::edge);
  fill(brush, scroll_thumb(area, scrolling), hovered ? colour::dim : colour::control_hover);
}

void draw_selected_item(const TextBrush& brush, const SourceRect& rect) {
  fill(brush, rect, colour::list_selected);
  fill(brush, {rect.x + 5, rect.y + (rect.height - 8) / 2, 2, 8}, colour::accent);
}

frontend_renderer::Placement clipped_to(const frontend_renderer::Placement& placement, const SourceRect& rect) {
  frontend_renderer::Placement result = placement;
  // An empty clip in the placement stands for no limit, so the rectangle replaces it instead of
  // being intersected with it. An empty result therefore means that nothing is visible, yet
  // drawing with it would be unlimited: callers must test it first.
  result.clip = placement.clip.empty() ? rect : intersection(placement.clip, rect);
  return result;
}

}  // namespace zq::ui::engine_settings
