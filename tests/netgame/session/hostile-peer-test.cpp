// A session among peers that forge, flood and fall asleep.
#include <gmock/gmock.h>

#include "machines.h"
#include "netgame/session/socket-host.h"

namespace zq::test {
namespace {

using namespace netgame::dplay;
using namespace netgame::match;
using testing::ElementsAre;
using testing::IsEmpty;
using Kind = Arrival::Kind;

Bytes frame_of(const Bytes& record) {
  Bytes plain;
  append_frame_record(plain, record);
  return encode_frame(plain, true);
}

// The count goes before the frame in four bytes, lowest first. This helper reaches only 255, so
// larger counts are put together by hand in a test below.
Bytes numbered(u8 number, const Bytes& frame) {
  Bytes bytes = {number, 0, 0, 0};
  bytes.insert(bytes.end(), frame.begin(), frame.end());
  return bytes;
}

struct HostilePeer : testing::Test {
  // Must be declared first, because the references below are taken from it. They are held while
  // further machines join, so Machines has to keep its machines in place.
  Machines machines;
  Machine& host = machines.host();
  Machine& victim = machines.join();
  Machine& rogue = machines.join();

  // Joining makes news too. It is cleared away so that what a test finds in heard comes from the
  // test itself.
  void SetUp() override {
    machines.settle(rogue, victim);
    machines.settle(victim, host);
    host.heard.clear();
    victim.heard.clear();
  }
  // Goes past the rogue's engine straight to its connection. The bytes can claim anything, but
  // they arrive from the rogue's own address.
  void send_stream(Machine& to, const Bytes& bytes) {
    rogue.engine().io.send_stream(rogue.engine().io.context, to.stream_address(), bytes.data(), bytes.size());
  }
  void send_datagram(Machine& to, const Bytes& bytes) {
    rogue.engine().io.send_datagram(rogue.engine().io.context, to.engine().config.datagram, bytes.data(), bytes.size());
  }
  // The host's address stands only inside the message. The connection that carries it is still the
  // rogue's.
  Bytes as_host(Message message) {
    message.sender = host.stream_address();
    return encode_message(message);
  }
  // As if the host had sent it, from his own address.
  void forge_datagram(u64 secret, u8 number, const Bytes& record) {
    const Bytes bytes = encode_datagram_data(host.id, victim.id, secret, numbered(number, frame_of(record)));
    engine_on_datagram(victim.engine(), host.engine().config.datagram, bytes.data(), bytes.size(), 0);
  }
  static u64 secret_toward(Machine& from, Machine& to) {
    return from.engine().links[to.engine().own_machine].own_secret;
  }
};

TEST_F(HostilePeer, ForgeriesChangeNothing) {
  Message phantom = message_of(create_player);
  phantom.announced = {77, false, {}, {}, 0, rogue.engine().own_machine, "Phantom"};
  Message machine = message_of(add_forward);
  machine.announced = {78, true, {{127, 0, 0, 1}, 9}, {}, system_player_flag, 78, ""};
  Message apart = message_of(out_of_reach);
  apart.apart = "Host - Guest";
  Bytes inflating = encode_frame(Bytes(60000, 1), true);
  // Altered after encoding, so the frame's head no longer is what encode_frame wrote for these
  // bytes.
  inflating[1] = 0;
  inflating[2] = 4;
  const Address own = rogue.stream_address();
  // Made anew for each target, as the stream words name the player they are meant for.
  const auto forgeries_for = [&](u32 target) -> std::vector<Bytes> {
    return {
        as_host(message_of(you_are_dead)),
        as_host(message_of(delete_player, host.id)),
        as_host(message_of(delete_player, victim.id)),
        as_host(message_of(delete_player, host.engine().own_machine)),
        as_host(message_of(delete_player, victim.engine().own_machine)),
        as_host(message_of(request_player_reply, victim.id)),
        as_host(phantom),
        as_host(machine),
        as_host(apart),
        encode_stream_data(host.stream_address(), host.id, target, frame_of({8})),
        encode_stream_data(own, victim.id, target, frame_of({5, 'x'})),
        encode_stream_data(own, 12345, target, frame_of({5, 'x'})),
        encode_stream_data(own, rogue.id, target, inflating),
        encode_stream_data(own, rogue.id, target, encode_frame(Bytes(60000, 1), true)),
        encode_stream_data(own, rogue.id, target, Bytes{0, 3, 0, 9, 0, 5}),
        encode_stream_data(own, rogue.id, target, {}),
    };
  };
  for (Machine* target : {&host, &victim}) {
    const u64 secret = secret_toward(rogue, *target);
    // The secret is the rogue's own and right, but the speakers named are the host and the victim,
    // so the secret must not vouch for a borrowed name.
    send_datagram(*target, encode_datagram_data(host.id, victim.id, secret, numbered(1, frame_of({65}))));
    send_datagram(*target, encode_datagram_data(victim.id, host.id, secret, numbered(1, frame_of({65}))));
    for (const Bytes& forgery : forgeries_for(target->id)) {
      send_stream(*target, forgery);
      send_datagram(*target, forgery);
    }
    machines.settle(rogue, *target);
  }
  machines.settle(host, victim);
  machines.settle(victim, host);
  for (Machine* target : {&host, &victim}) {
    EXPECT_THAT(target->heard, IsEmpty());
    // The last four forgeries come under the rogue's own name and fail only as frames. The others
    // are turned away before that. Each is also sent as a datagram, and those copies do not count,
    // or there would be eight.
    EXPECT_EQ(target->connection->packets.traffic.frames_refused, 4u);
    EXPECT_EQ(engine_other_machines(target->engine()).size(), 2u);
    EXPECT_EQ(net_connection_apart(*target->connection), "");
  }
}

TEST_F(HostilePeer, ADatagramIsKnownByASecretThatNoOtherGuestHears) {
  // None at all, the one the rogue itself uses, the one the host uses toward the rogue, and the
  // one for the opposite direction. The last shows that a secret holds for one direction only.
  for (const u64 secret :
       {u64{0}, secret_toward(rogue, victim), secret_toward(host, rogue), secret_toward(victim, host)})
    forge_datagram(secret, 250, {65, 1});
  machines.settle(host, victim);
  EXPECT_THAT(victim.heard, IsEmpty());
  forge_datagram(secret_toward(host, victim), 1, {65, 2});
  machines.settle(host, victim);
  EXPECT_THAT(victim.records(), ElementsAre(Bytes{65, 2}));
}

TEST_F(HostilePeer, DatagramsTellNothingButUnitStatesAndSprays) {
  // The kinds fall while the numbers rise, so none is dropped as overtaken: kind 89 bears number
  // 166 and kind 65 number 190. This is also why 89 is heard before 65.
  for (int kind = 255; kind >= 0; --kind)
    forge_datagram(secret_toward(host, victim), static_cast<u8>(255 - kind), {static_cast<u8>(kind), 0});
  machines.settle(host, victim);
  EXPECT_THAT(victim.records(), ElementsAre(Bytes{89, 0}, Bytes{65, 0}));
}

TEST_F(HostilePeer, ASecondCallerCannotTakeAMachinesPlace) {
  const u8 any[4] = {};
  const auto caller = netgame::sock::connect_stream(any, victim.stream_address());
  const Bytes launch = encode_stream_data(host.stream_address(), host.id, victim.id, frame_of({8}));
  ASSERT_TRUE(machines.until([&] { return send_bytes(caller, launch).value_or(0) > 0; }));
  u8 answer[1];
  // No value means that the connection has ended, so the victim itself must hang up on the caller.
  ASSERT_TRUE(machines.until([&] { return !receive_bytes(caller, answer); }));
  machines.settle(host, victim);
  EXPECT_THAT(victim.heard, IsEmpty());
}

TEST_F(HostilePeer, SilentCallersDoNotKeepPlayersOut) {
  const u8 any[4] = {};
  // Kept here so that the hundred connections stay open, without a word, while the newcomer joins.
  std::vector<netgame::sock::Socket> callers;
  for (int i = 0; i < 100; ++i) {
    callers.push_back(netgame::sock::connect_stream(any, host.stream_address()));
    machines.pump(&rogue);
  }
  machines.settle(machines.join(), host);
  EXPECT_THAT(host.players(Kind::left), IsEmpty());
}

// The room tells everybody in it of each refusal that it hears of.
TEST_F(HostilePeer, AStrangerWhoAsksWithoutEndIsHardlyHeardOf) {
  constexpr std::size_t times = 500;
  const u8 any[4] = {};
  const auto caller = netgame::sock::connect_stream(any, host.stream_address());
  Message wish = message_of(request_player_id);
  wish.sender.port = 7777;
  wish.request.new_machine = true;
  Bytes wishes;
  for (std::size_t i = 0; i < times; ++i) std::ranges::copy(encode_message(wish), std::back_inserter(wishes));
  ASSERT_TRUE(machines.until([&] { return send_bytes(caller, wishes).value_or(0) == wishes.size(); }));
  // Every wish must be answered, and the wait ends when the answers add up to 500 times the size
  // of one refusal. Their content does not matter, so each read may overwrite the last.
  const std::size_t all = times * encode_message(message_of(request_player_reply)).size();
  Bytes answers(all);
  std::size_t read = 0;
  ASSERT_TRUE(machines.until([&] { return (read += receive_bytes(caller, answers).value_or(0)) == all; }));
  // Fewer than 50 entries in the room for 500 wishes.
  EXPECT_LT(host.heard.size(), times / 10);
}

TEST_F(HostilePeer, WhoBreaksWithOneAloneStaysForAll) {
  Message farewell = message_of(delete_player, rogue.engine().own_machine);
  farewell.sender = rogue.stream_address();
  send_stream(victim, encode_message(farewell));
  send_stream(victim, Bytes(64, 0xEE));
  // When the direct connection to the victim ends, the rogue's words for him go by way of the
  // host. He is still in the session, so neither room may hear of a departure.
  ASSERT_TRUE(machines.until([&] { return rogue.engine().links[victim.engine().own_machine].through_host; }));
  machines.settle(rogue, victim);
  machines.settle(victim, rogue);
  for (const Machine* machine : {&host, &victim}) EXPECT_THAT(machine->heard, IsEmpty());

  // The same garbage sent to the host costs the rogue his place, and both rooms hear of it exactly
  // once.
  send_stream(host, Bytes(64, 0xEE));
  ASSERT_TRUE(machines.until([&] { return !host.heard.empty() && !victim.heard.empty(); }));
  machines.settle(host, victim);
  for (const Machine* machine : {&host, &victim}) EXPECT_THAT(machine->players(Kind::left), ElementsAre(rogue.id));
}

TEST_F(HostilePeer, WhoFloodsOneByWayOfTheHostStaysForAll) {
  const Bytes word = encode_stream_data(rogue.stream_address(), rogue.id, victim.id, Bytes{1});
  for (int i = 0; i < 60'000; ++i) send_stream(host, word);
  const u32 rogue_machine = rogue.engine().own_machine;
  victim.stopped = true;  // as while it loads
  // The victim is stopped, so his connection is pumped by hand. The wait also ends if the link is
  // gone, so that a wrong outcome shows in the expectations below instead of in a wait without
  // end.
  ASSERT_TRUE(machines.until([&] {
    net_connection_pump(*victim.connection, 0);
    return engine_congested(victim.engine(), rogue_machine) || !victim.engine().links.contains(rogue_machine);
  }));
  machines.settle(rogue, host);
  victim.stopped = false;
  machines.settle(host, victim);
  for (const Machine* machine : {&host, &victim}) EXPECT_THAT(machine->players(Kind::left), IsEmpty());
}

TEST_F(HostilePeer, NobodyCutsAnotherOffByAWordThroughTheHost) {
  send_stream(host, encode_stream_data(rogue.stream_address(), rogue.id, victim.id, frame_of({5, 'x'})));
  machines.settle(rogue, host);
  // As if a second had gone by, so that what the host does once a second is due at the next pump.
  host.engine().second_ms -= 1000;
  machines.pump();
  // A guest is not reported as out of another's reach merely because a word for him came through
  // the host.
  EXPECT_EQ(host.engine().apart, "");
}

TEST_F(HostilePeer, OvertakenDatagramsAreDropped) {
  // After 5, the 4 is older and the second 5 a repeat, so both are dropped. The 6 is newer and
  // passes.
  for (const u8 number : {5, 4, 5, 6}) forge_datagram(secret_toward(host, victim), number, {65, number});
  machines.settle(host, victim);
  EXPECT_THAT(victim.records(), ElementsAre(Bytes{65, 5}, Bytes{65, 6}));
}

TEST_F(HostilePeer, AJumpOfTheCountShutsNobodyOut) {
  const u64 secret = secret_toward(host, victim);
  // A small step back is an overtaken word, as in the test above, but a leap as wide as from
  // 0x7FFFFFFF to 6 has to be accepted. Otherwise one stray high number would silence the sender
  // for good.
  for (const u32 number : {5u, 0x7FFF'FFFFu, 6u, 0xF000'0000u, 7u, 8u}) {
    Bytes bytes(sizeof number);
    std::memcpy(bytes.data(), &number, sizeof number);
    const Bytes frame = frame_of({65, static_cast<u8>(number)});
    bytes.insert(bytes.end(), frame.begin(), frame.end());
    bytes = encode_datagram_data(host.id, victim.id, secret, bytes);
    engine_on_datagram(victim.engine(), host.engine().config.datagram, bytes.data(), bytes.size(), 0);
  }
  machines.settle(host, victim);
  EXPECT_EQ(victim.records().size(), 6u);
}

// A short message may unpack to a thousand records.
TEST_F(HostilePeer, TheRoomHearsTheOthersWhileOneTalksWithoutEnd) {
  Bytes plain;
  while (plain.size() < max_stream_frame_bytes - 3) append_frame_record(plain, Bytes{201});
  const Bytes endless = encode_stream_data(rogue.stream_address(), rogue.id, host.id, encode_frame(plain, true));
  // The stopped host takes in words only through has_arrived, which pumps by hand. The flood is
  // thus already waiting when the victim speaks.
  host.stopped = true;
  const auto has_arrived = [&](Machine& from) {
    net_connection_pump(*host.connection, 1);
    return host.engine().queues.contains(from.engine().own_machine);
  };
  for (int i = 0; i < 1000; ++i) send_stream(host, endless);
  ASSERT_TRUE(machines.until([&] { return has_arrived(rogue); }));
  victim.say(host.id, {5});
  ASSERT_TRUE(machines.until([&] { return has_arrived(victim); }));

  std::map<u32, int> heard;
  // One pass takes events until the room has no more to give for now. The victim's single word
  // must come in the first pass, although the flood was there before it.
  const auto pass = [&] {
    for (ui::frontend_multiplayer::LobbyEvent event; host.net.receive(host.net.context, &event);)
      ++heard[event.player_id];
  };
  pass();
  EXPECT_EQ(heard[victim.id], 1);
  EXPECT_LE(heard[rogue.id], 100);

  host.net.remove_player(host.net.context, rogue.id);
  heard.clear();
  for (int i = 0; i < 20; ++i) {
    send_stream(host, endless);
    machines.pump();
    pass();
  }
  // The flood goes on after the removal, so a record still let through from the rogue would raise
  // this count.
  EXPECT_EQ(heard[rogue.id], 1) << "only that he is gone";
}

TEST_F(HostilePeer, WhoStopsReadingIsWaitedForAndThenDropped) {
  // 4000 equal bytes would shrink to almost nothing when packed, and the count of unsent bytes
  // below would no longer hold.
  host.connection->packets.compression = false;
  const Bytes large(4000, 70);
  rogue.stopped = true;
  // Half of what may lie unsent, counted in words of 4000 bytes. That much must be kept for one
  // who is slow and reach him in full once he reads again.
  constexpr std::size_t bearable = netgame::sock::max_unsent_bytes / 2 / 4000;
  for (std::size_t i = 0; i < bearable; ++i) host.say(rogue.id, large);
  machines.settle(host, victim);
  rogue.heard.clear();
  rogue.stopped = false;
  machines.settle(host, rogue);
  EXPECT_EQ(rogue.heard.size(), bearable);

  rogue.stopped = true;
  ASSERT_TRUE(machines.until([&] {
    // 400,000 bytes at a time until the host hears something, which must be that the rogue has
    // left.
    for (int i = 0; i < 100; ++i) host.say(rogue.id, large);
    return !host.heard.empty();
  }));
  EXPECT_THAT(host.players(Kind::left), ElementsAre(rogue.id));
  machines.settle(host, victim);
}

// Two engines without sockets, so that the order of arrival is the test's to choose.
TEST(SessionEngine, KeepsWordsThatOvertakeTheHostsNewsAndGivesUpOnASilentHost) {
  const Address host{{10, 0, 0, 1}, 1}, newcomer{{10, 0, 0, 3}, 1};
  const auto begin_joining = [&](Engine& engine) {
    engine_init(engine, {}, {.send_stream = [](void*, const Address&, const u8*, std::size_t) { return true; }});
    engine.found.push_back({{}, host, 0});
    engine_join(engine, {}, 1000);
  };
  Engine engine;
  const auto hear = [&](const Address& from, const Bytes& bytes) {
    engine_on_stream(engine, from, bytes.data(), bytes.size(), 1000);
  };
  begin_joining(engine);
  // Asked at 1000, so this is 14,999 ms later and the engine still waits. One millisecond more
  // makes 15 seconds, and it gives up.
  engine_poll(engine, 15999);
  EXPECT_TRUE(engine.request.waiting);
  engine_poll(engine, 16000);
  EXPECT_EQ(engine.request.result, connection_lost);

  begin_joining(engine);
  Message table = message_of(super_enum_players_reply, 2);
  table.players = {{1, true, host, {}, 1, 1, ""}, {2, true, {}, {}, 1, 2, ""}, {3, false, {}, {}, 0, 2, "Me"}};
  Message machine = message_of(add_forward), player = message_of(create_player);
  machine.announced = {4, true, newcomer, {}, 1, 4, ""};
  player.announced = {5, false, {}, {}, 0, 4, "New"};
  // Player 5 speaks before the host has announced him or his machine 4, so the word has to be kept
  // until both are known.
  hear(newcomer, encode_stream_data(newcomer, 5, 3, Bytes{1}));
  // The same claim from another address. Once the host has named the newcomer's address, this word
  // must be dropped, which the missing third event shows.
  hear({{10, 0, 0, 9}, 1}, encode_stream_data(newcomer, 5, 3, Bytes{2}));
  // The order matters: the table of those present, the engine's own player 3, then the new
  // machine, and last the player on it.
  for (const Message& message : {table, message_of(request_player_reply, 3), machine, player})
    hear(host, encode_message(message));
  EXPECT_EQ(engine_next_event(engine)->name, "New");
  EXPECT_EQ(engine_next_event(engine)->bytes, Bytes{1});
  EXPECT_FALSE(engine_next_event(engine));
}

}  // namespace
}  // namespace zq::test
