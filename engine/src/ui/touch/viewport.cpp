/*
 * Turns points into pixels and works out the areas the HUD is arranged in. Everything rests on
 * `unit`, the pixels in one point, which shrinks on small screens so that a minimum of points
 * still fits. `phone_geometry` gives the fixed lines of the phone layout, and the rail's capacity
 * and the ring's area are taken from it so that they agree. Positions are worked out for the right
 * hand; `handed` mirrors them.
 */
#include "ui/touch/viewport.h"

#include <algorithm>
#include <cmath>

namespace zq::ui::touch_hud {

f32 Viewport::unit() const {
  // In points; a ring fits between the bars.
  constexpr f32 least_width = 330, least_height = 307, least_with_panels = 346;
  const f32 wanted = scale > 0 ? scale : 1;
  const Rect safe = safe_area();
  // An empty area would make the unit 0 or less, and `centred` divides by it.
  if (empty(safe)) return wanted;
  if (!phone) return std::min(wanted, static_cast<f32>(safe.height) / least_with_panels);
  // With a scale of 3 and a safe area 614 pixels high, 614 / 307 gives 2 pixels a point, if the
  // width allows as much.
  return std::min({wanted, static_cast<f32>(safe.width) / least_width, static_cast<f32>(safe.height) / least_height});
}

i32 Viewport::pt(f32 points) const { return static_cast<i32>(std::lround(points * unit())); }

i32 Viewport::centred(i32 from, i32 to, i32 size) const {
  // The margin is cut to whole points. At 2 pixels a point, 20 pixels in 0 to 105 start at 42, not
  // 42.5. A size larger than the space starts before `from`.
  return from + pt(std::floor(static_cast<f32>(to - from - size) / unit() * 0.5f));
}

Rect Viewport::safe_area() const {
  return {insets.left, insets.top, width - insets.left - insets.right, height - insets.top - insets.bottom};
}

Rect Viewport::field() const {
  // The larger of inset and panel counts, not their sum, as both are measured from the same edge.
  const i32 x = std::max(insets.left, side_width), y = std::max(insets.top, top_bar_height);
  return {x, y, width - insets.right - x, height - std::max(insets.bottom, bottom_bar_height) - y};
}

Rect Viewport::handed(const Rect& rect) const {
  if (!left_handed || empty(rect)) return rect;
  const Rect used = phone ? safe_area() : field();
  // Swaps the distances to the two sides: in an area from 0 to 1000, a rectangle at 900 that is 60
  // wide goes to 40. Doing it twice gives the first place again.
  return {used.x + right(used) - right(rect), rect.y, rect.width, rect.height};
}

Viewport viewport_of(const display_layout::MatchLayout& layout, f32 control_scale, bool phone, bool left_handed) {
  return {.width = layout.canvas_width,
          .height = layout.canvas_height,
          .scale = control_scale * static_cast<f32>(layout.density > 0 ? layout.density : 1),
          .insets = layout.insets,
          .phone = phone,
          .left_handed = left_handed,
          .side_width = layout.side_width,
          .top_bar_height = layout.top_bar_height,
          .bottom_bar_height = layout.bottom_bar_height,
          .picture_right = layout.frame_width};
}

PhoneGeometry phone_geometry(const Viewport& view, bool banner) {
  const Rect inner = grown(view.safe_area(), -view.pt(8));
  const i32 button = view.pt(44);
  PhoneGeometry g;
  g.column_x = inner.x;
  g.column_right = inner.x + view.pt(104);
  g.menu = {right(inner) - button, inner.y, button, button};
  g.pause = {g.menu.x - view.pt(4) - button, inner.y, button, button};
  g.rail_x = right(inner) - view.pt(64);
  g.rail_top = inner.y + button + view.pt(8);
  g.strip_bottom = inner.y + view.pt(28);
  // The band under the strip is 36 points high with a banner and 28 with just a hint.
  g.below_banner = g.strip_bottom + view.pt(4) + view.pt(banner ? 36 : 28);
  g.bottom_row = bottom(inner) - button;
  return g;
}

u8 rail_capacity(const Viewport& view) {
  if (!view.phone) return 0;
  const i32 room = bottom(view.safe_area()) - view.pt(8) - phone_geometry(view, false).rail_top, gap = view.pt(4);
  // The last button needs no gap, so one is added to the room: at one pixel a point, 188 + 4 over
  // 48 gives 4. More than 7 are never answered.
  return static_cast<u8>(std::clamp((room + gap) / std::max(1, view.pt(44) + gap), 0, 7));
}

Rect radial_area(const Viewport& view) {
  if (!view.phone) return view.field();
  const Rect safe = view.safe_area();
  const PhoneGeometry g = phone_geometry(view, false);
  const i32 x = g.column_right + view.pt(12), y = g.strip_bottom + view.pt(8);
  // Mirrored here, unlike the whole field of a tablet, which mirroring would leave unchanged. A
  // narrow screen gives size 0, not a negative one.
  return view.handed({x, y, std::max(0, g.rail_x - view.pt(12) - x), std::max(0, bottom(safe) - y)});
}

}  // namespace zq::ui::touch_hud
