// Sessions through the relay driver and a relay service.
#include <gmock/gmock.h>

#include <list>

#include "netgame/lobby-records.h"
#include "netgame/session/session-lobby.h"
#include "network/relay/driver-state.h"
#include "network/rooms/active-relay.h"
#include "support/online/bad-link.h"
#include "support/online/relay-service.h"
#include "support/places.h"
#include "waiting.h"

namespace zq::test {
namespace {

using namespace kry::network;
using namespace netgame::match;
using namespace ui::frontend_multiplayer;
using namespace std::chrono_literals;
using testing::StartsWith;
using Bytes = std::vector<u8>;

// One player's side: his link, his connection, the lobby's view of it, and what has arrived for
// him so far.
struct End {
  std::unique_ptr<BadLink> link;
  NetConnection* connection = nullptr;
  LobbyNet net;
  u32 id = 0;
  std::vector<Bytes> records;
  std::vector<u32> left;

  // The body runs before the members are destroyed, so the link is still there while the
  // connection is taken down.
  ~End() { net_connection_destroy(connection); }
  Driver& driver() { return *static_cast<Driver*>(connection->driver.context); }
  std::string error() { return net_connection_error(*connection); }
  // Sent to player 0, which reaches the other players, and marked as having to arrive.
  void say(const Bytes& record) { net.send_from(net.context, id, 0, record.data(), record.size(), true); }
  void say_setup(const PlayerSetupInfo& setup, u32 player = 0) {
    // The vector is filled with 32, and the setup then covers everything but the first byte, which
    // stays as the kind of the record. A player other than 0 lets an end speak for a computer
    // player it has added.
    Bytes record(1 + sizeof setup, 32);
    std::memcpy(&record[1], &setup, sizeof setup);
    net.send_from(net.context, player ? player : id, 0, record.data(), record.size(), true);
  }
};

// A room service with any number of ends. They are kept in a list because a test holds references
// to them, and the waiting callback a pointer, while further ends are added. Declared last, they
// go before the room and the clock they use.
struct RelayDriver : testing::Test {
  TemporaryFolder folder;
  TestClock clock;
  OnlineRoom room{folder.path(), clock.reader()};
  std::list<End> ends;

  End& connect(bool admitted = true) {
    RelayConfig config = read_relay_config(room.write_session_file(room.invite("Player", admitted)));
    End& end = ends.emplace_back();
    // The link takes the place of the service's port and the driver is given the link's, so
    // everything passes through it and can be delayed, lost or cut.
    end.link = std::make_unique<BadLink>(config.port);
    config.port = end.link->port();
    SessionLobbyConfig lobby{relay_driver(config, clock.reader()), {}, 0};
    end.connection = net_connection_create(lobby);
    // A call that waits, such as open or join, would stand still if nobody else moved. It pumps
    // the others and the clock, but not its own end, which is already in the middle of that call.
    end.connection->while_waiting = [this, &end] { pump(&end); };
    end.net = session_lobby_net(*end.connection);
    EXPECT_TRUE(end.net.open(end.net.context, nullptr, ""));
    // Once the owner is known the room's state has arrived, and hosting or looking for a game can
    // be judged by it.
    EXPECT_TRUE(until([&] { return end.driver().owner_participant != 0; }));
    return end;
  }
  End& host() {
    End& end = connect();
    const HostRequest request;
    EXPECT_EQ(end.net.host(end.net.context, &request, &end.id), 0);
    return end;
  }
  End& join(End& end) {
    SessionEntry game;
    // The game shows up only after it has travelled here from the host, so the question is
    // repeated.
    EXPECT_TRUE(until([&] { return end.net.enumerate(end.net.context, &game, 1) == 1; }));
    // The request points into game, which therefore has to live until join returns.
    const JoinRequest request{.session_id = game.instance_id.data()};
    EXPECT_EQ(end.net.join(end.net.context, &request, &end.id), 0);
    return end;
  }
  End& join() { return join(connect()); }

