// Matches of the fixture game, started as a player starts them, without a window.
#include <gmock/gmock.h>

#include <set>

#include "../quiet-program.h"
#include "app/core/options/options.h"
#include "app/core/services/offline-services.h"
#include "app/files/mods/mod-switch.h"
#include "app/match/hud/match-messages.h"
#include "app/match/match-clock.h"
#include "app/match/setup/bootstrap.h"
#include "app/match/setup/match-content.h"
#include "app/match/setup/seats/seating.h"
#include "app/match/setup/seats/shared-seats.h"
#include "app/match/view/game-speed.h"
#include "app/match/view/match-entry.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/maps/selected-map.h"
#include "app/screens/saves/load-match.h"
#include "app/screens/saves/save-load-state.h"
#include "app/screens/saves/save-match.h"
#include "app/screens/settings/apply-settings.h"
#include "app/screens/settings/next-game.h"
#include "app/screens/settings/settings-state.h"
#include "checks/headless/headless-match.h"
#include "checks/synthetic-clicks.h"
#include "data/legacy-defs.h"
#include "data/match-rules.h"
#include "sim/match-runtime/digests/trace-recorder.h"
#include "sim/match-runtime/match-outcome.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/queues.h"
#include "sim/match-runtime/orders/saved-orders.h"
#include "sim/orders/units/legacy-views.h"
#include "view/world-view.h"

using namespace zq;
using namespace zq::app;

namespace {

// The tests start matches from the skirmish roster or from a shared start, step the simulation by
// hand and compare the world with what was asked for. The constructor starts the program, and a
// test may call start() again for a fresh one. The roster and the preferences belong to the
// session and carry over from one match to the next, while world() and view() need a running
// match. A skirmish is set up in order: controllers in the slots, then select_map,
// map_player_capacity and start_skirmish.
struct MatchStart : testing::Test, QuietProgram {
  MatchStart() { start(); }
  auto& roster() { return frontend_session(*runtime).skirmish; }
  World& world() { return runtime->match->world; }
  WorldView& view() { return *runtime->view; }
  // Gives the first matching unit, or null if the player has none. An owner_ref is the player's
  // number plus one, so the units of player 0 carry 1, and entries with a type_index of 0 are
  // passed over. The pointer leads into the running match and must not be kept across a new start.
  const Unit* commander(u8 player) {
    for (const Unit& unit : runtime->match->state.units) {
      if (unit.type_index && unit.owner_ref == player + 1u && sim::match_runtime::side_commander(world(), unit))
        return &unit;
    }
    return nullptr;
  }
};

// Moves the match on by the given ticks before it takes the digest, so two calls in a row give the
// digests of different moments. The sides need one entry for each unit before they are filled, and
// the total section stands for the whole digest.
u64 digest_after(Runtime& runtime, u32 ticks) {
  for (u32 i = 0; i < ticks; ++i) step_match_simulation(runtime);
  std::vector<sim::trace::UnitSide> sides(runtime.match->state.units.size());
  fill_trace_sides(*runtime.match, sides);
  return match_tick_digest(*runtime.match, sides)[sim::trace::Section::total].value;
}

}  // namespace

TEST_F(MatchStart, CommandersStandWhereTheMapSays) {
  start_benchmark_skirmish(*runtime);
  ASSERT_TRUE(runtime->match);
  EXPECT_EQ(world().local_player, 0);
  for (u8 player = 0; player < 2; ++player) {
    const Unit* unit = commander(player);
    ASSERT_NE(unit, nullptr) << "player " << int{player};
    const auto& marker = selected_map(*runtime).start_markers[player];
    // Unit positions are fixed-point numbers with 16 bits of fraction, while markers are whole
    // numbers. A marker at 100 matches a unit whose x is 6553600, and the shift drops any
    // fraction.
    EXPECT_EQ(unit->x >> 16, marker.x);
    EXPECT_EQ(unit->z >> 16, marker.z);
    EXPECT_EQ(world().players[player].metal, 1000);
  }
  EXPECT_FALSE(allied(*runtime->match, 0, 1));
}

