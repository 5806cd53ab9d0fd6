// What a mission asks of its match, and how its end is told.
#include <gmock/gmock.h>

#include <cstring>
#include <filesystem>
#include <fstream>

#include "../quiet-program.h"
#include "app/core/text/interface-language.h"
#include "app/match/hud/match-messages.h"
#include "app/match/match-clock.h"
#include "app/match/menus/last-blow.h"
#include "app/match/setup/match-content.h"
#include "app/match/view/camera/match-camera.h"
#include "app/screens/campaign/briefing.h"
#include "app/screens/campaign/campaign-state.h"
#include "app/screens/campaign/endgame.h"
#include "app/screens/campaign/last-session.h"
#include "app/screens/campaign/mission-services.h"
#include "app/screens/campaign/mission-start.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/screen-loading.h"
#include "checks/headless/headless-match.h"
#include "data/legacy-defs.h"
#include "formats/documents/script-document.h"
#include "sim/match-runtime/combat/health.h"
#include "sim/match-runtime/contest.h"
#include "sim/match-runtime/match-outcome.h"
#include "sim/match-runtime/match-teardown.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/queues.h"
#include "ui/campaign/unit-availability.h"

using namespace zq;
using namespace zq::app;

namespace {

struct Missions : testing::Test, QuietProgram {
  Missions() {
    QuietProgram::start();
    discover_campaigns(*runtime);
  }
  void start(std::size_t mission) {
    campaign_state(*runtime).selected_mission = mission;
    start_campaign_mission(*runtime);
  }
  World& world() { return runtime->match->world; }
  bool ended() { return local_control_last_session(runtime->endgame.get()).kind != formats::zqscript::NodeKind::null; }
  std::string last_session() {
    return write_document(local_control_last_session(runtime->endgame.get()), formats::zqscript::DocumentForm::json);
  }
};

}  // namespace

TEST_F(Missions, ABriefingDoesWithoutAFontThatCannotBeRead) {
  constexpr std::string_view fonts[] = {"fonts/*"};
  std::filesystem::create_directories(folder / "mod/fonts");
  std::ofstream{folder / "mod/fonts/comix.fnt"} << "no font";
  assets.prepend_loose_overlay(folder / "mod", fonts);
  campaign_state(*runtime).selected_mission = 1;
  show_mission_briefing(*runtime);
  EXPECT_EQ(runtime->state.screen, Screen::briefing);
  EXPECT_FALSE(campaign_state(*runtime).briefing.more_font);
  EXPECT_FALSE(campaign_state(*runtime).briefing.pager.lines.empty());
}

TEST_F(Missions, BeginAsTheirMapSays) {
  start(1);
  ASSERT_NE(runtime->match, nullptr) << runtime->state.status_text;
  const auto& mission = campaign_state(*runtime).campaign;
  EXPECT_EQ(session_schema(*runtime), mission.schema_name);
  for (const std::size_t player : {0, 1}) {
    EXPECT_FLOAT_EQ(world().players[player].metal, mission.metal[player]);
    EXPECT_FLOAT_EQ(world().players[player].energy, mission.energy[player]);
  }
  EXPECT_EQ(world().commander_rule, 0) << "a mission has its own end";
  ASSERT_FALSE(mission.starts.empty());
  const MapPoint view = view_camera(*runtime);
  const MapSize size = visible_map_size(*runtime);
  EXPECT_TRUE(mission.starts[0].x >= view.x && mission.starts[0].x < view.x + size.width);
  EXPECT_TRUE(mission.starts[0].z >= view.y && mission.starts[0].z < view.y + size.height);
}

// The enemy's last unit ends the mission, by the rules alone.
TEST_F(Missions, AreWonWhenNoEnemyIsLeft) {
  start(0);
  ASSERT_NE(runtime->match, nullptr) << runtime->state.status_text;
  EXPECT_FALSE(ended());
  for (int i = 0; i < 30; ++i) step_match_simulation(*runtime);
  EXPECT_EQ(runtime->match->contest->outcome, 0);
  for (auto& slot : runtime->match->slots) {
    if (slot.legacy.type_index && slot.legacy.player_id == 1) teardown_dead_unit(*runtime->match, slot);
  }
  for (int i = 0; i < 900 && !runtime->match->contest->outcome; ++i) step_match_simulation(*runtime);
  EXPECT_EQ(runtime->match->contest->outcome, 1);

  runtime->endgame.make().outcome = 1;
  keep_finished_match(*runtime);
  EXPECT_THAT(last_session(), testing::HasSubstr("victory"));
  EXPECT_THAT(last_session(), testing::HasSubstr("campaign"));
  start(1);
  EXPECT_FALSE(ended());
}

