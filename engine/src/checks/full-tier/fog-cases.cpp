// The card's fog is the processor's where it is thick, and between that and the bare ground at its edges.
#include <cmath>

#include "app/core/runtime/runtime.h"
#include "app/drawing/output/match-fog.h"
#include "app/drawing/output/window/display-gamma.h"
#include "app/drawing/scene/match-models.h"
#include "app/match/view/radar.h"
#include "base/scoped-value.h"
#include "checks/full-tier/full-check.h"
#include "sim/match-runtime/land/sight.h"
#include "sim/match-runtime/match.h"
#include "sim/rules/sight/match-knowledge.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

using sight_flag::mapping, sight_flag::line_of_sight, display_option::dithered_fog;
// A tile's corners are four bits in one mask, so 15 is all four under the fog, 0 is none, and a
// value between them is a tile at the fog's edge.
constexpr u8 whole_tile = 15;
// As many pixels as two tiles hold at zoom 1 (2 * 32 * 32), or half of one tile at zoom 2.
constexpr u64 least_fogged_pixels = 2048;

Pixel grey_pixel(Rgb colour) { return {colour.red, colour.green, colour.blue}; }

// Takes the two ends in either order, channel by channel, with a slack of 2 for rounding: ends of
// 100 and 40 let 38 to 102 through. The sums are done in int, so a bound below 0 or above 255 does
// not wrap.
bool between(Pixel pixel, Pixel one, Pixel other) {
  for (std::size_t i = 0; i < 3; ++i)
    if (pixel[i] < std::min(one[i], other[i]) - 2 || pixel[i] > std::max(one[i], other[i]) + 2) return false;
  return true;
}

struct Tally {
  u64 pixels = 0, wrong = 0;
  void add(bool right) { ++pixels, wrong += !right; }
};

// A frame with the fog that lies on it, and the pixels that say nothing about that fog.
struct FogFrame {
  FramePicture picture;
  std::vector<TileArea> tiles;
  // Kept apart because `bare` turns down pixels of both, while quads_over_black wants the ones
  // under quads and turns down only the hidden ones.
  FrameMask hidden, under_quads;

  Pixel at(i32 x, i32 y) const { return app::pixel_of(picture, x, y); }
  bool bare(i32 x, i32 y) const { return !marked(hidden, x, y) && !marked(under_quads, x, y); }
};

// The card greys a sprite as a whole, and the processor pixel by pixel.
void mark_sprites_over_edges(const FullCheck& check, f32 zoom, const std::vector<TileArea>& tiles, FrameMask& mask) {
  std::array<FrameMask, 4> kinds{check.empty_mask(), check.empty_mask(), check.empty_mask(), check.empty_mask()};
  enum Kind : std::size_t { clear, grey, black, edge };
  // Puts each tile into one mask. Unmapped is asked first, so a tile with some corners unmapped is
  // an edge even where it is wholly out of sight.
  for (const auto& [area, unmapped, unseen] : tiles)
    kinds[unmapped == whole_tile ? black
          : unmapped             ? edge
          : unseen == whole_tile ? grey
          : unseen               ? edge
                                 : clear]
        .mark(area);
  const Area field = check.field();
  // Only the sprite picture's origin and size are scaled; its place on the battlefield is added as
  // it stands.
  const auto scaled = [zoom](i32 pixels) { return static_cast<i32>(std::lround(static_cast<f32>(pixels) * zoom)); };
  for (const SpriteDraw& sprite : match_models(check.runtime).draws.sprites) {
    if (!sprite.frame) continue;
    const Area place = Area{field.x + sprite.at.x - scaled(sprite.frame->origin_x),
                            field.y + sprite.at.y - scaled(sprite.frame->origin_y), scaled(sprite.frame->width),
                            scaled(sprite.frame->height)}
                           .grown(1);
    // A sprite over an edge tile, or over two kinds at once such as grey and clear, is passed over
    // whole. One that lies within a single kind stays to be judged.
    if (kinds[edge].touches(place) ||
        std::ranges::count_if(kinds, [&](const FrameMask& kind) { return kind.touches(place); }) > 1)
      mask.mark(place);
  }
}

