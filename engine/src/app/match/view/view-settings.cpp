/*
 * Reads, keeps and writes the player's view settings, which live in one object of the runtime.
 * Loading starts from the defaults, lays the mod's rules over some of them and then the stored
 * preferences, so a missing or unusable entry falls back to a usual value. Reading and writing
 * share the same name tables, and both work through callbacks, so they need no runtime. The
 * remaining functions answer from the loaded settings whether a key is held or a feature shows.
 */
#include "app/match/view/view-settings.h"

#include <SDL3/SDL.h>

#include <algorithm>

#include "app/core/runtime/runtime.h"
#include "app/match/view/camera-and-modifiers.h"
#include "app/match/view/key-bindings.h"
#include "app/screens/frontend/preferences/preference-host.h"
#include "app/screens/settings/profile-layers.h"
#include "data/mods/mod-profile.h"
#include "ui/controls/keyboard-profile.h"

namespace zq::app {
namespace {

using data::match_rules::OrdersConPatrolGuardOptions;

constexpr std::string_view section = "Eye";
constexpr i32 greatest_radius = 9;
// Also the length of the patrol and guard arrays, which the loops below index with it.
constexpr u32 choices = 3;  // of each builder option and of the backgrounds
constexpr std::size_t longest_macro = 512;

// Each row ties a stored name to a member, and reading and writing both walk the table. A new key
// needs one row here; a renamed one loses what players have stored.
constexpr struct {
  const char* name;
  u32 ViewSettings::*key;
} keys[] = {{"ClickSnapOverrideKey", &ViewSettings::snap_override_key},
            {"KeyCode", &ViewSettings::autoclick_key},
            {"WhiteboardKey", &ViewSettings::whiteboard_key},
            {"MegamapKey", &ViewSettings::megamap_key},
            {"RotateBuildKey", &ViewSettings::rotate_build_key}};

constexpr struct {
  const char* name;
  bool ViewSettings::*on;
} switches[] = {{"RotateBuildKeyDiscovered", &ViewSettings::rotate_key_discovered},
                {"BuildMenuRotationOverlay", &ViewSettings::build_menu_rotation},
                {"OptimizeDT", &ViewSettings::optimize_dt_rows},
                {"FullRings", &ViewSettings::full_rings},
                {"ChatBackdrop", &ViewSettings::chat_backdrop},
                {"VSync", &ViewSettings::vsync}};

constexpr const char* patrol_names[] = {"ConUnitsPatrolHoldPosOption", "ConUnitsPatrolManeuverOption",
                                        "ConUnitsPatrolRoamOption"};
constexpr const char* guard_names[] = {"ConUnitsGuardHoldPosOption", "ConUnitsGuardManeuverOption",
                                       "ConUnitsGuardRoamOption"};
constexpr const char* mex_radius = "MexSnapRadius";
constexpr const char* wreck_radius = "WreckSnapRadius";
constexpr const char* macro = "ShareText";
constexpr const char* background = "BackGround";

}  // namespace

i32 click_snap_radius(i32 radius, i32 largest) {
  // The smallest of three limits wins: radius 12 with largest 20 gives 9, and radius 5 with
  // largest 3 gives 3. A negative largest counts as 0, which makes the result 0.
  return radius < 0 ? 0 : std::min({radius, std::max(largest, 0), greatest_radius});
}

ViewSettings read_view_settings(const data::mod_profile::UiRules& rules, const OrdersConPatrolGuardOptions& builders,
                                const ViewSettingsStore& store) {
  // A store without a number callback acts like one in which nothing was ever stored.
  const auto number = [&](const char* name) { return store.number ? store.number(name) : std::nullopt; };
  const auto choice = [&](const char* name, u8 usual) {
    const auto stored = number(name);
    // Anything but 0, 1 or 2 is treated as not stored, which also keeps the narrowing to a byte
    // exact.
    return stored && *stored < choices ? static_cast<u8>(*stored) : usual;
  };
  const auto radius = [&](const char* name, i32 usual, i32 largest) {
    const auto stored = number(name);
    // A stored number above 9 is discarded for the usual radius instead of being cut to 9; only
    // then does the mod's largest apply. With usual 3 and largest 5, a stored 12 gives 3, while a
    // stored 7 gives 5.
    return click_snap_radius(stored && *stored <= u32{greatest_radius} ? static_cast<i32>(*stored) : usual, largest);
  };

  ViewSettings settings;
  // The mod's choice is set before the switches are read, so that it serves as the fallback for a
  // player who has stored none.
  settings.chat_backdrop = rules.text_rendering.chat_backdrop;
  for (const auto& [name, key] : keys) settings.*key = number(name).value_or(settings.*key);
  // Switches are stored as numbers, and any number but 0 means on.
  for (const auto& [name, on] : switches) settings.*on = number(name).value_or(settings.*on) != 0;
  for (std::size_t i = 0; i < choices; ++i) {
    settings.patrol[i] = choice(patrol_names[i], builders.patrol[i]);
    settings.guard[i] = choice(guard_names[i], builders.guard[i]);
  }
  const auto& snap = rules.click_snap;
  settings.mex_snap_radius = radius(mex_radius, snap.mex_default, snap.mex_max);
  settings.wreck_snap_radius = radius(wreck_radius, snap.wreck_default, snap.wreck_max);
  settings.panel_background = choice(background, settings.panel_background);
  if (const auto text = store.text ? store.text(macro) : std::nullopt) {
    // The cut counts bytes and pays no heed to line ends, so the last line of a longer macro may
    // be shortened.
    settings.chat_macro = text->substr(0, longest_macro);
  }
  return settings;
}

void write_view_settings(const ViewSettings& settings, const std::function<void(std::string_view, u32)>& number,
                         const std::function<void(std::string_view, std::string_view)>& text) {
  for (const auto& [name, key] : keys) number(name, settings.*key);
  for (const auto& [name, on] : switches) number(name, settings.*on);
  for (std::size_t i = 0; i < choices; ++i) {
    number(patrol_names[i], settings.patrol[i]);
    number(guard_names[i], settings.guard[i]);
  }
  number(mex_radius, static_cast<u32>(settings.mex_snap_radius));
  number(wreck_radius, static_cast<u32>(settings.wreck_snap_radius));
  number(background, settings.panel_background);
  text(macro, settings.chat_macro);
}

void apply_builder_options(const ViewSettings& settings, OrdersConPatrolGuardOptions& options) {
  // Without the mod's feature the options stay exactly as they came.
  if (!options.on) return;
  std::ranges::copy(settings.patrol, options.patrol);
  std::ranges::copy(settings.guard, options.guard);
}

ViewSettings& view_settings(Runtime& runtime) { return runtime.view_settings.make(); }

void load_view_settings(Runtime& runtime) {
  const auto* profile = mod_profile(runtime);
  const ViewSettingsStore store{[&](std::string_view name) { return read_preference_number(runtime, section, name); },
                                [&](std::string_view name) { return read_preference_text(runtime, section, name); }};
  // The whole object is replaced, so changes that were not saved are lost. Without a profile the
  // builder options fall back to their own defaults.
  view_settings(runtime) = read_view_settings(
      ui_rules(runtime), profile ? profile->match_rules.orders_con_patrol_guard_options : OrdersConPatrolGuardOptions{},
      store);
}

void save_view_settings(Runtime& runtime) {
  write_view_settings(
      view_settings(runtime),
      [&](std::string_view name, u32 value) { write_preference_number(runtime, section, name, value); },
      [&](std::string_view name, std::string_view value) { write_preference_text(runtime, section, name, value); });
  // Flushed once after all the entries, not after each of them.
  flush_preferences(runtime);
}

bool chat_backdrop_shown(Runtime& runtime) {
  return ui_rules(runtime).text_rendering.on && view_settings(runtime).chat_backdrop;
}

bool view_key_held(Runtime& runtime, u32 key) {
  const u16 modifiers = input_modifiers(runtime);
  // The mask covers both sides: with left Control as the chosen key, right Control counts as well.
  if (key == SDLK_LCTRL || key == SDLK_RCTRL) return modifiers & SDL_KMOD_CTRL;
  if (key == SDLK_LSHIFT || key == SDLK_RSHIFT) return modifiers & SDL_KMOD_SHIFT;
  if (key == SDLK_LALT || key == SDLK_RALT) return modifiers & SDL_KMOD_ALT;
  // Other keys are stored as key codes, so the scancode is looked up in the present keyboard
  // layout on each call.
  return match_key_down(runtime, kry::controls::named_key(SDL_GetScancodeFromKey(key, nullptr), key));
}

bool snap_override_held(Runtime& runtime) { return view_key_held(runtime, view_settings(runtime).snap_override_key); }

}  // namespace zq::app
