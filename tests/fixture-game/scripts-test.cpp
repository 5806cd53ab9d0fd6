// Runs every unit script of the fixture game through a life: it is made, moves, aims, fires, builds, carries and dies.
#include <gmock/gmock.h>

#include <algorithm>

#include "formats/cob.h"
#include "game.h"
#include "sim/models/scripts/script-vm.h"
#include "sim/script-host.h"

namespace zq::test {
namespace {

using formats::cob::CobProgram;
using sim::script_vm::Vm;

struct Step {
  const char* script;
  std::vector<i32> arguments;
  int ticks;
};
// The rows build on one another: an Actor plays them in turn on one Vm and one host, so each
// script meets the state that the rows before it left. A row whose script the unit lacks is
// skipped together with its ticks.
const Step life[] = {
    {"Create", {}, 10},
    {"SetMaxReloadTime", {1000}, 5},
    {"Activate", {}, 90},
    {"SetDirection", {9000}, 5},
    {"SetSpeed", {40}, 30},
    {"setSFXoccupy", {4}, 2},
    {"StartMoving", {}, 5},
    {"MoveRate1", {}, 5},
    {"MoveRate2", {}, 40},
    {"StopMoving", {}, 30},
    {"AimPrimary", {8000, 500}, 90},
    {"FirePrimary", {}, 20},
    {"AimSecondary", {-8000, 0}, 90},
    {"FireSecondary", {}, 20},
    {"AimTertiary", {2000, 0}, 90},
    {"FireTertiary", {}, 20},
    {"TargetCleared", {0}, 5},
    {"StartBuilding", {4000}, 60},
    {"StopBuilding", {}, 30},
    {"BeginTransport", {20}, 10},
    {"TransportPickup", {3}, 10},
    {"TransportDrop", {3, 0}, 10},
    {"EndTransport", {}, 10},
    {"HitByWeapon", {300, -300}, 60},
    {"RockUnit", {300, -300}, 60},
    {"Deactivate", {}, 200},
};
constexpr const char* piece_queries[] = {"SweetSpot",      "QueryPrimary",     "QuerySecondary",  "QueryTertiary",
                                         "AimFromPrimary", "AimFromSecondary", "AimFromTertiary", "QueryBuildInfo",
                                         "QueryNanoPiece", "QueryTransport",   "QueryLandingPad"};

// A healthy, finished unit: value 4 is its health in percent, 17 what is left to build, 18 its yard.
struct HealthyHost : ScriptHost {
  using ScriptHost::ScriptHost;
  // Codes other than 4 and 18 read 0, and for 17 that means nothing is left to build. A script
  // that waits for the unit to be finished therefore goes on at once.
  i32 get_unit_value(i32 code, i32, i32, i32, i32) override { return code == 4 ? 100 : code == 18 ? yard : 0; }
  void set_unit_value(i32 code, i32 value) override {
    // The yard is the one value that is kept, so a script that opens it reads its own change back
    // through get_unit_value. Writes to other codes are dropped.
    if (code == 18) yard = value;
  }
  bool piece_motion_complete(u32, u32, bool) const override { return false; }
  i32 yard = 0;
};

struct Actor {
  // Members are initialised in the order they stand in: host needs program for the number of
  // pieces, and vm needs host. The program is only referred to, so it must outlive the Actor.
  const CobProgram& program;
  HealthyHost host{program.pieces.size()};
  Vm vm;
  std::vector<std::string> faults;
  u64 instructions = 0;

  explicit Actor(const CobProgram& of)
      : program(of),
        vm({std::make_shared<std::vector<u32>>(of.code), entries(of), of.static_count, of.pieces.size()}, host, 30) {}

