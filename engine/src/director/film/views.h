// Views: the piece of the map that a frame of a film shows.
#pragma once

#include "formats/documents/director-script.h"

namespace zq::media::director {

constexpr i32 smallest_view_height = 270;  // map pixels

struct MapBounds {
  i32 width = 0, height = 0;  // map pixels
};

struct OutputSize {
  u32 width = 0, height = 0;
  u64 frame_bytes() const { return u64{width} * height * 3; }  // red, green, blue
};

// In map pixels. Its width follows from the shape of the output.
struct View {
  f64 x = 0, z = 0;  // of its middle
  f64 height = 0;
};

// A view as the drawing of a match takes it: from a whole map pixel, with a margin, out of which the frame is cut.
struct EngineView {
  i32 left = 0, top = 0;         // map pixels
  i32 width = 0, height = 0;     // map pixels, rounded
  f64 scale = 0;                 // output pixels to a map pixel
  u32 phase_x = 0, phase_y = 0;  // output pixels to the left of the frame and above it
  u32 pixel_span = 0;            // the margin: `scale`, rounded up
};

f64 number_of(formats::zqscript::Decimal value);
View view_of_camera(const formats::zqscript::CameraState& camera);

f64 fit_height(MapBounds, OutputSize);  // of the largest view that lies on the map
View clamp_view(View, MapBounds, OutputSize);
EngineView engine_view(View, OutputSize);

// `engine_view`, for the match, which draws nothing to the left of the map or above it.
EngineView drawn_view(View, OutputSize);
EngineView whole_map_view(MapBounds, OutputSize);

}  // namespace zq::media::director