  // One round: 2 ms pass, then each end but the excepted one is pumped and its arrivals are sorted
  // into records and departures.
  void pump(const End* except = nullptr) {
    clock.advance(2ms);
    pump_at_once(except);
  }
  // The same round without moving the clock, for tests in which no time may run out.
  void pump_at_once(const End* except = nullptr) {
    for (End& end : ends) {
      if (&end == except) continue;
      net_connection_pump(*end.connection, 1);
      for (Arrival arrival; net_connection_receive(*end.connection, arrival);) {
        if (arrival.kind == Arrival::Kind::record) end.records.push_back(arrival.record);
        if (arrival.kind == Arrival::Kind::left) end.left.push_back(arrival.player);
      }
    }
  }
  template <class Done>
  [[nodiscard]] bool until(Done done) {
    return pump_until([&] { pump(); }, done);
  }

  // Lets each end say that it is ready, with the same map. The room only takes this up as the ends
  // are pumped, so a test must wait for it.
  void get_ready(const char* map) {
    PlayerSetupInfo setup{.state = 1, .options = setup_option::ready, .max_units = 250};
    netgame::set_text(setup.map_name, map);
    for (End& end : ends) end.say_setup(setup);
  }
  void start(End& host) {
    PlayerSetupInfo setup;
    setup.options = setup_option::ready;
    for (End& end : ends) end.say_setup(setup);
    // This record is the host's start. The room plays only when it has heard of everyone being
    // ready, hence the wait.
    host.say({8});
    ASSERT_TRUE(until([&] { return room.history().state == "playing"; }));
  }
  // What a match does while its connection is paused.
  void recover(End& end, const std::string& digest) {
    const NetDriver& driver = end.connection->driver;
    // The ends stop at different ticks, participant 1 at 101 and participant 2 at 102, as they
    // would in a match. Tests call this every round, so it must do no harm when it is repeated.
    driver.acknowledge_pause(driver.context, 100 + end.driver().config.participant_id);
    // A proof makes sense only once the missed messages are in. Ends that pass the same digest
    // agree, and the match goes on.
    if (driver.replay_drained(driver.context))
      driver.submit_recovery_proof(driver.context, driver.recovery_target_tick(driver.context), digest.c_str());
  }
};

TEST_F(RelayDriver, OnlyTheOwnerHostsAndOnlyTheAdmittedFindTheGame) {
  // The first to connect becomes participant 1 and owns the room; the guest is participant 2, whom
  // the admit command names.
  End& owner = host();
  End& guest = connect(false);
  const HostRequest request;
  SessionEntry game;
  EXPECT_NE(guest.net.host(guest.net.context, &request, &guest.id), 0);
  // The game exists already, but one who is not admitted is shown none.
  EXPECT_EQ(guest.net.enumerate(guest.net.context, &game, 1), 0);
  EXPECT_TRUE(relay_control(owner.connection, R"({"type":"admit","target":2,"admit":true})"));
  join(guest).say({5, 'a'});
  EXPECT_TRUE(until([&] { return !owner.records.empty(); }));

  net_connection_close(*guest.connection);
  // Cleared by closing the guest, though the owner's connection is still up.
  EXPECT_EQ(active_relay(), nullptr);
  EXPECT_TRUE(until([&] { return owner.left == std::vector{guest.id}; }));
}

TEST_F(RelayDriver, TellsTheRoomWhatIsChosenAndStartsItOnce) {
  End& owner = host();
  End& guest = join();
  u32 computer = 0;
  ASSERT_EQ(guest.net.add_player(guest.net.context, "AI", "", &computer), 0);
  // Side 1 and colour 4 come out below as faction core and color 4.
  guest.say_setup({.state = 2, .side = 1, .colour = 4}, computer);
  // The name is in a one-byte encoding, with C4 for the first letter, and must reach the room as
  // UTF-8. Energy 10 and metal 20 arrive there as 1000 and 2000.
  PlayerSetupInfo setup{.map_name = "\xC4sund",
                        .state = 1,
                        .options = setup_option::ready | 1 << 11,
                        .energy = 10,
                        .metal = 20,
                        .max_units = 250};
  // The owner must have heard of the computer player first, or the settings he publishes would not
  // list it.
  ASSERT_TRUE(until([&] { return !owner.records.empty(); }));
  // Said twice, but the room is told only of changes, so one settings command is expected below;
  // the same goes for the two starts.
  for (int i = 0; i < 2; ++i) owner.say_setup(setup);
  owner.say({8});
  owner.say({8});
  ASSERT_TRUE(until([&] { return room.history().count("ready") > 0; }));
  // The start has to wait, as the guest has not yet said that he is ready.
  EXPECT_EQ(room.history().state, "lobby");
  guest.say_setup({.state = 1, .colour = 1, .options = setup_option::ready});
  ASSERT_TRUE(until([&] { return owner.driver().publishing_suspended; }));

  const RoomHistory history = room.history();
  EXPECT_EQ(std::tuple(history.count("player"), history.count("settings"), history.count("start")),
            std::tuple(2u, 1u, 1u));
  std::string settings = history.commands[1].second;
  // The layout of the JSON is of no interest, only its content and order.
  std::erase_if(settings, [](char c) { return c == ' ' || c == '\n'; });
  EXPECT_EQ(settings, R"({"type":"settings","settings":{"map":"Äsund","mapFingerprint":")" + std::string(64, 'f') +
                          R"(","unitLimit":250,"startingMetal":2000,"startingEnergy":1000,"victory":"commander",)"
                          R"("computerPlayers":[{"faction":"core","color":4,"team":0,"difficulty":"medium"}]}})");
}

