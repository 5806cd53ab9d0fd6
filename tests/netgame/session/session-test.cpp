// Sessions over sockets: finding, joining, talking and leaving.
#include <gmock/gmock.h>

#include "machines.h"

namespace zq::test {
namespace {

using namespace netgame::match;
using namespace ui::frontend_multiplayer;
using testing::ElementsAre;
using Kind = Arrival::Kind;

// Plays whole sessions between machines that share one thread: a host opens a game, guests find
// and join it, and records, departures and refusals are compared with what each end has heard.
// Tests act through the lobby interface or, where a moment has to be hit exactly, through the
// engine, the packet layer or bare sockets. Timing is steered by stopping machines, by replacing
// the while_waiting hook or the clock, and by settle(), after which earlier words of one machine
// to another have been heard. The last test needs no network: it gives the connection a driver
// made of plain functions.
TEST(Session, ListsAGameAsItsHostDescribesIt) {
  Machines machines;
  Machine& host = machines.host();
  machines.join();
  const u8 data[16] = {1, 2, 3};
  host.net.describe(host.net.context, "Evening         Quarry", data, 36, 4);
  // This call passes 4, without the bit 32 that made 36 above, yet the entry below must still show
  // 36: a later description does not take that bit back.
  host.net.describe(host.net.context, "Evening         Quarry", data, 4, 4);
  const SessionEntry entry = machines.find_game(machines.add(""));
  EXPECT_STREQ(entry.name, "Evening         Quarry");
  // Two current players: the host and the guest who joined.
  EXPECT_EQ(std::tuple(entry.max_players, entry.current_players, entry.flags), std::tuple(4u, 2u, 36u));
  EXPECT_EQ(entry.session_data[2], 3);

  // 300 fits in no byte of an IPv4 address. Opening still succeeds, as add() expects; only the
  // search reports it, with a negative number that differs from the 0 of a search without a find.
  Machine& lost = machines.add("300.1.2.3");
  SessionEntry none;
  EXPECT_LT(lost.net.enumerate(lost.net.context, &none, 1), 0);
}

TEST(Session, NobodySeatsAComputerWhereAllOpenSeatsAreTaken) {
  Machines machines;
  Machine& host = machines.host();
  Machine& guest = machines.join();
  const u8 data[16] = {};
  // Three seats, of which host and guest hold two: the first computer takes the last one, the
  // second must be refused.
  host.net.describe(host.net.context, "Game", data, 4, 3);
  u32 computer = 0;
  EXPECT_EQ(guest.net.add_player(guest.net.context, "AI:Guest", "", &computer), 0);
  EXPECT_NE(guest.net.add_player(guest.net.context, "AI:Guest", "", &computer), 0);
}

// Else no firewall takes it for an answer.
TEST(Session, ASearchIsAnsweredFromThePortThatWasAsked) {
  Machines machines;
  machines.host();
  // A bare socket instead of a machine, since only there the test sees from which address the
  // answer came.
  const auto caller = netgame::sock::bind_datagrams({{127, 0, 0, 1}, 0});
  const netgame::dplay::Address asked{{127, 0, 0, 1}, machines.enumeration_port};
  send_datagram_to(caller, asked, encode_message(netgame::dplay::message_of(netgame::dplay::enum_sessions)));
  netgame::dplay::Address answered;
  u8 answer[1000];
  // The host answers only while it is pumped, so the socket is polled between rounds.
  ASSERT_TRUE(machines.until([&] { return receive_datagram(caller, answered, answer).has_value(); }));
  EXPECT_EQ(answered, asked);
}

TEST(Session, OpensThoughOtherGamesHereHoldAllItsPorts) {
  const auto port = static_cast<u16>(free_port());
  std::vector<std::unique_ptr<NetConnection, void (*)(NetConnection*)>> games;
  for (int i = 0; i < 3; ++i) {
    SessionLobbyConfig config;
    // First and last port are the same, so the first game uses up the whole range and the next two
    // find nothing free in it. They must open all the same.
    config.host = {.stream_first = port, .stream_last = port, .datagram_first = port, .datagram_last = port};
    NetConnection& game = *games.emplace_back(net_connection_create(config), net_connection_destroy);
    EXPECT_TRUE(net_connection_open(game)) << i << ": " << net_connection_error(game);
  }
}

TEST(Session, EverybodyLearnsOfEverybodyBeforeHearingThem) {
  Machines machines;
  Machine& host = machines.host();
  Machine& first = machines.join();
  u32 computer = 0;
  ASSERT_EQ(first.net.add_player(first.net.context, "AI:Guest", "", &computer), 0);
  first.stopped = true;  // the newcomer's word will lie there before the host's news is read
  // The host tells `first` of this newcomer, but nobody reads there yet.
  Machine& second = machines.join();
  second.say(0, {5, 'h', 'i'});
  // Once the host has heard the mark, the newcomer's words to everybody are under way, while
  // `first` is still stopped.
  machines.settle(second, host);
  first.stopped = false;
  // Now `first` reads both the host's news and the newcomer's words, in whatever order they lie
  // there.
  machines.settle(second, first);

  EXPECT_THAT(host.players(Kind::joined), ElementsAre(first.id, computer, second.id));
  // Nobody lists himself, and the order counts: those who were there before come first, then the
  // newcomer.
  EXPECT_THAT(first.players(Kind::joined), ElementsAre(host.id, computer, second.id));
  EXPECT_THAT(second.players(Kind::joined), ElementsAre(host.id, first.id, computer));
  EXPECT_THAT(first.records(), ElementsAre(Bytes{5, 'h', 'i'}));
  // A record as the last arrival means that every join came before it, also that of the player who
  // spoke.
  EXPECT_EQ(first.heard.back().kind, Kind::record);
  const auto machine_of = [&](u32 player) { return net_connection_machine_of(*second.connection, player); };
  // A computer has no connection of its own; it belongs to the machine that seated it.
  EXPECT_EQ(machine_of(computer), machine_of(first.id));
  // Rules out that the two lookups above agree only because both gave 0.
  EXPECT_NE(machine_of(computer), 0u);

  first.net.remove_player(first.net.context, computer);
  EXPECT_TRUE(machines.until([&] { return second.players(Kind::left) == std::vector{computer}; }));
}

TEST(Session, NoNameSpeaksForAnotherPlayer) {
  Machines machines;
  Machine& host = machines.host();
  Machine& first = machines.join();
  Machine& second = machines.join();
  u32 speaks_for_host = 0;
  // Chat lines start with the speaker's name in angle brackets, so a name with '>' in it could end
  // the bracket early and pass the rest off as the host's words. The bracket is replaced, as the
  // last check shows.
  ASSERT_EQ(second.net.add_player(second.net.context, "Host> I give up", "", &speaks_for_host), 0);
  machines.settle(host, first);
  // Asks each engine, not only that of the one who added the name, since each shows chat by its
  // own list.
  for (Machine* machine : {&host, &first, &second}) {
    const auto name_of = [&](u32 id) { return engine_find_player(machine->engine(), id)->name; };
    EXPECT_EQ(name_of(first.id), "Guest");
    EXPECT_EQ(name_of(second.id), "Guest") << "two may have one name";
    EXPECT_EQ(name_of(speaks_for_host), "Host) I give up");
  }
}

TEST(Session, RefusesWithTheReason) {
  // One case a row: what the guest brings, how the host describes its game, and the code that both
  // must see. "Sesame" fails because case counts, and a limit of 1 is full with the host alone.
  const struct {
    const char* password;
    bool watch;
    u16 options;
    u32 flags, max_players;
    int code;
  } cases[] = {
      {"sesame", false, 0, 4, 2, refusal::none},        {"Sesame", false, 0, 4, 2, refusal::wrong_password},
      {"", false, 0, 4, 2, refusal::wrong_password},    {"sesame", false, 0, 4, 1, refusal::full},
      {"sesame", false, 0x8000, 4, 2, refusal::closed}, {"sesame", false, 0, 36, 2, refusal::closed},
      {"sesame", true, 0, 4, 2, refusal::no_watching},  {"sesame", true, 0x80, 4, 2, refusal::none},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    // New machines for each case, so no seat or description of an earlier one is left.
    Machines machines;
    Machine& host = machines.host("sesame");
    // The options lie in bytes 2 and 3, low byte first: 0x8000 becomes 0 and 0x80, while 0x80
    // becomes 0x80 and 0.
    const u8 data[16] = {0, 0, static_cast<u8>(c.options), static_cast<u8>(c.options >> 8)};
    // Replaces what host() announced, including its permission to watch.
    host.net.describe(host.net.context, "Game", data, c.flags, c.max_players);
    Machine& guest = machines.add();
    EXPECT_EQ(machines.try_join(guest, c.password, c.watch), c.code);
    // The host hears of the attempt exactly once, also when it is refused, and the verdict in it
    // is the code that the guest got.
    ASSERT_EQ(host.heard.size(), 1u);
    EXPECT_EQ(host.heard[0].verdict, c.code);
    // One who was refused must not stay behind in the engine's list of machines.
    EXPECT_EQ(engine_other_machines(host.engine()).size(), c.code ? 0u : 1u);
    EXPECT_EQ(net_connection_in_session(*guest.connection), c.code == 0);
  }
}

TEST(Session, WhoTiresOfASilentHostGivesUpAndMayComeBack) {
  Machines machines;
  Machine &host = machines.host(), &guest = machines.add();
  guest.connection->while_waiting = [&] {
    // Gives up as soon as the request is out. Until then the others are pumped, or the search
    // before it would find no game.
    guest.connection->wait_given_up = guest.engine().request.waiting;
    if (!guest.connection->wait_given_up) machines.pump(&guest);
  };
  // The host was not pumped once the request waited, so no answer can have come.
  EXPECT_EQ(machines.try_join(guest), refusal::left);
  EXPECT_FALSE(net_connection_in_session(*guest.connection));

  // The host reads the request only now, and the farewell after it. It has to end with the player
  // gone, or the seat would be lost to others.
  ASSERT_TRUE(machines.until([&] { return host.players(Kind::left).size() == 1; })) << "it keeps no seat";
  // From here on the host answers while the guest waits, as add() had arranged it.
  guest.connection->while_waiting = [&] { machines.pump(&guest); };
  EXPECT_EQ(machines.try_join(guest), 0);
}

// Behind a firewall a machine can often call the others, but they can't call it.
TEST(Session, WhoCannotBeCalledIsAnsweredWhenHeCalls) {
  namespace sock = netgame::sock;
  Machines machines;
  // The comma operator opens the game first and then yields the guest, who is the machine under
  // test.
  Machine& guest = (machines.host(), machines.join());
  const auto listener = sock::listen_for_streams({{127, 0, 0, 1}, 0});
  const u8 any[4] = {};
  std::vector<sock::Socket> callers;  // so many that it answers nobody else
  // Nobody accepts these calls, so they fill the listener's queue, and a further call gets neither
  // an answer nor a refusal.
  for (int i = 0; i < 60; ++i) callers.push_back(sock::connect_stream(any, bound_address(listener)));
  // The two ways of being out of reach: one address refuses at once, the other leaves the caller
  // waiting.
  const netgame::dplay::Address silent = bound_address(listener), refusing = machines.closed_address();

  for (const auto& unreachable : {refusing, silent}) {
    // A ping reply serves as words that are easy to recognise: the guest has no other reason to
    // send these bytes.
    const Bytes words = encode_message(netgame::dplay::message_of(netgame::dplay::ping_reply));
    guest.engine().io.send_stream(guest.engine().io.context, unreachable, words.data(), words.size());
    // Gives the guest time to try the address itself, so its words are waiting when the call comes
    // in.
    for (int i = 0; i < 20; ++i) machines.pump();
    auto call = netgame::dplay::message_of(netgame::dplay::ping);
    // The call names the address that could not be reached as its sender. By this the guest has to
    // see that the waiting words belong on this connection.
    call.sender = unreachable;
    const auto caller = sock::connect_stream(any, guest.stream_address());
    // The connection may not be ready yet, so sending is repeated until some bytes have gone out.
    ASSERT_TRUE(machines.until([&] { return send_bytes(caller, encode_message(call)).value_or(0) > 0; }));
    u8 heard[1000];
    std::size_t count = 0;
    // A failed read counts as 1 and ends the wait, so the comparison below fails at once instead
    // of after minutes.
    ASSERT_TRUE(machines.until([&] { return (count = receive_bytes(caller, heard).value_or(1)) > 0; }));
    EXPECT_EQ(Bytes(heard, heard + count), words) << unreachable.port;
  }
}

// Each behind a firewall of its own.
TEST(Session, GuestsWhoCannotCallEachOtherSpeakThroughTheHost) {
  Machines machines;
  Machine& host = machines.host();
  // Each look at this clock moves it on by a millisecond. add() hands the clock over, so it must
  // be set before the machine is added.
  machines.clock = [](void*) {
    static u32 now = 0;
    return ++now;  // time passes while a machine works
  };
  Machine& open = machines.join();
  // Only `open` keeps the running clock; those added from here on use the system's.
  machines.clock = nullptr;
  Machine *const shut[] = {&machines.add(), &machines.add()}, &first = *shut[0], &second = *shut[1];
  for (Machine* guest : shut) {
    // Each guest gives out a port where nobody listens, so others can't call it. This has to
    // happen before it joins, for joining makes the address known.
    guest->engine().config.stream.port = machines.closed_address().port;
    ASSERT_EQ(machines.try_join(*guest), 0);
  }
  // Both speak to everybody before anything is settled, so the words for the other guest have to
  // go by way of the host.
  for (Machine* guest : shut) guest->say(0, {5, 'h', 'i'});
  for (Machine* guest : shut) {
    Machine& other = guest == &first ? second : first;
    // The mark itself takes the same way round, so afterwards the greeting must be there, and
    // exactly once.
    machines.settle(*guest, other);
    EXPECT_THAT(other.records(), ElementsAre(Bytes{5, 'h', 'i'}));
    other.heard.clear();
    const u8 state[] = {65, 1};
    EXPECT_TRUE(machines.until([&] {
      // A datagram may be lost, so it is sent again in each round until one has come through.
      net_connection_send_datagram(*guest->connection, guest->id, other.id, state, sizeof state);
      net_connection_flush(*guest->connection);
      return !other.heard.empty();
    }));
    EXPECT_EQ(other.records()[0], (Bytes{65, 1}));
  }
  // Only the two greetings to everybody were for the host too. Marks and states passed through it
  // on their way to the other guest.
  EXPECT_EQ(host.records().size(), 2u) << "it keeps nothing that was not for it";

  Machine& third = machines.add();
  third.engine().config.stream.port = machines.closed_address().port;
  ASSERT_EQ(machines.try_join(third), 0);
  machines.settle(third, first);
  third.net.leave(third.net.context);
  EXPECT_TRUE(machines.until([&] { return first.players(Kind::left) == std::vector{third.id}; }));
  // Forgets the departure of the third, so that the list below holds the host alone.
  first.heard.clear();

  const auto all_know = [&] {
    // The text names the pair who can't call each other; all guests have the same name here. Also
    // `open`, which reaches both, has to learn of it.
    return std::ranges::all_of(std::array{&open, &first, &second}, [](const Machine* guest) {
      return net_connection_apart(*guest->connection) == "Guest - Guest";
    });
  };
  EXPECT_TRUE(machines.until(all_know));
  host.net.leave(host.net.context);
  EXPECT_TRUE(machines.until([&] { return first.players(Kind::left) == std::vector{host.id}; }));
  machines.settle(open, first);
  // With the host gone, the knowledge of who is apart must remain.
  EXPECT_TRUE(all_know());
}

TEST(Session, GoesOnWithoutItsHostAndHearsLastWordsFirst) {
  Machines machines;
  Machine& host = machines.host();
  Machine& first = machines.join();
  Machine& second = machines.join();
  host.say(0, {5, 'b', 'y', 'e'});
  // Closes the driver beneath the connection, so no leave is called and no farewell sent. The
  // guests have to notice by themselves.
  host.connection->driver.close(host.connection->driver.context);  // as when it is killed
  host.stopped = true;
  ASSERT_TRUE(
      machines.until([&] { return !first.players(Kind::left).empty() && !second.players(Kind::left).empty(); }));
  // The last words were sent before the end, so they must be heard before the departure.
  EXPECT_EQ(first.heard.back().kind, Kind::left);
  EXPECT_THAT(first.records(), ElementsAre(Bytes{5, 'b', 'y', 'e'}));
  // The two still reach each other without the host.
  machines.settle(first, second);
  // One departure, though `first` noticed it as well and may have passed it on.
  EXPECT_THAT(second.players(Kind::left), ElementsAre(host.id));
}

TEST(Session, AGuestLeavesAndComesBack) {
  Machines machines;
  Machine& host = machines.host();
  Machine& guest = machines.join();
  Machine& other = machines.join();
  // Joining again writes a new id into the same field.
  const u32 before = guest.id;
  // The other guest must know him before he goes, or there would be no departure to hear of.
  machines.settle(guest, other);
  guest.net.leave(guest.net.context);
  ASSERT_EQ(machines.try_join(guest), 0);
  machines.settle(guest, other);
  // Only the old id has left. A late farewell must not be taken for that of the player who came
  // back.
  EXPECT_THAT(host.players(Kind::left), ElementsAre(before));
  EXPECT_THAT(other.players(Kind::left), ElementsAre(before));
}

TEST(Session, AnExpelledMachineLosesTheSession) {
  Machines machines;
  Machine& host = machines.host();
  Machine& guest = machines.join();
  Machine& other = machines.join();
  machines.settle(guest, other);
  host.net.remove_player(host.net.context, guest.id);
  ASSERT_TRUE(machines.until([&] { return !other.players(Kind::left).empty(); }));
  // pump() goes through the machines in the order they were added, so the guest has been read
  // before `other` in the round that ended the wait.
  EXPECT_EQ(guest.heard.back().kind, Kind::session_lost);
  EXPECT_THAT(host.players(Kind::left), ElementsAre(guest.id));
}

TEST(Session, WhoIsExpelledWhileHeSeatsAComputerMayComeBack) {
  Machines machines;
  Machine& host = machines.host();
  Machine& guest = machines.join();
  // Asks the engine directly, so the test goes on while the request is still under way.
  engine_add_player(guest.engine(), "Computer", net_connection_time(*guest.connection));
  host.net.remove_player(host.net.context, guest.id);
  host.stopped = true;  // it hears of the computer only when he is back already
  ASSERT_TRUE(machines.until([&] { return !net_connection_in_session(*guest.connection); }));
  host.stopped = false;
  // Takes the id from the host's engine instead of searching, for a stopped or busy host might not
  // answer a search.
  const JoinRequest request{.session_id = host.engine().session.instance.data()};
  EXPECT_EQ(guest.net.join(guest.net.context, &request, &guest.id), 0);
}

TEST(Session, WhoIsExpelledWhileHeLeavesMayComeBack) {
  Machines machines;
  Machine& host = machines.host();
  Machine& guest = machines.join();
  // Keeps the old id by value: the hook may run many times, and with the new one it would expel
  // him again after his return.
  guest.connection->while_waiting = [&, before = guest.id] {
    host.net.remove_player(host.net.context, before);  // it has not heard his farewell yet
    machines.pump(&guest);
  };
  const JoinRequest request{.session_id = host.engine().session.instance.data()};
  // He has not left by himself, so joining has to say farewell first, and the hook strikes during
  // that wait.
  EXPECT_EQ(guest.net.join(guest.net.context, &request, &guest.id), 0);
}

TEST(Session, TheRoomReadsNothingPastTheLaunch) {
  Machines machines;
  Machine& host = machines.host();
  Machine& guest = machines.join();
  // Stopped, so that pump() doesn't take the records away before the lobby has read them.
  guest.stopped = true;
  for (const Bytes& record : {Bytes(187, 5), Bytes{8, 1}, Bytes{82}})
    host.net.send(host.net.context, guest.id, record.data(), record.size());
  host.net.flush(host.net.context);
  std::vector<u8> kinds;
  // The guest's own receive does the reading here, while pump() serves only the host.
  ASSERT_TRUE(machines.until([&] {
    for (LobbyEvent event; guest.net.receive(guest.net.context, &event);) {
      EXPECT_TRUE(event.hosts);
      if (event.kind == LobbyEventKind::message) kinds.push_back(event.payload[0]);
    }
    return !kinds.empty();
  }));
  // Of the three records the lobby gives out only that of kind 8 as a message. The 82 behind it is
  // no business of the room.
  EXPECT_THAT(kinds, ElementsAre(8));
  guest.stopped = false;
  // It was kept, not lost: the ordinary way of receiving finds it once the guest is pumped again.
  EXPECT_TRUE(machines.until([&] { return guest.records() == std::vector(1, Bytes{82}); }));
  // The launch also shuts the door to newcomers.
  EXPECT_EQ(machines.try_join(machines.add()), refusal::closed);
}

TEST(Session, AnswersPings) {
  Machines machines;
  Machine& host = machines.host();
  Machine& guest = machines.join();
  // The byte after the first five is 0 in a question and 1 in its answer; all others come back
  // unchanged.
  guest.say(host.id, {2, 9, 9, 9, 9, 0, 0, 0, 0, 7, 7, 7, 7});
  guest.say(0, {2, 8, 8, 8, 8, 0, 0, 0, 0, 7, 7, 7, 7});
  machines.settle(guest, host);
  machines.settle(host, guest);
  // The third round would bring the host an answer to the answers, if there were such a thing.
  machines.settle(guest, host);
  EXPECT_THAT(guest.records(),
              ElementsAre(Bytes{2, 9, 9, 9, 9, 1, 0, 0, 0, 7, 7, 7, 7}, Bytes{2, 8, 8, 8, 8, 1, 0, 0, 0, 7, 7, 7, 7}));
  // Just the two questions: an answer is not answered.
  EXPECT_EQ(host.records().size(), 2u);

  guest.heard.clear();
  const Bytes ping{2, 9, 9, 9, 9, 0, 0, 0, 0, 7, 7, 7, 7};
  for (int i = 0; i < 100; ++i)  // one frame
    guest.net.send_from(guest.net.context, guest.id, host.id, ping.data(), ping.size(), false);
  machines.settle(guest, host);
  machines.settle(host, guest);
  // A hundred questions at once bring a single answer, so nobody can fill the host's line with
  // them.
  EXPECT_EQ(guest.records().size(), 1u) << "answers take far more room than such questions";
}

TEST(Session, DroppedFramesLoseChatButNothingThatChangesTheWorld) {
  Machines machines;
  Machine& host = machines.host();
  Machine& guest = machines.join();
  PacketLayer& packets = host.connection->packets;
  // Drops three of ten frames on the host's side, as though sending had failed.
  packets.send_error_percent = 30;
  std::vector<Bytes> kills;
  constexpr int rounds = 200;
  for (u8 i = 0; i < rounds; ++i) {
    // Sends the very record that is kept for the comparison. The counter makes each one different,
    // and 200 rounds still fit into its u8.
    host.say(0, kills.emplace_back(Bytes{69, i}));
    host.say(0, {5, i});
    const u8 state[] = {65, i};
    net_connection_send_datagram(*host.connection, host.id, 0, state, sizeof state);
    machines.pump(&host);
  }
  // Ends the losses before the mark is sent, so that what is missing can still be made up for.
  packets.send_error_percent = 0;
  machines.settle(host, guest);
  std::map<u8, std::vector<Bytes>> by_kind;
  for (const Bytes& record : guest.records()) by_kind[record[0]].push_back(record);
  // Every record of kind 69 has come, once and in order, whatever was dropped.
  EXPECT_EQ(by_kind[69], kills);
  for (const u8 kind : {5, 65}) {
    // With 30 percent lost, about 140 of 200 should come. The bounds of 180 and 60 leave room for
    // chance, yet show that some were lost and not all.
    EXPECT_LT(by_kind[kind].size(), rounds * 0.9);
    EXPECT_GT(by_kind[kind].size(), rounds * 0.3);
  }
  EXPECT_GT(packets.traffic.frames_dropped, 0u);
}

TEST(Session, SendsAtItsPaceAndCompressesWhenAllowed) {
  // Static, so that the clock function below can read it without a capture. It outlives the test
  // and is therefore set again each time.
  static u32 now;
  now = 0;
  Machines machines;
  Machine& host = machines.host();
  Machine& guest = machines.add();
  guest.connection->host.now_ms = [](void*) { return now; };
  // add() has opened this connection with the old clock already; opening it once more starts it on
  // the new one.
  ASSERT_TRUE(guest.net.open(guest.net.context, nullptr, "127.0.0.1"));
  ASSERT_EQ(machines.try_join(guest), 0);
  PacketLayer& packets = guest.connection->packets;
  // The pairs build on each other: 1 gives 500 ms, 99 is held at 33, -1 is refused and leaves the
  // 33 in place. The 0 comes last because its 200 ms are what the rest of the test counts on.
  for (const auto& [rate, interval] : {std::pair{1, 500u}, {99, 33u}, {-1, 33u}, {0, 200u}}) {
    EXPECT_EQ(netgame::send_pacing(packets, rate), rate >= 0);
    EXPECT_EQ(packets.send_interval_ms, interval);
  }
  const Bytes line(65, 'a');
  for (const bool compression : {true, false}) {
    packets.compression = compression;
    packets.traffic = {};
    // 100 lines of 65 bytes are 6500 bytes, which have to be split into more than one frame.
    for (int i = 0; i < 100; ++i) guest.net.send(guest.net.context, host.id, line.data(), line.size());
    // One millisecond short of the interval of 200, so nothing may go out yet.
    now += 199;
    machines.pump();
    EXPECT_EQ(packets.traffic.frames_sent, 0u);
    now += 1;
    machines.pump();
    // Two frames with compression and without it: the setting changes what a frame takes on the
    // wire, not how the lines are divided.
    EXPECT_EQ(packets.traffic.frames_sent, 2u);
    EXPECT_EQ(packets.traffic.frames_stored, compression ? 0u : 2u);
  }
  // The hundred lines of both rounds, all whole and in order.
  EXPECT_TRUE(machines.until([&] { return host.records() == std::vector(200, line); }));
  u32 send = 0, receive = 0;
  // Half a second later the bytes of the last round still count as sent; after 1200 ms the rate
  // has gone back to 0. The counters were cleared for each round, so the total holds just that
  // one.
  traffic_stats_rates(packets.traffic, now + 500, &send, &receive);
  EXPECT_EQ(send, packets.traffic.bytes_sent);
  traffic_stats_rates(packets.traffic, now + 1200, &send, &receive);
  EXPECT_EQ(send, 0u);
}

TEST(Connection, RefusesAnIncompleteDriverAndContainsWhatAHookThrows) {
  // Stands in for a driver's own state and counts how often it is released.
  struct Fake {
    netgame::dplay::Engine engine;
    int released = 0;
  } fake;
  constexpr ui::frontend_multiplayer::Provider service{.name = "Pigeons"};
  SessionLobbyConfig config;
  // Everything is set but `listen`, and that one gap must be enough for a refusal.
  config.driver = {.context = &fake,
                   .service = &service,
                   .engine = &fake.engine,
                   .open = [](void*, const netgame::sock::HostConfig&) { return true; },
                   .close = [](void*) {},
                   .release = [](void* context) { ++static_cast<Fake*>(context)->released; },
                   .pump = [](void*, u32) { throw std::runtime_error{"cut"}; },
                   .now_ms = [](void*) { return 0u; }};
  // A copy, because creating a connection takes the driver out of the config, and the original is
  // needed again below.
  SessionLobbyConfig incomplete = config;
  EXPECT_EQ(net_connection_create(incomplete), nullptr);
  // The driver is taken over even when creation fails, and released there. Whoever calls must not
  // release it a second time.
  EXPECT_EQ(incomplete.driver.engine, nullptr);
  EXPECT_EQ(fake.released, 1);

  config.driver.listen = [](void*) { return true; };
  NetConnection* connection = net_connection_create(config);
  ASSERT_TRUE(net_connection_open(*connection));
  // The exception of the pump hook must not come out here; its text becomes the connection's
  // error.
  net_connection_pump(*connection, 0);
  EXPECT_STREQ(net_connection_error(*connection), "cut");
  net_connection_destroy(connection);
  // The second release is that of the connection which did open.
  EXPECT_EQ(fake.released, 2);
}

}  // namespace
}  // namespace zq::test