// Leaves its sight rules and dithering set, so that a processor_frame taken next shows the same
// fog. check_full_fog puts the old values back at the end.
FogFrame take_fog_frame(const FullCheck& check, f32 zoom, u8 rules, bool dithered) {
  World& world = check.world();
  // Both rules are cleared before the asked ones are set, so 0 gives a frame without fog whatever
  // the last case left.
  world.sight_rules = static_cast<u8>((world.sight_rules & ~(mapping | line_of_sight)) | rules);
  check.view().display_flags =
      static_cast<u16>((check.view().display_flags & ~dithered_fog) | (dithered ? dithered_fog : 0));
  reset_sight_presentation(check.runtime, false);
  // The braces evaluate from left to right: the card draws first, and tile_areas then reads the
  // fog grid of that very frame.
  FogFrame frame{check.take_card_frame(), check.tile_areas(zoom), check.empty_mask(), check.empty_mask()};

  const Area field = check.field();
  const WorldDrawList& list = match_models(check.runtime).draws;
  FrameMask& hidden = frame.hidden;
  // The fog grid and the quads are left empty here, since a mask that held the fog would hide what
  // is to be judged.
  hidden.marks = card_draw_mask(list, {}, {}, field, zoom, hidden.width, hidden.height);
  for (const SquareDraw& square : list.squares)
    hidden.mark(Area{field.x + square.x0, field.y + square.y0, square.x1 - square.x0, square.y1 - square.y0}.grown(1));
  mark_sprites_over_edges(check, zoom, frame.tiles, hidden);
  check.mark_overlay(hidden);
  for (const Area& quad : check.quad_areas())
    frame.under_quads.mark({field.x + quad.x, field.y + quad.y, quad.width, quad.height});
  return frame;
}

// An army sees further than a zoomed-in view reaches. Moves the view across the map until its middle is out of sight.
void look_at_edge_of_sight(const FullCheck& check, f32 zoom) {
  constexpr i32 cell = 32;
  check.set_zoom(zoom);
  // The picture is dropped. What counts is that a frame with line of sight on has been taken
  // before the coverage is read.
  take_fog_frame(check, zoom, line_of_sight, false);
  sim::match_runtime::Match& match = *check.runtime.match;
  const std::span<const u16> coverage = player_coverage(match, match.world.viewing_player);
  const Unit& unit = match.world.units[check.unit];
  // Unit places are fixed point with 16 bits of fraction: 320 << 16 is map pixel 320, which is
  // column 10.
  const i32 columns = static_cast<i32>(match.knowledge->sight_grid.width), row = (unit.z >> 16) / cell;
  i32 column = (unit.x >> 16) / cell;
  const auto seen = [&] {
    const auto at = static_cast<std::size_t>(row * columns + column);
    // The bounds come before the read, so the walk also ends at column 0 or past the last column
    // when the whole row is in sight.
    return column > 0 && column < columns && at < coverage.size() && coverage[at];
  };
  // Walks towards the farther side of the map. With 64 columns, a unit in column 10 steps right
  // and one in column 40 steps left; the step is chosen once and does not turn midway.
  for (const i32 step = column < columns / 2 ? 1 : -1; seen();) column += step;
  // Puts the found column in the middle of the view: column 20 with 640 map pixels visible gives
  // 640 - 320 = 320. The height stays as it was.
  set_camera(check.runtime, {column * cell - visible_map_size(check.runtime).width / 2, view_camera(check.runtime).y});
}

// Pixels by how many corners of their tile are under one kind of fog.
struct FogVerdict {
  Tally whole, edge, clear;
  // Set as soon as a pixel of a wholly fogged tile comes up, even if that pixel is then passed
  // over.
  bool whole_seen = false;

