// Scripted unit: one unit's script in the simulation's own machine, on its posed model, outside any match.
#pragma once

#include <map>

#include "base/measures.h"
#include "workbench/catalog.h"
#include "workbench/review/review-effects.h"

namespace kry::workbench {

using zq::sim::unit_script::ScriptFunction;
using ModelInstance = zq::sim::model_runtime::Instance;

using zq::ticks_a_second;

// Something that can happen to the unit, and that its script answers.
struct Situation {
  ScriptFunction function;
  std::string label, script_name;
};

struct LooseDraw {
  std::uint32_t object = 0;
  render::Mat4 matrix;
};

bool has_function(const UnitModel& unit, ScriptFunction function);

// It stays on the thread that made it. After an error it stands still until it is reset.
struct ScriptedUnit {
  static constexpr int death_blows[] = {10, 25, 50, 75, 100};
  struct BrokenPiece {
    std::uint32_t object = 0;
    bool shatters = false;
  };

  std::shared_ptr<const UnitModel> model;
  ModelInstance instance;
  std::unique_ptr<zq::sim::script_vm::Vm> vm;
  std::unique_ptr<render::ReviewUnitHost> host;  // goes before the machine; null without script or model
  render::ReviewEffects effects;
  std::vector<zq::sim::unit_effects::Event> events;
  std::vector<BrokenPiece> broken;
  std::map<std::uint32_t, ModelInstance> loose_instances;
  std::vector<Situation> situations;
  std::uint32_t ticks = 0;
  int health_percent = 100;
  bool destroyed = false;
  std::string error;

  // These three run Create, and pass on what it throws.
  ScriptedUnit(std::shared_ptr<const UnitModel> unit, const zq::formats::gaf::Archive* sprites);
  void start();
  void reset() { start(); }

  void set_health_percent(int percent);
  std::string play(ScriptFunction function, int first, int second);  // degrees, or a blow's severity; tells how it went
  bool tick();
  std::optional<int> query(ScriptFunction function);

  void absorb_effects();
  std::vector<zq::sim::unit_effects::Event> take_effects() { return std::exchange(events, {}); }
  std::vector<LooseDraw> debris(const render::ReviewEffects::Draws& draws);
};

}  // namespace kry::workbench
