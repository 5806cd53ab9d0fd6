// The rules that battle rooms and matches share: teams, chat, checksums, the recorder's lines, the loopback network.
#include <gmock/gmock.h>

#include "data/campaigns/campaign.h"
#include "data/definitions/files.h"
#include "netgame/loopback-net.h"
#include "netgame/machine-groups.h"
#include "netgame/recorder-base.h"
#include "netgame/recorder-commands.h"
#include "netgame/team-rules.h"
#include "netgame/unit-checksums.h"
#include "support/memory-files.h"

using namespace zq;
using namespace zq::netgame;
using namespace zq::ui::frontend_multiplayer;
using namespace team_rules;
using testing::ElementsAre;

namespace {

// A letter for each seat: a digit is a human of that team, "h" one without, "c" a computer, "w" a watcher.
TeamSlots slots_of(std::string_view seats) {
  TeamSlots slots;
  for (std::size_t i = 0; i < seats.size(); ++i) {
    slots[i].in_use = true;
    slots[i].status = slots[i].state = seats[i] == 'c' ? controller::computer : controller::human;
    slots[i].watching = seats[i] == 'w';
    // Digits sort before letters, so "h", "c" and "w" keep the default team.
    if (seats[i] <= '9') slots[i].team = static_cast<u8>(seats[i] - '0');
  }
  return slots;
}

}  // namespace

TEST(TeamRules, TeamsTakeTheStartPositionsInTurn) {
  // Teams take turns at the places. In "0011" the first team gets 0 and 2, the second 1 and 3. In
  // "0000000001" the large team takes 0, 2, 4, 6, 8 and then the odd places left over, 3 to 9,
  // because 1 belongs to the other team. With computers last, the humans of "chh" get 0 and 1 and
  // the computer 2.
  const struct {
    const char* seats;
    bool computers_last;
    // By seat; -1 stands for a watcher or an empty seat, which uses up no place.
    SeatNumbers positions;
  } cases[] = {
      {"hwhh", false, {0, -1, 1, 2, -1, -1, -1, -1, -1, -1}},
      {"chh", true, {2, 0, 1, -1, -1, -1, -1, -1, -1, -1}},
      {"0011", false, {0, 2, 1, 3, -1, -1, -1, -1, -1, -1}},
      {"0022", false, {0, 2, 1, 3, -1, -1, -1, -1, -1, -1}},  // the second team finds its first place taken
      {"0000000001", false, {0, 2, 4, 6, 8, 3, 5, 7, 9, 1}},
  };
  for (const auto& c : cases)
    EXPECT_EQ(team_start_positions(slots_of(c.seats), false, c.computers_last, {}), c.positions) << c.seats;
}

TEST(TeamRules, AReceivedTeamBecomesAlliancesUnlessItWasDealt) {
  const TeamSlots slots = slots_of("3h1");
  // Seat 1 joins team 3, where seat 0 already is, so the two become allies in both directions.
  // Seat 2 is on team 1 and gets no step.
  const ReceivedTeam plain = receive_team_number(slots, 1, 3, true);
  EXPECT_EQ(plain.team, 3);
  EXPECT_THAT(plain.steps.steps,
              ElementsAre(TeamStep{TeamStep::alliance, 0, 1, 1}, TeamStep{TeamStep::alliance, 1, 0, 1}));
  // 0x83 is team 3 with the high bit set, the mark of a dealt team. It gives the number without
  // alliance steps, and with the last argument false it gives no team at all.
  EXPECT_EQ(receive_team_number(slots, 1, 0x83, true).team, 3);
  EXPECT_TRUE(receive_team_number(slots, 1, 0x83, true).steps.steps.empty());
  EXPECT_FALSE(receive_team_number(slots, 1, 0x83, false).team);
}