  // Keeps the order of the program's scripts, so that an index from find picks the same script in
  // the Vm.
  static std::vector<u32> entries(const CobProgram& of) {
    std::vector<u32> out;
    for (const auto& script : of.scripts) out.push_back(script.entry);
    return out;
  }
  // Names must match exactly, capitals included. The first of several equal names wins, and an
  // unknown name gives an empty result.
  std::optional<u32> find(std::string_view name) const {
    for (u32 i = 0; i < program.scripts.size(); ++i)
      if (program.scripts[i].name == name) return i;
    return {};
  }
  // Serves the results of start, tick and query alike, since all it needs is an optional fault
  // with a message.
  template <class Result>
  void note(const std::string& what, const Result& result) {
    if (result.fault) faults.push_back(what + ": " + result.fault->message);
  }
  void play(const Step& step) {
    const auto script = find(step.script);
    if (!script) return;
    note(step.script, vm.start(*script, step.arguments));
    // One tick to a call, so that a fault is noted in whichever tick it comes. Playing goes on
    // after a fault, and the same text may be added many times; the test sorts out the repeats at
    // the end.
    for (int i = 0; i < step.ticks; ++i) {
      const auto result = vm.tick(1, 10'000);
      instructions += result.instructions;
      note(step.script, result);
    }
  }
  void ask(const char* name) {
    const auto script = find(name);
    if (!script) return;
    // The first answer starts at -9, outside the pieces 0 to size - 1, so a script that returns
    // without naming a piece is reported too.
    std::array<i32, 4> answers{-9, 0, 0, 0};
    note(name, vm.query(*script, {&answers[0], &answers[1], &answers[2], &answers[3]}));
    if (answers[0] < 0 || answers[0] >= static_cast<i32>(program.pieces.size()))
      faults.push_back(std::string(name) + " names no piece");
  }
};

}  // namespace

// Things that players see and the rules rely on.
TEST(FixtureGame, WorksOpenTheirYardAndWalkersMoveTheirLegs) {
  const Game game;
  const auto works = formats::cob::parse_cob(game.bytes("scripts/armlab.cob"));
  const auto walker = formats::cob::parse_cob(game.bytes("scripts/armpw.cob"));
  ASSERT_TRUE(works && walker);

  Actor lab(*works.value);
  lab.play({"Create", {}, 1});
  lab.play({"Activate", {}, 90});
  // If the Activate script were missing, play would do nothing and yard would keep its 0, so this
  // also shows that the script exists.
  EXPECT_EQ(lab.host.yard, 1);
  lab.play({"Deactivate", {}, 150});
  EXPECT_EQ(lab.host.yard, 0);

  Actor runner(*walker.value);
  const auto leg = static_cast<std::size_t>(
      std::find(walker.value->pieces.begin(), walker.value->pieces.end(), "lthigh") - walker.value->pieces.begin());
  runner.play({"Create", {}, 1});
  runner.play({"StartMoving", {}, 7});
  EXPECT_NE(runner.host.pieces.at(leg).angle[0], 0u);
  runner.play({"StopMoving", {}, 60});
  EXPECT_EQ(runner.host.pieces.at(leg).angle[0], 0u);
}

TEST(FixtureGame, ScriptsRunThroughAWholeLife) {
  Game game;
  const std::vector<std::string> scripts = game.list("scripts", ".cob");
  // An empty or shortened list would otherwise let the loop below pass without having tested much.
  EXPECT_GE(scripts.size(), 40u);
  for (const std::string& path : scripts) {
    const auto program = formats::cob::parse_cob(game.bytes(path));
    ASSERT_TRUE(program) << path;
    Actor actor(*program.value);
    for (const Step& step : life) actor.play(step);
    for (const char* query : piece_queries) actor.ask(query);
    // The answers are made afresh for each severity: the first slot carries the severity in, the
    // second brings the kind of wreck out. It starts at 0, outside 1 to 3, so a script that leaves
    // it alone is reported.
    for (const i32 severity : {10, 40, 99}) {
      std::array<i32, 4> killed{severity, 0, 0, 0};
      actor.note("Killed", actor.vm.query(*actor.find("Killed"), {&killed[0], &killed[1], &killed[2], &killed[3]}));
      if (killed[1] < 1 || killed[1] > 3) actor.faults.push_back("Killed leaves neither wreck, heap nor nothing");
    }
    // Only the ticks of play are counted here; the queries add nothing.
    EXPECT_GT(actor.instructions, 100u) << path;
    for (const std::string& fault : actor.faults) game.fault(path, fault);
  }
  // unique drops only neighbours that are equal, so the faults have to be sorted first.
  std::sort(game.faults.begin(), game.faults.end());
  game.faults.erase(std::unique(game.faults.begin(), game.faults.end()), game.faults.end());
  EXPECT_THAT(game.faults, testing::IsEmpty());
}

}  // namespace zq::test
