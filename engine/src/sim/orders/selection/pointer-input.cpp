// Pointer input: where the pointer is, what it holds, and which unit and ground lie under it.
#include <algorithm>
#include <array>

#include "base/measures.h"
#include "formats/selection-ground.h"
#include "sim/match-runtime/world-view.h"
#include "sim/orders/routes/unit-movement.h"
#include "sim/orders/selection/gameplay-input.h"

namespace zq::sim::gameplay_input {

namespace {

constexpr i32 origin_x = 128, origin_y = 32;  // screen pixels at which the view begins

// The area bits say where the pointer is; the scroll bits last from the start of a radar scroll
// until end_radar_scroll clears them. `scrolls_with_right` records the button that began it.
enum PointerFlag : u8 {
  over_radar = 1,
  over_battlefield = 2,
  over_map = 4,  // either of them
  radar_locked = 8,
  radar_scrolls = 16,
  scrolls_with_right = 32,
};
enum Key : u8 { control_key = 8 };

bool right_click_interface(const Game& game) { return game.view.interface_mode == 1; }

}  // namespace

// --- The pointer ---

OrderCommand pointer_command(const Game& game) { return static_cast<OrderCommand>(game.view.pointer_command); }
void set_pointer_command(Game& game, OrderCommand command) { game.view.pointer_command = static_cast<u8>(command); }
u8 pointer_flags(const Game& game) { return game.view.pointer_flags; }
// Replaces the whole byte, so a caller must pass `over_map` consistent with the two area bits.
void set_pointer_flags(Game& game, u8 flags) { game.view.pointer_flags = flags; }
FixedVec3 pointer_position(const Game& game) { return game.view.pointer_position; }
void set_pointer_position(Game& game, const FixedVec3& position) { game.view.pointer_position = position; }

// The radar wins over the battlefield unless it is locked; a locked radar counts as not pointed
// at. With both arguments true, flags 0 become 5 (radar and map), while flags 8 become 14 (locked,
// battlefield and map). Scroll bits are kept.
void set_pointer_area(Game& game, bool radar, bool battlefield) {
  u8 flags = game.view.pointer_flags & static_cast<u8>(~over_map);
  if (radar && !(flags & radar_locked)) {
    flags = static_cast<u8>((flags & ~(over_battlefield | radar_locked)) | over_radar);
  } else {
    flags = static_cast<u8>((flags & ~(over_radar | over_battlefield)) | (battlefield ? over_battlefield : 0));
  }
  if (flags & (over_radar | over_battlefield)) flags |= over_map;
  game.view.pointer_flags = flags;
}

// Answers what the press means as a number from 0 to 5, in the order of Outcome, so reordering
// that enum changes the answers. An armed command comes before everything else. Only the radar
// scroll changes state here; disarming, deselecting and giving orders are merely reported.
u8 right_press(Game& game) {
  enum Outcome : u8 { nothing, disarm, look_round, deselect, scroll_radar, give_orders };
  if (pointer_command(game) != OrderCommand::click) return disarm;
  if (right_click_interface(game)) return game.view.pointer_flags & over_map ? give_orders : nothing;
  if (game.view.pointer_flags & over_battlefield) return game.view.key_state & control_key ? look_round : deselect;
  if (!(game.view.pointer_flags & over_radar)) return nothing;
  // Both bits are set so that end_radar_scroll accepts the release of the right button only.
  game.view.pointer_flags |= radar_scrolls | scrolls_with_right;
  return scroll_radar;
}

// Starts a scroll only in the right-click interface and with no command armed. An active scroll, a
// locked radar or mouse look blocks it.
bool start_left_radar_scroll(Game& game) {
  const bool blocked =
      (game.view.pointer_flags & (radar_scrolls | over_battlefield | radar_locked)) || game.view.mouse_look.active;
  if (blocked || pointer_command(game) != OrderCommand::click || !(game.view.pointer_flags & over_radar) ||
      !right_click_interface(game)) {
    return false;
  }
  game.view.pointer_flags |= radar_scrolls;
  return true;
}

// Tests without changing anything. While a command is armed, only a forced scroll with the left
// button passes.
bool can_start_radar_scroll(const Game& game, bool right_button, bool forced) {
  if ((game.view.pointer_flags & (radar_scrolls | over_battlefield | radar_locked)) || game.view.mouse_look.active)
    return false;
  const bool unarmed = pointer_command(game) == OrderCommand::click;
  if (!(game.view.pointer_flags & over_radar) || (!unarmed && (!forced || right_button))) return false;
  // Unforced, the scrolling button is the one that doesn't give orders: the right one in the
  // left-click interface, the left one in the right-click interface.
  return forced || right_button != right_click_interface(game);
}

bool start_radar_scroll(Game& game, bool right_button, bool forced) {
  if (!can_start_radar_scroll(game, right_button, forced)) return false;
  // Clears the old button bit first, so that the scroll belongs to the button that starts it now.
  game.view.pointer_flags = static_cast<u8>((game.view.pointer_flags & ~scrolls_with_right) | radar_scrolls |
                                            (right_button ? scrolls_with_right : 0));
  return true;
}

// Releasing the other button answers false and leaves the scroll running.
bool end_radar_scroll(Game& game, bool right_button) {
  const bool began_so = ((game.view.pointer_flags & scrolls_with_right) != 0) == right_button;
  if (!(game.view.pointer_flags & radar_scrolls) || !began_so) return false;
  game.view.pointer_flags &= static_cast<u8>(~(radar_scrolls | scrolls_with_right));
  return true;
}

// --- Picking ---

ScreenPoint project(const FixedVec3& offset, const FixedVec3& position, const Camera& camera) {
  // Adds as unsigned because signed overflow is undefined in C++; sums beyond the range wrap
  // instead.
  const auto sum = [](i32 a, i32 b) { return static_cast<i32>(static_cast<u32>(a) + static_cast<u32>(b)); };
  const i32 x = sum(sum(position.x, offset.x), -camera.x * whole), y = sum(position.y, offset.y);
  const i32 z = sum(sum(position.z, -camera.z * whole), -offset.z);
  // Shifting y by 17 takes whole units and halves them. A point at (300, 40, 200) seen by a camera
  // at (100, 100) lands on x 200 + 128 = 328 and y 100 - 20 + 32 = 112.
  return {(x >> 16) + origin_x, (z >> 16) - (y >> 17) + origin_y};
}

// Holds for convex outlines whose points run in one sense: (0,10), (10,10), (10,0), (0,0) contains
// (5,5), but the same points in reverse don't. A point on an edge is outside, and so is every
// point when two neighbouring corners coincide.
bool inside_clockwise(std::span<const ScreenPoint> polygon, ScreenPoint point) {
  if (polygon.size() < 3) return false;
  for (std::size_t i = 0; i < polygon.size(); ++i) {
    const ScreenPoint &from = polygon[i], &to = polygon[(i + 1) % polygon.size()];
    if ((point.y - from.y) * (to.x - from.x) >= (to.y - from.y) * (point.x - from.x)) return false;
  }
  return true;
}

// Tests the bottom face of the box around the model's first object, turned with the unit. A unit
// without a model or objects is never hit.
bool hits_root_bounds(const PickUnit& unit, const Camera& camera, ScreenPoint point) {
  if (!unit.model || unit.model->objects.empty()) return false;
  const auto [left, bottom, front, right, top, back] =
      formats::objects3d::selection_bounds(unit.model->objects.front());
  // The corners go round the face in the sense that inside_clockwise expects; another order would
  // cross the outline or turn it inside out.
  const i32 corners[4][2] = {{left, front}, {right, front}, {right, back}, {left, back}};
  std::array<ScreenPoint, 4> outline;
  for (std::size_t i = 0; i < outline.size(); ++i) {
    const auto turned = model_runtime::rotate_vector({corners[i][0], bottom, corners[i][1]}, unit.rotation);
    outline[i] = project({turned.x, turned.y, turned.z}, {unit.x, unit.y, unit.z}, camera);
  }
  return inside_clockwise(outline, point);
}

// Not called by the engine.
std::vector<u16> hit_candidates(std::span<const PickUnit> units, const Camera& camera, ScreenPoint point) {
  std::vector<u16> hits;
  for (const PickUnit& unit : units) {
    // Units that overlap on the screen are all kept, in the order of `units`.
    if (hits_root_bounds(unit, camera, point)) hits.push_back(unit.index);
  }
  return hits;
}

FixedVec3 terrain_intersection(const unit_movement::Terrain& terrain, i32 screen_x, i32 screen_row, i32 width,
                               i32 height) {
  constexpr i32 farthest = 8;  // the ground is seen at half its height, so no further down
  if (width < 1 || height < 1) return {};
  // A pointer outside the map is pulled to its nearest edge, so the ground is sampled from a
  // column and row on the map.
  const i32 x = std::clamp(screen_x, 0, width - 1) * whole, row = std::clamp(screen_row, 0, height - 1);
  const auto surface = [&](i32 z) {
    // Over water the pointer meets the surface of the sea, not its bed.
    return std::max(static_cast<i32>(terrain.sea_level()), static_cast<i32>(terrain.height(x, z)));
  };
  // The picture row at which the ground at z appears: its place less half its height.
  const auto seen_at = [&](i32 z) { return (z >> 16) - (surface(z) >> 1); };
  const i32 first = (row & ~15) * whole;
  // High ground further down the map can cover the row, so the search begins eight plots below and
  // walks up until the ground is seen at or above the row. It goes no further than the plot that
  // holds the row.
  i32 z = first + farthest * fixed_plot;
  while (z > first && seen_at(z) > row) z -= fixed_plot;
  const i32 here = seen_at(z);
  if (here <= row) {
    const i32 next = seen_at(z + fixed_plot), step = next - here;
    if (step != 0 && (here < next || row <= next)) {
      // Interpolates within the plot of 16 units, 1 << 20 in 16.16. For row 100 between rows 96
      // and 104 this adds 4/8 of a plot, 8 units. A step of zero is kept out above, as it would
      // divide by zero.
      z += static_cast<i32>(i64{row - here} * (1 << 20) / step);
    }
  }
  // The height is sampled again, because z may have moved within the plot.
  return {x, surface(z) * whole, z};
}

}  // namespace zq::sim::gameplay_input
