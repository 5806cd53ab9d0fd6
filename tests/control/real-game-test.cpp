// The real program in a process of its own, played from outside.
#include <gmock/gmock.h>

#include <optional>
#include <thread>

#include "assets/store/asset-store.h"
#include "support/command.h"
#include "support/folder-tree.h"
#include "support/hand.h"
#include "support/programs/control-client.h"
#include "support/programs/controlled-game.h"
#include "support/virtual-display.h"

namespace zq::test {
namespace {

namespace fs = std::filesystem;
using testing::HasSubstr;

// Three tests start from this one setup. Its members go to the channel as they stand, so their
// names and types must be what session.start_skirmish accepts.
const char* const small_duel =
    R"({"map":"Narrows","faction":"arm","enemy_faction":"core","opponents":1,"difficulty":0,"unit_limit":50})";

// Knows nothing of the game but what the channel tells.
class Bot {
 public:
  explicit Bot(const ControlledGame& game) : client{game.found.socket_path} {}

  // Turns a refusal into an exception, so a failed step ends the test there and names the method
  // and the reason. Where a refusal is expected, the tests use the public client and look at its
  // code.
  Node command(std::string_view method, std::string_view params = "{}") {
    auto result = client.carry_out(method, params);
    if (result.failed()) throw std::runtime_error(std::string{method} + ": " + result.message);
    return std::move(result.value);
  }
  // Asks the match for its own limit, because a speed above rules.maximum_speed is refused.
  void hurry() { command("session.speed", filled(R"({"speed":%})", json_at(state(), "rules.maximum_speed"))); }
  Node state() { return client.ask("session.state"); }
  bool finished() { return text_at(state(), "status") == "finished"; }

  // The deadline is in the time of the match, whatever the machine makes of it.
  bool waits_for(const std::function<bool()>& condition, u64 game_seconds) {
    // Thirty ticks make one second of the match, so 120 seconds set the end 3600 ticks ahead. The
    // loop never sets client.tick itself; it relies on the questions put through the client to
    // move it on.
    for (const u64 end = client.tick + game_seconds * 30; !condition();
         std::this_thread::sleep_for(std::chrono::milliseconds{200})) {
      // The condition is tried once more, since it may have come true after the check in the
      // loop's head. Waiting also stops when the match is over, as nothing more can be built or
      // won then.
      if (client.tick > end || finished()) return condition();
    }
    return true;
  }

  // Units still under construction are left out, so waiting for a key means waiting for a usable
  // unit. An empty key lets every type through.
  std::vector<Node> units(std::string_view ownership, std::string_view key = {}) {
    std::vector<Node> found = at(client.ask("units.list", filled(R"({"ownership":"%"})", ownership)), "units").items;
    std::erase_if(found, [&](const Node& unit) {
      return json_at(unit, "finished") != "true" || (!key.empty() && text_at(unit, "key") != key);
    });
    return found;
  }
  i64 type(std::string_view key) {
    // The answer gets a name of its own so that it outlives the loop over its records.
    const Node catalogue = client.ask("catalog.units");
    for (const Node& record : at(catalogue, "units").items) {
      if (text_at(record, "key") == key) return integer_at(record, "type_id");
    }
    // Zero stands for an unknown key. The channel refuses it as a type in a selection.
    return 0;
  }
  // Units may die before the command's tick, so a refusal is no fault.
  bool order(std::string_view verb, const Node& unit, const std::string& more) {
    // The text in more is spliced in as bare members without braces. With verb guard, handle 7 and
    // "target":9 the result is {"command":"guard","actors":[7],"target":9}.
    const std::string params = filled(R"({"command":"%","actors":[%],%})", verb, json_at(unit, "handle"), more);
    return !client.carry_out("commands.submit", params).failed();
  }
  // On the first legal site of a ring around the builder.
  bool build(const Node& builder, std::string_view key) {
    const i64 id = type(key);
    for (int step = 0; step < 64; ++step) {
      // The division is in whole numbers, so the steps form four rings of sixteen sites with
      // reaches 100, 130, 160 and 190. The angle grows by a sixteenth of a turn; step 17 is thus
      // the second site of the ring at 130.
      const double reach = 100 + step / 16 * 30, angle = step * 0.3927;
      // Written without braces because it serves twice: wrapped in braces as the question about
      // the site, and bare as the tail of the build order. The site ordered is therefore exactly
      // the one that was asked about.
      const std::string site = filled(R"("type_id":%,"point":{"x":%,"z":%})", id,
                                      std::lround(number_at(builder, "position.x") + reach * std::cos(angle)),
                                      std::lround(number_at(builder, "position.z") + reach * std::sin(angle)));
      const auto answer = client.call("world.build_site", '{' + site + '}');
      if (answer.failed() || json_at(answer.value, "legal") != "true") continue;
      // The first legal site decides: if the order is refused or the building is not ready in
      // time, no other site is tried. One finished unit of this key would satisfy the wait at
      // once, so it suits only the first of its kind.
      return order("build", builder, site) && waits_for([&] { return !units("owned", key).empty(); }, 120);
    }
    return false;
  }
  // Everybody goes for the enemy's commander, and until he is seen to the place opposite the own start.
  void attack(const Node& start) {
    const Node bounds = at(state(), "bounds");
    const std::vector<Node> leaders = units("visible", "CORCOM");
    // The point is the start mirrored through the middle of the map: on a width of 1000 a start at
    // x 200 gives x 800. A visible commander replaces the point by his handle.
    const std::string aim = !leaders.empty()
                                ? R"("target":)" + json_at(leaders[0], "handle")
                                : filled(R"("point":{"x":%,"z":%})", number_at(bounds, "width") - number_at(start, "x"),
                                         number_at(bounds, "height") - number_at(start, "z"));
    // waits_for() calls this again and again, so an unchanged aim must not repeat the orders. The
    // first aim always passes, because the remembered one is still empty.
    if (std::exchange(last_aim_, aim) == aim) return;
    for (const char* key : {"ARMPW", "ARMCOM"}) {
      // The result is ignored on purpose, for a unit may be gone by the time its order arrives.
      for (const Node& unit : units("owned", key)) order(leaders.empty() ? "move" : "attack", unit, aim);
    }
  }

