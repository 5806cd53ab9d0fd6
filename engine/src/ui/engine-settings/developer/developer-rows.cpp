/*
 * Lays out the developer page as a flat list of rows, from the profile's states with the player's
 * overrides laid over them. Placer walks the areas, their hacks and the parameters of these, going
 * down into what is unfolded, and moves its y along with each row. Rows that take input get
 * control numbers in the order they are placed, which developer_row later turns back into rows.
 * Sliders get their stops from scale_of. Text is reduced to ASCII and broken into lines by the
 * helpers at the end.
 */
#include "ui/engine-settings/developer/developer-rows.h"

#include <algorithm>

#include "ui/engine-settings/developer/parameter-scales.h"
#include "ui/engine-settings/dialog/hints.h"

namespace zq::ui::engine_settings {
namespace {

using namespace data::mod_profile;
using registry::SpecType;

constexpr std::size_t summary_width = 45;  // characters
// The right edge is shared by the rows: 158 + 309, 176 + 291 and 415 + 52 all make 467.
constexpr i32 hack_indent = 176, item_indent = 186, right_edge = 467;

// Places one row below the other.
struct Placer {
  // The states are worked out once here, so the whole layout shows one moment of the dialog. The
  // dialog is held by reference and must outlive the placer.
  explicit Placer(const Dialog& settings) : dialog(settings), states(shown_hacks(settings)) {}

  const Dialog& dialog;
  std::vector<HackState> states;
  DeveloperRows placed;
  // Rows are placed as if not scrolled; scroll_developer_rows moves them afterwards.
  i32 y = geometry::developer_scroll.view.y;
  // Numbers follow the placing order, so folding or hiding rows gives those below other numbers.
  i32 next_control = control::first_list_row;

  bool editable() const { return dialog.draft.developer_mode; }

  // The new row inherits area, hack, parameter, item and lock from `about`. The returned reference
  // holds only until the next add, which may move the rows in memory; so callers finish a row
  // before they place another.
  DeveloperRow& add(const DeveloperRow& about, DeveloperRowKind kind, i32 height, std::string label) {
    DeveloperRow row = about;
    row.kind = kind;
    row.y = y;
    row.height = height;
    row.label = std::move(label);
    y += height;
    return placed.rows.emplace_back(std::move(row));
  }
  void take_control(DeveloperRow& row) { row.focus = next_control++; }

