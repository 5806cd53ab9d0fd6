/*
 * Turns clicks, keys and drags on rows of the developer page into changes of the draft's
 * hack_overrides, which are kept down to what differs from the profile. The entry points at the
 * end choose toggle_open, set_toggle or set_stop by the kind of row. The latter two work inside
 * edited, which compares the overrides before and after to tell changed from redraw. New parameter
 * values go through set_parameter. Rows must match the dialog's present state, because their
 * indexes, flags and stops are relied on.
 */
#include "ui/engine-settings/developer/developer-edits.h"

#include <algorithm>

#include "ui/engine-settings/developer/parameter-scales.h"

namespace zq::ui::engine_settings::developer {
namespace {

using namespace data::mod_profile;
using registry::SpecType;
using registry::ValueSpec;

std::vector<HackOverride>& overrides(Dialog& dialog) { return dialog.draft.hack_overrides; }

// Only for rows that stand for a parameter: the default of -1 would turn into a huge index here.
const ValueSpec& spec_of(const DeveloperRow& row) {
  return registry::parameters_of(*standard_hacks()[row.hack])[static_cast<std::size_t>(row.parameter)].spec;
}

// The player's change of this hack: a new one when there is none, or none that the hack can still take.
HackOverride& override_of(Dialog& dialog, std::size_t hack) {
  const registry::Entry& entry = *standard_hacks()[hack];
  const HackState& profile = profile_state(dialog.developer, hack);
  auto& all = overrides(dialog);
  auto found =
      std::find_if(all.begin(), all.end(), [&](const HackOverride& known) { return known.name == entry.name; });
  // A new change starts as a copy of the profile's state, so it changes nothing until the caller
  // edits it, and tidy can drop it again.
  if (found == all.end()) found = all.insert(all.end(), {std::string{entry.name}, profile.on, {}});
  // shown_hacks ignores a change that doesn't fit, so the player sees the profile's values.
  // Starting again from these keeps the edit in line with what is on screen.
  if (!override_fits(entry, profile, *found)) {
    found->on = profile.on;
    found->parameters.clear();
  }
  return *found;
}

// What changes nothing isn't kept.
void tidy(Dialog& dialog, std::size_t hack) {
  // Call this last in an edit: erasing may leave references from override_of dangling. A change
  // that only switches the hack the other way than the profile has it stays, even without
  // parameters.
  const std::string_view name = standard_hacks()[hack]->name;
  const bool on = profile_state(dialog.developer, hack).on;
  std::erase_if(overrides(dialog), [&](const HackOverride& override) {
    return override.name == name && override.on == on && override.parameters.empty();
  });
}

// Changing a parameter also switches its hack on. With an own value of 5, setting 7 stores an
// override; setting 5 again removes it, and tidy then drops the whole entry if the profile has the
// hack on.
void set_parameter(Dialog& dialog, const DeveloperRow& row, Value value) {
  const registry::Entry& entry = *standard_hacks()[row.hack];
  const auto index = static_cast<std::size_t>(row.parameter);
  const std::string_view name = registry::parameters_of(entry)[index].name;
  const std::vector<Value> own = on_values(entry, profile_state(dialog.developer, row.hack));
  HackOverride& override = override_of(dialog, row.hack);
  override.on = true;
  // Removing the old entry first keeps at most one for each name.
  std::erase_if(override.parameters, [name](const ParameterOverride& known) { return known.name == name; });
  value.source = 0;
  if (!values_equal(value, own[index])) override.parameters.push_back({std::string{name}, std::move(value)});
  tidy(dialog, row.hack);
}

DialogAction toggle_open(Dialog& dialog, const DeveloperRow& row) {
  const bool area = row.kind == DeveloperRowKind::area_header;
  auto& flags = area ? dialog.developer.open_areas : dialog.developer.open_hacks;
  const std::size_t index = area ? row.area : row.hack;
  // The flags may be shorter than the list, even empty. They only ever grow, and new ones are 0,
  // which means folded.
  flags.resize(std::max(flags.size(), area ? developer_areas().size() : standard_hacks().size()));
  // A row whose state no longer agrees with the flag is out of date, and toggling by it would do
  // the opposite of what was shown.
  if (index >= flags.size() || (flags[index] != 0) != row.open) return DialogAction::none;
  flags[index] = !row.open;
  return DialogAction::redraw;
}

// Runs the edit and tells whether the player's changes are others now.
template <class Edit>
DialogAction edited(Dialog& dialog, Edit&& edit) {
  // Comparing whole lists means that an edit that ends where it began, such as a step beyond the
  // end of a slider, counts as no change.
  const std::vector<HackOverride> before = overrides(dialog);
  edit();
  return overrides(dialog) == before ? DialogAction::redraw : DialogAction::changed;
}

// The words of a set that are on, in the registry's order.
Value set_with(const Value& now, const ValueSpec& spec, i32 changed, bool on) {
  // Going through the registry's words and not the present items gives a fixed order and leaves
  // out unknown words. With words a, b, c and only c on, switching on index 0 gives a, c.
  Value set = make_list();
  const auto words = registry::enum_values_of(spec);
  for (std::size_t i = 0; i < words.size(); ++i) {
    const bool was_on = std::any_of(now.items.begin(), now.items.end(),
                                    [word = words[i]](const Value& item) { return item.string == word; });
    if (static_cast<i32>(i) == changed ? on : was_on) set.items.push_back(make_string(words[i]));
  }
  return set;
}

DialogAction set_toggle(Dialog& dialog, const DeveloperRow& row, bool on) {
  if (row.locked) return DialogAction::redraw;
  return edited(dialog, [&] {
    if (row.kind == DeveloperRowKind::hack) {
      HackOverride& override = override_of(dialog, row.hack);
      override.on = on;
      // Switching a hack off forgets its changed parameters; switching it on keeps those it has.
      if (!on) override.parameters.clear();
      tidy(dialog, row.hack);
    } else if (row.item >= 0) {
      // This has to be a copy, because the vector returned by shown_hacks is gone at the end of
      // the statement.
      const Value now = shown_hacks(dialog)[row.hack].values[static_cast<std::size_t>(row.parameter)];
      set_parameter(dialog, row, set_with(now, spec_of(row), row.item, on));
    } else {
      set_parameter(dialog, row, make_boolean(on));
    }
  });
}

// An item at the end of a list that grows.
Value next_item(const Value& list, const ValueSpec& spec) {
  const auto& items = list.items;
  // Rising lists go on from their last item: after 3, 8 comes 9. The maximum isn't looked at here;
  // count_scale limits the count so that there is room.
  i64 last = 0;
  if (spec.type == SpecType::integer_list && spec.increasing && !items.empty() &&
      items.back().type == ValueType::number && integer_value(items.back().number, last))
    return make_integer(last + 1);
  const auto words = registry::enum_values_of(spec);
  if (spec.type == SpecType::enumeration_list && spec.unique) {
    // Takes the first word that isn't in the list yet, so that the items stay different.
    for (const std::string_view word : words) {
      if (std::none_of(items.begin(), items.end(), [word](const Value& item) { return item.string == word; }))
        return make_string(word);
    }
  }
  if (!items.empty()) return items.back();
  if (spec.type == SpecType::enumeration_list) return make_string(words.empty() ? "" : words.front());
  if (spec.type == SpecType::number_list) return spec.minimum ? make_number(*spec.minimum) : make_integer(0);
  if (spec.type == SpecType::integer_list)
    return make_integer(spec.minimum ? trunc_i64(number_to_double(*spec.minimum)) : 0);
  return make_string("");
}

DialogAction set_stop(Dialog& dialog, const DeveloperRow& row, i32 stop) {
  if (row.locked || row.kind != DeveloperRowKind::slider) return DialogAction::redraw;
  // The scale is built from the state before the edit, the same that the row's stops were counted
  // on. value_at clamps the stop, so callers may pass one too low or too high.
  const std::vector<HackState> states = shown_hacks(dialog);
  const auto index = static_cast<std::size_t>(row.parameter);
  const Value value = scale_of(dialog, states, row.hack, index, row.item).value_at(stop);
  const ValueSpec& spec = spec_of(row);
  return edited(dialog, [&] {
    if (row.item == whole_parameter) return set_parameter(dialog, row, value);
    Value list = states[row.hack].values[index];
    if (row.item == item_count) {
      i64 count = 0;
      if (value.type != ValueType::number || !integer_value(value.number, count) || count < 0) return;
      // Shrinking drops items from the end. Growing asks next_item anew each time, so 3, 8 grown
      // to four items becomes 3, 8, 9, 10.
      if (list.items.size() > static_cast<std::size_t>(count)) list.items.resize(static_cast<std::size_t>(count));
      while (list.items.size() < static_cast<std::size_t>(count)) list.items.push_back(next_item(list, spec));
    } else {
      const auto place = static_cast<std::size_t>(row.item);
      if (place >= list.items.size()) return;
      // Where no two may be equal, they change places.
      if (spec.unique) {
        // Needs a copy, as the loop may overwrite other items with it. In a, b, c, setting the
        // first to c puts a in the last place and gives c, b, a.
        const Value old = list.items[place];
        for (Value& item : list.items)
          if (values_equal(item, value)) item = old;
      }
      list.items[place] = value;
    }
    set_parameter(dialog, row, std::move(list));
  });
}

// The middle counts as right: a switch at 415 that is 52 wide is on from 441.
bool right_half(const SourceRect& rect, i32 x) { return x >= rect.x + rect.width / 2; }

}  // namespace

// A click on a switch picks the half under the pointer and doesn't flip it, so clicking the half
// already in force changes nothing. On a hack's row, the rest of the row folds and unfolds.
DialogAction release_on(Dialog& dialog, const DeveloperRow& row, i32 x) {
  switch (row.kind) {
    case DeveloperRowKind::switch_item:
      return set_toggle(dialog, row, right_half(row.control_rect, x));
    case DeveloperRowKind::hack:
      if (x >= row.switch_rect.x && x < row.switch_rect.x + row.switch_rect.width)
        return set_toggle(dialog, row, right_half(row.switch_rect, x));
      return toggle_open(dialog, row);
    case DeveloperRowKind::area_header:
      return toggle_open(dialog, row);
    default:
      return DialogAction::redraw;
  }
}

DialogAction activate(Dialog& dialog, const DeveloperRow& row) {
  // Relies on area_header and hack being the first two kinds. Here a hack's row only folds; step
  // is what switches it with the keyboard.
  if (row.kind <= DeveloperRowKind::hack) return toggle_open(dialog, row);
  return row.kind == DeveloperRowKind::switch_item ? set_toggle(dialog, row, !row.on) : DialogAction::none;
}

DialogAction step(Dialog& dialog, const DeveloperRow& row, bool forward) {
  switch (row.kind) {
    case DeveloperRowKind::area_header:
      // Forward unfolds and back folds; a header already that way is left alone.
      return forward != row.open ? toggle_open(dialog, row) : DialogAction::none;
    case DeveloperRowKind::hack:
    case DeveloperRowKind::switch_item:
      return set_toggle(dialog, row, forward);
    case DeveloperRowKind::slider:
      return set_stop(dialog, row, row.stop + (forward ? 1 : -1));
    default:
      return DialogAction::none;
  }
}

DialogAction drag_to(Dialog& dialog, const DeveloperRow& row, i32 x) {
  return set_stop(dialog, row, stop_at(row.control_rect, x, row.stop_count));
}

DialogAction set_active_only(Dialog& dialog, bool on) {
  // This belongs to the view and not to the draft, so it never reports changed.
  dialog.developer.active_only = on;
  return DialogAction::redraw;
}

bool restore_profile_enabled(const Dialog& dialog) { return dialog.draft.developer_mode; }

DialogAction restore_profile_values(Dialog& dialog) {
  // Outside developer mode the overrides are out of force but kept, so they aren't dropped here
  // either.
  if (!dialog.draft.developer_mode || overrides(dialog).empty()) return DialogAction::redraw;
  overrides(dialog).clear();
  return DialogAction::changed;
}

}  // namespace zq::ui::engine_settings::developer
