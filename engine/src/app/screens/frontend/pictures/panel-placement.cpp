/*
 * Lays a screen whose picture is a mere panel over the frame that was shown before it.
 * keep_picture_below_panel has to run first, because it stores the frame, without its cursor, as
 * the view's backdrop. Once the panel is drawn at the corner of the view's frame,
 * compose_panel_over_parent puts the backdrop in its place and copies the panel's pixels to where
 * panel_origin says.
 */
#include "app/screens/frontend/pictures/panel-placement.h"

#include <algorithm>
#include <utility>

#include "app/core/runtime/runtime.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/pictures/screen-composition.h"
#include "app/screens/frontend/screen-loading.h"
#include "app/screens/text/interface-texts.h"

namespace zq::app {
namespace {

using present::world_renderer::ScreenPoint;
using present::world_renderer::Surface;

// The copy below counts 640 pixels to a row, so a backdrop of another size gives way to a black
// frame.
Surface whole_frame(const Surface& picture) {
  if (picture.width == canvas_width && picture.height == canvas_height) return picture;
  return {canvas_width, canvas_height, std::vector<u8>(std::size_t{canvas_width} * canvas_height * 3)};
}

}  // namespace

ScreenPoint panel_origin(Runtime& runtime) {
  const auto& layout = frontend_view(runtime).resources.layout;
  if (layout.empty()) return {};
  const auto& panel = layout.front().common;
  // Centred: a panel of 400 by 300 begins at (120, 90).
  if (runtime.state.screen == Screen::map_selection) {
    return {(canvas_width - panel.width) / 2, (canvas_height - panel.height) / 2};
  }
  if (runtime.state.screen == Screen::load_game) return {panel.xpos, panel.ypos};
  return {};
}

bool panel_over_screen(const FrontendView& view, const RunState& state) {
  const Image& picture = view.resources.background;
  const Screen screen = state.screen;
  return screen == Screen::map_selection || screen == Screen::load_game || picture.width != canvas_width ||
         picture.height != canvas_height;
}

void keep_picture_below_panel(Runtime& runtime) { frontend_view(runtime).backdrop = frame_without_cursor(runtime); }

void compose_panel_over_parent(Runtime& runtime) {
  FrontendView& view = frontend_view(runtime);
  // The drawn panel moves out of the frame before the backdrop moves in, so source and target
  // never overlap.
  const Surface panel = std::exchange(view.frame, whole_frame(view.backdrop));
  const ScreenPoint at = panel_origin(runtime);
  if (InterfaceTexts* texts = runtime.interface_texts.get()) move_interface_text(*texts, 0, at.x, at.y);
  const auto& root = view.resources.layout.front().common;  // the picture may be larger, with the panel in its corner
  // The width is also the row length of the source, so it stays unclipped; clipping goes into left
  // and right.
  const i32 width = static_cast<i32>(panel.width), height = std::min<i32>(static_cast<i32>(panel.height), root.height);
  // With at.x at -20 the copy starts at the panel's column 20, which lands on column 0 of the
  // canvas.
  const i32 left = std::max(-at.x, 0), right = std::min({width, i32{root.width}, canvas_width - at.x});
  if (right <= left) return;
  for (i32 y = std::max(-at.y, 0); y < std::min(height, canvas_height - at.y); ++y) {
    const auto from = static_cast<std::size_t>(y * width + left),
               to = static_cast<std::size_t>((at.y + y) * canvas_width + at.x + left);
    std::copy_n(&panel.pixels[from * 3], (right - left) * 3, &view.frame.pixels[to * 3]);
  }
}

}  // namespace zq::app
