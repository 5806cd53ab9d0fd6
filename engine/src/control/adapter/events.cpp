// The event feed: what happened before the player's eyes, numbered, for a client to fetch at its own pace.
#include "control/adapter/adapter-state.h"
#include "control/adapter/encodings.h"
#include "sim/match-runtime/match-listeners.h"
#include "sim/match-runtime/match-outcome.h"

namespace zq::app::local_control {
namespace {

using sim::match_runtime::EventHooks;

// When the feed is full, each new event pushes out the oldest one.
constexpr std::size_t max_events = 4096;

AdapterState& adapter_of(void* user) { return *static_cast<AdapterState*>(user); }

// Null means that nothing was recorded, either because the player may not know of the unit or
// because the numbers have run out. Callers that add members must test for it.
Node* record_if_disclosed(AdapterState& adapter, std::string_view kind, u16 slot) {
  return disclosed_for_events(adapter, slot) ? record_event(adapter, kind, slot) : nullptr;
}

// Hands an event to the listener that `downstream` holds, with that listener's own user pointer.
// It is called whether or not the event was recorded, so what the player can't see still reaches
// that listener.
template <auto hook, class... Arguments>
void pass_on(void* user, Arguments&&... arguments) {
  const EventHooks& next = adapter_of(user).downstream;
  if (next.*hook) (next.*hook)(next.user, arguments...);
}

void unit_created(void* user, World& world, u16 slot) {
  // The lifetime must begin before the event is recorded, or the event would carry no handle for
  // the new unit.
  begin_lifetime(adapter_of(user), slot);
  record_if_disclosed(adapter_of(user), "unit_created", slot);
  pass_on<&EventHooks::unit_created>(user, world, slot);
}

void unit_finished(void* user, World& world, u16 slot, u16 builder) {
  record_if_disclosed(adapter_of(user), "unit_finished", slot);
  pass_on<&EventHooks::unit_finished>(user, world, slot, builder);
}

// Shots aren't recorded. This hook and the next exist so that the downstream listener goes on
// hearing of them.
void shot_placed(void* user, World& world, Projectile& shot, sim::match_runtime::ShotSource source,
                 const FixedVec3* aim, u16 target) {
  pass_on<&EventHooks::shot_placed>(user, world, shot, source, aim, target);
}

void shot_detonated(void* user, World& world, Projectile& shot, sim::unit_spawn::Slot* hit) {
  pass_on<&EventHooks::shot_detonated>(user, world, shot, hit);
}

void unit_damaged(void* user, World& world, u16 slot, u16 source, i16 amount, u8 kind) {
  AdapterState& adapter = adapter_of(user);
  if (Node* event = record_if_disclosed(adapter, "unit_damaged", slot)) {
    put(*event, "amount", integer(amount));
    put(*event, "damage_kind", integer(kind));
    // The victim may be in sight while the source isn't; the event then says null and doesn't give
    // the source away.
    put(*event, "source", disclosed_for_events(adapter, source) ? handle_of(adapter, source) : null());
  }
  pass_on<&EventHooks::unit_damaged>(user, world, slot, source, amount, kind);
}

void unit_died(void* user, World& world, u16 slot, const sim::match_runtime::KillOutcome& outcome, bool elsewhere) {
  AdapterState& adapter = adapter_of(user);
  // Recorded while the lifetime still runs, because `handle_of` gives null once `live` is false.
  record_if_disclosed(adapter, "unit_died", slot);
  if (slot < adapter.lifetimes.size()) adapter.lifetimes[slot].live = false;
  pass_on<&EventHooks::unit_died>(user, world, slot, outcome, elsewhere);
}

}  // namespace

EventHooks event_hooks(AdapterState& adapter) {
  // The functions stand in the order of the members of `EventHooks`. The hooks keep the address of
  // the adapter, so it must not move or end while they are attached.
  return {&adapter, unit_created, unit_finished, shot_placed, shot_detonated, unit_damaged, unit_died};
}

Node* record_event(AdapterState& adapter, std::string_view kind, u16 slot) {
  // Numbers stop where a client could no longer read them exactly. From then on nothing is
  // recorded, and `exhausted` stays set.
  if (adapter.event_serial == max_exact_integer) {
    adapter.exhausted = true;
    return nullptr;
  }
  if (adapter.events.size() == max_events) adapter.events.pop_front();
  // Counts up before use, so the first event is number 1, and a client that starts with `after` 0
  // misses none.
  Node& event = adapter.events.emplace_back(object({{"sequence", integer(++adapter.event_serial)},
                                                    {"tick", integer(static_cast<u32>(adapter.world().game_tick))},
                                                    {"kind", string(kind)}}));
  if (slot != 0) put(event, "handle", handle_of(adapter, slot));
  // The pointer holds until the event is dropped from the front; adding to the end of a deque
  // doesn't move the others.
  return &event;
}

// Fetching removes nothing, so a client can repeat a request with the same cursor.
Node poll_events(AdapterState& adapter, const Node& params) {
  const auto after = integer_within(params, "after", 0, max_exact_integer, 0);
  const auto limit = integer_within(params, "limit", 1, max_page_entries, max_page_entries);
  require_params(after && limit, "Invalid event cursor or limit.");

  // The queue holds the latest numbers without a hole.
  const i64 earliest = adapter.event_serial + 1 - std::ssize(adapter.events);
  // With 5000 events numbered and 4096 held, the earliest is 905. A client that asks after 100
  // with limit 10 gets 905 to 914, with `gap` set because 101 to 904 are gone, and `truncated`
  // because more follow.
  const i64 first = std::max(*after + 1, earliest), last = std::min(first + *limit - 1, adapter.event_serial);
  Node events = array();
  for (i64 sequence = first; sequence <= last; ++sequence) {
    append(events, adapter.events[static_cast<std::size_t>(sequence - earliest)]);
  }
  // When there is nothing new, `next_sequence` repeats the client's cursor, so it can always be
  // sent back as the next `after`.
  return object({{"events", std::move(events)},
                 {"earliest_sequence", integer(std::min(earliest, max_exact_integer))},
                 {"next_sequence", integer(first <= last ? last : *after)},
                 {"gap", boolean(*after < earliest - 1)},
                 {"truncated", boolean(last < adapter.event_serial)}});
}

}  // namespace zq::app::local_control
