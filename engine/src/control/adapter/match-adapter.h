// The match adapter: local control's only window on a running match. It tells what the local player may know, and
// gives the orders that the player could give.
#pragma once

#include <memory>
#include <vector>

#include "control/envelope.h"
#include "sim/match-runtime/match-listeners.h"

namespace zq::data::defs {
struct UnitDefTables;
}
namespace zq::sim::match_runtime {
class Match;
struct EventHooks;
}  // namespace zq::sim::match_runtime

namespace zq::app::local_control {

constexpr std::size_t max_actors = 64;  // of one command
constexpr i64 max_page_entries = 256;
constexpr i64 max_terrain_cells = 4096;  // of one request

struct AdapterState;

class MatchAdapter {
 public:
  MatchAdapter();
  ~MatchAdapter();  // detaches: it must not outlive the match

  // Puts its own hooks in front of the match's. Cheap when it is attached like that already. False when `player` is
  // not the one whose orders and view the match has, and when serial numbers have run out.
  bool attach(sim::match_runtime::Match* match, u8 player, u64 epoch);
  void detach();
  bool attached() const;
  u64 epoch() const;
  u8 local_player() const;
  // What the adapter's hooks call afterwards, and what the match gets back in the end. Others may change it.
  sim::match_runtime::EventHooks* downstream_hooks();

  // What the match can't tell.
  void bind_catalog(const data::defs::UnitDefTables* catalog);
  void set_spectator(bool spectator);
  void set_texts_utf8(bool utf8);  // else the game's names are in its code page

  Result query(std::string_view method, const Node& params);
  Result apply(const Node& params);  // between two ticks
  void note_command(u64 command_id, u64 applied_tick, const Result& result);
  // The slots of the player's own units, each once.
  bool owned_units(const Node* handles, std::vector<u16>& slots, Result& error);

 private:
  std::unique_ptr<AdapterState> state_;
};

}  // namespace zq::app::local_control
