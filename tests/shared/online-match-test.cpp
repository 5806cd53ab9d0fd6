// Three machines play in an online room, through a relay and over bad links.
#include <gmock/gmock.h>
#include <signal.h>

#include <deque>

#include "base/little-endian.h"
#include "full-match.h"
#include "netgame/match/census.h"
#include "netgame/match/records.h"
#include "netgame/session/messages.h"
#include "netgame/session/packet-frames.h"
#include "support/hand.h"
#include "support/online/bad-link.h"
#include "support/online/relay-service.h"
#include "support/player/machine.h"
#include "support/virtual-display.h"

namespace zq::test {
namespace {

using namespace std::chrono_literals;
using testing::HasSubstr;
using Clock = std::chrono::steady_clock;

// Changes the last digit of a sum in the first player state that the payload holds. It stays a record that is taken.
bool alter_a_player_state(std::vector<u8>& payload) {
  using namespace netgame;
  // The message begins after 12 bytes of header, and the four bytes at offset 4 of that header
  // give the message's length, high byte first.
  constexpr std::size_t piece_header_bytes = 12, total_offset = 4;
  const std::span<const u8> message = std::span{payload}.subspan(piece_header_bytes);
  if (message.size() <= dplay::stream_header_bytes) return false;
  // Only the first record of the frame is looked at. A frame that can't be decoded, or that begins
  // with another kind, is left as it is and answered with false, so the caller can try the next
  // payload.
  auto records = match::decode_frame(message.subspan(dplay::stream_header_bytes), match::max_stream_frame_bytes);
  if (!records || match::Kind{records->front()[0]} != match::Kind::player_state) return false;
  auto state = *match::decode<match::PlayerState>(records->front());
  state.totals[0] += 1;
  records->front() = match::encode(state);
  // The frame is built anew from all its records, with the same sender and the same two player
  // numbers, so that nothing but the one sum differs.
  std::vector<u8> plain;
  for (const auto& record : *records) match::append_frame_record(plain, record);
  const u8* players = &message[dplay::stream_players_offset];
  const auto altered =
      dplay::encode_stream_data(dplay::stream_message_sender(message.data()), base::load<u32>(players),
                                base::load<u32>(players + sizeof(u32)), match::encode_frame(plain, false));
  // The header stays and the rest is replaced. Its length must be written again, since the new
  // message may differ in size: with 200 altered bytes the payload has 212, and the header says
  // 200.
  payload.resize(piece_header_bytes);
  payload.insert(payload.end(), altered.begin(), altered.end());
  kry::network::write_be32(&payload[total_offset], altered.size());
  return true;
}

// Each launched machine reaches the relay through a link of its own, so a test can slow, cut or
// thin out one player's traffic. Machines are declared after the links and the room, so they are
// destroyed first and the others outlast them.
struct OnlineMatch : testing::Test {
  TemporaryFolder folder;
  OnlineRoom room{folder.path()};
  // Deques, because adding at their end leaves earlier elements where they are: the pointers in
  // all have to stay good while more machines are launched.
  std::deque<BadLink> links;
  std::deque<Machine> machines;
  // In order of launching, with the host first. A test erases those who leave, so that the helpers
  // below wait only for machines that still run.
  std::vector<Machine*> all;
  int usual_loss = 0;
  // Passed to the census helpers. It takes the loss from every link or puts back the percentage of
  // the last launch; the delay stays.
  const SetLossy set_lossy = [this](bool lossy) {
    for (BadLink& link : links) link.loss_percent = lossy ? usual_loss : 0;
  };

  void launch(std::initializer_list<const char*> names, int delay_ms = 0, int loss_percent = 0) {
    for (const char* name : names) {
      // The link takes the relay's port first, then the machine is given the link's port instead.
      // The other way round, the link would have no relay to lead to.
      kry::network::RelayConfig config = room.invite(name);
      BadLink& link = links.emplace_back(config.port);
      link.delay_ms = delay_ms;
      link.loss_percent = usual_loss = loss_percent;
      config.port = link.port();
      all.push_back(&machines.emplace_back(
          name, free_port(), std::vector<std::string>{"--resolution", "640x480", "--net-record", "match.bmd"},
          std::filesystem::path{}, std::vector{"KRY_RELAY_CONFIG=" + room.write_session_file(config).string()}));
    }
  }

