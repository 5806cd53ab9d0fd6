// Guests who can't call each other, and who one day can. Without sockets, so that the order of arrival is the test's.
#include <gmock/gmock.h>

#include <array>
#include <random>

#include "netgame/session/engine.h"

namespace zq::test {
namespace {

using namespace netgame::dplay;
using Bytes = std::vector<u8>;

// A host and two guests. Only what one says to another keeps its order.
class Evening {
 public:
  // The last byte of an address is the index in ends_, and the wires are keyed by it. The engines
  // hold pointers into ends_, so an Evening must not be copied or moved.
  explicit Evening(u32 seed) : random_{seed} {
    for (u8 i = 0; i < ends_.size(); ++i) {
      ends_[i].evening = this;
      ends_[i].address = {{10, 0, 0, i}, 1};
      engine_init(ends_[i].engine, {ends_[i].address, {}}, {.context = &ends_[i], .send_stream = send});
    }
    ends_[0].player = engine_host(ends_[0].engine, {}, "", "Ada");
    for (const int guest : {1, 2}) {
      End& end = ends_[guest];
      end.engine.found.push_back({ends_[0].engine.session, ends_[0].address, 0});
      PlayerRequest request;
      request.instance = ends_[0].engine.session.instance;
      request.name = guest == 1 ? "Brian" : "Cleo";
      engine_join(end.engine, request, 0);
      // The second guest asks only after the first has fully joined. The player's number is read
      // after this too, because it comes with the host's answer.
      settle();
      end.player = end.engine.request.player;
    }
  }

