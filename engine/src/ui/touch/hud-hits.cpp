// Which control a finger means.
#include <algorithm>

#include "ui/touch/hud-layout.h"

namespace zq::ui::touch_hud {
namespace {

i64 squared(i64 dx, i64 dy) { return dx * dx + dy * dy; }

// Counts from the nearest pixel inside, since right and bottom lie one past the end: with x 10 and
// width 20, p.x 29 gives 0 and 30 gives 1.
i64 squared_distance(const Rect& rect, Point p) {
  return squared(std::max({rect.x - p.x, 0, p.x + 1 - right(rect)}),
                 std::max({rect.y - p.y, 0, p.y + 1 - bottom(rect)}));
}

// The squares of a ring's wedges overlap.
ControlRect nearest_wedge(const Frame& frame, Control kind, Point p) {
  ControlRect best;
  i64 least = INT64_MAX;
  for (const ControlRect& wedge : frame.all()) {
    const i64 distance = squared(middle(wedge.rect).x - p.x, middle(wedge.rect).y - p.y);
    if (wedge.control != kind || !contains(wedge.rect, p) || distance >= least) continue;
    best = wedge;
    least = distance;
  }
  return best;
}

std::optional<ControlRect> nearest_control(const Frame& frame, Point p, i32 slop) {
  std::optional<ControlRect> best;
  // The limit starts at the slop squared, so with slop 10 a point 6 right and 8 below still
  // counts. A negative slop acts as 0.
  i64 least = squared(std::max(slop, 0), 0);
  for (const ControlRect& control : frame.all()) {
    const i64 distance = squared_distance(control.rect, p);
    // Equal distances pass, so of two controls that contain the point the later one, which lies on
    // top, wins.
    if (empty(control.rect) || distance > least) continue;
    best = control;
    least = distance;
  }
  return best;
}

}  // namespace

const ControlRect* Frame::find(Control control, u8 item) const {
  for (const ControlRect& one : all()) {
    if (one.same_as({control, item})) return &one;
  }
  return nullptr;
}

std::optional<ControlRect> hit(const Frame& frame, Point point, i32 slop) {
  if (const auto found = nearest_control(frame, point, slop)) {
    const Control kind = found->control;
    const bool wedge = kind == Control::radial_wedge || kind == Control::build_wedge || kind == Control::group_wedge;
    // A point that is merely within the slop keeps the control found, as nearest_wedge would find
    // no square around it.
    return wedge && contains(found->rect, point) ? nearest_wedge(frame, kind, point) : found;
  }
  // With no sheet open, the hub tells that the order ring is. A point in the sheet but near no
  // control gives nothing.
  const bool outside = empty(frame.sheet) ? frame.find(Control::radial_hub) != nullptr : !contains(frame.sheet, point);
  return outside ? std::optional{ControlRect{Control::dismiss}} : std::nullopt;
}

bool covers(const Frame& frame, Point point) {
  for (const Rect& area : {frame.sheet, frame.banner, frame.placement, frame.hint, frame.minimap, frame.top_bar}) {
    if (contains(area, point)) return true;
  }
  return std::ranges::any_of(frame.all(), [point](const ControlRect& one) { return contains(one.rect, point); });
}

}  // namespace zq::ui::touch_hud