  void place_area(std::size_t area);
  void place_hack(const DeveloperRow& about);
  void place_hack_content(const DeveloperRow& about);
  void place_parameter(DeveloperRow about);
  void place_text(const DeveloperRow& about, DeveloperRowKind kind, std::string text);
  void place_switch(const DeveloperRow& about, std::string label, i32 indent, bool on);
  void place_slider(const DeveloperRow& about, std::string label, i32 indent);
};

void Placer::place_area(std::size_t index) {
  const HackArea& area = developer_areas()[index];
  const auto active =
      std::count_if(area.hacks.begin(), area.hacks.end(), [this](std::size_t i) { return states[i].on; });
  // With the filter on, an area without active hacks loses its header too.
  if (!active && dialog.developer.active_only) return;
  DeveloperRow about;
  about.area = index;
  about.hack = area.hacks.front();
  const auto& flags = dialog.developer.open_areas;
  DeveloperRow& header = add(about, DeveloperRowKind::area_header, 20, std::string{area.title});
  take_control(header);
  // Flags that aren't there yet count as folded.
  header.open = index < flags.size() && flags[index];
  // Reads, for example, "2 of 7 on". The total includes hacks that the filter hides.
  header.value_text = std::to_string(active) + " " + translated("of") + " " + std::to_string(area.hacks.size()) + " " +
                      translated("on");
  header.label_rect = {168, header.y + 2, 211, 16};
  header.control_rect = {158, header.y, 309, 20};
  header.value_rect = {387, header.y + 2, 80, 16};
  header.marker_rect = {159, header.y + 7, 5, 5};
  if (!header.open) return;

  // A sorted copy, since the shared area is ordered by untranslated titles. The values stay
  // indexes into standard_hacks, so states and flags still fit.
  std::vector<std::size_t> hacks = area.hacks;
  std::stable_sort(hacks.begin(), hacks.end(), [](std::size_t a, std::size_t b) {
    return title_before(translated(standard_hacks()[a]->title), translated(standard_hacks()[b]->title));
  });
  for (const std::size_t hack : hacks) {
    if (dialog.developer.active_only && !states[hack].on) continue;
    about.hack = hack;
    place_hack(about);
  }
}

void Placer::place_hack(const DeveloperRow& about) {
  const registry::Entry& entry = *standard_hacks()[about.hack];
  const auto& flags = dialog.developer.open_hacks;
  DeveloperRow& row = add(about, DeveloperRowKind::hack, 20, std::string{entry.title});
  take_control(row);
  row.open = about.hack < flags.size() && flags[about.hack];
  row.on = states[about.hack].on;
  // A hack that isn't implemented can be switched off if the profile or an override has it on, but
  // not on again. The lock holds only the switch; the row still folds.
  row.locked = !editable() || (!entry.implemented && !row.on);
  row.label_rect = {176, row.y + 2, 231, 16};
  row.control_rect = {158, row.y, 309, 20};
  row.switch_rect = {415, row.y + 2, 52, 16};
  row.marker_rect = {167, row.y + 7, 5, 5};
  // The flag is read before more rows are placed, as these may invalidate `row`.
  if (row.open) place_hack_content(about);
}

void Placer::place_hack_content(const DeveloperRow& about) {
  const registry::Entry& entry = *standard_hacks()[about.hack];
  y += 2;
  place_text(about, DeveloperRowKind::hack_name, std::string{entry.name});
  for (std::string& line : summary_lines(entry.summary))
    place_text(about, DeveloperRowKind::text_line, std::move(line));
  if (!entry.live) place_text(about, DeveloperRowKind::next_match_note, "Applies at next match");
  if (!entry.implemented) place_text(about, DeveloperRowKind::text_line, "Not implemented by this engine.");
  // The parameters are listed only while the hack is on, so place_parameter can rely on the state
  // having values.
  if (!states[about.hack].on) {
    place_text(about, DeveloperRowKind::text_line, "Off: it plays as 3.1c.");
  } else {
    for (std::size_t i = 0; i < registry::parameters_of(entry).size(); ++i) {
      DeveloperRow parameter = about;
      parameter.parameter = static_cast<i32>(i);
      // Being unimplemented doesn't lock the parameters; only the mode does.
      parameter.locked = !editable();
      place_parameter(parameter);
    }
  }
  y += 2;
}

// Taken by value, because the item is set anew for each of the rows below.
void Placer::place_parameter(DeveloperRow about) {
  const auto index = static_cast<std::size_t>(about.parameter);
  const registry::Parameter& parameter = registry::parameters_of(*standard_hacks()[about.hack])[index];
  const Value& value = states[about.hack].values[index];
  const std::string name{parameter.name};
  const SpecType type = parameter.spec.type;
  if (type == SpecType::boolean)
    return place_switch(about, name, hack_indent, value.type == ValueType::boolean && value.boolean);
  // Relies on the order of SpecType, with the lists and the set lying between these two. What lies
  // outside gets one slider for its whole value.
  if (type < SpecType::integer_list || type > SpecType::enumeration_set) return place_slider(about, name, hack_indent);

  DeveloperRow& caption = add(about, DeveloperRowKind::caption, 14, name);
  caption.label_rect = {176, caption.y + 1, 291, 12};
  // Unlocked, yet it takes no input, since a caption is given no control.
  caption.locked = false;
  if (type == SpecType::enumeration_set) {
    // A set has a switch for each word it could hold, not for each item it has. The item is the
    // word's index in the registry, which set_with goes by.
    about.item = 0;
    for (const std::string_view word : registry::enum_values_of(parameter.spec)) {
      const bool on = std::any_of(value.items.begin(), value.items.end(),
                                  [word](const Value& item) { return item.string == word; });
      place_switch(about, std::string{word}, item_indent, on);
      ++about.item;
    }
    return;
  }
  const auto& counts = parameter.spec.items;
  // A list of fixed length, or one without limits on its count, gets no slider for the count.
  if (counts && counts->minimum != counts->maximum) {
    about.item = item_count;
    place_slider(about, "Items", item_indent);
  }
  for (std::size_t i = 0; i < value.items.size(); ++i) {
    about.item = static_cast<i32>(i);
    place_slider(about, "Item " + std::to_string(i + 1), item_indent);
  }
}

void Placer::place_text(const DeveloperRow& about, DeveloperRowKind kind, std::string text) {
  DeveloperRow& row = add(about, kind, 12, std::move(text));
  row.label_rect = {176, row.y, 291, 12};
}

void Placer::place_switch(const DeveloperRow& about, std::string label, i32 indent, bool on) {
  DeveloperRow& row = add(about, DeveloperRowKind::switch_item, 20, std::move(label));
  take_control(row);
  row.on = on;
  row.label_rect = {indent, row.y + 2, 407 - indent, 16};
  row.control_rect = {415, row.y + 2, 52, 16};
}

void Placer::place_slider(const DeveloperRow& about, std::string label, i32 indent) {
  DeveloperRow& row = add(about, DeveloperRowKind::slider, 32, std::move(label));
  take_control(row);
  const i32 room = right_edge - indent;
  // Allows 9 for each character, but at most two thirds of the room. At indent 176 the room is
  // 291: a name of 10 characters gets 90, one of 30 would need 270 and is held to 194, which
  // leaves 89 for the value.
  const i32 label_width = std::min(9 * static_cast<i32>(row.label.size()), room * 2 / 3);
  row.label_rect = {indent, row.y + 2, label_width, 12};
  row.control_rect = {indent, row.y + 16, room, 14};
  row.value_rect = {indent + label_width + 8, row.y + 2, room - 8 - label_width, 12};

  const auto index = static_cast<std::size_t>(row.parameter);
  const registry::Parameter& parameter = registry::parameters_of(*standard_hacks()[row.hack])[index];
  const Value& whole = states[row.hack].values[index];
  // The count is wrapped as a value so that the scale and the text treat it like the others.
  const Value count = make_integer(static_cast<i64>(whole.items.size()));
  const Value& value = row.item == item_count        ? count
                       : row.item == whole_parameter ? whole
                                                     : whole.items[static_cast<std::size_t>(row.item)];
  const ParameterScale scale = scale_of(dialog, states, row.hack, index, row.item);
  row.stop_count = scale.stops();
  // A value between two stops gets the nearest one, while the text beside it still shows the exact
  // value.
  row.stop = scale.nearest(value);
  row.value_text = list_value_text(value, row.item == item_count ? "" : parameter.unit);
}

// Pieces that fit on a line; paths are cut behind a stroke.
void cut_word(std::string_view word, std::vector<std::string_view>& pieces) {
  while (word.size() > summary_width) {
    const std::size_t stroke = word.substr(0, summary_width).rfind('/');
    // The stroke stays with the piece before it. One at the very start is passed over, as cutting
    // there would split off nothing but the stroke.
    const std::size_t length = stroke != word.npos && stroke > 0 ? stroke + 1 : summary_width;
    pieces.push_back(word.substr(0, length));
    word.remove_prefix(length);
  }
  if (!word.empty()) pieces.push_back(word);
}

}  // namespace

DeveloperRows place_developer_rows(const Dialog& dialog) {
  Placer placer{dialog};
  const auto areas = developer_areas();
  // Only the order follows the translated titles. Each header keeps its index in developer_areas,
  // so the open flags mean the same area in every language.
  std::vector<std::size_t> order(areas.size());
  for (std::size_t i = 0; i < order.size(); ++i) order[i] = i;
  std::stable_sort(order.begin(), order.end(), [&areas](std::size_t a, std::size_t b) {
    return title_before(translated(areas[a].title), translated(areas[b].title));
  });
  for (const std::size_t area : order) placer.place_area(area);
  // The y after the last row is where the content ends.
  placer.placed.bottom = placer.y;
  return std::move(placer.placed);
}

// The amount is relative, so calls add up. Rectangles of no size stay as they are.
void scroll_developer_rows(DeveloperRows& rows, i32 amount) {
  for (DeveloperRow& row : rows.rows) {
    row.y -= amount;
    for (SourceRect* rect : {&row.label_rect, &row.control_rect, &row.switch_rect, &row.value_rect, &row.marker_rect})
      if (!rect->empty()) rect->y -= amount;
  }
  rows.bottom -= amount;
}

const DeveloperRow* developer_row(const DeveloperRows& rows, i32 control) {
  // Controls of the list count up from first_list_row; a lower one belongs to no row. The returned
  // pointer goes into `rows` and lasts as long as these aren't changed.
  if (control < control::first_list_row) return nullptr;
  const auto found = std::find_if(rows.rows.begin(), rows.rows.end(),
                                  [control](const DeveloperRow& row) { return row.focus == control; });
  return found == rows.rows.end() ? nullptr : &*found;
}

bool takes_input(const DeveloperRow& row) {
  // Locked area headers and hacks still take input, because they can be folded; set_toggle turns
  // down the locked switch itself. The comparison relies on these two being the first kinds.
  return row.focus != control::none && (!row.locked || row.kind <= DeveloperRowKind::hack);
}

std::vector<HackState> shown_hacks(const Dialog& dialog) {
  const auto hacks = standard_hacks();
  std::vector<HackState> states;
  states.reserve(hacks.size());
  // The result has the order of standard_hacks, so a hack's index works on both.
  for (std::size_t i = 0; i < hacks.size(); ++i) {
    const HackState& state = profile_state(dialog.developer, i);
    const HackOverride* override =
        dialog.draft.developer_mode ? find_override(dialog.draft.hack_overrides, hacks[i]->name) : nullptr;
    // A change that doesn't fit is left out as a whole, not applied in part.
    if (override && !override_fits(*hacks[i], state, *override)) override = nullptr;
    states.push_back(overridden_state(*hacks[i], state, override));
  }
  return states;
}

std::string active_only_text(const Dialog& dialog) {
  const std::vector<HackState> states = shown_hacks(dialog);
  const auto active = std::count_if(states.begin(), states.end(), [](const HackState& state) { return state.on; });
  return translated("Show Active Only") + " (" + std::to_string(active) + "/" + std::to_string(states.size()) + ")";
}

std::string ascii_text(std::string_view text) {
  // The keys are UTF-8 sequences of two bytes, the same length that their lead byte gives below,
  // so a match is removed whole.
  constexpr std::pair<std::string_view, std::string_view> replacements[] = {
      {"\xC2\xB0", " degrees"}, {"\xC2\xB7", "*"}, {"\xC3\x97", "x"}, {"\xC2\xB1", "+/-"}};
  std::string result;
  while (!text.empty()) {
    const auto lead = static_cast<u8>(text.front());
    if (lead >= 0x20 && lead < 0x7F) {
      result += text.front();
      text.remove_prefix(1);
      continue;
    }
    // The lead byte tells how long the character is, so an unknown one of three bytes gives one
    // question mark and not three. Control characters and stray bytes count as one.
    std::size_t length = lead >= 0xF0 ? 4 : lead >= 0xE0 ? 3 : lead >= 0xC0 ? 2 : 1;
    const auto* known = std::find_if(std::begin(replacements), std::end(replacements),
                                     [text](const auto& pair) { return text.starts_with(pair.first); });
    result += known == std::end(replacements) ? "?" : known->second;
    // A sequence cut off by the end of the text may be shorter than its lead byte says.
    text.remove_prefix(std::min(length, text.size()));
  }
  return result;
}

std::vector<std::string> summary_lines(std::string_view text) {
  // Converted before breaking, because a replacement can be longer than its character and the
  // width counts what is written. The pieces below are views into this string, so it must outlive
  // them.
  const std::string ascii = ascii_text(text);
  std::vector<std::string_view> pieces;
  for (std::string_view rest = ascii; !rest.empty();) {
    // Without another space the rest is the last word. Doubled spaces give empty words, which
    // cut_word drops.
    const std::size_t end = std::min(rest.find(' '), rest.size());
    cut_word(rest.substr(0, end), pieces);
    rest.remove_prefix(std::min(end + 1, rest.size()));
  }
  std::vector<std::string> lines;
  for (const std::string_view piece : pieces) {
    // The 1 is for the space: a line of 40 takes a piece of 4, but one of 5 starts a new line.
    // Neighbouring pieces of one cut word are together longer than a line, so no space gets into a
    // path.
    if (!lines.empty() && lines.back().size() + 1 + piece.size() <= summary_width) {
      lines.back().append(" ").append(piece);
    } else {
      lines.emplace_back(piece);
    }
  }
  return lines;
}

std::string list_value_text(const Value& value, std::string_view unit) {
  switch (value.type) {
    case ValueType::boolean:
      return value.boolean ? "ON" : "OFF";
    case ValueType::string:
      // An empty string is shown as a pair of quotes, so that the place doesn't look blank.
      return value.string.empty() ? "\"\"" : ascii_text(value.string);
    case ValueType::number: {
      std::string text = canonical_number_text(value.number);
      if (!unit.empty()) text.append(" ").append(unit);
      return ascii_text(text);
    }
    default:
      return {};
  }
}

}  // namespace zq::ui::engine_settings