TEST_F(RelayDriver, TheRoomHearsNothingOfTheComputersOfAnEarlierGame) {
  End& owner = host();
  u32 computer = 0;
  ASSERT_EQ(owner.net.add_player(owner.net.context, "AI", "", &computer), 0);
  owner.say_setup({.state = 2, .side = 1}, computer);
  // In the first round the computer belongs to the game and is published; in the second the game
  // is a new one and must not mention it. The settings are read without a pump, as they are made
  // while the record is being sent.
  for (const bool earlier : {true, false}) {
    owner.say_setup({.map_name = "Mesa", .state = 1, .max_units = 250});
    EXPECT_EQ(owner.driver().published_settings.find("difficulty") != std::string::npos, earlier);
    owner.net.leave(owner.net.context);
    const HostRequest request;
    ASSERT_EQ(owner.net.host(owner.net.context, &request, &owner.id), 0);
  }
}

TEST_F(RelayDriver, NobodySpeaksForAnother) {
  End& owner = host();
  End& victim = join();
  End& rogue = join();
  // The victim must know whose player the rogue's is, or it could not tell a true sender from a
  // false one.
  ASSERT_TRUE(until([&] { return net_connection_machine_of(*victim.connection, rogue.id) != 0; }));
  // Participants are numbered as they connected: the owner 1, the victim 2, the rogue 3.
  const dplay::Address own = address_of_participant(3), others = address_of_participant(2);
  // Builds a message that claims the given sender and player. The sender is only a claim, and
  // validate() has to hold it against the participant the bytes really came from.
  const auto message = [](dplay::Command command, const dplay::Address& sender, u32 player,
                          const dplay::Address& at = {}) {
    dplay::Message m = message_of(command, player);
    m.sender = sender;
    m.announced = {player ? player : 1, true, at, at, 0, 0, ""};
    return encode_message(m);
  };
  // Each message is judged as coming from participant 3, once by the owner and once by the victim.
  // The last row is where they differ: the owner never granted the number 12345 and refuses it,
  // while the victim has no record of grants to ask and lets it pass.
  const struct {
    Bytes bytes;
    bool at_owner, at_victim;
  } cases[] = {
      {encode_stream_data(own, rogue.id, 0, Bytes{1}), true, true},
      {encode_stream_data(own, owner.id, 0, Bytes{1}), false, false},
      {encode_stream_data(own, victim.id, 0, Bytes{1}), false, false},
      {message(dplay::ping, own, 0), true, true},
      {message(dplay::ping, others, 0), false, false},
      {message(dplay::i_am_name_server, own, 0), false, false},
      {message(dplay::you_are_dead, own, 0), false, false},
      {message(dplay::delete_player, own, rogue.id), true, true},
      {message(dplay::delete_player, own, victim.id), false, false},
      {message(dplay::create_player, own, rogue.id, own), true, true},
      {message(dplay::create_player, own, rogue.id, others), false, false},
      {message(dplay::create_player, own, victim.id, own), false, false},
      {message(dplay::create_player, own, 12345, own), false, true},
  };
  // Two hundred grants to participant 2 must not push out the one the rogue received, for the
  // owner has to recognise it in the rows below.
  for (u32 id = 100; id < 300; ++id) owner.driver().note_grant(2, message(dplay::request_player_reply, own, id));
  for (const auto& c : cases) {
    EXPECT_EQ(owner.driver().validate(3, c.bytes, true), c.at_owner) << &c - cases;
    EXPECT_EQ(victim.driver().validate(3, c.bytes, true), c.at_victim) << &c - cases;
  }

  rogue.driver().send(others, dplay::encode_datagram_data(owner.id, victim.id, 0, Bytes(2000, 1)), false);
  rogue.say({5, 'a'});
  ASSERT_TRUE(until([&] { return !victim.records.empty(); }));
  EXPECT_EQ(victim.error(), "");
  rogue.driver().send(others, message(dplay::delete_player, own, owner.id), true);
  // Past the driver and straight to the client, so the others receive bytes that are no message at
  // all.
  rogue.driver().client->send(all_participants, Bytes{1, 2, 3}, true);
  // The owner refuses the broken bytes alone, the victim those and the deletion. The forged
  // datagram from before is not in the count.
  ASSERT_TRUE(until([&] { return owner.driver().refused[3] == 1 && victim.driver().refused[3] == 2; }));
  owner.say({5, 'b'});
  rogue.say({5, 'c'});
  // The victim's three records are a, b and c: a refused message costs the sender nothing but that
  // message.
  EXPECT_TRUE(until([&] { return victim.records.size() == 3 && !owner.records.empty(); })) << "they play on";
  EXPECT_EQ(owner.error() + victim.error(), "");
  EXPECT_THAT(victim.left, testing::IsEmpty());
}

