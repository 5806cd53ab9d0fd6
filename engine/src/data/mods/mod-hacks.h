// Mod hacks: the rules that a profile switches, and what the player switches on top of it.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "data/mods/mod-registry.h"

namespace zq::data::mod_profile {

struct ParameterOverride {
  std::string name;
  Value value;
  bool operator==(const ParameterOverride& other) const {
    return name == other.name && values_equal(value, other.value);
  }
};

struct HackOverride {
  std::string name;
  bool on = false;
  std::vector<ParameterOverride> parameters;  // in the order in which they were made
  bool operator==(const HackOverride&) const = default;
};

// What can't be read is no override.
std::vector<HackOverride> read_overrides(std::string_view text);
std::string overrides_text(std::span<const HackOverride> overrides);
const HackOverride* find_override(std::span<const HackOverride> overrides, std::string_view name);

struct HackState {
  bool on = false;
  std::vector<Value> values;  // one for each parameter
};

// Every list of states is in this order.
std::span<const registry::Entry* const> standard_hacks();
std::vector<HackState> base_hack_states();
std::vector<HackState> hack_states(const Value& profile);  // of a resolved profile's values

std::vector<Value> on_values(const registry::Entry& entry, const HackState& state);
HackState overridden_state(const registry::Entry& entry, const HackState& state, const HackOverride* override);

// Can the override still be made? Profiles and the registry change.
bool override_fits(const registry::Entry& entry, const HackState& state, const HackOverride& override);

}  // namespace zq::data::mod_profile
