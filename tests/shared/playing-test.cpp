// Machines play with each other as processes: over good and bad wires, with one that stops, dies or lies.
#include <gmock/gmock.h>
#include <signal.h>

#include <chrono>
#include <thread>

#include "full-match.h"
#include "netgame/match/records.h"
#include "support/command.h"
#include "support/files-below.h"
#include "support/places.h"

namespace zq::test {
namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;
using testing::HasSubstr;
using testing::Not;

// All machines of a test share one port and find each other there. They are made in the tests and
// not here, so that derived fixtures can first add to the options in small.
struct Playing : testing::Test {
  int port = free_port();
  std::vector<std::string> small{"--resolution", "640x480"};

  void play_four(std::vector<std::string> options, int delay_ms) {
    options.insert(options.end(), small.begin(), small.end());
    Machine ada{"Ada", port, options}, brian{"Brian", port, options}, cleo{"Cleo", port, options},
        dan{"Dan", port, options};
    const FourMachines four{&ada, &brian, &cleo, &dan};
    // Each machine is given the delay before they meet, so joining and starting are delayed as
    // well.
    for (Machine* machine : four) machine->ask("delay " + std::to_string(delay_ms));
    meet_for_full_match(four);
    const auto pauses = play_full_match(four, full_length() ? 9000 : 900);
    EXPECT_THAT(pauses.back().census, HasSubstr("AI:"));
  }
};

TEST_F(Playing, FourMachinesAgreeOverAWireThatLosesAndDelays) { play_four({"-e", "30"}, 150); }

TEST_F(Playing, FourMachinesAgreeOverAGoodWire) {
  // The long run plays both wires, the short one only the bad wire.
  if (!full_length()) GTEST_SKIP() << "the bad wire shows the same";
  play_four({}, 0);
}

TEST_F(Playing, NobodyWinsBecauseTheHostHasGoneWhoPassedOnWhatTwoSaid) {
  Machine ada{"Ada", port, small}, brian{"Brian", port, small}, cleo{"Cleo", port, small}, dan{"Dan", port, small};
  ada.host();
  ada.choose_map("Junction");
  for (Machine* guest : {&brian, &cleo, &dan}) {
    guest->open_game_list();
    // Asked after the game list has opened and before joining, so it already holds for the join
    // itself. Dan is left as he is.
    if (guest != &dan) guest->ask(guest == &brian ? "shut 1" : "shut 2");
    guest->join();
  }
  start_match({&ada, &brian, &cleo, &dan});
  // Brian must have seen Cleo's commander before the host is wrecked, which shows that the match
  // has begun for him with units from another guest.
  brian.await_part("units 2", "COM");
  ada.ask("wreck " + units_of(ada, 0).at(0).number);
  ada.await_part("dialog", "so that it goes on for the other players");
  // This signal can't be caught, so Ada has no chance to say goodbye: the guests have to notice
  // the loss themselves.
  ada.process().signal(SIGKILL);
  for (Machine* guest : {&brian, &cleo, &dan}) {
    guest->await("screen", "scores");
    guest->await_part("dialog", "You have lost connection with the game");
    // 1 is what the last survivor gets in the test of the killed host below. Here three are left,
    // and none may be told that they won.
    EXPECT_NE(guest->ask("outcome"), "1");
  }
}

// A folder that isn't there, and a disk that is full.
TEST_F(Playing, WhoseMatchCannotBeRecordedHearsSo) {
  const TemporaryFolder full;
  // The recorder writes to the name with .part added, so the link has to bear that name. /dev/full
  // can be opened, but each write to it fails for want of space.
  std::filesystem::create_symlink("/dev/full", full / "b.bmd.part");
  const auto recording_to = [&](const std::string& file) {
    std::vector<std::string> options = small;
    options.insert(options.end(), {"--net-record", file});
    return options;
  };
  Machine ada{"Ada", port, recording_to("nowhere/to/be/found/on/this/machine/a.bmd")},
      brian{"Brian", port, recording_to(full / "b.bmd")};
  ada.host();
  ada.choose_map("Junction");
  brian.join();
  start_match({&ada, &brian});
  // Ada fails when the file is created, Brian only once data is written, so the two have different
  // messages. The match goes on for both.
  ada.await_part("log", "The match is not recorded: cannot create nowhere");
  ada.await_part("log", "a.bmd.part");  // on the next line
  brian.await_part("log", "The recording ends here: its file can't be written");
}

// The machines are built from port and small, which the base class has set up by then. Their order
// gives the seats: Ada 0, Brian 1, Cleo 2.
struct ThreePlaying : Playing {
  Machine ada{"Ada", port, small}, brian{"Brian", port, small}, cleo{"Cleo", port, small};
  std::vector<Machine*> all{&ada, &brian, &cleo};

