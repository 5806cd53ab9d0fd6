// Accelerated tier: the processor draws, and the graphics card scales what it has drawn without blurring it.
#pragma once

#include <string_view>

#include "app/output/prescale-target.h"
#include "app/output/present-error.h"
#include "app/renderer/memory-guard.h"
#include "app/renderer/tier-ladder.h"
#include "app/renderer/tier-policy.h"

namespace zq::app {

class Runtime;

struct AcceleratedOutput {
  bool on = false;
  render_policy::LadderState ladder;  // what the card does
  render_policy::MemoryGuard memory;

  ScaledWorldCounts counts;
  PrescaleTarget chrome_target;  // the interface of a match
  PrescaleTarget screen_target;  // pictures of the front end
  u64 pictures = 0;              // drawn so far; each has a generation of its own
};

bool accelerated_presentation(const Runtime&);

// Before each frame: who is to scale it.
void update_render_tier(Runtime&);
void watch_accelerated_memory(Runtime&);

// Gives the acceleration up. The same frame can still be drawn without it.
void drop_acceleration(Runtime&, std::string_view reason, render_policy::Drop drop);
void take_acceleration_error(Runtime&, const AccelerationError& error);
void free_accelerated_textures(Runtime&);

// Both throw AccelerationError. A picture of the front end goes over the whole frame.
void draw_accelerated_screen(Runtime&, SDL_Texture* picture, u32 width, u32 height);
void draw_accelerated_hud(Runtime&, SDL_Texture* picture, u32 width, u32 height, std::span<const SharpPart> parts);

}  // namespace zq::app