TEST_F(MatchStart, RandomLocationsAreTheFixedOnesDealtOutAnew) {
  start_benchmark_skirmish(*runtime);
  using Places = std::array<i32, 2>;
  // The positions are copied as numbers, because the matches started below replace the units they
  // were read from.
  const Places fixed{commander(0)->x, commander(1)->x}, swapped{fixed[1], fixed[0]};
  const auto seen = [&](i32 location) {
    frontend_session(*runtime).preferences.skirmish_location = location;
    std::set<Places> places;
    // Equal deals fall together in the set. Fixed locations must leave one entry after eight
    // seeds, and random ones exactly two, since two players can only keep or swap their places.
    // The seeds are set here, so the result doesn't hang on chance.
    for (u32 seed = 1; seed <= 8; ++seed) {
      runtime->options.seed = seed;
      start_skirmish(*runtime, run_unit_limit(*runtime));
      places.insert({commander(0)->x, commander(1)->x});
    }
    return places;
  };
  EXPECT_THAT(seen(1), testing::ElementsAre(fixed));
  EXPECT_THAT(seen(0), testing::UnorderedElementsAre(fixed, swapped));
}

TEST_F(MatchStart, TheSmallGamePlaysByItsOwnRules) {
  start_benchmark_skirmish(*runtime);
  EXPECT_TRUE(runtime->match->rules_view()->weapons_retarget_out_of_range.on);
}

TEST_F(MatchStart, TheMouseGivesOrdersAsThePlayerLikesIt) {
  start_benchmark_skirmish(*runtime);
  EXPECT_EQ(view().interface_mode, 0);
  leave_match(*runtime);
  // The preference is changed between the matches, and the view of the next one has to take it up.
  frontend_session(*runtime).preferences.interface_type = 1;
  start_skirmish(*runtime, run_unit_limit(*runtime));
  EXPECT_EQ(view().interface_mode, 1);
}

// The same seed gives the same match, and each match begins anew.
TEST_F(MatchStart, TheSameSeedGivesTheSameMatch) {
  // Both matches start from the same options, so the seed is the same, and both are measured after
  // 200 ticks. Anything left over from the first match that bears on the second would show in the
  // digest.
  start_benchmark_skirmish(*runtime);
  const u64 first = digest_after(*runtime, 200);
  leave_match(*runtime);
  EXPECT_FALSE(runtime->match);
  start_skirmish(*runtime, run_unit_limit(*runtime));
  enter_match_view(*runtime);
  EXPECT_EQ(digest_after(*runtime, 200), first);
}

TEST_F(MatchStart, ASpeedThatThePlayerChoosesIsKept) {
  start_benchmark_skirmish(*runtime);
  // 12 comes first because 10 is also the speed before any choice. The second pass then shows that
  // going back to 10 is kept as well, and that the 15 of the other player is not.
  for (const u16 chosen : {12, 10}) {
    set_game_speed(*runtime, chosen);
    take_game_speed(*runtime, 15);  // by another player, for this match alone
    leave_match(*runtime);
    start_skirmish(*runtime, run_unit_limit(*runtime));
    enter_match_view(*runtime);
    EXPECT_EQ(world().game_speed, chosen);
  }
}

TEST_F(MatchStart, OptionsKeptInAMatchChangeTheNextOnesSpeedOnlyWhereThePlayerDid) {
  start_benchmark_skirmish(*runtime);
  take_game_speed(*runtime, 14);
  // A reference, so that the checks below see what saving writes to the preference.
  const auto& kept = frontend_session(*runtime).preferences.game_speed;
  take_live_settings(*runtime);
  const auto before = engine_settings(*runtime);
  EXPECT_EQ(before.game_options.game_speed, 14);
  auto after = before;
  after.game_options.scroll_speed = 45;
  // The first pass leaves the speed at the 14 that the match already had and changes only the
  // scrolling, so the preference stays at 10. In the second, 12 differs from the speed in before,
  // which counts as the player's choice and is kept. The match itself follows the options both
  // times.
  for (const i32 speed : {14, 12}) {
    after.game_options.game_speed = speed;
    apply_engine_settings(*runtime, after);
    save_engine_settings(*runtime, before, after);
    EXPECT_EQ(world().game_speed, speed);
    EXPECT_EQ(kept, speed == 14 ? 10 : 12);
  }
}

