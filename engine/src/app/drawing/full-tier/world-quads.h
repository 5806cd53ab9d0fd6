// World quads: paints that change what lies under them, which only the graphics card can do to its own battlefield.
#pragma once

#include <span>

#include "app/drawing/full-tier/card/card-frame.h"
#include "present/surface.h"

namespace zq::present {
struct TextWorldRun;
}
namespace zq::present::world_renderer {
struct Surface;
}

namespace zq::app {

class Runtime;

struct FullWorldQuad {
  card::Rect area;      // of the battlefield's picture
  card::Colour colour;  // after the display's gamma
  card::Blend blend = card::Blend::alpha;
};

// Whether that picture is the canvas over a battlefield that the card draws.
bool paints_full_canvas(Runtime&, const present::world_renderer::Surface& target);

// All answer false when the caller is to paint it the ordinary way.
// `level`: below 0 a row of the shade table, else of the light table. `alpha`: 256 is opaque.
bool paint_world_level(Runtime&, const present::world_renderer::Surface& target, const card::Rect& area, i32 level);
bool paint_world_blend(Runtime&, const present::world_renderer::Surface& target, const card::Rect& area, Rgb colour,
                       u32 alpha);
bool paint_world_minimum(Runtime&, const present::world_renderer::Surface& target, const card::Rect& area, Rgb colour);
void paint_world_text(Runtime&, const present::TextWorldRun& run);  // the soft edges of letters on the canvas

// Does to what is painted on the canvas what the quad does to the battlefield under it.
void cover_canvas_paint(present::world_renderer::Surface& canvas, std::array<u8, 3> key, const FullWorldQuad& quad,
                        Rgb tint);
u32 append_world_quads(card::CardFrame& frame, std::span<const FullWorldQuad> quads, const card::Rect& viewport);
void present_world_overlay_quads(Runtime&);  // over the metal view's scene, in whatever tier
// What the card makes of them, on a picture whose battlefield begins at (x, y). Answers how many met each pixel.
std::vector<u8> replay_world_quads(std::span<const FullWorldQuad> quads, bool has_minimum_blend,
                                   present::world_renderer::Surface& picture, i32 x, i32 y);

}  // namespace zq::app
