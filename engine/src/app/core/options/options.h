// Options: what the command line asks of the program, and what the start adds to it.
#pragma once

#include <filesystem>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "app/core/options/old-switches.h"
#include "base/numbers.h"

namespace zq::data::mod_profile {
// A declaration is enough here, because `Options` holds the profile only through a shared_ptr,
// which may point to an incomplete type. Code that looks inside the profile needs its full
// definition.
struct ModProfile;
}
namespace zq::ui::engine_settings {
// Naming the underlying type makes the enum complete enough to store in an optional. Its values
// are not visible here, so a file that names `off` or `full` must include the header that defines
// them, as parse-options.cpp does.
enum class HardwareAcceleration : u8;
}

namespace zq::app {

struct CameraPosition {
  i32 x = 0, z = 0;
};

// On the command line a point may stand alone or be followed by @ and a frame, and `frame` stays
// empty when no frame is named.
enum class RenderFaultPoint : u8 { create, present, reset, lost, stall, floating, memory, card, full_memory };
struct RenderFault {
  RenderFaultPoint point = RenderFaultPoint::create;
  std::optional<u32> frame;
};

struct ChunkRange {
  u32 first = 0, last = 0;
};

// The usage text spells these values with hyphens, so `copy_yourself` is typed as copy-yourself.
enum class GameFilesRoute : u8 { folder, demo, copy_yourself, manage };
enum class GameFilesExpectation : u8 { main_menu, stopped_kept, resumed, not_a_game, short_space, next_start };
// `none` is the state without a showcase. The usage text offers only the other two as values.
enum class Showcase : i32 { none, arm_first_mission, skirmish_battle };

// Named after the options that set them; the rest is filled in by the start.
struct Options {
  std::filesystem::path game_dir;
  bool choose_game_dir = false;
  std::filesystem::path remember_game_dir;  // written into the preferences
  std::string found_install_notice;
  // Being optional keeps "not given" apart from a path that was given but is empty, which the
  // plain paths around it cannot do.
  std::optional<std::filesystem::path> data_dir;
  std::vector<std::filesystem::path> archives;
  std::filesystem::path mod_file;
  std::filesystem::path mod_dir;
  std::filesystem::path visuals_dir;
  bool base_game = false;
  std::vector<std::filesystem::path> content_roots;  // the game folder and the layers of a mod
  // Copies of `Options` share this one profile instead of duplicating it, and none of them can
  // change it through this pointer.
  std::shared_ptr<const data::mod_profile::ModProfile> mod_profile;
  bool print_profile = false;
  bool accept_unimplemented_hacks = false;
  std::filesystem::path snapshot;
  std::optional<std::filesystem::path> preferences_file;
  std::optional<std::filesystem::path> user_folder;

  bool local_control = false;
  bool windowless_control = false;
  bool workbench = false;
  std::filesystem::path control_socket;

  // An empty optional means that no count was asked for, so 0 remains a value of its own.
  std::optional<u64> frames;
  std::optional<u64> benchmark_frames;
  std::optional<u64> match_ticks;
  std::string campaign;
  std::optional<u64> mission;
  bool past_outcome = false;
  std::optional<u64> restart_at;
  // These are also the defaults, so the size alone cannot tell a request for 640x480 from no
  // request. `resolution_given` carries that difference.
  i32 resolution_width = 640;
  i32 resolution_height = 480;
  bool resolution_given = false;
  f32 zoom = 1.0f;
  u64 combat_units = 0;
  bool busy_combat = false;
  std::string stage;
  bool reclaim_check = false;
  std::optional<CameraPosition> camera;
  std::optional<u64> save_after;
  std::string save_file;
  std::string load_file;
  bool give_orders = false;
  bool skip_intro = false;
  bool headless_check = false;
  bool mute = false;

