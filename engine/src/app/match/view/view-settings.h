// View settings: what the player chose for the view of a match, where a mod has these features.
#pragma once

#include <SDL3/SDL.h>

#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "base/numbers.h"

namespace zq::data::match_rules {
struct OrdersConPatrolGuardOptions;
}
namespace zq::data::mod_profile {
struct UiRules;
}

namespace zq::app {

class Runtime;

struct ViewSettings {
  u32 snap_override_key = SDLK_LALT, autoclick_key = SDLK_X, whiteboard_key = SDLK_BACKSLASH, megamap_key = SDLK_TAB,
      rotate_build_key = SDLK_SLASH;
  bool rotate_key_discovered = false;  // the hint has done its work
  bool build_menu_rotation = false;
  u8 patrol[3] = {1, 1, 1}, guard[3] = {1, 1, 1};  // see `OrdersConPatrolGuardOptions`
  i32 mex_snap_radius = 0, wreck_snap_radius = 0;  // plots
  std::string chat_macro = "+setshareenergy 1000\r+setsharemetal 1000\r+shareall\r+shootall";
  u8 panel_background = 1;  // 0 to 2
  bool optimize_dt_rows = true, full_rings = true;
  bool chat_backdrop = false;
  bool vsync = false;
};

ViewSettings& view_settings(Runtime&);
void load_view_settings(Runtime&);
void save_view_settings(Runtime&);

// The same without a program around them.
struct ViewSettingsStore {
  std::function<std::optional<u32>(std::string_view name)> number;
  std::function<std::optional<std::string>(std::string_view name)> text;
};
ViewSettings read_view_settings(const data::mod_profile::UiRules& rules,
                                const data::match_rules::OrdersConPatrolGuardOptions& builders,
                                const ViewSettingsStore& store);
void write_view_settings(const ViewSettings& settings, const std::function<void(std::string_view name, u32)>& number,
                         const std::function<void(std::string_view name, std::string_view)>& text);

// What the player chose holds where the mod lets builders have options.
void apply_builder_options(const ViewSettings& settings, data::match_rules::OrdersConPatrolGuardOptions& options);

i32 click_snap_radius(i32 radius, i32 largest);

bool chat_backdrop_shown(Runtime&);  // messages stand on black boxes

bool view_key_held(Runtime&, u32 key);  // modifier keys: that of either side
bool snap_override_held(Runtime&);

}  // namespace zq::app
