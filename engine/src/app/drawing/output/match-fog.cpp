/*
 * Lays fog over the battlefield by the viewing player's sight. The tile art and shading are built
 * once, on first use, and kept in the runtime; apply_match_fog then builds a fog grid for the
 * visible piece of the map, and either draws it on the surface or hands it to the full tier. The
 * options come from the match's sight rules unless a loaded fog carries an override.
 */
#include "app/drawing/output/match-fog.h"

#include <algorithm>
#include <cmath>
#include <string>

#include "app/core/clocks/frame-clock.h"
#include "app/core/painting/sprite-files.h"
#include "app/core/runtime/runtime.h"
#include "app/core/services/draw-jobs.h"
#include "app/drawing/full-tier/full-tier.h"
#include "app/drawing/scene/overlays/overlay-canvas.h"
#include "app/match/hud/active-palette.h"
#include "present/world/viewport.h"
#include "sim/match-runtime/land/sight.h"
#include "sim/match-runtime/match-inputs.h"
#include "sim/match-runtime/match.h"
#include "sim/rules/sight/match-knowledge.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

namespace world = present::world_renderer;

// Two groups of 4 variants with 14 shapes make 112 tiles, each 32 by 32 pixels.
constexpr std::size_t variants = 4, shapes = 14, side = 32;

// The frame's own place counts: its origin says how far it lies beyond the tile's corner.
void copy_frame(const formats::gaf::Frame& frame, world::FogTileArt& tile) {
  const auto rendered = formats::gaf::render_normal(frame);
  if (!rendered) return;
  const formats::gaf::RenderedFrame& picture = *rendered.value;
  for (std::size_t at = 0; at < side * side; ++at) {
    // With an origin of 3, tile column 0 takes picture column 3; with -3, columns 0 to 2 fall
    // outside the picture and keep the tile's initial values.
    const i32 x = static_cast<i32>(at % side) + picture.origin_x, y = static_cast<i32>(at / side) + picture.origin_y;
    if (x < 0 || y < 0 || x >= picture.width || y >= picture.height) continue;
    const auto from = static_cast<std::size_t>(y * picture.width + x);
    tile.colours[at] = picture.pixels[from];
    tile.mask[at] = picture.mask[from] != 0 && picture.pixels[from] != frame.transparent;
  }
}

world::FogTileSet load_tiles(Runtime& runtime) {
  formats::gaf::Archive archive;
  append_gaf_file(runtime, archive, "anims/FOG.GAF");
  world::FogTileSet set;
  set.shapes.resize(2 * variants * shapes);
  std::size_t first = 0;
  for (const char* group : {"Black", "Gray"}) {
    // first moves on by 14 even where a sequence is missing or short, so the shapes keep their
    // places: the frame at index 5 of Gray3 lands at 56 + 28 + 5 = 89.
    for (std::size_t variant = 1; variant <= variants; ++variant, first += shapes) {
      const auto* sequence = gaf_sequence(archive, group + std::to_string(variant));
      const std::size_t frames = sequence ? std::min(sequence->frames.size(), shapes) : 0;
      for (std::size_t i = 0; i < frames; ++i) copy_frame(sequence->frames[i], set.shapes[first + i]);
    }
  }
  return set;
}

world::FogShading shading_of(const Palette& palette, u8 unmapped) {
  const auto rgb = [&palette](u8 index) { return Rgb{palette[index].red, palette[index].green, palette[index].blue}; };
  std::array<u8, 256> levels{};
  world::build_gray_levels(palette, levels);
  world::FogShading shading;
  for (std::size_t i = 0; i < levels.size(); ++i) {
    // levels maps a palette index to another palette index, so the grey is itself a palette colour
    // and not a computed one.
    shading.grey[i] = rgb(levels[i]);
    shading.palette_rgb[i] = rgb(static_cast<u8>(i));
  }
  shading.unmapped_rgb = rgb(unmapped);
  shading.dither_rgb = rgb(0);
  return shading;
}

}  // namespace

MatchFog& match_fog(Runtime& runtime) {
  if (!runtime.fog) {
    MatchFog loaded;
    loaded.tiles = load_tiles(runtime);
    // The shading is taken from the palette active at this first call and isn't rebuilt by later
    // ones.
    loaded.shading = shading_of(load_active_palette(runtime.assets), ui_colour_index(runtime, 0));
    runtime.fog.make(std::move(loaded));
  }
  return *runtime.fog.get();
}

world::FogOptions match_fog_options(Runtime& runtime) {
  if (!runtime.match) return {};
  const MatchFog* fog = runtime.fog.get();
  // The override is looked up without loading the fog, and it sets both options alike.
  if (fog && fog->forced != FogOverride::as_played)
    return {fog->forced == FogOverride::on, fog->forced == FogOverride::on};
  const u8 rules = runtime.match->state.world->sight_rules;
  return {.line_of_sight = (rules & sight_flag::line_of_sight) != 0, .mapping = (rules & sight_flag::mapping) != 0};
}

void apply_match_fog(Runtime& runtime, world::Surface& surface, const world::BattlefieldViewport& view) {
  const world::FogOptions options = match_fog_options(runtime);
  if (!view.width || !view.height || (!options.line_of_sight && !options.mapping)) return;
  sim::match_runtime::Match& match = *runtime.match;
  const u8 player = match.state.world->viewing_player;
  const std::span<const u16> coverage = player_coverage(match, player);
  if (coverage.empty() || !match.knowledge->sight_grid.width || !match.knowledge->sight_grid.height) return;

  const ProfileSpan profiled{frame_clock(runtime).profile.fog};
  MatchFog& fog = match_fog(runtime);
  // The shading outlives the frame, so the display flag is read anew each time.
  fog.shading.dithered = (runtime.view->display_flags & display_option::dithered_fog) != 0;
  // The scale in 16.16 fixed point: 1 becomes 65536 and 0.5 becomes 32768. A scale that isn't
  // positive counts as 1, and the floor of 1 keeps a tiny scale from rounding to zero.
  const u32 step = std::max<u32>(static_cast<u32>(std::lround((view.scale > 0 ? view.scale : 1) * 65536)), 1);
  const world::FogView on_map{.x = view.screen_x,
                              .y = view.screen_y,
                              .width = static_cast<i32>(view.width),
                              .height = static_cast<i32>(view.height),
                              .map_x = view.map_x,
                              .map_y = view.map_y,
                              .scale = step};
  world::FogGrid grid =
      world::build_fog_grid(match.knowledge->sight_grid, player, coverage, options, on_map.map_x, on_map.map_y,
                            world::fog_map_span(step, on_map.width), world::fog_map_span(step, on_map.height));
  // The full tier receives the grid instead, and the surface stays without this fog.
  if (full_frame_drawn(runtime)) return note_full_fog_grid(runtime, std::move(grid), fog.shading);
  world::draw_fog_grid(surface, on_map, grid, fog.tiles, fog.shading, draw_pool(runtime));
}

}  // namespace zq::app
