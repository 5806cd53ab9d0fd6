// The ground between whole zooms: from which levels the card draws it, and that it comes out as those should.
#include <cmath>

#include "app/drawing/output/pixels/software-linear.h"
#include "app/match/view/camera/match-camera.h"
#include "app/match/view/match-pictures.h"
#include "base/measures.h"
#include "checks/full-tier/full-check.h"

namespace zq::app {
namespace {

namespace world = present::world_renderer;
using card::Sampling;
using full_terrain::TerrainAtlas;
using full_terrain::TerrainPass;
using Tier = FullCheck::Tier;

// Ground drawn by the card between whole zooms is compared with references worked out from the
// atlas and with the standard tier's box filter. For zooms 0.5 and 0.75 the frame, camera, mask
// and reference are gathered while the full tier is on, as they read its state, and are judged
// after it is turned off. For zoom 1.37 the atlas's finest level is enlarged in the way the card
// reports having done it, and compared at once. Masks leave out the overlay and unmapped tiles. A
// zoomed-out comparison left with fewer pixels than this limit fails, as it would say too little.
constexpr u64 least_level_pixels = 4096;

// Keeps the first three of every four bytes. The pitch is in bytes and may be larger than width *
// 4, which lets a tile be cut straight out of a wider atlas page.
FramePicture without_alpha(const u8* texels, i32 width, i32 height, std::size_t pitch) {
  FramePicture picture = blank_picture(width, height);
  each_place(whole_area(picture), [&](i32 x, i32 y) {
    std::copy_n(texels + static_cast<std::size_t>(y) * pitch + x * 4, 3, pixel_at(picture, x, y));
  });
  return picture;
}

// Leaves the bare ground. Black fog is the same in every tier, but no part of it.
FrameMask ground_mask(const FullCheck& check, f32 zoom) {
  // Reads the places of the frame just taken, so it must be called before another zoom or tier is
  // set. Unmapped tiles are marked with one pixel around them, so that their edges are not judged
  // either.
  FrameMask mask = check.card_mask(zoom);
  check.mark_overlay(mask);
  for (const TileArea& tile : check.tile_areas(zoom))
    if (tile.unmapped) mask.mark(tile.area.grown(1));
  return mask;
}

// --- Zoomed out ---

// The ground as the renderer should draw it, tile by tile.
struct TileReference {
  const FullCheck& check;
  const TerrainAtlas& atlas;
  f32 zoom;
  // Starts as a copy of the card's frame, so that whatever no tile covers compares as equal.
  FramePicture picture;
  Area field = check.field();

  // Lays one pixel of a pass over the reference with the rounding of the renderer in use. Tiles at
  // the edge reach beyond the battlefield, and those pixels are dropped.
  void blend_into_reference(i32 x, i32 y, Pixel source, const TerrainPass& pass) {
    if (!field.contains(x, y)) return;
    const f32 weight = pass.blend == card::Blend::none ? 1 : pass.weight;
    u8* channels = pixel_at(picture, x, y);
    for (std::size_t i = 0; i < 3; ++i) {
      // Signed, as the source may be darker. A negative step wraps as a byte and still lands
      // right: from 200 towards 100 at weight 0.5 the step -50 becomes 206, and 200 + 206 is 150
      // modulo 256.
      const i32 way = source[i] - channels[i];
      // The software path scales the weight to 255 but divides by 256: a way of 100 at 0.5 gives
      // 100 * 128 >> 8 = 50. A full weight takes the other branch, since 100 * 255 >> 8 would stop
      // at 99.
      channels[i] += static_cast<u8>(check.software && weight < 1 ? way * std::lround(weight * 255) >> 8
                                                                  : std::lround(static_cast<f32>(way) * weight));
    }
  }

  // SDL's own renderer cuts places and sizes to whole pixels; a card covers the pixels whose middles are inside.
  void add_tile(const FramePicture& tile, f32 x, f32 y, const TerrainPass& pass) {
    const f32 side = tile_side * zoom;
    // On a card, 10.5 starts at pixel 10, whose middle is exactly there, and 10.6 starts at pixel
    // 11.
    const auto first = [&](f32 at) { return static_cast<i32>(check.software ? at : std::ceil(at - 0.5f)); };
    const auto size = [&](f32 at) {
      // Adding and taking away the place is not idle: in f32 the sum is rounded, so the cut size
      // may differ from that of side alone. Shortening it to side could change the reference by a
      // pixel. The card's size is the distance between two rounded edges, so neighbouring tiles
      // leave no gap.
      return check.software ? static_cast<i32>(side + at - at) : first(at + side) - first(at);
    };
    const Area place{first(x), first(y), size(x), size(y)};
    if (place.width < 1 || place.height < 1) return;
    FramePicture block = blank_picture(place.width, place.height);
    // Taken from the tile's own texels, so it suits any level: a side of 24 is a scale of 0.75
    // over 32 texels and 1.5 over 16.
    const f64 scale = f64{side} / tile.width;
    // The software path stretches the tile over the whole block and forgets the fraction of its
    // place; the card's path passes that fraction on, so the samples are shifted by it.
    if (check.software)
      software_linear_rgb24(rgb_source(tile), 1, {0, 0, place.width, place.height}, rgb_target(block));
    else
      world::bilinear_rgb24(rgb_source(tile), {scale, scale, f64{x} - place.x, f64{y} - place.y}, rgb_target(block));
    each_place(whole_area(block),
               [&](i32 u, i32 v) { blend_into_reference(place.x + u, place.y + v, pixel_of(block, u, v), pass); });
  }

