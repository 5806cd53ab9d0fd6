// Map selection: the list of maps over the skirmish screen, with a picture and the facts of each.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "ui/frontend-state/game-entry.h"

namespace zq::ui::frontend_state::map_selection {

using game_entry::SkirmishSettings;
using main_menu::Event;

// The code here compares it with `none` and otherwise hands it back to the host.
enum class PictureHandle : u64 { none = 0 };

// `open` fills this and `menu_left` sets it back to the defaults. `items` must keep the order that
// was bound to the list, since the host's row number is used as an index into it.
struct ModalState {
  MenuHandle modal = MenuHandle::none;
  std::vector<std::string> items;  // in the order shown
  // 1 from `open` until the menu is left; meanwhile another `open` throws std::logic_error.
  u8 active = 0;
};

enum class Button : u8 { map_names, load, previous_menu };

// In English, as `open` has it translated before showing it.
inline constexpr std::string_view no_maps_message = "There are no skirmish maps to choose from";

struct LoadedPicture {
  PictureHandle handle = PictureHandle::none;
  u32 width = 0, height = 0;  // of the map, in cells of 16 pixels
};
struct PictureSize {
  i16 width = 0, height = 0;
};

class Host {
 public:
  virtual ~Host() = default;
  virtual std::size_t map_count() = 0;
  // With fewer names than `map_count` gave, `open` throws; extra ones are dropped.
  virtual std::vector<std::string> copy_map_names() = 0;
  virtual std::string translate_ui(const std::string& text) = 0;
  virtual void show_frontend_message(const std::string& text, i32 wrap_width, i32 first, i32 second) = 0;
  virtual MenuHandle load_modal(std::string_view layout, u32 flags) = 0;
  virtual void install_map_event_callback(MenuHandle modal) = 0;
  virtual void load_background(std::string_view name) = 0;
  virtual void bind_map_names(std::span<const std::string> names) = 0;
  virtual void install_map_selection_callback() = 0;
  virtual void set_selected_map_index(i16 index) = 0;
  virtual i16 selected_map_index() = 0;  // below 0 for none
  virtual void set_input_enabled(bool enabled) = 0;
  virtual void add_menu_flags(u32 flags) = 0;
  virtual void select_cursor_animation(i32 cursor) = 0;
  virtual bool button_result(MenuHandle menu, Button button) = 0;
  virtual void play_ui_sound(std::string_view name, u32 flags) = 0;
  virtual void clear_event_selection(MenuHandle menu) = 0;
  // On false, `preview_selection` leaves the preview as it is.
  virtual bool select_map(const std::string& name) = 0;
  virtual void set_parent_map_name(MenuHandle menu, const std::string& name) = 0;
  virtual bool has_map_name_widget() = 0;
  virtual std::string map_display_name() = 0;
  virtual std::string map_memory_requirement_text() = 0;
  virtual std::string permitted_player_counts_text() = 0;
  virtual std::string map_description() = 0;
  virtual std::string terrain_resource_path() = 0;
  virtual void set_modal_text(const std::string& gadget, const std::string& text, i32 unused) = 0;
  virtual PictureHandle picture() = 0;
  virtual void set_picture(PictureHandle picture) = 0;
  virtual void release_picture(PictureHandle picture) = 0;
  virtual LoadedPicture load_picture(const std::string& path) = 0;
  // Without a value the picture isn't fitted.
  virtual std::optional<PictureSize> picture_size() = 0;  // of the place for the picture
  // The map's size is in pixels here, not in cells.
  virtual void fit_picture(PictureHandle picture, i32 box_width, i32 box_height, u32 map_width, u32 map_height) = 0;
  virtual void invalidate_menu() = 0;
};

// Throws std::runtime_error for a list that the game can't sort.
void sort_map_names(std::vector<std::string>& names);

// False, after a message, when there are no maps. A std::runtime_error from the first preview
// becomes a message, and the list opens all the same.
bool open(ModalState& modal, const SkirmishSettings& settings, Host& host);
// Throws std::out_of_range when the host's row isn't in `items`.
void preview_selection(const ModalState& modal, Host& host);
// Shows the map that the host has selected, so `select_map` must come first.
void update_preview(Host& host);
// The settings change for `load` or `map_names`; going back or leaving keeps them.
void handle_event(ModalState& modal, SkirmishSettings& settings, const Event& event, Host& host);

}  // namespace zq::ui::frontend_state::map_selection
