// The megamap of a match: the whole map in place of the battlefield, to look at, to select on and to give orders on.
#pragma once

#include <vector>

#include "app/match/megamap/megamap-icons.h"
#include "ui/battle-panels/megamap.h"

union SDL_Event;
struct SDL_KeyboardEvent;

namespace zq::app {

class Runtime;
struct SelectedMap;

struct MegamapState {
  bool open = false;
  MegamapIcons icons;

  ui::hud::MegamapLayout layout;  // that the ground was drawn for
  std::vector<u8> terrain;        // palette indices

  // In pixels of the battlefield's picture.
  ui::hud::MegamapPoint pointer, box_start;
  bool box_active = false;  // a left press goes on
  u16 hovered = 0;          // unit under the pointer, as last drawn
};

bool megamap_box_drawn(const MegamapState& state);  // the pointer has moved since the press

bool megamap_on(Runtime&);  // a mod has it, and the wheel isn't used to zoom
bool megamap_shown(Runtime&);
void set_megamap_open(Runtime&, bool open);
void megamap_wheel_zoom_changed(Runtime&);  // after a change of the settings

// Each answers true when it took the key, the wheel or the pointer.
bool megamap_key(Runtime&, const SDL_KeyboardEvent& key);
bool megamap_wheel(Runtime&, f32 turn, f32 x, f32 y);  // above 0: away from the player
bool megamap_pointer(Runtime&, const SDL_Event& event, f32 x, f32 y);

std::optional<FixedVec3> megamap_world_point(Runtime&, f32 x, f32 y);  // the ground there; none beside the map

void draw_megamap(Runtime&);
u8 map_terrain_pixel(SelectedMap&, i32 x, i32 y);  // palette index of a pixel of the map

}  // namespace zq::app