  void start(const std::string& map) {
    ada.host();
    ada.choose_map(map);
    brian.join();
    cleo.join();
    start_match(all);
    // Returns only when every machine sees a commander in each of the three seats, so that tests
    // can look up units at once.
    for (Machine* machine : all) {
      for (const char* seat : {"0", "1", "2"}) machine->await_part(std::string{"units "} + seat, "COM");
    }
  }
  // Waits for one machine alone, so it also works while another is stopped. Static, as tests of
  // other fixtures use it too.
  static void await_ticks(Machine& machine, int ticks) {
    const int until = std::stoi(machine.ask("tick")) + ticks;
    machine.await("tick", [&](const std::string& tick) { return std::stoi(tick) >= until; });
  }
};

TEST_F(ThreePlaying, WhoseMachineStoodStillKnowsWhatWasChangedInTheRoomJustBeforeTheStart) {
  ada.host();
  ada.choose_map("Junction");
  brian.join();
  cleo.join();
  get_ready(all);
  brian.process().signal(SIGSTOP);
  // Pressing it the first time takes her readiness back, which makes her settings usable again;
  // the second press further down makes her ready once more.
  cleo.ask("press READY0");
  cleo.await("usable LOGO0", "yes");
  cleo.run({"press TEAMICONS0", "press ALLY1", "press LOGO0"});
  // Ada must have the new settings before Cleo is ready again, or the match could start with the
  // old ones.
  ada.await_part("seats", "Cleo colour 3");
  cleo.ask("press READY0");
  ada.await("press-if-usable START", "yes");
  // Brian sleeps until Ada has left the battle room, so he hears of Cleo's changes only after the
  // start has been given.
  ada.await("screen", [](const std::string& screen) { return screen != "battle_room"; });
  brian.process().signal(SIGCONT);
  for (Machine* machine : all) {
    machine->await("screen", "match");
    EXPECT_THAT(machine->ask("sides"), HasSubstr("colour 3 team 0 allies 0 2")) << machine->name();
  }
}

TEST_F(ThreePlaying, AStoppedMachineIsNamedAndPlaysOnAndAKilledHostIsAnnounced) {
  start("Junction");
  // The short run lowers the limit on the two that keep running, as it is they who have to miss
  // Cleo.
  if (!full_length()) ada.ask("timeout 2"), brian.ask("timeout 2");
  const std::string scout = spawn(brian, "ARMFAV", 600, 1200);
  brian.ask("order " + scout + " patrol 900 1200");
  const auto stopped = Clock::now();
  cleo.process().signal(SIGSTOP);
  for (Machine* machine : {&ada, &brian}) machine->await_part("log", "Cleo is not responding");
  await_ticks(ada, 30);  // nobody waits for her
  // Counted from the moment of stopping, so the waits above are part of the 40 seconds.
  if (full_length()) std::this_thread::sleep_until(stopped + 40s);
  cleo.process().signal(SIGCONT);
  ada.await_part("log", "Cleo is back");
  // A new building that Ada comes to see proves that Cleo's own actions reach the others again,
  // beyond the message in the log.
  spawn(cleo, "ARMSOLAR", 200, 1200);
  ada.await_part("units 2", "ARMSOLAR");
  // She noticed no pause herself, and must not blame the others for the time that she stood still.
  EXPECT_THAT(cleo.ask("log"), Not(HasSubstr("not responding")));
  take_census(all);

  const auto killed = Clock::now();
  ada.process().signal(SIGKILL);
  for (Machine* machine : {&brian, &cleo}) machine->await_part("log", "Ada has left the game");
  // The time is only measured in the full run. Within two seconds means that a killed process is
  // noticed sooner than one that has merely stopped.
  if (full_length()) {
    EXPECT_LT(Clock::now() - killed, 2s);
  }
  EXPECT_THAT(take_census({&brian, &cleo}).census, Not(HasSubstr(" of 0 ")));
  // With Cleo gone too, Brian is the last one left and wins.
  cleo.process().signal(SIGKILL);
  brian.await("screen", "scores");
  EXPECT_EQ(brian.ask("outcome"), "1");
}

// What a stone takes from a building that it falls on, as the owner's machine has it.
int meteor_damage(Machine& judge, Machine& owner, int x, int z) {
  const std::string seat = owner.ask("seat"), building = spawn(owner, "ARMLAB", x, z);
  // Looks the building up by its number for each reading, so the stone must not destroy it.
  const auto health = [&] {
    const auto units = units_of(owner, std::stoi(seat));
    return std::ranges::find(units, building, &SeenUnit::number)->health;
  };
  const int before = health();
  // The judge has to know of the building before the stone falls, or there would be nothing there
  // to hit.
  judge.await_part("units " + seat, "ARMLAB");
  judge.ask("meteor FXSTONE " + std::to_string(x) + " " + std::to_string(z));
  owner.await("tick", [&](const std::string&) { return health() < before; });
  ThreePlaying::await_ticks(owner, 45);  // for the same damage from other machines, if it came
  // A building that goes from 800 to 700 gives 100. If all three machines had dealt the damage, it
  // would be 300 and differ from the skirmish.
  return before - health();
}

TEST_F(ThreePlaying, AMeteorDoesWhatItDoesInASkirmish) {
  ada.run({"press SINGLE", "press Skirmish", "press Start"});
  ada.await("screen", "match");
  const SeenUnit commander = units_of(ada, 0).at(0);
  // Ada is judge and owner at once here, which gives the damage to compare with when the two are
  // different machines.
  const int in_skirmish = meteor_damage(ada, ada, commander.x + 150, commander.z);
  ada.run({"key F2", "key E", "key M", "key Y"});
  ada.await("screen", "main_menu");

  start("Quarry");
  EXPECT_EQ(meteor_damage(ada, brian, 760, 760), in_skirmish);
  // The map's own shower falls from the judge's sky alone.
  // One may be falling already, so all begin to count in a pause, when they have heard the same.
  ada.ask("key Pause");
  for (Machine* machine : all) machine->await("paused", "yes");
  ada.ask("say look up");
  for (Machine* machine : all) machine->await_part("log", "look up");
  // Counting starts on all machines during the pause, so none of them counts a stone that another
  // has missed.
  for (Machine* machine : all) machine->run({"count-meteors", "shower"});
  ada.ask("key Pause");
  for (Machine* machine : all) machine->await("paused", "no");
  ada.ask("speed 20");
  await_ticks(ada, 450);
  take_census(all);
  ada.ask("key Pause");  // or more fall while they are counted
  for (Machine* machine : all) machine->await("paused", "yes");
  const std::string fallen = ada.ask("meteors");
  // Without this, machines that all counted nothing would agree as well.
  EXPECT_GT(std::stoi(fallen), 3);
  // Awaited and not just asked, since the others may hear of the last stones a little later.
  for (Machine* machine : all) machine->await("meteors", fallen);
}

TEST_F(ThreePlaying, ALiarChangesNothing) {
  using namespace netgame::match;
  start("Junction");
  // Nobody gets orders in this test, so the census must stay the same to the letter for as long as
  // the forgeries are without effect.
  const std::string before = take_census(all).census;
  // Brian's commander, as Ada knows it. Cleo, in seat 2, sends records about a unit that isn't
  // hers.
  const UnitLife commander{static_cast<u16>(std::stoi(units_of(ada, 1).at(0).number)), 1};
  const Pose pose{{500 << 16, 0, 500 << 16}};
  const std::vector<u8> forgeries[] = {
      encode(UnitKilled{commander, 1, 50, 1, 0, 2, pose, 0}),
      encode(Transfer{commander, 2, pose, 1, 0}),
      encode(UnitCreated{{60000, 1}, name_id("ARMPW"), pose, 1, 0, 1}),
      encode(Gift{2, 0, 1, std::nanf("")}),
      encode(Removal{1, 1}),
      encode(Settings{0xFFFF}),
      encode(Feature{Feature::settled, 5, 5, name_id("FXRock")}),
  };
  // Hands the record over as decimal numbers: the bytes 7 and 255 become "forge 7 255".
  const auto forge = [&](const std::vector<u8>& record) {
    std::string line = "forge";
    for (const u8 byte : record) line += " " + std::to_string(byte);
    cleo.ask(line);
  };
  // Sent apart from the array, as it isn't among the refusals counted below: those must come to
  // exactly seven.
  forge(encode(Launch{}));
  for (const auto& record : forgeries) forge(record);
  for (Machine* machine : {&ada, &brian}) {
    machine->await("refusals", std::to_string(std::size(forgeries)));
    // Time for a forgery to show its effect late, before the census is compared.
    await_ticks(*machine, 30);
    EXPECT_EQ(machine->ask("census"), before) << machine->name();
  }
}

// With ten kilobytes she used to move all her mirrors by hours at once, and the others' windows stood still meanwhile.
TEST_F(ThreePlaying, NobodysFloodHoldsTheOthersUp) {
  start("Junction");
  const std::string scout = spawn(cleo, "ARMFAV", 300, 1200);
  ada.await_part("units 2", "ARMFAV");
  cleo.ask("order " + scout + " move 1300 1200");
  await_ticks(ada, 45);
  // Reads the tick and the scout's place as Ada sees them, so the distance can be judged against
  // the time that passed for her.
  const auto seen = [&] {
    const auto units = units_of(ada, 2);
    return std::pair{std::stoi(ada.ask("tick")), std::ranges::find(units, scout, &SeenUnit::number)->x};
  };
  const auto [tick, x] = seen();
  // The chat line follows the flood, so when it is in Ada's log she has worked through what came
  // before it.
  cleo.run({"flood 2000", "say that was all"});
  ada.await_part("log", "that was all");
  const auto [later_tick, later_x] = seen();
  // At most 6 per tick, with 30 ticks to spare. If 20 ticks have passed, the scout may have moved
  // 300; a jump ahead by the flood would exceed that.
  EXPECT_LE(later_x - x, 6 * (later_tick - tick + 30)) << "in " << later_tick - tick << " ticks";
}

struct League : Playing {
  // The base class has filled small by now, so every machine that a test makes from it plays with
  // this mod.
  League() { small.insert(small.end(), {"--mod-dir", source_folder() / "tools/fixture-game/mods/league"}); }

