/*
 * Turns the squares, lines and sprites of a draw list into quads in a card frame that others add
 * to as well. The caller passes the draws to emit in their order and calls finish once after the
 * last. A sprite is looked up in the shared pages under a stable key, and its place there is
 * remembered. Room made for a later sprite can move an earlier one, so finish compares those
 * places and, if one has changed, empties all batches that belong to this stage.
 */
#include "app/drawing/full-tier/sprite-stage.h"

#include <algorithm>

#include "base/measures.h"

namespace zq::app::full {
namespace {

using card::Blend;
using card::Sampling;
using present::gpu_world::DrawMode;
using present::gpu_world::FrameStatus;
using present::gpu_world::PagedFrame;

// Also the strength of sprites that aren't shadows, so that one formula gives the alpha of both.
constexpr i32 full_shadow = 64;

}  // namespace

// The pages and the frame are held by reference and the draw list by pointer, so they must outlive
// this object. Without draws, or with an empty view, it stays inactive: emit then does nothing and
// finish reports zeros.
SpriteFrame::SpriteFrame(const SpriteStageInputs& inputs, present::gpu_world::SpritePages& pages,
                         SpritePageHook card_page, card::CardFrame& frame)
    : inputs_(inputs),
      pages_(pages),
      card_page_(std::move(card_page)),
      frame_(frame),
      to_{inputs.view.target, scissor_of(inputs.view)},
      active_(inputs.draws && inputs.view.width && inputs.view.height),
      evictions_before_(pages.evictions()) {
  if (!active_) return;
  for (const KeptFrame& kept : inputs.draws->kept_frames) sources_.emplace(kept.rendered.get(), kept.source);
  placed_.reserve(inputs.draws->sprites.size());
}

// The kind selects the list, and record_of finds the entry in it; a draw without a record is
// passed over. Palette lines are skipped if there is no palette.
void SpriteFrame::emit(const WorldDraw& draw) {
  if (!active_) return;
  const WorldDrawList& list = *inputs_.draws;
  if (draw.kind == WorldDrawKind::square) {
    if (const SquareDraw* square = record_of(list.squares, draw)) emit_square(*square);
  } else if (draw.kind == WorldDrawKind::sprite || draw.kind == WorldDrawKind::blended_sprite) {
    if (const SpriteDraw* sprite = record_of(list.sprites, draw))
      emit_sprite(*sprite, draw.kind == WorldDrawKind::blended_sprite);
  } else if (draw.kind == WorldDrawKind::line) {
    // These ends are already in pixels of the view, hence the scale of 1; those of palette lines
    // are in map pixels and take the zoom.
    if (const LineDraw* line = record_of(list.lines, draw))
      emit_line(*line, 1, flat_colour(line->colour[0], line->colour[1], line->colour[2], inputs_.gamma));
  } else if (draw.kind == WorldDrawKind::palette_line && inputs_.palette) {
    if (const LineDraw* line = record_of(list.lines, draw)) {
      const PaletteEntry& entry = (*inputs_.palette)[line->palette_index];
      emit_line(*line, inputs_.view.zoom, flat_colour(entry.red, entry.green, entry.blue, inputs_.gamma));
    }
  }
}

// Must follow the last emit, since a sprite added afterwards would go unchecked.
SpriteStageResult SpriteFrame::finish() {
  result_.batches = static_cast<u32>(batches_.size());
  const auto moved = [this](const Placed& placed) {
    const PagedFrame now = pages_.find(placed.key, placed.frame.mode);
    return now.status != FrameStatus::ready || now.page != placed.frame.page || now.x != placed.frame.x ||
           now.y != placed.frame.y;
  };
  // If nothing was evicted since the start, no sprite can have lost its place, and the lookups are
  // spared.
  if (pages_.evictions() == evictions_before_ || std::ranges::none_of(placed_, moved)) return result_;
  // Their pages may be gone, too.
  for (const std::size_t batch : batches_) frame_.batches[batch] = {};
  return {.dropped = true};
}

// The camera's fraction is in map pixels and so takes the zoom first. With zoom 2, offset 0.5,
// output scale 1.5 and left 10, x = 101 gives (101 - 1) * 1.5 + 10 = 160.
f32 SpriteFrame::output_x(f64 x) const {
  const SceneView& view = inputs_.view;
  return static_cast<f32>((x - view.offset_x * view.zoom) * view.output_scale + view.left);
}

f32 SpriteFrame::output_y(f64 y) const {
  const SceneView& view = inputs_.view;
  return static_cast<f32>((y - view.offset_y * view.zoom) * view.output_scale + view.top);
}

// Call it right after appending a quad: the 6 indices at the end are taken as the draw. If
// count_draw answers true, the frame's last batch is noted as this stage's own, for finish to
// empty.
void SpriteFrame::count(card::PageHandle page, Blend blend, Sampling sampling) {
  if (count_draw(frame_, draw_batch(to_, page, blend, sampling), frame_.index_count() - 6))
    batches_.push_back(frame_.batches.size() - 1);
}

void SpriteFrame::emit_square(const SquareDraw& square) {
  // The far edges are exclusive: from 3 to 5 is two pixels wide. Empty or reversed squares are
  // dropped.
  if (square.x0 >= square.x1 || square.y0 >= square.y1) return;
  const f32 scale = inputs_.view.output_scale;
  append_quad(frame_, output_x(square.x0), output_y(square.y0), static_cast<f32>(square.x1 - square.x0) * scale,
              static_cast<f32>(square.y1 - square.y0) * scale, 0, 0, 0, 0,
              flat_colour(square.colour[0], square.colour[1], square.colour[2], inputs_.gamma));
  count(0, Blend::none, Sampling::nearest);
  ++result_.rectangles;
}

void SpriteFrame::emit_line(const LineDraw& line, f32 scale, const card::Colour& colour) {
  // Aims at the centre of a pixel: pixel 3 gives 3.5 at scale 1, and 7 at scale 2.
  const auto middle = [scale](i32 pixel) { return (pixel + 0.5) * scale; };
  append_line_quad(frame_, output_x(middle(line.x0)), output_y(middle(line.y0)), output_x(middle(line.x1)),
                   output_y(middle(line.y1)), line_width(inputs_.view), colour);
  count(0, Blend::none, Sampling::nearest);
  ++result_.lines;
}

// Goes from the view back to the map: with zoom 2 and the camera at 40, a sprite at 130 stands on
// map pixel 65 + 40 = 105, which is in column 3 of 32-pixel tiles.
bool SpriteFrame::out_of_sight(const SpriteDraw& sprite) const {
  const SightView& sight = inputs_.sight;
  const SceneView& view = inputs_.view;
  if (!sight.line_of_sight || sight.dithered || !pages_.has_gray_table()) return false;
  const i64 x = trunc_i64(std::floor(sprite.at.x / f64{view.zoom})) + view.camera_x;
  const i64 y = trunc_i64(std::floor(sprite.at.y / f64{view.zoom})) + view.camera_y;
  // Negative places are caught before the division, which rounds towards zero and would put -5
  // into tile 0. Beyond the map a sprite keeps its colours.
  if (x < 0 || y < 0 || x / tile_side >= sight.width || y / tile_side >= sight.height) return false;
  const auto cell = static_cast<std::size_t>(y / tile_side * sight.width + x / tile_side);
  // A cell that the coverage is too short for counts as out of sight.
  return cell >= sight.coverage.size() || !sight.coverage[cell];
}

// Decoded pictures of effects come and go, and another may get the address. What they were decoded from stays.
u64 SpriteFrame::key_of(const formats::gaf::RenderedFrame* frame) const {
  const auto source = sources_.find(frame);
  // The top bit keeps keys made from sources apart from those made from decoded frames.
  return source == sources_.end() ? reinterpret_cast<std::uintptr_t>(frame)
                                  : reinterpret_cast<std::uintptr_t>(source->second) | u64{1} << 63;
}

void SpriteFrame::emit_sprite(const SpriteDraw& sprite, bool half) {
  // Only shadows follow the shadow level; at level 0 they are left out before a page is asked for.
  const i32 strength = sprite.shadow ? std::min(inputs_.draws->shadow_level, full_shadow) : full_shadow;
  if (strength <= 0) return;
  const DrawMode mode = out_of_sight(sprite) ? DrawMode::gray : DrawMode::plain;
  const u64 key = key_of(sprite.frame);
  // A missing frame or an empty hook leads to the default PagedFrame, which is counted as missed
  // below.
  const PagedFrame paged = sprite.frame && card_page_ ? pages_.frame(key, mode, *sprite.frame) : PagedFrame{};
  const card::PageHandle page = paged.status == FrameStatus::ready ? card_page_(paged.page) : 0;
  if (!page) {
    ++result_.missed;
    return;
  }
  placed_.push_back({key, paged});

  const f64 zoom = inputs_.view.zoom;
  const f32 scale = pixels_per_map_pixel(inputs_.view), side = static_cast<f32>(pages_.pages()[paged.page].side);
  // A shadow at level 32 gets 32 / 64 = 0.5, and 0.25 if it is blended by half. All four channels
  // carry the value because the blend expects premultiplied colour.
  const f32 alpha = static_cast<f32>(strength) / (half ? 2 * full_shadow : full_shadow);
  const f32 x = paged.x, y = paged.y, width = paged.width, height = paged.height;
  // The origin is scaled by the zoom alone, as output_x applies the output scale itself; the size
  // needs both.
  append_quad(frame_, output_x(sprite.at.x - sprite.frame->origin_x * zoom),
              output_y(sprite.at.y - sprite.frame->origin_y * zoom), width * scale, height * scale, x / side, y / side,
              (x + width) / side, (y + height) / side, {alpha, alpha, alpha, alpha});
  count(page, Blend::premultiplied_alpha, sprite_sampling(inputs_.view.zoom));
  ++result_.placed;
  result_.greyed += mode == DrawMode::gray;
}

// Lengthens the line by half its width at both ends: from (0, 0) to (10, 0) with width 2, it
// covers -1 to 11 across and -1 to 1 down. A line without length has no direction and is treated
// as level, which makes it a square of that width.
void append_line_quad(card::CardFrame& frame, f32 x0, f32 y0, f32 x1, f32 y1, f32 width, const card::Colour& colour) {
  const f32 length = std::hypot(x1 - x0, y1 - y0), half = width / 2;
  const f32 dx = length > 0 ? (x1 - x0) / length * half : half, dy = length > 0 ? (y1 - y0) / length * half : 0;
  append_quad(frame, {{{x0 - dx - dy, y0 - dy + dx, colour},
                       {x1 + dx - dy, y1 + dy + dx, colour},
                       {x1 + dx + dy, y1 + dy - dx, colour},
                       {x0 - dx + dy, y0 - dy - dx, colour}}});
}

// Zoom 2 gives nearest, 1.5 pixel_art and 0.5 linear.
Sampling sprite_sampling(f32 zoom) {
  return zoom == std::floor(zoom) ? Sampling::nearest : zoom < 1 ? Sampling::linear : Sampling::pixel_art;
}

// Below zoom 1 a line stays one view pixel wide, so it doesn't thin out.
f32 line_width(const SceneView& view) { return std::max(view.zoom, 1.0f) * view.output_scale; }

}  // namespace zq::app::full
