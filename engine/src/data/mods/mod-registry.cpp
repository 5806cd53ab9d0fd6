/*
 * Turns the handwritten registry rows into one flat table, then answers lookups on it. Builder
 * appends the row groups in registry order, putting parameters, words, literals, presets and
 * constraints into shared lists, where owners refer to them by ranges or indexes. The table is
 * built on the first call of table() and is constant from then on. The lookup functions cut spans
 * out of those lists, so an entry or spec makes sense only together with this table. Names and
 * summaries are views of the characters in the rows, which must outlive it; composed titles and
 * constraint texts are kept in the table itself.
 */
#include "data/mods/mod-registry.h"

#include <algorithm>

#include "base/enum-rows.h"
#include "data/mods/mod-registry-rows.h"

namespace zq::data::mod_profile::registry {
namespace {

// The keys are first words of entry names. One without a row, such as "limits", is shown by
// area_title as it stands.
constexpr std::pair<std::string_view, std::string_view> area_titles[] = {
    {"ai", "AI"},
    {"air", "Aircraft"},
    {"console", "Console"},
    {"economy", "Economy"},
    {"intel", "Vision and Radar"},
    {"network", "Network"},
    {"orders", "Orders"},
    {"recorder", "Recorder"},
    {"repair", "Repair"},
    {"setup", "Game Setup"},
    {"sharing", "Sharing"},
    {"teams", "Teams"},
    {"ui", "Interface"},
    {"units", "Units"},
    {"veterancy", "Veterancy"},
    {"weapons", "Weapons"},
};

std::string_view first_word(std::string_view name) { return name.substr(0, name.find('.')); }

// "ai.attack-wave-size" is the Attack Wave Size.
std::string title_of(std::string_view name) {
  // These words are put in capitals throughout: "los" becomes "LOS", while others get only a
  // capital first letter.
  constexpr std::string_view shorthands[] = {"ai", "los", "id", "crc"};
  std::string title;
  // Without a dot, find gives npos, and adding 1 wraps it to 0, so the whole name is used.
  for (std::string_view rest = name.substr(name.find('.') + 1); !rest.empty();) {
    const std::size_t end = std::min(rest.find_first_of("-."), rest.size());
    std::string word{rest.substr(0, end)};
    const bool shorthand = std::find(std::begin(shorthands), std::end(shorthands), word) != std::end(shorthands);
    for (std::size_t i = 0; i < (shorthand ? word.size() : 1); ++i) {
      if (word[i] >= 'a' && word[i] <= 'z') word[i] = static_cast<char>(word[i] - 'a' + 'A');
    }
    title += (title.empty() ? "" : " ") + word;
    // Drops the word and its separator. The last word has no separator, and remove_prefix must not
    // go past the end, hence the minimum.
    rest.remove_prefix(std::min(end + 1, rest.size()));
  }
  return title;
}

class Builder {
 public:
  Table build() {
    append(layout_rows());
    append(limit_rows());
    append(match_rows());
    append(program_rows());
    // The move matters: titles and constraint texts are views of strings in table_.texts. A copy
    // would leave them looking at the Builder's strings, which die with it.
    return std::move(table_);
  }

 private:
  // Returns the index of an equal literal or adds a new one, so equal values share an index.
  // Indexes stay right because the list only grows.
  u16 literal(const char* text) {
    const Value value = parse_value(text);
    const auto known = std::find_if(table_.literals.begin(), table_.literals.end(),
                                    [&](const Value& other) { return values_equal(value, other); });
    if (known == table_.literals.end()) {
      table_.literals.push_back(value);
      return static_cast<u16>(table_.literals.size() - 1);
    }
    return static_cast<u16>(known - table_.literals.begin());
  }

  // A null text means no limit or no step, which is different from a limit of 0.
  static std::optional<Number> number(const char* text) {
    return text ? std::optional(parse_value(text).number) : std::nullopt;
  }

  ValueSpec spec(const SpecRow& row) {
    // The range must be taken before the insert, while the size is still the index of the first
    // new word.
    const Range words{static_cast<u32>(table_.enum_values.size()), static_cast<u32>(row.words.size())};
    table_.enum_values.insert(table_.enum_values.end(), row.words.begin(), row.words.end());
    return {row.type,  number(row.minimum), number(row.maximum), number(row.step),
            row.items, row.increasing,      row.unique,          words};
  }

  // A section that isn't named here makes its entry a hack, so a new section of another kind needs
  // a line.
  static EntryKind kind_of(std::string_view name) {
    const std::string_view section = first_word(name);
    if (section == "identity") return EntryKind::identity;
    if (section == "layout") return EntryKind::layout;
    if (section == "limits") return EntryKind::limit;
    if (section == "data-keys") return EntryKind::data_key;
    return section == "strings" || section == "media" ? EntryKind::text : EntryKind::hack;
  }

  // Gives the place within the row, not in the table's list. An unknown name gives the number of
  // parameters, one past the last place.
  static u16 parameter_of(const EntryRow& row, std::string_view name) {
    const auto found = std::find_if(row.parameters.begin(), row.parameters.end(),
                                    [&](const ParameterRow& parameter) { return parameter.name == name; });
    return static_cast<u16>(found - row.parameters.begin());
  }

