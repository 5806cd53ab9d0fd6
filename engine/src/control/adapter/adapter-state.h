// What the parts of the match adapter share: its state, unit handles, and the way to refuse a request.
#pragma once

#include <deque>

#include "control/adapter/match-adapter.h"
#include "data/legacy-defs.h"
#include "data/text-keys.h"
#include "sim/match-runtime/match-listeners.h"
#include "sim/match-runtime/match.h"

namespace zq::app::local_control {

using data::defs::text_of;
using sim::match_runtime::Match;

// Slots are used again at once. A handle names a slot and one of its lifetimes.
struct Lifetime {
  i64 generation = 0;  // 0: the slot has held nothing since the adapter was attached
  u8 owner = 0;        // when it began
  bool live = false;
  i64 contact_id = 0;  // 0 until it has been listed as a radar contact
};

struct AdapterState {
  Match* match = nullptr;
  const data::defs::UnitDefTables* catalog = nullptr;
  u8 player = 0;
  u64 epoch = 0;
  bool spectator = false, texts_utf8 = false;
  i64 event_serial = 0, contact_serial = 0;  // the last ones given out, in any match
  bool exhausted = false;                    // for good: some serial numbers have run out
  sim::match_runtime::EventHooks downstream;
  std::vector<Lifetime> lifetimes;  // by slot
  std::deque<Node> events;          // oldest first

  World& world() const { return match->world; }
};

// Thrown by whatever finds a request wrong; `MatchAdapter` makes it the answer.
struct Refusal {
  Result result;
};
inline void require(bool condition, std::string_view code, std::string_view message) {
  if (!condition) throw Refusal{failure(code, message)};
}
inline void require_params(bool condition, std::string_view message) { require(condition, "invalid_params", message); }

// --- handles.cpp ---

void begin_lifetime(AdapterState& adapter, u16 slot);
Unit* live_unit(const AdapterState& adapter, u32 slot);  // null without one
bool owned(const AdapterState& adapter, const Unit& unit);
bool friendly(const AdapterState& adapter, const Unit& unit);      // own or allied
bool disclosed(const AdapterState& adapter, u32 slot);             // it lives, and is the player's own or in sight
bool disclosed_for_events(const AdapterState& adapter, u32 slot);  // the same, also while it is being removed
Node handle_of(const AdapterState& adapter, u16 slot);             // null outside a lifetime
bool lists_handles(const Node* node);                              // an array of 1 to `max_actors` entries
Unit& resolve(const AdapterState& adapter, const Node* handle);
Unit& resolve_owned(const AdapterState& adapter, const Node* handle);

// --- events.cpp ---

sim::match_runtime::EventHooks event_hooks(AdapterState& adapter);
Node* record_event(AdapterState& adapter, std::string_view kind, u16 slot);  // slot 0: of no unit; null when exhausted
Node poll_events(AdapterState& adapter, const Node& params);

}  // namespace zq::app::local_control