// Each way to win or lose is let happen in a match of its own.
TEST_F(Missions, TheEndTellsItsReason) {
  const std::string fallen = "Your commander has fallen", none_left = "You have no units left",
                    runner_fell = "Your Runner fell", come_through = "The enemy has come through",
                    enemy_fallen = "The enemy commander has fallen", there = "Marshal has arrived";
  constexpr u8 own = 0, enemy = 1;
  const struct {
    std::string rule;  // that of the mission, or what a commander's end means in a skirmish
    u8 player;         // whose units fall
    std::string falls;
    std::string reason;
  } cases[] = {
      {"CommanderKilled=1;", own, "ARMCOM", fallen},
      {"AllUnitsKilled=1;", own, "all", none_left},
      {"AllUnitsKilledOfType=ARMPW;", own, "ARMPW", runner_fell},
      {"UnitTypeKilled=ARMPW,2;", own, "ARMPW", runner_fell},
      {"DeathTimerRunsOut=3;", own, "", "The time is up"},
      {"AnyUnitPassesX=1800;", own, "", come_through},
      {"AnyUnitPassesZ=450;", own, "", come_through},
      {"it ends the game", own, "ARMCOM", fallen},
      {"the game goes on", own, "all", none_left},
      {"KillEnemyCommander=1;", enemy, "CORCOM", enemy_fallen},
      {"DestroyAllUnits=1;", enemy, "all", "The enemy has no units left"},
      {"KillAllMobileUnits=1;", enemy, "all", "The enemy has nothing left that moves"},
      {"KillAllOfType=CORMEX;", enemy, "CORMEX", "Ore Drill destroyed"},
      {"KillUnitType=CORAK,2;", enemy, "CORAK", "Lancer destroyed"},
      {"BuildUnitType=ARMPW;", enemy, "", "Runner built"},
      {"MoveUnitToRadius=ARMCOM,480,1380,200;", enemy, "", there},
      {"VictoryTimerRunsOut=3;", enemy, "", "You held out until the end"},
      {"KillEnemyCommander=1; VictoryTimerRunsOut=3;", enemy, "CORCOM", "All goals of this mission are reached"},
      {"it ends the game", enemy, "CORCOM", enemy_fallen},
      {"the game goes on", enemy, "all", "The enemy has no units left"}};
  const std::vector<u8> bytes = assets.read("maps/AC01.ota").bytes;
  const std::string map{bytes.begin(), bytes.end()};
  constexpr std::string_view maps[] = {"maps/*"};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.rule);
    const i32 outcome = c.player == own ? 2 : 1;
    if (c.rule.ends_with(';')) {
      const std::string usual_rule = c.player == own ? "CommanderKilled=1;" : "KillEnemyCommander=1;";
      const std::filesystem::path mod = folder / c.rule;
      std::filesystem::create_directories(mod / "maps");
      std::ofstream{mod / "maps/AC01.ota"} << std::string{map}.replace(map.find(usual_rule), usual_rule.size(), c.rule);
      assets.prepend_loose_overlay(mod, maps);
      start(0);
    } else {
      start_benchmark_skirmish(*runtime);
      world().commander_rule = c.rule == "it ends the game";
    }
    auto& match = *runtime->match;
    for (const Unit& unit : match.state.units) {
      const UnitDef* type = unit.type_index && unit.player_id == c.player ? definition_of(world(), unit) : nullptr;
      if (type && (c.falls == "all" || c.falls == type->unit_name))
        kill_unit(match, unit.index, sim::match_runtime::DeathKind::left_wreck);
    }
    for (int i = 0; i < 900 && !match.contest->outcome; ++i) step_match_simulation(*runtime);
    ASSERT_EQ(match.contest->outcome, outcome);
    runtime->endgame.make().outcome = outcome;
    keep_finished_match(*runtime);
    EXPECT_EQ(runtime->endgame.get()->match->reason, c.reason);
    release_endgame(*runtime);
    load(*runtime, Screen::main_menu);
  }
  for (const i32 outcome : {1, 2}) {
    start_benchmark_skirmish(*runtime);
    runtime->endgame.make().outcome = outcome;
    keep_finished_match(*runtime);
    EXPECT_EQ(runtime->endgame.get()->match->reason, "") << "a command has ended it";
    release_endgame(*runtime);
    load(*runtime, Screen::main_menu);
  }
}