  void append(const std::vector<EntryRow>& rows) {
    for (const EntryRow& row : rows) {
      Entry entry;
      entry.name = row.name;
      entry.kind = kind_of(row.name);
      entry.area_key = first_word(row.name);
      entry.live = entry.area_key == "ui";
      entry.implemented = row.implemented;
      entry.idle = row.idle;
      // An entry without parameters has no values to differ from the baseline, so it counts as
      // acting alone.
      entry.acts_alone = row.acts_alone || row.parameters.empty();
      entry.summary = row.summary;
      // The texts are in a deque because adding at its end leaves the earlier strings where they
      // are; a growing vector could move them and break the views.
      entry.title = table_.texts.emplace_back(title_of(row.name));
      // Taken before the loop adds anything. While it runs, spec and literal write only to other
      // lists, so the entry's parameters stay next to each other.
      entry.parameters = {static_cast<u32>(table_.parameters.size()), static_cast<u32>(row.parameters.size())};
      for (const ParameterRow& parameter : row.parameters) {
        const u16 baseline = literal(parameter.baseline);
        const u16 on = parameter.on ? literal(parameter.on) : baseline;
        table_.parameters.push_back({parameter.name, spec(parameter.spec), baseline, on, parameter.unit});
      }
      append_constraints(row, entry);
      append_presets(row, entry);
      table_.entries.push_back(entry);
    }
  }

  void append_constraints(const EntryRow& row, Entry& entry) {
    // The signs bring their own spaces, so min, at_most and max give "min <= max". A new
    // comparison needs a row here and a case in holds.
    constexpr base::EnumRow<Comparison, const char*> signs[] = {{Comparison::at_most, " <= "},
                                                                {Comparison::less, " < "},
                                                                {Comparison::at_least, " >= "},
                                                                {Comparison::more, " > "}};
    static_assert(base::rows_in_order(signs));
    entry.constraints = {static_cast<u32>(table_.constraints.size()), static_cast<u32>(row.constraints.size())};
    for (const ConstraintRow& constraint : row.constraints) {
      const std::string_view text = table_.texts.emplace_back(
          std::string(constraint.left) + base::said_of(signs, constraint.comparison) + constraint.right);
      table_.constraints.push_back(
          {parameter_of(row, constraint.left), constraint.comparison, parameter_of(row, constraint.right), text});
    }
  }

  void append_presets(const EntryRow& row, Entry& entry) {
    entry.presets = {static_cast<u32>(table_.presets.size()), static_cast<u32>(row.presets.size())};
    for (const PresetRow& preset : row.presets) {
      // Presets have ranges at two levels: the entry's covers its presets, and this one covers the
      // pairs of a single preset.
      const Range pairs{static_cast<u32>(table_.preset_pairs.size()), static_cast<u32>(preset.values.size())};
      for (const auto& [parameter, value] : preset.values) {
        table_.preset_pairs.push_back({parameter_of(row, parameter), literal(value)});
      }
      table_.presets.push_back({preset.name, pairs});
    }
  }

  Table table_;
};

// The range must lie within the list. The span copies nothing and looks straight into the table.
template <class T>
std::span<const T> part(const std::vector<T>& list, Range range) {
  return std::span(list).subspan(range.first, range.count);
}

}  // namespace

const Table& table() {
  // Built once, even when several threads ask first. Nothing that runs during the build may call
  // table() or the lookups that use it, since entering this initialisation again is undefined.
  static const Table built = Builder{}.build();
  return built;
}

// Compares the full name, section included, entry by entry; null when there is none.
const Entry* find_entry(std::string_view name) {
  const auto& entries = table().entries;
  const auto found =
      std::find_if(entries.begin(), entries.end(), [&](const Entry& entry) { return entry.name == name; });
  return found == entries.end() ? nullptr : &*found;
}

std::span<const Parameter> parameters_of(const Entry& entry) { return part(table().parameters, entry.parameters); }
std::span<const Preset> presets_of(const Entry& entry) { return part(table().presets, entry.presets); }
std::span<const Constraint> constraints_of(const Entry& entry) { return part(table().constraints, entry.constraints); }
std::span<const std::string_view> enum_values_of(const ValueSpec& spec) {
  return part(table().enum_values, spec.enum_values);
}
const Value& literal_value(u16 index) { return table().literals.at(index); }

// The result counts within the entry, as the parameter numbers in constraints and presets do, so
// it can't index the table's whole list.
i32 find_parameter(const Entry& entry, std::string_view name) {
  const std::span<const Parameter> parameters = parameters_of(entry);
  for (std::size_t i = 0; i < parameters.size(); ++i) {
    if (parameters[i].name == name) return static_cast<i32>(i);
  }
  return -1;
}

std::string_view area_title(std::string_view area) {
  for (const auto& [key, title] : area_titles) {
    if (key == area) return title;
  }
  // This view is of the caller's own characters, so it lasts only as long as they do.
  return area;
}

bool holds(const Constraint& constraint, std::span<const Value> values) {
  // A place outside the values leaves nothing to compare, so the constraint counts as kept. The
  // same goes for a value such as "none" in the test below.
  if (constraint.left >= values.size() || constraint.right >= values.size()) return true;
  const Value &left = values[constraint.left], &right = values[constraint.right];
  if (left.type != ValueType::number || right.type != ValueType::number) return true;
  // Below 0 when left is smaller, 0 when equal. For 3 and 5, at_most and less hold; for 5 and 5,
  // at_most and at_least do.
  const int order = formats::zqmod::compare_numbers(left.number, right.number);
  switch (constraint.comparison) {
    case Comparison::at_most:
      return order <= 0;
    case Comparison::less:
      return order < 0;
    case Comparison::at_least:
      return order >= 0;
    case Comparison::more:
      return order > 0;
  }
  return false;
}

}  // namespace zq::data::mod_profile::registry
