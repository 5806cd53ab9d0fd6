// The skirmishes of the navigation check: the first orders of a commander, and the checks that need a match.
#include <cstdio>

#include "app/core/runtime/runtime.h"
#include "app/drawing/scene/match-scene.h"
#include "app/match/hud/side-column/build-pages.h"
#include "app/match/match-clock.h"
#include "app/match/setup/match-content.h"
#include "app/match/view/match-pictures.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/maps/selected-map.h"
#include "app/screens/text/game-text.h"
#include "base/scoped-value.h"
#include "checks/console/console-checks.h"
#include "checks/frames/presented-frames.h"
#include "checks/match-dialogs/match-dialog-check.h"
#include "checks/match-layers/match-layers-check.h"
#include "checks/match-units.h"
#include "checks/match-view/match-view-checks.h"
#include "checks/navigation/navigation-walk.h"
#include "checks/navigation/victory-check.h"
#include "checks/synthetic-clicks.h"
#include "sim/match-runtime/combat/targeting.h"
#include "sim/match-runtime/land/effects.h"
#include "sim/match-runtime/land/placement.h"
#include "sim/match-runtime/match-outcome.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/units/movement.h"
#include "sim/orders/routes/ground-runtime.h"

namespace zq::app {
namespace {

// The walk plays land_map twice, first for the orders and again for the panels, with water_map in
// between.
constexpr const char *land_map = "embar plateau", *water_map = "hundred reefs";
// This is 4194304, added as it stands to a unit's x or z, so it is in the units of those positions
// and not in map squares or pixels.
constexpr i32 short_way = 64 << 16;

void run_ticks(Runtime& runtime, i32 count) {
  for (i32 tick = 0; tick < count; ++tick) step_match_simulation(runtime);
}

// Returns the local player's first unit out of the match's own world. The reference is live:
// callers see the unit's new position after each tick, and must not use it once that match has
// been left.
Unit& require_commanders(const NavigationWalk& walk) {
  Runtime& runtime = walk.runtime;
  const auto& types = match_content(runtime).loaded_types;
  for (const char* name : {"ARMCOM", "CORCOM"}) {
    // Type 0 stands for a name that was not found, and the index is compared with the size before
    // the table is read, so missing content ends in the message below.
    const u16 type = type_named(runtime, name);
    walk.require(
        type != 0 && type < types.size() && types[type].refusal.empty() && types[type].model && types[type].script,
        "navigation check did not load commander runtimes");
  }
  auto& match = *runtime.match;
  // Slots with type 0 are free and do not count. The total must be exactly two, so a third
  // modelled unit at the start fails as surely as a missing commander.
  const auto modelled = [&](const Unit& unit) { return unit.type_index != 0 && match.instance(unit.index); };
  walk.require(std::ranges::count_if(match.state.units, modelled) == 2,
               "navigation check did not create both commanders");
  const u16 own = first_local_unit(runtime);
  walk.require(own != 0 && match.world.players[match.world.local_player].active,
               "navigation check found inactive local simulation player");
  return match.world.units[own];
}

// Sends the commander short_way along z and runs a single tick before looking for the goal, so the
// order must have reached the ground movement by then.
void order_move(const NavigationWalk& walk, const Unit& commander) {
  Runtime& runtime = walk.runtime;
  issue_ground_move(*runtime.match, commander.index, {commander.x, commander.y, commander.z + short_way}, false);
  run_ticks(runtime, 1);
  // A commander without a ground runtime fails the requirement here, because the slot is tested
  // before its goal is read.
  const auto& ground = runtime.match->movement->ground_runtimes[commander.index];
  walk.require(ground && ground->navigation.goal, "navigation check unit sweep skipped active commander");
  walk.keep_picture("native-match.ppm");
  const MatchPictures& pictures = match_pictures(runtime);
  walk.require(pictures.generation != 0 && !pictures.hud.pixels.empty(),
               "navigation check did not render the match world");
}

void check_console_in_game_letters(Runtime& runtime) {
  // The flag is held by this scope, so the console commands have to be tried while `letters`
  // lives.
  const base::ScopedValue letters{runtime.text_hooks.make().classic_text, true};
  check_console_commands(runtime);
}

// Neither this nor the building fails the check: what they meet is told, and their pictures are for people.
void order_attack(const NavigationWalk& walk, const Unit& commander) {
  auto& match = *walk.runtime.match;
  // Any unit in use that belongs to another player will do. If there is none, the function returns
  // without a picture.
  const auto enemy = std::ranges::find_if(match.state.units, [&](const Unit& unit) {
    return unit.type_index != 0 && unit.player_id != commander.player_id;
  });
  if (enemy == match.state.units.end()) return;
  try {
    // An order can be turned down by a false result or by an exception. Both are only printed, and
    // the 30 ticks and the picture follow either way.
    if (!issue_attack(match, commander.index, enemy->index, false))
      std::fputs("navigation check attack: refused\n", stderr);
  } catch (const std::exception& error) {
    std::fprintf(stderr, "navigation check attack: %s\n", error.what());
  }
  run_ticks(walk.runtime, 30);
  walk.keep_picture("native-match-fire.ppm");
}

// Orders an ARMSOLAR short_way along x and watches for the first sign of building. A refused order
// still runs the ticks and leaves a picture; content without that type returns at once and leaves
// none.
void order_building(const NavigationWalk& walk, const Unit& commander) {
  constexpr i32 ticks_of_building = 180;
  auto& match = *walk.runtime.match;
  const u16 type = type_named(walk.runtime, "ARMSOLAR");
  if (type == 0) return;
  try {
    issue_mobile_build(match, commander.index, type, {commander.x + short_way, commander.y, commander.z}, false, 0);
  } catch (const std::exception& error) {
    std::fprintf(stderr, "navigation check build: %s\n", error.what());
  }
  bool pictured = false;
  // Ticks are run one by one so that the picture can be taken on the first that shows lasers or
  // particles. If that is tick 40, the remaining 139 still run, without another picture, and the
  // building work goes on for the checks that follow.
  for (i32 tick = 0; tick < ticks_of_building; ++tick) {
    try {
      run_ticks(walk.runtime, 1);
    } catch (const std::exception& error) {
      std::fprintf(stderr, "navigation check build tick: %s\n", error.what());
      // A tick that throws ends the building, but the picture below is still taken.
      break;
    }
    if (pictured || (nano_lasers(match).empty() && particle_count(match) == 0)) continue;
    walk.keep_picture("native-match-nano.ppm");
    pictured = true;
  }
  // Reached without a picture when no laser or particle was seen, so the file is written in that
  // case too.
  if (!pictured) walk.keep_picture("native-match-nano.ppm");
}

void play_on_land(const NavigationWalk& walk) {
  Runtime& runtime = walk.runtime;
  const Unit& commander = require_commanders(walk);
  // Copied before the order, because `commander` refers to the moving unit and would otherwise be
  // compared with itself.
  const i32 start_x = commander.x, start_z = commander.z;
  order_move(walk, commander);
  check_composed_frame(runtime);
  check_game_speed_messages(runtime);
  check_console_in_game_letters(runtime);
  run_ticks(runtime, 24);
  walk.keep_picture("native-match-moved.ppm");
  // A change along either axis is enough: the order points along z, but the path may first lead
  // sideways.
  walk.require(commander.x != start_x || commander.z != start_z,
               "navigation check commander did not move toward issued destination");
  order_attack(walk, commander);
  order_building(walk, commander);
  check_builder_orders(runtime);
  check_build_placement(runtime, PlacementFixture::land);
}

// Leaves the land match, and with it the commander used there, before the other map is chosen from
// the skirmish menu.
void play_on_islands(const NavigationWalk& walk) {
  return_to_skirmish_menu(walk.runtime);
  walk.select_fixture_map(water_map);
  walk.start_match("navigation water fixture did not start its match");
  check_build_placement(walk.runtime, PlacementFixture::islands);
  // The line also speaks for the land placement check at the end of play_on_land, so it belongs
  // after both have passed.
  std::puts(
      "build site fixture check: Embar Plateau occupied and map-edge refusals, all map-edge outline and zoom "
      "assertions; Hundred Reefs occupied, water and slope refusals, clear and bare/deposit MobileBuild assertions");
}

void use_the_panels(const NavigationWalk& walk) {
  Runtime& runtime = walk.runtime;
  return_to_skirmish_menu(runtime);
  walk.select_fixture_map(land_map);
  walk.start_match("navigation fixture did not restore its land match");
  disable_scenario(*runtime.match);
  // The check gets a function and not a finished frame, so each call shows the match as it is
  // then. The surface must be rendered before the frame is composed from it.
  check_selection_visuals(runtime, [&] {
    render_match_surface(runtime);
    return composed_frame(runtime);
  });
  show_match_build_page(runtime, 1);
  walk.keep_picture("native-match-build.ppm");
  check_pause_key(runtime);
  check_team_panels(runtime);
  check_match_panel_keys(runtime);
}

}  // namespace

// Starts on the skirmish menu. The first match is started here for play_on_land, while the two
// parts after it go back to the menu and start their own.
FirstSkirmish walk_through_skirmishes(const NavigationWalk& walk) {
  Runtime& runtime = walk.runtime;
  walk.select_fixture_map(land_map);
  walk.keep_picture("native-skirmish.ppm");
  // Set before the capacity is asked and before Start, since require_commanders later insists on
  // exactly two commanders.
  frontend_session(runtime).state.player_count = 2;
  const i32 start_positions = map_player_capacity(runtime, 2);
  walk.require(start_positions >= 2, "navigation check selected map lacks two start positions");
  walk.start_match("navigation check Start did not enter a real match");
  // Taken now, while the first match's content is loaded, as later matches load theirs. Entry 0
  // means no type and is left out: a table of 5 entries gives 4.
  const FirstSkirmish bootstrap{start_positions, match_content(runtime).loaded_types.size() - 1};

  play_on_land(walk);
  play_on_islands(walk);
  use_the_panels(walk);
  // check_skirmish_victory begins by clicking Start, so the panels' match has to be left first.
  return_to_skirmish_menu(runtime);
  check_skirmish_victory(runtime, walk.reports);
  check_deathmatch_respawn(runtime);
  check_dgun_order(runtime);
  check_attack_command(runtime);
  check_tracking_zoom(runtime);
  check_turret_draws(runtime, walk.reports);
  return bootstrap;
}

}  // namespace zq::app
