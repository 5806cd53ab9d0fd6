// What a mission asks of its match, and how its end is told.
#include <gmock/gmock.h>

#include <cstring>
#include <filesystem>
#include <fstream>

#include "../quiet-program.h"
#include "app/core/text/interface-language.h"
#include "app/match/hud/match-messages.h"
#include "app/match/match-clock.h"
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
#include "netgame/match/net-match.h"
#include "sim/match-runtime/combat/damage.h"
#include "sim/match-runtime/combat/health.h"
#include "sim/match-runtime/contest.h"
#include "sim/match-runtime/match-outcome.h"
#include "sim/match-runtime/match-teardown.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/queues.h"
#include "ui/campaign/unit-availability.h"

using namespace zq;
using namespace zq::app;

namespace {

// Starts campaign missions without a window, steps their simulation and checks how they begin, how
// they end and what is remembered of the end. A test chooses a mission through start(), changes
// units or files, and steps until the contest has an outcome: 1 when won, 2 when lost, 0 while it
// goes on. The remembered session is read as a script document, whose null kind means that nothing
// was kept. The campaigns must be discovered before a mission can be chosen, which the constructor
// sees to.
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
  // The overlay goes in front of the other sources but answers for the fonts alone, so the rest of
  // the briefing still loads from its usual place.
  assets.prepend_loose_overlay(folder / "mod", fonts);
  campaign_state(*runtime).selected_mission = 1;
  show_mission_briefing(*runtime);
  EXPECT_EQ(runtime->state.screen, Screen::briefing);
  // The unreadable font is left unset, while the text is laid out into lines all the same.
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
  // The first start must lie in the visible part of the map; the left and upper edges count as
  // inside, the right and lower ones do not.
  EXPECT_TRUE(mission.starts[0].x >= view.x && mission.starts[0].x < view.x + size.width);
  EXPECT_TRUE(mission.starts[0].z >= view.y && mission.starts[0].z < view.y + size.height);
}

// The enemy's last unit ends the mission, by the rules alone.
TEST_F(Missions, AreWonWhenNoEnemyIsLeft) {
  start(0);
  ASSERT_NE(runtime->match, nullptr) << runtime->state.status_text;
  EXPECT_FALSE(ended());
  // The mission must not count as won while the enemy still has units, so it runs a while before
  // they are taken away.
  for (int i = 0; i < 30; ++i) step_match_simulation(*runtime);
  EXPECT_EQ(runtime->match->contest->outcome, 0);
  // The units are removed directly rather than by damage, which leaves the rules to notice that
  // player 1 has none.
  for (auto& slot : runtime->match->slots) {
    if (slot.legacy.type_index && slot.legacy.player_id == 1) teardown_dead_unit(*runtime->match, slot);
  }
  // The rules need not answer in the same tick. The loop ends at the first outcome, and 900 ticks
  // keep a failure from running forever.
  for (int i = 0; i < 900 && !runtime->match->contest->outcome; ++i) step_match_simulation(*runtime);
  EXPECT_EQ(runtime->match->contest->outcome, 1);

  // The endgame screen never runs here, so its outcome is set by hand before the finished match is
  // kept.
  runtime->endgame.make().outcome = 1;
  keep_finished_match(*runtime);
  EXPECT_THAT(last_session(), testing::HasSubstr("victory"));
  EXPECT_THAT(last_session(), testing::HasSubstr("campaign"));
  // Starting another mission must forget the session that was kept for the last one.
  start(1);
  EXPECT_FALSE(ended());
}

TEST_F(Missions, TheFirstLessonIsWonByWhoCapturesTheDrill) {
  load_campaign_missions(*runtime, 0);
  start(0);
  auto& match = *runtime->match;
  // All units of player 1 change sides, and every ARMFAV, whoever owned it, is sent to the same
  // place. The target is shifted by 16 bits, as unit coordinates are.
  for (const Unit& unit : match.state.units) {
    if (unit.type_index && unit.player_id == 1) transfer_unit(match, unit.index, 0, nullptr);
    if (unit.type_index && definition_of(world(), unit)->unit_name == std::string_view{"ARMFAV"})
      issue_ground_move(match, unit.index, {560 << 16, 0, 780 << 16}, false);
  }
  for (int i = 0; i < 1800 && !match.contest->outcome; ++i) step_match_simulation(*runtime);
  EXPECT_EQ(match.contest->outcome, 1);
}

