// VTOL missions: aircraft that move, follow, carry and land.
#pragma once

#include "sim/orders/air/air-missions.h"

namespace zq::sim::spatial_state {
struct Unit;
}

namespace zq::sim::match_runtime {

// Built for one call. Every mission answers a StepResult.
class TickHost::VtolMissions : public AirMission {
 public:
  using AirMission::AirMission;

  u32 move();
  u32 patrol();
  u32 follow();
  u32 pickup();
  u32 unload();
  u32 landing();
  u32 land_if_can();
  u32 get_repaired();
  u32 standby();

 private:
  bool ready_to_fly();
  void run_script(const char* name, bool run_now);
  i32 height_of_piece(i32 piece);  // above the unit itself

  // --- Guarding ---
  bool assist_builder(UnitView& guarded);
  bool engage_in_reach();
  u32 orbit(const UnitView& guarded);

  // --- Carrying ---
  u32 pick_up(UnitView& cargo);

  // --- Landing ---
  void approach_pad(UnitView& pad, i32 piece, i16 arrival_radius);  // piece -1: the pad's origin
  bool pad_piece_taken(const UnitView& pad, i32 piece);
  i32 free_pad_piece(UnitView& pad, i32 piece);  // -1 none
  void make_room_on(const UnitView& pad);
  u32 refuse_landing(const char* message);
  u32 touch_down(UnitView& pad);
  u32 seek_landing_site();
  u32 circle();  // until there is something to do, or lands
  bool can_land_at(const spatial_state::Unit& unit, i32 x, i32 z);
};

}  // namespace zq::sim::match_runtime
