/*
 * Fits the minimap of the chosen map into its gadget without distorting it and draws it into the
 * front end's frame. Loading fills the pixels and source size in the runtime's one
 * `MapPictureState`, `fit_map_picture` derives the box and the part to show, and
 * `draw_map_picture` only reads them. A fit must therefore follow each load; until then the box is
 * empty and only the backdrop is drawn.
 */
#include "app/screens/frontend/maps/map-picture.h"

#include <stdexcept>

#include "app/core/runtime/runtime.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/widgets/menu-widget-host.h"
#include "ui/frontend-renderer/picture-drawing.h"

namespace zq::app {
namespace {

using ui::frontend_renderer::put_pixel;

// The right and lower edges of a map can't be played on.
constexpr u32 dead_columns = 32, dead_rows = 128;

}  // namespace

MapPictureState& map_picture(Runtime& runtime) { return runtime.map_picture.make(); }

void fit_map_picture(MapPictureState& picture, i32 box_width, i32 box_height, u32 map_width, u32 map_height) {
  // Both playable sides must be at least 1, because the larger one is the divisor below.
  if (box_width < 1 || box_height < 1 || map_width <= dead_columns || map_height <= dead_rows) {
    throw std::runtime_error("map preview dimensions are invalid");
  }
  const u64 width = map_width - dead_columns, height = map_height - dead_rows;
  const auto part = [](u64 whole, u64 of, u64 total) { return whole * of / total; };
  picture.box_x = picture.box_y = 0;
  picture.box_width = box_width;
  picture.box_height = box_height;
  // The longer side fills the box and the shorter one is centred. A map of 544 by 1152 has 512 by
  // 1024 to play on, so a box of 120 by 120 shrinks to 60 wide at x = 30, and of a source 252 wide
  // the first 126 columns are shown.
  if (width < height) {
    picture.box_width = static_cast<i32>(part(static_cast<u64>(box_width), width, height));
    picture.box_x = (box_width - picture.box_width) / 2;
    picture.content_width = part(picture.source_width, width, height);
  } else {
    picture.box_height = static_cast<i32>(part(static_cast<u64>(box_height), height, width));
    picture.box_y = (box_height - picture.box_height) / 2;
    picture.content_height = part(picture.source_height, height, width);
  }
}

void draw_map_picture(Runtime& runtime) {
  const MapPictureState* picture = runtime.map_picture.get();
  const ui::gui_layout::Gadget* place = widget(runtime, "MAPPIC");
  if (!picture || !place || picture->pixels.empty()) return;
  auto& frame = frontend_view(runtime).frame;
  const auto& box = place->common;
  for (i32 y = 0; y < box.height; ++y) {
    for (i32 x = 0; x < box.width; ++x) put_pixel(frame, box.xpos + x, box.ypos + y, picture->backdrop.data());
  }
  for (i32 y = 0; y < picture->box_height; ++y) {
    // Takes the nearest source row. An empty box never enters the loop, so it can't divide by
    // zero.
    const u64 row = static_cast<u64>(y) * picture->content_height / static_cast<u64>(picture->box_height);
    for (i32 x = 0; x < picture->box_width; ++x) {
      const u64 column = static_cast<u64>(x) * picture->content_width / static_cast<u64>(picture->box_width);
      // Rows lie `source_width` apart, also when only a part of each is shown.
      put_pixel(frame, box.xpos + picture->box_x + x, box.ypos + picture->box_y + y,
                &picture->pixels[(row * picture->source_width + column) * 3]);
    }
  }
}

}  // namespace zq::app
