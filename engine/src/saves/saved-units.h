// Saved units: all units of a match in a save bank, with their orders, scripts and ways.
#pragma once

#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "base/numbers.h"
#include "sim/models/scripts/script-vm.h"
#include "sim/orders/routes/ground-orders.h"

namespace zq::sim::match_runtime {
class Match;
}

namespace zq::data::persist {

struct Bank;

constexpr u8 saved_weapon_flags = 0x1F;  // of `UnitWeapon::weapon_flags`

// Answers how many scripts could not be saved; their units go on without.
u32 save_write_units(const sim::match_runtime::Match& match, Bank& bank);

// What the records of units have no room for; see "continuity.h".
struct SavedScriptCallbacks {
  u32 script = 0;                // identity of its program
  std::array<u32, 8> weapons{};  // by context: weapon + 1 that waits for its answer, 0 none
  sim::script_vm::ClockState clocks;
};
struct UnitContinuity {
  std::map<std::pair<u16, u32>, u32> issue_ticks;  // by unit and place of the order
  std::map<u16, sim::ground_orders::Navigation> navigation;
  std::map<u16, SavedScriptCallbacks> scripts;
};

// The names of the types of all saved units, and of what they are to build.
std::set<std::string> save_unit_types_in_use(Bank& bank);

// Throws when a unit could not stand on any map, or would keep a match busy for ever.
void save_check_units(Bank& bank);
// Into a match without units. Answers how many things could not be restored.
u32 save_read_units(sim::match_runtime::Match& match, Bank& bank, const UnitContinuity& continuity);

}  // namespace zq::data::persist
