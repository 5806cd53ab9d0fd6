// Recorded games: what one machine wrote down gives its match again, and a file that is cut or changed says so.
#include <gmock/gmock.h>

#include <cstring>

#include "linked-matches.h"
#include "netgame/recording/playback.h"
#include "netgame/recording/recording-writer.h"
#include "sim/match-runtime/match-outcome.h"
#include "sim/match-runtime/orders/commands.h"
#include "support/places.h"

namespace zq::test {
namespace {

using namespace session::demo;
using Bytes = std::vector<u8>;

// A file that cannot be opened gives no bytes and raises no error.
Bytes bytes_in(const std::filesystem::path& path) {
  std::ifstream file{path, std::ios::binary};
  return {std::istreambuf_iterator<char>{file}, {}};
}

// Three machines fight; the third leaves before the end.
struct RecordedBattle {
  TemporaryFolder folder;
  Bytes file, file_before_the_end;
  std::map<i32, std::string> censuses;  // by the tick of each pause

  // With four rounds the recorder must be machine 0 or 1, since machine 2 stands still soon after
  // tick 600 and would not reach the pause at 800.
  explicit RecordedBattle(bool compressed, u8 recorder = 0, int rounds = 4) {
    LinkedMatches all{3};
    all.delay_ms = 100;
    all.loss_percent = 20;
    const World& world = all[recorder].game->world;
    RecordingHeader header;
    header.compressed = compressed;
    header.viewer = recorder;
    header.spacing = net::player_state_spacing;
    header.unit_limit = 100;
    for (u8 i = 0; i < 3; ++i) {
      header.seats[i] = world.players[i];
      header.setups[i] = world.setups[i];
    }
    // Put in so that a test can search the finished file for it.
    std::strcpy(header.setups[0].password, "sesame");
    RecordingWriter writer{folder / "battle.bmd", header};
    // Hung up before the first orders, so that what they send is recorded too. Each record is
    // stamped with the tick of the recorder's own world.
    all[recorder].net.host.observe = [&](const net::Passage& passage, net::Bytes record) {
      writer.add(world.game_tick, passage.sender, record);
    };

    // The three groups start at x 100, 500 and 900 and all patrol to the same point, so that they
    // meet and fight.
    for (u8 machine = 0; machine < 3; ++machine)
      for (i32 i = 0; i < 5; ++i)
        issue_patrol(*all[machine].game,
                     all.add(machine, i < 4 ? type_tank : type_aircraft, 100 + 400 * machine, 100 + 60 * i),
                     point_at(500, 500), false);
    for (int round = 0; round < rounds; ++round) {
      // Machine 2 leaves after the census of tick 600, so the last round covers a departure. With
      // fewer than four rounds nobody leaves.
      if (round == 3) {
        all.tick();
        all[2].stopped = true;
        for (const u8 machine : {0, 1}) net_match_player_left(all[machine].net, LinkedMatches::first_id + 2);
      }
      all.run_until([&] { return world.game_tick == 200 * (round + 1); }, 200);
      EXPECT_EQ(all.disagreement(), "");
      censuses[world.game_tick] = net::census(world);
    }
    // Read while the writer is still open, which is what a crash at this moment would leave
    // behind.
    file_before_the_end = bytes_in(folder / "battle.bmd.part");
    EXPECT_TRUE(writer.finish(world.game_tick));
    file = bytes_in(folder / "battle.bmd");
  }
};

RecordingHeader header_of_one_player() {
  RecordingHeader header;
  header.unit_limit = 100;
  header.seats[0].active = 1;
  header.setups[0].state = controller::human;
  return header;
}

// Plays a recording in a fresh match. If it does not load, session stays null, error says why and
// digest stays 0.
struct Replayed {
  // Must stay declared before session, whose initialiser hands it to demo_load.
  std::string error;
  std::unique_ptr<DemoSession> session;
  std::map<i32, std::string> censuses;
  u64 digest = 0;

