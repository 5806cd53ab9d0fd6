/*
 * Takes frames from the card and from the processor for the full tier's cases, and turns what the
 * last card frame left behind into areas and masks by which the cases choose their pixels. A case
 * takes a card frame first and asks about tiles, quads or overlay afterwards, since those answers
 * are read from the presentation state and change with the next frame. Masks span the whole canvas
 * and share the frame's coordinates, whereas quads count from the battlefield's corner. A frame
 * that the card did not draw ends the check at once through fail_full_tier.
 */
#include "checks/full-tier/full-check.h"

#include <sstream>

#include "app/core/runtime/runtime.h"
#include "app/drawing/output/frame-painter.h"
#include "app/drawing/pacing/frame-stats-panel.h"
#include "app/drawing/scene/match-models.h"
#include "app/drawing/scene/scaled-scene.h"
#include "app/match/view/match-pictures.h"
#include "sim/match-runtime/match.h"

namespace zq::app {

void fail_full_tier(const std::string& text) { fail_render_tiers("full tier: " + text); }

FramePicture blank_picture(i32 width, i32 height, Pixel colour) {
  FramePicture picture{static_cast<u32>(width), static_cast<u32>(height), {}};
  picture.pixels.resize(std::size_t{picture.width} * picture.height * 3);
  // The resize has already filled the picture with zeros, so black skips the loop.
  for (std::size_t i = 0; colour != Pixel{} && i < picture.pixels.size(); ++i) picture.pixels[i] = colour[i % 3];
  return picture;
}

World& FullCheck::world() const { return runtime.match->world; }
WorldView& FullCheck::view() const { return *runtime.view; }

// Both sets must be non-empty and match the atlas in number before their handles are asked about,
// so an atlas without pages does not count as alive.
bool FullCheck::terrain_pages_alive() const {
  const FullTerrain& terrain = full().terrain;
  const auto whole = [&](const std::vector<card::PageHandle>& pages) {
    return !pages.empty() && pages.size() == terrain.atlas.pages.size() &&
           std::ranges::all_of(pages, [&](card::PageHandle page) { return full().executor.page_alive(page); });
  };
  return whole(terrain.pages) && whole(terrain.greyed_pages);
}

FramePicture FullCheck::take_card_frame() const {
  // The counter is read before and after the frame, so any run of the box filter in between shows
  // up as a difference.
  const u64 runs = match_pictures(runtime).terrain.box_filter_runs;
  FramePicture frame = card_frame();
  if (match_pictures(runtime).terrain.box_filter_runs != runs) fail_full_tier("the box filter ran for a full frame");
  // The painter, the facts and the runtime must all agree that the card drew the frame; one
  // dissent fails it.
  if (flat_painter(runtime) != FramePainter::card || !full().facts.drawn || !full_frame_drawn(runtime))
    fail_full_tier("the frame at zoom " + zoom_text(match_camera(runtime).zoom) + " was not drawn by the card");
  if (!terrain_pages_alive())
    fail_full_tier("the terrain pages alive are not the atlas's pages and their greyed pages");
  return frame;
}

FramePicture FullCheck::processor_frame() const {
  ensure_screen_world(runtime);
  return standard_frame();
}

std::string FullCheck::frame_cost_text() const {
  // Times are cut to whole microseconds, so 1999 ns reads as 1 us.
  const FullFrameFacts& facts = full().facts;
  std::ostringstream text;
  text << "terrain quads " << facts.terrain_tiles << ", fog quads " << facts.fog_quads << ", "
       << facts.sprites.placed + facts.sprites.rectangles + facts.sprites.lines << " sprite draws, " << facts.batches
       << " batches; processor cost: build " << facts.build_ns / 1000 << " us, card " << facts.execute_ns / 1000
       << " us, overlay " << facts.canvas_ns / 1000 << " us";
  return text.str();
}

FrameMask FullCheck::empty_mask() const {
  return {static_cast<u32>(runtime.layout.canvas_width), static_cast<u32>(runtime.layout.canvas_height)};
}

std::vector<Area> FullCheck::quad_areas() const {
  std::vector<Area> areas;
  for (const FullWorldQuad& quad : full().world_quads)
    areas.push_back({quad.area.x, quad.area.y, quad.area.w, quad.area.h});
  return areas;
}

std::vector<TileArea> FullCheck::tile_areas(f32 zoom) const {
  const full_fog::FogGrid& grid = full().fog.grid;
  const Area corner = field();
  const auto edge = [zoom](i32 from, i32 offset, i32 cell) {
    // Gives the first pixel whose centre is at or past the scaled edge. From 0 at zoom 1/6, cells
    // 1, 2 and 3 begin at 5, 11 and 16.
    return static_cast<i32>(std::ceil(from + f64{zoom} * (offset + 32 * cell) - 0.5));
  };
  std::vector<TileArea> tiles;
  for (const auto& [unmapped, unseen] : grid.tiles) {
    // The number of tiles already stored is the index of this one, row by row: with 10 columns,
    // index 23 is column 3 of row 2.
    const i32 column = static_cast<i32>(tiles.size()) % grid.columns,
              row = static_cast<i32>(tiles.size()) / grid.columns;
    const i32 x = edge(corner.x, grid.offset_x, column), y = edge(corner.y, grid.offset_y, row);
    // The size is the distance to the next tile's edge, so neighbours meet without a gap or an
    // overlap though their widths may differ by a pixel.
    tiles.push_back({{x, y, edge(corner.x, grid.offset_x, column + 1) - x, edge(corner.y, grid.offset_y, row + 1) - y},
                     unmapped,
                     unseen});
  }
  return tiles;
}

FrameMask FullCheck::card_mask(f32 zoom) const {
  FrameMask mask = empty_mask();
  // Unlike the mask in take_fog_frame, this one includes the fog and the quads.
  mask.marks = card_draw_mask(match_models(runtime).draws, full().fog.grid, quad_areas(), field(), zoom, mask.width,
                              mask.height);
  return mask;
}

bool FullCheck::overlay_shows(i32 x, i32 y) const {
  const OverlayLayer& layer = full().canvas.layer;
  const MapPoint corner = battlefield_corner(runtime.layout);
  // The layer starts at the battlefield's corner, so frame coordinates are shifted first. Nothing
  // checks the bounds: x and y must lie on the battlefield, as they do in mark_overlay.
  const auto number = static_cast<std::size_t>((y - corner.y) * i64{layer.texture.grid.width} + x - corner.x);
  // Any value but zero in the pixel's top byte counts as shown, however faint.
  return reinterpret_cast<const u32*>(layer.pixels.data())[number] >> 24 != 0;
}

void FullCheck::mark_overlay(FrameMask& mask) const {
  each_place(field(), [&](i32 x, i32 y) {
    if (overlay_shows(x, y)) mask.mark({x, y, 1, 1});
  });
}

FrameComparison FullCheck::compare_beside(const FramePicture& a, const FramePicture& b, const Area& area,
                                          const FrameMask& mask) const {
  // Hands over the pointer's square and the mask, and keeps only the `beside` part of the result.
  return compare_masked(a, b, area, pointer_square(runtime), mask.marks).beside;
}

// `where` is added straight after the message, so it has to bring its own leading space.
Area area_of_stats_panel(const FullCheck& check, const std::string& where) {
  const auto placed = place_frame_stats(check.runtime);
  if (!placed) fail_full_tier("+stats placed no panel" + where);
  const auto& panel = placed->placement.panel;
  return {panel.x, panel.y, panel.width, panel.height};
}

}  // namespace zq::app
