// Console host: what the console's commands ask of the program.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "sim/match-runtime/legacy-records.h"

namespace zq::ui::console {

struct Console;

enum class CrashTest : u8 { debug_break, heap_exhaustion, labelled_heap_exhaustion, divide_fault };

struct PosterArea {  // map pixels
  i32 x = 0, y = 0, width = 0, height = 0;
};

// Each function may be missing. Names of files and folders are the game's own, with backslashes.
// Extensions may set entries, so all of them are pointers: who set which is told by comparing them.
struct ConsoleHost {
  void* user = nullptr;
  void (*post)(void* user, const char* text, u8 kind) = nullptr;

  // The player's options. Those in the match's records are kept with `options_changed`, and the next four too.
  void (*options_changed)(void* user) = nullptr;
  void (*set_scroll_speed)(void* user, u8 speed) = nullptr;
  void (*set_gamma)(void* user, i32 tenths) = nullptr;
  void (*set_output_directory)(void* user, std::string_view folder) = nullptr;
  void (*set_capture_rate)(void* user, i32 frames_per_second) = nullptr;
  std::string (*output_directory)(void* user) = nullptr;

  // Picture and sound.
  void (*drop_model_images)(void* user) = nullptr;
  void (*set_model_light)(void* user, i32 x, i32 y, i32 z) = nullptr;
  void (*reset_sight)(void* user, bool clear_mapping) = nullptr;
  i32 (*logo_count)(void* user) = nullptr;
  void (*play_track)(void* user, i32 track) = nullptr;
  void (*stop_track)(void* user) = nullptr;
  void (*change_music_mode)(void* user, i32 mode) = nullptr;
  void (*flip_sound_3d)(void* user) = nullptr;
  void (*flip_novelty_voice)(void* user) = nullptr;

  // Players and their units.
  void (*player_status_changed)(void* user) = nullptr;  // of the local one; other machines are to hear of it
  void (*give)(void* user, u8 from, u8 to, f32 amount, bool metal) = nullptr;
  void (*destroy_units_of_player)(void* user, u8 player) = nullptr;
  void (*kill_every_unit)(void* user) = nullptr;
  void (*scenario_off)(void* user) = nullptr;
  void (*spawn_unit)(void* user, u8 player, u16 type, const FixedVec3& position) = nullptr;
  u16 (*find_unit_type)(void* user, std::string_view name) = nullptr;  // 0 for none
  void (*kill_type_units)(void* user, u16 type) = nullptr;
  void (*reload_type)(void* user, u16 type) = nullptr;
  void (*issue_mission)(void* user, u8 kind, i32 value, i32 second_value) = nullptr;  // to the selection

  // The map.
  void (*meteor_strike)(void* user) = nullptr;
  void (*set_meteors)(void* user, bool on) = nullptr;
  void (*burn_features)(void* user) = nullptr;
  void (*burn_feature)(void* user, i32 column, i32 row) = nullptr;
  void (*put_feature)(void* user, std::string_view name, i32 column, i32 row) = nullptr;

  // Routes and computer players.
  void (*set_search_credit)(void* user, i32 nodes) = nullptr;
  void (*set_search_weight)(void* user, i32 weight) = nullptr;  // 16.16
  void (*reload_profiles)(void* user) = nullptr;
  void (*write_computer_report)(void* user, u8 player, std::string_view file) = nullptr;
  void (*apply_weight)(void* user, u8 player, std::string_view pattern, f32 factor) = nullptr;
  void (*apply_limit)(void* user, u8 player, std::string_view pattern, i32 limit) = nullptr;

  // Files.
  std::optional<std::string> (*read_text_file)(void* user, std::string_view file) = nullptr;  // of the game's data
  void (*create_folder)(void* user, std::string_view folder) = nullptr;
  void (*create_empty_file)(void* user, std::string_view file) = nullptr;
  void (*save_match)(void* user, std::string_view file) = nullptr;
  void (*poster)(void* user, std::string_view folder, std::string_view prefix, const PosterArea& area) = nullptr;

  void (*crash_test)(void* user, CrashTest test) = nullptr;

  // Where an extension adds commands of its own.
  void* ready_user = nullptr;
  void (*console_ready)(void* ready_user, Console& console) = nullptr;
};

}  // namespace zq::ui::console
