// Restrictions: the host caps how many of each unit a player may have; the others see what he decided.
#pragma once

#include "ui/multiplayer/panels/panel.h"
#include "ui/multiplayer/room/lobby.h"

namespace zq::ui::frontend_multiplayer {

constexpr i32 restrict_rows = 12, restrict_row_height = 32;

struct RestrictEntry {
  std::string title, details;  // its two lines
  u32 unit = 0;                // in the room's catalogue
  i32 limit = no_unit_limit;
  i32 opening_limit = no_unit_limit;
  bool available = false;  // every machine holds it
  bool picture_asked = false;
  u32 picture = 0;  // a handle; 0 for none
};

struct RestrictPanel {
  std::vector<RestrictEntry> entries{};
  bool editable = false;
  i32 first_entry = 0;  // that of the first slider
  u32 picture_clock = 0;
};

enum class RestrictAction : u8 { none, close, load, save };

void restrict_open(Lobby& lobby, RestrictPanel& state, Panel& panel);
void restrict_tick(Lobby& lobby, RestrictPanel& state, Panel& panel);
RestrictAction restrict_handle_event(Lobby& lobby, RestrictPanel& state, Panel& panel);
void restrict_close(Lobby& lobby, RestrictPanel& state);
void restrict_set_limit(Lobby& lobby, RestrictEntry& entry, i32 limit);  // outside 0 to 100 there is none
// After the list has been scrolled or another of its rows selected.
void restrict_follow_list(Lobby& lobby, RestrictPanel& state, Panel& panel);

}  // namespace zq::ui::frontend_multiplayer
