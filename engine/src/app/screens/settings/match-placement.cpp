/*
 * Works out where the settings' button and dialog lie on a match's canvas, and turns a pointer's
 * place back into the dialog's own pixels. Placed layouts keep to the area inside the insets; the
 * others use the layout's scale and leave the side column clear of the dialog. Nothing is stored,
 * so drawing and input agree as long as both use the same layout.
 */
#include "app/screens/settings/match-placement.h"

#include <algorithm>
#include <cmath>

#include "ui/display-layout/layout-mapping.h"
#include "ui/engine-settings/dialog/dialog.h"

namespace zq::app {
namespace {

using ui::display_layout::MatchLayout;
using ui::display_layout::Rect;
using ui::engine_settings::dialog_height;
using ui::engine_settings::dialog_width;

// At least 1, so that a tiny canvas never gives an empty rectangle, by whose width
// settings_dialog_point would divide.
i32 scaled(i32 length, f64 scale) { return std::max(1, static_cast<i32>(std::lround(length * scale))); }
f64 fitting(const Rect& room, f64 width, f64 height) { return std::min(room.width / width, room.height / height); }

bool keeps_to_safe_area(const MatchLayout& layout) {
  const Rect safe = safe_area(layout);
  return layout.placed && safe.width > 0 && safe.height > 0;
}

// The button must lie wholly within one region's source; one cut by an edge, or split over two
// regions, doesn't count.
bool region_shows_button(const MatchLayout& layout) {
  return std::any_of(layout.regions.begin(), layout.regions.begin() + layout.region_count, [](const auto& region) {
    const Rect& from = region.source;
    return settings_button.x >= from.x && settings_button.y >= from.y &&
           settings_button.x + settings_button.width <= from.x + from.width &&
           settings_button.y + settings_button.height <= from.y + from.height;
  });
}

}  // namespace

// Insets larger than the canvas give an empty area, not a negative one, and keeps_to_safe_area
// then falls back to the plain layout.
Rect safe_area(const MatchLayout& layout) {
  const auto& insets = layout.insets;
  return {insets.left, insets.top, std::max(layout.canvas_width - insets.left - insets.right, 0),
          std::max(layout.canvas_height - insets.top - insets.bottom, 0)};
}

Rect settings_button_rect(const MatchLayout& layout) {
  Rect room;
  // The smaller of the two scales, where the side has its own, keeps the button from outgrowing
  // its column.
  f64 scale = layout.side_scale > 0 ? std::min(layout.scale, layout.side_scale) : layout.scale;
  if (keeps_to_safe_area(layout)) {
    if (region_shows_button(layout))
      return source_rect_to_canvas(layout, settings_button.x, settings_button.y, settings_button.width,
                                   settings_button.height);
    room = safe_area(layout);
    // No region shows the button, so the whole 640 by 480 picture is imagined inside the safe
    // area. A room of 1280 by 720 gives min(2, 1.5) = 1.5, and a button of 36 at 150, 683 from its
    // corner.
    scale = fitting(room, 640, 480);
  }
  const i32 size = scaled(settings_button.width, scale);
  return {room.x + scaled(settings_button.x, scale), room.y + scaled(settings_button.y, scale), size, size};
}

Rect settings_dialog_rect(const MatchLayout& layout) {
  // The column at the side is left out, so the dialog is centred over the rest of the canvas.
  Rect room{layout.side_width, 0, layout.canvas_width - layout.side_width, layout.canvas_height};
  f64 scale = layout.scale;
  if (keeps_to_safe_area(layout)) {
    room = safe_area(layout);
    scale = fitting(room, dialog_width, dialog_height);
  }
  const i32 width = scaled(dialog_width, scale), height = scaled(dialog_height, scale);
  return {room.x + (room.width - width) / 2, room.y + (room.height - height) / 2, width, height};
}

ui::display_layout::Point settings_dialog_point(const Rect& rect, f32 x, f32 y) {
  const auto place = [](f32 at, i32 start, i32 length, i32 own) {
    // Floored, as cutting off the fraction would pull a point just left of the dialog, at -0.5, to
    // 0 and so inside it.
    return trunc_i32(std::floor((static_cast<f64>(at) - start) * own / length));
  };
  return {place(x, rect.x, rect.width, dialog_width), place(y, rect.y, rect.height, dialog_height)};
}

}  // namespace zq::app