  // The line is typed into the room's chat before the start, as the mod's dot commands have to be
  // given there. Returns once the host sees the guest's commander.
  static void meet(Machine& host, Machine& guest, const std::string& line) {
    host.host();
    host.choose_map("Junction");
    guest.join();
    host.run({"fill MESSAGE " + line, "key Return"});
    start_match({&host, &guest});
    host.await_part("units 1", "COM");
  }
  static void leave(Machine& machine) {
    machine.run({"key F2", "key E", "key M", "key Y"});
    machine.await("screen", "main_menu");
  }
  static std::vector<std::filesystem::path> recordings(const Machine& machine) {
    std::vector<std::filesystem::path> files;
    for (const auto& file : files_below(machine.home()))
      if (file.string().find("Recordings") != std::string::npos) files.push_back(file);
    return files;
  }
};

TEST_F(League, PlaysByItsRules) {
  Machine ada{"Ada", port, small}, brian{"Brian", port, small}, cleo{"Cleo", port, small};
  const std::vector<Machine*> all{&ada, &brian, &cleo};
  ada.host();
  ada.choose_map("Junction");
  brian.join();
  cleo.join();
  ada.run({"fill MESSAGE .cmdwarp", "key Return", "fill MESSAGE .base", "key Return"});
  start_match(all);

  // No tick runs before all have placed their commanders.
  for (int x = 300; Machine * machine : all) {
    // Asked before each placement, also the last, so it shows that two commanders aren't enough to
    // set the clock going.
    EXPECT_EQ(ada.ask("tick"), "0");
    machine->await("place-commander " + std::to_string(x) + " 1250", "yes");
    x += 400;
  }
  ThreePlaying::await_ticks(ada, 30);
  take_census(all);
  const auto brians = units_of(cleo, 1);
  // Commanders are placed at 300, 700 and 1100, so Brian, the second, is at 700. Cleo is asked, to
  // show that the place went to the others.
  EXPECT_EQ(brians.at(0).x, 700);
  EXPECT_GT(brians.size(), 2u) << "the base is missing";

  // All wait for one who lags, until she is voted out.
  cleo.process().signal(SIGSTOP);
  ada.await("tick", [&](const std::string& held_at) {
    // The clock counts as held when it gains less than 5 ticks in a second: from 200 to 203 is
    // held, from 200 to 230 is not, and the question is put again.
    std::this_thread::sleep_for(1s);
    return std::stoi(ada.ask("tick")) < std::stoi(held_at) + 5;
  });
  // Ada's proposal alone doesn't remove Cleo: Brian has to vote for it too. Then her units vanish
  // and the clock runs again.
  ada.ask("reject 2");
  brian.await_part("log", "Reject Cleo?");
  brian.ask("stage console +vote yes");
  brian.await("units 2", "");
  ThreePlaying::await_ticks(ada, 30);
  take_census({&ada, &brian});
}

TEST_F(League, EveryMatchIsRecordedAndAnotherCanFollow) {
  Machine ada{"Ada", port, small}, brian{"Brian", port, small};
  meet(ada, brian, ".record ../../final");
  ThreePlaying::await_ticks(ada, 30);
  const std::string census = take_census({&ada, &brian}).census;
  leave(ada);
  brian.await("screen", "scores");
  // The key is sent again at each try, until the main menu is there.
  brian.await("key Escape", [&](const std::string&) { return brian.ask("screen") == "main_menu"; });

  const auto named = recordings(ada), automatic = recordings(brian);
  ASSERT_EQ(named.size(), 1u);
  ASSERT_EQ(automatic.size(), 1u);
  // The path in the command must not lead out of the folder: the file is found among the
  // recordings, with only the last part as its name.
  EXPECT_EQ(named[0].stem(), "final");
  EXPECT_THAT(automatic[0].filename().string(), HasSubstr(" Junction."));
  std::string log;
  for (const auto& file : {named[0], automatic[0]}) {
    std::vector<std::string> options = small;
    options.insert(options.end(), {"--play-demo", file});
    Machine viewer{"Viewer", port, options};
    // One pause was made, so one census is replayed, with the empty line that follows each.
    EXPECT_EQ(viewer.ask("replayed-pauses"), census + "\n") << file;
    log = viewer.ask("log");
  }
  // The log is that of the last viewer, which played Brian's file. He was still there to record
  // that Ada left.
  EXPECT_THAT(log, HasSubstr("Ada has left the game")) << "as Brian has read it";

  // The same two processes play again with their roles exchanged, so nothing of the first match
  // may be in the way.
  meet(brian, ada, "again");
  take_census({&ada, &brian});
}

TEST_F(League, TheHostLocksTheSpeedAndALauncherHearsOfTheMatch) {
  Machine ada{"Ada", port, small}, brian{"Brian", port, small};
  EXPECT_EQ(ada.ask("battle-line too early"), "no");
  ada.ask("hear-reports");
  meet(ada, brian, ".syncon 1 2");
  EXPECT_EQ(brian.ask("game-speed"), "11");
  ada.ask("say .syncon 3 4");
  // The lock names a range, and the speed reads ten higher: 3 4 holds it between 13 and 14.
  for (Machine* machine : {&ada, &brian}) machine->await("game-speed", "13");
  // Brian isn't the host, so his command unlocks nothing and his wish for 20 ends at 14.
  brian.run({"say .syncoff", "speed 20"});
  ada.await("game-speed", "14");
  ada.ask("say .syncoff");
  brian.await_part("log", "Speed unlocked");
  brian.ask("speed 10");
  ada.await("game-speed", "10");

  EXPECT_EQ(ada.ask("battle-line the final begins"), "yes");
  EXPECT_THAT(ada.ask("log"), HasSubstr("the final begins"));
  brian.ask("wreck " + units_of(brian, 1).at(0).number);
  ada.await_part("log", "Brian has been defeated");
  ada.await("screen", "scores");
  ada.await("key Escape", [&](const std::string&) { return ada.ask("screen") == "main_menu"; });
  // Brian's own .syncoff is not in the reports, nor is the line that was typed in the room before
  // the match.
  EXPECT_EQ(ada.ask("reports"), "<Ada> .syncon 3 4\n<Ada> .syncoff\n7\nclosed\n");
}

TEST_F(Playing, AllCommandersWaitForTheTickOfTheirMod) {
  const TemporaryFolder mod;
  const std::string text =
      "zqmod: 1\nid: heats\nname: Heats\nversion: \"1.0\"\nrequires: {base: bm-3.1c, catalogue: 1}\n"
      "hacks:\n  network.commander-start-sync: {tick: 120}\n";
  write_file(mod / "zqmod.yaml", {text.begin(), text.end()});
  small.insert(small.end(), {"--mod-dir", mod.path()});
  Machine ada{"Ada", port, small}, brian{"Brian", port, small};
  ada.host();
  brian.join();
  start_match({&ada, &brian});
  for (Machine* machine : {&ada, &brian}) {
    // Each machine is asked about its own commander, found by its own seat.
    const std::string commander = units_of(*machine, std::stoi(machine->ask("seat"))).at(0).number;
    machine->await("takes-orders " + commander, "yes");
    // The tick is read after the commander takes orders, so one that was freed well before 120
    // gives itself away.
    EXPECT_GE(std::stoi(machine->ask("tick")), 120);
  }
}

TEST_F(Playing, TheStartWaitsForAMachineThatIsLate) {
  Machine ada{"Ada", port, small}, brian{"Brian", port, small};
  ada.host();
  brian.join();
  for (Machine* machine : {&ada, &brian}) machine->ask("press READY0");
  ada.await("usable START", "yes");
  // Stopped before START, so that Brian can't load or report anything until he is woken.
  brian.process().signal(SIGSTOP);
  ada.ask("press START");
  ada.await("screen", "loading");
  std::this_thread::sleep_for(2s);
  // Neither two seconds nor these keys may bring Ada past the loading screen while one machine is
  // missing.
  ada.run({"key Return", "key Space"});
  EXPECT_EQ(ada.ask("screen"), "loading");
  brian.process().signal(SIGCONT);
  for (Machine* machine : {&ada, &brian}) machine->await("screen", "match");
  ada.await_part("units 1", "COM");
}

}  // namespace
}  // namespace zq::test
