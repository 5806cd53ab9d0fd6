/*
 * Carries the mod options between the stored view settings and the record that the settings dialog
 * edits. Data goes out through dialog_options and comes back through apply_dialog_options, which
 * limits what the dialog hands over before it is stored. snap_limits turns the mod's interface
 * rules into the widest snap radii, and filling, applying and locking all start from it, so the
 * three agree on what a mod permits.
 */
#include "app/screens/settings/mod-options.h"

#include <algorithm>

#include "app/match/view/view-settings.h"
#include "data/mods/mod-profile.h"
#include "ui/engine-settings/locks.h"
#include "ui/engine-settings/settings.h"

namespace zq::app {
namespace {

using data::mod_profile::UiRules;
using ui::engine_settings::Lock;
using ui::engine_settings::Locks;
using ui::engine_settings::ModOptions;

constexpr u8 last_choice = 2;

struct SnapLimits {
  i32 mex = 0, wreck = 0;
};
// Asks click_snap_radius for the largest i32, so that what comes back is the limit itself and the
// limiting stays in one function. With click snapping off both limits are 0, which
// dialog_option_locks turns into locks.
SnapLimits snap_limits(const UiRules& rules) {
  const auto& snap = rules.click_snap;
  if (!snap.on) return {};
  constexpr i32 any = INT32_MAX;
  return {click_snap_radius(any, snap.mex_max), click_snap_radius(any, snap.wreck_max)};
}

}  // namespace

ModOptions dialog_options(const ViewSettings& settings, const UiRules& rules) {
  ModOptions options;
  options.snap_override_key = static_cast<i32>(settings.snap_override_key);
  options.autoclick_key = static_cast<i32>(settings.autoclick_key);
  options.rotate_build_key = static_cast<i32>(settings.rotate_build_key);
  std::ranges::copy(settings.patrol, options.patrol_levels.begin());
  std::ranges::copy(settings.guard, options.guard_levels.begin());
  options.mex_snap_radius = settings.mex_snap_radius;
  options.wreck_snap_radius = settings.wreck_snap_radius;
  const SnapLimits limits = snap_limits(rules);
  options.mex_snap_limit = limits.mex;
  options.wreck_snap_limit = limits.wreck;
  options.optimize_dt_rows = settings.optimize_dt_rows;
  options.full_rings = settings.full_rings;
  options.accessible_chat = settings.chat_backdrop;
  options.resource_bar_background = settings.panel_background;
  return options;
}

void apply_dialog_options(ViewSettings& settings, const ModOptions& options, const UiRules& rules) {
  settings.snap_override_key = static_cast<u32>(options.snap_override_key);
  settings.autoclick_key = static_cast<u32>(options.autoclick_key);
  settings.rotate_build_key = static_cast<u32>(options.rotate_build_key);
  for (std::size_t i = 0; i < options.patrol_levels.size(); ++i) {
    // Choices run from 0 to 2, so a 7 would be stored as 2. The patrol count also indexes the
    // guard levels, so the two lists must be equally long.
    settings.patrol[i] = std::min(options.patrol_levels[i], last_choice);
    settings.guard[i] = std::min(options.guard_levels[i], last_choice);
  }
  const SnapLimits limits = snap_limits(rules);
  // Limited again on the way back, so the stored radius doesn't depend on the dialog having kept
  // to the limit.
  settings.mex_snap_radius = click_snap_radius(options.mex_snap_radius, limits.mex);
  settings.wreck_snap_radius = click_snap_radius(options.wreck_snap_radius, limits.wreck);
  settings.optimize_dt_rows = options.optimize_dt_rows;
  settings.full_rings = options.full_rings;
  settings.chat_backdrop = options.accessible_chat;
  settings.panel_background = std::min(options.resource_bar_background, last_choice);
}

Locks dialog_option_locks(const UiRules& rules) {
  const SnapLimits limits = snap_limits(rules);
  Locks locks;
  // A limit of 0 leaves nothing to choose; from 1 on the radius stays open to the player.
  if (limits.mex < 1) locks.mex_snap_lock = Lock::set_by_mod;
  if (limits.wreck < 1) locks.wreck_snap_lock = Lock::set_by_mod;
  return locks;
}

}  // namespace zq::app
