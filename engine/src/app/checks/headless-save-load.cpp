/*
 * Runs a match without a window, taken from a saved game or, with no file named, from the
 * benchmark skirmish, and steps it for the asked number of ticks. On the way it saves the match
 * once, if the options ask for it. At the end it prints orders by kind, units by type and a digest
 * of the world. A failed load or save ends the run by an exception, while an error inside a tick
 * goes to the match's own error report.
 */
#include "app/checks/headless-save-load.h"

#include <algorithm>
#include <cstdio>
#include <map>
#include <stdexcept>
#include <string>

#include "app/checks/headless-match.h"
#include "app/runtime/match-clock.h"
#include "app/runtime/runtime.h"
#include "app/saves/load-match.h"
#include "app/saves/save-load-state.h"
#include "app/saves/save-match.h"
#include "app/services/game-code-services.h"
#include "app/startup/text-paths.h"
#include "data/legacy-defs.h"
#include "data/mission-types.h"
#include "data/persist/persist-records.h"
#include "sim/match-runtime/match.h"

namespace zq::app {
namespace {

void start(Runtime& runtime) {
  const std::string& file = runtime.options.load_file;
  if (file.empty()) return start_benchmark_skirmish(runtime);
  if (!load_saved_game(runtime, path_from_utf8(file))) {
    throw std::runtime_error("saved game did not load: " + runtime.state.status_text);
  }
  std::printf("saveload: %s; restore failures %u\n", runtime.state.status_text.c_str(),
              runtime.save_load.make().restore_failures);
}

// True once the match has been saved.
bool save_when_due(Runtime& runtime) {
  const Options& options = runtime.options;
  const u32 tick = match_clock(runtime).timing.tick;
  // A tick past the wanted one also counts: with save_after 100 and a game loaded at tick 250, the
  // first call saves.
  if (!options.save_after || tick < *options.save_after) return false;
  const std::string file = options.save_file.empty() ? "headless.sav" : options.save_file;
  if (!save_match_game(runtime, path_from_utf8(file), "Generic Game Description", 666)) {
    throw std::runtime_error("save failed: " + runtime.state.status_text);
  }
  std::printf("saveload: saved %s at tick %u; save failures %u\n", file.c_str(), tick,
              runtime.save_load.make().save_failures);
  return true;
}

void print_saved_orders(const sim::match_runtime::Match& match) {
  std::map<u8, u32> kinds;
  // The lambda captures nothing, so the map of counts reaches it through the user pointer.
  const auto count = [](void* user, const data::persist::SavedOrder* order, const data::persist::SavedGoal*) {
    ++(*static_cast<std::map<u8, u32>*>(user))[order->kind];
  };
  for (const Unit& unit : match.state.units) {
    if (unit.type_index) match.visit_saved_orders(unit.index, count, &kinds);
  }
  u32 total = 0;
  for (const auto& [kind, orders] : kinds) total += orders;
  std::printf("saveload: orders %u", total);
  const auto names = data::mission_types::registered_names();
  for (const auto& [kind, orders] : kinds) std::printf(" %s=%u", std::string{names[kind]}.c_str(), orders);
  std::printf("\n");
}

u32 print_saved_units(const sim::match_runtime::Match& match) {
  // Sorted by name, so the order of units in the match has no influence on the printed line.
  std::map<std::string, u32> types;
  u32 units = 0;
  for (const Unit& unit : match.state.units) {
    if (!unit.type_index) continue;
    ++types[match.world.unit_defs[unit.type_index].unit_name];
    ++units;
  }
  std::printf("saveload: unit types %zu", types.size());
  for (const auto& [name, count] : types) std::printf(" %s=%u", name.c_str(), count);
  std::printf("\n");
  return units;
}

}  // namespace

void run_headless_saveload(Runtime& runtime) {
  start(runtime);
  // Asked before the first step too, so the starting state itself can be saved, even when no ticks
  // are to be played.
  bool saved = save_when_due(runtime);
  for (u64 i = 0; i < runtime.options.match_ticks.value_or(0); ++i) {
    try {
      step_match_simulation(runtime);
    } catch (const std::exception& error) {
      report_match_tick_error(runtime, error.what());
    }
    // Once saved is true the call is skipped; without that, every later tick would write the file
    // again.
    saved = saved || save_when_due(runtime);
  }
  print_saved_orders(*runtime.match);
  const u32 units = print_saved_units(*runtime.match);
  std::printf("saveload: tick %u units %u digest %016llx\n", match_clock(runtime).timing.tick, units,
              static_cast<unsigned long long>(match_world_digest(runtime)));
  print_memory_status();
}

}  // namespace zq::app
