// Goals: missions, and ends that they can reach.
#include <gtest/gtest.h>

#include "data/campaigns/mission-records.h"
#include "sim/battles/fights.h"
#include "sim/match-runtime/combat/health.h"
#include "sim/match-runtime/contest.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/units/mission-units.h"

namespace zq::test {

using sim::match_runtime::Match;

namespace {

// Plays missions whose goals come from text keys, and notes at each tick how far goals and outcome
// have got. The give functions fill the keys of the setup; the tick functions place units at tick
// 0, and all but mission later kill chosen ones so that goals can be met in turn. Each tick
// function calls note_goals before it does anything else, so a death made in one call can first
// show in the notes of the next. Goals that are not set are skipped, so the number of notes
// depends on the scenario.
void note_goals(Field& f) {
  const auto& scenario = f.match.contest->scenario;
  f.note({f.match.contest->outcome, f.match.contest->outcome_state.countdown, f.match.contest->outcome_state.flags});
  for (const auto& conditions : {std::span(scenario.victory), std::span(scenario.defeat)}) {
    for (const auto& one : conditions) {
      if (one) f.note({one->satisfied, one->celebrated, one->num_units, one->num_left_to_kill, one->point_y});
    }
  }
}

}  // namespace

// Sets single entries and leaves other keys as they are. They fit the units in mission, which
// places two FXCTANK and gives Runner, an ARMPW, a script that starts with the same 1000 900.
void give_goals(MatchSetup& setup) {
  setup.keys["KillUnitType"] = "FXCTANK, 2";
  setup.keys["MoveUnitToRadius"] = "ARMPW, 1000, 900, 100";
  setup.keys["DeathTimerRunsOut"] = "60";
}

void mission(Field& f, u32 tick) {
  note_goals(f);
  if (tick != 0) return;
  f.match.contest->outcome_settings.campaign = true;
  // The sides given here are 1 and 2, while the f.add calls in the other battles take 0 and 1.
  const auto unit = [&](const char* type, const char* ident, u8 player, i32 x, i32 z, const char* script) {
    data::campaign::MissionUnit made;
    const FixedVec3 place = f.at(x, z);
    made.unit_name = type, made.ident = ident, made.player = player, made.initial_mission = script;
    made.x = place.x, made.y = place.y, made.z = place.z;
    return made;
  };
  // Scripts may name a unit by its ident, as in G Marshal, I Lift and WA Runner. In this table
  // each unit so named stands above the script that names it.
  const data::campaign::MissionUnit units[] = {
      unit("ARMCOM", "Marshal", 1, 700, 800, ""),
      unit("ARMPW", "Runner", 1, 760, 800, "M 1000 900, W 3, P 700 900"),
      unit("ARMFLASH", "", 1, 760, 860, "G Marshal"),
      unit("FXCTANK", "", 2, 1300, 800, "A ARMPW"),
      unit("FXCTANK", "", 2, 1300, 860, "P 900 860, P 1300 860"),
      unit("CORCK", "", 2, 1400, 800, "B CORSOLAR 1 1450 860"),
      unit("CORMIST", "", 2, 1300, 920, "A 900 900"),
      unit("CORAK", "", 2, 1350, 980, "W 10 300, M 800 980, D"),
      unit("ARMATLAS", "Lift", 1, 600, 700, "M 700 600, U 760 640"),
      unit("ARMFLEA", "", 1, 600, 760, "I Lift"),
      unit("ARMPW", "Sentry", 1, 820, 940, "O 0 1, WA Runner, S"),
      unit("ARMWAR", "", 1, 700, 980, "WA, O 2, M 800 1000, Z"),
      unit("FXASILO", "", 1, 500, 900, "BW 2"),
      unit("ARMLAB", "", 1, 503, 1007, "B ARMPW 2"),
  };
  EXPECT_TRUE(create_mission_units(f.match, units));
}

// Replaces the whole key table, so entries set earlier are lost. The counts match the deaths in
// goals: two CORFAV die at 160 and 220, two ARMFLEA at 100 and 700.
void give_all_goals(MatchSetup& setup) {
  setup.keys = {{"CampaignObjectiveRules", "2"},
                {"KillEnemyCommander", "1"},
                {"KillAllMobileUnits", "1"},
                {"BuildUnitType", "ARMSOLAR"},
                {"CaptureUnitType", "CORAK"},
                {"KillAllOfType", "FXCTANK"},
                {"KillUnitType", "CORFAV, 2"},
                {"MoveUnitToRadius", "ARMPW, 900, 700, 100"},
                {"UnitTypePassesX", "ARMFAV, 1000"},
                {"UnitTypePassesZ", "anytype, 1300"},
                {"VictoryTimerRunsOut", "20"},
                {"CommanderKilled", "1"},
                {"AllUnitsKilled", "1"},
                {"AllUnitsKilledOfType", "ARMFLASH"},
                {"UnitTypeKilled", "ARMFLEA, 2"},
                {"DeathTimerRunsOut", "50"},
                {"AnyUnitPassesX", "200"}};
}

void goals(Field& f, u32 tick) {
  Match& match = f.match;
  note_goals(f);
  // Looks the victim up by the name stored at tick 0, not by type, so that two units of one type
  // can die at different times.
  const auto end = [&](const char* name) {
    kill_unit(match, f.named[name], sim::match_runtime::DeathKind::left_wreck);
  };
  if (tick == 0) {
    match.contest->outcome_settings.campaign = true;
    name_commanders(match);
    f.named["marshal"] = f.add(0, "ARMCOM", 700, 800);
    f.named["regent"] = f.add(1, "CORCOM", 1500, 1500);
    issue_ground_move(match, f.add(0, "ARMPW", 700, 700), f.at(900, 700), false);
    issue_ground_move(match, f.add(0, "ARMFAV", 820, 1100), f.at(1100, 1340), false);
    issue_mobile_build(match, f.add(0, "FXAWRIT", 620, 620), f.type("ARMSOLAR"), f.at(660, 560), false, 0);
    issue_capture(match, f.named["marshal"], f.named["walker"] = f.add(1, "CORAK", 760, 840), false);
    const char* const others[] = {"FXCTANK", "CORFAV", "CORFAV 2", "FXCTANK 2"};
    for (i32 i = 0; i < 4; ++i) {
      // The names must differ but the types repeat, so the type is cut from the front of the name:
      // 6 letters turn "CORFAV 2" into CORFAV, 7 turn "FXCTANK 2" into FXCTANK.
      f.named[others[i]] =
          f.add(1, std::string_view(others[i]).substr(0, i == 1 || i == 2 ? 6 : 7), 1400 + 60 * i, 600);
    }
    f.named["flea"] = f.add(0, "ARMFLEA", 500, 500), f.named["other flea"] = f.add(0, "ARMFLEA", 500, 560);
    f.named["tank"] = f.add(0, "ARMFLASH", 500, 620);
  }
  // The comma keeps both kills under the one if; a semicolon in its place would kill the flea at
  // each tick.
  if (tick == 100) end("FXCTANK"), end("flea");
  if (tick == 160) end("CORFAV");
  if (tick == 220) end("CORFAV 2");
  if (tick == 300) end("FXCTANK 2");
  if (tick == 590) end("tank");
  if (tick == 620) end("regent");
  if (tick == 700) end("other flea");
  // Runs at ticks 50, 350 and 650: before the first death, between the deaths of the two groups,
  // and between those of the regent and the other flea.
  if (tick % 300 == 50) keep_goals(f);
}

// One unit on each side and no commanders, so the kill at tick 40 leaves player 1 with nothing
// that was placed here.
void beat_the_last(Field& f, u32 tick) {
  Match& match = f.match;
  note_goals(f);
  if (tick == 0) {
    match.contest->outcome_settings.campaign = true;
    f.add(0, "ARMPW", 700, 700);
    f.named["last"] = f.add(1, "CORAK", 1200, 700);
  }
  if (tick == 40) kill_unit(match, f.named["last"], sim::match_runtime::DeathKind::left_wreck);
}

// Unlike the other battles here, this one does not set the campaign flag. The names keep the
// numbers from tick 0, and the kills at 200 and 500 use those numbers whatever has happened to the
// units since.
void last_stand(Field& f, u32 tick) {
  Match& match = f.match;
  note_goals(f);
  if (tick == 0) {
    name_commanders(match);
    match.world.commander_rule = 2;  // he comes back
    f.named["marshal"] = f.add(0, "ARMCOM", 700, 800);
    f.named["regent"] = f.add(1, "CORCOM", 1000, 800);
    issue_attack_special(match, f.named["marshal"], f.at(1000, 800), false, f.named["regent"]);
  }
  if (tick == 200) kill_unit(match, f.named["marshal"], sim::match_runtime::DeathKind::left_wreck);
  if (tick == 500) kill_unit(match, f.named["regent"], sim::match_runtime::DeathKind::left_wreck);
}

}  // namespace zq::test
