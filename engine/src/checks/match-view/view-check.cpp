/*
 * Stages a match for the checks, acts on it through pointer and buttons, and judges the orders
 * that result. Places are worked out relative to the commander, and units or features are then
 * created there directly in the simulation. Input goes the other way: a map point is brought into
 * view, rendered, projected to the canvas and clicked. Verdicts read the unit's order queue and
 * throw a text that names the action. World points are fixed-point and canvas points belong to the
 * current camera, so a canvas point must be used before the camera moves again.
 */
#include "checks/match-view/view-check.h"

#include <SDL3/SDL.h>

#include <cmath>

#include "app/drawing/scene/match-scene.h"
#include "app/drawing/scene/overlays/overlay-canvas.h"
#include "app/match/hud/side-column/build-pages.h"
#include "app/match/view/pointer/pointer.h"
#include "app/match/view/radar.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "base/measures.h"
#include "sim/match-runtime/combat/damage.h"
#include "sim/match-runtime/combat/death.h"
#include "sim/match-runtime/land/build-sites.h"
#include "sim/match-runtime/land/features.h"
#include "sim/match-runtime/land/sight.h"
#include "sim/match-runtime/orders/queues.h"

namespace zq::app {
namespace {

// New units get this many ticks before a check uses them, so that they can be seen and pointed at.
constexpr i32 ticks_until_seen = 2;

bool reclaimable(const FeatureDef& feature) { return (feature.flags & feature_flag_reclaimable) != 0; }
bool sprite(const FeatureDef& feature) { return (feature.flags & feature_flag_sprite) != 0; }

std::string kind_name(u8 kind) { return std::string{kinds::registered_names()[kind]}; }

}  // namespace

// Height is ignored, so a point on a hill and one below it count as the same place. The result is
// in whole units: offsets of 3 and 4 give 5.
f64 ground_distance(const FixedVec3& a, const FixedVec3& b) { return std::hypot(a.x - b.x, a.z - b.z) / whole; }

// Rock and wreck differ only in being a sprite or not. A footprint wider than one plot is asked
// for so that the corner plot and the middle are different places to aim at.
bool is_rock(const FeatureDef& f) { return sprite(f) && reclaimable(f) && f.metal > 0 && f.footprint_x > 1; }
bool is_wreck(const FeatureDef& f) { return !sprite(f) && reclaimable(f) && f.metal > 0 && f.footprint_x > 1; }
bool is_ore(const FeatureDef& f) { return !reclaimable(f) && f.metal > 0; }

ViewCheck::ViewCheck(Runtime& program, std::string name)
    : HudCheck(program, std::move(name), WindowOptional{}),
      clock_(frontend_view(program).held_clock, frontend_tick(program)) {}

// --- The stage ---

void ViewCheck::start_from_skirmish_menu() const {
  exercise_click(runtime, "Start");
  require(runtime.state.screen == Screen::match && runtime.match, "Start did not enter a match");
}

// The rule is changed first and the buffers are reset after it, so that they are rebuilt under the
// new rule.
void ViewCheck::reveal_map() const {
  world().sight_rules &= static_cast<u8>(~sight_flag::hides_ground);
  reset_sight_buffers(match(), true);
  reset_sight_presentation(runtime, false);
}

void ViewCheck::run_ticks(i32 count) const {
  for (i32 i = 0; i < count; ++i) tick();
}

FixedVec3 ViewCheck::position(u16 number) const { return {unit(number).x, unit(number).y, unit(number).z}; }

// Takes whole units and returns fixed-point. Under water the surface counts: with terrain at 10
// and the sea at 30, the height is 30.
FixedVec3 ViewCheck::on_ground(i32 x, i32 z) const {
  const i32 height = std::max<i32>(match().sample_terrain_height(x * whole, z * whole), world().sea_level);
  return {x * whole, height * whole, z * whole};
}

// Scans the map inside its margin and keeps the nearest corner whose surroundings all fit. The
// distance is tested first, since it is cheaper than the plots, and of two equally near places the
// first one stays. Returns nothing if no place fits.
std::optional<FixedVec3> ViewCheck::nearest_place(const FixedVec3& from, i32 reach,
                                                  const std::function<bool(const MapPlot&)>& fits) const {
  constexpr i32 margin = 12;  // plots; the map's rim cannot be pointed at
  const World& map = world();
  const auto fits_around = [&](i32 column, i32 row) {
    // The window is half open: a reach of 3 covers 6 by 6 plots, from 3 before the corner to 2
    // after it. The reach must not exceed the margin, or the index would leave the map.
    for (i32 z = row - reach; z < row + reach; ++z)
      for (i32 x = column - reach; x < column + reach; ++x)
        if (!fits(map.plots[z * map.width_cells + x])) return false;
    return true;
  };
  std::optional<FixedVec3> nearest;
  for (i32 row = margin; row < map.height_cells - margin; ++row) {
    for (i32 column = margin; column < map.width_cells - margin; ++column) {
      const FixedVec3 place{column * plot_size * whole, 0, row * plot_size * whole};
      if (nearest && ground_distance(place, from) >= ground_distance(*nearest, from)) continue;
      if (fits_around(column, row)) nearest = on_ground(column * plot_size, row * plot_size);
    }
  }
  return nearest;
}

// Offsets are whole units from where the commander stands now. The answer depends on the moment:
// once he moves, or a unit or feature takes the place, the same call can give another point.
// Callers that need a place twice therefore keep it.
FixedVec3 ViewCheck::open_ground(i32 across, i32 down) const {
  constexpr i32 room = 3, gentle_slope = 4;
  const FixedVec3 home = position(commander());
  const auto place = nearest_place({home.x + across * whole, 0, home.z + down * whole}, room, [&](const MapPlot& plot) {
    return plot.feature == feature_word::none && !plot.occupant && plot.min_height > world().sea_level &&
           plot.max_height - plot.min_height <= gentle_slope;
  });
  require(place.has_value(), "found no open ground");
  return *place;
}

// Type 0 means that the match has no unit of this name. Fire is held before any tick runs, so the
// newcomer cannot shoot at what the check has set up.
u16 ViewCheck::add_unit(u8 player, std::string_view name, const FixedVec3& at, bool finished) const {
  require(type(name) != 0, "lacks", name);
  const auto* slot = match().create({.player = player, .type = type(name), .place = at, .finished = finished});
  require(slot, "could not place", name);
  hold_fire(slot->index);
  run_ticks(ticks_until_seen);
  return slot->index;
}

u16 ViewCheck::add_own(std::string_view name, const FixedVec3& at, bool finished) const {
  return add_unit(world().local_player, name, at, finished);
}

// Takes the first player who takes part and is not allied with the local one. An empty seat is
// passed over.
u16 ViewCheck::add_enemy(std::string_view name, const FixedVec3& at) const {
  for (u8 player = 0; player < player_count; ++player) {
    if (player != world().local_player && sim::simulation_state::takes_part(world().players[player]) &&
        !allied(match(), world().local_player, player)) {
      return add_unit(player, name, at, true);
    }
  }
  fail("found no enemy");
}

// Clears the two bits of the fire order and leaves the other state flags as they are.
void ViewCheck::hold_fire(u16 number) const { unit(number).state_flags &= ~(3u << unit_state::fire_order_shift); }

// A killer of 0 stands for nobody, so the damage then has no source. The unit is dead for this
// check only when its slot is free again, which can take some ticks after the damage.
void ViewCheck::kill(u16 victim, u16 killer) const {
  constexpr i16 lethal = 30'000;
  constexpr auto by_weapon = static_cast<u8>(sim::match_runtime::DeathKind::weapon);
  constexpr i32 ticks_to_die = 300;
  apply_damage_event(match(), match().slots[victim], killer ? &match().slots[killer] : nullptr, lethal, by_weapon, 0);
  require(ticks_until(ticks_to_die, [&] { return unit(victim).type_index == 0; }), "could not kill a unit");
}

const FeatureDef& ViewCheck::add_feature(const char* what, const FixedVec3& at, bool (*fits)(const FeatureDef&)) const {
  const std::span<const FeatureDef> features{world().feature_defs, world().feature_def_count};
  const auto found = std::ranges::find_if(features, fits);
  require(found != features.end(), "found among the match's features no", what);
  const auto number = static_cast<u16>(found - features.begin());
  // Plots are numbered row by row: on a map 100 plots wide, column 5 in row 2 is plot 205.
  const i32 plot = at.z / whole / plot_size * world().width_cells + at.x / whole / plot_size;
  place_saved_feature(match(), static_cast<u32>(plot), number, nullptr, nullptr);
  // A plot that holds a feature carries the feature's index in the table, so reading the word back
  // proves that it was placed. The reference returned points into the world's own table.
  require(feature_word_under(match(), at) == number, "could not place the", what);
  return *found;
}

// --- Hands ---

MapPoint ViewCheck::on_canvas(const FixedVec3& point) const {
  const auto at = project_match_point(runtime, live_viewport(runtime, view_camera(runtime)), point);
  return {at.x, at.y};
}

// Centres the view on the point. Height lifts a point on the screen by half its amount, so one at
// height 40 is looked for 20 further up. The frame is rendered before projecting, because in 3D
// the camera follows only with it.
MapPoint ViewCheck::look_at(const FixedVec3& point) const {
  const MapSize visible = visible_map_size(runtime);
  set_camera(runtime, {point.x / whole - visible.width / 2, (point.z - point.y / 2) / whole - visible.height / 2});
  render_match_surface(runtime);
  return on_canvas(point);
}

// The unit under the pointer is picked at once, so callers can read the cursor or hover state
// without running a frame.
void ViewCheck::point_at(MapPoint at) const {
  send_check_pointer(runtime, SDL_EVENT_MOUSE_MOTION, at);
  pick_cursor_unit(runtime);
}

void ViewCheck::click_ground(const FixedVec3& point, u8 button, bool shift) const {
  click(look_at(point), button, shift);
}

// A button on another page is not shown, so the first page is opened and the search repeated. The
// index is good only for the page now showing.
std::size_t ViewCheck::order_button(std::string_view name) const {
  if (!shown_gadget_ending(name)) show_match_page_by_key(runtime, 0);
  const auto button = shown_gadget_ending(name);
  require(button.has_value(), "found no button", name);
  return *button;
}

void ViewCheck::press_order_button(std::string_view name) const {
  const std::size_t button = order_button(name);
  // order_button may have turned the page, so the panel is drawn before the button's centre is
  // taken.
  render_match_surface(runtime);
  click(hud_gadget_centre(runtime, button));
}

void ViewCheck::arm(std::string_view button, OrderCommand command) const {
  press_order_button(button);
  require(armed_command(runtime) == command, "did not arm the command of", button);
}

// --- Verdicts ---

bool ViewCheck::selected(u16 number) const { return (unit(number).state_flags & unit_state::selected) != 0; }

// Room is made for 16 records and then cut to the number reported. Standby is dropped, so an idle
// unit has an empty list, which the checks take to mean no order.
std::vector<ViewCheck::Order> ViewCheck::orders(u16 number) const {
  std::vector<Order> queue(16);
  queue.resize(queue_records(match(), number, false, queue));
  std::erase_if(queue, [](const Order& order) { return order.kind == kinds::standby; });
  return queue;
}

// Judges the front order alone; more may be queued behind it. The list must be known to hold
// something before its front is read.
ViewCheck::Order ViewCheck::first_order(u16 number, u8 kind, const std::string& given) const {
  const std::vector<Order> queue = orders(number);
  require(!queue.empty(), given, "gave no order");
  require(queue.front().kind == kind, given, joined("gave ", kind_name(queue.front().kind), ", not ", kind_name(kind)));
  return queue.front();
}

// Half a plot of error is allowed, since a click lands on a canvas pixel and not on the exact
// point.
void ViewCheck::require_order_at(u16 number, u8 kind, const FixedVec3& point, const std::string& given) const {
  const f64 miss = ground_distance(first_order(number, kind, given).point, point);
  require(miss <= plot_size / 2, given, joined("missed its point by ", miss));
}

// Compares the target unit and not the place, so it holds even if the target has moved.
void ViewCheck::require_order_on(u16 number, u8 kind, u16 target, const std::string& given) const {
  require(first_order(number, kind, given).target.index == target, given, "named another target");
}

}  // namespace zq::app
