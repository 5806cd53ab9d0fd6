/*
 * Runs one unit's script on its posed model and gathers what comes of it for drawing. start()
 * builds the posed instance, then the host and the script machine, joins the two and runs Create.
 * After that play(), tick() and query() all go through the host. play() and tick() end in
 * absorb_effects(), which moves new events and detached pieces out of the host, and debris() turns
 * the flying pieces into matrices. A message in `error` makes those three calls refuse until
 * start() clears it.
 */
#include "workbench/review/scripted-unit.h"

#include <algorithm>

#include "render/visuals/posing.h"

namespace kry::workbench {
namespace {

namespace script_vm = zq::sim::script_vm;
using zq::sim::model_runtime::make_instance;
using zq::sim::unit_script::CallStatus;
using zq::sim::unit_script::engine_call;
using enum ScriptFunction;

constexpr const char* no_script_text = "This unit has no script.";
constexpr std::size_t most_kept_events = 1 << 16;  // a window may stay open all day, and nobody take them

constexpr std::pair<ScriptFunction, const char*> kSituations[] = {
    {activate, "Activate"},
    {deactivate, "Deactivate"},
    {start_building, "Start building"},
    {stop_building, "Stop building"},
    {start_moving, "Start moving"},
    {stop_moving, "Stop moving"},
    {move_rate_1, "Move rate 1"},
    {move_rate_2, "Move rate 2"},
    {move_rate_3, "Move rate 3"},
    {aim_primary, "Aim weapon 1"},
    {fire_primary, "Fire weapon 1"},
    {aim_secondary, "Aim weapon 2"},
    {fire_secondary, "Fire weapon 2"},
    {aim_tertiary, "Aim weapon 3"},
    {fire_tertiary, "Fire weapon 3"},
    {hit_by_weapon, "Hit by a shot"},
    {rock_unit, "Rocked by a blast"},
    {killed, "Destroyed"},
};

// Turns two plain numbers into what the function takes. A full circle is 65536, so 90 degrees
// become 16384 and 1 degree is cut to 182. The 64-bit product matters from 32768 degrees on, where
// 32 bits would overflow. Only `killed` gets its first number unscaled, as the severity.
script_vm::Locals arguments_of(ScriptFunction function, int first, int second) {
  const auto angle = [](std::int64_t degrees) { return static_cast<zq::i32>(degrees * 65536 / 360); };
  for (const auto turning : {start_building, aim_primary, aim_secondary, aim_tertiary, hit_by_weapon, rock_unit}) {
    if (function == turning) return {angle(first), angle(second)};
  }
  return {function == killed ? first : 0};
}

script_vm::Program program_of(const zq::formats::cob::CobProgram& script) {
  script_vm::Program program{
      std::make_shared<std::vector<zq::u32>>(script.code), {}, script.static_count, script.pieces.size()};
  // Entries keep the order of the script's own list, so a function's position there is also its
  // position in the program.
  for (const auto& function : script.scripts) program.entries.push_back(function.entry);
  return program;
}

std::string told(CallStatus status, const std::string& name) {
  switch (status) {
    case CallStatus::ok:
      return name + " started.";
    case CallStatus::no_script:
      return no_script_text;
    case CallStatus::no_function:
      return "The script has no " + name + '.';
    case CallStatus::busy:
      return "All eight script threads are busy.";
    default:
      return "The script stopped on an error.";
  }
}

}  // namespace

bool has_function(const UnitModel& unit, ScriptFunction function) {
  return unit.script && std::ranges::any_of(unit.script->scripts,
                                            [&](const auto& one) { return one.name == engine_call(function).name; });
}

// `unit` must not be null. The situations are picked once, in table order, and only those the
// script has a function for, so start() need not touch them.
ScriptedUnit::ScriptedUnit(std::shared_ptr<const UnitModel> unit, const zq::formats::gaf::Archive* sprites)
    : model(std::move(unit)), effects(sprites) {
  for (const auto& [function, label] : kSituations) {
    if (has_function(*model, function)) situations.push_back({function, label, engine_call(function).name});
  }
  start();
}

void ScriptedUnit::start() {
  // The host goes first, as in destruction, where `host` is declared after `vm`.
  host.reset();
  vm.reset();
  loose_instances.clear();
  effects.clear();
  events.clear();
  broken.clear();
  ticks = 0;
  destroyed = false;
  error.clear();

  std::vector<std::string_view> names;
  // The names are views into the model's script, which the shared pointer keeps alive.
  if (model->script) names.assign(model->script->pieces.begin(), model->script->pieces.end());
  // Made even without a script, so that such a unit still has a pose; host and machine then stay
  // null.
  instance = make_instance(model->model, 0, names);
  if (!model->script || !model->model) return;

  host = std::make_unique<render::ReviewUnitHost>(
      instance, std::min(model->max_damage, render::ReviewUnitHost::most_health), render::ReviewWorld::bounded);
  // The health percentage outlives a reset, so each new host has to be told it again, before
  // Create runs.
  host->set_health_percent(health_percent);
  vm = std::make_unique<script_vm::Vm>(program_of(*model->script), *host, ticks_a_second);
  if (vm->refusal()) {
    error = vm->refusal()->message;
  } else if (!host->attach_script(*vm, *model->script)) {
    error = "the script could not be attached to the unit";
  } else {
    // What Create emits or detaches waits in the host until the first play() or tick() absorbs it.
    host->call(create, {}, engine_call(create).run);
  }
}

void ScriptedUnit::set_health_percent(int percent) {
  health_percent = std::clamp(percent, 0, 100);
  if (host) host->set_health_percent(health_percent);
}

std::string ScriptedUnit::play(ScriptFunction function, int first, int second) {
  if (!error.empty()) return error;
  if (!host) return no_script_text;
  if (destroyed) return "The unit has been destroyed; reset it first.";
  try {
    const auto& call = engine_call(function);
    const CallStatus status =
        host->call(function, {arguments_of(function, first, second), call.argument_count}, call.run);
    // It was false on entry, so this cannot undo a death. tick() does not look at it, and the
    // death script can run on.
    destroyed = function == killed;
    absorb_effects();
    return told(status, call.name);
  } catch (const std::exception& failure) {
    return error = failure.what();
  }
}

bool ScriptedUnit::tick() {
  if (!host || !error.empty()) return false;
  try {
    // Only a fault stops the unit. A failed tick is neither counted nor absorbed.
    if (host->tick(1) == CallStatus::fault) error = "the script stopped on an error";
  } catch (const std::exception& failure) {
    error = failure.what();
  }
  if (!error.empty()) return false;
  ++ticks;
  // Absorbing comes first, so new effects take part in the tick that made them.
  absorb_effects();
  effects.tick();
  return true;
}

// Unlike play() and tick(), a failure here leaves `error` alone, and the unit goes on.
std::optional<int> ScriptedUnit::query(ScriptFunction function) {
  if (!host || !error.empty()) return std::nullopt;
  try {
    zq::i32 answer = 0;
    if (host->query(function, answer) == CallStatus::ok) return answer;
  } catch (const std::exception&) {
    // No answer either.
  }
  return std::nullopt;
}

void ScriptedUnit::absorb_effects() {
  if (!host) return;
  // The exchange empties the host's list, so no event is handed over twice. Once `events` is full,
  // later ones still reach the effects.
  for (const auto& event : std::exchange(host->events, {})) {
    effects.add(event);
    if (events.size() < most_kept_events) events.push_back(event);
  }
  for (const auto& piece : std::exchange(host->detached, {})) {
    effects.add(piece);
    broken.push_back({piece.object, piece.shatters()});
  }
}

std::vector<LooseDraw> ScriptedUnit::debris(const render::ReviewEffects::Draws& draws) {
  thread_local render::PoseScratch scratch;
  std::vector<LooseDraw> loose;
  for (const auto& piece : draws.debris) {
    // As unsigned, -1 becomes 4294967295, so one bounds check drops negative numbers too.
    const auto object = static_cast<std::uint32_t>(piece.object);
    if (!model->model || object >= model->model->objects.size()) continue;
    // One instance per object is built on first sight and reused in later calls until start()
    // clears the map.
    const auto [place, fresh] = loose_instances.try_emplace(object);
    if (fresh) place->second = make_instance(render::loose_piece_model(model->model->objects[object]), 0, {});
    render::build_piece_matrices(place->second, render::rotation_of(piece), {}, scratch);
    const render::Vec3 position = render::from_fixed({piece.position.x, piece.position.y, piece.position.z});
    // The matrix is read here because the next piece overwrites the scratch.
    loose.push_back({object, render::placed_piece_matrix(scratch.matrices.at(0), position)});
  }
  return loose;
}

}  // namespace kry::workbench
