// Setting table: every row of the settings dialog with its label, its hints and what it edits.
#pragma once

#include <string>
#include <string_view>
#include <variant>

#include "base/numbers.h"
#include "ui/engine-settings/choices.h"

namespace zq::ui::engine_settings {

struct EngineSettings;
struct ScreenSize;
enum class HardwareAcceleration : u8;
enum class MenuScaling : u8;

// The order is that of the table.
enum class Setting : u8 {
  pathfinding_cycles,
  wheel_zoom,
  escape_opens_menu,
  groups_without_alt,
  unit_limit,
  max_frame_rate,
  anti_aliasing,
  screen_size,
  developer_mode,
  frame_stats,
  hardware_acceleration,
  vertical_sync,
  language,
  modern_fonts,
  font_outline,
  font_shadow,
  text_background,
  text_size,
  touch_drag,
  hold_delay,
  touch_latches,
  touch_haptics,
  left_handed_layout,
  control_size,
  pad_scheme,
  right_trackpad,
  pointer_speed,
  pointer_acceleration,
  trackpad_glide,
  right_stick,
  stick_magnetism,
  gyro_pointer,
  gyro_speed,
  pad_haptics,
  button_prompts,
  pad_left_handed,
  steam_input,
  mod,
  snap_override_key,
  autoclick_key,
  rotate_build_key,
  patrol_hold_position,
  patrol_maneuver,
  patrol_roam,
  guard_hold_position,
  guard_maneuver,
  guard_roam,
  mex_snap_radius,
  wreck_snap_radius,
  optimize_dt_rows,
  full_rings,
  accessible_chat,
  resource_bar_background,
  game_files_installed,
  game_files_backed_up,
  game_files_place,
  your_files,
  menu_scaling,
  native_density,
  sound_mode,
  effects_volume,
  music_volume,
  unit_speech_frequency,
  unit_response_text,
  music_playback,
  music_track,
  track_category,
  game_speed,
  map_scroll_speed,
  message_lines,
  message_duration,
  brightness,
  order_mouse_button,
  music_enabled,
  unit_speech_enabled,
  order_acknowledgements,
  construction_sounds,
  smooth_unit_edges,
  world_shadows,
  surface_shading,
  test_effects_volume,
  previous_track,
  play_track,
  stop_music,
  next_track,
  count
};

enum class Control : u8 { slider, strip, choice, toggle, button, folder_buttons, text };

// The member that a row edits; none for buttons, texts and the mod.
using Member =
    std::variant<std::monostate, bool*, u8*, u16*, i32*, std::string*, ScreenSize*, AntiAliasing*,
                 HardwareAcceleration*, MenuScaling*, TouchDrag*, TouchLatches*, ControlSize*, PadScheme*,
                 RightTrackpad*, PointerAcceleration*, RightStick*, GyroPointer*, PadHaptics*, ButtonPrompts*>;

struct SettingRow {
  std::string_view label;
  Control control = Control::toggle;
  Member (*member)(EngineSettings& settings) = nullptr;
  u8 hint_lines = 1;
  std::string_view hints[2] = {};  // English, as they are without regard to values
};
const SettingRow& setting_row(Setting setting);  // an empty one for what is no setting

inline std::string_view label_of(Setting setting) { return setting_row(setting).label; }
Member member_of(EngineSettings& settings, Setting setting);
void copy_setting(EngineSettings& to, const EngineSettings& from, Setting setting);

}  // namespace zq::ui::engine_settings
