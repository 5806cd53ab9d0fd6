// Pages and targets: what the graphics card must hold before it can draw a frame of the match.
#pragma once

#include "app/drawing/full-tier/full-presentation.h"

namespace zq::ui::engine_settings {
struct EngineSettings;
}

namespace zq::app {

struct TileGridSize {
  u32 columns = 0, rows = 0;
};
TileGridSize shown_tile_grid(Runtime&);  // the tiles of the map that the view may show

// All of these throw CardError. A target that the card refuses is done without.
void ensure_full_match_textures(Runtime&);
void ensure_full_terrain_pages(Runtime&);
void ensure_full_target(Runtime&, u32 width, u32 height);  // for the ground between whole zooms
void ensure_full_world_target(Runtime&, u32 factor_asked, u32 width, u32 height);
u32 supersample_asked(const ui::engine_settings::EngineSettings&);

card::PageHandle sprite_card_page(FullPresentationState& full, u32 sprite_page);
void upload_sprite_pages(FullPresentationState& full);

void free_terrain_pages(FullPresentationState& full);
void free_targets(FullPresentationState& full);

}  // namespace zq::app
