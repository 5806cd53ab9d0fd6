// The relay client against a server that says what the test tells it to.
#include <dlfcn.h>
#include <gmock/gmock.h>
#include <netdb.h>

#include <thread>

#include "network/relay/base64.h"
#include "network/rooms/online-json.h"
#include "support/online/quic-server.h"
#include "support/places.h"
#include "waiting.h"

namespace {
// Where "moving.test" is: at the port that is asked for, at another, or nowhere.
std::atomic<int> moved_to = 0;
// Not a port, so it cannot be mistaken for one; 0 already means the port that was asked for.
constexpr int nowhere = -1;
}  // namespace

// Defined in the test program with C linkage, this takes the place of the system's function for
// whatever in the program looks up a name. Two names are answered here and the others are passed
// on unchanged.
extern "C" int getaddrinfo(const char* name, const char* port, const addrinfo* wanted, addrinfo** found) {
  // RTLD_NEXT finds the next definition after this one. Calling getaddrinfo by its name here would
  // only call this function again.
  static const auto system = reinterpret_cast<decltype(&getaddrinfo)>(dlsym(RTLD_NEXT, "getaddrinfo"));
  if (name && std::string_view{name} == "nowhere.test") return EAI_NONAME;  // and no name server is asked
  if (!name || std::string_view{name} != "moving.test") return system(name, port, wanted, found);
  // With AI_NUMERICHOST only a written address may succeed. This is a name, so the refusal is what
  // the system would give too.
  if (moved_to == nowhere || (wanted->ai_flags & AI_NUMERICHOST)) return EAI_NONAME;
  // The temporary string lives until the whole call is over, so its c_str() holds for as long as
  // the system reads it.
  return system("127.0.0.1", moved_to == 0 ? port : std::to_string(moved_to).c_str(), wanted, found);
}

namespace zq::test {
namespace {

using namespace kry::network;
using namespace std::chrono_literals;
using testing::ElementsAre;

const std::string welcome = R"({"type":"welcome","participantId":7})";

// The members are pasted in as raw JSON after the participants and a comma, so they must not be
// empty, and a test can put in values that are out of range. Participant 7, the client itself, is
// the host.
std::string room(const std::string& members) {
  return R"({"type":"room","room":{"host":7,"participants":[{"id":7,"name":"A","admitted":true,"ready":false,)"
         R"("connected":true,"spectator":false}],)" +
         members + "}}";
}

// The payload is pasted in as it is, so a test can also send text that is not base64. The default
// is the single byte 'f'.
std::string delivery(u64 number, const std::string& payload = "Zg==") {
  return R"({"type":"data","sender":2,"delivery":)" + std::to_string(number) + R"(,"payload":")" + payload + "\"}";
}

// Made once and kept, so that the bundle written for a client and the certificates signed for the
// servers have the same root.
const Certificate& root() {
  static const Certificate made = make_authority("Root");
  return made;
}

// A client and a server driven in turn from the test, on a clock the test moves. The order of the
// members matters: the client is built from the folder, the clock and the server's port, and so
// must come after them; it is also destroyed before them.
struct Scene {
  TemporaryFolder folder;
  TestClock clock;
  QuicServer server;
  QuicServer::Peer* peer = nullptr;
  bool server_runs = true;
  std::vector<json::Node> heard;
  std::vector<std::vector<u8>> delivered, datagrams;
  int notices = 0;
  RelayClient client;

