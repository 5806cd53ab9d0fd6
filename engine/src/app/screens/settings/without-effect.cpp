/*
 * Collects the settings that would change nothing, so that the dialog can leave them out. One list
 * follows from the machine: fonts, video driver, drawing, haptics and the connected pad. The other
 * follows from the mod's rules. Both are built by add, one condition at a time, and the conditions
 * name what is missing, so a true one removes settings from the dialog.
 */
#include "app/screens/settings/without-effect.h"

#include <SDL3/SDL.h>

#include <string_view>

#include "app/controls/pad/pad-state.h"
#include "app/core/runtime/runtime.h"
#include "app/core/services/platform-hooks.h"
#include "app/core/text/modern-fonts.h"
#include "app/screens/frontend/pictures/presentation-screens.h"
#include "app/screens/settings/profile-layers.h"
#include "app/screens/settings/settings-state.h"
#include "app/screens/text/game-text.h"
#include "data/mods/mod-profile.h"

namespace zq::app {
namespace {

using enum ui::engine_settings::Setting;
using Settings = std::vector<ui::engine_settings::Setting>;

// Appends without looking for duplicates, so conditions that can hold together should name
// different settings.
void add(Settings& settings, bool when, std::initializer_list<ui::engine_settings::Setting> more) {
  if (when) settings.insert(settings.end(), more);
}

// There a window always has the display's own pixels.
bool windows_are_dense() {
  // SDL answers null while no video driver is running; the empty name then matches neither driver.
  const char* driver = SDL_GetCurrentVideoDriver();
  const std::string_view name = driver ? driver : "";
  return name == "x11" || name == "windows";
}

}  // namespace

Settings settings_without_effect(Runtime& runtime, const ui::engine_settings::AccelerationStatus& drawing) {
  Settings settings;
  const bool fonts = modern_fonts_open();
  const PresentationScreens* screens = runtime.presentations.get();
  // Left out for two opposite reasons: the fonts can't be had, or the interface uses them whatever
  // the setting says.
  add(settings, !fonts || modern_interface_typography(runtime), {modern_fonts});
  add(settings, !fonts, {font_outline, font_shadow, text_background, text_size});
  add(settings, screens && screens->menu, {ui::engine_settings::Setting::menu_scaling});
  add(settings, windows_are_dense(), {native_density});
  add(settings, drawing.metal_view, {hardware_acceleration});
  add(settings, drawing.full_reach != 0 && !drawing.metal_view, {smooth_unit_edges});
  add(settings, !engine_settings_state(runtime).change_keys, {keyboard_controls});
  add(settings, !platform_hooks().haptic, {touch_haptics});
  // Without a pad nothing is added here, so the pad settings stay in the dialog. A pad with one
  // touchpad loses the five settings of the first line, and one with two keeps them.
  if (runtime.pad) {
    const auto pad = pad_access::traits(runtime.pad.get());
    add(settings, pad.touchpads < 2, {pad_scheme, right_trackpad, pointer_acceleration, trackpad_glide, right_stick});
    add(settings, !pad.gyro, {gyro_pointer, gyro_speed});
  }
  return settings;
}

// Draws on two sources: ui_rules follows the player's latest changes, while mod_profile is what
// the running match began with. Without a mod the profile is null, so the build rotation key and
// the six patrol and guard settings are listed.
Settings mod_options_without_effect(Runtime& runtime) {
  Settings settings;
  const auto& rules = ui_rules(runtime);
  const auto* profile = mod_profile(runtime);
  const bool builders = profile && profile->match_rules.orders_con_patrol_guard_options.on;
  add(settings, !rules.click_snap.on, {snap_override_key, mex_snap_radius, wreck_snap_radius});
  add(settings, !rules.build_tools.on, {autoclick_key, optimize_dt_rows, full_rings});
  // Rotating needs the preview rule as well as at least one building with facings in the mod's
  // data.
  const bool turns = rules.build_preview.on && profile && !profile->data_keys.build_facings.empty();
  add(settings, !turns, {rotate_build_key});
  add(settings, !builders,
      {patrol_hold_position, patrol_maneuver, patrol_roam, guard_hold_position, guard_maneuver, guard_roam});
  add(settings, !rules.text_rendering.on, {accessible_chat});
  add(settings, !rules.resource_panel.on, {resource_bar_background});
  return settings;
}

}  // namespace zq::app
