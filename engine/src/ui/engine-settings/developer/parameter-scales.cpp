/*
 * Works out which values a slider of the developer page can stand on. scale_of gathers the
 * parameter, its states and the item into a Subject and picks a builder by type. Whole numbers and
 * counts become a range with a first value, a step and a count; decimals, words and texts become a
 * list of values. Limits, neighbouring items and constraints with other parameters narrow the
 * choice, judged by the state as it is shown. ParameterScale then converts both ways, with
 * value_at from stop to value and nearest back.
 */
#include "ui/engine-settings/developer/parameter-scales.h"

#include <algorithm>
#include <cmath>

namespace zq::ui::engine_settings {
namespace {

using namespace data::mod_profile;
using formats::zqmod::compare_numbers;
using formats::zqmod::Number;
using registry::Comparison;
using registry::item_type;
using registry::SpecType;
using registry::ValueSpec;

constexpr std::string_view none_word = "none";

// Empty for anything but a number that integer_value can take as whole.
std::optional<i64> whole_value(const Value& value) {
  i64 whole = 0;
  if (value.type != ValueType::number || !integer_value(value.number, whole)) return {};
  return whole;
}
// Limits that are no whole numbers lose their fraction.
i64 whole_bound(const std::optional<Number>& bound, i64 otherwise) {
  i64 whole = 0;
  if (!bound) return otherwise;
  return integer_value(*bound, whole) ? whole : trunc_i64(number_to_double(*bound));
}

// One parameter of a hack, and what its value may become.
struct Subject {
  // Holds references throughout, so it may live no longer than the states it was made from;
  // scale_of uses it only within one call.
  const registry::Entry& entry;
  const registry::Parameter& parameter;
  std::size_t index;         // of the parameter
  const HackState& state;    // as shown
  const HackState& profile;  // as the mod has it
  i32 item;

  const Value& value() const { return state.values[index]; }
  // The parameter's own value, or the item's.
  const Value& part_of(const Value& whole) const {
    // An item the list doesn't have, like the negative ones that stand for no item, gives the
    // whole value.
    const bool has_item = item >= 0 && static_cast<std::size_t>(item) < whole.items.size();
    return has_item ? whole.items[static_cast<std::size_t>(item)] : whole;
  }