  // Public, so that tests can also use calls that are meant to be refused, and read the tick.
  ControlClient client;

 private:
  std::string last_aim_;
};

// To be called after the game was told to quit. Status 0 alone is not enough: the socket and its
// discovery file must also be gone from their folder.
void expect_clean_end(ControlledGame& game) {
  EXPECT_EQ(game.program.finish(), 0) << game.program.output();
  EXPECT_TRUE(fs::is_empty(game.found.socket_path.parent_path()));
}

TEST(ControlledGame, IsPlayedToTheOutcomeOfASkirmish) {
  ControlledGame game{{"--windowless-control", "--seed", "1"}};
  // The record found must belong to the process this test started, not to another running game.
  EXPECT_EQ(game.found.pid, game.program.id());
  Bot bot{game};
  EXPECT_THAT(json_at(bot.client.ask("instance.hello"), "presentation"), HasSubstr(R"("video_initialized":false)"));
  EXPECT_THAT(json_at(bot.client.ask("catalog.maps")), HasSubstr(R"("name":"Narrows")"));
  bot.command("session.start_skirmish", small_duel);
  bot.hurry();

  // This record is a snapshot. Its position stays that of the start wherever the commander walks,
  // and attack() needs just that later on.
  const Node commander = bot.units("owned").at(0);
  ASSERT_TRUE(bot.build(commander, "ARMSOLAR"));
  ASSERT_TRUE(bot.build(commander, "ARMLAB"));
  const Node lab = bot.units("owned", "ARMLAB").at(0);
  // Four are ordered but the wait below is content with three, so the test goes on while the
  // factory may still be at work.
  ASSERT_TRUE(bot.order("factory_build", lab, filled(R"("type_id":%,"count":4)", bot.type("ARMPW"))));
  ASSERT_TRUE(bot.order("guard", commander, R"("target":)" + json_at(lab, "handle")));
  ASSERT_TRUE(bot.waits_for([&] { return bot.units("owned", "ARMPW").size() >= 3; }, 120));

  // Paused first, so that tick and number of units cannot change between being noted and being
  // saved.
  const i64 saved_at = integer_at(bot.command("session.pause"), "tick");
  const std::size_t saved_units = bot.units("owned").size();
  bot.command("session.save", R"({"filename":"army.sav"})");
  bot.command("session.return");
  // Loaded as paused, since a running match would have moved past the saved tick before the
  // comparison.
  bot.command("session.load", R"({"filename":"army.sav","paused":true})");
  EXPECT_EQ(integer_at(bot.state(), "tick"), saved_at);
  EXPECT_EQ(bot.units("owned").size(), saved_units);
  bot.command("session.resume");

  // The comma runs attack() on each round and then yields whether the match is over. The limit of
  // 400 seconds is 12000 ticks.
  EXPECT_TRUE(bot.waits_for([&] { return bot.attack(at(commander, "position")), bot.finished(); }, 400));
  std::cout << text_at(bot.state(), "outcome") << " at tick " << bot.client.tick << '\n';
  // Either side may win; what counts is that the match comes to a decision.
  EXPECT_THAT(text_at(bot.state(), "outcome"), testing::AnyOf("victory", "defeat"));
  bot.command("instance.quit");
  expect_clean_end(game);
}

TEST(ControlledGame, GoesOnFromAWonMission) {
  // The first mission is won by holding out for a second.
  AssetStore assets{program_folder() / "Content", 10'000};
  assets.discover("", {});
  const std::vector<u8> bytes = assets.read("maps/AC01.ota").bytes;
  std::string mission{bytes.begin(), bytes.end()};
  const std::string_view goal = "KillEnemyCommander";
  // If the goal were missing from the file, find() would give npos and replace() would throw, so
  // the test cannot go on with an unchanged mission.
  mission.replace(mission.find(goal), goal.size(), "VictoryTimerRunsOut");
  const TemporaryFolder overlay;
  // The overlay holds this single file; the rest of the content comes from the usual place.
  write_tree(overlay.path(), {{"maps/ac01.ota", mission}});

  ControlledGame game{{"--windowless-control", "--content-overlay", overlay.path()}};
  Bot bot{game};
  bot.command("session.start_mission", R"({"campaign":"Arm Campaign","mission":0,"difficulty":0})");
  bot.hurry();
  ASSERT_TRUE(bot.waits_for([&] { return bot.finished(); }, 60));
  const Node next = bot.command("session.continue");
  EXPECT_EQ(text_at(next, "terminal_state.outcome"), "victory");
  // Map and status are joined so that one comparison covers both: the next mission is loaded and
  // already running.
  EXPECT_EQ(text_at(next, "map") + text_at(next, "status"), "AC02running");
  bot.client.ask("instance.quit");  // and nobody reads the receipt
  expect_clean_end(game);
}

TEST(ControlledGame, EndsWithoutACrashWhenItsDisplayDies) {
  // Optional, so that the display can be taken down in the middle of the test while the game still
  // uses it.
  std::optional<VirtualDisplay> display{std::in_place, 1024, 768};
  if (display->name().empty()) GTEST_SKIP() << "needs Xvfb";
  ControlledGame game{{"--workbench"}, {"DISPLAY=" + display->name()}};
  // This Bot lives for one statement, so no client is connected when the display goes.
  Bot{game}.command("session.start_skirmish", small_duel);
  display.reset();
  EXPECT_EQ(game.program.finish(), 1) << game.program.output();
}

TEST(ControlledGame, ShowsTheWorkbenchItsCameraSelectionAndFrames) {
  const VirtualDisplay display{1024, 768};
  if (display.name().empty()) GTEST_SKIP() << "needs Xvfb";
  ControlledGame game{{"--workbench"}, {"DISPLAY=" + display.name()}};
  EXPECT_TRUE(game.found.workbench);
  Bot bot{game};
  ControlClient& client = bot.client;
  EXPECT_GT(integer_at(client.ask("instance.hello"), "presentation.width"), 0);
  EXPECT_EQ(client.call("camera.get").code, "no_session");
  bot.command(
      "session.start_skirmish",
      R"({"map":"Embar Plateau","faction":"arm","enemy_faction":"core","opponents":1,"difficulty":0,"unit_limit":50})");

  // Compared as text with the answers below, so the order of members and the form of the numbers
  // matter.
  const std::string middle = R"({"x":2000,"z":2100})";
  EXPECT_EQ(json_at(client.ask("camera.set", filled(R"({"center":%})", middle)), "center"), middle);
  EXPECT_EQ(client.call("camera.set", R"({"center":{"x":-1,"z":0}})").code, "invalid_params");
  // The refused call before this one must have left the camera where it was.
  EXPECT_EQ(json_at(client.ask("camera.get"), "center"), middle);
  // A view centred on the corner would begin at negative coordinates, so its origin is held at
  // zero.
  EXPECT_EQ(json_at(client.ask("camera.set", R"({"center":{"x":0,"z":0}})"), "origin"), R"({"x":0,"z":0})");

  const std::string commander = json_at(bot.units("owned").at(0), "handle");
  // No unit of this type exists yet, so the selection is empty: total 0, followed by the digest of
  // nothing selected.
  const Node none = client.ask("selection.set", filled(R"({"type_id":%})", bot.type("ARMPW")));
  EXPECT_EQ(json_at(none, "total") + text_at(none, "digest"), "0cbf29ce484222325");
  // The same handle is given twice and must be counted once.
  const Node chosen = client.ask("selection.set", filled(R"({"handles":[%,%],"focus":true})", commander, commander));
  EXPECT_EQ(json_at(chosen, "total") + json_at(chosen, "units.0.handle"), "1" + commander);
  EXPECT_NEAR(number_at(client.ask("camera.get"), "center.x"), number_at(chosen, "units.0.position.x"), 2);
  // In turn: no choice at all, type zero, an empty list, and a focus that is text instead of a
  // boolean.
  for (const char* params : {"{}", R"({"type_id":0})", R"({"handles":[]})", R"({"type_id":1,"focus":"true"})"}) {
    EXPECT_EQ(client.call("selection.set", params).code, "invalid_params") << params;
  }
  EXPECT_EQ(text_at(client.ask("selection.get"), "digest"), text_at(chosen, "digest"));

  // Declared outside the condition, because the lambda fills it and the checks below read the last
  // sample.
  Node sample;
  ASSERT_TRUE(
      bot.waits_for([&] { return integer_at(sample = client.ask("perf.sample"), "measures.tick.count") > 0; }, 60));
  EXPECT_GE(number_at(sample, "second_ms"), 1000);
  EXPECT_LE(number_at(sample, "measures.tick.least_ms"), number_at(sample, "measures.tick.mean_ms"));
  EXPECT_GE(integer_at(sample, "units_drawn"), 1);
  EXPECT_EQ(client.carry_out("session.continue").code, "unsupported_mode");
  bot.command("instance.quit");
  expect_clean_end(game);
}

// A Turkish keyboard writes the plus on no key of its own, and has the minus where the English plus is.
TEST(ControlledGame, IsSpedUpAndSlowedDownWithKeyboardsOfManyCountries) {
  const VirtualDisplay display{1024, 768};
  if (display.name().empty()) GTEST_SKIP() << "needs Xvfb";
  ControlledGame game{{"--workbench"}, {"DISPLAY=" + display.name()}};
  Bot bot{game};
  bot.command("session.start_skirmish", small_duel);
  const auto speed = [&] { return integer_at(bot.state(), "current_speed"); };
  // Each layout is paired with the key that speeds the game up. Slowing down is on minus in all
  // four.
  for (const auto& [country, faster] :
       {std::pair{"us", "equal"}, {"se", "plus"}, {"be", "equal"}, {"tr", "asterisk"}}) {
    ASSERT_TRUE(run(filled("setxkbmap -display % %", display.name(), country)));
    Hand hand{display.name()};
    hand.await("Brunmark");
    // Gives the change in speed that one key press made. The old speed is read before the press,
    // as otherwise the wait could miss the change.
    const auto change = [&](const char* key) {
      const i64 before = speed();
      hand.key(key);
      hand.until([&] { return speed() != before; });
      return speed() - before;
    };
    EXPECT_EQ(change(faster), 1) << country;
    // Takes back the step up, so each layout begins at the same speed and stays clear of the
    // limits.
    EXPECT_EQ(change("minus"), -1) << country;
  }
  bot.command("instance.quit");
  expect_clean_end(game);
}

TEST(ControlledGame, IsPlayedByTheExampleOfTheManual) {
  if (!run("python3 -c pass")) GTEST_SKIP() << "needs Python";
  const std::vector<u8> bytes = read_file(source_folder() / "docs/local-control.md");
  const std::string manual{bytes.begin(), bytes.end()};
  // The first Python block runs from the end of its opening line to the next fence. With that line
  // end at 109 and the fence at 400, 291 characters are taken, the first being the line break.
  const std::size_t start = manual.find('\n', manual.find("```python"));
  ControlledGame game{{"--windowless-control"}};
  write_tree(game.home.path(), {{"example.py", manual.substr(start, manual.find("```", start) - start)}});
  std::string log;
  // The limit is in seconds of real time, unlike the limits that Bot works with.
  ASSERT_TRUE(run(filled("TMPDIR=% timeout 1500 python3 %", game.home.path(), game.home / "example.py"), &log)) << log;
  EXPECT_THAT(log, HasSubstr("Marshal has arrived"));
  // The test sends no quit itself, so the example must have ended the game.
  expect_clean_end(game);
}

TEST(ControlledGame, DoesNotStartWithItsSocketInAFolderThatOthersMayEnter) {
  const TemporaryFolder home;
  fs::permissions(home.path(), fs::perms{0755});
  // Started as a plain program, because there will be no open channel to find.
  StartedProgram game{{"HalveksBrunmark", "--windowless-control", "--control-socket", home / "game.sock"}, home.path()};
  EXPECT_EQ(game.finish(), 1);
  EXPECT_THAT(game.output(), HasSubstr("local game control: Control directory must be owner-only"));
}

TEST(ControlledGame, PassesItsTerminalSessionCheck) {
  const TemporaryFolder home;
  StartedProgram game{{"HalveksBrunmark", "--headless-check", "--check-terminal-session"}, home.path()};
  EXPECT_EQ(game.finish(), 0);
  EXPECT_THAT(game.output(), HasSubstr("teardown epoch 1 -> 2, stale observations and gameplay orders refused"));
  EXPECT_TRUE(fs::exists(home / "local/reports/native-match-victory.ppm"));
}

}  // namespace
}  // namespace zq::test
