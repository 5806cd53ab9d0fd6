// The skirmish screen: a row of buttons for each player, and the rules of the match.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "data/match-rules-view.h"
#include "ui/frontend-state/preferences.h"

namespace zq::ui::frontend_state::skirmish_ui {

using game_entry::SkirmishSettings;
using initialization::Preferences;
using main_menu::Event;

struct UiState {
  i32 selected_slot = 0;
  u16 base_widget_count = 0;  // gadgets of the screen without the rows
  i32 side_count = 0;         // set by whoever loads the sides
};

// A gadget to add to the screen.
struct SlotWidget {
  bool picture = false;  // else a button
  std::string name;      // ends in the slot's number
  i16 x = 0, y = 0;
  u16 width = 0, height = 0;
  u16 attribs[2] = {0, 0};
  i32 stages = 0;
  std::string_view sprite;  // of a button
  std::string help;
};

enum class Button : u8 {
  start,
  previous_menu,
  commander_death,
  start_location,
  mapping,
  line_of_sight,
  select_map,
  difficulty
};
enum class Sprite : u8 { ally_icons, player_colors };

inline constexpr std::string_view player_count_sound = "SkirmishCheat";

class Host : public game_entry::SkirmishHost {
 public:
  using game_entry::SkirmishHost::play_sound;
  virtual MenuHandle frontend_menu() = 0;
  virtual void clear_backbuffer() = 0;
  virtual MenuHandle load_menu(std::string_view layout) = 0;
  virtual void install_event_callback(MenuHandle menu) = 0;
  virtual void load_background(std::string_view name) = 0;
  virtual void install_input_callback() = 0;  // typed characters come to `handle_player_count_code`
  virtual void set_input_enabled(bool enabled) = 0;
  virtual void add_menu_flags(u32 flags) = 0;
  virtual void select_map_index(i32 index) = 0;
  virtual std::string selected_map_name() = 0;
  virtual i16 widget_count() = 0;
  virtual void set_widget_count(i16 count) = 0;
  virtual void create_slot_widget(const SlotWidget& widget) = 0;
  virtual std::string translate_ui(const std::string& text) = 0;
  virtual void set_text(MenuHandle menu, const std::string& gadget, const std::string& text, i32 unused) = 0;
  virtual void set_enabled(const std::string& gadget, bool enabled) = 0;
  virtual void set_button_stage(const std::string& gadget, i32 stage) = 0;
  virtual void select_difficulty_label(const std::string& gadget, i32 status) = 0;
  virtual data::match_rules::AiDifficultyNames difficulty_names() = 0;
  virtual void set_side_stage(const std::string& gadget, i32 side) = 0;
  virtual void set_tooltip(const std::string& gadget, const std::string& text) = 0;
  virtual void set_image(const std::string& gadget, Sprite sprite, i32 frame) = 0;
  virtual void set_image_frame(const std::string& gadget, i32 frame) = 0;
  virtual std::optional<u16> team_icon_frame_count() = 0;
  virtual void zero_team_icon_frame_origin(u16 frame) = 0;
  virtual i32 color_frame_count() = 0;
  virtual void invalidate_menu() = 0;
  virtual void refresh_help_text() = 0;
  virtual std::string selected_widget_name(const Event& event) = 0;
  virtual bool button_result(MenuHandle menu, Button button) = 0;
  virtual i32 event_button(MenuHandle menu) = 0;  // 1 the left, 2 the right one
  virtual void capture_input() = 0;
  virtual void play_ui_sound(std::string_view name, u32 flags) = 0;
  virtual bool open_map_selection() = 0;
};

void setup(State& state, SkirmishSettings& settings, Preferences& preferences, UiState& ui, Host& host);
void populate(SkirmishSettings& settings, const Preferences& preferences, UiState& ui, Host& host);

// True when the match starts.
bool handle_event(State& state, SkirmishSettings& settings, Preferences& preferences, UiState& ui, const Event& event,
                  Host& host);

// Typing the marker and a Roman number from III to X changes the number of rows. `history`: newest last.
inline constexpr char player_count_marker = '+';
void handle_player_count_code(State& state, SkirmishSettings& settings, Preferences& preferences, UiState& ui,
                              std::span<u8, 15> history, Host& host, initialization::PreferencesHost& store);

}  // namespace zq::ui::frontend_state::skirmish_ui