// The options were open in the match, so they still show its speed when a mod is chosen afterwards.
TEST_F(MatchStart, AModChosenAfterAMatchDoesNotKeepAnothersSpeed) {
  const std::filesystem::path mod = std::filesystem::path{testing::TempDir()} / "mod-after-a-match";
  std::filesystem::create_directories(mod / "units");
  start_benchmark_skirmish(*runtime);
  // The speed of 14 holds for this match only, and the next call copies it into the settings,
  // where it must not outlast the change of mod.
  take_game_speed(*runtime, 14);
  take_live_settings(*runtime);
  leave_match(*runtime);
  EXPECT_EQ(switch_to_mod(*runtime, mod), "");
  EXPECT_EQ(frontend_session(*runtime).preferences.game_speed, 10);
  EXPECT_EQ(engine_settings(*runtime).game_options.game_speed, 10);
}

TEST_F(MatchStart, TheClockTicksThirtyTimesASecond) {
  start_benchmark_skirmish(*runtime);
  const auto& timing = match_clock(*runtime).timing;
  // The time is in milliseconds and moves in steps of 16, about one frame each. Two seconds at
  // thirty ticks make 60, and one tick either way is allowed for rounding. The world must have
  // been stepped once for each tick counted.
  for (u32 now = 0; now <= 2000; now += 16) advance_match_clock(*runtime, now);
  EXPECT_NEAR(timing.tick, 60, 1);
  EXPECT_EQ(world().game_tick, static_cast<i32>(timing.tick));
  match_clock(*runtime).paused = true;
  const u32 before = timing.tick;
  // Another 500 milliseconds would be worth about 15 ticks, but a paused clock counts none.
  advance_match_clock(*runtime, 2500);
  EXPECT_EQ(timing.tick, before);
}

TEST_F(MatchStart, ComputersAlonePlayForSomeoneWhoWatches) {
  for (auto& slot : roster().slots) slot.controller = 0;
  // With nobody but computers in slots 1 and 2, the one who watches is given the first of them.
  // The seats are then dealt again below, so that the match is played by slots 0 and 1.
  roster().slots[1].controller = roster().slots[2].controller = 2;
  EXPECT_EQ(choose_local_slot(roster(), true), 1);
  select_map(*runtime, "knoll");
  map_player_capacity(*runtime, 3);
  roster().slots[0].controller = 2;
  roster().slots[2].controller = 0;
  start_skirmish(*runtime, 100);
  EXPECT_TRUE(local_player_watches(*runtime));
  EXPECT_EQ(world().players[0].controller, controller::computer);
  EXPECT_EQ(world().sight_rules & 3, 0) << "the whole map is open to who watches";
}

TEST_F(MatchStart, AllianceGroupsHoldBothWays) {
  using ui::frontend_state::game_entry::no_alliance;
  auto& slots = roster().slots;
  const struct {
    i32 first, second;
    bool allied;
  } cases[] = {{2, 2, true}, {no_alliance, no_alliance, false}, {1, 2, false}};
  // Equal groups alone don't make allies: two slots in group 2 are allied, but two that both hold
  // no_alliance are not. Each direction is asked for separately, since an alliance could hold one
  // way only.
  for (const auto& c : cases) {
    slots[0].controller = 1, slots[1].controller = 2;
    slots[0].ally_group = c.first, slots[1].ally_group = c.second;
    // The map name is empty only until a map has been chosen, so later passes select the same map
    // again.
    select_map(*runtime, roster().map_name.empty() ? "knoll" : roster().map_name);
    map_player_capacity(*runtime, 2);
    start_skirmish(*runtime, 100);
    EXPECT_EQ(zq::sim::match_runtime::allied(*runtime->match, 0, 1), c.allied) << c.first << " and " << c.second;
    EXPECT_EQ(zq::sim::match_runtime::allied(*runtime->match, 1, 0), c.allied) << c.first << " and " << c.second;
    EXPECT_EQ(world().players[0].allied_by[1], c.allied) << "the light beside his name";
  }
}

