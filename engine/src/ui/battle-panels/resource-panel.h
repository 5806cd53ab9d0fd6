// Resource panel: what other players have in store, and whose view a watcher follows. Some mods have it.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <vector>

#include "sim/match-runtime/legacy-records.h"

namespace zq::ui::hud {

inline constexpr i32 resource_panel_width = 210, resource_panel_row = 30;

struct ResourcePanel {
  i32 x = 430, y = 50;  // of the upper left corner, in the picture of column and bars
  bool hidden = false, dragging = false;
  i32 grip_x = 0, grip_y = 0;    // where it is held
  bool flash = false;            // changes with every drawing
  u8 viewed_player = no_player;  // whose view is watched
  u8 camera_player = no_player;  // whose camera is followed
};

struct ResourcePanelRows {
  std::vector<u8> players;
  bool camera_row = false;  // the last row leads a watcher back to the own camera

  bool empty() const { return players.empty() && !camera_row; }
  i32 height() const { return (static_cast<i32>(players.size()) + camera_row) * resource_panel_row; }
};
ResourcePanelRows resource_panel_rows(const World& world, bool watching,
                                      const std::array<bool, player_count>& shared_views);

struct ResourcePanelHit {
  bool camera_row = false;
  std::size_t row = 0;
};
std::optional<ResourcePanelHit> resource_panel_hit(const ResourcePanel& panel, const ResourcePanelRows& rows, i32 x,
                                                   i32 y);

enum class ViewSwitch : u8 { none, view, camera, own_camera, own_view };
// Follows a double click on a row.
ViewSwitch resource_panel_view_switch(ResourcePanel& panel, const ResourcePanelRows& rows, const ResourcePanelHit& hit);

std::string panel_amount_text(f32 amount);      // "9999", "12.3K", "123K"
i32 panel_bar_pixels(f32 amount, f32 storage);  // of 100, of which one always stays empty

struct WindReadout {
  i32 current = 0, minimum = 0, maximum = 0;  // energy that a wind generator makes
};
WindReadout wind_readout(const World& world, i32 generator_output);
std::string wind_text(const WindReadout& wind, bool watching);

}  // namespace zq::ui::hud
