/*
 * Ties the adapter to one running match and is the way in for queries, commands and command notes.
 * Attaching gives each live unit a lifetime, from which handles are made, and puts the adapter's
 * event hooks in front of those the match had; detaching undoes both. A query is looked up by name
 * in a table and a command is read, checked and then carried out, both against the shared
 * AdapterState. Refusals thrown on the way are turned into a Result here, so they don't reach the
 * caller as exceptions.
 */
#include "control/adapter/match-adapter.h"

#include <algorithm>

#include "control/adapter/command.h"
#include "sim/match-runtime/match-listeners.h"
#include "sim/rules/sight/match-knowledge.h"

namespace zq::app::local_control {
namespace {

// The names callers use, each beside the function that answers it. A new query needs a row here,
// or it is refused as an unknown method.
constexpr struct Query {
  std::string_view method;
  Node (*answer)(AdapterState& adapter, const Node& params);
} queries[] = {
    {"units.get", get_unit},
    {"units.list", list_units},
    {"units.orders", list_orders},
    {"selection.get", get_selection},
    {"catalog.units", list_unit_types},
    {"objectives.list", list_objectives},
    {"events.poll", poll_events},
    {"world.region", terrain_region},
    {"world.movement", movement_region},
    {"world.features", feature_region},
    {"world.build_site", query_build_site},
    {"world.extractor_yield", query_extractor_yield},
};

// What is mapped is known only of the player whose sight the match keeps.
bool views_as(const Match& match, u8 player) {
  return match.world.viewing_player == player && match.knowledge->sight_grid.owner == player;
}
// Stricter than views_as: attaching and giving orders also need the player to be the match's local
// one, while a query needs only the view.
bool plays_as(const Match& match, u8 player) { return match.world.local_player == player && views_as(match, player); }

bool is_serial(u64 number) { return number >= 1 && number <= static_cast<u64>(max_exact_integer); }

void require_object(const Node& params) {
  require_params(params.kind == NodeKind::mapping, "params must be an object.");
}

template <class Work>
Result answer_of(const AdapterState& adapter, Work work) {
  // Work may use adapter.match freely because of this test. Only a Refusal is caught; other
  // exceptions pass through.
  if (!adapter.match) return failure("no_session", "No live local match is attached.");
  try {
    return work();
  } catch (Refusal& refusal) {
    return std::move(refusal.result);
  }
}

}  // namespace

MatchAdapter::MatchAdapter() : state_(std::make_unique<AdapterState>()) {}
MatchAdapter::~MatchAdapter() { detach(); }

bool MatchAdapter::attach(Match* match, u8 player, u64 epoch) {
  AdapterState& adapter = *state_;
  // All refusals come before the state is touched, so a failed attach leaves an earlier attachment
  // as it was.
  if (!match || player >= player_count || !is_serial(epoch) || !plays_as(*match, player)) return false;
  // Attaching again with the same match, player and epoch keeps the lifetimes, and with them the
  // handles already given out. If one of the three differs, the old match must get its hooks back
  // before its pointer is replaced.
  if (match != adapter.match || player != adapter.player || epoch != adapter.epoch) {
    detach();
    adapter.match = match;
    adapter.player = player;
    adapter.epoch = epoch;
    adapter.lifetimes.resize(match->world.unit_count);
    for (u32 slot = 1; slot < adapter.lifetimes.size(); ++slot) {
      if (live_unit(adapter, slot)) begin_lifetime(adapter, static_cast<u16>(slot));
    }
  }
  // Without this test a second attach would store the adapter's own hooks as downstream, and they
  // would call themselves. If others have replaced the hooks since, the adapter goes in front of
  // theirs again.
  if (match->listeners->event_hooks.user != &adapter)
    adapter.downstream = std::exchange(match->listeners->event_hooks, event_hooks(adapter));
  return !adapter.exhausted;
}

void MatchAdapter::detach() {
  AdapterState& adapter = *state_;
  // The hooks are given back only while the adapter's are still in place, so that later ones
  // aren't overwritten. It has to happen before the match and downstream are cleared. A second
  // detach finds no match and restores nothing.
  if (adapter.match && adapter.match->listeners->event_hooks.user == &adapter)
    adapter.match->listeners->event_hooks = adapter.downstream;
  adapter.match = nullptr;
  adapter.epoch = 0;
  adapter.lifetimes.clear();
  adapter.events.clear();
  adapter.downstream = {};
}

bool MatchAdapter::attached() const { return state_->match; }
u64 MatchAdapter::epoch() const { return state_->epoch; }
u8 MatchAdapter::local_player() const { return state_->player; }
sim::match_runtime::EventHooks* MatchAdapter::downstream_hooks() { return &state_->downstream; }

void MatchAdapter::bind_catalog(const data::defs::UnitDefTables* catalog) { state_->catalog = catalog; }
void MatchAdapter::set_spectator(bool spectator) { state_->spectator = spectator; }
void MatchAdapter::set_texts_utf8(bool utf8) { state_->texts_utf8 = utf8; }

Result MatchAdapter::query(std::string_view method, const Node& params) {
  AdapterState& adapter = *state_;
  return answer_of(adapter, [&] {
    require_object(params);
    // Checked on each query, since the viewpoint can change after attaching and the map knowledge
    // would then be another player's.
    require(views_as(*adapter.match, adapter.player), "unsupported_viewpoint",
            "The active viewpoint no longer matches the local player.");
    const Query* query = std::ranges::find(queries, method, &Query::method);
    require(query != std::end(queries), "unknown_method", "The Match adapter does not implement this method.");
    return success(query->answer(adapter, params));
  });
}

Result MatchAdapter::apply(const Node& params) {
  const AdapterState& adapter = *state_;
  return answer_of(adapter, [&] {
    require(!adapter.spectator, "spectator", "A spectator cannot issue gameplay commands.");
    require_object(params);
    require(!adapter.exhausted, "resource_exhausted", "The lifetime or event serial space is exhausted.");
    require(plays_as(*adapter.match, adapter.player), "unsupported_viewpoint",
            "Commands require the actual local viewpoint.");
    const Command command = read_command(adapter, params);
    // The preflight is an argument, so it finishes before give_orders starts; a refusal thrown
    // there leaves no order given.
    return give_orders(adapter, command, preflight(adapter, command));
  });
}

void MatchAdapter::note_command(u64 command_id, u64 applied_tick, const Result& result) {
  AdapterState& adapter = *state_;
  // A command id must be at least 1, while tick 0 is fine. Both are held to the exact-integer
  // limit, which makes the signed casts below lossless.
  if (!adapter.match || adapter.exhausted || !is_serial(command_id)) return;
  if (applied_tick > static_cast<u64>(max_exact_integer)) return;
  Node* event = record_event(adapter, result.failed() ? "command_rejected" : "command_applied", 0);
  // Without a recorded event there is nothing to fill in, and the note is dropped.
  if (!event) return;
  put(*event, "command_id", integer(static_cast<i64>(command_id)));
  put(*event, "applied_tick", integer(static_cast<i64>(applied_tick)));
  put(*event, "error_code", result.failed() ? string(result.code) : null());
}

bool MatchAdapter::owned_units(const Node* handles, std::vector<u16>& slots, Result& error) {
  slots.clear();
  error = answer_of(*state_, [&] {
    require_params(lists_handles(handles), "handles must list 1..64 unit handles.");
    for (const Node& handle : handles->items) {
      const u16 slot = resolve_owned(*state_, &handle).index;
      // Repeats are dropped and the order of first mention is kept: slots 7, 9, 7 give 7, 9. The
      // linear search is cheap because lists_handles caps the list.
      if (std::ranges::count(slots, slot) == 0) slots.push_back(slot);
    }
    return Result{};
  });
  // A bad handle late in the list would otherwise leave the slots before it behind; callers get
  // all of them or none.
  if (error.failed()) slots.clear();
  return !error.failed();
}

}  // namespace zq::app::local_control
