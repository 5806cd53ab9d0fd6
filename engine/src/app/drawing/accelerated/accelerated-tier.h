// Accelerated tier: the processor draws, and the graphics card scales what it has drawn without blurring it.
#pragma once

#include <string_view>
#include <vector>

#include "app/drawing/accelerated/overlay-layer.h"
#include "app/drawing/output/pixels/prescale-target.h"
#include "app/drawing/output/window/present-error.h"
#include "app/drawing/renderer/records/renderer-records.h"
#include "app/drawing/renderer/tiers/tier-ladder.h"
#include "app/drawing/renderer/tiers/tier-policy.h"
#include "app/match/view/camera/match-camera.h"
#include "app/match/view/camera/world-scaling.h"
#include "present/world/area-filter.h"

namespace zq::app {

class Runtime;
struct MatchPictures;
struct RenderRun;

// What the textures of a match were made for.
struct LayoutKey {
  i32 width = 0, height = 0;
  f64 density = 0;

  bool operator==(const LayoutKey&) const = default;
};

struct AcceleratedOutput {
  render_policy::RenderTier tier = render_policy::RenderTier::standard;
  bool suspended = false;             // while the battlefield is drawn once more for a picture
  render_policy::LadderState ladder;  // what the card does

  bool on() const { return tier != render_policy::RenderTier::standard; }

  // How the last frame of a match was drawn.
  WorldScaling world_scaling;
  f32 drawn_alpha = 1;
  FinePoint scene_phase;            // of a map pixel, beyond the camera
  std::vector<u8> world_reference;  // a magnified battlefield before anything was drawn over it
  present::world_renderer::AreaPlan area_plan;
  bool overlay_active = false;  // the card magnified the scene

  ScaledWorldCounts counts;
  LayoutKey layout_key;
  TiledTexture scene_texture;
  OverlayLayer overlay;          // bars, marks and texts over the magnified scene
  PrescaleTarget world_target;   // the magnified scene
  PrescaleTarget chrome_target;  // the interface of a match
  PrescaleTarget screen_target;  // pictures of the front end
  u64 screen_generation = 0;     // counts these
};

AcceleratedOutput& accelerated_output(Runtime&);
void switch_accelerated_presentation(Runtime&, render_policy::RenderTier tier,
                                     const render_policy::LadderState& ladder);

// Gives the acceleration up. The same frame can still be drawn without it.
void drop_acceleration(Runtime&, std::string_view reason, render_policy::Drop drop);
void take_acceleration_error(Runtime&, const AccelerationError& error);

// Before the card is used in a new way. Throws AccelerationError when a stop in it would leave no trace.
void begin_accelerated_path(Runtime&, renderer_state::AcceleratedPath path);
void note_path_drawn(RenderRun*, renderer_state::AcceleratedPath path);  // in this frame
void note_card_scale_drawn(RenderRun*, const CardScale& scale);

// Makes the target of that size, unless memory is short.
void make_prescale_target(Runtime&, PrescaleTarget& target, u32 width, u32 height);
u32 accelerated_prescale_factor(const AcceleratedOutput&, f64 scale, u32 width, u32 height, u64 pixels_used);

// Whatever is freed is made again by the frame that needs it.
void free_accelerated_presentation(Runtime&);
void free_accelerated_match_textures(Runtime&);
void free_accelerated_layout_textures(AcceleratedOutput&);
void free_magnified_world(AcceleratedOutput&);
void free_accelerated_scene_buffers(MatchPictures*);

}  // namespace zq::app
