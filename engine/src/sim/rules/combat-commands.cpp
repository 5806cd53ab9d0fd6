// Combat commands: the choice among the kinds of order.
#include "sim/rules/combat-commands.h"

#include "base/unwritten.h"

namespace zq::sim::match_runtime {

std::optional<std::string_view> resolve_combat_command(u8, const CommandSource&, const CommandTarget*, u8) {
  unwritten("resolve_combat_command");
}
u8 combat_order_kind(std::string_view) { unwritten("combat_order_kind"); }
bool can_repair_target(const RepairEligibility&) { unwritten("can_repair_target"); }
bool can_load_target(const LoadEligibility&) { unwritten("can_load_target"); }

}  // namespace zq::sim::match_runtime