TEST_F(RelayDriver, LongMessagesTravelInPieces) {
  End& owner = host();
  End& guest = join();
  const dplay::Address own = address_of_participant(2), to = address_of_participant(1);
  // Refused are a message that is too long even for pieces, and an address that belongs to no
  // participant.
  EXPECT_FALSE(guest.driver().send(to, Bytes(100000, 1), true) ||
               guest.driver().send({{192, 168, 0, 1}, 2300}, Bytes{1}, true));
  const u64 before = owner.connection->packets.traffic.bytes_received;
  EXPECT_TRUE(guest.driver().send(to, encode_stream_data(own, guest.id, owner.id, Bytes(60000, 1)), true));
  // The 60000 bytes have 28 of headers in front. They are counted once, as the message put
  // together again and not as its pieces.
  ASSERT_TRUE(until([&] { return owner.connection->packets.traffic.bytes_received == before + 60028; }));

  // The two differ only in the place of the piece: after piece 0 of 2 comes piece 1, but
  // wrong_half claims to be piece 2.
  const Bytes first_half = {1, 1, 0, 0, 0, 0, 0, 2, 0, 0, 0, 0, 9};
  const Bytes wrong_half = {1, 1, 0, 0, 0, 0, 0, 2, 0, 0, 0, 2, 9};
  // Pieces are taken only from the way that keeps order and loses nothing, which the last argument
  // tells.
  EXPECT_FALSE(owner.driver().take(2, first_half, false));
  EXPECT_TRUE(owner.driver().take(2, first_half, true));
  EXPECT_FALSE(owner.driver().take(2, wrong_half, true));
  EXPECT_TRUE(owner.driver().take(2, first_half, true)) << "the next message is none the worse for it";
}