  // A view without wholly fogged tiles is let through, but one that has them must yield enough
  // judged pixels. Otherwise a case that passed nearly everything over would look like a success.
  bool enough() const { return !whole_seen || whole.pixels >= least_fogged_pixels; }
  // At least one edge pixel must have been judged as well, so a judge that skips edge tiles cannot
  // use this and has to ask `enough` instead.
  bool passed() const { return enough() && edge.pixels && !whole.wrong && !edge.wrong && !clear.wrong; }
};

// `judge(x, y, corners)` answers whether the pixel is right, or nothing to pass it over.
template <class Judge>
FogVerdict judge_fog(const FullCheck& check, const FogFrame& frame, u8 TileArea::*kind, Judge&& judge) {
  FogVerdict verdict;
  for (const TileArea& tile : frame.tiles) {
    const u8 corners = tile.*kind;
    check.each_judged(tile.area, [&](i32 x, i32 y) {
      verdict.whole_seen |= corners == whole_tile;
      // The judge is asked only about bare pixels, and an empty answer enters none of the three
      // tallies.
      const std::optional<bool> right = frame.bare(x, y) ? judge(x, y, corners) : std::nullopt;
      if (right) (corners == whole_tile ? verdict.whole : corners ? verdict.edge : verdict.clear).add(*right);
    });
  }
  return verdict;
}

// The cases at one zoom. Members are initialised in the order they stand in, so `shading` needs
// `check` above it, `text` needs `zoom`, and `black` needs `shading`.
struct FogCases {
  const FullCheck& check;
  f32 zoom;
  const present::world_renderer::FogShading& shading = match_fog(check.runtime).shading;
  std::string text = zoom_text(zoom);
  Pixel black = grey_pixel(shading.unmapped_rgb);

  void run() const {
    look_at_edge_of_sight(check, zoom);
    const FogFrame clear = take_fog_frame(check, zoom, 0, false);
    if (check.full().facts.fog_quads) fail_full_tier("a frame with the fog off drew fog quads at zoom " + text);
    // Has to be taken before check_grey changes the sight rules, as it is the processor's picture
    // of the same moment without fog.
    const FramePicture clear_standard = check.processor_frame();
    // The grey frame that check_grey returns is the ground that check_black measures against, just
    // as the clear frame is for the grey one.
    check_black(check_grey(clear, clear_standard));
    check_dithered(clear);
  }

  // In triangles whose corners differ, SDL's own renderer may take the texel before the right one. Nothing is said of
  // a pixel that may come from a hidden one.
  std::optional<bool> towards_grey(Pixel seen, const FogFrame& clear, i32 x, i32 y) const {
    // On the software renderer the texel may come from up to `zoom` pixels to the left or above:
    // at zoom 2 the search covers x-2 to x and y-2 to y, nine places. Otherwise it is the pixel
    // alone.
    const i32 slip = check.software ? static_cast<i32>(zoom) : 0;
    bool fits = false, known = true;
    each_place({x - slip, y - slip, slip + 1, slip + 1}, [&](i32 u, i32 v) {
      if (!check.field().contains(u, v) || !clear.bare(u, v)) return void(known = false);
      const Pixel texel = clear.at(u, v);
      // The grey table is indexed by the mean of the channels: a texel of 90, 120, 150 takes entry
      // 120.
      const Rgb grey = shading.grey[static_cast<std::size_t>(texel[0] + texel[1] + texel[2]) / 3];
      fits = fits || between(seen, clear.at(x, y), grey_pixel(grey));
    });
    // One fitting place is enough for right. Wrong needs every place to be known; if none fits and
    // one was hidden or off the field, the pixel is passed over.
    return fits || known ? std::optional{fits} : std::nullopt;
  }

