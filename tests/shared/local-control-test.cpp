// Local control may look at a match between machines and at its replay, but change neither.
#include <gtest/gtest.h>

#include "support/player/machine.h"
#include "support/programs/control-client.h"
#include "support/programs/controlled-game.h"

namespace zq::test {
namespace {

// Looking has to work first; then every method that would change something has to be turned away
// with the same code.
void expect_only_looking(ControlClient& client) {
  client.ask("session.state");
  for (const char* method : {"commands.submit", "session.pause", "session.return", "instance.quit"}) {
    EXPECT_EQ(client.call(method).code, "unsupported_session") << method;
  }
}

TEST(ControlBetweenMachines, SeesWhatItsOwnPlayerSees) {
  const int port = free_port();
  const TemporaryFolder sockets;
  Machine ada{"Ada", port}, brian{"Brian", port, {"--control-socket", sockets / "brian.sock"}};
  ada.host();
  ada.choose_map("Lowland");
  brian.join();
  ControlClient client{sockets / "brian.sock"};
  EXPECT_EQ(client.carry_out("session.start_skirmish").code, "invalid_params");  // and the room stays open

  start_match({&ada, &brian});
  expect_only_looking(client);
  const Node own = client.ask("units.list", R"({"ownership":"owned"})");
  // This joins two texts and adds nothing: a total of "1" and the owner "1" make "11", so Brian
  // has one unit and sits at seat 1.
  EXPECT_EQ(json_at(own, "total") + json_at(own, "units.0.owner"), "11");

  // A unit that another machine makes gets a handle here too.
  ada.ask(filled("spawn 0 ARMMEX % %", static_cast<int>(number_at(own, "units.0.position.x")) + 64,
                 static_cast<int>(number_at(own, "units.0.position.z"))));
  // The new unit stands 64 beside Brian's own, where he can see it. The list is asked only after
  // his machine has it.
  brian.await_part("units 0", "ARMMEX");
  const Node seen = client.ask("units.list", R"({"ownership":"visible"})");
  // Brian's own unit is not counted among the visible ones. This is an assertion because the next
  // step reads entry 0.
  ASSERT_EQ(integer_at(seen, "total"), 1);
  EXPECT_EQ(text_at(client.ask("units.get", filled(R"({"handle":%})", json_at(seen, "units.0.handle"))), "key"),
            "ARMMEX");
}

TEST(ControlBetweenMachines, StartsAMatchOfItsOwnFromABattleRoom) {
  const TemporaryFolder sockets;
  Machine ada{"Ada", free_port(), {"--control-socket", sockets / "ada.sock"}};
  ada.host();
  ControlClient client{sockets / "ada.sock"};
  // A load that fails must not cost the player his room, which the next line checks.
  EXPECT_EQ(client.carry_out("session.load", R"({"filename":"none.sav"})").code, "operation_failed");
  EXPECT_EQ(ada.ask("screen"), "battle_room");
  constexpr const char* duel =
      R"({"map":"Lowland","faction":"arm","enemy_faction":"core","opponents":1,"difficulty":0,"unit_limit":250})";
  // An empty message means success; a failure would print its reason here.
  EXPECT_EQ(client.carry_out("session.start_skirmish", duel).message, "");
  EXPECT_EQ(client.carry_out("session.pause").message, "") << "nobody else is in it";
}

TEST(ControlBetweenMachines, ChangesNoReplay) {
  const TemporaryFolder home;
  StartedProgram recorder{{"HalveksBrunmark", "--mute", "--net-loopback-check", "900", "--net-record", "a.bmd",
                           "--dplay-port", std::to_string(free_port())},
                          home.path()};
  // The recording has to be complete before it is played. Its name has no folder, so it lands in
  // the home folder, where the game below finds it.
  ASSERT_EQ(recorder.finish(), 0) << recorder.output();
  const ControlledGame game{{"--windowless-control", "--play-demo", home / "a.bmd"}};
  ControlClient client{game.found.socket_path};
  EXPECT_EQ(text_at(client.ask("instance.hello"), "session"), "active");
  expect_only_looking(client);
  // A session without any units would refuse changes just as well, so this shows that the replay
  // really has a match in it.
  EXPECT_GT(integer_at(client.ask("units.list"), "total"), 0);
}

}  // namespace
}  // namespace zq::test