  explicit Scene(const Certificate& certificate = make_certificate(&root()), const std::string& host = "127.0.0.1")
      : server{certificate, 0, clock.reader()},
        client{{host, server.port(), write_bundle(folder / "roots.pem", root()), "room", 7, "token", "print", ""},
               {.on_delivery =
                    [this](u32, std::span<const u8> payload, bool) {
                      // A span owns nothing, so the bytes are copied, and that before the pump
                      // below enters the client again.
                      delivered.emplace_back(payload.begin(), payload.end());
                      client.pump(0);  // as the room panel's timer might
                    },
                .on_room = {},
                .on_departed = {},
                .on_notice = [this] { ++notices; }},
               clock.reader()} {
    // Whoever spoke last is the peer, so after a reconnect tell() talks to the new connection as
    // soon as its first frame is in.
    server.on_frame = [this](QuicServer::Peer& from, const std::string& text) {
      peer = &from;
      heard.push_back(json::parse(text, max_frame_text_bytes));
    };
    server.on_datagram = [this](QuicServer::Peer&, std::span<const u8> bytes) {
      datagrams.emplace_back(bytes.begin(), bytes.end());
    };
    // The end of an old connection may be noticed after the new one has spoken, and must not wipe
    // out the new peer.
    server.on_end = [this](QuicServer::Peer& ended) { peer = peer == &ended ? nullptr : peer; };
    client.connect();
  }

