/*
 * Shows a limit for each unit that may be restricted and lets the host change it. restrict_open
 * makes sorted entries from the lobby's units and their sync records, two list lines to an entry.
 * A fixed number of slider rows shows the entries from first_entry on, and both the list and
 * SCROLLSLIDER move that window through scroll_to. A changed limit goes to the unit sync at once;
 * restrict_tick takes in changes from there and loads pictures one by one. restrict_close ends the
 * round by freeing the pictures and switching units on or off.
 */
#include "ui/multiplayer/panels/restrictions.h"

#include <algorithm>

#include "data/languages.h"
#include "ui/frontend/restriction-lists.h"

namespace zq::ui::frontend_multiplayer {
namespace {

constexpr i32 greatest_limit = frontend::greatest_restriction;  // the slider's place after it means no limit
constexpr i32 lines_per_entry = 2;
constexpr u32 picture_ticks = 2;

i32 entry_count(const RestrictPanel& state) { return static_cast<i32>(state.entries.size()); }

RestrictEntry* entry_at(RestrictPanel& state, i32 index) {
  return index >= 0 && index < entry_count(state) ? &state.entries[static_cast<std::size_t>(index)] : nullptr;
}

// A negative limit means none and takes the label after the greatest one. A row without an entry
// is cleared.
void show_count(const Lobby& lobby, Panel& panel, i32 row, const RestrictEntry* entry) {
  const i32 limit = entry && entry->limit >= 0 ? entry->limit : greatest_limit + 1;
  panel_set_text(panel, numbered("COUNT", row),
                 entry ? lobby_translate(lobby, frontend::restrict_limit_label(limit)) : "");
}

// Row 0 shows the entry at first_entry, and rows past the last entry are hidden. This must run
// after first_entry or any limit shown has changed.
void restrict_update_sliders(const Lobby& lobby, RestrictPanel& state, Panel& panel) {
  for (i32 row = 0; row < restrict_rows; ++row) {
    const RestrictEntry* entry = entry_at(state, state.first_entry + row);
    show_count(lobby, panel, row, entry);
    Control* slider = panel_control(panel, numbered("SLIDER", row));
    if (!slider) continue;
    slider->active = entry != nullptr;
    if (!entry) continue;
    slider->grayed = !state.editable || !entry->available;
    // Makes a move of the bar arrive as a press, which is how restrict_handle_event hears of it.
    slider->press_on_change = true;
    slider->scroll_bar.maximum = greatest_limit + 1;
    scroll_set_value(slider->scroll_bar, static_cast<u32>(entry->limit < 0 ? greatest_limit + 1 : entry->limit));
  }
}

void restrict_update_totals(const Lobby& lobby, RestrictPanel& state, Panel& panel) {
  const Control* list = panel_control(panel, "DESCLIST");
  // Both lines of an entry lead to it: rows 4 and 5 are entry 2.
  const RestrictEntry* entry = entry_at(state, list ? list->selected_row / lines_per_entry : 0);
  panel_set_text(panel, "ENERGYTEXT", std::to_string(entry ? trunc_i32(lobby.units[entry->unit].energy) : 0));
  panel_set_text(panel, "METALTEXT", std::to_string(entry ? trunc_i32(lobby.units[entry->unit].metal) : 0));
}

void restrict_on_count_slider(Lobby& lobby, RestrictPanel& state, Panel& panel, i32 row) {
  RestrictEntry* entry = entry_at(state, state.first_entry + row);
  if (!entry) return;
  // The slider is there, since this is reached just after a press that matched its name. Its last
  // place is beyond the greatest limit, which restrict_set_limit turns into no limit.
  restrict_set_limit(lobby, *entry,
                     static_cast<i32>(scroll_value(panel_control(panel, numbered("SLIDER", row))->scroll_bar)));
  show_count(lobby, panel, row, entry);
}

// Also the greatest value of first_entry, at which the last entry stands in the last row.
i32 hidden_entries(const RestrictPanel& state) { return std::max(entry_count(state) - restrict_rows, 0); }

void scroll_to(Lobby& lobby, RestrictPanel& state, Panel& panel, i32 entry) {
  state.first_entry = std::clamp(entry, 0, hidden_entries(state));
  if (Control* list = panel_control(panel, "DESCLIST"))
    list->top_row = static_cast<i16>(state.first_entry * lines_per_entry);
  restrict_update_sliders(lobby, state, panel);
}

void fit_scroll_slider(const RestrictPanel& state, Panel& panel) {
  Control* slider = panel_control(panel, "SCROLLSLIDER");
  if (!slider) return;
  slider->press_on_change = true;
  slider->active = hidden_entries(state) > 0;
  // Past this point there are more entries than rows, so the division by the count can't be by
  // zero.
  if (!slider->active) return;
  gui_input::ScrollBar& bar = slider->scroll_bar;
  // The knob takes the share of the bar that the rows in view have of all entries, but at least
  // 10. With the maximum set to the hidden entries, the bar's value is first_entry itself.
  bar.knob_size = static_cast<i16>(std::max(restrict_rows * slider->height / entry_count(state), 10));
  bar.range = static_cast<i16>(slider->height - bar.knob_size);
  bar.maximum = static_cast<u32>(hidden_entries(state));
}

void restrict_free_pictures(const Lobby& lobby, RestrictPanel& state) {
  for (RestrictEntry& entry : state.entries) {
    // The handle is set to 0 as it is given away, so a second call doesn't free it again.
    if (entry.picture && lobby.services.free_picture) lobby.services.free_picture(std::exchange(entry.picture, 0));
  }
}

// Those in view first.
void restrict_load_next_picture(const Lobby& lobby, RestrictPanel& state) {
  // Starts at the first entry in view and wraps round: with 10 entries and first_entry 8 the order
  // is 8, 9, 0, 1 and so on.
  for (i32 i = 0; i < entry_count(state) && lobby.services.load_picture; ++i) {
    RestrictEntry& entry = *entry_at(state, (state.first_entry + i) % entry_count(state));
    // Marked before loading, so a picture that fails to load is not asked for again. Each call
    // loads at most one.
    if (std::exchange(entry.picture_asked, true)) continue;
    entry.picture = lobby.services.load_picture(lobby.units[entry.unit].file_name);
    return;
  }
}

}  // namespace

void restrict_set_limit(Lobby& lobby, RestrictEntry& entry, i32 limit) {
  entry.limit = limit < 0 || limit > greatest_limit ? no_unit_limit : limit;
  unit_sync_set_limit(lobby, lobby.units[entry.unit].id, entry.limit);
}

void restrict_open(Lobby& lobby, RestrictPanel& state, Panel& panel) {
  // Must come before the state is replaced, which would lose the handles.
  restrict_free_pictures(lobby, state);
  state = {.editable = local_seat_hosts(lobby), .picture_clock = lobby_now(lobby)};
  for (u32 i = 1; i < lobby.units.size() && state.entries.size() < max_synced_units; ++i) {
    const LobbyUnit& unit = lobby.units[i];
    if (unit.unrestrictable || unit.name.empty()) continue;
    // The limit is stored twice: one copy follows the changes, the other is what Cancel returns
    // to.
    const UnitSyncRecord record = unit_sync_lookup(lobby, unit.id);
    state.entries.push_back({.title = std::string{data::languages::unit_display_name(unit.file_name, unit.name)},
                             .details = unit.description + " " + std::to_string(trunc_i32(unit.metal)) + "M  " +
                                        std::to_string(trunc_i32(unit.energy)) + "E",
                             .unit = i,
                             .limit = record.limit,
                             .opening_limit = record.limit,
                             .available = record.agreed});
  }
  // The carriage return sorts before a space or a letter, so "Tank" comes ahead of "Tank Two"
  // whatever their details say. Sorting has to precede the list lines, because a line's number
  // divided by two is the index of its entry.
  std::ranges::stable_sort(state.entries, {},
                           [](const RestrictEntry& entry) { return entry.title + "\r" + entry.details; });
  std::vector<std::string> lines;
  for (const RestrictEntry& entry : state.entries) lines.insert(lines.end(), {entry.title, entry.details});
  panel_fill_list(panel, "DESCLIST", std::move(lines));
  fit_scroll_slider(state, panel);
  restrict_follow_list(lobby, state, panel);
  for (const char* name : {"Load", "Save", "Reset"}) panel_set_grayed(panel, name, !state.editable);
}

void restrict_follow_list(Lobby& lobby, RestrictPanel& state, Panel& panel) {
  const Control* list = panel_control(panel, "DESCLIST");
  const i32 top = list ? list->top_row : 0;  // half an entry counts as a whole one, in the direction of the move
  scroll_to(lobby, state, panel, (top + (top > state.first_entry * lines_per_entry)) / lines_per_entry);
  if (Control* slider = panel_control(panel, "SCROLLSLIDER"))
    scroll_set_value(slider->scroll_bar, static_cast<u32>(state.first_entry));
  restrict_update_totals(lobby, state, panel);
}

void restrict_tick(Lobby& lobby, RestrictPanel& state, Panel& panel) {
  if (lobby_clock_passed(lobby_now(lobby), state.picture_clock)) {
    state.picture_clock = lobby_now(lobby) + picture_ticks - 1;
    restrict_load_next_picture(lobby, state);
  }
  bool news = false;
  // Takes every waiting record before the sliders are updated, so they are redrawn at most once a
  // tick.
  while (const auto record = unit_sync_pop_changed(lobby)) {
    for (RestrictEntry& entry : state.entries) {
      if (lobby.units[entry.unit].id != record->id) continue;
      // The exchange stores the new value and compares the old one in one step. opening_limit is
      // left alone, so Cancel ignores what has changed since the panel was opened.
      news |= std::exchange(entry.available, record->agreed) != record->agreed;
      news |= std::exchange(entry.limit, record->limit) != record->limit;
    }
  }
  if (news) restrict_update_sliders(lobby, state, panel);
}

RestrictAction restrict_handle_event(Lobby& lobby, RestrictPanel& state, Panel& panel) {
  const Press press{panel};
  if (press.is("Load") || press.is("Save") || press.is("Reset") || press.is("OK")) lobby_sound(lobby, "Options");
  if (press.is("Load")) return RestrictAction::load;
  if (press.is("Save")) return RestrictAction::save;
  if (press.is("OK")) return RestrictAction::close;
  if (press.is("Cancel")) {
    lobby_sound(lobby, "Previous");
    // Limits were sent out while the sliders moved, so cancelling has to send the opening ones
    // again.
    for (RestrictEntry& entry : state.entries) restrict_set_limit(lobby, entry, entry.opening_limit);
    return RestrictAction::close;
  }
  if (press.is("Reset")) {
    // Reset gives 0 to units marked restricted and the greatest limit to the others, which is not
    // the same as no limit.
    for (RestrictEntry& entry : state.entries)
      restrict_set_limit(lobby, entry, lobby.units[entry.unit].restricted ? 0 : greatest_limit);
    restrict_update_sliders(lobby, state, panel);
  }
  if (press.is("SCROLLSLIDER"))
    scroll_to(lobby, state, panel, static_cast<i32>(scroll_value(panel_control(panel, "SCROLLSLIDER")->scroll_bar)));
  for (i32 row = 0; row < restrict_rows; ++row) {
    if (press.is(numbered("SLIDER", row))) restrict_on_count_slider(lobby, state, panel, row);
  }
  return RestrictAction::none;
}

void restrict_close(Lobby& lobby, RestrictPanel& state) {
  restrict_free_pictures(lobby, state);
  // Just a limit of exactly 0 switches a unit off.
  for (const RestrictEntry& entry : state.entries)
    unit_sync_set_enabled(lobby, lobby.units[entry.unit].id, entry.limit != 0);
}

}  // namespace zq::ui::frontend_multiplayer
