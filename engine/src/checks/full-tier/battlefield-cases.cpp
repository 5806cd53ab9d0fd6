// The run of the full tier's cases, and the first of them: at whole zooms the card shows the processor's very pixels.
#include <cmath>

#include "app/core/clocks/frame-pacer.h"
#include "app/core/runtime/runtime.h"
#include "app/core/text/text-paths.h"
#include "app/drawing/full-tier/pages-and-targets.h"
#include "app/drawing/output/frame-painter.h"
#include "app/drawing/output/window/display-gamma.h"
#include "app/drawing/output/window/renderer-faults.h"
#include "app/drawing/scene/match-models.h"
#include "app/screens/frontend/maps/selected-map.h"
#include "checks/frames/draw-read-back.h"
#include "checks/full-tier/full-check.h"
#include "checks/full-tier/full-tier-cases.h"

namespace zq::app {
namespace {

using card::Sampling;
using present::gpu_world::TerrainAtlas;
using Tier = FullCheck::Tier;

bool drawn_straight_from(const FullFrameFacts& facts, u8 level, Sampling sampling) {
  const full_terrain::TerrainPlan& plan = facts.terrain;
  // The number of passes is tested before the first pass is read. A blend of two levels or a zoom
  // between whole ones does not count as straight.
  return plan.pass_count == 1 && plan.passes[0].level == level && plan.passes[0].sampling == sampling &&
         !plan.between_whole_zooms;
}

void expect_pixels_freed(const TerrainAtlas& atlas, void (*fail)(const std::string&)) {
  // Looks at the capacity and not the size, because a vector that was merely cleared would still
  // hold its memory.
  if (std::ranges::any_of(atlas.pages, [](const auto& page) { return page.pixels.capacity() != 0; }))
    fail("the atlas kept a page's texels after the page was filled");
}

// --- What is left for whoever looks for the reason ---

FramePicture differing_picture(FramePicture frame, const FramePicture& standard, const FrameMask& mask) {
  // Works in place on its own copy of the frame. A masked pixel is darkened to a quarter with 96
  // added to its blue, a differing one turns white and an equal one is halved: (200, 100, 40)
  // becomes (50, 25, 106) when masked and (100, 50, 20) when equal. The mask goes before a
  // difference.
  each_place(whole_area(frame), [&](i32 x, i32 y) {
    // Taken before the pixel is overwritten, since the three channels are all computed from it.
    const Pixel seen = pixel_of(frame, x, y);
    const bool hidden = marked(mask, x, y), differs = seen != pixel_of(standard, x, y);
    for (std::size_t i = 0; i < 3; ++i)
      pixel_at(frame, x, y)[i] = static_cast<u8>(hidden    ? seen[i] / 4 + (i == 2 ? 96 : 0)
                                                 : differs ? 255
                                                           : seen[i] / 2);
  });
  return frame;
}

void tell_triangles_at(const card::CardFrame& frame, i32 x, i32 y) {
  tell_render_tiers("the first differing pixel beside the mask, (", x, ", ", y, "), is drawn by:");
  // Tells by its sign on which side of an edge the centre of the pixel lies, hence the halves;
  // zero is on the edge.
  const auto side = [&](const card::Vertex& from, const card::Vertex& to) {
    return (to.x - from.x) * (y + 0.5 - from.y) - (to.y - from.y) * (x + 0.5 - from.x);
  };
  for (const card::Batch& batch : frame.batches) {
    // Passes over batches that draw into a target of their own, whose coordinates are not those of
    // the frame.
    if (batch.operation != card::Operation::draw || batch.target) continue;
    for (u32 i = batch.first_index; i + 3 <= batch.first_index + batch.index_count; i += 3) {
      const card::Vertex &a = frame.vertices[frame.indices[i]], &b = frame.vertices[frame.indices[i + 1]],
                         &c = frame.vertices[frame.indices[i + 2]];
      const auto [least, most] = std::minmax({side(a, b), side(b, c), side(c, a)});
      // Mixed signs put the centre outside. Signs of one kind count as inside whichever way the
      // triangle winds, and zero counts too, so a pixel on a shared edge lists both triangles.
      if (least < 0 && most > 0) continue;
      tell_render_tiers("  batch ", &batch - frame.batches.data(), " page ", batch.page, " level ", int{batch.level},
                        " blend ", static_cast<int>(batch.blend), " sampling ", static_cast<int>(batch.sampling),
                        " triangle at index ", i, ": (", a.x, ", ", a.y, " uv ", a.u, ", ", a.v, " a ", a.colour.a,
                        ") (", b.x, ", ", b.y, " uv ", b.u, ", ", b.v, ") (", c.x, ", ", c.y, " uv ", c.u, ", ", c.v,
                        ")");
    }
  }
}

void explain_difference(const FullCheck& check, const std::string& name, const FramePicture& frame,
                        const FramePicture& standard, const FrameMask& mask) {
  check.write(name + "-standard", standard);
  check.write(name + "-differing", differing_picture(frame, standard, mask));
  bool told = false;
  each_place(check.field(), [&](i32 x, i32 y) {
    // The exchange stands last, so it runs just for an unmasked pixel that differs. It gives false
    // the first time and true afterwards, and thus one pixel alone is explained.
    if (marked(mask, x, y) || pixel_of(frame, x, y) == pixel_of(standard, x, y) || std::exchange(told, true)) return;
    tell_triangles_at(check.full().frame, x, y);
  });
}

// --- The cases ---

constexpr u64 least_pixels = 16'384;  // that have to be comparable

// Draws the same moment on the card and on the processor. Beside the mask of what the card draws
// in its own way the battlefield must agree exactly; under the mask the difference is measured.
void check_whole_zoom(const FullCheck& check, f32 zoom) {
  const std::string text = zoom_text(zoom);
  check.set_zoom(zoom);
  const FramePicture frame = check.take_card_frame();
  const FullFrameFacts& facts = check.full().facts;
  // At a whole zoom a texel fills a whole block of pixels, so the finest level sampled by nearest
  // can repeat the processor's picture without blending.
  if (!drawn_straight_from(facts, 0, Sampling::nearest))
    fail_full_tier("zoom " + text + " was not drawn from level 0 NEAREST");
  if (facts.sprites.dropped) fail_full_tier("the sprite pages overflowed at zoom " + text);
  const FrameMask mask = check.card_mask(zoom);
  const FramePicture standard = check.processor_frame();
  // Gives two results, one for the pixels beside the mask and one for those under it.
  const auto [beside, under] =
      compare_masked(frame, standard, check.field(), pointer_square(check.runtime), mask.marks);
  const u32 most = check.compare_canvas(frame, standard).most;
  tell_render_tiers("full tier zoom ", text, ": ", beside.pixels, " pixels beside the card's own: most ", beside.most,
                    "; under them most ", under.most, ", mean ", under.mean, " over ", under.pixels,
                    "; whole frame most ", most, "; ", facts.sprites.placed, " sprites (", facts.sprites.greyed,
                    " greyed, ", facts.sprites.missed, " refused), ", facts.sprites.rectangles, " squares, ",
                    facts.sprites.lines, " lines; ", check.frame_cost_text());
  check.write("zoom-" + text, frame);
  // Enough pixels must lie beside the mask, or a mask over nearly everything would pass. The worst
  // difference of the whole canvas may be no greater than the worst under the mask, with 1 allowed
  // at least: if that is 0 the limit is 1, if it is 37 the limit is 37.
  if (beside.pixels >= least_pixels && !beside.most && most <= std::max(under.most, 1u)) return;
  // The pictures and the triangles are given out before the failure, which does not return.
  explain_difference(check, "zoom-" + text, frame, standard, mask);
  fail_full_tier("zoom " + text + " differs from the standard tier's picture beside the card's own draws");
}

// With its pixels, which the tier's own has given to the card.
TerrainAtlas check_atlas(const FullCheck& check) {
  const FullTerrain& terrain = check.full().terrain;
  tell_render_tiers("full tier terrain atlas: ", terrain.pages.size(), " pages of ", terrain.atlas.tiles.size(),
                    " slots within ", terrain.key.page_edge, ", ", terrain.bytes >> 20,
                    " MiB uploaded with their greyed pages in ", terrain.upload_ns / 1000, " us, built in ",
                    terrain.build_ns / 1000, " us",
                    terrain.made_while_loading ? ", as the match loaded" : ", at a frame");
  // The tier has released its texels, so those of an atlas built here from the same map, palette,
  // gamma and page edge have to serve the later cases.
  expect_pixels_freed(terrain.atlas, fail_full_tier);

  const auto& map = selected_map(check.runtime).terrain;
  if (!map) fail_full_tier("the match has no map");
  const u64 began = frame_pacing::steady_now_ns();
  const auto [columns, rows] = shown_tile_grid(check.runtime);
  // A map of 64 by 64 tiles is shown as 63 by 60.
  if (columns != map->tiles_across - 1 || rows != map->tiles_down - 4)
    fail_full_tier("the atlas grid is not the map less the edges the game never shows");
  const u8* gamma = display_gamma_table(check.runtime);
  TerrainAtlas own;
  // Without a gamma table the span gets length 0, so that a null pointer is not paired with 256
  // entries.
  if (build_terrain_atlas(*map, columns, rows, match_models(check.runtime).palette_bytes, {gamma, gamma ? 256u : 0u},
                          terrain.key.page_edge, own) != present::gpu_world::TerrainAtlasError::none)
    fail_full_tier("the check could not build its own atlas of the map");
  // Cells and the number of pages are what can still be compared, as the tier's own texels are
  // gone by now.
  if (own.cells != terrain.atlas.cells || own.pages.size() != terrain.atlas.pages.size())
    fail_full_tier("the check's atlas of the map differs from the tier's");
  tell_render_tiers("the check's own atlas of the map built in ", (frame_pacing::steady_now_ns() - began) / 1000,
                    " us");
  return own;
}

// Draws at zoom 1 with the card and then with the standard tier, and compares what the match can
// read back after each. It leaves acceleration off, so the next case has to switch it on itself.
void check_match_untouched(const FullCheck& check) {
  check.set_zoom(1);
  check.take_card_frame();
  check.take_card_frame();
  // Kept before the tier is switched, because the standard frame replaces what the match reads.
  const DrawReadBack by_card = match_draw_read_back(check.runtime);
  check.set_acceleration(Tier::off);
  check.card_frame();
  if (const auto what = draw_read_back_difference(by_card, match_draw_read_back(check.runtime)))
    fail_full_tier("a full frame left " + std::string{*what} +
                   " otherwise than the standard tier's frame of the same moment");
  tell_render_tiers("full tier: a full frame leaves what the match reads as the standard tier's frame does");
}

void check_zoom_floor(const FullCheck& check) {
  constexpr f32 floor = 1.0f / 6;
  // Needed because the case before this one ends with acceleration off.
  check.set_acceleration(Tier::full);
  check.set_zoom(floor);
  step_match_zoom(check.runtime);  // which keeps it within the tier's limits
  const FramePicture frame = check.take_card_frame();
  const FullPresentationState& full = check.full();
  // Had the limits of the tier been higher, the step above would have moved the zoom away from
  // 1/6. The small tolerance allows for rounding.
  if (std::abs(match_camera(check.runtime).zoom - floor) > 0.000001)
    fail_full_tier("the full tier's zoom floor did not hold");
  if (!drawn_straight_from(full.facts, 2, Sampling::linear))
    fail_full_tier("the full tier's zoom floor was not drawn from level 2 LINEAR");
  if (!full.facts.terrain_tiles) fail_full_tier("the card drew no terrain at the full tier's zoom floor");
  check.write("zoom-" + zoom_text(floor), frame);
  const auto [columns, rows] = shown_tile_grid(check.runtime);
  if (columns != full.terrain.atlas.columns || rows != full.terrain.atlas.rows)
    fail_full_tier("the atlas grid is not the shown map's tiles");

  const Area field = check.field();
  const i32 right = field.x + field.width;
  // The right edge of the map in pixels of the frame, rounded up. With a map 2000 wide, an origin
  // at -600 and a battlefield that starts at 0, it is 2600 / 6 = 433.3, hence 434.
  const i32 end =
      field.x + static_cast<i32>(
                    std::ceil((shown_map_size(check.runtime).width - static_cast<f64>(full.canvas.origin_x)) * floor));
  u64 samples = 0, lit = 0;
  // Begins 8 pixels past the edge, so that its rounding and filtering do not count as light.
  check.each_judged({end + 8, field.y, right - end - 8, field.height}, [&](i32 x, i32 y) {
    // Samples one column and one row in four, a sixteenth of the pixels.
    if ((x - end) % 4 || (y - field.y) % 4) return;
    ++samples;
    // Adds 1 for a pixel that is not black; a single one fails the case.
    lit += pixel_of(frame, x, y) != Pixel{};
  });
  if (lit) {
    fail_full_tier("the frame at the zoom floor is lit in " + std::to_string(lit) + " of " + std::to_string(samples) +
                   " pixels past the shown map's right edge");
  }
  tell_render_tiers("full tier: at the zoom floor the shown map ends at ", end, " of the battlefield's ", right,
                    ", with ", samples, " pixels sampled black past it");
  tell_render_tiers("full tier: the zoom floor of ", zoom_text(floor), " is drawn from level 2 LINEAR, ",
                    full.facts.terrain_tiles, " quads");
}

bool full_tier_decided(Runtime& runtime) {
  return runtime.render_run.get()->decision.tier == render_policy::RenderTier::full;
}

}  // namespace

// Has to run after the match has loaded and before its first frame is drawn: it first examines the
// pages that loading made, then draws that frame and sees that it used them.
void check_full_loading(const TierCheck& tiers) {
  const FullCheck check{tiers};
  if (flat_painter(check.runtime) != FramePainter::card)
    fail_render_tiers("the full tier was not on as the match loaded");
  const FullPresentationState& full = check.full();
  const FullTerrain& terrain = full.terrain;
  if (!full_tier_decided(check.runtime) || !terrain.made_while_loading || terrain.pages.empty())
    fail_render_tiers("the loading screen did not make the terrain pages");
  if (!check.terrain_pages_alive())
    fail_render_tiers("the terrain pages alive are not the loading screen's and their greyed pages");
  expect_pixels_freed(terrain.atlas, fail_render_tiers);
  tell_render_tiers("the loading screen made the full tier's terrain pages: ", terrain.pages.size(), " pages of ",
                    terrain.atlas.tiles.size(), " slots within ", terrain.key.page_edge, ", ", terrain.bytes >> 20,
                    " MiB, built in ", terrain.build_ns / 1000, " us and filled in ", terrain.upload_ns / 1000, " us");

  // A copy of the count, because `full` refers to the live state, which the next frame changes.
  // Exactly one more frame must be counted.
  const u64 frames = full.frames_drawn;
  check.card_frame();
  if (!full.facts.drawn || full.frames_drawn != frames + 1)
    fail_render_tiers("the first match frame was not drawn by the card");
  // Asked again after the frame: had the frame needed to build the terrain anew, the pages would
  // no longer count as made while loading.
  if (!terrain.made_while_loading || !check.terrain_pages_alive())
    fail_render_tiers("the first match frame lost a terrain page");
  tell_render_tiers("the first match frame drew from the loading screen's terrain pages");
}

void check_full_density(const TierCheck& tiers, u32 density) {
  const FullCheck check{tiers};
  park_pointer(check.runtime);
  check.set_acceleration(Tier::full);
  check.set_zoom(1);
  const FramePicture frame = check.take_card_frame();
  // The mask and the processor's picture are made at the canvas's size and enlarged to the
  // frame's. At density 2 the pixel (10, 7) becomes the block from (20, 14) to (21, 15), and the
  // battlefield and the pointer's square are multiplied alike.
  const FrameMask own = enlarged(check.card_mask(1), density);
  const FramePicture composed = enlarged(check.processor_frame(), density);
  const i32 pixels = static_cast<i32>(density);
  const auto [beside, under] = compare_masked(frame, composed, check.field().times(pixels),
                                              pointer_square(check.runtime).times(pixels), own.marks);
  tell_render_tiers("full tier at zoom 1 and native density: ", beside.pixels,
                    " battlefield pixels beside the card's own: most ", beside.most, "; under them most ", under.most);
  // Beside the mask no difference is allowed, and enough pixels must have been compared. What lies
  // under it is told but not judged.
  if (beside.pixels < least_pixels || beside.most) {
    check.write_picture("density-full", frame);
    check.write_picture("density-full-composed", composed);
    fail_render_tiers(
        "the full tier at zoom 1 and native density is not the composition enlarged by nearest replication beside the "
        "card's own draws");
  }
  check.set_acceleration(Tier::off);
}

void check_full_render_tier(const TierCheck& tiers) {
  const FullCheck check{tiers};
  check.set_acceleration(Tier::full);
  // Two questions: what the run decided, and below it which painter really draws the frames.
  if (!full_tier_decided(check.runtime))
    fail_full_tier("the tier decided for --hardware-acceleration=full is not the full tier");
  if (flat_painter(check.runtime) != FramePainter::card)
    fail_full_tier("--hardware-acceleration=full did not switch the full tier on");

  check_whole_zoom(check, 1);
  const TerrainAtlas own_atlas = check_atlas(check);
  // A copy of the handles, so that pages made anew at another zoom show up as different ones.
  const std::vector<card::PageHandle> pages = check.full().terrain.pages;
  for (const f32 zoom : {2.0f, 4.0f}) {
    check_whole_zoom(check, zoom);
    if (check.full().terrain.pages != pages) fail_full_tier("the terrain pages were lost at zoom " + zoom_text(zoom));
  }
  // Switches acceleration off, and check_zoom_floor switches it on again. The two have to stay in
  // this order, ahead of the cases that follow.
  check_match_untouched(check);
  check_zoom_floor(check);
  check_shadow_levels(check);
  check_health_bars(check);
  // Gets the check's own atlas, since the one in the tier no longer has texels to compare with.
  check_terrain_levels(check, own_atlas);
  check_anti_aliasing(check);
  tell_render_tiers("the full tier drew the battlefield on the card at every zoom, ", check.full().frames_drawn,
                    " frames, with the box filter never run; pictures in ", path_to_utf8(check.folder));
  check_full_fog(check);
  check_full_overlays(check);
  check.set_acceleration(Tier::off);
}

}  // namespace zq::app