TEST_F(RelayDriver, AStartThatFollowsAChangeAtOnceIsOnlyDelayed) {
  End& owner = host();
  join();
  get_ready("Mesa");
  ASSERT_TRUE(until([&] { return owner.driver().everyone_ready; }));
  // With slow links the start is said while word of the new map is still on its way, so the room
  // cannot begin at once.
  for (End& end : ends) end.link->delay_ms = 50;
  get_ready("Lowland");
  owner.say({8});
  // A driver that kept repeating itself would never end the wait; the limit ends it, and the check
  // of the state below then fails.
  constexpr std::size_t endless = 300;  // commands
  ASSERT_TRUE(until([&] { return room.history().state == "playing" || room.history().commands.size() > endless; }));
  EXPECT_EQ(room.history().state, "playing");
}

TEST_F(RelayDriver, WhoChangesHisMindAsTheHostStartsKeepsNoRoomWaiting) {
  End& owner = host();
  End& guest = join();
  get_ready("Mesa");
  ASSERT_TRUE(until([&] { return owner.driver().everyone_ready; }));
  // Without the ready option this takes back what get_ready() said.
  const PlayerSetupInfo unready{.state = 1, .max_units = 250};
  guest.say_setup(unready);
  ASSERT_TRUE(until([&] { return !owner.driver().everyone_ready; }));
  owner.say({8});
  // The guest never says again that he is ready, so the start itself has to settle it, or the room
  // would wait for ever.
  EXPECT_TRUE(until([&] { return room.history().state == "playing"; }));
}

TEST_F(RelayDriver, TheNextOwnerBeginsTheRoomWhenItsHostIsLostAsHeStarts) {
  End& owner = host();
  End& guest = join();
  join();
  get_ready("Mesa");
  ASSERT_TRUE(until([&] { return owner.driver().everyone_ready; }));
  guest.say_setup({.state = 1, .max_units = 250});
  ASSERT_TRUE(until([&] { return !owner.driver().everyone_ready; }));
  owner.say({8});
  // The start has reached the guest once his driver counts him as ready, although his own last
  // word was the opposite. Only then is the host cut off.
  ASSERT_TRUE(until([&] { return guest.driver().ready; }));
  owner.link->cut = true;
  // A limit on the test's clock. The wait ends on it as well as on success, so the state is
  // checked once more afterwards.
  const auto latest = clock.reader()() + 70s;
  ASSERT_TRUE(until([&] {
    clock.advance(50ms);
    return room.history().state == "playing" || clock.reader()() > latest;
  }));
  EXPECT_EQ(room.history().state, "playing");
}

struct CutStart : RelayDriver, testing::WithParamInterface<bool> {};

// On the host's link, or on both.
TEST_P(CutStart, IsSaidAgain) {
  End& owner = host();
  End& guest = join();
  get_ready("Mesa");
  ASSERT_TRUE(until([&] { return owner.driver().everyone_ready; }));
  // Cut before the start is said, so the room cannot have heard it; it has to be kept and said
  // again.
  owner.link->cut = true;
  guest.link->cut = GetParam();
  owner.say({8});
  ASSERT_TRUE(until([&] {
    clock.advance(20ms);
    // The owner must be paused, and the guest exactly when his link is cut too.
    return net_connection_paused(*owner.connection) && net_connection_paused(*guest.connection) == guest.link->cut;
  }));
  owner.link->cut = guest.link->cut = false;
  EXPECT_TRUE(until([&] { return room.history().state == "playing"; }));
  // However often it was said, the room has taken the start only once.
  EXPECT_EQ(room.history().count("start"), 1u);
}

INSTANTIATE_TEST_SUITE_P(Links, CutStart, testing::Bool());