TEST(TeamRules, CountsAndNames) {
  // The count is held between 2 and 5. Text without a number gives 2, and a number too large for
  // 32 bits gives 5 instead of wrapping round.
  for (const auto& [text, count] :
       {std::pair{"", 2}, {" \t", 2}, {"-4", 2}, {" +3", 3}, {"9", 5}, {"99999999999", 5}}) {
    EXPECT_EQ(dealt_team_count(text), count) << text;
  }
  // The result is cut to 16 characters: three of "AI:" and thirteen of the name.
  EXPECT_EQ(format_computer_name("AI:%s", "abcdefghijklmnopqrst", 1), "AI:abcdefghijklm");
  // After the number, a doubled sign gives one, an unknown letter stands without its sign, and a
  // lone sign at the end is kept.
  EXPECT_EQ(format_computer_name("%d%%%x%", "", -7), "-7%x%");
}

TEST(LobbyRecords, ChatIsNeverCutInsideACharacter) {
  const std::string start(63, 'a');
  // The two bytes are one UTF-8 character. Only the first would fit into 64, so both are dropped.
  EXPECT_EQ(cut_chat(start + "\xC3\xA9", 64), start);
  // E9 would begin a longer UTF-8 character, but "xy" cannot continue it, so it counts as a whole
  // character and stays.
  EXPECT_EQ(cut_chat(start + "\xE9xy", 64), start + "\xE9");  // of the game's own code page
  EXPECT_EQ(cut_chat(start + "bc", 64), start + "b");
}

TEST(MachineGroups, EachMachineIsReachedOnce) {
  const auto game = std::make_unique<Game>();
  for (u8 seat = 0; const u32 group : {1u, 4u, 4u, 0u, 0u, 2u}) {
    Player& player = game->players[seat];
    player.active = 1, player.controller = seat ? controller::remote : controller::human;
    // The seat moves on in the middle of this line, so anything that needs the old number must
    // come before it.
    player.player_id = seat, player.network_id = 100 + seat++, player.link.machine_group = group;
  }
  u32 ids[player_count];
  // Seat 0 is this machine and is left out. Seats 1 and 2 share group 4, so 101 stands for both.
  // Group 0 means no shared machine, so 103 and 104 are each reached.
  EXPECT_THAT(std::span(ids, machine_broadcast_targets(*game, ids)), ElementsAre(101, 103, 104, 105));
  // Groups 1, 2 and 4 are taken, which leaves 3 as the lowest free one.
  EXPECT_EQ(free_machine_group(*game), 3u);
}

TEST(UnitChecksums, TakeInScriptPagesAndDownloadOfThatUnitOnly) {
  // Each file holds its own name, and the one named here gets an extra character. An empty name
  // matches none and gives the checksum to compare with.
  const auto checksum = [](const char* changed) {
    test::MemoryFiles files;
    for (const char* name : {"scripts/ABC.cob", "guis/abc1.gui", "guis/ABC.GUI", "guis/ab.gui", "download/ABC.tdf"}) {
      files.add(name, std::string{name} + (std::string_view{name} == changed ? "!" : ""));
    }
    return sync::mix_unit_file_checksum(files.files(), sync::list_panel_files(files.files()), "ABC", 0, 5).checksum;
  };
  for (const char* name : {"scripts/ABC.cob", "guis/abc1.gui", "guis/ABC.GUI", "download/ABC.tdf"})
    EXPECT_NE(checksum(name), checksum("")) << name;
  EXPECT_EQ(checksum("guis/ab.gui"), checksum(""));
  EXPECT_STREQ(sync::mix_unit_file_checksum({}, {}, "../ABC", 0, 0).error, "unit name contains a path separator");
  // The name is hashed in upper case, and the bytes B5 D4 04 5C are read lowest first.
  EXPECT_EQ(sync::unit_type_id("abc"), 0x5C04D4B5u);  // the first bytes of SHA-256 of "ABC"
}

