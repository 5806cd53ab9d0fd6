// Engine settings: everything that players can set beside the game's own preferences, and where the defaults come from.
#pragma once

#include <array>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "data/limits.h"
#include "data/mods/mod-hacks.h"
#include "ui/engine-settings/choices.h"
#include "ui/engine-settings/hardware-acceleration.h"
#include "ui/engine-settings/menu-scaling.h"
#include "ui/engine-settings/screen-size.h"

namespace zq::ui::engine_settings {

f32 control_size_scale(ControlSize size);

inline constexpr i32 lowest_touch_hold_ms = 250, highest_touch_hold_ms = 700;
inline constexpr i32 lowest_max_fps = 30, highest_max_fps = 120;
inline constexpr i32 standard_path_search_nodes = 1333, highest_path_search_factor = 8;

inline constexpr std::string_view system_language = "system";

// The game's own options, which the settings dialog shows beside the engine's.
struct GameOptions {
  i32 sound_mode = 1;  // 0 off, 1 stereo, 2 placed
  i32 effects_volume = 27, music_volume = 32;
  i32 unit_speech_frequency = 2, unit_response_text = 1;
  i32 music_playback = 4;
  i32 music_track = 1, track_category = 0;
  i32 game_speed = 10, scroll_speed = 32;
  i32 message_lines = 10, message_duration = 10;
  i32 brightness = 12;
  i32 order_mouse_button = 0;  // 0 left, 1 right
  u16 visual_flags = 62;
  bool music_enabled = true, unit_speech_enabled = true, acknowledgement_sounds = true, construction_sounds = true;
  bool smooth_unit_edges = true, world_shadows = true, surface_shading = true;

  bool operator==(const GameOptions&) const = default;
};

// How the view of a match behaves, where the mod lets players choose. Keys are SDL's codes.
struct ModOptions {
  i32 snap_override_key = 0, autoclick_key = 0, rotate_build_key = 0;
  std::array<u8, 3> patrol_levels{}, guard_levels{};  // for builders that hold, manoeuvre and roam
  i32 mex_snap_radius = 0, wreck_snap_radius = 0;     // cells
  i32 mex_snap_limit = 0, wreck_snap_limit = 0;       // the most that the mod allows
  bool optimize_dt_rows = false, full_rings = false, accessible_chat = false;
  u8 resource_bar_background = 0;

  bool operator==(const ModOptions&) const = default;
};

struct EngineSettings {
  GameOptions game_options;
  i32 path_search_nodes = standard_path_search_nodes;
  bool wheel_zoom = true;
  bool escape_opens_menu = false;
  bool select_groups_without_alt = false;  // kept among the game's own preferences
  u16 unit_limit = 250;
  i32 max_fps = highest_max_fps;
  AntiAliasing anti_aliasing = AntiAliasing::off;
  bool frame_stats = false;

  TouchDrag touch_drag = TouchDrag::automatic;
  i32 touch_hold_delay = 350;  // milliseconds
  TouchLatches touch_latches = TouchLatches::stay_on;
  bool touch_haptics = true, touch_left_handed = false;
  ControlSize touch_control_size = ControlSize::standard;

  PadScheme pad_scheme = PadScheme::trackpads;
  RightTrackpad pad_right_trackpad = RightTrackpad::relative;
  i32 pad_pointer_speed = 100;  // percent
  PointerAcceleration pad_acceleration = PointerAcceleration::low;
  bool pad_glide = false;
  RightStick pad_right_stick = RightStick::zoom;
  bool pad_magnetism = true;
  GyroPointer pad_gyro = GyroPointer::off;
  i32 pad_gyro_speed = 100;  // percent
  PadHaptics pad_haptics = PadHaptics::light;
  ButtonPrompts pad_prompts = ButtonPrompts::automatic;
  bool pad_left_handed = false;

  bool game_files_backed_up = false;
  ScreenSize screen_size;  // none: that of the desktop
  HardwareAcceleration hardware_acceleration = HardwareAcceleration::off;
  bool vertical_sync = false;
  MenuScaling menu_scaling = MenuScaling::sharp;
  bool native_density = false;

  bool modern_fonts = false, text_outline = true, text_shadow = true, text_background = false;
  i32 text_size = 80;           // percent
  std::string language = "en";  // a language's tag, or `system_language`

  std::string mod_directory;         // empty: the game without a mod
  std::string picked_mod_directory;  // one that no list offers
  bool developer_mode = false;
  std::vector<data::mod_profile::HackOverride> hack_overrides;
  ModOptions mod_options;

  bool operator==(const EngineSettings&) const = default;
};

// What defaults depend on. Views are looked at only during the call.
struct Inputs {
  bool user_preferences = false;  // the player's own; else the defaults are the same on every machine
  bool escape_menu_default = false;
  std::string_view installation_ini;  // the settings file of the game's installation
  bool raspberry_pi = false, light_machine = false;
  ScreenSize display_size;
  data::limits::UnitsPerPlayer units;
  std::span<const std::string> offered_mods;
  std::string_view overrides_id;  // under which the developer overrides are kept; empty for none
  i32 handheld_refresh = 0;       // hertz, 0 for everything that isn't a known handheld
  bool native_density_always = false;
};

EngineSettings default_settings(const Inputs& inputs);

// The unit limit of the installation's own settings file, within the data's limits.
std::optional<u16> installation_unit_limit(std::string_view ini, const data::limits::UnitsPerPlayer& units);

u32 path_search_multiplier(i32 nodes);  // 1 to 8
// How much paths may cost in a new match. Shared matches always take `base`, so that all machines agree.
i32 match_path_search_nodes(const EngineSettings& settings, bool shared, i32 base);

}  // namespace zq::ui::engine_settings