TEST_F(RelayDriver, WhoeverHasLeftTheGameLeavesTheRoomWhenItBegins) {
  End& owner = host();
  End& guest = join();
  get_ready("Mesa");
  ASSERT_TRUE(until([&] { return owner.driver().everyone_ready; }));
  // This leaves the game, but the connection to the room still stands; it is the start that ends
  // it.
  guest.net.leave(guest.net.context);
  owner.say({8});
  EXPECT_TRUE(until([&] { return room.with_room([](RelayRoom& relay) { return relay.participants().size() == 1; }); }));
  EXPECT_EQ(room.history().state, "playing");
  // Having left the room, the guest cannot come back with the same invitation.
  EXPECT_FALSE(guest.net.open(guest.net.context, nullptr, ""));
  EXPECT_EQ(guest.error(), "Online TLS handshake or authentication failed");
}

TEST_F(RelayDriver, EveryRecordArrivesOnceAcrossACutLink) {
  End& owner = host();
  End& guest = join();
  start(owner);
  // What start() said is still on its way: the owner's setup and start to the guest, the guest's
  // setup to the owner. It must arrive and be cleared, or it would spoil the comparison at the
  // end.
  ASSERT_TRUE(until([&] { return guest.records.size() == 2 && owner.records.size() == 1; }));
  owner.records.clear();
  guest.records.clear();
  guest.link->loss_percent = 5;
  std::vector<Bytes> said;
  for (int i = 0; i < 1000; ++i) {  // far more than the replay window holds
    // A round takes 20 ms, so the link is cut after two seconds and the other 900 records are said
    // without it.
    guest.link->cut = i >= 100;
    // The number is spread over two bytes, the low one first: 300 becomes 44 and 1. No two records
    // are alike, so a lost, doubled or misplaced one shows.
    for (End* end : {&owner, &guest}) end->say({69, static_cast<u8>(i), static_cast<u8>(i >> 8)});
    said.push_back({69, static_cast<u8>(i), static_cast<u8>(i >> 8)});
    clock.advance(18ms);
    pump();
  }
  ASSERT_TRUE(
      until([&] { return net_connection_paused(*owner.connection) && net_connection_paused(*guest.connection); }));
  guest.link->cut = false;
  ASSERT_TRUE(until([&] {
    // Repeated every round, because the acknowledgement, the barrier and the proof each have to
    // wait for the service.
    for (End& end : ends) recover(end, std::string(64, '0'));
    return !net_connection_paused(*owner.connection) && !net_connection_paused(*guest.connection);
  })) << owner.error()
      << guest.error();
  EXPECT_TRUE(owner.records == said);
  EXPECT_TRUE(guest.records == said);
  EXPECT_EQ(room.history().recoveries, 1u);
}

TEST_F(RelayDriver, NobodyWaitsForOneWhoLeftWithoutALink) {
  End& owner = host();
  End& guest = join();
  start(owner);
  guest.link->cut = true;
  ASSERT_TRUE(until([&] {
    clock.advance(20ms);
    return net_connection_paused(*owner.connection) && net_connection_paused(*guest.connection);
  }));
  // The farewell cannot get out now, and yet the game is rid of the relay at once. The end is
  // still pumped, so the farewell can follow when the link is back.
  net_connection_close(*guest.connection);
  EXPECT_EQ(active_relay(), nullptr);
  guest.link->cut = false;
  EXPECT_TRUE(until([&] {
    recover(owner, std::string(64, '0'));
    return owner.left == std::vector{guest.id} && !net_connection_paused(*owner.connection);
  })) << owner.error();
}

TEST_F(RelayDriver, TheOthersGoOnWithoutOneWhoNeverComesBack) {
  End& owner = host();
  End& lost = join();
  End& other = join();
  start(owner);
  lost.link->cut = true;
  // Nobody recovers for the lost one. The room has to give him up by itself, after which the
  // proofs of the two others are enough.
  EXPECT_TRUE(until([&] {
    clock.advance(50ms);
    for (End* end : {&owner, &other}) recover(*end, std::string(64, '0'));
    return room.history().recoveries > 0 && !net_connection_paused(*owner.connection);
  })) << owner.error();
  for (const End* end : {&owner, &other}) EXPECT_EQ(end->left, std::vector{lost.id});
}

