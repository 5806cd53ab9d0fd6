// Unit activation: the one place where the activation byte of a unit changes.
#include "sim/rules/economy/unit-activation.h"

#include "sim/match-runtime/simulation-state.h"

namespace zq::sim::unit_activation {

namespace {

using namespace activation_bit;
using unit_state::cycle_marks;

}  // namespace

void change(u8& activation, const u16& unit, u8 mask, bool on, Host& host) {
  const u8 before = activation;
  // Written before the host is called, so whoever looks at the byte during those calls finds the
  // new value.
  activation = on ? before | mask : before & ~mask;
  if (activation == before) return;

  // Just the bits that really changed: from 5, switching on mask 3 gives 7, with 2 raised and none
  // dropped.
  const u8 raised = activation & ~before, dropped = before & ~activation;
  if (raised & active) {
    host.script("Activate");
    host.sound(Sound::activate);
  }
  if (dropped & active) {
    host.script("Deactivate");
    host.sound(Sound::deactivate);
  }
  if (raised & building) host.script("StartBuilding");
  if (dropped & building) host.script("StopBuilding");
  if (raised & cloaked) {
    host.sound(Sound::cloak);
    host.notify_attachments(simulation_state::wake::target_cloaked);
  }
  if (dropped & cloaked) host.sound(Sound::uncloak);

  host.refresh_selected_unit();
  // Passes the whole new byte, not the change, and only where the owner is simulated.
  if (host.owner_simulates_here()) host.flags_changed(unit, activation);
}

// Not called by the engine.
void mark_owned_selection(std::span<ListedUnit> units, std::span<const u16> indices, u8 player) {
  for (u16 index : indices) {
    ListedUnit& unit = units[index];
    // Clears both cycle marks before setting one, so an older mark does not remain beside it.
    // Units of other players keep theirs.
    if (unit.owner == player) unit.state_flags = (unit.state_flags & ~cycle_marks) | unit_state::cycle_seen;
  }
}

void clear_cycle_marks(std::span<ListedUnit> units) {
  for (ListedUnit& unit : units) unit.state_flags &= ~cycle_marks;
}

}  // namespace zq::sim::unit_activation
