/*
 * Widens the options panel for a match, copies a page's controls into the space gained, and steps
 * the bar of light over it. The panel is extended first, because merging centres the page in the
 * "PANEL" control that extending provides. The bar keeps its position in `OptionsLightbar` between
 * frames, and each step returns the shapes to draw.
 */
#include "ui/frontend/options-frame.h"

#include <algorithm>

namespace zq::ui::frontend {
namespace {

constexpr i16 column_width = 128, page_width = 150;
// `head_end` is 128 + 150 - 1, the last column of tabs and page together.
constexpr i32 head_step = 21, head_end = 277, fade_step = 6, last_row = 479;

}  // namespace

void options_extend_panel_for_game(Panel& frame) {
  Control& header = frame.controls[0];
  header.width = static_cast<i16>(header.width + page_width);
  Control* place = panel_control(frame, "PANEL") ? nullptr : panel_append(frame, ControlType::frame, "PANEL");
  if (!place) return;
  place->x = column_width;
  place->y = 0;
  place->width = static_cast<i16>(header.width - column_width);
  place->height = header.height;
  place->active = 1;
}

void options_merge_realtime_panel(Panel& frame, const Panel& page) {
  const Control& header = page.controls[0];
  i32 right = header.x, down = header.y;
  if (Control* place = panel_control(frame, "PANEL")) {
    place->active = 0;
    right = place->x + (place->width - header.width) / 2;
    down = place->y + (place->height - header.height) / 2;
  }
  // Starts at 1, because the page's own header isn't copied; its position or the centring is added
  // to each control instead. A page 130 wide in a place at 128 that is 150 wide moves right by
  // 138.
  for (i16 i = 1; i <= page.last && frame.last + 1 < std::ssize(frame.controls); ++i) {
    Control& control = frame.controls[static_cast<std::size_t>(++frame.last)];
    control = page.controls[static_cast<std::size_t>(i)];
    control.x = static_cast<i16>(control.x + right);
    control.y = static_cast<i16>(control.y + down);
  }
  frame.dirty = 1;
}

LightbarStep options_lightbar_step(OptionsLightbar& bar) {
  LightbarStep step;
  if (!bar.running) return step;
  step.visible = true;
  if (const i32 before = bar.head; before < head_end) {
    bar.head = std::min(before + head_step, head_end);
    step.finished = bar.head == head_end;
    step.crossing = before < bar.target && bar.head > bar.target;
  }
  // The head's edge rises by 6 rows a step on the way to the target and sinks again after it,
  // never below 0.
  bar.fade = bar.head < bar.target ? bar.fade + fade_step : std::max(bar.fade - fade_step, 0);
  const i32 top = bar.edge - bar.fade;
  if (bar.head > bar.target) {
    if (bar.head < head_end) ++bar.head;
    step.moving = {{{bar.target, bar.edge}, {bar.head, top}, {bar.head, last_row}, {bar.target, last_row}}};
  } else {
    // Before the target the shape lies between the head and the last column of the tabs; after it,
    // between the target and the head.
    step.moving = {{{bar.head, top}, {column_width - 1, bar.edge}, {column_width - 1, last_row}, {bar.head, last_row}}};
  }
  step.fixed = {{{1, 1}, {bar.target, 1}, {bar.target, bar.band_bottom}, {1, bar.band_bottom}}};
  return step;
}

}  // namespace zq::ui::frontend
