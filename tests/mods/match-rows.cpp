// What rules do to a match as a whole: its start, sight, economy, units and the console.
#include <bit>

#include "app/match/menus/team-menu.h"
#include "app/match/view/pointer/armed-commands.h"
#include "data/legacy-defs.h"
#include "mods/rule-rows.h"
#include "sim/match-runtime/combat/damage.h"
#include "sim/match-runtime/combat/health.h"
#include "sim/match-runtime/land/build-sites.h"
#include "sim/match-runtime/land/land.h"
#include "sim/match-runtime/land/sight.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/units/gifts.h"
#include "sim/rules/sight/match-knowledge.h"
#include "ui/console/console.h"
#include "ui/hud/players/resource-sharing.h"
#include "view/world-view.h"

namespace zq::test {
namespace {

using namespace sim::match_runtime;

// The second time something else has drawn from the match's chance before.
std::string wind_after_other_chances(ModdedGame& game) {
  // Both matches run in one ModdedGame, one after the other. Each gives 60 wind speeds, read
  // before every step of 60 ticks, and the two lists are compared as text.
  std::string winds[2];
  for (std::string& wind : winds) {
    game.start_skirmish();
    // Only the second match gets here past the test, since `&wind` equals `winds` for the first.
    // One draw and one step of the other generator shift both sources of chance, so wind that
    // still comes out equal can't depend on them.
    if (&wind != winds) game.match().random.bounded(100), ++game.match().random_lcg;
    for (int i = 0; i < 60; ++i, game.tick(60)) wind += std::to_string(game.world().wind_speed) + " ";
  }
  return winds[0] == winds[1] ? "the same" : "another";
}

// The gift is 500 and the bar is 400. What the player earns by himself in these 60 ticks has to
// stay below the bar, so a longer wait here could make plain income look like a counted gift.
std::string statistics_of_a_gift(ModdedGame& game) {
  game.start_skirmish();
  game.tick(60);
  game.player(0).metal = 0;
  const f64 before = game.player(0).metal_produced_total;
  ui::hud::transfer_metal(game.world(), 1, 0, 500, true, {});
  game.tick(60);
  return game.player(0).metal_produced_total - before > 400 ? "counts as produced" : "doesn't count";
}

// With two computers and one ally, players 0 and 1 share a group and player 2 stands alone. The
// point asked about is the ally's own start, far outside what player 0 sees from his base.
std::string base_of_an_ally(ModdedGame& game) {
  game.start_skirmish({.computers = 2, .allies = 1});
  game.tick(60);
  return point_visible(game.match(), 0, game.point(1, 0, 0)) ? "seen" : "hidden";
}

// The player's radar and an ally's stand together. The ally's blinds the player's, if it may.
std::string enemy_beside_an_allied_jammer(ModdedGame& game) {
  game.start_skirmish({.computers = 2, .allies = 1});
  game.add(0, "FXARADR", 600, 0);
  game.add(1, "FXCRADR", 1000, 0);
  const u16 enemy = game.add(2, "FXCLAB", 1200, 0);
  // Radar and jammer belong to players 0 and 1, the two whose stores are filled here, so neither
  // goes dark for want of energy.
  game.tick_richly(120);
  const u32 state = game.unit(enemy).state_flags;
  // Either sign is enough for "hidden": the enemy is marked as jammed, or it never got onto the
  // radar.
  return state & unit_state::jammed || !(state & unit_state::on_radar) ? "hidden" : "on the radar";
}

std::string first_unit_on_escarpment(ModdedGame& game) {
  game.start_skirmish({.map = "escarpment"});
  const Unit& first = game.unit(game.player(0).first_unit);
  return definition_of(game.world(), first)->unit_name;
}

std::string eleven_given_structures(ModdedGame& game) {
  game.start_skirmish();
  begin_share_gift(game.match());
  // All eleven go between one begin and one end, so they count as a single gift. They stand 60
  // apart, from -300 to 300, to keep their footprints clear of each other.
  for (i32 i = 0; i < 11; ++i) share_gift_unit(game.match(), game.add(0, "ARMWIN", -300 + 60 * i, 300), 1);
  end_share_gift(game.match());
  game.tick(30);
  // The one taken off is the commander that player 1 starts with. The row expects 0 under the
  // rule, not ten: the whole gift stays behind, not just the eleventh structure.
  return std::to_string(game.player(1).units_owned - 1) + " arrive";
}

// The dead unit's number is what is watched. After 30 ticks the same type is made at the same
// spot, and an equal number means the slot was handed out again.
std::string place_of_the_dead(ModdedGame& game) {
  game.start_skirmish();
  const u16 first = game.add(0, "ARMPW", 100, 100);
  kill_unit(game.match(), first, DeathKind::self_destruction);
  game.tick(30);
  return game.add(0, "ARMPW", 100, 100) == first ? "is taken at once" : "stays empty";
}

// The empty yardmap goes in ahead of the unit's own, so it is the one that counts.
Tree wind_wheel_without_yard() { return changed_unit("ARMWIN", "yardmap=;"); }

std::string plots_of_a_wind_wheel(ModdedGame& game) {
  game.start_skirmish();
  const u16 wheel = game.add(0, "ARMWIN", 100, 100);
  game.tick(10);
  const auto& land = game.match().land->spatial_world;
  const Unit& unit = game.unit(wheel);
  // Plots lie row by row, so the index is the row times the width plus the column. In a land 256
  // plots wide, column 10 of row 3 is plot 778. This looks at the first plot of the footprint.
  const auto place =
      static_cast<std::size_t>(unit.footprint_z) * land.width + static_cast<std::size_t>(unit.footprint_x);
  return land.plots[place].plot_flags & sim::spatial_state::yard_solid_mark ? "a building's" : "a unit's";
}

// Deep enough to cover the feet, not the head.
std::string wading_commander(ModdedGame& game) {
  game.start_skirmish();
  // Goes along one line of the map, one world unit at a time, until the ground is at least 10
  // below the sea: with the sea at 75, ground at 65 will do and 66 won't. The loop has no other
  // end, so the map must have such water on this line.
  for (i32 x = 3200 - 1024;; ++x) {
    const FixedVec3 place = game.point(0, x, 330 - 1024);
    if ((place.y >> 16) > game.world().sea_level - 10) continue;
    const u16 commander = game.add(0, "ARMCOM", place);
    game.tick(30);
    return std::to_string(game.unit(commander).sea_occupy);
  }
}

Tree hidden_tower() { return changed_unit("FXATOWR", "init_cloaked=1; cloakcost=1; mincloakdistance=10;"); }

std::string frame_of_a_hidden_tower(ModdedGame& game) {
  game.start_skirmish();
  // Added unfinished and set half built. Nobody works on it, so it is still a frame when the
  // answer is read, and the filled stores rule out a lack of energy as the reason for not
  // cloaking.
  const u16 tower = game.add(0, "FXATOWR", game.point(0, 0, 300), false);
  game.unit(tower).build_remaining = 0.5f;
  game.tick_richly(60);
  return game.unit(tower).activation & activation_bit::cloaked ? "cloaked" : "seen";
}

std::string after_atm(ModdedGame& game) {
  game.start_skirmish();
  // From an empty store the metal that is left is just what the command gave. The storage is
  // raised to 9000 so that the full 1000 fits without the rule.
  game.player(0).metal = 0;
  game.player(0).metal_storage = 9000;
  game.say("+atm");
  return std::to_string(static_cast<int>(game.player(0).metal)) + " metal";
}

std::string command_control(ModdedGame& game) {
  game.start_skirmish();
  game.say("+control 1");
  return game.world().local_player == 1 ? "takes over" : "does nothing";
}

// The commander's health is set to 0 with no tick after it, so the command meets a player whose
// commander is lost but whose match goes on. An allowed line shows up as the status text, which is
// how the two cases are told apart.
std::string taking_from_the_fallen(ModdedGame& game) {
  game.start_skirmish();
  game.world().commander_rule = 1;
  game.unit(game.commander(1)).health = 0;
  game.say(".take");
  return game.runtime().state.status_text == ".take" ? "is said" : "is refused";
}

std::string debug_keys_by_f10(ModdedGame& game) {
  game.start_skirmish();
  game.say("+Gap Mule Vixen Daybook Tumbly Pergid");
  // The key comes after the chat line, and the answer is read from the match flags of the view,
  // not from anything drawn.
  game.key(SDLK_F10);
  return game.view().match_flags & ui::console::debug_keys_on ? "on" : "off";
}

Tree turning_collector() { return changed_unit("ARMSOLAR", "facings=SE;"); }

std::string sides_of_a_collector(ModdedGame& game) {
  game.start_skirmish();
  // Each side that the collector may face is one bit. Without the rule a single bit is set; with
  // "SE" under the key that the row names there are two.
  return std::to_string(std::popcount(build_facings(game.match(), game.type("ARMSOLAR"))));
}

// Something that moves among what the commander builds.
Tree runner_of_the_commander() {
  return {{"download/tried.tdf", "[MENUENTRY1] { UNITMENU=ARMCOM; MENU=5; BUTTON=0; UNITNAME=ARMPW; }"}};
}

std::string button_of_a_runner(ModdedGame& game) {
  game.start_skirmish();
  game.select(game.commander(0));
  game.tick();
  // The new entry lies on a later page of the build menu, and `press` finds only buttons that are
  // there now. Fewer turns would end in a failure about a missing button.
  for (int i = 0; i < 3; ++i) game.press("ARMNEXT");
  game.press("ARMPW");
  return app::command_armed(game.runtime()) ? "asks for a place" : "asks for none";
}

Tree runner_for_water() { return changed_unit("ARMPW", "yardmap=wwww;"); }

std::string runner_on_land(ModdedGame& game) {
  game.start_skirmish();
  const FixedVec3 place = game.point(0, 100, 100);
  // A shift by 20 drops the 16 bits of fraction and divides by the 16 world units of a plot: 1,124
  // units become plot 70.
  return building_site(game.match(), game.type("ARMPW"), place.x >> 20, place.z >> 20, 0, 0, {}) ? "may be placed"
                                                                                                 : "may not";
}

std::string tab_key(ModdedGame& game) {
  game.start_skirmish();
  game.key(SDLK_TAB);
  return app::team_panel_open(game.runtime()) ? "the team menu" : "no menu";
}

std::string fastest_game(ModdedGame& game) {
  game.start_skirmish();
  // Forty presses are more than either limit needs, so what is read is the limit itself and not a
  // speed on the way to it.
  for (int i = 0; i < 40; ++i) game.key(SDLK_PLUS);
  return std::to_string(game.world().game_speed);
}

}  // namespace

// The fields are the rule, its value, the words without and with it, the scene, and files for the
// mod if the scene needs them. The value is pasted into the mod's YAML after the rule's name. That
// is why build-rotation can carry a line break: "data-keys" then starts in the first column and
// becomes a key of the mod itself, no longer one of its hacks. It is absent from the run with
// "false".
std::vector<RuleRow> match_rows() {
  return {
      {"economy.deterministic-wind", "true", "another", "the same", wind_after_other_chances},
      {"economy.stats-exclude-shared-income", "true", "counts as produced", "doesn't count", statistics_of_a_gift},
      {"intel.allied-los-sharing", "true", "hidden", "seen", base_of_an_ally},
      {"intel.allied-jammers-ignored", "true", "hidden", "on the radar", enemy_beside_an_allied_jammer},
      {"setup.map-scripted-units", "true", "ARMCOM", "ARMFLASH", first_unit_on_escarpment},
      {"sharing.structure-gift-rate-limit", "true", "11 arrive", "0 arrive", eleven_given_structures},
      {"sharing.take-requires-live-commander", "true", "is said", "is refused", taking_from_the_fallen},
      {"units.id-reuse-delay", "true", "is taken at once", "stays empty", place_of_the_dead},
      {"units.skip-empty-yardmap", "true", "a building's", "a unit's", plots_of_a_wind_wheel, wind_wheel_without_yard},
      {"units.water-state-rules", "true", "0", "2", wading_commander},
      {"units.init-cloaked-after-build", "true", "cloaked", "seen", frame_of_a_hidden_tower, hidden_tower},
      {"units.build-rotation", "true\ndata-keys: {units: {build-facings: facings}}", "1", "2", sides_of_a_collector,
       turning_collector},
      {"units.placement-by-builder", "true", "asks for none", "asks for a place", button_of_a_runner,
       runner_of_the_commander},
      {"units.mobile-unit-yardmap", "true", "may be placed", "may not", runner_on_land, runner_for_water},
      {"teams.alliance-menu-all-game-types", "true", "no menu", "the team menu", tab_key},
      {"console.ai-control-cheat-group", "true", "does nothing", "takes over", command_control},
      {"console.key-remaps", "true", "off", "on", debug_keys_by_f10},
      {"console.atm-amount", "{amount: 50}", "1000 metal", "50 metal", after_atm},
      {"console.game-speed-range", "{max: 30}", "20", "30", fastest_game},
  };
}

}  // namespace zq::test
