// The check of the console as a whole, and of the commands that act where the pointer is.
#include <SDL3/SDL.h>

#include "app/outside/stage/stage-input.h"
#include "base/measures.h"
#include "checks/console/console-checks.h"
#include "checks/console/console-driver.h"
#include "checks/console/console-stats-check.h"
#include "checks/match-dialogs/match-dialog-check.h"
#include "checks/reports.h"
#include "data/legacy-defs.h"
#include "sim/match-runtime/contest.h"
#include "sim/rules/features/feature-plots.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

using namespace ui::console;

// Guards what the match itself must offer before a check can run; faults of the console go through
// check.require, which puts the driver's topic in front.
constexpr Requirement need{""};

// Leaves the clock option toggled, so check_console_commands types +clock once more later to put
// it back.
void check_clock_and_resources(const ConsoleDriver& check) {
  World& world = check.world;
  const bool clock = check.option(clock_shown);
  check.enter("+clock");
  check.require(check.option(clock_shown) != clock, "+clock did not toggle the clock option");
  check.require(check.echoed("+clock"), "+clock was not echoed as ", check.echo_of("+clock"));

  check.redraw();
  // This and the two amounts below are references, so they show the value after a command, while
  // poor, had and had_coming are copies from before it.
  const f32& viewed = world.players[world.viewing_player].metal;
  const f32 poor = viewed;
  check.enter("+atm");
  check.require(viewed == poor + check.console.atm_amount, "+atm did not add the ATM amount of metal");

  const u8 computer = check.computer_player();
  need(computer != no_player, "console check needs a computer player");
  const f32& own = world.players[world.local_player].metal;
  // Staging blocks are numbered from one, hence the - 1. The gift is looked for in the receiver's
  // produced metal here, not in the amount it holds.
  const f32& income = world.staging_blocks[world.players[computer].staging_block - 1].metal.produced;
  const f32 had = own, had_coming = income;
  world.players[computer].metal = 0;  // or there is no room for a gift
  // The unary plus promotes the u8 to int, so that the player is written as a number and not as a
  // character.
  check.enter("+give ", +computer, " 100 metal");
  check.require(own == had - 100 && income > had_coming, "+give did not move 100 metal to the other player");
}

void check_debug_keys(const ConsoleDriver& check) {
  check.enter(cheat_passphrase);
  check.press(SDLK_F11);
  check.require(check.view.match_flags & debug_keys_on, "F11 after the passphrase did not enable debug keys");
  check_debug_status_line(check.runtime);
  check.press(SDLK_F11);
}

// Puts a solar eight plots west of the computer player's first unit, then asks that after +reload
// and one tick no unit of that type lives, whoever owns it.
void check_reload(const ConsoleDriver& check) {
  const u16 solar = check.solar_type();
  const Unit* commander = check.first_unit_of(check.computer_player());
  need(solar != 0 && commander, "console check cannot place a unit for the computer player");
  check.require(check.spawn(commander->player_id, solar, *commander, -8, 0), "the spawn callback created no unit");
  check.enter("+reload ARMSOLAR");
  check.tick();
  check.require(!check.first_unit([solar](const Unit& unit) { return unit.type_index == solar; }),
                "+reload left the placed unit alive");
}

// The plus before enter turns the captureless lambda into a plain function pointer. It can hold no
// state, so the runtime travels beside it as a void pointer and is cast back inside.
void check_extensions(Runtime& runtime) {
  const auto enter = [](void* program, const char* line) { enter_console_text(*static_cast<Runtime*>(program), line); };
  call_hook_or_raise(runtime.extension, &Extension::check_console, runtime, +enter, &runtime);
}

}  // namespace

// Works in a free player slot and on a clear cell west of the commander, both found first, so that
// what the commands create can't be mistaken for what was there.
void check_console_cursor_commands(Runtime& runtime) {
  const ConsoleDriver check{runtime, "console check"};
  World& world = check.world;
  // Ends at player_count when each slot is taken, which the requirement below refuses before the
  // slot is used as an index.
  u8 slot = 0;
  while (slot < player_count && world.players[slot].controller != controller::none) ++slot;
  const Unit* commander = check.first_unit_of(world.local_player);
  need(slot < player_count && commander && world.feature_def_count > 0,
       "console check needs a free slot, a commander and map features");

  const FeatureDef& feature = world.feature_defs[0];
  const i32 row = plot_of(commander->z);
  // Tries the plots 4 to 63 west of the commander, in its own row; 64 means that none was clear.
  i32 west = 4;
  while (west < 64 && !check.clear_ground(plot_of(commander->x) - west, row, feature)) ++west;
  need(west < 64, "console check found no clear cell beside the commander");
  // One plot is 1 << 20 in these coordinates, so west = 4 moves the pointer 4194304 to the left,
  // onto the cell that clear_ground has just accepted.
  const FixedVec3 cursor{commander->x - (west << 20), commander->y, commander->z};
  const MapPlot& plot = world.plots[row * world.width_cells + plot_of(cursor.x)];
  const auto enter_at_cursor = [&](const auto&... line) {
    runtime.view->pointer_position = cursor;
    check.enter(line...);
  };

  enter_at_cursor("+ARMSOLAR ", +slot);
  check.require(check.first_unit_of(slot), "the spawn by name created no unit");
  Player& player = world.players[slot];
  // For the length of +kill and one tick the free slot counts as an active computer player. Both
  // fields are put back before the requirements, so that a failed one doesn't leave the slot
  // borrowed.
  const u32 active = std::exchange(player.active, 1);
  player.controller = controller::computer;
  check.enter("+kill ", +slot);
  check.tick();
  player.active = active;
  player.controller = controller::none;
  check.require(!check.first_unit_of(slot), "+kill left a simulated player's unit alive");
  check.require(!check.match.contest->scenario.enabled, "+kill left the victory and defeat tests on");

  enter_at_cursor("+feature ", feature.name);
  // Zero is a real feature here, the index of feature_defs[0]; an empty cell holds
  // feature_word::none instead.
  check.require(plot.feature == 0 && (plot.flags & sim::feature_runtime::owner_bits),
                "+feature did not place at the cursor cell");
  enter_at_cursor("+burnone");
  check.require(plot.feature == feature_word::none, "+burnone left the feature at the cursor");
}

// The order matters: the second +clock undoes the first, and the cursor commands leave the victory
// and defeat tests off. The closing summary is printed only if none of the checks has thrown.
void check_console_commands(Runtime& runtime) {
  const ConsoleDriver check{runtime, "console check"};
  check_clock_and_resources(check);
  check_console_skirmish_cheats(runtime);
  check.enter("+clock");
  check_debug_keys(check);
  check_reload(check);

  check_console_option_commands(runtime);
  check_console_cursor_commands(runtime);
  check_console_debug_commands(runtime);
  check_console_sound_commands(runtime);
  check_console_display_commands(runtime);
  check_console_stats(runtime, [&check](const std::string& line) { check.enter(line); });
  check_extensions(runtime);
  check_console_unit_commands(runtime);
  check_console_poster_command(runtime);
  check_console_range_overlays(runtime);
  check_game_settings_sheet(runtime);
  check.tell(
      "+clock toggled the clock, +atm added 1000 metal, +give moved metal, +reload removed a unit, a spawn by name and "
      "+kill (which turned victory and defeat off), +feature and +burnone at the cursor, passphrase and F11 debug keys "
      "with their FRATE line, +contour lines, +profile bars, +stats and DebugBreak's gate work");
}

}  // namespace zq::app