  // Draws every visible tile once from the level of this pass. The camera is read from the full
  // tier's canvas, so the frame being judged must still be its latest.
  void add_pass(const TerrainPass& pass) {
    const FullCanvas& camera = check.full().canvas;
    const full_terrain::TileRange range = full_terrain::visible_tiles(
        atlas,
        {camera.origin_x, camera.origin_y, 0, 0, zoom, static_cast<u32>(field.width), static_cast<u32>(field.height)});
    // With the field at 8, origin 300 and zoom 0.5, tile 10 comes to 8 + (320 - 300) * 0.5 = 18.
    // The 32.0 keeps the sum in floating point: tile 9 lies 12 before the origin, which would wrap
    // in unsigned numbers, and comes to 2.
    const auto place = [this](i32 corner, u32 tile, u32 origin) {
      return static_cast<f32>(corner + (32.0 * tile - origin) * zoom);
    };
    for (u32 row = range.first_row; row < range.end_row; ++row)
      for (u32 column = range.first_column; column < range.end_column; ++column) {
        const auto rect = tile_rect(atlas, atlas.cells[std::size_t{row} * atlas.columns + column], pass.level);
        if (!rect.exists) fail_full_tier("the atlas lacks a tile at zoom " + zoom_text(zoom));
        const auto& page = atlas.pages[rect.page];
        const auto& level = page.levels[pass.level];
        // The offset is in bytes and rows are as wide as the whole level, not the tile, so the
        // pitch handed on is the level's width times 4.
        const u8* texels = &page.pixels[level.offset + (std::size_t{rect.y} * level.width + rect.x) * 4];
        add_tile(without_alpha(texels, static_cast<i32>(rect.size), static_cast<i32>(rect.size),
                               std::size_t{level.width} * 4),
                 place(field.x, column, camera.origin_x), place(field.y, row, camera.origin_y), pass);
      }
  }
};

// From 0.5 up to 1 the ground is laid down from level 1, and level 0 is blended over it with a
// weight that grows with the zoom: at 0.75 it is 1 - log2(1.333), about 0.585.
void expect_level_rule(const full_terrain::TerrainPlan& plan, f32 zoom) {
  const auto& [first, second] = plan.passes;
  if (first.level != 1 || first.sampling != Sampling::linear || plan.between_whole_zooms)
    fail_full_tier("zoom " + zoom_text(zoom) + " was not drawn from level 1 LINEAR");
  const bool blended = plan.pass_count == 2 && second.level == 0 && second.blend == card::Blend::alpha &&
                       std::abs(second.weight - (1 - std::log2(1.0 / zoom))) <= 0.00001;
  // At 0.5 that weight would be 0, so a second pass must be missing altogether and not merely
  // invisible.
  if (zoom == 0.5f ? plan.pass_count != 1 : !blended)
    fail_full_tier("zoom " + zoom_text(zoom) + " did not take the level rule's passes");
}

// A frame of the card with all that is needed to judge it once the tier is off.
struct ZoomedOutFrame {
  f32 zoom;
  MapPoint camera;
  FramePicture frame, reference;
  FrameMask mask;
  std::string cost;
  // Made from zoom, which therefore has to stay declared before it.
  std::string text = zoom_text(zoom);
};

// Takes the frame and all that depends on the full tier's state in one go; after the tier changes,
// none of it could be gathered again.
ZoomedOutFrame take_zoomed_out(const FullCheck& check, const TerrainAtlas& atlas, f32 zoom) {
  check.set_zoom(zoom);
  // Clearing the lowest bit turns 301 into 300. At zoom 0.5 a window pixel stands for two map
  // pixels each way, and an odd camera would pair them differently from level 1.
  const MapPoint centred = view_camera(check.runtime), camera{centred.x & ~1, centred.y & ~1};
  set_camera(check.runtime, camera);
  const FramePicture frame = check.take_card_frame();
  const FullPresentationState& full = check.full();
  expect_level_rule(full.facts.terrain, zoom);
  // The origin the canvas really used is tested, not the camera asked for; the lowest bit of the
  // combined value is set if either coordinate is odd.
  if ((full.canvas.origin_x | full.canvas.origin_y) & 1)
    fail_full_tier("the camera is not on an even map pixel at zoom " + zoom_text(zoom));
  check.write("zoom-" + zoom_text(zoom), frame);
  TileReference reference{check, atlas, zoom, frame};
  // In the plan's order, because the second pass is blended over the first.
  for (const TerrainPass& pass : full.facts.terrain.drawn()) reference.add_pass(pass);
  return {zoom, camera, frame, std::move(reference.picture), ground_mask(check, zoom), check.frame_cost_text()};
}

// Draws the same view with the standard tier, which must be on already, and compares the card's
// ground with its box filter.
void expect_near_box_filter(const FullCheck& check, const ZoomedOutFrame& card) {
  check.set_zoom(card.zoom);
  set_camera(check.runtime, card.camera);
  const TerrainPicture& ground = match_pictures(check.runtime).terrain;
  // Noted before drawing. The count of runs must rise and the terrain must lie at the wanted
  // camera, or the comparison would be with a picture left from another view.
  const u64 runs = ground.box_filter_runs, ns = ground.box_filter_ns;
  check.card_frame();
  const FramePicture standard = check.standard_frame();
  if (ground.box_filter_runs == runs || MapPoint{ground.x, ground.y} != card.camera)
    fail_full_tier("the standard tier did not box-filter the same view at zoom " + card.text);

  // The surface has not been through the gamma yet, whereas the frame it is compared with has.
  const FramePicture filtered = check.through_gamma(ground.surface);
  const Area field = check.field();
  FrameMask mask = card.mask;
  u64 excluded = 0;
  check.each_judged(field, [&](i32 x, i32 y) {
    // Where the window differs from the filtered ground, something was drawn over it, so the pixel
    // is no ground and is masked. The count after it also takes in what the card's mask had
    // already marked.
    if (pixel_of(standard, x, y) != pixel_of(filtered, x - field.x, y - field.y)) mask.mark({x, y, 1, 1});
    excluded += marked(mask, x, y);
  });
  const FrameComparison found = check.compare_beside(card.frame, standard, field, mask);
  tell_render_tiers("full tier zoom ", card.text, ": terrain of ", found.pixels, " pixels against the box filter (",
                    excluded, " under the overlay, the card's own draws or a unit): most ", found.most, ", mean ",
                    found.mean, "; ", card.cost, "; the standard tier's box filter took ",
                    (ground.box_filter_ns - ns) / 1000, " us");
  // At 0.5 level 1 and the box filter must agree to the last pixel. In between, two blended levels
  // only come near it, so just the mean is bounded.
  const bool exact = card.zoom == 0.5f;
  if (found.pixels >= least_level_pixels && (exact ? !found.most : found.mean <= 24)) return;
  check.write("zoom-" + card.text + "-standard", standard);
  fail_full_tier("the terrain at zoom " + card.text + (exact ? " differs" : " strays") + " from the box filter");
}

// Works on stored pictures alone, so the tier may already be off. The most is bounded as well as
// the mean, since a few badly placed tiles would hardly move the mean.
void expect_near_tiles(const FullCheck& check, const ZoomedOutFrame& card) {
  const FrameComparison found = check.compare_beside(card.frame, card.reference, check.field(), card.mask);
  tell_render_tiers("full tier zoom ", card.text, ": terrain of ", found.pixels, " pixels against the ",
                    check.software ? "software renderer's" : "card's", " LINEAR of each tile, blended: most ",
                    found.most, ", mean ", found.mean);
  if (found.pixels >= least_level_pixels && found.most <= check.tolerance() &&
      found.mean <= (check.software ? 1.0 : 0.5))
    return;
  check.write("zoom-" + card.text + "-reference", card.reference);
  fail_full_tier("the terrain at zoom " + card.text + " strays from the renderer's own LINEAR of each tile");
}

// --- Zoomed in ---

FramePicture ground_in_view(const FullCheck& check, const TerrainAtlas& atlas, f32 zoom, u32 width, u32 height) {
  // Cuts the ground from level 0 beginning at the canvas origin. Width and height are in map
  // pixels, so callers divide by the zoom first.
  const FullCanvas& camera = check.full().canvas;
  std::vector<u8> texels(std::size_t{width} * height * 4);
  if (read_terrain_view(atlas, 0, camera.origin_x, camera.origin_y, width, height, texels.data(),
                        std::size_t{width} * 4) != present::gpu_world::TerrainAtlasError::none)
    fail_full_tier("the atlas refused the level-0 view at zoom " + zoom_text(zoom));
  return without_alpha(texels.data(), static_cast<i32>(width), static_cast<i32>(height), std::size_t{width} * 4);
}

// Answers how the card drew it; empty when there is no reference for that.
std::string draw_zoomed_in_reference(const FullCheck& check, const TerrainAtlas& atlas, f32 zoom,
                                     FramePicture& reference) {
  // Follows what the last frame reports about itself, and fills the reference by the same route:
  // through a target at a whole zoom, or straight by the pixel-art sampling. Other sampling gives
  // an empty answer and leaves the reference untouched.
  const FullPresentationState& full = check.full();
  const Area field = check.field();
  if (full.facts.through_target) {
    const FullTarget& target = full.targets.zoom;
    const u32 whole = full.facts.terrain.whole_zoom;
    // The target holds the ground at a whole zoom and is then scaled to the real one: at whole
    // zoom 2 and zoom 1.37, a target 1000 wide shows 500 map pixels and covers 685 in the window.
    const auto pixels = [&](u32 side) { return static_cast<i32>(std::lround(f64{zoom} * side / whole)); };
    check.draw_card_reference(
        rgb_source(ground_in_view(check, atlas, zoom, target.width / whole, target.height / whole)),
        {render_policy::ScaleFilter::prescaled, whole}, {field.x, field.y, pixels(target.width), pixels(target.height)},
        reference);
    return "through the target at " + std::to_string(whole);
  }
  if (full.facts.terrain.passes[0].sampling != Sampling::pixel_art) return {};
  // Rounded up, so that a map pixel showing only in part at the edge is included: 1000 window
  // pixels at 1.37 need 730.
  const auto shown = [zoom](i32 pixels) { return static_cast<u32>(std::ceil(static_cast<f32>(pixels) / zoom)); };
  world::pixelart_rgb24(rgb_source(ground_in_view(check, atlas, zoom, shown(field.width), shown(field.height))),
                        {zoom, zoom, static_cast<f64>(field.x), static_cast<f64>(field.y)}, rgb_target(reference));
  return "by the pixel-art sampling mode";
}

void check_zoomed_in(const FullCheck& check, const TerrainAtlas& atlas, f32 zoom) {
  const std::string text = zoom_text(zoom);
  check.set_zoom(zoom);
  const FramePicture frame = check.take_card_frame();
  const full_terrain::TerrainPlan& plan = check.full().facts.terrain;
  if (plan.pass_count != 1 || plan.passes[0].level) fail_full_tier("zoom " + text + " was not drawn from level 0");
  check.write("zoom-" + text, frame);
  // Begun as a copy of the frame, so that places the reference does not draw compare as equal.
  FramePicture reference = frame;
  const std::string mode = draw_zoomed_in_reference(check, atlas, zoom, reference);
  // Reported and not failed: there is nothing to compare with, though the level and number of
  // passes were still tested above.
  if (mode.empty())
    return tell_render_tiers("full tier zoom ", text,
                             " drawn LINEAR straight, with no target, which no reference holds; ",
                             check.frame_cost_text());

  // The reference comes from ground cut off at the edge of the view, so the last column and row,
  // where sampling may reach past it, are not judged.
  Area field = check.field();
  --field.width, --field.height;
  const FrameComparison found = check.compare_beside(frame, reference, field, ground_mask(check, zoom));
  tell_render_tiers("full tier zoom ", text, " ", mode, ": terrain of ", found.pixels, " pixels: most ", found.most,
                    ", mean ", found.mean, "; ", check.frame_cost_text());
  if (check.within_tolerance(found, zoom)) return;
  check.write("zoom-" + text + "-reference", reference);
  fail_full_tier("the terrain at zoom " + text + " strays from the card's reference");
}

// The window is brought back to 1280 by 960 afterwards, so that what runs next does not inherit
// the smaller size. The frame must be taken after the resize, as its strips are what is tested.
void check_scaled_chrome(const FullCheck& check) {
  check.resize_window(1024, 768);
  check.set_zoom(1);
  const FramePicture frame = check.take_card_frame();
  check.write("hud-scale-1.6", frame);
  check.check_hud_strips(frame, "the full tier at a chrome scale of 1.6");
  check.resize_window(1280, 960);
}

}  // namespace

// Both zoomed-out frames are taken before the card is turned off, so one change of tier serves for
// both. Only 0.75 is also held against the blended tiles, since 0.5 has to equal the box filter
// exactly.
void check_terrain_levels(const FullCheck& check, const TerrainAtlas& own_atlas) {
  check.set_acceleration(Tier::full);
  const ZoomedOutFrame half = take_zoomed_out(check, own_atlas, 0.5f),
                       between = take_zoomed_out(check, own_atlas, 0.75f);
  check.set_acceleration(Tier::off);
  expect_near_box_filter(check, half);
  expect_near_box_filter(check, between);
  expect_near_tiles(check, between);

  check.set_acceleration(Tier::full);
  check_zoomed_in(check, own_atlas, 1.37f);
  check_scaled_chrome(check);
}

}  // namespace zq::app