// Between players a seat may stay open. The knoll has places for two or three.
TEST_F(MatchStart, OpenSeatsKeepNobodyFromPlaying) {
  auto& slots = roster().slots;
  select_map(*runtime, "knoll");
  // Each case names the seat of the computer and the marker where it must stand. Seats 1 and 2
  // keep the marker of their own number. Seat 3 would need a fourth place, which the knoll doesn't
  // have, and stands at marker 1 instead.
  const struct { std::size_t computer, place; } cases[] = {{1, 1}, {2, 2}, {3, 1}};
  for (const auto& c : cases) {
    // Without this the computer of the pass before would still hold its seat and join the match.
    for (auto& slot : slots) slot.controller = 0;
    slots[0].controller = 1, slots[c.computer].controller = 2;
    map_player_capacity(*runtime, 2);
    start_skirmish(*runtime, 100);
    const Unit* unit = commander(static_cast<u8>(c.computer));
    ASSERT_NE(unit, nullptr) << "seat " << c.computer;
    EXPECT_EQ(unit->x >> 16, selected_map(*runtime).start_markers[c.place].x) << "seat " << c.computer;
  }
}

TEST_F(MatchStart, AMapMayLeaveOutNumbersOfItsStartPositions) {
  select_map(*runtime, "knoll");
  for (auto& schema : selected_map(*runtime).metadata->schemas) {
    // Leaves gaps in the numbering: starts 1 and 2 become 3 and 6. The change is made to the
    // selected map's loaded data, so it has to come after select_map.
    for (auto& start : schema.starts) start.number *= 3;
  }
  ASSERT_GE(map_player_capacity(*runtime, 2), 2);
  auto& slots = roster().slots;
  slots[0].controller = 1, slots[1].controller = 2;
  start_skirmish(*runtime, 100);
  EXPECT_NE(commander(1), nullptr);
}

// Who leaves just as the host begins is missing on some of the machines only.
TEST_F(MatchStart, AllMachinesTakeTheMapsPlacesForThoseToWhomTheHostHasDealtThem) {
  for (const u8 seated : {3, 2}) {
    SharedStart start;
    // The host has dealt places to three seats: seat 0 has place 2, seat 1 has place 0 and seat 2
    // has place 1, with -1 for the rest. When only two are still seated, place 2 is in use all the
    // same, so the schema must not be chosen by the number of players present.
    start.start_positions = {2, 0, 1, -1, -1, -1, -1, -1, -1, -1};
    for (u8 seat = 0; seat < seated; ++seat) {
      start.seats[seat].active = 1;
      start.seats[seat].controller = seat ? controller::remote : controller::human;
    }
    select_map(*runtime, "knoll");
    MatchBootstrap request;
    request.unit_limit = 100;
    request.start_positions = request.network = true;
    // The request holds only a pointer, so start has to live until bootstrap_match has returned.
    request.shared = &start;
    bootstrap_match(*runtime, request);
    ASSERT_NE(commander(0), nullptr);
    EXPECT_EQ(selected_map(*runtime).schema_name, "Schema 0") << seated;
  }
}

TEST_F(MatchStart, AMatchThatCannotStartSaysWhy) {
  MatchBootstrap request;
  request.unit_limit = 100;
  request.start_positions = request.skirmish_roster = true;
  // Turns the exception of a refused start into its text, so that the checks can compare reasons.
  // The request is captured by reference and used again each time, and only the session's state
  // changes between calls.
  const auto refusal = [&]() -> std::string {
    try {
      bootstrap_match(*runtime, request);
    } catch (const std::exception& error) {
      return error.what();
    }
    return "";
  };
  EXPECT_EQ(refusal(), "selected map has no start-position schema");
  select_map(*runtime, "knoll");
  map_player_capacity(*runtime, 2);
  auto& slots = roster().slots;
  // Three seats are taken while the map was picked for two players, so one of them finds no place.
  slots[0].controller = 1, slots[1].controller = 0, slots[8].controller = slots[9].controller = 2;
  EXPECT_THAT(refusal(), testing::StartsWith("selected map lacks start position 2"));
  // A skirmish slot may hold 0, 1 or 2. The same seats are now refused for the 3, and no longer
  // for the missing place.
  slots[9].controller = 3;
  EXPECT_EQ(refusal(), "skirmish player has invalid controller state");
}

