// Full tier: the graphics card draws the battlefield. What it keeps from frame to frame, and how it starts and stops.
#pragma once

#include <stdexcept>
#include <string_view>

#include "app/drawing/accelerated/overlay-layer.h"
#include "app/drawing/full-tier/card/card-pages.h"
#include "app/drawing/full-tier/full-fog.h"
#include "app/drawing/full-tier/full-tier.h"
#include "app/drawing/full-tier/models/model-stage.h"
#include "app/drawing/full-tier/sprite-stage.h"
#include "app/drawing/full-tier/world-quads.h"
#include "app/drawing/full-tier/world-target-plan.h"

namespace zq::app {

namespace full {
// Whatever the card refuses. It ends the full tier for the run.
struct CardError : std::runtime_error {
  using std::runtime_error::runtime_error;
};
}  // namespace full

// The map's tiles on the card, in their colours and in grey.
struct FullTerrain {
  struct Key {
    const void *cells = nullptr, *tiles = nullptr;
    u32 columns = 0, rows = 0, page_edge = 0;
    Palette palette{};
    std::vector<u8> gamma;  // empty: it changes nothing

    bool operator==(const Key&) const = default;
  } key;
  present::gpu_world::TerrainAtlas atlas;  // without its pixels
  std::vector<card::PageHandle> pages, greyed_pages;
  u64 bytes = 0, build_ns = 0, upload_ns = 0;
  bool made_while_loading = false;
};

struct FullTarget {
  card::TargetHandle handle = 0;
  u32 width = 0, height = 0, factor = 0;
  u64 bytes = 0;
};

struct FullTargets {
  FullTarget zoom;  // the ground at a whole zoom
  bool zoom_failed = false;
  FullTarget world;    // all of the battlefield, with several samples to the pixel
  FullTarget refused;  // the last world target that couldn't be had; none without a factor
  u32 factor_asked = 1, factor = 1;
};

// What the processor paints over the battlefield: its picture has the key colour wherever the card's is to show.
struct FullCanvas {
  bool on = false;
  u32 origin_x = 0, origin_y = 0;
  f32 zoom = 1;
  std::array<u8, 3> key{};
  std::optional<Palette> key_palette;
  OverlayLayer layer;
};

struct FullFog {
  full_fog::FogGrid grid;
  bool dithered = false;
  card::Colour unmapped_colour, dither_colour;
};

// Of the last frame.
struct FullFrameFacts {
  bool drawn = false;
  f32 zoom = 1;
  full_terrain::TerrainPlan terrain;
  full_supersampling::WorldTargetPlan world;
  bool through_target = false;
  u32 terrain_tiles = 0, fog_quads = 0, world_quads = 0, batches = 0;
  full::SpriteStageResult sprites;
  u64 build_ns = 0, stage_ns = 0, execute_ns = 0, canvas_ns = 0;
};

struct FullPresentationState {
  static constexpr u64 world_target_budget = 320u << 20;  // texels
  static constexpr present::gpu_world::Limits sprite_limits{1024, 2048, 16u << 20};

  card::Executor executor;  // all handles here are its own
  bool tested = false;
  bool sprites_reported = false, model_error_reported = false;

  FullTerrain terrain;
  FullTargets targets;
  present::gpu_world::SpritePages sprite_pages{sprite_limits};
  u64 palette_generation = 0;  // of the sprite pages, when they got their greys
  CardPages sprite_card_pages;
  full::ModelStage model_stage;

  FullCanvas canvas;
  FullFog fog;
  std::vector<FullWorldQuad> world_quads;
  card::CardFrame frame;
  FullFrameFacts facts;
  u64 frames_drawn = 0;
};

FullPresentationState& full_state(Runtime&);

void ensure_full_executor(Runtime&);  // open, and proven by its test picture; throws CardError
bool begin_full_path(Runtime&);       // false, and the tier dropped, when a stop in it would leave no trace
void take_full_failure(Runtime&, std::string_view message);

}  // namespace zq::app
