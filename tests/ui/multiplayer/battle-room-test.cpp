// The battle rooms of several machines stay in step, whatever their players do and whatever a peer sends.
#include <fstream>
#include <random>
#include <set>

#include "data/match-rules.h"
#include "hub.h"
#include "ui/multiplayer/host-services.h"
#include "ui/multiplayer/panels/loading.h"
#include "ui/multiplayer/panels/saved-restrictions.h"
#include "ui/multiplayer/room/messages.h"
#include "ui/multiplayer/room/room-screen.h"

using namespace zq;
using namespace zq::netgame;
using namespace zq::ui::frontend_multiplayer;
using testing::Contains, testing::ElementsAre, testing::HasSubstr, testing::IsEmpty, testing::Not;
using BattleRoom = Hub;

namespace {

// All that every room must see alike, by network id.
std::string view_of(Hub::Machine& machine) {
  // Seat numbers may differ from one machine to the next, so a player's line is filed under his
  // network id, and his allies are turned from seat numbers into ids as well. Two rooms then print
  // the same text whatever order their seats are in.
  std::map<u32, std::string> lines;
  for (const Player& player : seats(*machine.screens.game)) {
    if (!player.active) continue;
    const PlayerSetupInfo& setup = player_info(machine.lobby(), player);
    std::set<u32> allies;
    for (const Player& other : seats(*machine.screens.game)) {
      if (other.active && player.allies[other.player_id]) allies.insert(id_of(other));
    }
    // The lowest four option bits are masked off, so rooms that differ there still count as alike:
    // options of 0x23 and 0x20 both print as 32.
    lines[id_of(player)] =
        player.name +
        testing::PrintToString(std::vector<u32>{setup.state, setup.colour, setup.side, setup.flags,
                                                setup.options & ~0xFu, player.team, player.link.machine_group}) +
        testing::PrintToString(allies);
  }
  return testing::PrintToString(lines);
}

// The first machine is the yardstick, so a test that calls this must keep it in the room. Machines
// on another screen are skipped, since a player who has left or been turned away has no room to
// compare. EXPECT rather than ASSERT lets one run report each machine that is out of step.
void expect_in_step(Hub& hub) {
  for (auto& machine : hub.machines) {
    if (machine->screens.screen != MultiplayerScreen::battle_room) continue;
    EXPECT_EQ(view_of(*machine), view_of(*hub.machines.front())) << "machine " << machine->number;
  }
}

// So many that machines need a while to compare them.
void know_many_units(auto& machine) {
  // Id, name and seed follow from i alone, so two machines given these units hold identical ones,
  // ids 1000000 to 1000399, and can agree on them in the end.
  for (u32 i = 0; i < 400; ++i) {
    auto& unit = machine.lobby().units.emplace_back();
    unit.id = 1'000'000 + i;
    unit.file_name = "MORE" + std::to_string(i);
    unit.seed = i;
  }
}

// Copies the bytes into a vector of its own, so that the result outlives the record. The table of
// forged records needs this, as most of its records are temporaries.
template <class Record>
std::vector<u8> bytes(const Record& record) {
  const auto all = record_bytes(record);
  return {all.begin(), all.end()};
}

}  // namespace

TEST_F(BattleRoom, TenWhoComeAtOnceGetTenColoursAndAgreeOnTheirUnitsInThreeSeconds) {
  Machine& host = enter("Host");
  for (i32 i = 1; i < 10; ++i) enter("Guest " + std::to_string(i));
  pass(85);
  // The diagnostic is dereferenced just when the check fails: what is streamed into a gtest macro
  // is not evaluated otherwise.
  EXPECT_TRUE(unit_sync_complete(host.lobby())) << *unit_sync_diagnostic(host.lobby());
  expect_in_step(*this);
  std::set<u8> colours;
  // Each machine reports its own colour. A set drops duplicates, so all of 0 to 9 can appear only
  // if no two of the ten players hold the same colour.
  for (auto& machine : machines) colours.insert(local_info(machine->lobby()).colour);
  EXPECT_THAT(colours, ElementsAre(0, 1, 2, 3, 4, 5, 6, 7, 8, 9));
  for (const auto& [id, record] : machines.back()->lobby().sync.records) EXPECT_TRUE(record.agreed);
}

TEST_F(BattleRoom, WhoeverChooseTheirColourAtOnceGetDifferentOnes) {
  Machine &ada = enter("Ada"), &brian = enter("Brian"), &clara = enter("Clara");
  settle();
  // Both presses in a choice happen with no pass between them, so neither player can have heard of
  // the other's. The first choice sets two guests against each other, the second sets the host
  // against a guest who adds a computer, which needs a colour too.
  const std::function<void()> choices[] = {[&] { brian.press("LOGO0"), clara.press("LOGO0"); },
                                           [&] { ada.press("LOGO0"), clara.press("PLAYER3"); }};
  for (const auto& choose_at_once : choices) {
    choose_at_once();
    settle();
    std::set<u8> colours;
    for (const LobbyEvent& player : present) colours.insert(ada.setup(player.player_id).colour);
    // Two players with one colour would leave the set smaller than the list of those present.
    EXPECT_EQ(colours.size(), present.size());
    expect_in_step(*this);
  }
}

