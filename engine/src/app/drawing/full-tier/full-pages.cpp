// The pages of a match on the graphics card: its ground, its sprites, and the canvas over them.
#include <algorithm>
#include <bit>

#include "app/core/clocks/frame-clock.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/accelerated/accelerated-tier.h"
#include "app/drawing/accelerated/memory-watch.h"
#include "app/drawing/full-tier/pages-and-targets.h"
#include "app/drawing/output/frame-painter.h"
#include "app/drawing/output/output-layers.h"
#include "app/drawing/output/window/renderer-faults.h"
#include "app/drawing/renderer/renderer-host.h"
#include "app/drawing/scene/match-models.h"
#include "app/screens/frontend/maps/selected-map.h"
#include "app/screens/settings/apply-settings.h"
#include "base/measures.h"

namespace zq::app {
namespace {

namespace gpu = present::gpu_world;
using full::CardError;

// The span lives until the work has returned or thrown, and the work's own result is handed
// through.
template <class Work>
auto timed(u64& sum_ns, Work&& work) {
  const ProfileSpan span{sum_ns};
  return work();
}

// Each colour is replaced by the palette entry that greyed_colours names for it: if entry 5 names
// 120, grey[5] is palette[120]. Indices keep their places, so the same tile pixels can be read
// through either palette.
Palette greyed(const Palette& palette) {
  Palette grey;
  std::ranges::transform(present::world_renderer::greyed_colours(palette), grey.begin(),
                         [&](u8 index) { return palette[index]; });
  return grey;
}

gpu::TerrainAtlas build_atlas(const formats::tnt::Map& map, const FullTerrain::Key& key, const Palette& palette,
                              const std::string& what) {
  gpu::TerrainAtlas atlas;
  // The 1024 bytes are 256 colours of four bytes; a palette of another size would not compile
  // here.
  const auto bytes = std::bit_cast<std::array<u8, 1024>>(palette);
  const gpu::TerrainAtlasError error =
      build_terrain_atlas(map, key.columns, key.rows, bytes, key.gamma, key.page_edge, atlas);
  if (error != gpu::TerrainAtlasError::none)
    throw CardError{"the " + what + " atlas could not be built: " + terrain_atlas_error_text(error)};
  return atlas;
}

// Both the byte count and the upload take their levels from here, so the memory asked for matches
// what is sent. The minimum keeps a page with fewer levels within its bounds.
std::span<const gpu::AtlasLevel> drawn_levels(const gpu::AtlasPage& page) {
  return std::span{page.levels}.first(std::min<std::size_t>(page.levels.size(), full_terrain::drawn_levels));
}

// Four bytes a texel: a page of 1024 by 1024 with one further level of 512 by 512 counts 4194304 +
// 1048576 = 5242880 bytes.
u64 bytes_on_card(const gpu::TerrainAtlas& atlas) {
  u64 bytes = 0;
  for (const gpu::AtlasPage& page : atlas.pages)
    for (const gpu::AtlasLevel& level : drawn_levels(page)) bytes += u64{4} * level.width * level.height;
  return bytes;
}

void upload_atlas_pages(card::Executor& executor, gpu::TerrainAtlas& atlas, std::vector<card::PageHandle>& handles,
                        const std::string& what) {
  for (gpu::AtlasPage& page : atlas.pages) {
    const auto levels = drawn_levels(page);
    const card::PageHandle handle = executor.create_page({page.width, page.height, static_cast<u8>(levels.size())});
    if (!handle) throw CardError{"a " + what + " page could not be made: " + executor.error()};
    // Kept before the page is filled, so that when filling throws, free_terrain_pages still finds
    // the handle.
    handles.push_back(handle);
    for (u8 i = 0; i < levels.size(); ++i)
      if (!executor.update_page(handle, i, {}, &page.pixels[levels[i].offset], levels[i].width * 4))
        throw CardError{"a " + what + " page could not be filled: " + executor.error()};
    // Assigning an empty vector gives the storage back, where clear() would keep it. The page's
    // size and levels stay.
    page.pixels = std::vector<u8>{};
  }
}

FullTerrain::Key terrain_key(Runtime& runtime, const formats::tnt::Map& map) {
  const auto [columns, rows] = shown_tile_grid(runtime);
  const u32 limit = render_texture_limit(runtime);
  const u8* gamma = display_gamma_table(runtime);
  // The map is told by the addresses of its data, not by its contents. A texture limit of 0 counts
  // as none, and without a gamma table the two null pointers make an empty vector.
  return {map.tile_map.data(),
          map.tile_pixels.data(),
          columns,
          rows,
          gpu::fit_page_edge(limit ? limit : UINT32_MAX),
          match_models(runtime).palette,
          {gamma, gamma ? gamma + 256 : nullptr}};
}

void ensure_palettes(FullPresentationState& full, const Palette& palette, f32 gamma) {
  full.model_stage.set_palette(palette, gamma);
  full.sprite_pages.set_palette(palette, gamma);
  // The greys are picked from the palette, so they are set again only when the sprite pages report
  // a new generation: with 3 remembered and 4 reported they are set once, and the next frame finds
  // 4 in both.
  const u64 generation = full.sprite_pages.palette_generation();
  if (std::exchange(full.palette_generation, generation) != generation)
    full.sprite_pages.set_gray_table(present::world_renderer::greyed_colours(palette));
}

void ensure_canvas_texture(Runtime& runtime, FullPresentationState& full) {
  const MapSize size = battlefield_size(runtime.layout);
  const u32 width = static_cast<u32>(size.width), height = static_cast<u32>(size.height);
  const u32 limit = render_texture_limit(runtime);
  if (size.width < 1 || size.height < 1 || full.canvas.layer.fits(width, height, limit)) return;
  const FullTargets before = full.targets;
  // The targets are sized after the battlefield, so they go whenever the canvas is remade. This
  // also forgets earlier refusals, which may not hold at the new size.
  free_targets(full);
  full.targets.factor_asked = before.factor_asked;  // else what the card refuses would be told again
  full.targets.factor = before.factor;
  full.canvas.layer.create(runtime.sdl.renderer, width, height, limit, accelerated_output(runtime).counts);
}

// A failure here is no failure of the match.
template <class Make>
void while_loading(Runtime& runtime, Make&& make) {
  if (flat_painter(runtime) != FramePainter::card || !selected_map(runtime).terrain || !begin_full_path(runtime))
    return;
  try {
    make();
    // Set after the work, because building the terrain pages resets the whole terrain record, this
    // flag included. A failure leaves it unset, and a rebuild during play clears it.
    full_state(runtime).terrain.made_while_loading = true;
  } catch (const CardError& error) {
    take_full_failure(runtime, error.what());
  } catch (const AccelerationError& error) {
    take_acceleration_error(runtime, error);
  }
}

}  // namespace

TileGridSize shown_tile_grid(Runtime& runtime) {
  const MapSize size = shown_map_size(runtime);
  // Rounded up so that a part of a tile at the edge gets a whole one: were the side 32, 33 pixels
  // would give (33 + 31) / 32 = 2.
  const auto tiles = [](i32 pixels) { return static_cast<u32>((pixels + tile_side - 1) / tile_side); };
  return {tiles(size.width), tiles(size.height)};
}

void ensure_full_terrain_pages(Runtime& runtime) {
  const auto& map = selected_map(runtime).terrain;
  if (!map) throw CardError{"the match has no map"};
  FullPresentationState& full = full_state(runtime);
  FullTerrain& terrain = full.terrain;
  FullTerrain::Key key = terrain_key(runtime, *map);
  // The usual way out, as this is called for every frame. A change of map, palette, gamma, grid or
  // page edge makes all pages anew.
  if (terrain.key == key) return;
  free_terrain_pages(full);

  // One after the other: the pixels of an atlas are freed as they reach the card.
  gpu::TerrainAtlas atlas = timed(terrain.build_ns, [&] { return build_atlas(*map, key, key.palette, "terrain"); });
  // Doubled because the greyed pages take as much again. Both sets are asked for before the first
  // page is made, so too little memory is found out early.
  const u64 bytes = 2 * bytes_on_card(atlas);
  if (!full_buffer_allowed(runtime, bytes)) throw CardError{"the terrain pages: too little memory"};
  timed(terrain.upload_ns, [&] { upload_atlas_pages(full.executor, atlas, terrain.pages, "terrain"); });

  gpu::TerrainAtlas grey =
      timed(terrain.build_ns, [&] { return build_atlas(*map, key, greyed(key.palette), "greyed terrain"); });
  // Drawing looks up both sets of pages through the one atlas that is kept, so a tile must have
  // the same slot in each; otherwise unseen ground would show the wrong tiles.
  if (grey.pages.size() != atlas.pages.size() || grey.cells != atlas.cells)
    throw CardError{"the greyed terrain atlas does not share the terrain's slots"};
  timed(terrain.upload_ns, [&] { upload_atlas_pages(full.executor, grey, terrain.greyed_pages, "greyed terrain"); });
  // The key is stored only once both sets are on the card. After a throw it is still the empty one
  // from free_terrain_pages, so the next call frees what was made and starts again.
  terrain.key = std::move(key);
  terrain.atlas = std::move(atlas);
  terrain.bytes = bytes;
}

// Needs the executor that made the handles, so it has to run before that is closed. The emptied
// key makes the next ensure build everything again.
void free_terrain_pages(FullPresentationState& full) {
  for (const auto* pages : {&full.terrain.pages, &full.terrain.greyed_pages})
    for (const card::PageHandle page : *pages) full.executor.destroy_page(page);
  full.terrain = {};
}

void ensure_full_match_textures(Runtime& runtime) {
  FullPresentationState& full = full_state(runtime);
  // The executor comes first, since the terrain pages are made with it. When nothing has changed,
  // the steps after it find their keys and sizes matching and keep what they have.
  ensure_full_executor(runtime);
  ensure_full_terrain_pages(runtime);
  ensure_palettes(full, match_models(runtime).palette, output_layers(runtime).gamma.factor);
  ensure_canvas_texture(runtime, full);
}

// Makes only what does not hang on the size of the battlefield; canvas and targets are left to the
// frame that needs them.
void make_full_match_pages(Runtime& runtime) {
  while_loading(runtime, [&] {
    ensure_full_executor(runtime);
    ensure_full_terrain_pages(runtime);
  });
}

void preallocate_full_match_textures(Runtime& runtime) {
  const RendererHost* host = renderer_host(runtime);
  if (!host || !host->tier_inputs.match_gate.full_open) return;
  while_loading(runtime, [&] {
    ensure_full_match_textures(runtime);
    // The canvas layer has just been made at the battlefield's size, so its grid gives the size
    // the first frame will ask the targets for.
    const render_policy::TileGrid& canvas = full_state(runtime).canvas.layer.texture.grid;
    ensure_full_target(runtime, canvas.width, canvas.height);
    ensure_full_world_target(runtime, supersample_asked(engine_settings(runtime)), canvas.width, canvas.height);
  });
}

// Called back while sprites are being emitted, so a page is made when a sprite first needs it. A
// failure leaves as CardError through the emitting code and ends the tier.
card::PageHandle sprite_card_page(FullPresentationState& full, u32 sprite_page) {
  const auto [page, failure] = full.sprite_card_pages.page(full.executor, full.sprite_pages, sprite_page);
  if (failure == CardPages::Found::not_made) {
    throw CardError{"a sprite page of " + std::to_string(page.side) +
                    " texels a side could not be made: " + full.executor.error()};
  }
  if (failure == CardPages::Found::not_filled)
    throw CardError{"a sprite page could not be filled: " + full.executor.error()};
  return page.handle;
}

// Has to run after the last sprite of the frame is emitted and before the frame is executed, or
// batches would read pages that lack their newest sprites.
void upload_sprite_pages(FullPresentationState& full) {
  if (!full.sprite_card_pages.upload(full.executor, full.sprite_pages))
    throw CardError{"a sprite page could not be filled: " + full.executor.error()};
}

}  // namespace zq::app