  // Returns only when the fog passed, because fail_full_tier does not return.
  FogFrame check_grey(const FogFrame& clear, const FramePicture& clear_standard) const {
    FogFrame frame = take_fog_frame(check, zoom, line_of_sight, false);
    if (!check.full().facts.fog_quads)
      fail_full_tier("a frame with line of sight on drew no fog quads at zoom " + text);
    const FramePicture standard = check.processor_frame();
    check.write("fog-unseen-zoom-" + text, frame.picture);
    const FogVerdict found =
        judge_fog(check, frame, &TileArea::unseen, [&](i32 x, i32 y, u8 corners) -> std::optional<bool> {
          const Pixel ground = clear.at(x, y), seen = frame.at(x, y);
          if (!clear.bare(x, y)) return std::nullopt;  // a unit that only the fog hides
          // Ground without a fogged corner must be exactly what it was with the fog off.
          if (!corners) return seen == ground;
          if (corners != whole_tile) return towards_grey(seen, clear, x, y);
          // Where card and processor differ even without fog, the difference says nothing about
          // the fog.
          if (ground != app::pixel_of(clear_standard, x, y)) return std::nullopt;
          return seen == app::pixel_of(standard, x, y);
        });
    tell_render_tiers("full tier fog at zoom ", text, ": ", found.whole.pixels,
                      " pixels under tiles wholly out of sight, ", found.whole.wrong,
                      " differing from the processor's; ", found.edge.pixels, " under edge tiles, ", found.edge.wrong,
                      " outside the colour-to-grey range; ", found.clear.pixels, " under no tile, ", found.clear.wrong,
                      " changed");
    if (found.passed()) return frame;
    check.write("fog-unseen-zoom-" + text + "-standard", standard);
    check.write("fog-off-zoom-" + text, clear.picture);
    fail_full_tier("the greyed fog at zoom " + text + " strays from the processor's");
  }

  // Replays the world quads of the last card frame over plain black and compares. It must
  // therefore run before another card frame is taken.
  Tally quads_over_black(const FogFrame& frame) const {
    const FullPresentationState& full = check.full();
    const Area field = check.field();
    FramePicture expected =
        blank_picture(static_cast<i32>(frame.picture.width), static_cast<i32>(frame.picture.height), black);
    // Gives back how many quads lie on each pixel and paints them into `expected`, with the blend
    // that the card's executor is capable of.
    const std::vector<u8> quads = replay_world_quads(full.world_quads, full.executor.capabilities().has_minimum_blend,
                                                     expected, field.x, field.y);
    Tally tally;
    for (const TileArea& tile : frame.tiles) {
      if (tile.unmapped != whole_tile) continue;
      check.each_judged(tile.area, [&](i32 x, i32 y) {
        const u8 count = quads[static_cast<std::size_t>(y * i64{expected.width} + x)];
        // The tolerance grows with the layers, since each blend may round: three quads allow 6 per
        // channel.
        if (count && !marked(frame.hidden, x, y))
          tally.add(near(frame.at(x, y), app::pixel_of(expected, x, y), 1, 2.0 * count));
      });
    }
    return tally;
  }

  // Adds the mapping rule to line of sight, so tiles that are mapped but out of sight stay grey,
  // and the grey frame is the ground here.
  void check_black(const FogFrame& grey) const {
    const FogFrame frame = take_fog_frame(check, zoom, line_of_sight | mapping, false);
    const Tally quads = quads_over_black(frame);
    const FramePicture standard = check.processor_frame();
    check.write("fog-unmapped-zoom-" + text, frame.picture);
    const FogVerdict found =
        judge_fog(check, frame, &TileArea::unmapped, [&](i32 x, i32 y, u8 corners) -> std::optional<bool> {
          const Pixel seen = frame.at(x, y);
          // Asks for the shading's black and the processor's pixel both, so a processor frame that
          // is not black there fails too.
          if (corners == whole_tile) return seen == black && seen == app::pixel_of(standard, x, y);
          return corners ? between(seen, grey.at(x, y), black) : seen == grey.at(x, y);
        });
    tell_render_tiers("full tier fog at zoom ", text, ": ", found.whole.pixels, " pixels under tiles never mapped, ",
                      found.whole.wrong, " not the processor's black; ", found.edge.pixels, " under edge tiles, ",
                      found.edge.wrong, " outside the range to black; ", found.clear.pixels, " under no such tile, ",
                      found.clear.wrong, " changed; ", quads.pixels,
                      " under the painters' quads over never-mapped ground, ", quads.wrong,
                      " not drawn over its black as asked");
    if (found.passed() && !quads.wrong) return;
    check.write("fog-unmapped-zoom-" + text + "-standard", standard);
    fail_full_tier("the black fog at zoom " + text + " strays from the processor's");
  }

