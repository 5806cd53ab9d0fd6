// The full tier as the rest of the program sees it.
#pragma once

#include <array>
#include <string_view>

#include "base/numbers.h"

namespace zq::present::world_renderer {
struct FogGrid;
struct FogShading;
}  // namespace zq::present::world_renderer

namespace zq::app {

class Runtime;
struct FullPresentationState;
namespace render_policy {
enum class FullDrop : u8;
}

u32 full_supersample(const Runtime&);  // samples along a pixel's side; 0 in the other tiers
void set_full_presentation(Runtime&, bool on);
void drop_full(Runtime&, std::string_view reason, render_policy::FullDrop drop);  // the basic tier goes on

// While a match loads, so that its first frame needn't.
void make_full_match_pages(Runtime&);
void preallocate_full_match_textures(Runtime&);  // for a match that can't change its tier

// Whatever is freed is made again by the frame that needs it.
void free_full_presentation(Runtime&);
void free_full_match_textures(FullPresentationState*);
void free_full_match_state(FullPresentationState*);  // at its end

// A drawing of the match tells whether it leaves the world to the card, then what fog lies over it.
void note_full_canvas(Runtime&, bool on, u32 origin_x, u32 origin_y, f32 zoom);
bool full_frame_drawn(const Runtime&);
std::array<u8, 3> full_overlay_key(Runtime&);
void note_full_fog_grid(Runtime&, present::world_renderer::FogGrid grid,
                        const present::world_renderer::FogShading& shading);

// False when the frame is still to be shown by another tier.
bool present_full_match_layers(Runtime&, bool dialogs);

}  // namespace zq::app
