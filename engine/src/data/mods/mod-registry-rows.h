// Registry rows: how the entries of the mod registry are written down.
#pragma once

#include <initializer_list>
#include <vector>

#include "data/mods/mod-registry.h"

namespace zq::data::mod_profile::registry {

using Words = std::vector<const char*>;

struct SpecRow {
  SpecType type = SpecType::boolean;
  const char* minimum = nullptr;
  const char* maximum = nullptr;
  Words words = {};
  std::optional<ItemCounts> items = {};
  bool increasing = false, unique = false;
  const char* step = nullptr;
};

inline SpecRow flag() { return {}; }
inline SpecRow whole(const char* minimum, const char* maximum) { return {SpecType::integer, minimum, maximum}; }
inline SpecRow text(const char* longest = "255") { return {SpecType::string, nullptr, longest}; }
inline SpecRow one_of(Words words) { return {SpecType::enumeration, nullptr, nullptr, std::move(words)}; }
inline SpecRow revised() { return one_of({"baseline", "revised"}); }
inline SpecRow some_of(Words words) { return {SpecType::enumeration_set, nullptr, nullptr, std::move(words)}; }
inline SpecRow list_of(SpecRow item, SpecType list, u16 count) {
  item.type = list;
  item.items = ItemCounts{count, count};
  return item;
}

// Values are written as in a profile.
struct ParameterRow {
  const char* name;
  SpecRow spec;
  const char* baseline;
  const char* on = nullptr;  // the baseline unless told
  const char* unit = "";
};
struct PresetRow {
  const char* name;
  std::vector<std::pair<const char*, const char*>> values;  // parameter, value
};
struct ConstraintRow {
  const char* left;
  Comparison comparison;
  const char* right;
};

struct EntryRow {
  const char* name;
  const char* summary;
  std::vector<ParameterRow> parameters = {};
  std::vector<ConstraintRow> constraints = {};
  std::vector<PresetRow> presets = {};
  bool implemented = true;
  bool idle = false;
  bool acts_alone = false;
};
inline EntryRow rule(const char* name, const char* summary, std::vector<ParameterRow> parameters = {}) {
  return {name, summary, std::move(parameters)};
}
inline EntryRow unwritten(EntryRow row) {
  row.implemented = false;
  return row;
}
// Profiles may hold it, but nothing here asks for it.
inline EntryRow idle(EntryRow row) {
  row.idle = true;
  return row;
}
// Does something even when all its values are the game's own.
inline EntryRow acts_alone(EntryRow row) {
  row.acts_alone = true;
  return row;
}

// In the order of the registry.
std::vector<EntryRow> layout_rows();  // identity, layout, data keys, texts
std::vector<EntryRow> limit_rows();
std::vector<EntryRow> match_rows();    // rules that decide how a match goes
std::vector<EntryRow> program_rows();  // network, recorder, interface

}  // namespace zq::data::mod_profile::registry