TEST_F(BattleRoom, ComputersShareTheirOwnersMachineReadinessAndFate) {
  Machine &ada = enter("Ada"), &brian = enter("Brian"), &clara = enter("Clara");
  pass();
  brian.press("PLAYER5");
  brian.press("PLAYER6");  // one is all that a machine may have
  settle();
  // Two ids are Brian's own and that of one computer, so the second press has added nothing.
  ASSERT_EQ(brian.ids.size(), 2u);
  // The computer sits in seat 3, the first one free behind three people, though button 5 was
  // pressed.
  EXPECT_EQ(ada["PLAYER3"].text, "AI:Brian");
  EXPECT_TRUE(unit_sync_complete(ada.lobby()));
  ada.say("once");
  brian.press("READY0");
  pass();
  EXPECT_THAT(brian.chat(), ElementsAre("<Ada> once"));
  // Brian pressed READY0 for himself alone; ids[1] is his computer, which must become ready with
  // him, and Clara must see it.
  EXPECT_TRUE(has_option(clara.setup(brian.ids[1]), setup_option::ready));
  expect_in_step(*this);

  // Seat 1 on Ada's machine is Brian's, and CHOICE1 is her answer to the question that follows.
  // His computer has to go with him, so the count falls from four to two and Clara moves up from
  // seat 2 to seat 1.
  ada.press("PLAYER1");
  ada.press("CHOICE1");
  pass();
  EXPECT_EQ(brian.screens.message, "You were rejected from the game");
  EXPECT_EQ(ada.screens.lobby.session.player_count, 2);
  EXPECT_EQ(ada["PLAYER1"].text, "Clara");
  expect_in_step(*this);
}

TEST_F(BattleRoom, WhoIsRejectedIsOutWhetherHeGoesOrNot) {
  Machine &ada = enter("Ada"), &brian = enter("Brian");
  settle();
  // A frozen machine cannot leave of its own accord, so the list of those present shrinks to one
  // only if the rejection works without his help.
  brian.frozen = true;
  ada.press("PLAYER1");
  ada.press("CHOICE1");
  pass();
  EXPECT_EQ(present.size(), 1u);
}

TEST_F(BattleRoom, ALongLineOfChatIsCutShorterForTheOthers) {
  Machine &ada = enter("Ada"), &brian = enter("Brian");
  pass();
  // The prefix takes 6 bytes and the a's 57, so the two-byte letter fills bytes 63 and 64 counted
  // from 0. Ada keeps 71 bytes of the line for herself. A cut at 64 bytes for the others would
  // split that letter, so theirs has to end before it, at 63.
  const std::string line = "<Ada> " + std::string(57, 'a') + "\xC3\xA4" + std::string(30, 'b');
  ada.say(line.substr(6));
  pass();
  EXPECT_EQ(ada.chat(), std::vector{line.substr(0, 71)});
  EXPECT_EQ(brian.chat(), std::vector{line.substr(0, 63)}) << "a letter was cut in two";
}

TEST_F(BattleRoom, DeathmatchSendsComputersAway) {
  Machine &ada = enter("Ada"), &brian = enter("Brian");
  pass();
  brian.press("PLAYER2");
  pass();
  ada.press("COMMANDER");
  pass();
  // The room is on deathmatch by now, so the same button that gave Brian a computer before must
  // give him none, and his ids stay at one.
  brian.press("PLAYER2");
  pass();
  EXPECT_EQ(brian["COMMANDER"].stage, deathmatch);
  EXPECT_EQ(brian.ids.size(), 1u);
  EXPECT_EQ(ada.screens.lobby.session.player_count, 2);
}

TEST_F(BattleRoom, WhoJoinsWhileAComputerGoesStillSeesItsOwner) {
  Machine &ada = enter("Ada"), &clara = enter("Clara");
  pass();
  clara.press("PLAYER2");
  settle();
  clara.frozen = true;  // she has told the newcomer nothing yet
  Machine& brian = enter("Brian");
  pass();
  // The switch to deathmatch sends Clara's computer away before Clara herself has told Brian
  // anything. Removing the computer must not remove its owner from his room.
  ada.press("COMMANDER");
  settle();
  EXPECT_GE(brian.seat(clara.id()), 0);
  clara.frozen = false;
  settle();
  EXPECT_EQ(present.size(), 3u);
  expect_in_step(*this);
}

TEST_F(BattleRoom, WhoComesWhileAllSeatsSeemTakenIsSeatedOnceOneIsFree) {
  for (i32 i = 0; i < 9; ++i) enter("Player " + std::to_string(i));
  settle();
  Machine& slow = *machines[3];
  slow.frozen = true;
  Machine& late = enter("Late");
  pass();
  machines[5]->press("PREVMENU");
  pass();
  // The slow machine knows neither of Late's coming nor of the departure. His nine players and the
  // new computer fill all ten seats, so on waking he finds no room for Late until he also takes in
  // that a player has gone.
  slow.press("PLAYER9");  // still free as he sees it
  slow.frozen = false;
  settle();
  EXPECT_GE(slow.seat(late.id()), 0);
  expect_in_step(*this);
}

