// The folder chooser under the pointer and the keys.
#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

#include "ui/folder-chooser/chooser-model.h"
#include "ui/game-files/sheet-parts.h"

namespace zq::ui::folder_chooser {
namespace {

constexpr f32 press_radius = 22;  // points

// A scale of zero or less counts as 1, so the callers can divide by the result.
f32 scale_of(const Layout& layout) { return layout.sheet.scale > 0 ? layout.sheet.scale : 1; }
i32 radius_of(const Layout& layout) { return static_cast<i32>(std::lround(press_radius * scale_of(layout))); }
i32 max_scroll_of(const Layout& layout) { return std::max(layout.sheet.max_scroll, 0); }

const HitBox* box_of(const Layout& layout, const Target& target) {
  // Takes the first box with this target, so two controls must not share both kind and index.
  const auto box = std::find_if(layout.hit_boxes.begin(), layout.hit_boxes.end(),
                                [&](const HitBox& hit) { return hit.target == target; });
  return box == layout.hit_boxes.end() ? nullptr : &*box;
}

// Scrolls just far enough for the whole control to stand inside its clip; a control without a clip
// does not scroll and is left alone. When it sticks out at both ends, its top wins.
void scroll_into_view(const Layout& layout, UiState& state, const Target& target) {
  const HitBox* box = box_of(layout, target);
  if (!box || box->clip.height <= 0) return;
  const auto points = [&](i32 pixels) {
    // Rounds up, or the last pixels would stay hidden: 10 pixels at a scale of 1.5 make 7 points,
    // not 6.
    return static_cast<i32>(std::ceil(static_cast<f32>(pixels) / scale_of(layout)));
  };
  const i32 above = box->clip.y - box->rect.y;
  const i32 below = box->rect.y + box->rect.height - box->clip.y - box->clip.height;
  if (above > 0) {
    scroll(layout, state, -points(above));
  } else if (below > 0) {
    scroll(layout, state, points(below));
  }
}

// Where a control would lie if all that scrolls were unrolled.
i32 unrolled_top(const Layout& layout, const UiState& state, const HitBox& box) {
  const auto pixels = [&](i32 points) {
    return static_cast<i32>(std::lround(static_cast<f32>(points) * scale_of(layout)));
  };
  const Rect& view = layout.sheet.scroll_view;
  // What scrolls has been moved up by the scroll, so adding that back gives its place at scroll 0.
  if (box.clip.height > 0) return box.rect.y + pixels(std::clamp(state.scroll, 0, max_scroll_of(layout)));
  // A fixed control under the view goes behind the end of the unrolled list. With a view from 100
  // to 300 and 300 pixels to scroll, a button at 310 counts as 610, so rows still hidden come
  // before it on the way down.
  const bool below_view = view.height > 0 && box.rect.y >= view.y + view.height;
  return below_view ? box.rect.y + pixels(max_scroll_of(layout)) : box.rect.y;
}

// Finds the place in the focus order of the best control in the direction (dx, dy), or nothing
// when none lies that way. Needs state.focus to be a valid place, which press_key sees to.
std::optional<i32> nearest_in_direction(const Layout& layout, const UiState& state, i32 dx, i32 dy) {
  const HitBox* from = box_of(layout, layout.focus_order[static_cast<std::size_t>(state.focus)]);
  if (!from) return {};
  const i32 from_top = unrolled_top(layout, state, *from);
  std::optional<i32> nearest;
  i64 best = 0;
  for (std::size_t i = 0; i < layout.focus_order.size(); ++i) {
    const HitBox* box = box_of(layout, layout.focus_order[i]);
    if (!box || static_cast<i32>(i) == state.focus) continue;
    const i32 top = unrolled_top(layout, state, *box);
    // Twice the way from middle to middle.
    const i64 right = i64{2} * (box->rect.x - from->rect.x) + box->rect.width - from->rect.width;
    const i64 down = i64{2} * (top - from_top) + box->rect.height - from->rect.height;
    const i64 along = right * dx + down * dy;
    const bool same_row = top < from_top + from->rect.height && top + box->rect.height > from_top;
    // Left and right stay among controls that overlap the present one in height; up and down may
    // go to any column.
    if (along <= 0 || (dx != 0 && !same_row)) continue;
    const i64 across = dx != 0 ? std::abs(down) : std::abs(right);
    // A step sideways costs double. Going down from a 100 by 40 control at (0, 0), one of the same
    // size at (0, 50) scores 100, while one at (60, 45) scores 90 + 2 * 120 = 330 and loses. On
    // equal scores the earlier control stays.
    const i64 score = along + 2 * across;
    if (nearest && score >= best) continue;
    nearest = static_cast<i32>(i);
    best = score;
  }
  return nearest;
}

void move_focus(const Layout& layout, UiState& state, Key key) {
  const i32 count = static_cast<i32>(layout.focus_order.size());
  std::optional<i32> focus;
  switch (key) {
    case Key::up:
      focus = nearest_in_direction(layout, state, 0, -1);
      break;
    case Key::down:
      focus = nearest_in_direction(layout, state, 0, 1);
      break;
    case Key::left:
      focus = nearest_in_direction(layout, state, -1, 0);
      break;
    case Key::right:
      focus = nearest_in_direction(layout, state, 1, 0);
      break;
    case Key::next:
      focus = (state.focus + 1) % count;
      break;
    default:
      // Only Key::previous gets here, as press_key deals with the other keys itself. Adding count
      // keeps the remainder from going negative: from 0 of 5 it goes to 4.
      focus = (state.focus + count - 1) % count;
  }
  if (!focus) return;
  state.focus = *focus;
  scroll_into_view(layout, state, layout.focus_order[static_cast<std::size_t>(*focus)]);
}

}  // namespace

// The filter lets disabled controls be hit as well, so a press on one isn't passed on to a usable
// neighbour; press_up turns it down.
Target hit_test(const Layout& layout, Point point, i32 radius) {
  const HitBox* box =
      game_files::pressed_box(std::span{layout.hit_boxes}, point, radius, [](const HitBox&) { return true; });
  return box ? box->target : Target{};
}

// Remembers the box by its number, not by a pointer, because the layout may be built anew before
// the release. The target it returns can be that of a disabled control.
Target press_down(const Layout& layout, UiState& state, Point point) {
  state.pressed = -1;
  state.focus_shown = false;
  const Target target = hit_test(layout, point, radius_of(layout));
  if (target) state.pressed = static_cast<i32>(box_of(layout, target) - layout.hit_boxes.data());
  return target;
}

// Answers a target only when the release hits the same enabled control as the press, so sliding
// off cancels. The press is forgotten in every case.
Target press_up(const Layout& layout, UiState& state, Point point) {
  const i32 pressed = std::exchange(state.pressed, -1);
  // The layout may have fewer boxes now than when the press began.
  if (pressed < 0 || pressed >= static_cast<i32>(layout.hit_boxes.size())) return {};
  const HitBox& box = layout.hit_boxes[static_cast<std::size_t>(pressed)];
  if (!box.enabled || hit_test(layout, point, radius_of(layout)) != box.target) return {};
  const auto place = std::find(layout.focus_order.begin(), layout.focus_order.end(), box.target);
  if (place != layout.focus_order.end()) state.focus = static_cast<i32>(place - layout.focus_order.begin());
  return box.target;
}

Target press_key(const Layout& layout, UiState& state, Key key) {
  if (key == Key::back) {
    // Back works only where the layout has a control for it: the browser has one, the starting
    // list has none.
    constexpr Target back{TargetKind::back, 0};
    return box_of(layout, back) ? back : Target{};
  }
  if (key == Key::page_up || key == Key::page_down) {
    const f32 page = static_cast<f32>(layout.sheet.scroll_view.height) / scale_of(layout);
    // A page is the height of the scrolling view in points, and at least 1 so that the key still
    // moves something in a tiny view.
    const i32 step = std::max(static_cast<i32>(std::lround(page)), 1);
    scroll(layout, state, key == Key::page_up ? -step : step);
    return {};
  }
  if (layout.focus_order.empty()) return {};
  const bool in_range = state.focus >= 0 && state.focus < static_cast<i32>(layout.focus_order.size());
  if (!state.focus_shown || !in_range) {  // the first key only shows where the player is
    if (!in_range) state.focus = 0;
    state.focus_shown = true;
    scroll_into_view(layout, state, layout.focus_order[static_cast<std::size_t>(state.focus)]);
    return {};
  }
  if (key == Key::activate) return layout.focus_order[static_cast<std::size_t>(state.focus)];
  move_focus(layout, state, key);
  return {};
}

void scroll(const Layout& layout, UiState& state, i32 points) {
  // Adds in 64 bits, so that a large step can't overflow before it is clamped.
  state.scroll = static_cast<i32>(std::clamp<i64>(i64{state.scroll} + points, 0, max_scroll_of(layout)));
}

// A focus past the end goes back to the first control, or to -1 when none can be used. Scrolling
// by 0 clamps the old scroll to the new limit.
void keep_in_range(const Layout& layout, UiState& state) {
  const i32 count = static_cast<i32>(layout.focus_order.size());
  if (state.focus >= count) state.focus = count > 0 ? 0 : -1;
  scroll(layout, state, 0);
}

}  // namespace zq::ui::folder_chooser
