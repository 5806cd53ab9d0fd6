// Guests who can't call each other, and who one day can. Without sockets, so that the order of arrival is the test's.
#include <gmock/gmock.h>

#include <array>
#include <numeric>
#include <random>

#include "netgame/session/engine.h"

namespace zq::test {
namespace {

using namespace netgame::dplay;
using Bytes = std::vector<u8>;

// A host and two guests. Only what one says to another keeps its order.
class Evening {
 public:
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
      settle();
      end.player = end.engine.request.player;
    }
  }

  // Each guest tells the other numbers, while time passes and something arrives here and there.
  void talk(int rounds) {
    for (; rounds > 0; --rounds) {
      for (const int guest : {1, 2}) {
        const u8 number = static_cast<u8>(ends_[guest].said++);
        EXPECT_TRUE(
            engine_send(ends_[guest].engine, ends_[guest].player, ends_[3 - guest].player, {&number, 1}, false));
      }
      for (int arrivals = static_cast<int>(random_() % 12); arrivals > 0; --arrivals) arrive();
      now_ += 100;
      for (End& end : ends_) engine_poll(end.engine, now_);
    }
  }
  void settle() {
    while (!wires_.empty()) arrive();
  }
  void host_dies() {
    std::erase_if(wires_, [](const auto& wire) { return wire.first.first == 0 || wire.first.second == 0; });
    for (const int guest : {1, 2}) engine_on_stream_closed(ends_[guest].engine, ends_[0].address);
  }

  void expect_all_heard_in_order() {
    for (const int guest : {1, 2}) {
      Bytes heard, said(ends_[3 - guest].said);
      std::iota(said.begin(), said.end(), u8{0});
      while (const auto event = engine_next_event(ends_[guest].engine))
        if (event->kind == EngineEvent::Kind::data) heard.push_back(event->bytes.at(0));
      ends_[guest].heard.insert(ends_[guest].heard.end(), heard.begin(), heard.end());
      EXPECT_EQ(ends_[guest].heard, said);
    }
  }
  const std::string& apart(int guest) const { return ends_[guest].engine.apart; }

  bool guests_are_shut_in = true;

 private:
  struct End {
    Evening* evening = nullptr;
    Address address;
    Engine engine;
    u32 player = 0;
    std::size_t said = 0;
    Bytes heard;
  };

  static bool send(void* context, const Address& to, const u8* bytes, std::size_t length) {
    const End& end = *static_cast<End*>(context);
    end.evening->wires_[{end.address.ip[3], to.ip[3]}].emplace_back(bytes, bytes + length);
    return true;
  }

  void arrive() {
    if (wires_.empty()) return;
    const auto wire = std::next(wires_.begin(), random_() % wires_.size());
    const auto [from, to] = wire->first;
    if (guests_are_shut_in && from != 0 && to != 0) {
      Bytes unsaid;
      for (const Bytes& message : wire->second) unsaid.insert(unsaid.end(), message.begin(), message.end());
      wires_.erase(wire);
      return engine_on_unreachable(ends_[from].engine, ends_[to].address, unsaid);
    }
    const Bytes message = std::move(wire->second.front());
    wire->second.pop_front();
    if (wire->second.empty()) wires_.erase(wire);
    engine_on_stream(ends_[to].engine, ends_[from].address, message.data(), message.size(), now_);
  }

  std::array<End, 3> ends_;
  std::map<std::pair<u8, u8>, std::deque<Bytes>> wires_;
  std::mt19937 random_;
  u32 now_ = 0;
};

TEST(Apart, GuestsSpeakDirectlyOnceTheyCanAndNoWordIsLostOrOvertaken) {
  for (u32 seed = 0; seed < 200; ++seed) {
    SCOPED_TRACE(seed);
    Evening evening{seed};
    evening.talk(30);
    evening.settle();
    for (const int guest : {1, 2}) EXPECT_EQ(evening.apart(guest), "Brian - Cleo");

    evening.guests_are_shut_in = false;
    for (const int rounds : {150, 10}) {
      evening.talk(rounds);
      evening.settle();
    }
    for (const int guest : {1, 2}) EXPECT_EQ(evening.apart(guest), "");
    evening.host_dies();
    evening.talk(10);
    evening.settle();
    evening.expect_all_heard_in_order();
    if (HasFailure()) return;
  }
}

}  // namespace
}  // namespace zq::test