  // Each guest tells the other numbers, while time passes and something arrives here and there.
  void talk(int rounds) {
    for (; rounds > 0; --rounds) {
      for (const int guest : {1, 2}) {
        const u16 number = ends_[guest].next++;
        const Bytes word{static_cast<u8>(number), static_cast<u8>(number >> 8)};
        // Noted before it is sent, because send() may lose the word at once and strike it from
        // this list again.
        ends_[guest].said.push_back(number);
        EXPECT_TRUE(engine_send(ends_[guest].engine, ends_[guest].player, ends_[3 - guest].player, word, false));
      }
      // From 0 to 11 arrivals for the two numbers and whatever the engines add, so the wires fill
      // up in some rounds and run dry in others.
      for (int arrivals = static_cast<int>(random_() % 12); arrivals > 0; --arrivals) arrive();
      now_ += 100;
      for (End& end : ends_) engine_poll(end.engine, now_);
    }
  }
  // What arrives may make an engine send more, so this ends only when the engines have nothing
  // left to say.
  void settle() {
    while (!wires_.empty() || !unaware_.empty()) arrive();
  }
  // What is under way between the guests is lost, and what they say there until they notice it.
  void guests_are_cut_off() {
    unaware_ = {1, 2};
    std::erase_if(wires_, [this](const auto& wire) {
      const auto [from, to] = wire.first;
      if (from == 0 || to == 0) return false;
      for (const Bytes& message : wire.second) lose(from, message);
      return true;
    });
  }
  // From many ports, so that he has more than his share.
  void stranger_talks() {
    for (u16 port = 1; port <= 600; ++port) {
      const Address stranger{{10, 0, 0, 9}, port};
      const Bytes word = encode_stream_data(stranger, 12345, 1, Bytes{1});
      for (const int guest : {1, 2}) engine_on_stream(ends_[guest].engine, stranger, word.data(), word.size(), now_);
    }
  }
  // The first guest says something to the second by way of the host, and then, here and there, his last word.
  void first_turns_back_and_forth() {
    const u32 player = ends_[1].player, machine = ends_[1].engine.own_machine;
    // The pairs are the way taken and the speaker named: by way of the host as the player, by way
    // of the host as the machine, then directly as the machine.
    for (const auto& [way, speaker] : {std::pair{0, player}, {0, machine}, {1, machine}}) {
      const Bytes word = encode_stream_data(ends_[way].address, speaker, ends_[2].engine.own_machine, {});
      engine_on_stream(ends_[2].engine, ends_[way].address, word.data(), word.size(), now_);
    }
  }
  // More than the host passes on at once, while both call each other.
  void first_floods_second() {
    now_ += 100;
    for (End& end : ends_) engine_poll(end.engine, now_);
    const Bytes word(60'000);
    for (int i = 0; i < 60; ++i) engine_send(ends_[1].engine, ends_[1].player, ends_[2].player, word, false);
    // The words from the first to the host are delivered first, with all that follows from them,
    // while the other wires are set aside. Their entry is then erased from the saved wires, or the
    // 60 words of 60,000 bytes would arrive twice.
    auto calls = std::exchange(wires_, {{{1, 0}, wires_[{1, 0}]}});
    settle();
    calls.erase({1, 0});
    wires_ = std::move(calls);
    settle();
  }
  void host_loses(int guest) {
    engine_on_stream_closed(ends_[0].engine, ends_[guest].address);
    engine_on_stream_closed(ends_[guest].engine, ends_[0].address);
  }
  void host_quits() {
    engine_leave(ends_[0].engine);
    settle();
  }
  // As if the host had lost the first alone.
  void second_parts_with_first() {
    const Bytes word = encode_message(message_of(you_are_dead));
    engine_on_stream(ends_[1].engine, ends_[2].address, word.data(), word.size(), now_);
  }
  void time_passes(u32 ms) {
    now_ += ms;
    for (End& end : ends_) engine_poll(end.engine, now_);
    settle();
  }
  // The address of the buffer, to be compared later: a copy of the waiting word would lie
  // elsewhere. Something must be waiting, or front() has nothing to give.
  const u8* first_waiting(int end) const { return ends_[end].engine.early.front().bytes.data(); }
  std::size_t known_machines(int end) const { return engine_other_machines(ends_[end].engine).size(); }
  // Takes out the events that are waiting and judges by the last one, so a second call no longer
  // sees them.
  bool session_was_lost(int end) {
    EngineEvent::Kind last{};
    while (const auto event = engine_next_event(ends_[end].engine)) last = event->kind;
    return last == EngineEvent::Kind::session_lost;
  }
  // Words under way to or from the host vanish without being struck from said. A test has to
  // settle before this or forget afterwards, or it would wait for numbers that cannot come.
  void host_dies() {
    std::erase_if(wires_, [](const auto& wire) { return wire.first.first == 0 || wire.first.second == 0; });
    for (const int guest : {1, 2}) engine_on_stream_closed(ends_[guest].engine, ends_[0].address);
  }

  // Call it when nothing is under way. A number still on a wire would be heard later and no longer
  // stand in said.
  void forget_what_was_said() {
    for (const int guest : {1, 2}) {
      while (engine_next_event(ends_[guest].engine)) continue;
      ends_[guest].said.clear();
    }
  }

  // The lists must match number for number, so a word that is lost, doubled or overtaken fails the
  // test.
  void expect_all_heard_in_order() {
    for (const int guest : {1, 2}) {
      std::vector<u16> heard;
      while (const auto event = engine_next_event(ends_[guest].engine))
        if (event->kind == EngineEvent::Kind::data) heard.push_back(number_of(event->bytes));
      EXPECT_EQ(heard, ends_[3 - guest].said);
    }
  }
  const std::string& apart(int guest) const { return ends_[guest].engine.apart; }

  // While this is true, a direct wire between the guests ends in a closed connection and its words
  // go back to the sender.
  bool guests_are_shut_in = true;

 private:
  struct End {
    Evening* evening = nullptr;
    Address address;
    Engine engine;
    u32 player = 0;
    u16 next = 0;
    std::vector<u16> said;  // and not lost
  };

  static u16 number_of(std::span<const u8> word) { return static_cast<u16>(word[0] | word[1] << 8); }

  // A number makes a message of exactly the header and two bytes. Messages of other lengths are
  // the engine's own or the flood, and were not noted in said.
  void lose(int guest, std::span<const u8> message) {
    if (message.size() == stream_header_bytes + 2) std::erase(ends_[guest].said, number_of(message.last(2)));
  }

  // Until both guests have noticed the cut, what they send each other directly is lost, yet the
  // sender is told true. It learns of the cut only when its connection is reported closed.
  static bool send(void* context, const Address& to, const u8* bytes, std::size_t length) {
    const End& end = *static_cast<End*>(context);
    const u8 from = end.address.ip[3];
    if (from != 0 && to.ip[3] != 0 && !end.evening->unaware_.empty())
      end.evening->lose(from, {bytes, length});
    else
      end.evening->wires_[{from, to.ip[3]}].emplace_back(bytes, bytes + length);
    return true;
  }

  void arrive() {
    // Noticing the cut is mixed in among the other arrivals with a chance of one in eight, and is
    // certain once the wires are empty. Guest 2 notices first, as the list is taken from its end.
    if (!unaware_.empty() && (wires_.empty() || random_() % 8 == 0)) {
      const int guest = unaware_.back();
      unaware_.pop_back();
      return engine_on_stream_closed(ends_[guest].engine, ends_[3 - guest].address);
    }
    if (wires_.empty()) return;
    // The wire is picked at random but its oldest message is taken, so order holds between two
    // ends and nowhere else.
    const auto wire = std::next(wires_.begin(), random_() % wires_.size());
    const auto [from, to] = wire->first;
    if (guests_are_shut_in && from != 0 && to != 0) {
      Bytes unsaid;
      for (const Bytes& message : wire->second) unsaid.insert(unsaid.end(), message.begin(), message.end());
      // Erased before the engine is told, since the engine may send in reply and change wires_.
      // The names from and to are copies and outlive the entry.
      wires_.erase(wire);
      return engine_on_stream_closed(ends_[from].engine, ends_[to].address, unsaid);
    }
    const Bytes message = std::move(wire->second.front());
    wire->second.pop_front();
    // An empty wire must not stay in the map: the pick above relies on a message being there, and
    // settle() on an empty map meaning silence.
    if (wire->second.empty()) wires_.erase(wire);
    engine_on_stream(ends_[to].engine, ends_[from].address, message.data(), message.size(), now_);
  }

  std::array<End, 3> ends_;
  std::map<std::pair<u8, u8>, std::deque<Bytes>> wires_;
  std::vector<int> unaware_;  // guests whose connection has ended
  std::mt19937 random_;
  u32 now_ = 0;
};

TEST(Apart, GuestsSpeakDirectlyWheneverTheyCanAndNoWordIsLostOrOvertaken) {
  for (u32 seed = 0; seed < 200; ++seed) {
    SCOPED_TRACE(seed);
    Evening evening{seed};
    evening.talk(30);
    evening.settle();
    for (const int guest : {1, 2}) EXPECT_EQ(evening.apart(guest), "Brian - Cleo");

    evening.guests_are_shut_in = false;
    evening.stranger_talks();
    for (u32 cut = 0; cut < 5; ++cut) {
      // Varies where in the engines' dealings the cut falls. With seed 100 and cut 1 it is 20 +
      // 131 % 117, which is 34 rounds.
      evening.talk(20 + (seed + 31 * cut) % 117);
      evening.guests_are_cut_off();
    }
    for (const int rounds : {150, 10}) {
      evening.talk(rounds);
      evening.settle();
    }
    for (const int guest : {1, 2}) EXPECT_EQ(evening.apart(guest), "");
    evening.host_dies();
    // With the host dead, these words can get through only directly.
    evening.talk(10);
    evening.settle();
    evening.expect_all_heard_in_order();
    if (HasFailure()) return;
  }
}

TEST(Apart, WhoHasSaidTooMuchIsHeardAgain) {
  Evening evening{1};
  evening.talk(99);
  evening.settle();
  evening.guests_are_shut_in = false;
  evening.first_floods_second();
  evening.time_passes(20'000);
  // Also clears away the flood, whose words are not in said and would otherwise be read as
  // numbers.
  evening.forget_what_was_said();
  evening.talk(10);
  evening.settle();
  evening.expect_all_heard_in_order();
}

// Their last words by way of him may be lost with him.
TEST(Apart, GuestsHearEachOtherWhileTheyTurnFromAHostWhoDies) {
  for (u32 seed = 0; seed < 200; ++seed) {
    SCOPED_TRACE(seed);
    Evening evening{seed};
    evening.talk(90);
    evening.guests_are_shut_in = false;
    // Between 10 and 19 rounds of 100 ms after the way is open, so the host dies at different
    // stages of the guests' turning to each other.
    evening.talk(10 + seed % 10);
    evening.host_dies();
    evening.settle();
    evening.forget_what_was_said();
    evening.talk(10);
    evening.settle();
    evening.expect_all_heard_in_order();
    if (HasFailure()) return;
  }
}

TEST(Apart, WhomTheHostHasLostIsLostToAll) {
  Evening evening{1};
  evening.guests_are_shut_in = false;
  evening.time_passes(1000);
  evening.host_loses(1);
  evening.settle();
  EXPECT_EQ(evening.known_machines(2), 2u) << "his last words may be under way";
  for (int second = 0; second < 3; ++second) evening.time_passes(1000);
  EXPECT_EQ(evening.known_machines(2), 1u);
  EXPECT_TRUE(evening.session_was_lost(1)) << "he would play on with the other, or seem to have won";
  EXPECT_FALSE(evening.session_was_lost(0) || evening.session_was_lost(2));
}

TEST(Apart, TheLastOpponentTakesNoVictoryAlong) {
  for (const bool host_says_farewell : {true, false}) {
    Evening evening{1};
    evening.guests_are_shut_in = false;
    evening.time_passes(1000);
    host_says_farewell ? evening.host_quits() : evening.host_dies();
    // A farewell is known as soon as it arrives, while a mere break gets 20 seconds to be taken as
    // final.
    evening.time_passes(host_says_farewell ? 1000 : 20'000);
    evening.second_parts_with_first();
    EXPECT_EQ(evening.known_machines(1), 0u);
    EXPECT_FALSE(evening.session_was_lost(1)) << host_says_farewell;
  }
}

// Else he would hold the other up for as long as he likes.
TEST(Apart, WhoTurnsBackAndForthMakesNobodyCopyWhatWaits) {
  Evening evening{1};
  evening.stranger_talks();
  const u8* waiting = evening.first_waiting(2);
  evening.first_turns_back_and_forth();
  // The same address means that the word that waited was neither copied nor moved to a new buffer.
  EXPECT_EQ(evening.first_waiting(2), waiting);
}

}  // namespace
}  // namespace zq::test
