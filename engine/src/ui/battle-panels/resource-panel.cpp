/*
 * Decides which players the resource panel lists, what a click on it does, and how amounts and
 * wind are written. A click passes through `resource_panel_hit` and then
 * `resource_panel_view_switch`, and both must get the same rows, because the hit holds an index
 * into them.
 */
#include "ui/battle-panels/resource-panel.h"

#include <algorithm>
#include <cstdio>

#include "sim/rules/scenario/player-setups.h"

namespace zq::ui::hud {
namespace {

std::string printed(const char* format, f64 value) {
  char text[32];
  std::snprintf(text, sizeof text, format, value);
  return text;
}

}  // namespace

ResourcePanelRows resource_panel_rows(const World& world, bool watching,
                                      const std::array<bool, player_count>& shared_views) {
  ResourcePanelRows rows{{}, watching};
  for (u8 p = 0; p < player_count; ++p) {
    const Player& player = world.players[p];
    // Someone playing never sees themselves listed. While watching, the local player is left out
    // only if they are a watcher too.
    if (p == world.local_player && (!watching || sim::scenario::watches(world, player))) continue;
    if (watching ? player.active && player.name[0] : shared_views[p]) rows.players.push_back(p);
  }
  return rows;
}

// The outermost pixels don't count as hits. The space below the last player is the camera row,
// whose index lies past the end of `players`.
std::optional<ResourcePanelHit> resource_panel_hit(const ResourcePanel& panel, const ResourcePanelRows& rows, i32 x,
                                                   i32 y) {
  if (x <= panel.x || x >= panel.x + resource_panel_width || y <= panel.y || y >= panel.y + rows.height()) return {};
  const auto row = static_cast<std::size_t>((y - panel.y) / resource_panel_row);
  return ResourcePanelHit{row >= rows.players.size(), row};
}

// Clicking the same player repeatedly first shows their view, then ties the camera to them, then
// frees the camera while the view stays. Choosing another player while the camera is tied moves it
// along. The camera row ends both.
ViewSwitch resource_panel_view_switch(ResourcePanel& panel, const ResourcePanelRows& rows,
                                      const ResourcePanelHit& hit) {
  if (hit.camera_row) {
    panel.viewed_player = panel.camera_player = no_player;
    return ViewSwitch::own_view;
  }
  const u8 player = rows.players[hit.row];
  if (player == panel.camera_player) {
    panel.camera_player = no_player;
    return ViewSwitch::own_camera;
  }
  if (player == panel.viewed_player) {
    panel.camera_player = player;
    return ViewSwitch::camera;
  }
  panel.viewed_player = player;
  if (panel.camera_player != no_player) panel.camera_player = player;
  return ViewSwitch::view;
}

// 9,999 is written in full, 12,345 as `12.3K` and 123,456 as `123K`.
std::string panel_amount_text(f32 amount) {
  if (amount < 10'000) return printed("%.0f", amount);
  return printed(amount < 100'000 ? "%.1fK" : "%.0fK", amount / 1000);
}

// The bar is a percentage that stops at 99: 50 of 200 gives 25. Without storage it is 0, which
// avoids the division, and negative amounts give 0 too.
i32 panel_bar_pixels(f32 amount, f32 storage) {
  if (!(storage != 0)) return 0;
  const f32 part = amount / storage * 100;
  return part > 0 ? static_cast<i32>(std::min(part, 99.0f)) : 0;
}

WindReadout wind_readout(const World& world, i32 generator_output) {
  const i64 scale = world.wind_strength_divisor;
  if (scale <= 0) return {};
  const auto energy = [&](i32 speed) {
    // Adding half the divisor rounds to the nearest: with a divisor of 5,000, speed 1,250 and
    // output 30, (2,500 + 37,500) / 5,000 gives 8 for 7.5. Stronger wind can't yield more than the
    // generator's output.
    return static_cast<i32>(std::min<i64>(generator_output, (scale / 2 + i64{speed} * generator_output) / scale));
  };
  return {energy(world.wind_speed), energy(world.min_wind_speed), energy(world.max_wind_speed)};
}

// Watchers get the range alone, as in `Wind : (2-30)`; players also see the current yield, as in
// `Wind : +8 (2-30)`.
std::string wind_text(const WindReadout& wind, bool watching) {
  const std::string range = "(" + std::to_string(wind.minimum) + "-" + std::to_string(wind.maximum) + ")";
  return watching ? "Wind : " + range : "Wind : +" + std::to_string(wind.current) + " " + range;
}

}  // namespace zq::ui::hud
