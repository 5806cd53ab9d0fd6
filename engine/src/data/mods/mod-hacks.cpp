/*
 * Turns the rules that a profile switches, and the player's overrides on top of them, into states
 * made of a switch and its values. `hack_states` starts from the registry's baseline literals and
 * lays the profile's values over them; `overridden_state` then lays one override over one state.
 * `override_fits` answers beforehand whether the registry accepts the outcome. A state carries no
 * name: it belongs to the entry at the same index in `standard_hacks`, so both lists have to be
 * walked together. `read_overrides` and `overrides_text` carry overrides from and to text.
 */
#include "data/mods/mod-hacks.h"

#include <algorithm>

namespace zq::data::mod_profile {
namespace {

// Value j of the result belongs to parameter j of the entry; `which` picks the column of literals,
// `baseline` or `on`.
std::vector<Value> literals(const registry::Entry& entry, u16 registry::Parameter::*which) {
  std::vector<Value> values;
  for (const registry::Parameter& parameter : registry::parameters_of(entry)) {
    values.push_back(registry::literal_value(parameter.*which));
  }
  return values;
}

HackState baseline(const registry::Entry& entry) { return {false, literals(entry, &registry::Parameter::baseline)}; }

}  // namespace

// A member `a` that is false gives an override that is off; a member `b` that is a map with x = 3
// gives one that is on and sets x to 3. Members of other types are skipped.
std::vector<HackOverride> read_overrides(std::string_view text) {
  std::vector<HackOverride> overrides;
  for (const Member& member : parse_value(text).members) {
    if (member.value.type == ValueType::boolean) {
      overrides.push_back({member.name, member.value.boolean, {}});
    } else if (member.value.type == ValueType::map) {
      overrides.push_back({member.name, true, {}});
      HackOverride& entry = overrides.back();
      for (const Member& parameter : member.value.members)
        entry.parameters.push_back({parameter.name, parameter.value});
    }
  }
  return overrides;
}

std::string overrides_text(std::span<const HackOverride> overrides) {
  Value root = make_map();
  for (const HackOverride& entry : overrides) {
    Value value = make_boolean(entry.on);
    // Parameters of an override that is off are not written, so they are gone once the text is
    // read back.
    if (entry.on && !entry.parameters.empty()) {
      value = make_map();
      for (const ParameterOverride& parameter : entry.parameters) {
        value.members.push_back({parameter.name, parameter.value});
      }
    }
    root.members.push_back({entry.name, std::move(value)});
  }
  return canonical_text(root);
}

const HackOverride* find_override(std::span<const HackOverride> overrides, std::string_view name) {
  const auto found =
      std::find_if(overrides.begin(), overrides.end(), [&](const HackOverride& entry) { return entry.name == name; });
  return found == overrides.end() ? nullptr : &*found;
}

std::span<const registry::Entry* const> standard_hacks() {
  // Built on the first call. It holds pointers into the registry's table, not copies of the
  // entries.
  static const std::vector<const registry::Entry*> hacks = [] {
    std::vector<const registry::Entry*> found;
    for (const registry::Entry& entry : registry::table().entries) {
      if (entry.kind == registry::EntryKind::hack) found.push_back(&entry);
    }
    return found;
  }();
  return hacks;
}

std::vector<HackState> base_hack_states() {
  std::vector<HackState> states;
  for (const registry::Entry* entry : standard_hacks()) states.push_back(baseline(*entry));
  return states;
}

std::vector<HackState> hack_states(const Value& profile) {
  std::vector<HackState> states = base_hack_states();
  const Value* hacks = find_member(profile, "hacks");
  for (std::size_t i = 0; hacks && i < states.size(); ++i) {
    const registry::Entry& entry = *standard_hacks()[i];
    const Value* value = find_member(*hacks, entry.name);
    if (!value) continue;
    states[i].on = value->type == ValueType::map || value->boolean;
    const std::span<const registry::Parameter> parameters = registry::parameters_of(entry);
    for (std::size_t j = 0; j < parameters.size(); ++j) {
      // A parameter that the profile leaves out keeps its baseline value, not its `on` literal.
      if (const Value* parameter = find_member(*value, parameters[j].name)) states[i].values[j] = *parameter;
    }
  }
  return states;
}

std::vector<Value> on_values(const registry::Entry& entry, const HackState& state) {
  // A state that is off holds baseline values, so switching its rule on has to start from the `on`
  // literals instead.
  if (state.on && state.values.size() == entry.parameters.count) return state.values;
  return literals(entry, &registry::Parameter::on);
}

HackState overridden_state(const registry::Entry& entry, const HackState& state, const HackOverride* override) {
  if (!override) return state;
  if (!override->on) return baseline(entry);
  HackState result{true, on_values(entry, state)};
  for (const ParameterOverride& parameter : override->parameters) {
    const i32 place = registry::find_parameter(entry, parameter.name);
    // Unknown names are passed over here; `override_fits` is what turns them down. With values {4,
    // 8} and an override of the second parameter to 6, the result is {4, 6}.
    if (place >= 0) result.values[static_cast<std::size_t>(place)] = parameter.value;
  }
  return result;
}

bool override_fits(const registry::Entry& entry, const HackState& state, const HackOverride& override) {
  if (!override.on) return true;
  if (!entry.implemented) return false;
  for (const ParameterOverride& parameter : override.parameters) {
    const i32 place = registry::find_parameter(entry, parameter.name);
    Value checked;
    if (place < 0) return false;
    const registry::ValueSpec& spec = registry::parameters_of(entry)[static_cast<std::size_t>(place)].spec;
    if (registry::check_value(spec, parameter.value, parameter.name, checked)) return false;
  }
  // Constraints are tested on the whole set of values, including those that the override doesn't
  // name, so this comes after the checks of single parameters.
  const HackState result = overridden_state(entry, state, &override);
  const std::span<const registry::Constraint> constraints = registry::constraints_of(entry);
  return std::all_of(constraints.begin(), constraints.end(), [&](const registry::Constraint& constraint) {
    return registry::holds(constraint, result.values);
  });
}

}  // namespace zq::data::mod_profile