  // One step: time moves, the client acts, then the server reads and answers, and the client meets
  // the answer in a later step. With server_runs false the client's packets go unanswered while
  // its time goes on.
  void pump(std::chrono::milliseconds step = 1ms) {
    clock.advance(step);
    client.pump(0);
    if (!server_runs) return;
    server.receive();
    server.send();
  }
  template <class Done>
  [[nodiscard]] bool until(Done done) {
    // A failed client ends the wait early, since nothing more would come of it. The second done()
    // then decides: waiting for the failure itself succeeds, waiting for something else does not.
    return pump_until([&] { pump(); }, [&] { return done() || client.state() == RelayState::failed; }) && done();
  }
  [[nodiscard]] bool until_heard(std::string_view type, std::size_t count = 1) {
    // The empty key serves only to count: numbers() adds an entry for each message of the type,
    // whether or not it finds a number there.
    return until([&] { return numbers(type, "").size() >= count; });
  }
  std::string failure() {
    EXPECT_TRUE(until([&] { return client.state() == RelayState::failed; }));
    return client.error();
  }
  // Returns when the client has taken them all in.
  void tell(const std::vector<std::string>& texts) {
    // There is nobody to talk to until the client's first frame has arrived and on_frame has noted
    // its sender.
    ASSERT_TRUE(until([&] { return peer != nullptr; }));
    for (const auto& text : texts) peer->say(text);
    // The closing mark. The client answers it by calling on_notice, and as it comes last on the
    // same stream, whatever was said before has been taken in by then.
    peer->say(R"({"type":"command_error"})");
    const int before = notices;
    // The result is dropped on purpose: many tests say something that makes the client fail, and
    // then the mark is never noticed.
    static_cast<void>(until([&] { return notices > before; }));
  }
  // The values of one key over the messages of one type, in the order they were heard. A message
  // without that key still gets its entry, which until_heard relies on.
  std::vector<u64> numbers(std::string_view type, std::string_view key) const {
    std::vector<u64> all;
    for (const auto& message : heard)
      if (json::text(message, "type") == type) json::integer(message, key, all.emplace_back());
    return all;
  }
};

// Each certificate meets a client whose bundle holds root() alone. The hello is heard only where
// the client accepts the certificate; elsewhere it must fail with the one text for a handshake
// that did not validate.
TEST(RelayClient, TrustsOnlyItsBundleForThatNameAndTime) {
  const Certificate stranger = make_authority("Other root"), middle = make_authority("Middle", &root());
  Certificate without_chain = make_certificate(&middle);
  // The server now presents its own certificate without the middle one, and a client that knows
  // only the root cannot link the two.
  without_chain.chain_pem = without_chain.pem;
  const struct {
    const char* what;
    Certificate certificate;
    bool trusted;
    const char* host = "127.0.0.1";
  } cases[] = {
      {"a host name", make_certificate(&root()), true, "localhost"},
      {"a chain", make_certificate(&middle), true},
      {"a broken chain", without_chain, false},
      {"another root", make_certificate(&stranger), false},
      {"another name", make_certificate(&root(), {.names = {"127.0.0.2", "example.test"}}), false},
      {"expired", make_certificate(&root(), {.valid_from = -9h, .valid_until = -2h}), false},
      {"not yet valid", make_certificate(&root(), {.valid_from = 2h}), false},
      {"a client's", make_certificate(&root(), {.for_server = false}), false},
  };
  for (const auto& c : cases) {
    Scene scene{c.certificate, c.host};
    EXPECT_EQ(scene.until_heard("hello"), c.trusted) << c.what;
    EXPECT_EQ(scene.client.error(), c.trusted ? "" : "Online certificate or TLS handshake validation failed") << c.what;
  }
}

TEST(RelayClient, SaysWhyItCannotConnect) {
  Scene other_protocol;
  // Early enough, though the client has begun to connect: the server reads nothing before the
  // first pump.
  other_protocol.server.protocol = "kry-relay/2";
  EXPECT_EQ(other_protocol.failure(), "Online server negotiated a different protocol");
  // Not even a hello was said, so the client checks the protocol before it tells the server
  // anything.
  EXPECT_TRUE(other_protocol.heard.empty());

  Scene silent;
  silent.server_runs = false;
  // After 7 seconds the client still waits and after 11 it has given up, so the limit for a
  // handshake lies between.
  silent.pump(7s);
  EXPECT_EQ(silent.client.state(), RelayState::connecting);
  silent.pump(4s);
  EXPECT_EQ(silent.client.error(), "Online TLS handshake or authentication failed");

  // For an address a missing trust bundle is found within connect(), which returns false. For a
  // name, as below, connect() returns true and the failure shows in a later pump.
  RelayClient trustless{{"127.0.0.1", 9, "", "", 1, "", "", ""}, {}};
  EXPECT_FALSE(trustless.connect());
  EXPECT_EQ(trustless.error(), "Cannot load online certificate trust bundle");

  RelayClient nameless{{"nowhere.test", 9, "", "", 1, "", "", ""}, {}};
  EXPECT_TRUE(nameless.connect()) << "whoever knows names may take his time";
  EXPECT_TRUE(pump_until([&] { nameless.pump(1); }, [&] { return nameless.state() == RelayState::failed; }));
  EXPECT_EQ(nameless.error(), "Cannot resolve online server");
}

// Each row is said to a fresh client, and an empty text means the session must survive it. The
// large numbers catch values cut short: 65543 is 65536 + 7 and would pass for participant 7 in 16
// bits, 65538 for participant 2, and 4294967296 would become 0 in 32 bits. A delivery with a bad
// payload still counts in the sequence, or the later delivery 4 would be a gap.
TEST(RelayClient, FailsOnBadMessagesWithTheirTexts) {
  const struct {
    std::vector<std::string> said;
    const char* text;
  } cases[] = {
      {{"[1]"}, "Invalid bounded online JSON document"},
      {{R"({"type":""})"}, "Invalid online control frame"},
      {{welcome, ""}, "Invalid online frame length"},
      {{delivery(1)}, "Online server sent unauthenticated session data"},
      {{welcome, welcome}, "Online session cannot be reconciled"},
      {{R"({"type":"welcome","participantId":65543})"}, "Online session cannot be reconciled"},
      {{R"({"type":"welcome","participantId":7,"sequence":1})"}, "Online session cannot be reconciled"},
      {{R"({"type":"welcome","participantId":7,"delivery":1})"}, "Online session cannot be reconciled"},
      {{welcome, R"({"type":"accepted","sequence":1})"}, "Invalid online input acknowledgement"},
      {{welcome, R"({"type":"accepted","sequence":0.0})"}, "Invalid online input acknowledgement"},
      {{welcome, delivery(0)}, "Invalid online delivery"},
      {{welcome, R"({"type":"data","sender":7,"delivery":1,"payload":"Zg=="})"}, "Invalid online delivery"},
      {{welcome, R"({"type":"data","sender":65538,"delivery":1,"payload":"Zg=="})"}, "Invalid online delivery"},
      {{welcome, delivery(2)}, "Online delivery sequence gap"},
      {{welcome, delivery(1, "Zh=="), delivery(2, ""), delivery(3, std::string(87384, 'A')), delivery(4)}, ""},
      {{welcome, R"({"type":"room","room":{"host":1,"participants":[]}})"}, "Invalid online room state"},
      {{welcome, room(R"("state":"lobby","epoch":-1)")}, "Invalid online room state"},
      {{welcome, room(R"("state":"paused","catchupTick":4294967296)")}, "Invalid online recovery tick fence"},
      {{welcome, room(R"("state":"over")")}, "Online room has ended"},
      {{welcome, R"({"type":"drained","epoch":1})"}, "Invalid online recovery barrier"},
      {{welcome, R"({"type":"departed","participantId":0})"}, "Invalid online departure"},
      {{welcome, R"({"type":"departed","participantId":7})"}, "This participant has left the online room"},
      {{welcome, R"({"type":"error"})"}, "Online server rejected the session or recovery request"},
      {{welcome, R"({"type":"error","reason":"catch-up exceeds 120 tick limit"})"},
       "Recovery exceeds the 120-tick catch-up limit"},
      {{welcome, R"({"type":"weather"})"}, ""},
  };
  for (const auto& c : cases) {
    Scene scene;
    scene.tell(c.said);
    // Some of the texts are tens of thousands of characters long, so only the start is shown.
    EXPECT_EQ(scene.client.error(), c.text) << c.said.back().substr(0, 200);
  }
}

// Delivery 2 comes twice: it is acknowledged both times, so that a server which missed the first
// answer can stop, but handed on once. That makes four acks for three deliveries.
TEST(RelayClient, TakesABurstOfDeliveriesOnceEach) {
  Scene scene;
  scene.tell({welcome, delivery(1), delivery(2), delivery(2), delivery(3)});
  ASSERT_TRUE(scene.until_heard("ack", 4));
  EXPECT_THAT(scene.numbers("ack", "delivery"), ElementsAre(1, 2, 2, 3));
  // Three bursts of 2000 carry the numbers 4 to 6003. With the four acks from before that makes
  // 6004, and 6003 deliveries.
  for (u64 next = 4; next < 6004;) {  // the second and third burst meet a wide congestion window
    std::vector<std::string> burst;
    while (burst.size() < 2000) burst.push_back(delivery(next++));
    scene.tell(burst);
  }
  EXPECT_TRUE(scene.until_heard("ack", 6004)) << scene.client.error();
  EXPECT_EQ(scene.delivered.size(), 6003u);
}

TEST(RelayClient, CarriesDatagramsAndCommands) {
  Scene scene;
  // Before the welcome no command is taken.
  EXPECT_FALSE(scene.client.control(R"({"type":"chat"})"));
  scene.tell({welcome});
  // This notice comes from the command_error with which tell() ends.
  EXPECT_EQ(scene.client.notice(), "The room command is unavailable in its current state.");
  // A well-formed message of a type that is not a room command is refused with false, while text
  // that is not JSON throws.
  EXPECT_FALSE(scene.client.control(R"({"type":"data"})"));
  EXPECT_THROW(scene.client.control("chat"), std::runtime_error);
  EXPECT_TRUE(scene.client.control(R"({"type":"chat"})"));
  EXPECT_EQ(scene.client.notice(), "");

  // The header takes 13 bytes, so 1187 is the longest payload for a datagram of 1200.
  const std::vector<u8> full(1187, 'x');
  EXPECT_FALSE(scene.client.send(2, std::vector<u8>(1188), false) || scene.client.send(65536, full, false));
  EXPECT_TRUE(scene.client.send(300, full, false));
  ASSERT_TRUE(scene.until([&] { return !scene.datagrams.empty(); }));
  // The kind in one byte, the participant in four with the highest first (1 * 256 + 44 = 300), the
  // number 1 in eight, then the payload.
  EXPECT_THAT(std::span{scene.datagrams[0]}.first(14), ElementsAre(1, 0, 0, 1, 44, 0, 0, 0, 0, 0, 0, 0, 1, 'x'));

  // A different kind, sender 0, the client's own number and an empty payload must be dropped; only
  // the last one is good. It has the same sender and number as the empty one, which therefore must
  // not have used the number up.
  auto other_kind = relay_datagram(2, 1, full);
  other_kind[0] = 2;
  for (const auto& bytes : {other_kind, relay_datagram(0, 1, full), relay_datagram(7, 1, full),
                            relay_datagram(2, 1, {}), relay_datagram(2, 1, full)})
    scene.peer->link->send_datagram(bytes);
  // Nothing is said but the closing mark, which runs both sides until the client has read this
  // far.
  scene.tell({});
  EXPECT_THAT(scene.delivered, ElementsAre(full));

  scene.pump(2s);
  EXPECT_TRUE(scene.until_heard("ping"));
  scene.client.close();
  // close() alone does not bring the leave across; the pumps that follow do.
  EXPECT_TRUE(scene.until_heard("leave"));
}

// Follows the numbers 1 to 5 across a reconnect: 1 to 3 are sent before it, 4 while the link is
// away, and 5 after the welcome but before the room's state is known.
TEST(RelayClient, SendsAgainInOrderWhatALostConnectionLeftUnaccepted) {
  Scene scene;
  const u8 payload[] = {1};
  scene.tell({welcome, room(R"("state":"playing")"), delivery(1)});
  for (int i = 0; i < 3; ++i) scene.client.send(2, payload, true);
  ASSERT_TRUE(scene.until_heard("data", 3));
  scene.client.reconnect();
  EXPECT_EQ(scene.client.state(), RelayState::recovering);
  // What must arrive is kept for later even without a link; a datagram would be out of date and is
  // refused.
  EXPECT_TRUE(scene.client.send(2, payload, true));
  EXPECT_FALSE(scene.client.send(2, payload, false));
  ASSERT_TRUE(scene.until_heard("hello", 2));
  // The server has accepted number 1 only, so 2 to 4 are still owed.
  scene.tell({R"({"type":"welcome","participantId":7,"sequence":1})"});
  EXPECT_TRUE(scene.client.send(2, payload, true));
  // The room's state brings the epoch that the repeated messages must carry, so they go out only
  // after it.
  scene.tell({room(R"("state":"paused","epoch":3)")});
  ASSERT_TRUE(scene.until_heard("recovery_data", 4));
  EXPECT_THAT(scene.numbers("recovery_data", "sequence"), ElementsAre(2, 3, 4, 5));
  EXPECT_THAT(scene.numbers("recovery_data", "epoch"), testing::Each(3));
  // Delivery 1 is acknowledged when it comes and once more on the new connection, in case the
  // first answer was lost.
  EXPECT_THAT(scene.numbers("ack", "delivery"), ElementsAre(1, 1));
}

TEST(RelayClient, FindsARelayThatHasMoved) {
  const Certificate certificate = make_certificate(&root(), {.names = {"moving.test"}});
  // The variable outlives a test, so it is set back before the client looks the name up.
  moved_to = 0;
  Scene scene{certificate, "moving.test"};
  scene.tell({welcome, room(R"("state":"playing")")});
  moved_to = nowhere;
  scene.client.reconnect();
  ASSERT_TRUE(scene.until_heard("hello", 2)) << "without an answer it is where it was";
  scene.tell({welcome, room(R"("state":"playing")")});

  // The same certificate and clock, so that the client accepts this server as readily as the
  // first.
  QuicServer elsewhere{certificate, 0, scene.clock.reader()};
  bool found = false;
  elsewhere.on_frame = [&](QuicServer::Peer&, const std::string&) { found = true; };
  moved_to = elsewhere.port();
  // The old place falls silent, so the hello can be heard only if the client asks for the name
  // again and follows it.
  scene.server_runs = false;
  scene.client.reconnect();
  // Scene pumps only its own server, so the new one is served from within the condition. With the
  // 1 ms of pump() a round takes 10 ms of the client's time.
  EXPECT_TRUE(scene.until([&] {
    elsewhere.receive();
    elsewhere.send();
    scene.clock.advance(9ms);
    std::this_thread::sleep_for(1ms);  // who looks names up keeps no test's time
    return found;
  }));
}

TEST(RelayClient, PassesTheRecoveryBarrier) {
  const std::string digest(64, 'c');
  // The pause is at tick 300 and at most 120 ticks may be caught up: 299 lies before the pause,
  // 420 is the last that is allowed, 421 is one too many.
  for (const int target : {299, 420, 421}) {
    Scene scene;
    scene.tell({welcome, room(R"("state":"paused","epoch":1)")});
    scene.client.acknowledge_pause(300);
    // Only the first tick counts within an epoch; the acks heard further down are 300 and 420,
    // without 301.
    scene.client.acknowledge_pause(301);
    // No proof is taken before the server has named the tick to reach and said that everything is
    // drained.
    EXPECT_FALSE(scene.client.submit_recovery_proof(300, digest));
    scene.tell({R"({"type":"frozen","epoch":1,"catchupTick":)" + std::to_string(target) + "}",
                R"({"type":"drained","epoch":1})"});
    EXPECT_EQ(scene.client.error(), target == 420 ? "" : "Invalid online recovery tick fence");
    if (target != 420) continue;

    const u64 revision = scene.client.recovery_revision();
    scene.tell({delivery(1)});
    // A delivery after the barrier changes what the checkpoint rests on: the revision rises and
    // the proof is refused until the server says drained again.
    EXPECT_GT(scene.client.recovery_revision(), revision);
    EXPECT_FALSE(scene.client.submit_recovery_proof(420, digest));
    scene.tell({R"({"type":"drained","epoch":1})"});
    // A digest has 64 characters; one less is refused and does not spend the attempt.
    EXPECT_FALSE(scene.client.submit_recovery_proof(420, digest.substr(1)));
    EXPECT_TRUE(scene.client.submit_recovery_proof(420, digest));
    // A new epoch undoes the freeze, and the pause has to be acknowledged again with its own tick.
    scene.tell({room(R"("state":"paused","epoch":2)")});
    EXPECT_FALSE(scene.client.frozen());
    scene.client.acknowledge_pause(420);
    ASSERT_TRUE(scene.until_heard("pause_ack", 2));
    EXPECT_THAT(scene.numbers("pause_ack", "tick"), ElementsAre(300, 420));
    scene.tell({room(R"("state":"playing","epoch":2)")});
    EXPECT_EQ(scene.client.state(), RelayState::joined);
  }
}

TEST(RelayClient, GivesUpAfterSixtySecondsWithoutALink) {
  Scene scene;
  scene.tell({welcome});
  scene.server_runs = false;
  // Long enough without an answer for the link to be given up, and the sixty seconds begin here.
  scene.pump(9s);
  for (int second = 0; second < 60; ++second) {
    // Looked at before each second passes, so the client must still be trying after 59 of them and
    // fail with the sixtieth.
    ASSERT_EQ(scene.client.state(), RelayState::recovering) << second;
    scene.pump(1s);
  }
  EXPECT_EQ(scene.client.error(), "Online recovery timed out after 60 seconds; the match cannot continue safely");
}

}  // namespace
}  // namespace zq::test