TEST_F(MatchStart, RepeatedErrorsAreToldNowAndThen) {
  testing::internal::CaptureStderr();
  // The same text is told the first, second, fourth and eighth time, so the ninth call stays
  // silent. A different text is told at once and without a count.
  for (int i = 0; i < 9; ++i) report_match_tick_error(*runtime, "lost");
  report_match_tick_error(*runtime, "found");
  EXPECT_EQ(testing::internal::GetCapturedStderr(),
            "simulation error: match tick 0: lost\n"
            "simulation error: match tick 0: lost (x2)\n"
            "simulation error: match tick 0: lost (x4)\n"
            "simulation error: match tick 0: lost (x8)\n"
            "simulation error: match tick 0: found\n");
}

TEST_F(MatchStart, TheCommanderIsSelectedAndSpeaksForItself) {
  start_benchmark_skirmish(*runtime);
  const Unit* unit = commander(0);
  ASSERT_NE(unit, nullptr);
  EXPECT_TRUE(unit->state_flags & unit_state::selected);
  EXPECT_FALSE(commander(1)->state_flags & unit_state::selected);

  constexpr auto arrived = data::UnitAnnouncementCategory::arrived;
  auto& services = match_services(*runtime).offline;
  // One announcement is queued for a unit of each player, and pumping must give back only that of
  // the local player.
  services.enqueue_announcement(runtime->match->slots[unit->index], arrived);
  services.enqueue_announcement(runtime->match->slots[commander(1)->index], arrived);
  const auto said = services.pump_announcements();
  ASSERT_EQ(said.size(), 1u) << "what the others' units say is not heard";
  EXPECT_EQ(said[0].unit, unit->index);

  post_unit_report(*runtime, unit->index, said[0].type, "Ready");
  constexpr u16 nobody = 0;  // like a unit that died before its report came up
  // Index 0 belongs to no unit, yet the report must still appear with a speaker's name before it.
  post_unit_report(*runtime, nobody, said[0].type, "Under Attack");
  const auto lines = match_message_lines(*runtime);
  EXPECT_THAT(lines, testing::ElementsAre("Marshal: Ready", "Marshal: Under Attack"));
}

TEST_F(MatchStart, ASavedGameGoesOn) {
  start_benchmark_skirmish(*runtime);
  for (int i = 0; i < 1000; ++i) step_match_simulation(*runtime);
  ASSERT_TRUE(save_match_game(*runtime, folder / "a.sav", "a game", 1)) << runtime->state.status_text;
  EXPECT_EQ(runtime->state.status_text, "Saved a.sav");
  // Two digests are kept, one of the moment of saving and one 150 ticks later, for the loaded
  // match to be held against.
  const u64 saved = match_world_digest(*runtime);
  digest_after(*runtime, 150);
  const u64 later = match_world_digest(*runtime);

  // The program starts afresh with another seed, so the matching digests have to come from the
  // saved file and not from a match begun in the same way.
  options.seed = 2;
  start();
  ASSERT_TRUE(load_saved_game(*runtime, folder / "a.sav")) << runtime->state.status_text;
  EXPECT_EQ(runtime->state.status_text, "Loaded a.sav at tick 1000");
  EXPECT_EQ(runtime->save_load.get()->restore_failures, 0u);
  EXPECT_EQ(match_world_digest(*runtime), saved);
  // The restored match must also play on alike. State that the digest doesn't cover, but that
  // bears on the next 150 ticks, would show here if it had been lost.
  digest_after(*runtime, 150);
  EXPECT_EQ(match_world_digest(*runtime), later);

  EXPECT_FALSE(load_saved_game(*runtime, folder / "none.sav"));
  EXPECT_TRUE(runtime->match) << "the running match goes on";
}
