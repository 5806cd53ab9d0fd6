// VTOL missions: aircraft that move, follow, carry and land.
#pragma once

#include "sim/match-runtime/runtime-order.h"
#include "sim/match-runtime/tick-host.h"

namespace zq::sim::spatial_state {
// Keeps what one mission call works on in a single object, so that missions and their helpers can
// share the host, slot, order and wake value without passing them along. The bare declaration of
// this type is enough because can_land_at takes it by reference.
struct Unit;
}

namespace zq::sim::match_runtime {

// Built for one call. Every mission answers a StepResult.
class TickHost::VtolMissions {
 public:
  VtolMissions(TickHost& host, Slot& slot, Order& order, u32 wake);

  u32 move();
  u32 patrol();
  u32 follow();
  u32 pickup();
  u32 unload();
  u32 landing();
  u32 land_if_can();

  bool ready_to_fly();
  void announce(const char* message);
  zq::UnitDef& def_of(const zq::Unit& unit);
  i16 cruise_altitude();
  void install_with_altitude(air::AirGoal goal, i16 altitude);
  void approach_pad(zq::Unit& pad, i32 piece, i16 arrival_radius);  // piece -1: the pad's origin
  FixedVec3 piece_offset(i32 piece);
  void run_script(const char* name, bool flag);
  i32 free_pad_piece(zq::Unit& pad, i32 piece);
  // The position is a pointer here and so may be left out, while append takes a reference and
  // needs a real one.
  void push_front(u8 kind, UnitView* target, const FixedVec3* position);
  void append(u8 kind, UnitView* target, const FixedVec3& position);
  bool return_to_map();
  bool land_on_nearby_pad();
  bool defend(zq::Unit& guarded);
  bool can_repair(const zq::Unit& unit);
  u8 assist_kind(const zq::Unit& unit);
  bool assist_builder(zq::Unit& unit);
  bool engage_in_reach();
  u32 orbit(zq::Unit& unit);
  u32 seek_landing_site();
  bool can_land_at(const spatial_state::Unit& unit, i32 x, i32 z);

  // Four of the five fields are references, so the object cannot be assigned over and must not
  // outlive what they refer to.
  TickHost& host;
  Slot& slot;
  Order& order;
  RuntimeOrder& runtime;
  u32 wake;
};

}  // namespace zq::sim::match_runtime
