// Single player entry: the buttons of the single player menu, and whether a skirmish may start.
#pragma once

#include <array>
#include <string>

#include "ui/frontend-state/main-menu.h"

namespace zq::ui::frontend_state::game_entry {

namespace controller {
inline constexpr i32 open = 0, human = 1, computer = 2;
}
inline constexpr i32 no_alliance = 5;

struct SkirmishSlot {
  i32 controller = controller::open;
  i32 side = 0;
  i32 ally_group = no_alliance;  // 0 to 4, or `no_alliance`
  i32 metal = 1000;
  i32 energy = 1000;
  i32 color = 0;  // 0 to 9
  bool enabled() const { return controller != controller::open; }
};

struct SkirmishSettings {
  std::array<SkirmishSlot, 11> slots{};
  u32 slot_count = 0;    // how many are in use
  std::string map_name;  // at most 255 bytes
};

enum class Button : u8 { new_campaign, skirmish, load_game, options, previous_menu, any_mission };
enum class Sound : u8 { big_button, skirmish, options, previous, any_mission };
enum class Message : u8 { no_terrain = 2, no_opponents = 3, too_many_players = 4, all_allied = 5 };

class Services {
 public:
  virtual ~Services() = default;
  virtual void play_sound(Sound sound, u32 flags) = 0;
  virtual void select_cursor_animation(i32 cursor) = 0;
  virtual std::string translate(Message message) = 0;
  virtual void show_frontend_message(const std::string& text, i32 wrap_width, i32 first, i32 second) = 0;
  virtual void clear_event_selection(MenuHandle menu) = 0;
  virtual void clear_frontend_selection() = 0;
};

class SinglePlayerHost : public Services {
 public:
  virtual bool button_result(MenuHandle menu, Button button) = 0;
  virtual void open_load_game() = 0;
  virtual void open_options() = 0;
};

class SkirmishHost : public Services {
 public:
  virtual bool select_map(const std::string& name) = 0;  // false when its description or terrain is missing
  virtual i32 map_player_capacity() = 0;
  virtual void apply_skirmish_players() = 0;
  virtual void save_preferences() = 0;
};

void handle_single_player_event(State& state, const main_menu::Event& event, SinglePlayerHost& host);

// All throw std::invalid_argument for a count of slots that the settings can't hold.
u32 computer_count(const SkirmishSettings& settings);
u32 human_count(const SkirmishSettings& settings);
bool spectator_skirmish(const SkirmishSettings& settings);  // two computers or more, and nobody else
bool all_enabled_players_allied(const SkirmishSettings& settings);

// Starts the skirmish, or tells the player why it can't start. True when it starts.
bool start_selected_skirmish(State& state, const SkirmishSettings& settings, MenuHandle menu, SkirmishHost& host);

void reset_mission_results(State& state);

}  // namespace zq::ui::frontend_state::game_entry
