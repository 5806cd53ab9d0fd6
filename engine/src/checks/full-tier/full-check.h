// Full check: frames that the graphics card has drawn, and what the cases of the full tier ask about them.
#pragma once

#include <algorithm>

#include "app/drawing/full-tier/full-presentation.h"
#include "app/match/view/camera/match-camera.h"
#include "checks/frames/pixels.h"
#include "checks/render-tiers/card-draw-mask.h"
#include "checks/render-tiers/tier-check.h"

namespace zq::app {

[[noreturn]] void fail_full_tier(const std::string& text);

using Pixel = std::array<u8, 3>;
inline Pixel pixel_of(const FramePicture& frame, i32 x, i32 y) {
  const u8* at = &frame.pixels[static_cast<std::size_t>(y * i64{frame.width} + x) * 3];
  return {at[0], at[1], at[2]};
}
// Each channel is within `tolerance` of that share of the other's.
inline bool near(Pixel pixel, Pixel other, f64 share, f64 tolerance) {
  return std::ranges::equal(pixel, other, [=](u8 a, u8 b) { return std::abs(a - b * share) <= tolerance; });
}
inline present::world_renderer::RgbSource rgb_source(const FramePicture& picture) {
  return {picture.pixels.data(), picture.width, picture.height, picture.width};
}
inline present::world_renderer::RgbTarget rgb_target(FramePicture& picture) {
  return {picture.pixels.data(), picture.width, picture.height, picture.width};
}
FramePicture blank_picture(i32 width, i32 height, Pixel colour = {});

// Row by row.
template <class Visit>
void each_place(const Area& area, Visit&& visit) {
  for (i32 y = area.y; y < area.y + area.height; ++y)
    for (i32 x = area.x; x < area.x + area.width; ++x) visit(x, y);
}

// A cell of the fog on the frame, with its corners under each kind of fog.
struct TileArea {
  Area area;
  u8 unmapped = 0, unseen = 0;
};

struct FullCheck : TierCheck {
  using Tier = render_policy::HardwareAcceleration;

  FullPresentationState& full() const { return full_state(runtime); }
  World& world() const;
  WorldView& view() const;
  Area field() const { return battlefield_area(runtime); }

  FramePicture take_card_frame() const;  // fails unless the card drew it
  FramePicture frame_in(Tier tier) const { return tier == Tier::full ? take_card_frame() : card_frame(); }
  FramePicture processor_frame() const;  // of the moment that the card has just drawn
  void write(const std::string& name, const FramePicture& picture) const { write_picture("full-" + name, picture); }
  std::string frame_cost_text() const;
  bool terrain_pages_alive() const;  // one for each of the atlas, and a grey one

  // Of the last frame.
  FrameMask empty_mask() const;
  std::vector<Area> quad_areas() const;  // from the battlefield's corner
  std::vector<TileArea> tile_areas(f32 zoom) const;
  FrameMask card_mask(f32 zoom) const;  // what the card draws in its own way
  bool overlay_shows(i32 x, i32 y) const;
  void mark_overlay(FrameMask& mask) const;
  FrameComparison compare_beside(const FramePicture& a, const FramePicture& b, const Area& area,
                                 const FrameMask& mask) const;

  // Calls visit(x, y) for the pixels of the area that are on the battlefield and away from the pointer.
  template <class Visit>
  void each_judged(const Area& area, Visit&& visit) const {
    const Area battlefield = field(), pointer = pointer_square(runtime);
    each_place(area, [&](i32 x, i32 y) {
      if (battlefield.contains(x, y) && !pointer.contains(x, y)) visit(x, y);
    });
  }
  u32 tolerance() const { return software ? 2 : 4; }  // of a smoothed picture's channel
};

inline bool marked(const FrameMask& mask, i32 x, i32 y) {
  return mask.marks[static_cast<std::size_t>(y * i64{mask.width} + x)] != 0;
}
Area area_of_stats_panel(const FullCheck& check, const std::string& where);  // fails when it has no place

void check_shadow_levels(const FullCheck&);
void check_health_bars(const FullCheck&);
void check_terrain_levels(const FullCheck&, const present::gpu_world::TerrainAtlas& own_atlas);
void check_anti_aliasing(const FullCheck&);
void check_full_fog(const FullCheck&);
void check_full_overlays(const FullCheck&);

}  // namespace zq::app
