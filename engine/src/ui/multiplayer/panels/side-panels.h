// Side panels: what can lie over the battle room. A function that answers true wants its panel closed.
#pragma once

#include "ui/multiplayer/panels/panel.h"
#include "ui/multiplayer/room/lobby.h"

namespace zq::ui::frontend_multiplayer {

// --- Questions ---

void confirm_open(Lobby& lobby, Panel& panel, u8 seat);  // is that player to be rejected?
bool confirm_handle_event(Lobby& lobby, Panel& panel);

enum class ExitChoice : u8 { none, leave, stay };
void exit_confirm_open(Lobby& lobby, Panel& panel);
ExitChoice exit_confirm_handle_event(Lobby& lobby, Panel& panel);

// A player who has stopped answering.
bool timeout_open(Lobby& lobby, Panel& panel, u32 player_id);  // false when he has no seat
bool timeout_tick(Lobby& lobby, Panel& panel, u32 player_id);
bool timeout_handle_event(Lobby& lobby, Panel& panel, u32 player_id);

// --- Maps ---

struct MapSelect {
  std::string current_map;  // when the panel opened
  std::vector<std::string> map_names;
};

struct PictureSize {
  i32 width = 0, height = 0;
};
// The playable part of a map's small picture in the middle of a box; `map` in pixels. Empty for sizes that make no
// sense.
std::vector<u8> fit_map_picture(std::span<const u8> pixels, PictureSize picture, PictureSize box, PictureSize map);
void map_summary_update(Lobby& lobby, Panel& panel);
std::string selected_map_title(const Lobby& lobby);

void viewmap_open(Lobby& lobby, Panel& panel);
bool viewmap_follow_host(Lobby& lobby, Panel& panel, const std::string& map);  // has the panel changed?
bool viewmap_handle_event(Lobby& lobby, Panel& panel);

bool mapselect_open(Lobby& lobby, MapSelect& choice, Panel& panel);  // false when there are no maps
void mapselect_preview(Lobby& lobby, const MapSelect& choice, Panel& panel);
bool mapselect_handle_event(Lobby& lobby, const MapSelect& choice, Panel& panel);

// --- The host's control panel, and the allies ---

bool control_open(Lobby& lobby, Panel& panel);  // false for a watcher
void control_update(const Lobby& lobby, Panel& panel);
bool control_handle_event(Lobby& lobby, Panel& panel, u8& pressed_seat);

void allies_open(Lobby& lobby, Panel& panel);
void allies_update_rows(const Lobby& lobby, Panel& panel, bool without_local);
void allies_update_indicators(const Lobby& lobby, Panel& panel);
bool allies_handle_event(Lobby& lobby, Panel& panel);

}  // namespace zq::ui::frontend_multiplayer