  void meet(std::initializer_list<const char*> names, int delay_ms = 0, int loss_percent = 0) {
    launch(names, delay_ms, loss_percent);
    all[0]->host();
    all[0]->choose_map("Junction");
    for (Machine* guest : std::span{all}.subspan(1)) guest->join();
  }
  void start(std::initializer_list<const char*> names, int delay_ms = 0, int loss_percent = 0) {
    meet(names, delay_ms, loss_percent);
    start_match(all);
  }

  // Each seat gets six ARMFLASH and two ARMWAR in a column, and all patrol towards one point so
  // that they meet. Seat 1, for example, has its column at 750, from 950 down to 1265. Positions
  // in all must still equal the seats here.
  void begin_a_battle() {
    for (std::size_t seat = 0; seat < all.size(); ++seat) {
      for (int i = 0; i < 8; ++i) {
        const std::string place = std::to_string(300 + 450 * seat) + " " + std::to_string(950 + 45 * i);
        const std::string unit =
            all[seat]->ask("spawn " + std::to_string(seat) + (i < 6 ? " ARMFLASH " : " ARMWAR ") + place);
        all[seat]->ask("order " + unit + " patrol 750 1150");
      }
    }
  }

  // The goal is counted from the first machine's tick and every machine must reach it: if that one
  // stands at 200, play(30) ends when all show 230 or more.
  void play(int ticks) {
    const int until = std::stoi(all[0]->ask("tick")) + ticks;
    for (Machine* machine : all)
      machine->await("tick", [&](const std::string& tick) { return std::stoi(tick) >= until; });
  }

