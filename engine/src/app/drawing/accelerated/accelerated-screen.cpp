/*
 * Draws one picture over the whole frame through the graphics card, with a filter picked from the
 * menu scaling, the ladder and the size at which the renderer shows the picture. An acceleration
 * error thrown on the way goes to the tier's error handling and becomes a false result, so the
 * caller can still draw the same picture. The enlarged copy is kept in the screen target of the
 * shared accelerated output, and a new one is asked for when the wanted size differs.
 */
#include "app/drawing/accelerated/accelerated-screen.h"

#include <string>

#include "app/core/runtime/runtime.h"
#include "app/drawing/accelerated/accelerated-tier.h"
#include "app/drawing/output/frame-painter.h"
#include "app/screens/settings/apply-settings.h"

namespace zq::app {
namespace {

using render_policy::ScaleFilter;

// Shown pixels for each pixel of the picture: an area 1920 wide for a picture 640 wide gives 3. An
// empty area is thrown as an error too, so no scale of zero reaches the filter choice.
f64 shown_scale(SDL_Renderer* renderer, u32 width) {
  SDL_FRect area{};
  if (SDL_GetRenderLogicalPresentationRect(renderer, &area) && area.w > 0) return static_cast<f64>(area.w) / width;
  throw AccelerationError{std::string{"SDL_GetRenderLogicalPresentationRect: "} + SDL_GetError(),
                          AccelerationFault::own_fault};
}

void draw_screen(Runtime& runtime, SDL_Texture* picture, u32 width, u32 height) {
  AcceleratedOutput& output = accelerated_output(runtime);
  PrescaleTarget& target = output.screen_target;
  const f64 scale = shown_scale(runtime.sdl.renderer, width);
  const ScaleFilter filter =
      frame_filter(menu_scaling(runtime.settings.get()), &output.ladder, ScaleFilter::nearest, scale);
  const u32 factor =
      filter == ScaleFilter::prescaled ? accelerated_prescale_factor(output, scale, width, height, 0) : 1;
  // Width 640 at factor 3 needs a grid 1920 wide. The request can be refused for lack of memory,
  // which is why the card scale below is worked out from the target as it then stands.
  if (factor > 1 && (target.grid.width != width * factor || target.grid.height != height * factor))
    make_prescale_target(runtime, target, width * factor, height * factor);

  const CardScale card = accelerated_card_scale(filter, scale, width, height, target);
  note_card_scale_drawn(runtime.render_run.get(), card);
  const SDL_FRect whole{0, 0, static_cast<f32>(width), static_cast<f32>(height)};
  const SharpPart part{whole, whole};  // the logical size is the picture's own
  sharp_draw({runtime.sdl.renderer, nullptr, card, target, output.counts}, picture, width, height, {&part, 1},
             ++output.screen_generation);
}

}  // namespace

bool draw_accelerated_screen(Runtime& runtime, const TiledTexture& picture) {
  // Only the first piece is handed on for drawing, so a picture cut into several tiles is left to
  // the caller.
  if (flat_painter(runtime) == FramePainter::processor || picture.pieces.size() != 1) return false;
  try {
    draw_screen(runtime, picture.pieces.front().get(), picture.grid.width, picture.grid.height);
    return true;
  } catch (const AccelerationError& error) {
    take_acceleration_error(runtime, error);
    return false;
  }
}

}  // namespace zq::app