TEST_F(BattleRoom, WhoIsTurnedAwayFromAFullRoomIsSeatedNowhereThoughHeStays) {
  for (i32 i = 0; i < 10; ++i) enter("Player " + std::to_string(i));
  settle();
  Machine& late = enter("Late");
  // Being frozen, the eleventh player does not go away when he is refused. The seat that becomes
  // free afterwards must not fall to him; a negative seat means that he has none.
  late.frozen = true;
  pass();
  machines[5]->press("PREVMENU");
  settle();
  EXPECT_LT(machines[3]->seat(late.id()), 0);
  late.frozen = false;
  settle();
  expect_in_step(*this);
}

TEST_F(BattleRoom, AlliancesReachLatecomersAndStayWithPlayersWhoMoveUp) {
  Machine &ada = enter("Ada"), &brian = enter("Brian"), &clara = enter("Clara");
  pass();
  ada.press("ALLY2");
  Machine& dirk = enter("Dirk");
  settle();
  EXPECT_TRUE(dirk.allied(ada.id(), clara.id()));
  EXPECT_EQ(clara["ALLY1"].stage, 2);
  // When Brian goes, Clara moves up from seat 2 to seat 1 and Dirk from 3 to 2 on Ada's machine.
  // The alliance must follow Clara and not stay with seat 2, where Dirk now sits.
  brian.press("PREVMENU");
  settle();
  EXPECT_TRUE(ada.allied(ada.id(), clara.id()));
  EXPECT_FALSE(ada.allied(ada.id(), dirk.id()));
  expect_in_step(*this);
}

TEST_F(BattleRoom, TeamMatesAreAlliesUntilOneMovesOn) {
  for (const bool rule : {false, true}) {
    rules.teams_team_number_alliances.on = rule;
    // Each round needs a new room, because the rule is set before the players enter and nothing of
    // the former round may carry over.
    machines.clear(), present.clear();
    Machine &ada = enter("Ada"), &brian = enter("Brian"), &clara = enter("Clara");
    pass();
    // Button 0 on a machine belongs to its own player, so both land on the same team. Clara, who
    // takes no part, is asked afterwards, which shows that the alliance reached a third machine.
    for (Machine* machine : {&ada, &brian}) machine->press("TEAMICONS0");
    settle();
    EXPECT_TRUE(clara.allied(ada.id(), brian.id()) && clara.allied(brian.id(), ada.id())) << rule;
    brian.press("TEAMICONS0");
    settle();
    EXPECT_FALSE(clara.allied(ada.id(), brian.id()) || clara.allied(brian.id(), ada.id())) << rule;
    expect_in_step(*this);
  }
}

TEST_F(BattleRoom, WhoPassesThroughATeamUnseenLeavesNoAllianceBehind) {
  Machine &ada = enter("Ada"), &brian = enter("Brian"), &clara = enter("Clara");
  settle();
  brian.frozen = true;  // he hears of her team only after he has left it
  ada.press("TEAMICONS0"), brian.press("TEAMICONS0"), pass();
  brian.press("TEAMICONS0"), pass();
  brian.frozen = false;
  settle();
  // Both directions are checked on each of the three machines, since an alliance left over in one
  // direction or in one room would already be wrong.
  for (Machine* machine : {&ada, &brian, &clara})
    EXPECT_FALSE(machine->allied(ada.id(), brian.id()) || machine->allied(brian.id(), ada.id())) << machine->number;
}

TEST_F(BattleRoom, AnAllianceIsSeenByAllThoughOneEntersTheTeamThatTheOtherLeaves) {
  Machine &ada = enter("Ada"), &brian = enter("Brian");
  pass();
  // ALLY1 is an alliance that Ada gives by hand, besides the one that comes from sharing a team.
  ada.press("TEAMICONS0"), ada.press("ALLY1");
  settle();
  // The two moves cross on the way, so a machine may see both players in Ada's old team for a
  // moment. When that ends, the alliance given by hand must still stand.
  ada.press("TEAMICONS0"), brian.press("TEAMICONS0");
  settle();
  EXPECT_TRUE(brian.allied(ada.id(), brian.id()));
  expect_in_step(*this);
}

TEST_F(BattleRoom, AMapIsFoundInWhateverLettersItsNameComes) {
  Machine& ada = enter("Ada");
  ASSERT_TRUE(ada.lobby().maps.select("jUNCTION"));
  // Contains compares exactly, so the selected map has to carry a spelling found in the list,
  // however it was typed.
  EXPECT_THAT(ada.lobby().maps.list(), testing::Contains(ada.lobby().maps.name()));
}

TEST_F(BattleRoom, OnlyTheHostDealsTeams) {
  rules.teams_team_number_alliances = {true, true, 0};
  Machine &ada = enter("Ada"), &brian = enter("Brian");
  // Two players share a name on purpose: teams must be dealt by player and not by name.
  enter("Clara"), enter("Clara");
  settle();
  brian.say("+RandomTeam");
  // No pass lies between, so the refusal comes from Brian's own machine. His line is still spoken,
  // with its capitals as he typed them.
  EXPECT_THAT(brian.chat(), ElementsAre("+randomteam can only be used by host", "<Brian> +RandomTeam"));
  // With four players and the argument 2, each must end up with exactly one partner.
  ada.say("+randomteam 2");
  settle();
  expect_in_step(*this);
  for (auto& one : machines) {
    const auto mates =
        std::ranges::count_if(machines, [&](auto& other) { return brian.allied(one->id(), other->id()); });
    EXPECT_EQ(mates, 2);  // himself and one more
  }
}