  bool tied_to_others() const;  // to other items or parameters
  bool accepts(const Value& candidate, const ValueSpec& spec) const;
  std::vector<Value> known_values() const;
};

bool Subject::tied_to_others() const {
  // An item is bound by the other items of its list, a whole parameter by the constraints of its
  // hack.
  if (item >= 0) return parameter.spec.increasing || parameter.spec.unique;
  const auto constraints = registry::constraints_of(entry);
  return std::any_of(constraints.begin(), constraints.end(),
                     [this](const registry::Constraint& c) { return c.left == index || c.right == index; });
}

// Checks the candidate by itself first, then in its place among the others. `spec` describes the
// single value, while the parameter's own spec describes the whole list.
bool Subject::accepts(const Value& candidate, const ValueSpec& spec) const {
  Value checked;
  if (registry::check_value(spec, candidate, parameter.name, checked)) return false;
  if (!tied_to_others()) return true;
  if (item >= 0) {
    Value list = value();
    if (static_cast<std::size_t>(item) >= list.items.size()) return true;
    list.items[static_cast<std::size_t>(item)] = candidate;
    return !registry::check_value(parameter.spec, list, parameter.name, checked);
  }
  const auto constraints = registry::constraints_of(entry);
  // Tried on a copy, with the other parameters as they are now shown.
  std::vector<Value> values = state.values;
  values[index] = candidate;
  return std::all_of(constraints.begin(), constraints.end(),
                     [&values](const registry::Constraint& constraint) { return holds(constraint, values); });
}

// Collects the values this parameter is known to take: baseline, on, presets, profile and the
// present one. They come in that order and without repeats, and text_scale offers them so.
std::vector<Value> Subject::known_values() const {
  std::vector<Value> known;
  const auto add = [&](const Value& candidate) {
    // A list too short for this item has nothing to offer, and part_of would give the whole list
    // instead.
    if (item >= 0 && static_cast<std::size_t>(item) >= candidate.items.size()) return;
    const Value& value = part_of(candidate);
    if (std::none_of(known.begin(), known.end(), [&value](const Value& other) { return values_equal(other, value); }))
      known.push_back(value);
  };
  add(registry::literal_value(parameter.baseline));
  add(registry::literal_value(parameter.on));
  for (const registry::Preset& preset : registry::presets_of(entry)) {
    for (u32 i = 0; i < preset.pairs.count; ++i) {
      // The pairs of a preset are a stretch of one table shared by the presets.
      const registry::PresetPair& pair = registry::table().preset_pairs[preset.pairs.first + i];
      if (pair.parameter == index) add(registry::literal_value(pair.literal));
    }
  }
  // The profile's state may have no value for this parameter.
  if (index < profile.values.size()) add(profile.values[index]);
  add(value());
  return known;
}

ParameterScale list_scale(std::vector<Value> values, const Value& otherwise) {
  // Gives the scale at least one stop, so there is always something to show.
  if (values.empty()) values.push_back(otherwise);
  ParameterScale scale;
  scale.values = std::move(values);
  return scale;
}

ParameterScale count_scale(const Subject& subject) {
  const ValueSpec& spec = subject.parameter.spec;
  const auto& items = subject.value().items;
  const i64 now = static_cast<i64>(items.size());
  const i64 least = spec.items ? spec.items->minimum : 0;
  // Without limits on the count, the list can grow by one item at a time.
  i64 most = spec.items ? spec.items->maximum : now + 1;
  // Items that are appended count up from the last one.
  if (spec.type == SpecType::integer_list && spec.increasing && spec.maximum && !items.empty()) {
    // With items 3, 8 and a maximum of 10, there is room for 9 and 10, so 2 + 10 - 8 = 4 items are
    // the most.
    if (const auto last = whole_value(items.back())) most = std::min(most, now + whole_bound(spec.maximum, 0) - *last);
  }
  ParameterScale scale;
  scale.whole = true;
  scale.first = least;
  scale.count = std::max(most, least) - least + 1;
  return scale;
}

struct WholeRange {
  i64 least, most;
};

// Items of a rising list stay between their neighbours.
void keep_between_neighbours(const Subject& subject, WholeRange& range) {
  // In 2, 5, 9 the middle item may go from 3 to 8.
  if (subject.item < 0 || !subject.parameter.spec.increasing) return;
  const auto& items = subject.value().items;
  const auto place = static_cast<std::size_t>(subject.item);
  if (place > 0 && place <= items.size()) {
    if (const auto before = whole_value(items[place - 1])) range.least = std::max(range.least, *before + 1);
  }
  if (place + 1 < items.size()) {
    if (const auto after = whole_value(items[place + 1])) range.most = std::min(range.most, *after - 1);
  }
}

void keep_constraints(const Subject& subject, WholeRange& range) {
  if (subject.item != whole_parameter) return;
  for (const registry::Constraint& constraint : registry::constraints_of(subject.entry)) {
    const bool left = constraint.left == subject.index;
    if (!left && constraint.right != subject.index) continue;
    const std::size_t other = left ? constraint.right : constraint.left;
    // Only whole numbers on the other side can move the ends here; other values leave the range
    // alone.
    const auto bound = other < subject.state.values.size() ? whole_value(subject.state.values[other]) : std::nullopt;
    if (!bound) continue;
    const bool strict = constraint.comparison == Comparison::less || constraint.comparison == Comparison::more;
    const bool below = constraint.comparison == Comparison::at_most || constraint.comparison == Comparison::less;
    // The subject is the smaller side if it stands left of a less or right of a more, and then the
    // other value caps it from above. Otherwise it is the larger side and gets a lower limit.
    if (below == left) {
      // `strict` counts as 1 or 0: less than 10 allows up to 9, at most 10 allows 10.
      range.most = std::min(range.most, *bound - strict);
    } else {
      range.least = std::max(range.least, *bound + strict);
    }
  }
}

ParameterScale whole_scale(const Subject& subject, SpecType type) {
  constexpr i64 room = 1000;  // above the value, where nothing limits it
  const ValueSpec& spec = subject.parameter.spec;
  const auto now = whole_value(subject.part_of(subject.value()));
  WholeRange range{};
  // Without a minimum the range starts at 0, or at the present value if that is negative. A value
  // of 250 without limits gets 0 to 1250.
  range.least = whole_bound(spec.minimum, now && *now < 0 ? *now : 0);
  range.most = whole_bound(spec.maximum, (now && *now >= range.least ? *now : range.least) + room);
  keep_between_neighbours(subject, range);
  keep_constraints(subject, range);

  ParameterScale scale;
  scale.whole = true;
  scale.none_stop = type == SpecType::integer_or_none;
  // At least 1, as the step is divided by below.
  scale.step = std::max<i64>(whole_bound(spec.step, 1), 1);
  // Rounds the start up to a multiple of the step: with step 5, 7 becomes 10 and -7 becomes -5.
  // The step is added before the second remainder because C++ gives a negative remainder for
  // negative numbers.
  const i64 beyond = ((range.least % scale.step) + scale.step) % scale.step;
  scale.first = beyond ? range.least + scale.step - beyond : range.least;
  if (range.most < scale.first) {
    // No multiple of the step is left in the range, so the scale stays at the present value.
    scale.first = now.value_or(range.least);
  } else {
    scale.count = (range.most - scale.first) / scale.step + 1;
  }
  return scale;
}

// 10^exponent such that the range holds about a thousand to ten thousand of them, but never less than a millionth.
i32 decimal_step(f64 span) {
  // A span of 50 gives -2, which makes 5000 steps of 0.01; a span of 1 gives -3 and 1000 steps. A
  // span of 0 ends at -6 by the limit in the second loop.
  i32 exponent = 0;
  while (span >= 1e4 * std::pow(10.0, exponent)) ++exponent;
  while (exponent > -6 && 1e3 * std::pow(10.0, exponent) > span) --exponent;
  return exponent;
}

ParameterScale number_scale(const Subject& subject) {
  ValueSpec spec = subject.parameter.spec;
  // The parameter may be a list, but each stop is checked as a single number.
  spec.type = SpecType::number;
  const f64 least = spec.minimum ? number_to_double(*spec.minimum) : 0;
  const f64 most = spec.maximum ? number_to_double(*spec.maximum) : least + 1;
  const i32 exponent = decimal_step(most - least);
  const f64 unit = std::pow(10.0, exponent);

  // Rounded inwards, so no stop lies outside the limits. From 0 to 1 with a unit of 0.001, i runs
  // from 0 to 1000.
  const i64 first = trunc_i64(std::ceil(least / unit)), last = trunc_i64(std::floor(most / unit));
  std::vector<Value> stops;
  stops.reserve(static_cast<std::size_t>(std::max<i64>(last - first, 0)) + 8);  // and some that are known
  // Between the limits anything goes, unless there is more to heed than them.
  const bool only_limits = !spec.step && !subject.tied_to_others();
  for (i64 i = first; i <= last; ++i) {
    Number number = formats::zqmod::number_from_integer(i);
    // The stop is made of a whole number and a decimal exponent, so 123 with -3 is 0.123 exactly
    // and not the nearest binary fraction. Zero keeps its exponent.
    if (i) number.exponent += exponent;
    number.is_integer = number.exponent >= 0;
    Value stop = make_number(number);
    if ((only_limits && i > first && i < last) || subject.accepts(stop, spec)) stops.push_back(std::move(stop));
  }
  // Known values may lie between the steps, such as 0.12345 between 0.123 and 0.124. Adding them
  // keeps the present value and the presets within reach of the slider.
  for (const Value& known : subject.known_values()) {
    if (known.type != ValueType::number || !subject.accepts(known, spec)) continue;
    // Inserting at the lower bound keeps the stops sorted, which the next search needs, and shows
    // whether the number is there already.
    const auto place = std::lower_bound(stops.begin(), stops.end(), known, [](const Value& a, const Value& b) {
      return compare_numbers(a.number, b.number) < 0;
    });
    if (place == stops.end() || compare_numbers(place->number, known.number) != 0) stops.insert(place, known);
  }
  return list_scale(std::move(stops), subject.part_of(subject.value()));
}

ParameterScale text_scale(const Subject& subject) {
  ValueSpec spec = subject.parameter.spec;
  spec.type = SpecType::string;
  // Free text can't be counted through, so only the known texts that pass the check are offered.
  std::vector<Value> texts = subject.known_values();
  std::erase_if(texts, [&](const Value& text) {
    Value checked;
    return text.type != ValueType::string || registry::check_value(spec, text, subject.parameter.name, checked);
  });
  return list_scale(std::move(texts), subject.part_of(subject.value()));
}

}  // namespace

i32 ParameterScale::stops() const {
  // The stop for none comes on top of the count, as `none_stop` adds 1 or 0.
  const i64 number = whole ? count + none_stop : static_cast<i64>(values.size());
  return static_cast<i32>(std::clamp<i64>(number, 1, INT32_MAX));
}

Value ParameterScale::value_at(i32 stop) const {
  stop = std::clamp(stop, 0, stops() - 1);
  if (!whole) return values.empty() ? Value{} : values[static_cast<std::size_t>(stop)];
  if (none_stop && stop == 0) return make_string(none_word);
  // With a none stop the numbers start at stop 1: first 10 and step 5 make stop 3 the value 20.
  return make_integer(first + (stop - none_stop) * step);
}

i32 ParameterScale::nearest(const Value& value) const {
  if (whole) {
    if (value.type == ValueType::string && value.string == none_word) return 0;
    // A value that is neither none nor a number ends up at the first number.
    i64 at = first;
    if (const auto number = whole_value(value)) {
      at = *number;
    } else if (value.type == ValueType::number) {
      at = trunc_i64(std::round(number_to_double(value.number)));
    }
    at = std::clamp(at, first, first + (count - 1) * step);
    // Adding half a step rounds to the nearest stop: with first 10 and step 5, 18 gives (2 + 18 -
    // 10) / 5 = 2, which is 20. A none stop moves this up by one.
    return static_cast<i32>(std::min<i64>(none_stop + (step / 2 + at - first) / step, INT32_MAX));
  }
  const auto same =
      std::find_if(values.begin(), values.end(), [&value](const Value& stop) { return values_equal(stop, value); });
  if (same != values.end()) return static_cast<i32>(same - values.begin());
  if (value.type != ValueType::number) return 0;
  const f64 wanted = number_to_double(value.number);
  i32 nearest = 0;
  f64 least = INFINITY;
  for (std::size_t i = 0; i < values.size(); ++i) {
    if (values[i].type != ValueType::number) continue;
    const f64 distance = std::abs(number_to_double(values[i].number) - wanted);
    // Of two stops equally far away, the earlier one stays.
    if (distance >= least) continue;
    least = distance;
    nearest = static_cast<i32>(i);
  }
  return nearest;
}

ParameterScale scale_of(const Dialog& dialog, std::span<const HackState> states, std::size_t hack,
                        std::size_t parameter, i32 item) {
  const registry::Entry& entry = *standard_hacks()[hack];
  const Subject subject{entry,        registry::parameters_of(entry)[parameter], parameter,
                        states[hack], profile_state(dialog.developer, hack),     item};
  // Comes before the choice by type, because a count is a whole number whatever the list holds.
  if (item == item_count) return count_scale(subject);
  const ValueSpec& spec = subject.parameter.spec;
  const SpecType type = item >= 0 ? item_type(spec.type) : spec.type;
  switch (type) {
    case SpecType::integer:
    case SpecType::integer_or_none:
      return whole_scale(subject, type);
    case SpecType::number:
      return number_scale(subject);
    case SpecType::string:
      return text_scale(subject);
    case SpecType::enumeration: {
      std::vector<Value> words;
      // Offers every word, even those that other items of a unique list already have; set_stop
      // lets the two change places.
      for (const std::string_view word : registry::enum_values_of(spec)) words.push_back(make_string(word));
      return list_scale(std::move(words), subject.part_of(subject.value()));
    }
    default:
      // Other types get a single stop with the present value, so their slider can't move.
      return list_scale({}, subject.part_of(subject.value()));
  }
}

}  // namespace zq::ui::engine_settings
