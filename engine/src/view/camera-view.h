// Camera view: where a match's battlefield is looked at from, and what its radar shows.
#pragma once

#include <array>

#include "base/geometry.h"

namespace zq {

struct CameraPoint {  // map pixels
  i32 x = 0, y = 0;
};
struct StoredCamera : CameraPoint {
  bool stored = false;
};

// Its corner itself stands in WorldView::camera_x and camera_z.
struct CameraView {
  CameraPoint target;                            // where it glides to
  i32 width = 0, height = 0;                     // of the view, in map pixels
  i32 columns = 0, rows = 0;                     // the same in plots
  i32 scroll_x = 0, scroll_y = 0, scroll_z = 0;  // a place it is drawn to, 16.16; y is height
  i16 scroll_countdown = 0;                      // ticks that are left of it
  bool follow_unit = false, follow_position = false;
  std::array<StoredCamera, 4> slots;
};

// While a button is held, the pointer drags the map.
struct MouseLook {
  bool active = false;
  i32 pointer_x = 0, pointer_y = 0;  // where it goes back to
  CameraPoint centre;                // of the screen
  CameraPoint anchor;                // plots
};

// In a square of 126 x 126 pixels.
struct RadarView {
  i16 offset_x = 0, offset_y = 0, width = 0, height = 0;  // of the map's picture in it
  Rect32 picture, view;                                   // the view: what the battlefield shows
  i16 blink_countdown = 0;
  bool blink = false;
  bool redraw = false;        // the screen shows an older one
  bool mapped_stale = false;  // the ground that was explored or is seen has changed
};

}  // namespace zq
