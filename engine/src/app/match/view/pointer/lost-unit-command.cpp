/*
 * Disarms the command once the unit whose panel is open no longer exists, provided the interface
 * fixes and this one among them are on.
 */
#include "app/match/view/pointer/lost-unit-command.h"

#include "app/core/runtime/runtime.h"
#include "app/match/view/pointer/armed-commands.h"
#include "app/screens/settings/profile-layers.h"
#include "data/mods/mod-profile.h"
#include "sim/match-runtime/match.h"
#include "view/world-view.h"

namespace zq::app {

void drop_command_of_lost_unit(Runtime& runtime) {
  const auto& fixes = ui_rules(runtime).interface_fixes;
  // command_armed is false without a match, so past this line the match can be read.
  if (!fixes.on || !fixes.fixes[data::mod_profile::fix_cursor_reset] || !command_armed(runtime)) return;
  World& world = runtime.match->world;
  const u16 unit = runtime.view->panel_unit;
  // A type of 0 marks the unit as gone; a living one keeps its command.
  if (unit == 0 || unit >= world.unit_count || world.units[unit].type_index != 0) return;
  reset_match_command(runtime);
  runtime.view->panel_unit = 0;
}

}  // namespace zq::app