// Each way to win or lose is let happen in a match of its own.
TEST_F(Missions, EachWayToWinOrLoseEndsTheMatch) {
  constexpr u8 own = 0, enemy = 1;
  const struct {
    std::string rule;  // that of the mission, or what a commander's end means in a skirmish
    u8 player;         // whose units fall
    std::string falls;
  } cases[] = {{"CommanderKilled=1;", own, "ARMCOM"},
               {"AllUnitsKilled=1;", own, "all"},
               {"AllUnitsKilledOfType=ARMPW;", own, "ARMPW"},
               {"UnitTypeKilled=ARMPW,2;", own, "ARMPW"},
               {"DeathTimerRunsOut=3;", own, ""},
               {"AnyUnitPassesX=1800;", own, ""},
               {"AnyUnitPassesZ=450;", own, ""},
               {"it ends the game", own, "ARMCOM"},
               {"the game goes on", own, "all"},
               {"KillEnemyCommander=1;", enemy, "CORCOM"},
               {"DestroyAllUnits=1;", enemy, "all"},
               {"KillAllMobileUnits=1;", enemy, "all"},
               {"KillAllOfType=CORMEX;", enemy, "CORMEX"},
               {"KillUnitType=CORAK,2;", enemy, "CORAK"},
               {"BuildUnitType=ARMPW;", enemy, ""},
               {"MoveUnitToRadius=ARMCOM,480,1380,200;", enemy, ""},
               {"VictoryTimerRunsOut=3;", enemy, ""},
               {"KillEnemyCommander=1; VictoryTimerRunsOut=3;", enemy, "CORCOM"},
               {"it ends the game", enemy, "CORCOM"},
               {"the game goes on", enemy, "all"}};
  const std::vector<u8> bytes = assets.read("maps/AC01.ota").bytes;
  const std::string map{bytes.begin(), bytes.end()};
  constexpr std::string_view maps[] = {"maps/*"};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.rule);
    // The outcome is told from the side of player 0: if his own units are the ones to fall he
    // loses with 2, otherwise he wins with 1. Cases in which nobody falls use the player only to
    // choose between the two.
    const i32 outcome = c.player == own ? 2 : 1;
    // A rule that ends in a semicolon is text for the map file; the other two are plain words that
    // choose the commander rule of a skirmish.
    if (c.rule.ends_with(';')) {
      const std::string usual_rule = c.player == own ? "CommanderKilled=1;" : "KillEnemyCommander=1;";
      const std::filesystem::path mod = folder / c.rule;
      std::filesystem::create_directories(mod / "maps");
      // Only the usual rule of the same side is exchanged in a fresh copy of the map, so the other
      // side's rule stays. The map must contain that usual rule, for replacing at a position that
      // was not found throws.
      std::ofstream{mod / "maps/AC01.ota"} << std::string{map}.replace(map.find(usual_rule), usual_rule.size(), c.rule);
      // The overlays pile up from case to case. Each new one goes in front, so the map read next
      // is the one just written.
      assets.prepend_loose_overlay(mod, maps);
      start(0);
    } else {
      start_benchmark_skirmish(*runtime);
      world().commander_rule = c.rule == "it ends the game";
    }
    auto& match = *runtime->match;
    for (const Unit& unit : match.state.units) {
      // Empty slots and units of the other player get no type and are passed over. Where falls is
      // empty no name matches either, so nobody is killed and the timer, the position or the
      // existing units must decide.
      const UnitDef* type = unit.type_index && unit.player_id == c.player ? definition_of(world(), unit) : nullptr;
      if (type && (c.falls == "all" || c.falls == type->unit_name))
        kill_unit(match, unit.index, sim::match_runtime::DeathKind::left_wreck);
    }
    for (int i = 0; i < 900 && !match.contest->outcome; ++i) step_match_simulation(*runtime);
    EXPECT_EQ(match.contest->outcome, outcome);
    // Leaves the match, so that the next case starts from the menu.
    load(*runtime, Screen::main_menu);
  }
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
  // The entry armpw stays available although it is written in small letters, and so does the
  // placeholder at index 0.
  EXPECT_TRUE(available(0) && available(1) && available(2));
  EXPECT_FALSE(available(3));

  // The flag is set again, because the second call has to show that it takes nothing away when the
  // mission brings no list.
  units[3].unit_flags = unit_flag_available;
  ASSERT_TRUE(bind_campaign_mission(*runtime, 1));
  EXPECT_FALSE(ui::campaign::load_unit_availability(units, 4, state.campaign, files)) << "it has no such list";
  EXPECT_TRUE(available(3));
}