TEST_F(RelayDriver, TheOthersGoOnThoughTheMissingOneWasBackForAMoment) {
  End& owner = host();
  End& lost = join();
  End& other = join();
  start(owner);
  // Recovers the two who stayed and never the lost one, so that he stays owing even while he is
  // back.
  const auto wait = [&] {
    clock.advance(50ms);
    for (End* end : {&owner, &other}) recover(*end, std::string(64, '0'));
  };
  lost.link->cut = true;
  ASSERT_TRUE(until([&] { return wait(), net_connection_paused(*owner.connection); }));
  // Twenty seconds of his absence pass before he returns for a moment.
  for (const auto later = clock.reader()() + 20s; clock.reader()() < later; pump()) wait();
  lost.link->cut = false;
  const u64 welcomes = room.history().welcomes;
  // The welcome shows that he was really back before the link is cut again.
  ASSERT_TRUE(until([&] { return wait(), room.history().welcomes > welcomes; }));
  lost.link->cut = true;
  // An error ends the wait too, so that the check below shows its text.
  EXPECT_TRUE(until([&] { return wait(), !net_connection_paused(*owner.connection) || !owner.error().empty(); }));
  EXPECT_EQ(owner.error() + other.error(), "");
  EXPECT_EQ(owner.left, std::vector{lost.id});
}

TEST_F(RelayDriver, AFarewellWithoutAnAnswerTakesANewConnection) {
  End& owner = host();
  End& guest = join();
  guest.link->renumbered = true;
  net_connection_close(*guest.connection);
  clock.advance(600ms);  // and then it stands, or the old connection would be given up
  EXPECT_TRUE(pump_until([&] { pump_at_once(); }, [&] { return owner.left == std::vector{guest.id}; }));
}

TEST_F(RelayDriver, AFarewellIsNotBrokenOffOverASlowLine) {
  End& owner = host();
  End& guest = join();
  guest.link->renumbered = true;
  // Four times 800 ms are far more than the 600 ms the clock is moved by below, so slowness must
  // not be taken for silence.
  guest.link->delay_ms = 800;  // a farewell leaves after four of them
  net_connection_close(*guest.connection);
  clock.advance(600ms);
  EXPECT_TRUE(pump_until([&] { pump_at_once(); }, [&] { return owner.left == std::vector{guest.id}; }));
}

TEST_F(RelayDriver, DifferentDigestsEndTheMatch) {
  End& owner = host();
  End& guest = join();
  start(owner);
  // Starts a recovery on a sound link, so both ends reach the proof and only their digests can end
  // the match.
  relay_reconnect(guest.connection);
  ASSERT_TRUE(until([&] {
    recover(owner, std::string(64, '0'));
    recover(guest, std::string(64, '1'));
    return !owner.error().empty() && !guest.error().empty();
  }));
  EXPECT_THAT(owner.error(), StartsWith("Online recovery checkpoints disagree"));
  // After such an end the match must take no more input, as the two sides no longer play the same
  // game.
  EXPECT_TRUE(online_input_suspended());
}

TEST_F(RelayDriver, AWrongTokenOpensNothing) {
  RelayConfig config = room.invite("Player");
  config.token[5] = '0';
  // The driver is used bare, without a connection around it, so the test itself has to pump it and
  // finally release it.
  const NetDriver driver = relay_driver(config, clock.reader());
  for (int attempt = 0; attempt < 2; ++attempt) {
    ASSERT_TRUE(driver.open(driver.context, {}));
    EXPECT_STREQ(driver.error_text(driver.context), "") << "the next attempt begins afresh";
    EXPECT_TRUE(
        pump_until([&] { driver.pump(driver.context, 1); }, [&] { return *driver.error_text(driver.context); }));
    // Once an attempt has failed, nothing can be hosted on it.
    EXPECT_FALSE(driver.listen(driver.context));
  }
  EXPECT_STREQ(driver.error_text(driver.context), "Online TLS handshake or authentication failed");
  driver.release(driver.context);
}

}  // namespace
}  // namespace zq::test