TEST_F(BattleRoom, StartsWhenAllAreReadyAndOnDifferentTeams) {
  Machine& ada = enter("Ada");
  ada.press("READY0");
  pass();
  EXPECT_FALSE(ada.press("START"));
  // Ada takes back her readiness, because the team is chosen further down while she is not ready.
  ada.press("READY0");
  Machine& brian = enter("Brian");
  know_many_units(ada), know_many_units(brian);
  pass();
  for (Machine* machine : {&ada, &brian}) machine->press("TEAMICONS0"), machine->press("READY0");
  pass();
  EXPECT_FALSE(ada["START"].active) << "the units are not agreed yet";
  pass(200);
  // All units are agreed and both are ready, so the one thing left in the way is that both pressed
  // their team button once and share a team.
  ada.press("START");
  EXPECT_EQ(ada.screens.message, "Can not start game with all players on the same team.");
  // Brian gives up his readiness before he changes teams and then declares it again; the start
  // needs different teams and everyone ready together.
  brian.press("READY0"), pass(), brian.press("TEAMICONS0"), brian.press("READY0"), pass();
  EXPECT_TRUE(ada.press("START"));
  pass();
  EXPECT_EQ(ada.starts, 1);
  EXPECT_EQ(session.flags, 36u);

  // The second record follows right behind the launch and belongs to the match. The lobby has to
  // stop reading at the launch and leave it in the inbox, hence one record remains there. The
  // launch itself is kept whole, its kind byte 8 first and then the 7.
  const u8 launch[] = {lobby_kind::launch, 7}, of_the_match[] = {66};
  deliver(brian, ada.id(), launch), deliver(brian, ada.id(), of_the_match);
  pass();
  EXPECT_EQ(brian.starts, 1);
  EXPECT_THAT(brian.lobby().launch_record, ElementsAre(8, 7));
  EXPECT_EQ(brian.inbox.size(), 1u);
}

TEST_F(BattleRoom, NoMatchStartsOnAMapThatIsTooSmallForAllWhoPlay) {
  Machine &ada = enter("Ada"), &brian = enter("Brian");
  ASSERT_TRUE(ada.lobby().maps.select("Fjord"));  // for two
  take_selected_map(ada.lobby());
  settle();
  ada.press("PLAYER2"), ada.press("PLAYER2");  // a computer
  settle();
  ada.press("READY0"), brian.press("READY0"), settle();
  ada.press("START"), pass();
  EXPECT_EQ(ada.starts, 0);
  EXPECT_EQ(ada.screens.message, "Can not start game: there are too many players for this map. Places: 2");
  ada.screens.message.clear();
  // Ada is still ready here, so the press must have no effect. Below she withdraws, frees the seat
  // and declares herself ready again; two players then fit the two places.
  ada.press("PLAYER2"), settle();
  EXPECT_NE(ada["PLAYER2"].text, "UNUSED") << "who is ready changes no seats";
  ada.press("READY0"), settle();
  ada.press("PLAYER2"), ada.press("READY0"), settle();
  ASSERT_EQ(ada["PLAYER2"].text, "UNUSED");
  ada.press("START"), pass();
  EXPECT_EQ(ada.starts, 1) << ada.screens.message;
}

TEST_F(BattleRoom, ThePasswordNeverTravels) {
  Machine& ada = enter("Ada", "sesame");
  enter("Brian", "sesame");
  // The password is also written into the host's own player info, from which the records for the
  // others are built, so it would show in the traffic if it were copied along.
  set_text(local_info(ada.lobby()).password, "sesame");
  settle();
  EXPECT_THAT(traffic, Not(HasSubstr("sesame")));
}

TEST_F(BattleRoom, ASilentMachineIsNamedAndInTheEndRejected) {
  Machine &ada = enter("Ada"), &brian = enter("Brian");
  pass();
  brian.frozen = true;
  pass(900);
  ASSERT_EQ(ada.screens.side, SidePanel::timeout);
  EXPECT_EQ(ada["NAME"].text, "Brian");
  brian.frozen = false;
  pass();
  EXPECT_EQ(ada.screens.side, SidePanel::none);
  brian.frozen = true;
  pass(1);  // his last words arrive
  // Silence is measured by the clock and not by the number of passes. After 100 seconds the panel
  // promises 50 more, so the limit is 150 seconds, which the next jump of 50 reaches exactly.
  // Brian wakes too late to be forgiven and learns that he is out.
  now_ms += 100'000;
  pass(1);
  EXPECT_EQ(ada["TIMETEXT"].text, "will be rejected in 50 seconds");
  now_ms += 50'000;
  brian.frozen = false;
  pass();
  EXPECT_EQ(brian.screens.message, "You have lost connection with the game");
}