  // The first machine's await only serves as the loop that asks again; its screen doesn't matter,
  // but it must be running to answer. A failure of the room ends the wait too, so the test shows
  // the room's reason and not just a timeout.
  void await_room(const std::function<bool(const RoomHistory&)>& wanted) {
    all[0]->await("screen",
                  [&](const std::string&) { return wanted(room.history()) || !room.history().failure.empty(); });
    ASSERT_EQ(room.history().failure, "");
  }
};

// Answers how it went, as its last line tells.
std::string replay_without_window(const std::filesystem::path& file) {
  const TemporaryFolder home;
  StartedProgram game{{"HalveksBrunmark", "--preferences-file", "preferences.conf", "--headless-check",
                       "--check-recording-hook", "--play-demo", file, "--match-ticks", "20000"},
                      home.path()};
  EXPECT_EQ(game.finish(), 0) << game.output();
  const std::string output = game.output();
  // If the text is missing, find gives npos, and the smaller value makes the answer empty where
  // substr would otherwise throw.
  const std::size_t begin = std::min(output.find("recording hook tick"), output.size());
  return output.substr(begin, output.find('\n', begin) - begin);
}

// Two runs without a window must end with the same verdict, then a third in a viewer has to show
// the censuses that were taken during the match.
void expect_replay_to_show(const std::filesystem::path& file, const std::vector<Pause>& pauses) {
  const std::string verdict = replay_without_window(file);
  EXPECT_THAT(verdict, testing::EndsWith(", finished, clean, paced, 0 errors"));
  EXPECT_EQ(replay_without_window(file), verdict);

  Machine viewer{"Viewer", free_port(), {"--play-demo", file}};
  const std::string censuses = viewer.ask("replayed-pauses");
  std::size_t begin = 0;
  for (const Pause& pause : pauses) {
    // The viewer's answer holds the censuses one after another, each followed by an empty line. If
    // the first pair of newlines is at 40, the census is the first 41 characters, with its own
    // newline, and the next begins at 42.
    const std::size_t end = censuses.find("\n\n", begin);
    ASSERT_NE(end, censuses.npos);
    EXPECT_EQ(netgame::match::census_difference(pause.census, censuses.substr(begin, end + 1 - begin)), "")
        << pause.ticks[0];
    begin = end + 2;
  }
}

TEST_F(OnlineMatch, AWholeMatchOverBadLinksIsReplayedFromTwoOfItsMachines) {
  launch({"Ada", "Brian", "Cleo", "Dan"}, 100, 5);
  const FourMachines four{all[0], all[1], all[2], all[3]};
  meet_for_full_match(four);
  const std::vector<Pause> pauses = play_full_match(four, full_length() ? 9000 : 900, set_lossy);
  const RoomHistory history = room.history();
  for (const char* command : {"player", "settings", "ready"}) EXPECT_GT(history.count(command), 0u) << command;
  EXPECT_EQ(history.count("start"), 1u);
  // All quit and the processes are waited for before the files are played, so that each recording
  // has been written to its end.
  for (Machine* machine : all) machine->ask("quit");
  for (Machine* machine : {all[0], all[1]}) {
    SCOPED_TRACE(machine->name());
    machine->process().finish();
    expect_replay_to_show(machine->home() / "match.bmd", pauses);
  }
}

TEST_F(OnlineMatch, GoesOnAfterACutLinkAndAStoppedMachine) {
  start({"Ada", "Brian", "Clara"}, 100, 5);
  await_room([](const RoomHistory& history) { return history.state == "playing"; });
  begin_a_battle();
  play(90);

  // Taken before the cut, so that the full outage lasts 20 seconds with the waiting for the logs
  // included. The short run mends the link as soon as all have noticed.
  auto back = Clock::now() + 20s;
  links[1].cut = true;
  for (Machine* machine : all) machine->await_part("log", "waiting for all players");
  if (full_length()) std::this_thread::sleep_until(back);
  links[1].cut = false;
  await_room([](const RoomHistory& now) { return now.recoveries > 0 && now.state == "playing"; });
  play(30);

  // Noted before the stop, because the cut link has already raised the count: only a higher number
  // proves a new recovery.
  const u64 recoveries = room.history().recoveries;
  back = Clock::now() + 12s;
  all[2]->process().signal(SIGSTOP);
  // The machine may go on only after the room has paused. Woken sooner, it might not have been
  // missed, and no recovery would follow.
  await_room([](const RoomHistory& now) { return now.state == "paused"; });
  if (full_length()) std::this_thread::sleep_until(back);
  all[2]->process().signal(SIGCONT);
  await_room([&](const RoomHistory& now) { return now.recoveries > recoveries; });
  play(30);
  // Waits for at least one kill, so that the censuses compared are those of a real battle.
  all[0]->await("census", [](const std::string& census) {
    return testing::Value(census, testing::ContainsRegex("kills [1-9]"));
  });
  take_census(all, set_lossy);
}

TEST_F(OnlineMatch, OneAlteredRecordEndsItAtTheNextRecovery) {
  start({"Ada", "Brian"});
  play(20);
  // The first recovery, with nothing altered, must succeed. It shows that the later end comes from
  // the altered record and not from hanging up.
  room.with_room([](RelayRoom& relay) { relay.hang_up_on(2); });
  await_room([](const RoomHistory& history) { return history.recoveries > 0; });

  std::atomic<bool> altered = false;
  room.with_room([&](RelayRoom& relay) {
    // Once a record has been altered, the short circuit leaves all later payloads alone, so
    // exactly one is changed.
    relay.tamper = [&](u32, u32, std::vector<u8>& payload) { altered = altered || alter_a_player_state(payload); };
  });
  all[0]->await("tick", [&](const std::string&) { return altered.load(); });
  room.with_room([](RelayRoom& relay) {
    // The function refers to a local variable of this test, while the room belongs to the fixture
    // and lives longer, so it must be taken out before the test ends.
    relay.tamper = {};
    relay.hang_up_on(2);
  });
  for (Machine* machine : all) {
    machine->await("screen", "scores");
    EXPECT_THAT(machine->process().output(),
                HasSubstr("Online session: Online recovery checkpoints disagree; the match cannot continue safely"));
  }
}

TEST_F(OnlineMatch, NobodysNoiseEndsItForTheOthers) {
  start({"Ada", "Brian", "Cleo"});
  for (int i = 0; i < 3; ++i) all[2]->ask("noise");
  play(30);
  // The recovery comes after the noise on purpose: had the noise made the machines differ, the
  // match would end here as in the test above.
  room.with_room([](RelayRoom& relay) { relay.hang_up_on(2); });
  await_room([](const RoomHistory& history) { return history.recoveries > 0; });
  play(30);
  take_census(all, set_lossy);
}

TEST_F(OnlineMatch, KeepsItsLinkWhileThePlayerLooksAtTheGameList) {
  launch({"Ada"});
  all[0]->open_game_list();
  room.with_room([](RelayRoom& relay) { relay.hang_up_on(1); });
  // The first welcome was for the launch, the second shows that the link was made again while the
  // list was open. Hosting then has to work over the new one.
  all[0]->await("screen", [&](const std::string&) { return room.history().welcomes == 2; });
  all[0]->host();
}

TEST_F(OnlineMatch, RunsOnWhileItsOwnerUsesTheWindowMenuAndTheRoomPanel) {
  const VirtualDisplay display;
  ASSERT_NE(display.name(), "");
  const auto session_of = [&](const char* name, bool admitted) {
    return "KRY_RELAY_CONFIG=" + room.write_session_file(room.invite(name, admitted)).string();
  };
  const std::vector<std::string> small = {"--resolution", "640x480"};
  // These two go straight to the relay, without a bad link. Only Ada has a window on the virtual
  // display, where the hand can click, and Brian isn't admitted yet.
  Machine ada{
      "Ada", free_port(), small, {}, {session_of("Ada", true), "DISPLAY=" + display.name(), "SDL_VIDEO_DRIVER=x11"}};
  Machine brian{"Brian", free_port(), small, {}, {session_of("Brian", false)}};
  all = {&ada, &brian};
  Hand hand{display.name()};
  const auto open_menu = [&] {
    hand.await("Brunmark");
    hand.key("Control_L+Alt_L+m");
    hand.await("Window menu");
  };
  // Yes and no both reach the relay as an admit message, so the count from before the clicks tells
  // when the answer has arrived.
  const auto decide = [&](const char* participant, bool admit) {
    const std::size_t before = room.history().count("admit");
    hand.click(100, 28);  // with a preferences file of its own the game has no other item
    hand.await("Online play");
    hand.click(250, 533);
    // Selects what the field holds, so that typing 3 replaces the earlier 2 and doesn't make it
    // 23.
    hand.key("Control_L+a");
    hand.type(participant);
    hand.click(admit ? 384 : 496, 533);
    await_room([&](const RoomHistory& history) { return history.count("admit") > before; });
  };

  ada.host();
  ada.choose_map("Junction");
  brian.open_game_list();
  EXPECT_EQ(brian.ask("usable JOINGAME"), "no");
  open_menu();
  decide("2", true);
  hand.click(650, 305);  // Close
  brian.join();
  start_match(all);
  await_room([](const RoomHistory& history) { return history.state == "playing"; });

  // The third to be invited, hence participant 3 below. The match must run on both while the menu
  // is open and after the refusal.
  room.invite("Mallory", false);
  open_menu();
  play(30);
  decide("3", false);
  play(30);
  EXPECT_EQ(room.with_room([](RelayRoom& relay) { return relay.participants().size(); }), 2u);
}

TEST_F(OnlineMatch, BeginsThoughALinkIsLostWhileItLoads) {
  room.with_room([](RelayRoom& relay) {
    // Used as a hook that leaves the payloads unchanged: it is called as they pass and hangs up in
    // the first epoch of play. Later epochs are spared, or the match could never recover.
    relay.tamper = [&relay](u32, u32, std::vector<u8>&) {
      if (relay.history().state == "playing" && relay.history().epoch == 0) relay.hang_up_on(2);
    };
  });
  start({"Ada", "Brian"});
  play(30);
  EXPECT_GT(room.history().recoveries, 0u);
  take_census(all, set_lossy);
}

TEST_F(OnlineMatch, BeginsWithoutOneWhoLeavesMeanwhile) {
  meet({"Ada", "Brian", "Cleo"});
  all[0]->ask("press FIXEDLOC");  // Cleo gets the last place
  for (Machine* machine : all) machine->await("stage-of FIXEDLOC", all[0]->ask("stage-of FIXEDLOC"));
  get_ready(all);
  // Only Ada's link is slow, so Cleo sees Brian's place become UNUSED while the news is still on
  // its way to Ada, and START is pressed in between.
  links[0].delay_ms = 1500;
  all[1]->ask("press PREVMENU");
  all[2]->await("text PLAYER2", "UNUSED");
  all[0]->ask("press START");
  links[0].delay_ms = 0;
  all.erase(all.begin() + 1);
  for (Machine* machine : all) {
    // Cleo keeps seat 2 although only two play; the seats don't close up.
    for (const char* seat : {"0", "2"}) machine->await_part(std::string{"units "} + seat, "COM");
  }
  room.with_room([](RelayRoom& relay) { relay.hang_up_on(3); });
  await_room([](const RoomHistory& history) { return history.recoveries > 0; });
  play(30);
}

TEST_F(OnlineMatch, GoesOnWhenItsOwnerLeaves) {
  start({"Ada", "Brian", "Clara"});
  play(20);
  all[0]->ask("quit");
  EXPECT_EQ(all[0]->process().finish(), 0);
  all.erase(all.begin());
  // The relay counts participants from 1 in order of invitation, so 3 is still Clara, though she
  // is now second in all.
  room.with_room([](RelayRoom& relay) { relay.hang_up_on(3); });
  await_room([](const RoomHistory& history) { return history.recoveries > 0; });
  play(30);
  take_census(all, set_lossy);
  EXPECT_EQ(all[0]->ask("units 0"), "");
}

}  // namespace
}  // namespace zq::test
