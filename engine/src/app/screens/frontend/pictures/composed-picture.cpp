// The front end's picture at the size it has on the window.
#include <SDL3/SDL.h>

#include <algorithm>

#include "app/core/runtime/runtime.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/pictures/presentation-screens.h"
#include "app/screens/text/interface-texts.h"

namespace zq::app {
namespace {

namespace renderer = ui::frontend_renderer;

// The game's own screens keep their proportions on the window.
renderer::OutputSize own_screen_size(Runtime& runtime) {
  constexpr f32 longest_side = 4096;
  SDL_FRect area{};
  // Without a renderer or a usable area there is nothing to measure, and the size for
  // presentations serves instead.
  if (!runtime.sdl.renderer || !SDL_GetRenderLogicalPresentationRect(runtime.sdl.renderer, &area) || area.w <= 0) {
    return presentation_output_size(runtime);
  }
  // Each side is limited on its own: an area of 5120 x 1440 gives 4096 x 1440, and one of 320 x
  // 240 gives 640 x 480.
  return {static_cast<u32>(std::clamp(area.w, 640.0f, longest_side)),
          static_cast<u32>(std::clamp(area.h, 480.0f, longest_side))};
}

void stretch(Surface& target, const Surface& picture, renderer::OutputSize size) {
  target.width = size.width, target.height = size.height;
  target.pixels.resize(std::size_t{size.width} * size.height * 3);
  std::vector<u32> columns(size.width);
  // Each column takes the nearest source pixel to its left, as a byte offset. From 640 to 1280
  // pixels, column 5 reads pixel 5 * 640 / 1280 = 2, at byte 6.
  for (u32 x = 0; x < size.width; ++x) columns[x] = x * picture.width / size.width * 3;
  for (u32 y = 0; y < size.height; ++y) {
    const u8* from = &picture.pixels[std::size_t{y * picture.height / size.height} * picture.width * 3];
    u8* to = &target.pixels[std::size_t{y} * size.width * 3];
    for (const u32 column : columns) std::copy_n(from + column, 3, to), to += 3;
  }
}

}  // namespace

// Null means that there is neither a sized presentation nor text to compose. Otherwise the picture
// belongs to the frame or to `screens`, not to the caller.
const Surface* composed_frontend_picture(Runtime& runtime) {
  PresentationScreens* screens = runtime.presentations.get();
  InterfaceTexts* texts = runtime.interface_texts.get();
  renderer::PresentationFrame* frame = shown_presentation(runtime);
  if (frame && !frame->size().width) frame = nullptr;
  const Surface& base = frontend_view(runtime).frame;
  if (!screens || !texts || texts->paints.empty()) return frame ? &frame->compose(base) : nullptr;

  // A copy, since the view's frame must keep its text. The text is taken out before scaling and
  // composed again at the final size.
  Surface bare = base;
  remove_interface_text(*texts, bare);
  if (frame) {
    screens->composed = frame->compose(bare);
  } else {
    stretch(screens->composed, bare, own_screen_size(runtime));
  }
  compose_interface_text(*texts, screens->composed, base);
  return &screens->composed;
}

}  // namespace zq::app