TEST_F(Missions, AReachedGoalIsToldWhileOthersAreLeft) {
  const auto& names = campaign_state(*runtime).campaign_names;
  load_campaign_missions(*runtime, static_cast<std::size_t>(std::ranges::find(names, "Arm Basics") - names.begin()));
  start(0);
  ASSERT_NE(runtime->match, nullptr) << runtime->state.status_text;
  for (const Unit& unit : runtime->match->state.units) {
    const UnitDef* type = unit.type_index && unit.player_id == 1 ? definition_of(world(), unit) : nullptr;
    if (type && type->unit_name == std::string_view{"CORMEX"})
      kill_unit(*runtime->match, unit.index, sim::match_runtime::DeathKind::left_wreck);
  }
  for (int i = 0; i < 60; ++i) step_match_simulation(*runtime);
  EXPECT_EQ(runtime->match->contest->outcome, 0);
  EXPECT_THAT(match_message_lines(*runtime), testing::Contains("Goals reached: 1/2"));
}

// What fell in one fight stands in one line, which comes last again with each loss.
TEST_F(Missions, PlayersAreToldWhatTheyHaveLostAndWhere) {
  using sim::match_runtime::DeathKind;
  start_benchmark_skirmish(*runtime);
  const auto add = [&](u8 player, const char* name, i32 place) {
    const u16 type = data::defs::unit_defs_type_id(world().unit_defs, world().unit_def_count, name);
    const auto* unit =
        runtime->match->create({.player = player, .type = type, .x = place << 16, .z = place << 16, .finished = 1});
    return unit ? unit->index : u16{0};
  };
  const auto fall = [&](u8 player, const char* name, DeathKind kind = DeathKind::weapon) {
    const u16 unit = add(player, name, 900);
    kill_unit(*runtime->match, unit, kind);
    step_match_simulation(*runtime);
    return unit;
  };
  fall(0, "ARMPW"), fall(1, "CORAK"), fall(0, "FXAVEHW"), fall(0, "ARMPW", DeathKind::self_destruction);
  const u16 last = fall(0, "ARMPW");
  EXPECT_THAT(match_message_lines(*runtime), testing::ElementsAre("Lost: 2 x Runner, 1 x Vehicle Works"));

  const auto leads_to_the_fallen = [&](u16 unit) {
    EXPECT_EQ(add(0, "ARMPW", 100), unit) << "the next one no longer takes its number";
    set_camera(*runtime, {0, 0});
    sim::messages::cycle_reported_units(*runtime->view, message_hooks(*runtime));
    EXPECT_GT(view_camera(*runtime).y, 100);
  };
  leads_to_the_fallen(last);

  const auto lines = [&] { return match_message_lines(*runtime); };
  const auto say = [&](const char* text) { post_match_message(*runtime, text, sim::messages::notice, 0, no_player); };
  say("Goals reached: 1/2"), say("Runner: Under Attack");
  leads_to_the_fallen(fall(0, "ARMPW"));
  EXPECT_THAT(lines(), testing::ElementsAre("Goals reached: 1/2", "Runner: Under Attack",
                                            "Lost: 3 x Runner, 1 x Vehicle Works"));
  for (const char* name : {"ARMFLASH", "ARMSAM", "ARMSOLAR", "ARMMEX", "ARMFAV"}) fall(0, name);
  ASSERT_EQ(lines().size(), 3u);
  EXPECT_THAT(lines()[2], testing::MatchesRegex("Lost: 3 x Runner, .* \\+ [1-5]")) << "the line is full";

  for (int i = 0; i < 100; ++i) {
    say(std::to_string(i).c_str());
    if (i % 3 == 0) fall(0, "ARMPW");
  }
  const auto all = lines();
  EXPECT_EQ(all.size(), 10u) << "as many as there may be";
  EXPECT_THAT(all, testing::Contains(testing::StartsWith("Lost")).Times(1));
  EXPECT_THAT(all.back(), testing::StartsWith("Lost: 37 x Runner"));

  for (int tick = 0; tick < 16 * ticks_a_second; ++tick) step_match_simulation(*runtime);
  fall(0, "ARMPW");
  EXPECT_EQ(lines().back(), "Lost: 1 x Runner") << "another fight";
  set_language_choice(*runtime, "es");
  fall(0, "FXAVEHW");
  EXPECT_THAT(lines().back(), testing::StartsWith("P\xE9rdidas: ")) << "in the game's letters";
}