  // Judges only tiles wholly out of sight; edge and clear tiles are passed over.
  void check_dithered(const FogFrame& clear) const {
    const FogFrame frame = take_fog_frame(check, zoom, line_of_sight, true);
    check.write("fog-dithered-zoom-" + text, frame.picture);
    const Pixel tone = grey_pixel(shading.dither_rgb);
    const FogVerdict found =
        judge_fog(check, frame, &TileArea::unseen, [&](i32 x, i32 y, u8 corners) -> std::optional<bool> {
          if (corners != whole_tile || !clear.bare(x, y)) return std::nullopt;
          const Pixel seen = frame.at(x, y), ground = clear.at(x, y);
          // Doubles the pixel instead of halving the sum, so nothing is lost to rounding. Ground
          // 100 and tone 40 ask for 70: 72 is off by 4 and passes, 73 is off by 6 and fails.
          return std::ranges::all_of(std::array{0u, 1u, 2u},
                                     [&](u32 i) { return std::abs(2 * seen[i] - ground[i] - tone[i]) <= 4; });
        });
    tell_render_tiers("full tier dithered fog at zoom ", text, ": ", found.whole.pixels,
                      " pixels under tiles wholly out of sight, ", found.whole.wrong, " not the even tone");
    if (!found.enough() || found.whole.wrong)
      fail_full_tier("the dithered fog at zoom " + text + " is not the even tone");
  }

  void check_no_gaps() const {
    // The other cases get their zoom from look_at_edge_of_sight, which is not called here.
    check.set_zoom(zoom);
    const FogFrame frame = take_fog_frame(check, zoom, line_of_sight | mapping, false);
    FrameMask near_mapped = check.empty_mask();
    // Marks what is not wholly black, with a pixel around it, and judges the rest. Going through
    // the black tiles themselves would miss a pixel that falls between two of them.
    for (const TileArea& tile : frame.tiles)
      if (tile.unmapped != whole_tile) near_mapped.mark(tile.area.grown(1));
    Tally tally;
    check.each_judged(check.field().grown(-1), [&](i32 x, i32 y) {
      if (!marked(near_mapped, x, y) && frame.bare(x, y)) tally.add(frame.at(x, y) == black);
    });
    tell_render_tiers("full tier fog at zoom ", text, ": ", tally.pixels, " pixels within the ground never mapped, ",
                      tally.wrong, " not black");
    if (!tally.wrong) return;
    check.write("fog-unmapped-zoom-" + text, frame.picture);
    fail_full_tier("the black fog at zoom " + text + " leaves pixels between its quads");
  }
};

}  // namespace

void check_full_fog(const FullCheck& check) {
  // Frame pixels are compared with the shading's colours as they stand, so a gamma table in
  // between would upset the cases.
  if (display_gamma_table(check.runtime)) fail_full_tier("the fog cases need a display gamma of 1");
  check.set_acceleration(FullCheck::Tier::full);
  {
    World& world = check.world();
    // Each is set to the value it already has; the guard is there to restore it when the block
    // ends.
    const base::ScopedValue rules{world.sight_rules, world.sight_rules};
    const base::ScopedValue flags{check.view().display_flags, check.view().display_flags};
    FogCases{check, 1}.run();
    FogCases{check, 2}.run();
    // At this zoom a tile is 32 / 6 = 5.33 pixels wide, so its edges fall between pixels, where
    // gaps would show.
    FogCases{check, 1.0f / 6}.check_no_gaps();
  }
  // Comes after the block, so that sight is reset under the restored rules and flags.
  reset_sight_presentation(check.runtime, false);
}

}  // namespace zq::app
