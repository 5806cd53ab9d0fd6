/*
 * Waits for the end of a unit of one type and writes one line of JSON about it. The start reads
 * the request from the environment and lists the living units; after each tick the list is
 * compared with the world and then renewed. Once the receipt is written, waiting_observer returns
 * null and the later calls do nothing.
 */
#include "app/outside/stage/destruction-observer.h"

#include <fstream>
#include <iostream>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/metal/state.h"
#include "app/match/setup/match-content.h"
#include "app/outside/stage/stage-direction.h"
#include "base/json-line.h"
#include "platform/environment.h"
#include "sim/match-runtime/land/scenery.h"
#include "sim/match-runtime/match.h"
#include "sim/rules/effects/particles.h"

namespace zq::app {
namespace {

DestructionObserver* waiting_observer(Runtime& runtime) {
  StageState* stage = runtime.stage.get();
  return stage && stage->destruction && !stage->destruction->written ? &*stage->destruction : nullptr;
}

bool watched(const DestructionObserver& observer, const Unit& unit) {
  // Without a victim the unit's index is compared with itself, so every living unit of the type
  // passes.
  return unit.type_index == observer.type && observer.victim.value_or(unit.index) == unit.index && lives(unit);
}

void find_living(DestructionObserver& observer, const sim::match_runtime::Match& match) {
  // Owner and position are copied while the unit lives, so a receipt tells where it stood after
  // the last tick before its end.
  observer.alive.clear();
  for (const Unit& unit : match.state.units)
    if (watched(observer, unit)) observer.alive.push_back({unit.index, unit.player_id, {unit.x, unit.y, unit.z}});
}

bool write_receipt(Runtime& runtime, const DestructionObserver& observer, const DestructionObserver::Watched& dead) {
  const MatchContent& content = match_content(runtime);
  const auto& effects = *runtime.match->scenery->effects;
  const auto of_its_model = [&](const auto& piece) {
    // Compares the model's address, so only pieces in use that share the type's own model count.
    return piece.in_use && piece.model == content.loaded_types[observer.type].model.get();
  };
  base::JsonLine receipt;
  receipt.add("type", content.type_names[observer.type].c_str())
      .add("unit", dead.unit)
      .add("player", u32{dead.player})
      .add("tick", runtime.match->world.game_tick)
      .add("position", scene_point(dead.position))
      .add("debris", std::ranges::count_if(effects.debris, of_its_model))
      .add("fragments", std::ranges::count_if(effects.fragments, of_its_model));
  std::ofstream file{observer.receipt};
  // The flush brings a failed write to light here. On false the observer goes on waiting, and a
  // later death tries again.
  return static_cast<bool>(file << receipt.text() << std::endl);
}

}  // namespace

std::optional<DestructionObserver> begin_destruction_observation(Runtime& runtime) {
  const std::string receipt{platform::environment_value("KRY_DESTRUCTION_RECEIPT").value_or("")};
  const std::string name{platform::environment_value("KRY_DESTRUCTION_TYPE").value_or("")};
  if (receipt.empty() && name.empty()) return std::nullopt;
  DestructionObserver observer;
  observer.receipt = receipt;
  observer.type = sim::unit_spawn::find_type_index(match_content(runtime).type_names, name);
  // One variable without the other is an error, and type 0 means that the name was not found.
  if (receipt.empty() || !observer.type || runtime.options.showcase != Showcase::skirmish_battle)
    throw std::runtime_error("destruction observation needs receipt, canonical type and battle showcase");
  find_living(observer, *runtime.match);
  return observer;
}

void observe_victim(Runtime& runtime, u16 unit) {
  DestructionObserver* observer = waiting_observer(runtime);
  if (!observer) return;
  observer->victim = unit;
  observer->type = runtime.match->state.units[unit].type_index;
  // The list must be renewed with the victim: other units still in it would no longer be watched
  // and would pass for dead.
  find_living(*observer, *runtime.match);
}

void observe_stage_tick(Runtime& runtime) {
  DestructionObserver* observer = waiting_observer(runtime);
  if (!observer) return;
  const auto dead = std::ranges::find_if(
      observer->alive, [&](const auto& one) { return !watched(*observer, runtime.match->state.units[one.unit]); });
  // Before the list is renewed, because dead points into it.
  if (dead != observer->alive.end()) observer->written = write_receipt(runtime, *observer, *dead);
  find_living(*observer, *runtime.match);
}

void finish_destruction_observation(Runtime& runtime) {
  const DestructionObserver* observer = waiting_observer(runtime);
  if (!observer) return;
  std::cerr << "no destruction receipt: no unit of that type was destroyed, or " << observer->receipt
            << " cannot be written\n";
  runtime.state.exit_code = 1;
}

}  // namespace zq::app