// The last enemy falls far from what the player looks at.
TEST_F(Missions, TheViewGoesToTheLastBlowUnlessThePlayerMovesIt) {
  for (const bool moved : {false, true}) {
    start_benchmark_skirmish(*runtime);
    set_camera(*runtime, {0, 0});
    const auto& match = *runtime->match;
    FixedVec3 there;
    for (const Unit& unit : match.state.units) {
      if (!unit.type_index || unit.player_id != 1) continue;
      there = {unit.x, unit.y, unit.z};
      kill_unit(*runtime->match, unit.index, sim::match_runtime::DeathKind::weapon);
    }
    for (u64 tick = 0; tick < 90; ++tick) {
      step_match_simulation(*runtime);
      show_last_blow(*runtime, tick * 33'333'333);
      if (moved && view_camera(*runtime).x > 0) set_camera(*runtime, {0, 0});
    }
    const MapPoint view = view_camera(*runtime);
    const MapSize size = visible_map_size(*runtime);
    const i32 x = there.x >> 16, z = there.z >> 16;
    const bool seen = x >= view.x && x < view.x + size.width && z >= view.y && z < view.y + size.height;
    EXPECT_EQ(seen, !moved);
    EXPECT_THAT(match_message_lines(*runtime), testing::Contains("Victory: The enemy commander has fallen"));
    load(*runtime, Screen::main_menu);
  }
}

// His units go with him, wherever they are.
TEST_F(Missions, AVictoryOverOneWhoLeftSaysSoAndLeavesTheView) {
  start_benchmark_skirmish(*runtime);
  set_camera(*runtime, {0, 0});
  note_departure(*runtime->match, 1 << 1);
  destroy_player_units(*runtime->match, 1);
  for (u64 tick = 0; tick < 90; ++tick) {
    step_match_simulation(*runtime);
    show_last_blow(*runtime, tick * 33'333'333);
  }
  EXPECT_THAT(match_message_lines(*runtime), testing::Contains("Victory: Your enemy has left the game"));
  EXPECT_EQ(view_camera(*runtime).x, 0);
  EXPECT_EQ(view_camera(*runtime).y, 0);
}

TEST_F(Missions, MayLeaveOutKindsOfUnits) {
  CampaignState& state = campaign_state(*runtime);
  ASSERT_TRUE(bind_campaign_mission(*runtime, 0));
  UnitDef units[4]{};
  const char* names[] = {"none", "ARMCOM", "armpw", "FXNOBODY"};
  for (std::size_t i = 0; i < 4; ++i) {
    std::strcpy(units[i].unit_name, names[i]);
    units[i].unit_flags = unit_flag_available;
  }
  const auto available = [&](std::size_t i) { return (units[i].unit_flags & unit_flag_available) != 0; };
  const auto& files = *campaign_env(*runtime).files;
  EXPECT_TRUE(ui::campaign::load_unit_availability(units, 4, state.campaign, files));
  EXPECT_TRUE(available(0) && available(1) && available(2));
  EXPECT_FALSE(available(3));

  units[3].unit_flags = unit_flag_available;
  ASSERT_TRUE(bind_campaign_mission(*runtime, 1));
  EXPECT_FALSE(ui::campaign::load_unit_availability(units, 4, state.campaign, files)) << "it has no such list";
  EXPECT_TRUE(available(3));
}

// The winner of a match between machines has gone when those who watched it read who won.
TEST_F(Missions, WhoLeavesLastHasWon) {
  start_benchmark_skirmish(*runtime);
  sim::match_runtime::Match& match = *runtime->match;
  for (const u8 p : {1, 0}) {
    std::strcpy(world().players[p].name, p ? "Ben" : "Ada");
    note_departure(match, static_cast<u16>(1 << p));
    world().players[p].units_owned = 0;
  }
  EXPECT_EQ(winners_of(match), "Ada");
  EXPECT_FALSE(match_drawn(match, campaign_state(*runtime)));
}

// Who watched a skirmish, or its recording, learns who won. When nobody is left, nobody has.
TEST_F(Missions, TheEndOfASkirmishNamesWhoIsLeft) {
  const struct {
    u16 units[2];
    bool allied, drawn;
    const char* winners;
  } cases[] = {{{5, 0}, false, false, "Ada"},
               {{5, 3}, false, false, ""},
               {{5, 3}, true, false, "Ada, Ben"},
               {{0, 0}, false, true, ""}};
  for (const auto& c : cases) {
    start_benchmark_skirmish(*runtime);
    for (u8 p = 0; p < 2; ++p) {
      Player& player = world().players[p];
      std::strcpy(player.name, p ? "Ben" : "Ada");
      player.units_owned = c.units[p];
      player.allies[1 - p] = c.allied;
    }
    keep_finished_match(*runtime);
    const FinishedMatch& match = *runtime->endgame.get()->match;
    EXPECT_EQ(match.drawn, c.drawn);
    EXPECT_EQ(match.winners, c.winners);
    release_endgame(*runtime);
    load(*runtime, Screen::main_menu);
  }
}
