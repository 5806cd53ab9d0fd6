// Sessions under local control: epochs, the command queue, lifecycle commands and the catalogue.
#include <gtest/gtest.h>

#include "app/match/menus/pause-menu.h"
#include "app/screens/campaign/briefing.h"
#include "app/screens/campaign/campaign-state.h"
#include "app/screens/frontend/frontend-session.h"
#include "base/scoped-value.h"
#include "sim/match-runtime/orders/queues.h"
#include "steered-program.h"
#include "support/command.h"

namespace zq::test {
namespace {

using namespace app::local_control;

// Members of changes replace those of the same name or are added. {"a":1,"b":2} with {"b":3}
// becomes {"a":1,"b":3}, so a case need only state what is wrong with it.
std::string changed(std::string_view params, std::string_view changes) {
  Node document = json(params);
  const Node given = json(changes);
  for (const Node& member : given.items) put(document, member.key, member);
  return compact_json(document);
}

// The program runs inside the test, so a test can command it through the client and compare with
// what the runtime itself holds.
struct ControlSession : testing::Test, SteeredProgram {
  Node state() { return client->ask("session.state"); }
  // The code is empty on success, which is why the tests compare with "".
  std::string code(std::string_view method, std::string_view params = "{}") {
    return client->carry_out(method, params).code;
  }
  // Ends the match by force: all units of one player go, and time passes until the outcome is
  // shown. Loser 1 gives the client a victory, loser 0 a defeat.
  void finish(u8 loser) {
    destroy_player_units(match(), loser);
    ASSERT_TRUE(comes_true([&] { return outcome_title_shown(*runtime); }));
  }
};

TEST_F(ControlSession, TiesRequestsToOneMatch) {
  // Five more members are present once a match exists, as the same count shows after the start.
  EXPECT_EQ(state().items.size(), 13u);
  for (const char* method : {"units.list", "catalog.units", "commands.submit", "session.pause"}) {
    EXPECT_EQ(code(method), "no_session") << method;
  }
  EXPECT_EQ(code("camera.get"), "unsupported_mode");
  start();
  EXPECT_EQ(client->epoch, 1u);
  EXPECT_EQ(state().items.size(), 18u);
  EXPECT_EQ(json_at(state(), "population"), R"({"count":1,"cap":300})");

  // Both are admitted in one pass, and wait behind a restart.
  client->send(client->request_line("session.restart"));
  client->send(client->request_line("session.pause"));
  client->send(client->request_line("commands.submit"));
  // A braced list is evaluated from left to right, so the three lines are read in the order in
  // which the requests were sent.
  const Node admitted[] = {json(*client->line()), json(*client->line()), json(*client->line())};
  EXPECT_EQ(json_at(client->result_of(at(admitted[0], "result")).value, "population.cap"), "300");
  // Admission is no promise: the pause was accepted for the old match, and is refused when its
  // turn comes after the restart.
  EXPECT_EQ(client->result_of(at(admitted[1], "result")).message, "the session changed after admission");
  EXPECT_EQ(client->result_of(at(admitted[2], "result")).message, "the ordered session ended or changed");
  // Ending a match and starting one each add 1. The restart therefore goes from 1 to 3, and the
  // return below makes it 4.
  EXPECT_EQ(client->epoch, 3u);
  for (const char* method : {"units.list", "commands.submit", "instance.quit"}) {
    // Set anew in every round, because the client takes up the current epoch from what it
    // receives.
    client->epoch = 1;
    EXPECT_EQ(code(method), "stale_epoch") << method;
  }
  EXPECT_EQ(text_at(client->carry_out("session.return").value, "status"), "none");
  EXPECT_EQ(client->epoch, 4u);
}

TEST_F(ControlSession, QueuesCommandsWithinBounds) {
  start();
  const std::string stop = filled(R"({"command":"stop","actors":[%]})", handle(commander));
  const auto receipt = [&](int id) { return client->call("commands.get", filled(R"({"command_id":%})", id)); };
  // Gives the admission a tick other than zero, so that admitted_tick 10 and applied_tick 11 can
  // be told apart.
  tick(10);
  // No tick passes in this loop, so nothing leaves the queue and the 241st command finds it full.
  for (int i = 0; i < 240; ++i) client->ask("commands.submit", stop);
  EXPECT_EQ(client->call("commands.submit", stop).code, "queue_full");
  tick();
  // One tick has applied commands 1 to 17, so 17 is the last one done and 18 still waits.
  EXPECT_EQ(json_at(receipt(17).value),
            filled(R"({"command_id":17,"status":"applied","admitted_tick":10,"admitted_epoch":1,"applied_tick":11,)"
                   R"("applied_sequence":17,"epoch":1,"result":{"applied_actors":[%],"command":"stop"}})",
                   handle(commander)));
  EXPECT_EQ(text_at(receipt(18).value, "status"), "queued");
  // The number given is the last event already seen, so the list begins with 2.
  EXPECT_EQ(json_at(client->ask("events.poll", R"({"after":1})"), "events.0"),
            R"({"sequence":2,"tick":11,"kind":"command_applied","command_id":2,"applied_tick":11,"error_code":null})");
  EXPECT_EQ(receipt(0).code, "invalid_params");

  ControlClient other{folder / "game.sock", "other"};
  other.while_waiting = client->while_waiting;
  // Command numbers belong to the client that submitted them. Another client does not learn of
  // them, even though the command exists.
  EXPECT_EQ(other.call("commands.get", R"({"command_id":2})").code, "unknown_command");
  // At 17 a tick, 15 ticks in all have room for 255 commands, enough to empty the queue of 240.
  tick(14);
  // Receipts are kept in limited number. These 784 further commands push out the oldest one, while
  // the second is still there.
  for (int i = 241; i < 1025; ++i) submit(stop);
  EXPECT_EQ(receipt(1).code, "unknown_command");
  EXPECT_EQ(receipt(2).code, "");
}

TEST_F(ControlSession, PausesResumesAndChangesSpeed) {
  start();
  EXPECT_EQ(json_at(client->carry_out("session.pause").value, "rules.sim_run_flags"), "1");
  // A paused match does not step, so the helper that waits for a tick gives up with an exception.
  EXPECT_THROW(tick(), std::runtime_error);
  EXPECT_EQ(json_at(client->carry_out("session.resume").value, "paused"), "false");
  // The game's own menu pauses in another way than the command does, yet the state must report it
  // and resume must end it.
  show_match_pause_menu(*runtime);
  EXPECT_EQ(json_at(state(), "paused"), "true");
  EXPECT_EQ(json_at(client->carry_out("session.resume").value, "paused"), "false");

  const i64 most = integer_at(state(), "rules.maximum_speed");
  EXPECT_EQ(code("session.speed", filled(R"({"speed":%})", most + 1)), "invalid_params");
  EXPECT_EQ(integer_at(client->carry_out("session.speed", filled(R"({"speed":%})", most)).value, "current_speed"),
            most);
  // Checked on the clock of the match as well, so the answer is not merely an echo of the request.
  EXPECT_EQ(match_clock(*runtime).timing.speed, most);

  ASSERT_EQ(code("session.start_mission", R"({"campaign":"Arm Campaign","mission":0,"difficulty":0})"), "");
  show_match_pause_menu(*runtime);
  {  // a match shows its briefing in a window alone, with a pack's pictures
    // Lifts the windowless option for this block only; at its end the old value returns.
    const base::ScopedValue window{runtime->options.windowless_control, false};
    runtime->options.visuals_dir = program_folder() / "fixture-visuals";
    show_in_game_briefing(*runtime);
  }
  ASSERT_EQ(runtime->state.screen, app::Screen::briefing);
  // Here the resume has to leave both the briefing and the pause menu, or the clock would still
  // stand.
  EXPECT_EQ(json_at(client->carry_out("session.resume").value, "paused"), "false");
  EXPECT_TRUE(match_clock_steps(*runtime));
}

TEST_F(ControlSession, RefusesBadParametersAndKeepsItsMatch) {
  start();
  const char *skirmish = "session.start_skirmish", *mission = "session.start_mission";
  const char* drill = R"({"campaign":"Arm Basics","mission":0,"difficulty":0})";
  // Each case is refused by its first fault. The first one has two, an unknown name and a
  // difficulty of 3, and the unknown name is reported.
  const struct {
    const char* method;
    std::string params;
    const char* message_start;
  } cases[] = {
      {skirmish, changed(plateau_duel, R"({"colour":1,"difficulty":3})"), "unknown parameter: colour"},
      {skirmish, changed(plateau_duel, R"({"difficulty":-1})"), "difficulty must be 0, 1 or 2"},
      {skirmish, changed(plateau_duel, R"({"map":""})"), "map must be a nonempty"},
      {skirmish, changed(plateau_duel, R"({"enemy_faction":"elves"})"), "requested faction is not installed"},
      {skirmish, changed(plateau_duel, R"({"opponents":2})"), "this skirmish start supports one"},
      {skirmish, changed(plateau_duel, R"({"unit_limit":1501})"), "unit_limit is outside"},
      {skirmish, changed(plateau_duel, R"({"unit_limit":"20"})"), "unit_limit must be an integer"},
      {skirmish, changed(plateau_duel, R"({"map":"../maps/Knoll"})"), "map is not in the installed"},
      {mission, changed(drill, R"({"mission":256})"), "mission must be a zero-based"},
      {mission, changed(drill, R"({"mission":6})"), "installed campaign mission could not be loaded"},
      {mission, changed(drill, R"({"campaign":"none"})"), "campaign is not in the installed"},
      {"session.save", R"({"filename":".."})", "filename must be a plain"},
      {"session.save", R"({"filename":"../a.sav"})", "filename must be a plain"},
      {"session.load", R"({"filename":"a\\b"})", "filename must be a plain"},
      {"session.save", R"({"filename":"a.sav","paused":false})", "paused must be a boolean"},
      {"session.continue", R"({"now":true})", "continuation takes an empty"},
      {"session.continue", "{}", "continuation requires a finished"},
      {"catalog.maps", R"({"limit":257})", "limit must be between"},
      {"catalog.campaigns", R"({"offset":-1})", "offset must be nonnegative"},
  };
  for (const auto& c : cases) {
    const std::string message = client->carry_out(c.method, c.params).message;
    EXPECT_TRUE(message.starts_with(c.message_start)) << c.params << ": " << message;
  }
  // This name is well formed, so it passes the check of parameters and fails only when the file is
  // opened.
  EXPECT_EQ(code("session.load", R"({"filename":"missing.sav"})"), "operation_failed");
  // The epoch has not moved, so none of the refused starts and loads ended the running match.
  EXPECT_EQ(client->epoch, 1u);
}

TEST_F(ControlSession, ListsWhatCanBeStarted) {
  // Skips two maps and returns the third. More follow, and the next page begins at 2 + 1 = 3.
  const Node maps = client->ask("catalog.maps", R"({"offset":2,"limit":1})");
  EXPECT_EQ(text_at(maps, "items.0.name") + json_at(maps, "items.0.water"), "Fjordtrue");
  EXPECT_EQ(json_at(maps, "truncated") + json_at(maps, "next_offset"), "true3");
  const Node plateau = at(client->ask("catalog.maps"), "items.0");
  EXPECT_EQ(json_at(plateau, "supports_skirmish") + json_at(plateau, "max_players"), "true4");
  EXPECT_EQ(integer_at(plateau, "width"), 4096);
  // An offset past the end is no error, only an empty page.
  EXPECT_EQ(json_at(client->ask("catalog.maps", R"({"offset":99})"), "items"), "[]");

  const Node campaigns = client->ask("catalog.campaigns");
  EXPECT_EQ(text_at(campaigns, "items.1.missions.0.title"), "1: First Light");
  ASSERT_EQ(json_at(campaigns, "items.2.factions"), R"(["core"])");
  // The id is inserted as JSON and brings its own quotes, so the pattern has none around it.
  const Result started =
      client->carry_out("session.start_mission",
                        filled(R"({"campaign":%,"mission":1,"difficulty":2})", json_at(campaigns, "items.2.id")));
  ASSERT_EQ(started.message, "");
  // The player's side comes from the campaign, as the request names no faction.
  EXPECT_EQ(match().world.setups[0].side, 1);
  EXPECT_EQ(match().world.ai_difficulty, 2);
  EXPECT_EQ(text_at(client->carry_out("session.restart").value, "map"), text_at(started.value, "map"));

  // A campaign whose only mission names no map file.
  const std::string_view torn = "[HEADER]{CampaignSide=ARM;}[MISSION0]{MissionName=No map;}";
  std::filesystem::create_directories(folder / "more/camps");
  write_file(folder / "more/camps/zz.tdf", {torn.begin(), torn.end()});
  constexpr std::string_view camps[] = {"camps/*.tdf"};
  // Added only now, because one broken campaign makes the whole listing fail, and the checks above
  // need it whole.
  assets.prepend_loose_overlay(folder / "more", camps);
  EXPECT_EQ(client->call("catalog.campaigns").message, "installed campaign mission is incomplete: zz");
}

TEST_F(ControlSession, ReturnsToTheMenuWhenAMapHasGone) {
  start();
  // The list now names a map that has no files, so the name passes the check of parameters and the
  // failure comes later.
  frontend_session(*runtime).skirmish_maps.push_back("gone");
  EXPECT_EQ(code("catalog.maps"), "catalog_failed");
  // A page reads only the maps it shows, so the missing one at the end does no harm here.
  EXPECT_EQ(code("catalog.maps", R"({"limit":1})"), "");
  EXPECT_EQ(code("session.start_skirmish", changed(plateau_duel, R"({"map":"gone"})")), "start_failed");
  // Unlike a refused parameter, this failure comes after the old match was given up. The program
  // must land in the main menu and be able to start again.
  EXPECT_FALSE(runtime->match);
  EXPECT_EQ(runtime->state.screen, app::Screen::main_menu);
  start();
}

TEST_F(ControlSession, WaitsForAnExtensionThatHoldsTheOutcomeBack) {
  ASSERT_EQ(code("session.start_mission", R"({"campaign":"Arm Basics","mission":3,"difficulty":0})"), "");
  finish(1);
  // From here the extension never agrees to show the outcome. A lambda without captures is used,
  // since the hook also receives its state as an argument.
  runtime->extension.outcome_ready = [](void*, app::Runtime&) { return false; };
  EXPECT_EQ(code("session.continue"), "transition_deferred");
  EXPECT_EQ(code("session.save", R"({"filename":"a.sav"})"), "transition_deferred");
  // The deferral changes nothing about the match: it stays finished and can be asked about.
  EXPECT_EQ(text_at(state(), "status"), "finished");
}

TEST_F(ControlSession, KeepsAFinishedSkirmishUntilItIsLeft) {
  start();
  finish(1);
  EXPECT_EQ(text_at(state(), "status") + text_at(state(), "outcome"), "finishedvictory");
  // A finished match takes no more orders, and for them it counts as no session at all.
  EXPECT_EQ(code("commands.submit"), "no_session");
  EXPECT_EQ(code("session.pause"), "session_finished");
  EXPECT_EQ(code("session.continue"), "session_unfinished");
  // A new start needs no return to the menu first.
  start();
  EXPECT_EQ(text_at(state(), "status") + text_at(state(), "outcome"), "runningongoing");
}

TEST_F(ControlSession, GoesThroughACampaign) {
  const Result started =
      client->carry_out("session.start_mission", R"({"campaign":"Arm Basics","mission":3,"difficulty":0})");
  const std::string first = text_at(started.value, "map");
  finish(0);
  const Node again = client->carry_out("session.continue").value;
  // After a defeat, continuing plays the same mission again.
  EXPECT_EQ(text_at(again, "terminal_state.outcome") + text_at(again, "map"), "defeat" + first);

  finish(1);
  // Saved between two missions, so the file holds the victory and the way onward instead of a
  // running match.
  const Result saved = client->carry_out("session.save", R"({"filename":"between.sav"})");
  EXPECT_EQ(text_at(saved.value, "terminal_state.outcome"), "victory");
  EXPECT_EQ(integer_at(state(), "last_session.mission_index"), 3);
  const std::string second = text_at(client->carry_out("session.continue").value, "map");
  EXPECT_NE(second, first);
  // The wish to be paused has no effect, because the file brings back a finished mission and no
  // match runs that could stand still.
  EXPECT_EQ(json_at(client->carry_out("session.load", R"({"filename":"between.sav","paused":true})").value, "paused"),
            "false");
  EXPECT_EQ(text_at(client->carry_out("session.continue").value, "map"), second);

  // The save looks ahead to the last mission, which is not won by that.
  finish(1);
  ASSERT_EQ(code("session.save", R"({"filename":"between.sav"})"), "");
  // The save just made must not count the last mission as won, so continuing still starts it.
  EXPECT_EQ(text_at(client->carry_out("session.continue").value, "status"), "running");
  finish(1);
  EXPECT_EQ(text_at(client->carry_out("session.continue").value, "status"), "campaign_complete");
  // Leaving for the menu forgets the campaign, so there is nothing left to continue or to save.
  EXPECT_EQ(json_at(client->carry_out("session.return").value, "last_session"), "null");
  EXPECT_EQ(code("session.continue"), "no_session");
  EXPECT_EQ(client->carry_out("session.save", R"({"filename":"a.sav"})").message,
            "There is no finished campaign mission to save");
}

TEST_F(ControlSession, QuitsOnceItsReceiptIsRead) {
  start();
  // Only admitted, not awaited, so that this command is still open when the program is told to
  // quit.
  const Node waiting = client->ask("commands.submit");
  const Node quit = client->ask("instance.quit");
  // The quit is admitted, but the program keeps running so that open commands can still get their
  // receipts.
  EXPECT_FALSE(runtime->state.quit);
  EXPECT_EQ(code("catalog.maps"), "shutting_down");
  // The open command is not lost silently: it gets a final answer that says why it was not carried
  // out.
  EXPECT_EQ(client->result_of(waiting).code, "shutting_down");
  EXPECT_EQ(client->result_of(quit).code, "");
  EXPECT_TRUE(runtime->state.quit);
}

TEST(ControlOfSharedMatches, LooksButChangesNothing) {
  // Static, because the hook below is a lambda without captures and could not reach a local
  // variable.
  static unsigned session = 0;
  app::Extension extension;
  extension.state = [](void*, const app::Runtime&) { return session; };
  SteeredProgram game{extension};
  game.start();
  for (const unsigned kind : {app::network_match, app::replaying}) {
    session = kind;
    for (const char* method : {"commands.submit", "session.pause", "session.save", "instance.quit"}) {
      // The refusal comes with the first answer, so nothing is queued in a match that others
      // share.
      EXPECT_EQ(game.client->call(method).code, "unsupported_session") << method;
    }
    EXPECT_EQ(integer_at(game.client->ask("units.list"), "total"), 1);
  }
  // Reset before the program is destroyed at the end of the test, and so that the static value
  // does not carry over.
  session = 0;
}

}  // namespace
}  // namespace zq::test
