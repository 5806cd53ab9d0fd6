// Sprite stage: the flat things of a frame's draw list as quads for the graphics card.
#pragma once

#include <functional>
#include <span>
#include <unordered_map>

#include "app/drawing/full-tier/scene-view.h"
#include "app/drawing/scene/world-draw-list.h"
#include "present/gpu-world/sprite-pages.h"

namespace zq::app::full {

// What the viewing player sees now. Sprites on other ground are grey.
struct SightView {
  std::span<const u16> coverage;  // one for 32 x 32 map pixels, 0 out of sight
  i32 width = 0, height = 0;
  bool line_of_sight = false, dithered = false;
};

struct SpriteStageInputs {
  const WorldDrawList* draws = nullptr;
  SceneView view;
  SightView sight;
  const Palette* palette = nullptr;
  const u8* gamma = nullptr;  // 256 bytes or null
};

using SpritePageHook = std::function<card::PageHandle(u32 sprite_page)>;  // 0: it can't be drawn from

struct SpriteStageResult {
  u32 placed = 0, greyed = 0, missed = 0, rectangles = 0, lines = 0, batches = 0;
  bool dropped = false;  // the pages can't hold all sprites at once, so none is drawn
};

constexpr bool sprite_kind(WorldDrawKind kind) {
  return kind >= WorldDrawKind::square && kind <= WorldDrawKind::palette_line;
}

// Others may add to the frame between its draws.
class SpriteFrame {
 public:
  SpriteFrame(const SpriteStageInputs& inputs, present::gpu_world::SpritePages& pages, SpritePageHook card_page,
              card::CardFrame& frame);

  void emit(const WorldDraw& draw);
  SpriteStageResult finish();

 private:
  struct Placed {
    u64 key = 0;
    present::gpu_world::PagedFrame frame;
  };

  void emit_square(const SquareDraw& square);
  void emit_line(const LineDraw& line, f32 scale, const card::Colour& colour);
  void emit_sprite(const SpriteDraw& sprite, bool half);
  bool out_of_sight(const SpriteDraw& sprite) const;
  u64 key_of(const formats::gaf::RenderedFrame* frame) const;
  f32 output_x(f64 x) const;  // of a pixel of the view
  f32 output_y(f64 y) const;
  void count(card::PageHandle page, card::Blend blend, card::Sampling sampling);  // the last quad

  SpriteStageInputs inputs_;
  present::gpu_world::SpritePages& pages_;
  SpritePageHook card_page_;
  card::CardFrame& frame_;
  card::Destination to_;
  bool active_;
  u64 evictions_before_;
  std::unordered_map<const formats::gaf::RenderedFrame*, const formats::gaf::Frame*> sources_;
  std::vector<Placed> placed_;
  std::vector<std::size_t> batches_;  // its own in the frame
  SpriteStageResult result_;
};

void append_line_quad(card::CardFrame& frame, f32 x0, f32 y0, f32 x1, f32 y1, f32 width, const card::Colour& colour);
card::Sampling sprite_sampling(f32 zoom);
f32 line_width(const SceneView& view);

}  // namespace zq::app::full