  explicit Replayed(const Bytes& file, const std::map<i32, std::string>& pauses = {})
      : session{demo_load(file, error)} {
    if (!session) return;
    MatchSetup setup = flat_setup();
    setup.players = 3;
    MatchFixture game{setup};
    disable_scenario(*game);
    // All three seats are remote, so none is played from this machine, and they take the recorded
    // identities. The setup index counts from one: seat 0 has setup 1.
    for (u8 i = 0; i < 3; ++i) {
      Player& player = game->world.players[i];
      player.controller = controller::remote;
      player.network_id = session->recording.header.seats[i].network_id;
      std::memcpy(player.name, session->recording.header.seats[i].name, sizeof player.name);
      player.setup_index = i + 1u;
      game->world.setups[i] = session->recording.header.setups[i];
    }
    demo_begin(*session, {}, {});
    net_match_attach(session->net, *game);
    // What is due before the first tick is applied first. After that each tick is followed by its
    // due records and then by the census, so a census includes the records of its own tick.
    for (demo_apply_due(*session); !demo_session_finished(*session);) {
      game.tick();
      demo_apply_due(*session);
      if (pauses.contains(game->world.game_tick)) censuses[game->world.game_tick] = net::census(game->world);
    }
    digest = demo_world_digest(&game->world);
    // The session outlives this constructor but the match does not, so the two are parted here.
    net_match_detach(session->net);
  }
  // Needs a loaded session, so check error or session first.
  u32 verdict() const { return demo_session_verdict(*session, false); }
};

TEST(Recording, GivesItsMatchAgainFromAnyMachine) {
  for (const u8 recorder : {0, 1}) {
    // Machine 0 records compressed and machine 1 uncompressed, so both forms are played.
    const RecordedBattle battle{recorder == 0, recorder};
    const Replayed replay{battle.file, battle.censuses};
    ASSERT_EQ(replay.error, "");
    EXPECT_EQ(replay.verdict(), verdict_clean | verdict_paced) << replay.session->last_error;
    // Four pauses, at 200, 400, 600 and 800. Checked first because at() below throws for a missing
    // tick.
    ASSERT_EQ(replay.censuses.size(), 4u);
    for (const auto& [tick, census] : battle.censuses)
      EXPECT_EQ(net::census_difference(census, replay.censuses.at(tick)), "") << tick;
    // 800 ticks at 30 a second are 800000 / 30 = 26666 ms, with the fraction dropped.
    EXPECT_EQ(demo_duration_ms(*replay.session), 800 * 1000 / 30);
    // A second replay without pauses must end in the same world, so taking a census may not
    // disturb the match.
    EXPECT_EQ(Replayed{battle.file}.digest, replay.digest);
    EXPECT_TRUE(std::ranges::search(battle.file, std::string_view{"sesame"}).empty());
  }
}

TEST(Recording, ACrashLosesLittle) {
  const RecordedBattle battle{true};
  const Replayed replay{battle.file_before_the_end};
  ASSERT_EQ(replay.error, "");
  // At most 45 ticks may be lost, one and a half seconds: the last tick must be 755 or later.
  EXPECT_GE(replay.session->recording.last_tick, 800u - 45);
  EXPECT_EQ(replay.verdict(), verdict_paced);
  EXPECT_EQ(replay.session->last_error, "the recording is cut short");
}

TEST(Recording, CutOrChangedItIsNeverClean) {
  for (const bool compressed : {false, true}) {
    const RecordedBattle battle{compressed, 0, 1};
    int played = 0;
    // At every 97th byte the file is tried twice: cut off there, and whole with that one byte
    // altered. At 0 the cut file is empty. Either the load fails with an error, or the replay must
    // lack the clean verdict.
    for (std::size_t at = 0; at < battle.file.size() - 8; at += 97) {
      Bytes changed = battle.file;
      changed[at] ^= 0x55;
      for (const Bytes& file : {Bytes{battle.file.begin(), battle.file.begin() + at}, changed}) {
        const Replayed replay{file};
        EXPECT_TRUE(replay.session ? !(replay.verdict() & verdict_clean) : !replay.error.empty()) << at;
        played += replay.session != nullptr;
      }
    }
    // Without this the test would also pass if every damaged file were refused at loading and no
    // verdict were ever looked at.
    EXPECT_GT(played, 20);
  }
}

TEST(Recording, PlaysOlderOnesThatDontTellWhereAUnitWasSetDown) {
  TemporaryFolder folder;
  RecordingWriter writer{folder / "a.bmd", header_of_one_player()};
  // Spelled out byte by byte, so that the record keeps the older, shorter form whatever
  // net::encode writes.
  writer.add(1, 0, Bytes{static_cast<u8>(net::Kind::carry_link), 5, 0, 1, 0, 0, 0, 255, 1});
  writer.finish(1);
  const Replayed replay{bytes_in(folder / "a.bmd")};
  EXPECT_EQ(replay.verdict(), verdict_clean | verdict_paced) << replay.session->last_error;
}

TEST(Recording, PlaysOlderOnesThatDontNumberWishes) {
  TemporaryFolder folder;
  RecordingWriter writer{folder / "a.bmd", header_of_one_player()};
  // All three fall on one tick and carry no number, so their order in the file decides. The last,
  // 11, is neither the highest nor the lowest, which rules out a pick by size.
  for (const u8 speed : {12, 8, 11}) writer.add(1, 0, Bytes{static_cast<u8>(net::Kind::speed), speed, 0});
  writer.add(1, 0, Bytes{static_cast<u8>(net::Kind::pause), 1});
  writer.finish(1);
  const Replayed replay{bytes_in(folder / "a.bmd")};
  EXPECT_EQ(replay.verdict(), verdict_clean | verdict_paced) << replay.session->last_error;
  EXPECT_EQ(replay.session->net.speed_wish.speed, 11);
}

TEST(Recording, PlaysOlderOnesThatNumberWeapons) {
  TemporaryFolder folder;
  RecordingHeader header = header_of_one_player();
  std::set<u64> digests;
  for (const bool named : {true, false}) {
    header.weapons_named = named;
    RecordingWriter writer{folder / "a.bmd", header};
    Bytes falling = net::encode(net::Shot{{}, point_at(500, 500), {}, net::name_id("CANNON")});
    // Turns the four bytes of the name, 28 to 31, into a single number: three are erased, and
    // erase returns the place of the fourth, which is overwritten. The record ends up three bytes
    // shorter.
    if (!named) *falling.erase(falling.begin() + 28, falling.begin() + 31) = cannon;
    writer.add(1, 0, falling);
    writer.finish(1);
    const Replayed replay{bytes_in(folder / "a.bmd")};
    EXPECT_EQ(replay.verdict(), verdict_clean | verdict_paced) << replay.session->last_error;
    digests.insert(replay.digest);
  }
  // Both ways of naming the weapon must lead to the same world, so the set holds one digest.
  EXPECT_EQ(digests.size(), 1u);
}

// The map's places depend on how many were dealt.
TEST(Recording, KnowsThePlaceOfOneWhoLeftJustAsTheHostBegan) {
  const TemporaryFolder folder;
  RecordingHeader header = header_of_one_player();
  // Three places were dealt though one seat is active, so the reader cannot work them out from the
  // seats and must return what was written.
  header.start_positions = {0, 2, 1, -1, -1, -1, -1, -1, -1, -1};
  // The extra parentheses keep the macro from splitting its argument at the comma inside the
  // braces.
  ASSERT_TRUE((RecordingWriter{folder / "short.bmd", header}.finish(1)));
  std::string error;
  const auto recording = read_recording(bytes_in(folder / "short.bmd"), error);
  ASSERT_TRUE(recording) << error;
  EXPECT_EQ(recording->header.start_positions, header.start_positions);
}

TEST(Recording, MissingStatesSpoilItsPace) {
  TemporaryFolder folder;
  RecordingHeader header = header_of_one_player();
  header.spacing = 15;
  header.unit_limit = 6553;  // the most that a mod may allow
  // With a spacing of 15, a state at 15 is due again by 30. A gap of 15 ticks keeps the pace,
  // while 16 or 685 loses it, though the recording stays clean.
  for (const i32 second : {30, 31, 700}) {
    RecordingWriter writer{folder / "a.bmd", header};
    for (const i32 tick : {15, second}) writer.add(tick, 0, net::encode(net::PlayerState{.tick = tick}));
    writer.finish(second);
    const Replayed replay{bytes_in(folder / "a.bmd")};
    ASSERT_EQ(replay.error, "");
    EXPECT_EQ(replay.session->recording.last_tick, static_cast<u32>(second));
    EXPECT_EQ(replay.verdict(), verdict_clean | (second == 30 ? verdict_paced : 0));
  }
}

}  // namespace
}  // namespace zq::test