TEST_F(BattleRoom, ForgedRecordsChangeNothing) {
  rules.teams_team_number_alliances = {true, true, 0};
  wire.recorder_protocol = current_recorder_protocol;
  Machine &ada = enter("Ada"), &brian = enter("Brian"), &evil = enter("Evil");
  settle();
  // Evil's own machine stays still, so what the others receive from him is what the test delivers
  // in his name.
  evil.frozen = true;
  // Starts from Evil's genuine record, so that the changed fields alone can be the reason for
  // refusing it. Where side is set to 1 as well, that is a valid side: the state compared below
  // contains no unit limit, and the altered side would betray a record that was taken after all.
  const auto own_setup = [&](auto change) {
    PlayerInfoRecord record = player_info_record(local_info(evil.lobby()), evil.id(), 0);
    change(record.setup);
    return bytes(record);
  };
  const std::pair<const char*, std::vector<u8>> forged[] = {
      {"launch", {lobby_kind::launch, 0, 0, 0, 0}},
      {"the host's refusal", bytes(RefusalRecord{.player = ada.id(), .code = refusal::left})},
      {"another's refusal", bytes(RefusalRecord{.player = brian.id(), .code = refusal::rejected})},
      {"silence of one who talks", bytes(RefusalRecord{.player = brian.id(), .code = refusal::connection_lost})},
      {"host bit", own_setup([](auto& s) { s.flags = setup_flag::host; })},
      {"another's setup", own_setup([&](auto& s) { s.player_id = ada.id(), s.side = 1; })},
      {"side", own_setup([](auto& s) { s.side = 2; })},
      {"colour", own_setup([](auto& s) { s.colour = 10; })},
      {"state", own_setup([](auto& s) { s.state = 4; })},
      {"unit limit", own_setup([](auto& s) { s.side = 1, s.max_units = 60'000; })},
      {"grant", bytes(ColourRecord{lobby_kind::colour_granted, 7})},
      {"group", bytes(MachineGroupRecord{.player = ada.id(), .group = 3})},
      {"sharing the host's group",
       bytes(MachineGroupRequestRecord{.share = 1, .player = evil.id(), .partner = ada.id()})},
      {"another's team", bytes(TeamRecord{.player = ada.id(), .team = 1})},
      {"dealt team", bytes(TeamRecord{.player = brian.id(), .team = 0x81})},
      {"team", bytes(TeamRecord{.player = evil.id(), .team = 6})},
      {"another's alliance", bytes(AllianceRecord{.from = ada.id(), .to = evil.id(), .value = 1})},
      {"asked alliance",
       bytes(AllianceRecord{.from = brian.id(), .to = evil.id(), .value = 1, .flag = alliance_flag::requested})},
      {"slot table", bytes(SlotTableRecord{.ids = {1, 2, 3}})},
      {"verdict", bytes(UnitSyncMessage{.step = UnitSyncMessage::verdict, .a = ada.lobby().units[1].id, .b = 0})},
      {"recorder options", {lobby_kind::recorder, 6, recorder_kind::host_options, 1, 1, 1, 0, 0, 0}},
  };
  // Gathers what the forgeries aim at: the players and alliances, the slot table, the recorder's
  // settings, the unit verdicts, the number of starts and the reason for leaving. A new kind of
  // forgery needs its target in here, or the comparison cannot notice it.
  const auto state_of = [](Machine& m) {
    std::string state = view_of(m) + testing::PrintToString(m.screens.lobby.session.slot_table) +
                        testing::PrintToString(bytes(m.lobby().recorder_session));
    for (const auto& verdict : unit_sync_verdicts(m.lobby().sync)) state += std::to_string(verdict.b);
    return state + std::to_string(m.starts) + std::to_string(local_player(m.lobby()).leave_reason);
  };
  for (Machine* victim : {&ada, &brian}) {
    const std::string before = state_of(*victim);
    for (const auto& [what, record] : forged) {
      deliver(*victim, evil.id(), record);
      // Applied directly and then taken from the inbox, so no pass mixes other changes into the
      // state and no record is read twice. ASSERT stops at the first difference, since later
      // comparisons with the same earlier state would fail too.
      lobby_apply_event(victim->lobby(), victim->inbox.back());
      victim->inbox.pop_back();
      ASSERT_EQ(state_of(*victim), before) << what;
    }
  }
  // Evil may speak for his own side of an alliance, but even a forced one must not make Ada his
  // ally in return.
  deliver(ada, evil.id(),
          bytes(AllianceRecord{.from = evil.id(), .to = ada.id(), .value = 1, .flag = alliance_flag::forced}));
  pass();
  EXPECT_FALSE(ada.allied(ada.id(), evil.id()));
  const std::string speaker = "<" + std::string{text_of(ada.player(evil.id()).name)} + "> ";
  // Text that poses as another player's gets the real sender's name in front. A line that already
  // starts with his name is not given it twice, and a tab or line break turns into a space, so one
  // message cannot look like two. The recorder's own announcement passes without a name.
  const std::pair<std::string, std::string> lines[] = {{"<Brian> I surrender", speaker + "<Brian> I surrender"},
                                                       {"\t\x7F<Brian> Hi", speaker + " \x7F<Brian> Hi"},
                                                       {"Recording to game", "Recording to game"},
                                                       {speaker + "\n<Brian> Hi", speaker + " <Brian> Hi"}};
  for (const auto& [said, heard] : lines) {
    deliver(ada, evil.id(), netgame::record_bytes(netgame::chat_record(said)));
    pass();
    EXPECT_EQ(ada.chat().back(), heard);
  }
}

TEST_F(BattleRoom, RandomRecordsLeaveTheOthersSeated) {
  Machine &ada = enter("Ada"), &brian = enter("Brian"), &evil = enter("Evil");
  settle();
  // Each pair holds a record's first byte and its full length; the rest is filled at random.
  constexpr std::pair<u8, u16> kinds[] = {{2, 13},  {5, 65}, {23, 2},  {24, 2}, {26, 14}, {32, 186},
                                          {33, 10}, {34, 6}, {35, 14}, {36, 6}, {38, 41}, {251, 9}};
  // The seed is fixed and mt19937 yields the same sequence everywhere, so a failure can be
  // repeated.
  std::mt19937 random{5};
  for (i32 round = 0; round < 6000; ++round) {
    const auto [kind, length] = kinds[random() % std::size(kinds)];
    std::vector<u8> record(length);
    // Half of the bytes are 0, a third lie between 100 and 102 and a sixth are arbitrary. Small
    // and recurring values make it likelier that fields match each other than evenly spread bytes
    // would.
    for (u8& byte : record) byte = random() % 2 ? 0 : static_cast<u8>(random() % 3 ? 100 + random() % 3 : random());
    record[0] = kind;
    deliver(round % 2 ? ada : brian, evil.id(), record);
    if (round % 100 == 0) pass(1);
  }
  pass();
  EXPECT_GE(ada.seat(brian.id()), 0);
  EXPECT_EQ(lobby_host_slot(brian.lobby()), brian.seat(ada.id()));
}

TEST_F(BattleRoom, ADifferingUnitStaysOutWhoeverComesAndGoes) {
  Machine &ada = enter("Ada"), &brian = enter("Brian");
  // Both ids are read before the list is changed: pop_back removes the very unit that lacking
  // names.
  const u32 differing = brian.lobby().units[3].id, lacking = brian.lobby().units.back().id;
  brian.lobby().units[3].seed ^= 1;
  brian.lobby().units.pop_back();
  brian.lobby().rules_digest = 7;
  // The added units keep the comparison going, so that Clara comes while it is still under way, as
  // the diagnostic after five passes shows.
  know_many_units(ada), know_many_units(brian);
  pass(5);
  EXPECT_THAT(*unit_sync_diagnostic(ada.lobby()), HasSubstr("units, got"));
  Machine& clara = enter("Clara");
  settle();
  EXPECT_THAT(clara.chat(), Contains("*** Brian plays by another mod's rules"));
  clara.press("PREVMENU");
  settle();
  for (Machine* machine : {&ada, &brian}) {
    EXPECT_THAT(machine->chat(), Contains("*** Brian plays by another mod's rules"));
    // Just the unit with another seed and the one that Brian lacks may be refused; Clara's coming
    // and going must neither clear them nor spoil others.
    for (const auto& [id, record] : machine->lobby().sync.records)
      EXPECT_EQ(record.agreed, id != differing && id != lacking);
  }
  ada.say("+syncerr");
  EXPECT_EQ(ada.chat().back(), "OK");
  brian.press("PREVMENU");
  pass();
  // With Brian gone nobody contradicts Ada, so the unit is available again.
  EXPECT_TRUE(unit_sync_lookup(ada.lobby(), differing).agreed);
}

TEST_F(BattleRoom, NamesWhoseRulesChangeWhileItIsOpen) {
  const std::string line = "*** Brian plays by another mod's rules";
  Machine &ada = enter("Ada"), &brian = enter("Brian");
  settle();
  // Ada reads the same line in both rounds: when her own digest changes, it is still Brian who
  // differs from the host.
  for (Machine* machine : {&brian, &ada}) {
    EXPECT_THAT(ada.chat(), Not(Contains(line)));
    machine->lobby().rules_digest = 7;
    pass();
    EXPECT_THAT(ada.chat(), Contains(line));
    machine->lobby().rules_digest = 0;
    pass();
    // The chat is emptied after the digests match again, or the first round's line would make the
    // check at the top of the second fail.
    ada.lobby().session.chat = {};
  }
}

TEST_F(BattleRoom, WhoseSideIsMissingElsewhereIsStillHeard) {
  Machine &ada = enter("Ada"), &brian = enter("Brian");
  settle();
  // Sides count from 0, so with three of them side 2 exists for Brian but not for Ada. She must
  // not take him for ready with a side that she lacks.
  brian.screens.game->side_count = 3;
  local_info(brian.lobby()).side = 2;
  brian.press("READY0");
  settle();
  EXPECT_FALSE(has_option(ada.setup(brian.id()), setup_option::ready));
  // Now the other way round: the host has a side unknown to Brian, yet the map that she sends
  // along with it must still reach him.
  brian.screens.game->side_count = 2;
  local_info(ada.lobby()).side = 2;
  ada.lobby().maps.select("Fjord");
  take_selected_map(ada.lobby());
  settle();
  EXPECT_EQ(text_of(brian.setup(ada.id()).map_name), "Fjord") << "he would play on another map than the host";
}

// The shooter's machine decides what a hit does.
TEST_F(BattleRoom, UnitsWhoseWeaponIsStrongerElsewhereStayOut) {
  // Each case replaces the first text by the second in Brian's weapon file; the flag tells whether
  // some unit must then be refused. Reach and damage count, while looks, names, damage to an
  // unknown unit and another way of writing 260 do not.
  constexpr std::tuple<const char*, const char*, bool> cases[] = {
      {"range=260;", "range=261;", true},
      {"default=60;", "default=61;", true},
      {"ARMCOM=150;", "ARMCOM=1500;", true},
      {"default=60;", "default=60; NEWTANK=90;", false},  // of an add-on
      {"name=Laser;", "name=Red laser; soundstart=fxbolt; author=Ada; paralyzer=0;", false},
      {"range=260;", "Range = 260.0;", false},
      {"duration=0.1;", "duration=0.5;", false}};  // a longer beam to look at
  const auto file = assets.read("weapons/fxweapons.tdf");
  Machine &ada = enter("Ada"), &brian = enter("Brian");
  for (const auto& [usual, other, out] : cases) {
    std::string weapons{file.bytes.begin(), file.bytes.end()};
    // The text must occur in the file, as replace throws when find comes back with npos.
    weapons.replace(weapons.find(usual), std::strlen(usual), other);
    const test::TemporaryFolder folder;
    std::filesystem::create_directory(folder / "weapons");
    // The stream is a temporary, so the file is flushed and closed at the end of this statement,
    // before the store reads it.
    std::ofstream{folder / "weapons/fxweapons.tdf"} << weapons;
    // The temporary folder stands before Content, and the test relies on its weapon file being the
    // one used.
    AssetStore theirs{{folder.path(), test::program_folder() / "Content"}, 10'000};
    theirs.discover("", {});
    // Brian leaves before his units are exchanged and joins again afterwards, so that the
    // comparison starts from the new ones.
    brian.press("PREVMENU");
    brian.lobby().units = load_units(theirs, true);
    brian.press("JOINGAME");
    settle();
    const auto& units = ada.lobby().sync.records;
    EXPECT_EQ(std::ranges::any_of(units, [](const auto& unit) { return !unit.second.agreed; }), out) << other;
  }
}

TEST_F(BattleRoom, HasNoUnitWhoseModelCannotBeUsed) {
  const test::TemporaryFolder folder;
  std::filesystem::create_directory(folder / "objects3d");
  std::ofstream{folder / "objects3d/armtship.3do"} << "cut short";
  assets = AssetStore{{folder.path(), test::program_folder() / "Content"}, 10'000};
  assets.discover("", {});
  const auto& units = enter("Ada").lobby().units;
  EXPECT_EQ(std::ranges::count(units, "ARMTSHIP", &LobbyUnit::file_name), 0);
  // A second unit is counted to show that the broken model costs the room that one unit and not
  // the whole list.
  EXPECT_EQ(std::ranges::count(units, "ARMFLASH", &LobbyUnit::file_name), 1);
}

TEST_F(BattleRoom, DoesNotStartWithoutACommanderThatSomebodyNeeds) {
  Machine &ada = enter("Ada"), &brian = enter("Brian");
  std::ranges::find(brian.lobby().units, "CORCOM", &LobbyUnit::file_name)->seed ^= 1;
  brian.press("SIDE0");
  settle();
  ada.press("READY0"), brian.press("READY0"), pass();
  ada.press("START"), pass();
  EXPECT_THAT(ada.screens.message, HasSubstr("the commander CORCOM is not the same"));
  // Back on his first side Brian no longer needs CORCOM. The unit still differs between the
  // machines, but a commander that nobody plays must not hold up the start.
  brian.press("READY0"), pass(), brian.press("SIDE0"), brian.press("READY0"), pass();
  ada.press("START"), pass();
  EXPECT_EQ(ada.starts, 1);
}

TEST_F(BattleRoom, RestrictionsReachTheGuestsAndCancelTakesThemBack) {
  Machine &ada = enter("Ada"), &brian = enter("Brian");
  settle();
  // Moves the knob by hand and then presses the slider, so that the handler reads the new position
  // as it would after a drag. The pass carries the limit to the guests while the panel is still
  // open.
  const auto slide_to_zero = [&] {
    ada.press("RESTRICTIONS");
    ada["SLIDER2"].scroll_bar.knob_pos = 0;
    panel_press(ada.screens.over.panel, "SLIDER2");
    multiplayer_handle_press(ada.screens);
    pass();
  };
  brian.press("RESTRICTIONS");
  EXPECT_TRUE(brian["SLIDER2"].grayed && brian["Reset"].grayed);
  // A row of the panel holds an index into the unit list, not an id. The id is kept so that the
  // unit can be looked up after the panel changes.
  const u32 unit = brian.lobby().units[brian.screens.restrictions.entries[2].unit].id;
  slide_to_zero();
  EXPECT_EQ(brian["COUNT2"].text, "0");
  // The zero has already reached Brian, so Cancel must send the old limit out again and not merely
  // close Ada's panel.
  ada.press("Cancel");
  pass();
  EXPECT_EQ(brian["COUNT2"].text, "No Limit");
  EXPECT_EQ(unit_sync_lookup(brian.lobby(), unit).limit, no_unit_limit);
  EXPECT_TRUE(unit_sync_lookup(brian.lobby(), unit).enabled);
  slide_to_zero();
  ada.press("OK");
  pass();
  EXPECT_FALSE(unit_sync_lookup(brian.lobby(), unit).enabled);
}

TEST_F(BattleRoom, RestrictionsAreKeptUnderANameAndFoundAgain) {
  const test::TemporaryFolder folder;
  Machine& ada = enter("Ada");
  ada.press("RESTRICTIONS");
  RestrictPanel& restrictions = ada.screens.restrictions;
  SavedRestrictions saved{.roots = {folder / "", folder / "saves", {}}};
  Panel panel;
  const auto open = [&](bool saving) {
    panel = load_panel(assets, "loadgame", nullptr, nullptr).panel;
    saved.saving = saving;
    return saved_restrictions_open(ada.lobby(), saved, panel);
  };
  const auto press = [&](const char* name) {
    // The result is false when the button cannot be pressed, but also when the handler reports
    // nothing finished, as it does after DELETE.
    return panel_press(panel, name) && saved_restrictions_handle_event(ada.lobby(), saved, restrictions, panel);
  };
  EXPECT_FALSE(open(false));
  EXPECT_EQ(ada.screens.message, "There are no saved lists to choose from");
  restrict_set_limit(ada.lobby(), restrictions.entries[1], 3);
  open(true);
  // LOAD is also the button that saves while the panel is open for saving, and it needs a name
  // first.
  EXPECT_FALSE(press("LOAD")) << "without a name";
  panel_set_text(panel, "GAMENAME", "No air");
  EXPECT_TRUE(press("LOAD"));
  // Both limits are changed after saving. Loading must bring entry 1 back from 7 to 3, and also
  // clear entry 0, on which the saved list sets no limit.
  restrict_set_limit(ada.lobby(), restrictions.entries[0], 5);
  restrict_set_limit(ada.lobby(), restrictions.entries[1], 7);
  open(false);
  EXPECT_THAT(panel_control(panel, "GAMES")->items, ElementsAre("No air"));
  EXPECT_TRUE(press("LOAD"));
  EXPECT_EQ(restrictions.entries[0].limit, no_unit_limit);
  EXPECT_EQ(restrictions.entries[1].limit, 3);
  open(true);
  EXPECT_FALSE(press("DELETE"));
  EXPECT_THAT(panel_control(panel, "GAMES")->items, IsEmpty());
  EXPECT_EQ(panel_text(panel, "GAMENAME"), "");
}

TEST_F(BattleRoom, TheRecorderTakesItsLines) {
  wire.recorder_protocol = current_recorder_protocol;
  wire.recorder_session_commands = wire.recorder_speed_commands = 1;
  rules.setup_commander_warp = {true, true};
  rules.setup_recorder_prebuilt_base = {true, true};
  Machine &ada = enter("Ada"), &brian = enter("Brian");
  pass();
  // The lines run in order and build on each other. An upper speed of 40 is held to 10, a second
  // .syncoff gets no answer as the speed is already unlocked, a guest's .cmdwarp is mere chat, and
  // the path given to .record shrinks to profile.
  const struct {
    Machine& speaker;
    const char* line;
    const char* answer;  // the last line of the speaker's chat; null for his own
  } lines[] = {
      {ada, ".syncon -3 40", "Speed locked between -3 and 10"},
      {ada, ".SYNCOFF", "Speed unlocked"},
      {ada, ".syncoff", nullptr},
      {brian, ".cmdwarp", nullptr},
      {ada, ".cmdwarp", "Cmd warping enabled"},
      {ada, ".autopause", "Autopause enabled - At the start only the host can unpause"},
      {brian, ".record", nullptr},
      {brian, ".record ../../.profile", "Recording to profile"},
      {brian, ".report", "*** Ada uses Test"},
      {ada, ".base nowhere.txt", "Unable to open file nowhere.txt"},
      {ada, ".base", "Standard base initiated .baseoff to disable"},
  };
  for (const auto& [speaker, line, answer] : lines) {
    speaker.say(line);
    pass();
    if (answer) {
      EXPECT_EQ(speaker.chat().back(), answer);
    } else {
      EXPECT_THAT(speaker.chat().back(), testing::EndsWith(line));
    }
  }
  EXPECT_EQ(ada.lobby().recording_name, "");
  EXPECT_TRUE(ada.lobby().notes[1].quick_base);
  // The quick base was agreed without Clara, so her arrival switches it off for all.
  Machine& clara = enter("Clara");
  pass();
  EXPECT_THAT(brian.chat(), Contains("New player. Quick base toggled off"));
  EXPECT_FALSE(ada.lobby().notes[1].quick_base);
  // The limits -3 and 10 remain in the record though the speed was unlocked again. Clara, who
  // heard none of the commands, must hold the same settings as the others.
  const RecorderSession agreed{.autopause = 1, .command_warp = 1, .upper = 10, .lower = -3};
  for (Machine* machine : {&ada, &brian, &clara}) EXPECT_EQ(machine->lobby().recorder_session, agreed);
}

TEST_F(BattleRoom, OffersAComputerOnceForAMapWithNeutralUnits) {
  rules.setup_map_scripted_units = {true, false, true};
  Machine &ada = enter("Ada"), &brian = enter("Brian");
  ASSERT_TRUE(ada.lobby().maps.select("escarpment"));
  take_selected_map(ada.lobby());
  settle();
  ada.press("READY0"), brian.press("READY0"), pass();
  // The first START brings in a computer for the neutral units in place of starting the match. The
  // second must start without offering again, and nobody has to declare readiness anew.
  ada.press("START"), settle();
  EXPECT_EQ(ada.starts, 0);
  EXPECT_EQ(brian["PLAYER2"].text, "AI:Ada");
  ada.press("START"), pass();
  EXPECT_EQ(ada.starts, 1);
}