  // Each name needs its own `= false`: in a shared declaration an initializer belongs to one name
  // only, and a bool without one would start indeterminate in a default-initialized `Options`.
  bool check_navigation = false, check_terminal_session = false, check_match_dialogs = false, check_load_save = false,
       check_frontend_controls = false, check_movie_routes = false, check_scroll_bars = false,
       check_options_volumes = false, check_saved_volumes = false, check_briefing_narration = false,
       check_audio_routing = false, check_match_layers = false, check_render_tiers = false, check_match_orders = false,
       check_factory_orders = false, check_unit_speech = false, check_download_builds = false,
       check_stockpile_builds = false, check_unit_page_memory = false, check_side_column = false,
       check_match_bars = false;
  // A string where most checks are flags, because this one takes a value: whole, or scaled:
  // followed by a list of types. Empty is the state before anything is given.
  std::string check_unit_pages;
  bool check_kill_board = false;
  bool check_paused_save = false;
  std::string check_unit_language;
  bool check_patrol_reclaim = false, check_reclaim_cursor = false, check_pointer_interfaces = false,
       check_touch_controls = false, check_pad_controls = false;
  bool touch_controls = false;
  bool check_game_files = false;
  bool no_game_files_screen = false;
  GameFilesRoute game_files_route = GameFilesRoute::folder;
  GameFilesExpectation game_files_expect = GameFilesExpectation::main_menu;
  std::filesystem::path game_files_source;
  std::optional<u64> game_files_free_bytes;
  std::optional<u64> game_files_copy_rate;
  std::optional<u64> game_files_stop_after;
  bool check_multiplayer_menu = false, check_director_view = false, check_ground_view = false,
       check_director_render = false, check_interpolation = false, check_unit_playout = false;
  // The check of continuous motion takes its fixture, its output folder and its phase (calibrate
  // or verify) from three separate options, so one can be set without the others while the
  // arguments are still being read.
  std::filesystem::path continuous_motion_fixture;
  std::filesystem::path continuous_motion_output;
  std::string continuous_motion_phase;
  bool check_engine_settings = false, check_user_folder = false, check_mod_switch = false, check_mod_warning = false;
  std::vector<std::filesystem::path> install_mods;
  bool check_mod_install = false;
  u32 start_pass = 0;  // 0 in the first pass of the start, one more after each restart
  bool check_renderer_ladder = false;
  // Two optionals are nested here: no fault at all, a fault without a frame, or a fault at a
  // certain frame. Test the outer one before reading `point`.
  std::optional<RenderFault> render_fault;

  std::filesystem::path generate_script;
  std::filesystem::path render_script;
  std::filesystem::path output;
  std::optional<ChunkRange> chunks;
  // Strict order also rules out duplicates: 10,20 fits, while 10,10 and 20,10 do not.
  std::vector<u64> stills;  // strictly increasing

  bool trace_input = false;
  bool reverse_wheel_zoom = false;
  std::filesystem::path trace_lookups;
  std::filesystem::path trace_resources;
  bool debug_order_lines = false;

  u32 max_fps = 120;  // 0: no limit
  // Tells a typed limit of 120 from the default of 120.
  bool max_fps_given = false;
  // Empty lets the caller's setting stand in `hardware_acceleration_asked`. `off` is a real answer
  // and overrides it: with the setting at full, a given `off` yields off.
  std::optional<ui::engine_settings::HardwareAcceleration> hardware_acceleration;
  bool force_capable = false;
  bool native_density = false;
  bool native_density_forced = false;
  std::optional<u32> frame_rate;
  std::filesystem::path frame_log;
  bool scroll_camera = false;
  bool march = false;
  bool follow = false;
  std::optional<u64> frame_clock;  // milliseconds
  bool fixed_clock = false;        // each frame is one tick, whatever the time
  bool unattended = false;         // nobody watches: no dialog may wait for an answer
  bool full_screen = false;
  std::string trace_digest;
  std::string trace_units;
  // Any u32 can be a seed, 0 included, so only the empty optional means that none was given.
  std::optional<u32> seed;
  std::optional<u32> draw_threads;
  std::filesystem::path capture_video;
  Showcase showcase = Showcase::none;
  i32 showcase_seconds = 60;
  // Filled by `parse_old_switches` once all arguments have been walked, from the words that no
  // other branch of the walk took.
  command_line::Switches switches;
};

// What the command line says, else `setting`.
ui::engine_settings::HardwareAcceleration hardware_acceleration_asked(
    const Options& options, ui::engine_settings::HardwareAcceleration setting);

}  // namespace zq::app
