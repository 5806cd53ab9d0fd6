// Whether a value suits the setting that a mod gives it to.
#include <algorithm>

#include "data/mods/mod-registry.h"

namespace zq::data::mod_profile::registry {
namespace {

using formats::zqmod::canonical_number_text;
using formats::zqmod::compare_numbers;
using formats::zqmod::integer_value;

// Joins the spec's words for a message, so "a" and "b" become "a, b".
std::string words_of(const ValueSpec& spec) {
  std::string words;
  for (const std::string_view word : enum_values_of(spec)) words.append(words.empty() ? "" : ", ").append(word);
  return words;
}

// Returns an empty text when the number fits. Both limits are inclusive, and a missing limit lets
// everything through on its side. Inside the branch at least one limit is set, because it is
// entered only when a limit that exists was crossed; that is what makes reading the other one
// allowed after each test.
std::string number_problem(const ValueSpec& spec, const Number& number) {
  const bool low = spec.minimum && compare_numbers(number, *spec.minimum) < 0;
  const bool high = spec.maximum && compare_numbers(number, *spec.maximum) > 0;
  if (low || high) {
    if (!spec.maximum) return "must be at least " + canonical_number_text(*spec.minimum);
    if (!spec.minimum) return "must be at most " + canonical_number_text(*spec.maximum);
    return "must be from " + canonical_number_text(*spec.minimum) + " to " + canonical_number_text(*spec.maximum);
  }
  i64 value = 0, step = 0;
  // A step counts only when it is a whole number above 1. A number that isn't whole then fails at
  // once, and the others must leave no remainder: with a step of 5, 10 passes and 12 leaves 2.
  if (spec.step && integer_value(*spec.step, step) && step > 1 && (!integer_value(number, value) || value % step)) {
    return "must be a multiple of " + canonical_number_text(*spec.step);
  }
  return {};
}

// Checks one value against one plain type; an empty text means that it fits. check_value passes
// the item type for lists, so the same cases serve single values and list items. The limits in the
// spec then apply to each item, not to the list.
std::string scalar_problem(const ValueSpec& spec, SpecType type, const Value& value) {
  i64 whole = 0;
  switch (type) {
    case SpecType::boolean:
      return value.type == ValueType::boolean ? "" : "must be true or false";
    case SpecType::integer_or_none:
      // The word skips number_problem, so it fits whatever limits the spec has.
      if (value.type == ValueType::string && value.string == "none") return {};
      if (value.type != ValueType::number || !integer_value(value.number, whole)) {
        return "must be a whole number or none";
      }
      return number_problem(spec, value.number);
    case SpecType::integer:
      if (value.type != ValueType::number || !integer_value(value.number, whole)) return "must be a whole number";
      return number_problem(spec, value.number);
    case SpecType::number:
      return value.type == ValueType::number ? number_problem(spec, value.number) : "must be a number";
    case SpecType::string:
      if (value.type != ValueType::string) return "must be a text; a number needs quotes to be one";
      // The length is counted in bytes, so a letter outside ASCII in UTF-8 takes more than one.
      // With a maximum of 255, a text of 255 bytes passes and one of 256 doesn't.
      if (spec.maximum && integer_value(*spec.maximum, whole) && static_cast<i64>(value.string.size()) > whole) {
        return "must be at most " + std::to_string(whole) + " bytes long";
      }
      return value.string.find('\0') == std::string::npos ? "" : "must not hold a zero byte";
    default:
      break;
  }
  const std::span<const std::string_view> words = enum_values_of(spec);
  const bool known =
      value.type == ValueType::string && std::find(words.begin(), words.end(), value.string) != words.end();
  return known ? "" : "must be one of " + words_of(spec);
}

// A choice may be given by its place among the words, counted from 0; false and true are the first two.
Value with_word(const ValueSpec& spec, const Value& value) {
  // Stays at -1 for texts and lists, which then come back unchanged. With the words baseline and
  // revised, true becomes 1 and so "revised"; 2 is past the end, stays a number and is turned down
  // later by scalar_problem.
  i64 place = value.type == ValueType::boolean ? value.boolean : -1;
  if (value.type == ValueType::number && !integer_value(value.number, place)) return value;
  const std::span<const std::string_view> words = enum_values_of(spec);
  return place >= 0 && place < std::ssize(words) ? make_string(words[static_cast<std::size_t>(place)]) : value;
}

std::string count_problem(ItemCounts items, std::size_t count) {
  if (count >= items.minimum && count <= items.maximum) return {};
  if (items.minimum == items.maximum) return "must hold " + std::to_string(items.minimum) + " values";
  return "must hold " + std::to_string(items.minimum) + " to " + std::to_string(items.maximum) + " values";
}

}  // namespace

// check_value tells lists from single values by whether this changes the type, so a new list type
// needs its case here.
SpecType item_type(SpecType type) {
  switch (type) {
    case SpecType::integer_list:
      return SpecType::integer;
    case SpecType::number_list:
      return SpecType::number;
    case SpecType::enumeration_list:
    case SpecType::enumeration_set:
      return SpecType::enumeration;
    case SpecType::string_list:
      return SpecType::string;
    default:
      return type;
  }
}

// Writes the result only on success; on a problem it is left as it was. The path names the
// setting, and a problem with a list item adds its place, such as "[2]", counted from 0.
std::optional<Problem> check_value(const ValueSpec& spec, const Value& value, std::string_view path, Value& result) {
  const auto problem = [&](std::string message, std::string place = {}) {
    return std::optional<Problem>({std::string(path) + place, std::move(message)});
  };
  const SpecType type = item_type(spec.type);
  if (type == spec.type) {
    // The place has to become a word before the check, because scalar_problem accepts only words.
    // Items of a list don't pass through here, so they must be written as words.
    Value given = type == SpecType::enumeration ? with_word(spec, value) : value;
    if (std::string message = scalar_problem(spec, type, given); !message.empty()) return problem(std::move(message));
    result = std::move(given);
    return std::nullopt;
  }

  if (value.type != ValueType::list) return problem("must be a list");
  if (spec.items) {
    if (std::string message = count_problem(*spec.items, value.items.size()); !message.empty()) {
      return problem(std::move(message));
    }
  }
  const bool set = spec.type == SpecType::enumeration_set;
  for (std::size_t i = 0; i < value.items.size(); ++i) {
    const std::string place = "[" + std::to_string(i) + "]";
    const Value& item = value.items[i];
    if (std::string message = scalar_problem(spec, type, item); !message.empty()) {
      return problem(std::move(message), place);
    }
    // The item before has already passed scalar_problem, so in a list of numbers both have a
    // number to compare. Equal neighbours fail too: 3, 5, 5 stops at [2].
    if (spec.increasing && i && compare_numbers(value.items[i - 1].number, item.number) >= 0) {
      return problem("must be larger than the value before it", place);
    }
    const auto before = value.items.begin() + static_cast<std::ptrdiff_t>(i);
    // Looks only at the items before this one, so the second copy is the one reported. A set
    // refuses duplicates even when its spec doesn't ask for unique items.
    if ((spec.unique || set) &&
        std::any_of(value.items.begin(), before, [&](const Value& other) { return values_equal(other, item); })) {
      return problem("stands there twice", place);
    }
  }
  result = value;
  if (set) {  // however it was written, a set has one form
    const std::span<const std::string_view> words = enum_values_of(spec);
    // Each item is found, since scalar_problem has matched it to a word. Sorting by that place
    // gives the order of the spec: with the words a, b, c, the set c, a becomes a, c.
    const auto place = [&](const Value& item) { return std::find(words.begin(), words.end(), item.string); };
    std::sort(result.items.begin(), result.items.end(),
              [&](const Value& a, const Value& b) { return place(a) < place(b); });
  }
  return std::nullopt;
}

}  // namespace zq::data::mod_profile::registry
