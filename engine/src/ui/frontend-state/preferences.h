// Preferences of the game: how players set up display, sound, speeds and rules, and how that is kept.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "ui/frontend-state/game-entry.h"
#include "view/display-options.h"

namespace zq::ui::frontend_state::initialization {

using game_entry::SkirmishSettings;

inline constexpr std::string_view general_section = "Brunmark", skirmish_section = "Brunmark\\Skirmish";

struct Rules {
  i32 commander_death = 1;  // 1: the game ends with the commander
  i32 mapping = 1;          // 1: terrain is black until explored
  i32 line_of_sight = 1;
  i32 los_type = 1;  // 1: hills block the view
};

namespace visual = display_option;
namespace sound {
inline constexpr u16 mode_mask = 7, restore_volume = 8, acknowledgements = 16, build_effects = 32, speech = 64;
}
inline constexpr u16 music_mode = 1;    // of `music_flags`
inline constexpr u32 all_missions = 1;  // of `mission_flags`

inline constexpr u8 usual_scroll_speed = 32;

struct Preferences {
  i32 interface_type = 0;
  u32 display_width = 640, display_height = 480;
  i32 side = 0;
  i32 difficulty = 1;  // 0 to 2
  u8 scroll_speed = usual_scroll_speed;
  Rules single_rules, multi_rules, skirmish_rules;
  i32 screen_chat = 1;
  u16 visual_flags = 0, sound_flags = 0, music_flags = 0;
  u16 display_flags = 0;  // `game_option`, but bits 1 to 4: a colour depth, 6 or 7
  u32 mission_flags = 0;
  i32 gamma = 12, movie_output_rate = 10, text_lines = 10, text_scroll = 10, mouse_speed = 10;
  u16 game_speed = 10;
  u8 unit_chat = 10, unit_chat_text = 5, cd_mode = 4;
  i32 fx_volume = 27, music_volume = 32;
  i32 skirmish_difficulty = 1;
  i32 skirmish_location = 1;  // 1 fixed start locations, 0 random
  std::string password, nickname, game_name, image_output_directory;
  // Set when the player edited them: only then are they saved.
  i32 image_output_directory_changed = 0, movie_output_rate_changed = 0;
};

struct DisplayModeSetting {
  u32 width = 640, height = 480;
  u8 tall = 0;  // the mode is also the least that may be chosen
};
inline constexpr DisplayModeSetting base_display_mode_setting{}, tall_display_mode_setting{1024, 768, 1};

enum class AudioMode : u8 { unchanged, placed, plain };

// The program's store of named values, and what else preferences ask of it.
class PreferencesHost {
 public:
  virtual ~PreferencesHost() = default;
  virtual std::optional<u32> read_number(std::string_view section, std::string_view key) = 0;
  virtual void write_number(std::string_view section, std::string_view key, u32 value) = 0;
  // Nothing for a text of `limit` bytes or more.
  virtual std::optional<std::string> read_string(std::string_view section, std::string_view key, u32 limit) = 0;
  virtual void write_string(std::string_view section, std::string_view key, std::string_view text) = 0;
  virtual void audio_mode(AudioMode mode) = 0;
  virtual void mixing_buffers(u32 count) = 0;
  virtual void wave_volume(u32 value) = 0;
  virtual void cd_volume(u32 value) = 0;
  virtual bool nickname_override_enabled() = 0;
  virtual std::string nickname_override() = 0;
  virtual std::string game_name_override() = 0;
  virtual std::optional<std::string> user_name() = 0;
  virtual std::string application_directory() = 0;
  virtual std::string own_image_output_directory() = 0;  // empty without a player folder
  virtual void select_map_list(i32 list) = 0;
  virtual void select_map_index(i32 index) = 0;
  virtual std::string selected_map_name() = 0;
  virtual u32 mixing_buffer_count() = 0;
  virtual u32 wave_out_volume() = 0;
  virtual u32 cd_audio_volume() = 0;
  virtual bool keep_stored_password() = 0;
};

void load_preferences(State& state, SkirmishSettings& skirmish, Preferences& preferences, PreferencesHost& host,
                      const DisplayModeSetting& display);
void save_preferences(const State& state, const SkirmishSettings& skirmish, Preferences& preferences,
                      PreferencesHost& host);
void write_all_missions(const Preferences& preferences, PreferencesHost& host);
void write_skirmish_player_count(const SkirmishSettings& skirmish, PreferencesHost& host);

// The text, when it is shorter than `limit` and without a zero byte; throws otherwise.
std::string checked(std::string text, u32 limit);

}  // namespace zq::ui::frontend_state::initialization
