// Mod registry: everything that a mod's profile can change, with its limits and the words for players.
#pragma once

#include <deque>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "data/mods/mod-value.h"

namespace zq::data::mod_profile::registry {

using formats::zqmod::Number;

enum class SpecType : u8 {
  boolean,
  integer,
  number,
  string,
  enumeration,
  integer_list,
  number_list,
  enumeration_list,
  string_list,
  enumeration_set,
  integer_or_none,  // or the text "none"
};
// The type of a list's items, or the type itself.
SpecType item_type(SpecType type);

struct ItemCounts {
  u16 minimum = 0, maximum = 0;
};

// Some neighbours in one of the table's lists.
struct Range {
  u32 first = 0, count = 0;
};

struct ValueSpec {
  SpecType type = SpecType::boolean;
  std::optional<Number> minimum, maximum, step;  // a string's longest length is its maximum
  std::optional<ItemCounts> items;
  bool increasing = false;
  bool unique = false;
  Range enum_values;
};

// Its literals are numbers for literal_value.
struct Parameter {
  std::string_view name;  // empty for the only value of an entry
  ValueSpec spec;
  u16 baseline = 0;  // without a mod
  u16 on = 0;        // when the entry is switched on and nothing else is said
  std::string_view unit;
};

struct PresetPair {
  u16 parameter = 0, literal = 0;
};
struct Preset {
  std::string_view name;
  Range pairs;
};

enum class Comparison : u8 { at_most, less, at_least, more };
struct Constraint {
  u16 left = 0;  // parameters
  Comparison comparison = Comparison::at_most;
  u16 right = 0;
  std::string_view text;  // such as "min <= max"
};

enum class EntryKind : u8 { identity, layout, limit, data_key, text, hack };

struct Entry {
  std::string_view name;
  EntryKind kind = EntryKind::hack;
  bool live = false;  // applies within the running match
  bool implemented = true;
  bool idle = false;        // taken, but nothing in this program asks for it
  bool acts_alone = false;  // does something even when all its values are the game's own
  std::string_view summary, area_key, title;
  Range parameters, presets, constraints;
};

struct Table {
  u32 version = 1;  // the catalogue that profiles ask for
  std::vector<Entry> entries;
  std::vector<Parameter> parameters;
  std::vector<std::string_view> enum_values;
  std::vector<Value> literals;
  std::vector<Preset> presets;
  std::vector<PresetPair> preset_pairs;
  std::vector<Constraint> constraints;
  std::deque<std::string> texts;  // that the views above look at
};
const Table& table();

const Entry* find_entry(std::string_view name);
std::span<const Parameter> parameters_of(const Entry& entry);
i32 find_parameter(const Entry& entry, std::string_view name);  // -1 when there is none
std::span<const Preset> presets_of(const Entry& entry);
std::span<const Constraint> constraints_of(const Entry& entry);
std::span<const std::string_view> enum_values_of(const ValueSpec& spec);
const Value& literal_value(u16 index);               // throws when there is none
std::string_view area_title(std::string_view area);  // the key itself when it has none

struct Problem {
  std::string path;
  std::string message;
};
// Why the value doesn't fit, or nothing and the value in its final form.
std::optional<Problem> check_value(const ValueSpec& spec, const Value& value, std::string_view path, Value& result);

// Do these values, in the order of the parameters, keep it? What is no number keeps every constraint.
bool holds(const Constraint& constraint, std::span<const Value> values);

}  // namespace zq::data::mod_profile::registry
