// What the checks of the match view share: a stage around the commander, and hands that give orders on it.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "app/match/view/pointer/armed-commands.h"
#include "base/scoped-value.h"
#include "checks/front-end/screen-driver.h"
#include "checks/hud/hud-check.h"
#include "checks/synthetic-clicks.h"
#include "data/legacy-defs.h"
#include "data/mission-types.h"
#include "sim/match-runtime/orders/queues.h"

namespace zq::app {

namespace kinds = data::mission_types;

f64 ground_distance(const FixedVec3& a, const FixedVec3& b);  // world units

class ViewCheck : public HudCheck {
 public:
  using Order = sim::match_runtime::OrderRecordView;

  // Needs no window. The front end's clock stands while it lives, so that no click lasts too long to be one.
  ViewCheck(Runtime& program, std::string name);

  // --- The stage ---
  void start_from_skirmish_menu() const;
  void reveal_map() const;
  void run_ticks(i32 count) const;
  FixedVec3 position(u16 unit) const;
  FixedVec3 on_ground(i32 x, i32 z) const;  // of whole world units
  // The nearest corner of a plot, seen from `from`, that has such plots all around it up to `reach`.
  std::optional<FixedVec3> nearest_place(const FixedVec3& from, i32 reach,
                                         const std::function<bool(const MapPlot&)>& fits) const;
  // Level, dry and empty, as near as can be to so many world units from the commander.
  FixedVec3 open_ground(i32 across, i32 down) const;
  // Units come holding their fire, and are in sight afterwards.
  u16 add_own(std::string_view type, const FixedVec3& at, bool finished = true) const;
  u16 add_enemy(std::string_view type, const FixedVec3& at) const;
  void hold_fire(u16 unit) const;
  void kill(u16 unit, u16 killer) const;  // 0: nobody did it
  // The first of the match's features that `fits`, with its first plot at `at`.
  const FeatureDef& add_feature(const char* what, const FixedVec3& at, bool (*fits)(const FeatureDef&)) const;

  // --- Hands ---
  MapPoint on_canvas(const FixedVec3& point) const;
  MapPoint look_at(const FixedVec3& point) const;  // brings it into view
  void point_at(MapPoint at) const;                // and lets the cursor follow, as a frame does
  void click_ground(const FixedVec3& point, u8 button = SDL_BUTTON_LEFT, bool shift = false) const;
  void tap(u32 key) const { tap_check_key(runtime, key); }
  std::size_t order_button(std::string_view name) const;  // such as "MOVE"; turns to the page of orders
  void press_order_button(std::string_view name) const;
  void arm(std::string_view button, OrderCommand command) const;

  // --- Verdicts ---
  bool selected(u16 unit) const;
  std::vector<Order> orders(u16 unit) const;  // without the idling that ends every queue
  // The unit's first order. A click finds its point to half a plot.
  void require_order_at(u16 unit, u8 kind, const FixedVec3& point, const std::string& given) const;
  void require_order_on(u16 unit, u8 kind, u16 target, const std::string& given) const;

 private:
  u16 add_unit(u8 player, std::string_view type, const FixedVec3& at, bool finished) const;
  Order first_order(u16 unit, u8 kind, const std::string& given) const;

  base::ScopedValue<std::optional<u32>> clock_;
};

// Kinds of features.
bool is_rock(const FeatureDef& feature);
bool is_wreck(const FeatureDef& feature);
bool is_ore(const FeatureDef& feature);

}  // namespace zq::app