TEST(MapHash, IsZeroForATerrainThatLiesAboutItself) {
  const auto hash = [](std::vector<u32> words) {
    data::campaign::CampaignFiles files;
    // The functions below receive this pointer as their first argument and read the words from it
    // as if they were the file.
    files.user = &words;
    files.size = [](void* file, const char*) {
      return static_cast<i32>(static_cast<std::vector<u32>*>(file)->size() * 4);
    };
    files.read = [](void* file, const char*, u8* out, i32 size) {
      std::memcpy(out, static_cast<std::vector<u32>*>(file)->data(), static_cast<std::size_t>(size));
      return size;
    };
    data::campaign::CampaignFile map;
    map.paths[1] = "maps/a.tnt";
    // A new cache for each call, so that no hash is carried over from an earlier variant under the
    // same path.
    sync::MapHashCache cache;
    return sync::map_compute_content_hash(map, files, cache);
  };
  // Twenty words, 80 bytes, with those not set left at zero. It must hash to something other than
  // zero, since zero is the answer for a refused terrain.
  std::vector<u32> sound(20);
  sound[0] = 0x2000, sound[1] = sound[2] = 2, sound[4] = 64;
  const auto with = [&](std::size_t word, u32 value) {
    auto changed = sound;
    changed[word] = value;
    return hash(changed);
  };
  EXPECT_NE(hash(sound), 0u);
  EXPECT_NE(with(17, 1), hash(sound));
  // Each pair spoils one word of an otherwise sound terrain, so each must be refused on its own
  // account.
  for (const auto& [word, value] : {std::pair{0u, 0x1020u}, {1, 0x80000002}, {4, 65}, {7, 1}})
    EXPECT_EQ(with(word, value), 0u) << word;
  EXPECT_EQ(hash({0x2000}), 0u);
}

TEST(RecorderBaseText, IsReadWholeOrNotAtAll) {
  RecorderBase base;
  ASSERT_EQ(recorder_read_base("; a base\r\nARMSOLAR -64 32 ; west\r\n\r\n*metal 0 96", base), 0);
  // A copy, because the failing reads below are given the same base and must leave it as it was.
  const auto read = base.buildings;
  EXPECT_THAT(read, ElementsAre(RecorderBase::Building{"ARMSOLAR", -64, 32}, RecorderBase::Building{"*metal", 0, 96}));
  // Nothing at all, too few numbers, too many, and a number out of range. In the last text the
  // first line is good, yet its building may not get in.
  for (const char* text : {"", "ARMSOLAR 1", "ARMSOLAR 1 2 3", "A 0 0\nB 0 70000"}) {
    EXPECT_NE(recorder_read_base(text, base), 0) << text;
    EXPECT_EQ(base.buildings, read);
  }
}

TEST(LoopbackNetwork, HostsListsAndRemembersWhatWasSent) {
  LoopbackNet loopback;
  loopback_reset(loopback);
  const LobbyNet net = loopback_lobby_net(loopback);
  SessionEntry listed[2];
  u32 id = 0;
  EXPECT_EQ(net.enumerate(&loopback, listed, 2), -1);
  net.open(&loopback, nullptr, nullptr);
  const HostRequest hosting{.game_name = "Evening", .max_players = 2};
  ASSERT_EQ(net.host(&loopback, &hosting, &id), 0);
  EXPECT_EQ(id, 256u);
  ASSERT_EQ(net.enumerate(&loopback, listed, 2), 1);
  // The listed name is filled up with blanks to 16 characters.
  EXPECT_STREQ(listed[0].name, "Evening         ");
  const JoinRequest joining{.session_id = listed[0].instance_id.data()};
  EXPECT_EQ(net.join(&loopback, &joining, &id), 0);
  // The host counts as one of the two players, so the first to join fills the game.
  EXPECT_EQ(net.join(&loopback, &joining, &id), refusal::full);

  const std::vector<u8> large(300, 1);
  // 65 messages are sent and the first is gone afterwards, so the last 64 are remembered. The flag
  // on number 63 closes a batch, which puts number 64 into batch 2. The 300 bytes are cut to the
  // longest lobby message.
  for (u32 to = 0; to < 65; ++to) net.send_from(&loopback, 1, to, large.data(), large.size(), to == 63);
  EXPECT_EQ(loopback.sent.front().to, 1u);
  EXPECT_EQ(loopback.sent.back().payload.size(), max_lobby_message);
  EXPECT_EQ(loopback.sent.back().batch, 2);
}
