/*
 * Runs the list from which a skirmish map is chosen. `open` takes the names from the host, sorts
 * them, binds them to the list and previews the current row. `preview_selection` repeats the
 * preview for the row that the host reports, and `handle_event` copies the chosen name into the
 * settings or clears up when the menu is left. The host keeps the row while the names stay in
 * `ModalState`, so a row number is an index into the sorted `items`.
 */
#include "ui/frontend-state/map-selection.h"

#include <algorithm>
#include <stdexcept>

#include "base/ascii.h"

namespace zq::ui::frontend_state::map_selection {
namespace {

// A name may have up to 255 bytes. The total counts each name with one byte more than its length.
constexpr std::size_t most_maps = 3000, name_limit = 256, most_name_bytes = 96'000, summary_limit = 100;
constexpr u32 modal_flags = 0x880;

// Sets the host's picture to none after the release, so a second call does nothing.
void release_shown_picture(Host& host) {
  const PictureHandle shown = host.picture();
  if (shown == PictureHandle::none) return;
  host.release_picture(shown);
  host.set_picture(PictureHandle::none);
}

bool in_list(const ModalState& modal, i16 index) {
  return index >= 0 && static_cast<std::size_t>(index) < modal.items.size();
}

// The reference points into `modal.items` and lasts until that list changes.
const std::string& selected_name(const ModalState& modal, Host& host) {
  const i16 index = host.selected_map_index();
  if (!in_list(modal, index)) throw std::out_of_range("map selection index outside owned map list");
  return modal.items[static_cast<std::size_t>(index)];
}

// The row of the current map; of a map that isn't listed, the row of last time, while there is one.
void select_current_row(const ModalState& modal, const std::string& map_name, Host& host) {
  // The comparison is exact, so a name that differs in case counts as not listed.
  const auto current = std::ranges::find(modal.items, map_name);
  if (current != modal.items.end()) {
    host.set_selected_map_index(static_cast<i16>(current - modal.items.begin()));
  } else if (!in_list(modal, host.selected_map_index())) {
    // Row 0 exists, as `open` goes no further with a count of 0.
    host.set_selected_map_index(0);
  }
}

// A list longer than `count` is cut before the sort, so the host's order decides which names drop
// out.
void fill_items(ModalState& modal, std::size_t count, Host& host) {
  modal.items = host.copy_map_names();
  if (modal.items.size() < count) throw std::runtime_error("map enumeration changed while opening modal");
  modal.items.resize(count);
  sort_map_names(modal.items);
}

}  // namespace

void sort_map_names(std::vector<std::string>& names) {
  if (names.size() > most_maps) throw std::runtime_error("map list exceeds the game's sorting capacity");
  std::size_t bytes = 0;
  for (const std::string& name : names) {
    if (name.size() >= name_limit || name.find('\0') != std::string::npos) {
      throw std::runtime_error("map name cannot fit the game's map field");
    }
    // `bytes` stays at or below the limit, so the subtraction can't wrap. Once it is exactly
    // 96,000, even an empty name is refused.
    if (name.size() >= most_name_bytes - bytes)
      throw std::runtime_error("map list exceeds the game's sorting byte capacity");
    bytes += name.size() + 1;
  }
  // Names up to the last one with a backslash in front keep to themselves.
  const auto apart =
      std::find_if(names.rbegin(), names.rend(), [](const std::string& name) { return name.starts_with('\\'); }).base();
  const auto sort = [](auto begin, auto end) {
    std::ranges::stable_sort(begin, end, {}, [](const std::string& name) { return base::lower(name); });
  };
  // The names b, \x, C, a become \x, b, a, C, as the first two are sorted apart from the rest.
  // Without a backslash name the first range is empty.
  sort(names.begin(), apart);
  sort(apart, names.end());
}

bool open(ModalState& modal, const SkirmishSettings& settings, Host& host) {
  const std::size_t count = host.map_count();
  if (!count) {
    host.show_frontend_message(host.translate_ui(std::string{no_maps_message}), 320, 1, 1);
    return false;
  }
  if (count > most_maps) throw std::runtime_error("invalid enumerated map count");
  if (modal.active) throw std::logic_error("map selection modal already active");
  modal.modal = host.load_modal("SELMAP.GUI", modal_flags);
  modal.active = 1;
  host.install_map_event_callback(modal.modal);
  host.load_background("DSELECTMAP2");
  // Sorted before they are bound, since the row numbers that come back index `items`.
  fill_items(modal, count, host);
  host.bind_map_names(modal.items);
  host.install_map_selection_callback();
  select_current_row(modal, settings.map_name, host);
  try {
    preview_selection(modal, host);
  } catch (const std::runtime_error& error) {  // another one can be chosen
    host.show_frontend_message(error.what(), 480, 1, 1);
  }
  host.set_input_enabled(true);
  host.add_menu_flags(64);
  host.select_cursor_animation(cursor::normal);
  return true;
}

void preview_selection(const ModalState& modal, Host& host) {
  if (host.select_map(selected_name(modal, host))) update_preview(host);
}

void update_preview(Host& host) {
  const std::string summary = host.map_memory_requirement_text() + "  " + host.translate_ui("Players") + ": " +
                              host.permitted_player_counts_text();
  // Checked before the first change to the screen, so a summary that is too long leaves the old
  // preview whole.
  if (summary.size() >= summary_limit) throw std::runtime_error("map summary is 100 bytes or longer");
  if (host.has_map_name_widget()) host.set_modal_text("MAPNAME", host.map_display_name(), 0);
  host.set_modal_text("SIZE", summary, 0);
  release_shown_picture(host);
  const LoadedPicture loaded = host.load_picture(host.terrain_resource_path());
  host.set_picture(loaded.handle);
  const auto place = host.picture_size();
  if (loaded.handle != PictureHandle::none && place) {
    // The size comes in cells: 320 of them are 5120 pixels.
    host.fit_picture(loaded.handle, place->width, place->height, loaded.width * 16, loaded.height * 16);
  }
  host.set_modal_text("DESCRIPTION", host.map_description(), 0);
  host.invalidate_menu();
}

void handle_event(ModalState& modal, SkirmishSettings& settings, const Event& event, Host& host) {
  if (event.code == main_menu::menu_left) {
    release_shown_picture(host);
    // Clears `active` too, without which the next `open` would throw.
    modal = {};
    return;
  }
  const bool load = host.button_result(event.menu, Button::load);
  // `map_names` chooses the map just as `load` does, but without the sound.
  if (load || host.button_result(event.menu, Button::map_names)) {
    if (load) host.play_ui_sound("SmallButton", 0);
    settings.map_name = selected_name(modal, host);
    host.select_map(settings.map_name);
    host.set_parent_map_name(event.menu, settings.map_name);
  } else if (host.button_result(event.menu, Button::previous_menu)) {
    host.play_ui_sound("Previous", 0);
  } else {
    host.clear_event_selection(event.menu);
  }
}

}  // namespace zq::ui::frontend_state::map_selection
