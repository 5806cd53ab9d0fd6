// Construction adapter: what a builder does to the unit, or to the site, that it works on.
#pragma once

#include "sim/match-runtime/orders/runtime-order.h"
#include "sim/match-runtime/tick-host.h"

namespace zq::sim::unit_health {
struct UnitType;
}

namespace zq::sim::match_runtime {

// A short-lived helper that owns nothing: it borrows the host, the unit's slot and the order, and
// must not outlive them. Its methods work together through the order, whose position, build_pad
// and target they read and write, so a position must be settled before site_clear or
// spawn_nanoframe is called.
class TickHost::ConstructionAdapter {
 public:
  ConstructionAdapter(TickHost& host, Slot& slot, RuntimeOrder& order) : host(host), slot(slot), order(order) {}

  void refresh_selected();
  i16 footprint_x();
  i16 footprint_z();
  u8 facing();
  bool site_clear();
  void snap_build_height();
  UnitView* spawn_nanoframe();
  void issue_get_built(UnitView& unit);
  void start_building(i16 heading_delta);
  bool build_progress(UnitView& target, f32 work);
  void construct(UnitView& target, f32 work);
  void link_built(UnitView& target);
  f32 build_decay_rate(u32 ticks);
  void query_build_pad(FixedVec3& position);
  void attach_child(UnitView& unit, i8 piece, u8 flag);
  void set_activation_mask(u8 mask, bool on);

  TickHost& host;
  Slot& slot;
  RuntimeOrder& order;
};

}  // namespace zq::sim::match_runtime
