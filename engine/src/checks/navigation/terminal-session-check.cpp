// What the control channel promises around the end of a match, asked of its real dispatch.
#include <cinttypes>
#include <cstdio>

#include "app/core/runtime/runtime.h"
#include "app/match/menus/outcome.h"
#include "app/outside/control/control-state.h"
#include "app/screens/campaign/endgame.h"
#include "checks/navigation/victory-check.h"
#include "checks/reports.h"
#include "sim/match-runtime/contest.h"
#include "sim/match-runtime/match.h"

namespace zq::app {
namespace {

using namespace local_control;

constexpr Requirement require_session{""};

// A game that runs without the channel gets its state for as long as this lives.
class BorrowedChannel {
 public:
  // borrowed_ is set before the body runs make(), while it can still tell whether a channel was
  // there. Asked afterwards, it would be false even for state made here.
  explicit BorrowedChannel(Runtime& runtime) : runtime_(runtime), borrowed_(!runtime.local_control) {
    runtime.local_control.make();
  }
  BorrowedChannel(const BorrowedChannel&) = delete;
  // Only state made by this object is removed; a channel that was already running keeps its own.
  ~BorrowedChannel() {
    if (borrowed_) runtime_.local_control.reset();
  }

  // The sync comes first because the epoch follows the match only when it is synchronized. Read
  // without it, the number could still be that of a match already ended.
  u64 synchronized_epoch() const {
    sync_local_control_match(runtime_);
    return runtime_.local_control.get()->epoch;
  }
  // The caller names the epoch, so that a question can be asked with an outdated one on purpose.
  Result ask(const char* method, u64 epoch) const {
    return handle_local_control(runtime_, {"00000000000000000000000000000001", 1, method, object(), epoch});
  }

 private:
  Runtime& runtime_;
  bool borrowed_;
};

// Every member of `wanted` stands in `document` with the same value.
bool holds(const Node& document, std::initializer_list<Member> wanted) {
  // Values are compared as JSON text, so their kind counts: the string "0" does not equal the
  // number 0. A missing member fails, and members that are not asked for are ignored.
  return std::ranges::all_of(wanted, [&](const Member& member) {
    const Node* there = find(document, member.key);
    return there && compact_json(*there) == compact_json(member.value);
  });
}

}  // namespace

void check_local_control_terminal_session(Runtime& runtime) {
  require_session(outcome_title_shown(runtime) &&
                      runtime.match->contest->outcome == static_cast<i32>(sim::scenario::Outcome::victory),
                  "terminal session check needs the presented scenario victory");
  // Tick and player are copied while the match exists, since the retained result is compared with
  // them after it has ended.
  const u32 tick = local_control_tick(runtime);
  const u8 player = runtime.match->world.local_player;
  const BorrowedChannel channel{runtime};
  // The end of the match must raise the epoch by exactly one: from 4 it has to become 5, and
  // neither stay nor skip to 6.
  const u64 before = channel.synchronized_epoch(), after = before + 1;
  // After the end, the state itself must describe no session, with tick 0 and the new epoch, while
  // last_session alone carries the victory, its tick and its player.
  const auto require_retained = [&](const Node& state) {
    const Node* last = find(state, "last_session");
    require_session(holds(state, {{"kind", string("none")},
                                  {"status", string("none")},
                                  {"outcome", string("ongoing")},
                                  {"tick", integer(0)},
                                  {"epoch", integer(static_cast<i64>(after))}}) &&
                        last &&
                        holds(*last, {{"kind", string("skirmish")},
                                      {"status", string("finished")},
                                      {"outcome", string("victory")},
                                      {"tick", integer(tick)},
                                      {"local_player", integer(player)},
                                      {"mission_index", null()}}),
                    "terminal session check lost the retained victory snapshot");
  };

  // While the match lives, the victory belongs to the current session and last_session must still
  // be null.
  const Result shown = channel.ask("session.state", before);
  require_session(!shown.failed() &&
                      holds(shown.value,
                            {{"outcome", string("victory")}, {"status", string("finished")}, {"last_session", null()}}),
                  "terminal session check lost the active victory");

  keep_finished_match(runtime);
  require_session(channel.synchronized_epoch() == after, "terminal session check changed the teardown epoch contract");
  // The old epoch is passed on purpose: session.state and instance.hello must answer it all the
  // same, so that a client left behind can learn the new one.
  const Result state = channel.ask("session.state", before);
  require_session(!state.failed(), "terminal session state query failed");
  require_retained(state.value);
  const Result hello = channel.ask("instance.hello", before);
  require_session(!hello.failed() && find(hello.value, "state") && holds(hello.value, {{"session", string("none")}}),
                  "terminal session hello query failed");
  require_retained(*find(hello.value, "state"));
  // The two epochs tell two refusals apart. The old one must be turned down as stale, whereas the
  // new one is current and must get as far as finding no session.
  require_session(channel.ask("units.get", before).code == "stale_epoch",
                  "terminal snapshot accepted an old session epoch");
  require_session(channel.ask("units.get", after).code == "no_session",
                  "terminal snapshot exposed released match units");
  require_session(channel.ask("commands.submit", after).code == "no_session",
                  "terminal snapshot accepted gameplay orders");

  // Letting go of the kept result clears last_session but is no second end of a match, so the
  // epoch must stay at `after`.
  release_endgame(runtime);
  const Result released = channel.ask("session.state", after);
  require_session(
      !released.failed() && holds(released.value, {{"last_session", null()}}) && channel.synchronized_epoch() == after,
      "terminal snapshot survived release or changed the session epoch");
  std::printf("terminal session check: retained victory at tick %u, teardown epoch %" PRIu64 " -> %" PRIu64
              ", stale observations and gameplay orders refused\n",
              tick, before, after);
}

}  // namespace zq::app
