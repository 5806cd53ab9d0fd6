/*
 * Enlarges pictures in two steps: each source pixel is first drawn as a solid block into a target
 * of whole-number scale, and that target is then drawn to its place with linear filtering, which
 * softens only the block edges. `ensure` has to make the target's tiles before
 * `accelerated_card_scale` can choose a factor for them. `sharp_draw` keeps a filled target for as
 * long as generation and factor stay the same, while `draw_scaled_world` fills it at each call.
 * Where no prescaling is chosen, both draw the source directly. SDL failures go through `fail`,
 * which puts the render target back and throws.
 */
#include "app/drawing/output/pixels/prescale-target.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <string>

#include "app/drawing/output/frame-drawing.h"
#include "app/drawing/output/window/present-error.h"

namespace zq::app {
namespace {

using render_policy::ScaleFilter;
using render_policy::Tile;
using render_policy::TileArea;

// The render target and clip go back to what they were, before the error that SDL has to tell.
[[noreturn]] void fail(SDL_Renderer* renderer, SDL_Texture* restore, const char* what) {
  // The reason is copied first, since the SDL calls that follow may replace it. The clip comes
  // after the target because SDL keeps one for each target.
  const std::string reason = SDL_GetError();
  SDL_SetRenderTarget(renderer, restore);
  SDL_SetRenderClipRect(renderer, nullptr);
  throw AccelerationError{std::string{what} + ": " + reason, AccelerationFault::driver_fault};
}

void require(bool done, const ScaledDrawing& drawing, const char* what) {
  if (!done) fail(drawing.renderer, drawing.restore, what);
}

// A new tile shows whether it can be drawn to: it has to read back the colour that it was cleared to.
const char* check_tile(SDL_Renderer* renderer, SDL_Texture* tile) {
  // Three different values, so that exchanged channels are noticed too.
  constexpr std::array<u8, 3> mark{90, 165, 60};
  // Tiles stay linear from here on, and `draw_prescaled` relies on that for its second step.
  if (!SDL_SetTextureBlendMode(tile, SDL_BLENDMODE_NONE) || !SDL_SetTextureScaleMode(tile, SDL_SCALEMODE_LINEAR))
    return "SDL prescale target state";
  if (!SDL_SetRenderTarget(renderer, tile) || !SDL_SetRenderDrawColor(renderer, mark[0], mark[1], mark[2], 255) ||
      !SDL_RenderClear(renderer)) {
    return "SDL clearing a prescale target";
  }
  const SDL_Rect first{0, 0, 1, 1};
  const std::unique_ptr<SDL_Surface, void (*)(SDL_Surface*)> pixel{SDL_RenderReadPixels(renderer, &first),
                                                                   SDL_DestroySurface};
  if (!pixel) return "SDL_RenderReadPixels of a prescale target";
  std::array<u8, 4> read{};
  if (!SDL_ReadSurfacePixel(pixel.get(), 0, 0, &read[0], &read[1], &read[2], &read[3]) ||
      !std::equal(mark.begin(), mark.end(), read.begin())) {
    // Thrown at once instead of returned, because a wrong colour leaves no SDL error to report.
    throw AccelerationError{"a new prescale target read back another colour than it was cleared to",
                            AccelerationFault::driver_fault};
  }
  return nullptr;
}

// One texture of a picture that may be split. `visible` is the part to take from it, in picture
// coordinates; `x` and `y` turn those into coordinates of the texture.
struct SourcePiece {
  SDL_Texture* texture = nullptr;
  TileArea visible;  // of the picture
  u32 x = 0, y = 0;  // of the texture's first pixel
};

SDL_FRect rect(u32 x, u32 y, u32 width, u32 height) {
  return {static_cast<f32>(x), static_cast<f32>(y), static_cast<f32>(width), static_cast<f32>(height)};
}

// Each source pixel becomes a block of factor x factor.
void fill(const ScaledDrawing& drawing, std::span<const SourcePiece> pieces, u32 columns, u32 rows) {
  // The render target is left on the last tile drawn to, so callers have to set it back.
  const u32 factor = drawing.scale.factor;
  render_policy::for_each_tile(drawing.target.grid, [&](std::size_t index, const Tile& tile) {
    const TileArea& extent = tile.extent;
    // Only `columns` times `factor` pixels are covered, which may be less than the grid; a tile
    // wholly beyond that is skipped.
    const u32 right = std::min(extent.x + extent.width, columns * factor);
    const u32 bottom = std::min(extent.y + extent.height, rows * factor);
    if (extent.x >= right || extent.y >= bottom) return;
    require(SDL_SetRenderTarget(drawing.renderer, drawing.target.tiles[index].get()), drawing,
            "SDL_SetRenderTarget of a prescale tile");
    for (const SourcePiece& piece : pieces) {
      // The runs of each axis are worked out separately and crossed, so a tile needs at most 3 by
      // 3 draws for each piece.
      const auto across =
          prescale_runs(extent.x, right, factor, piece.visible.x, piece.visible.x + piece.visible.width);
      const auto down =
          prescale_runs(extent.y, bottom, factor, piece.visible.y, piece.visible.y + piece.visible.height);
      for (const PrescaleRun& y : down) {
        for (const PrescaleRun& x : across) {
          // Source runs count from the picture's corner and target runs from the grid's, so each
          // loses the origin of its own texture or tile. In a tile that starts at 1024, target
          // pixel 1030 lands at 6.
          const SDL_FRect from =
              rect(x.first_source - piece.x, y.first_source - piece.y, x.source_count, y.source_count);
          const SDL_FRect to =
              rect(x.first_target - extent.x, y.first_target - extent.y, x.target_length, y.target_length);
          require(SDL_RenderTexture(drawing.renderer, piece.texture, &from, &to), drawing,
                  "SDL_RenderTexture into a prescale tile");
        }
      }
    }
  });
  // Counts a filling of the whole target, however many tiles it has.
  ++drawing.counts.fills;
}

void draw_prescaled(const ScaledDrawing& drawing, const SDL_FRect& source, const SDL_FRect& destination) {
  const PrescaleTarget& target = drawing.target;
  const bool drawn = target.tiles.size() == 1
                         ? SDL_RenderTexture(drawing.renderer, target.tiles.front().get(), &source, &destination)
                         : draw_tiles(drawing.renderer, target.grid, target.tiles, source, destination);
  require(drawn, drawing, "SDL_RenderTexture of the prescale target");
}

void require_room(const ScaledDrawing& drawing, u32 width, u32 height, const char* refusal) {
  // Guards against a target that was made for a smaller picture: 640 by 480 at factor 3 needs 1920
  // by 1440.
  if (!drawing.target.holds(width * drawing.scale.factor, height * drawing.scale.factor))
    throw AccelerationError{refusal, AccelerationFault::own_fault};
}

// A filter that the renderer applies by itself.
SDL_ScaleMode direct_mode(const CardScale& scale) {
  // Reached only when nothing is prescaled, so a filter that still says so falls back to linear.
  return scale.filter == ScaleFilter::prescaled ? SDL_SCALEMODE_LINEAR : direct_scale_mode(scale.filter);
}

}  // namespace

void PrescaleTarget::ensure(SDL_Renderer* renderer, SDL_Texture* restore, u32 width, u32 height, u32 texture_limit,
                            ScaledWorldCounts& counted) {
  // The same size under the same limit keeps the tiles, and with them the generation that
  // `sharp_draw` compares.
  if (!tiles.empty() && grid.width == width && grid.height == height && limit == texture_limit) return;
  // Has to come before `counts` changes, so that the old tiles are counted where they were made,
  // and before `grid` is set, since it clears that.
  destroy();
  counts = &counted;
  limit = texture_limit;
  grid = render_policy::plan_tiles(width, height, texture_limit);
  // A plan without columns means that no split fits; the grid is emptied so that it does not claim
  // a size without tiles.
  if (!grid.columns) {
    grid = {};
    throw AccelerationError{"a prescale target cannot be split into tiles under the renderer's limit",
                            AccelerationFault::own_fault};
  }
  std::array<u8, 4> colour{};
  // `failed` carries the name of the first step that went wrong through the loop; null means that
  // all is well so far.
  const char* failed = SDL_GetRenderDrawColor(renderer, &colour[0], &colour[1], &colour[2], &colour[3])
                           ? nullptr
                           : "SDL_GetRenderDrawColor";
  try {
    render_policy::for_each_tile(grid, [&](std::size_t, const Tile& tile) {
      // `for_each_tile` is not stopped from here, so after a failure the remaining tiles are
      // passed over.
      if (failed) return;
      TextureHandle texture{SDL_CreateTexture(renderer, SDL_PIXELFORMAT_ARGB8888, SDL_TEXTUREACCESS_TARGET,
                                              static_cast<int>(tile.extent.width),
                                              static_cast<int>(tile.extent.height))};
      if (!texture) {
        failed = "SDL_CreateTexture of a prescale target";
        return;
      }
      ++counted.made;
      tiles.push_back(std::move(texture));
      failed = check_tile(renderer, tiles.back().get());
      // `check_tile` cleared with its own colour, so the caller's is set again after each tile.
      SDL_SetRenderDrawColor(renderer, colour[0], colour[1], colour[2], colour[3]);
    });
    if (!failed && !SDL_SetRenderTarget(renderer, restore)) failed = "SDL_SetRenderTarget";
    if (failed) fail(renderer, restore, failed);
  } catch (...) {
    // Also takes what `fail` and `check_tile` throw. Half a set of tiles must not stay, or the
    // next `ensure` would take it for complete.
    SDL_SetRenderTarget(renderer, restore);
    SDL_SetRenderDrawColor(renderer, colour[0], colour[1], colour[2], colour[3]);
    destroy();
    throw;
  }
}

void PrescaleTarget::destroy() {
  // There is no counter before the first `ensure`.
  if (counts) counts->destroyed += tiles.size();
  tiles.clear();
  grid = {};
  // Forgetting the generation makes `sharp_draw` fill new tiles before it draws from them.
  generation = never;
  factor = 0;
}

CardScale accelerated_card_scale(ScaleFilter filter, f64 scale, u32 width, u32 height, const PrescaleTarget& target) {
  constexpr f64 most = 64;
  if (filter != ScaleFilter::prescaled) return {filter, 1};
  // Without a picture or tiles there is nothing to prescale, and the divisions below would meet a
  // zero.
  if (!width || !height || target.tiles.empty()) return {ScaleFilter::linear, 1};
  // The cap applies before the cast, so a huge scale stays within range.
  const u32 wanted = static_cast<u32>(std::min(std::ceil(scale), most));
  // The scale rounds up, then yields to the room there is. Scale 2.5 wants 3: a picture of 640 by
  // 480 gets it in a target of 1920 by 1440, but only 2 in one of 1280 by 960. A factor of 1 would
  // gain nothing and becomes linear.
  const u32 factor = std::min({wanted, target.grid.width / width, target.grid.height / height});
  return factor < 2 ? CardScale{ScaleFilter::linear, 1} : CardScale{ScaleFilter::prescaled, factor};
}

void sharp_draw(const ScaledDrawing& drawing, SDL_Texture* source, u32 width, u32 height,
                std::span<const SharpPart> parts, u64 generation) {
  SDL_Renderer* renderer = drawing.renderer;
  if (!drawing.scale.prescales()) {
    require(SDL_SetTextureScaleMode(source, direct_mode(drawing.scale)), drawing, "SDL_SetTextureScaleMode");
    bool drawn = true;
    for (const SharpPart& part : parts)
      drawn = drawn && SDL_RenderTexture(renderer, source, &part.source, &part.destination);
    // The draws are settled before the scale mode changes back, so that they are carried out with
    // the mode chosen for them.
    const bool settled = settle_scale_mode(renderer);
    // Nearest returns before any failure is thrown. The prescaling way sets no mode on the source
    // and counts on finding it so, for solid blocks.
    SDL_SetTextureScaleMode(source, SDL_SCALEMODE_NEAREST);
    require(drawn, drawing, "SDL_RenderTexture");
    require(settled, drawing, "SDL_FlushRenderer");
    return;
  }
  require_room(drawing, width, height, "the prescale target is smaller than the source it is to hold");
  PrescaleTarget& target = drawing.target;
  const u32 factor = drawing.scale.factor;
  // Width and height are not compared, so the caller has to give a new generation when the size
  // changes as well as when the pixels do.
  if (target.generation != generation || target.factor != factor) {
    // Invalid while it is being filled: should a draw throw halfway, the next call starts over
    // instead of showing a partial target.
    target.generation = PrescaleTarget::never;
    const SourcePiece whole{source, {0, 0, width, height}, 0, 0};
    fill(drawing, {&whole, 1}, width, height);
    require(SDL_SetRenderTarget(renderer, drawing.restore), drawing, "SDL_SetRenderTarget");
    target.generation = generation;
    target.factor = factor;
  }
  for (const SharpPart& part : parts) {
    // Parts are given in source pixels; at factor 3, x 10 and width 20 become 30 and 60 in the
    // target.
    const f32 by = static_cast<f32>(factor);
    draw_prescaled(drawing, {part.source.x * by, part.source.y * by, part.source.w * by, part.source.h * by},
                   part.destination);
  }
}

void draw_scaled_world(const ScaledDrawing& drawing, TiledTexture& scene, const SceneSpan& span,
                       const SDL_FRect& destination, const SDL_Rect& clip) {
  SDL_Renderer* renderer = drawing.renderer;
  const SDL_FRect shown = rect(0, 0, span.shown_width, span.shown_height);
  if (!drawing.scale.prescales()) {
    require(scene.set_scale_mode(direct_mode(drawing.scale)), drawing, "SDL_SetTextureScaleMode");
    require(SDL_SetRenderClipRect(renderer, &clip), drawing, "SDL_SetRenderClipRect");
    require(draw_tiles(renderer, scene.grid, scene.pieces, shown, destination), drawing, "SDL_RenderTexture");
    require(SDL_SetRenderClipRect(renderer, nullptr), drawing, "SDL_SetRenderClipRect");
    return;
  }
  require_room(drawing, span.shown_width, span.shown_height,
               "the prescale target is smaller than the scene it is to hold");
  const u32 factor = drawing.scale.factor;
  // One column and row more than shown, where scene and target have them, so that linear filtering
  // at the far edge meets real neighbours. With 400 shown of 410 at factor 3, a target of 1203
  // takes 401, one of 1200 only 400.
  const u32 columns = std::min({span.width, span.shown_width + 1, drawing.target.grid.width / factor});
  const u32 rows = std::min({span.height, span.shown_height + 1, drawing.target.grid.height / factor});
  require(scene.set_scale_mode(SDL_SCALEMODE_NEAREST), drawing, "SDL_SetTextureScaleMode");
  std::vector<SourcePiece> pieces;
  render_policy::for_each_tile(scene.grid, [&](std::size_t index, const Tile& tile) {
    // Source positions count from a tile's `extent`, but only its `visible` part is drawn.
    pieces.push_back({scene.pieces[index].get(), tile.visible, tile.extent.x, tile.extent.y});
  });
  fill(drawing, pieces, columns, rows);
  // The target comes first, so that the clip applies to it and not to the last prescale tile.
  require(SDL_SetRenderTarget(renderer, drawing.restore) && SDL_SetRenderClipRect(renderer, &clip), drawing,
          "SDL_SetRenderTarget");
  draw_prescaled(drawing, rect(0, 0, span.shown_width * factor, span.shown_height * factor), destination);
  // Clipping ends up switched off; a clip that was set before the call does not come back.
  require(SDL_SetRenderClipRect(renderer, nullptr), drawing, "SDL_SetRenderClipRect");
}

// Splits target pixels `first` to `end` into a cut block, whole blocks and another cut block,
// leaving out source pixels that are not visible. At factor 3, pixels 4 to 13 give source 1 over 4
// and 5, sources 2 and 3 over 6 to 11, and source 4 over 12 and 13. A cut block still names its
// whole source pixel, so no source rectangle has fractions. `factor` must not be 0.
std::vector<PrescaleRun> prescale_runs(u32 first, u32 end, u32 factor, u32 visible_first, u32 visible_end) {
  std::vector<PrescaleRun> runs;
  if (first >= end) return runs;
  const auto visible = [=](u32 pixel) { return pixel >= visible_first && pixel < visible_end; };
  const u32 last = end / factor, whole = (first + factor - 1) / factor;
  // Happens when no block border lies in the range: at factor 4, pixels 5 and 6 have `last` 1 and
  // `whole` 2, and both show source 1.
  if (last < whole) {  // within one source pixel
    if (visible(first / factor)) runs.push_back({first / factor, 1, first, end - first});
    return runs;
  }
  if (first % factor && visible(first / factor)) runs.push_back({first / factor, 1, first, whole * factor - first});
  const u32 from = std::max(whole, visible_first), to = std::min(last, visible_end);
  if (from < to) runs.push_back({from, to - from, from * factor, (to - from) * factor});
  if (end % factor && visible(last)) runs.push_back({last, 1, last * factor, end - last * factor});
  return runs;
}

}  // namespace zq::app
