/*
 * Works out which piece of the map a frame shows. A camera becomes a `View` in fractions of map
 * pixels, `clamp_view` fits that to the map, and `engine_view` turns it into whole map pixels with
 * the remainder in output pixels.
 */
#include "director/film/views.h"

#include <algorithm>
#include <cmath>

#include "director/film/frame-clock.h"

namespace zq::media::director {
namespace {

f64 width_at(f64 height, OutputSize output) { return output.width * height / output.height; }

// A view wider than the map is centred on it. Otherwise the centre stays half a view from the
// edges: 480 wide on a map of 2000, it is kept within 240 to 1760.
f64 centre_on_map(f64 centre, f64 extent, f64 map) {
  if (extent >= map) return map / 2;
  return centre < extent / 2 ? extent / 2 : std::min(centre, map - extent / 2);
}

// Converting a value out of range to an integer is undefined, so it is clamped first, and one that
// is not a number becomes 0.
i32 whole(f64 value) { return std::isnan(value) ? 0 : static_cast<i32>(std::clamp<f64>(value, INT32_MIN, INT32_MAX)); }
u32 count(f64 value) { return value > 0 ? static_cast<u32>(std::min<f64>(value, UINT32_MAX)) : 0; }

}  // namespace

f64 number_of(Decimal value) {
  const Rational exact = rational_of(value);
  return static_cast<f64>(exact.num) / static_cast<f64>(exact.den);
}

// The camera's y is its height, so it goes last.
View view_of_camera(const formats::zqscript::CameraState& camera) {
  return {number_of(camera.x), number_of(camera.z), number_of(camera.y)};
}

f64 fit_height(MapBounds map, OutputSize output) {
  const f64 as_wide_as_map = static_cast<f64>(map.width) * output.height / output.width;
  // A map of 4096x4096 shown at 1920x1080 gives 2304, where the width fits. On a very small map
  // the smallest height wins, even if the view then reaches past the edges.
  return std::max<f64>(smallest_view_height, std::min<f64>(as_wide_as_map, map.height));
}

View clamp_view(View view, MapBounds map, OutputSize output) {
  // The height comes first, since the width and the room for the centre depend on it.
  const f64 height =
      view.height >= smallest_view_height ? std::min(view.height, fit_height(map, output)) : smallest_view_height;
  return {centre_on_map(view.x, width_at(height, output), map.width), centre_on_map(view.z, height, map.height),
          height};
}

EngineView engine_view(View view, OutputSize output) {
  const f64 width = width_at(view.height, output), scale = output.height / view.height;
  const f64 left = view.x - width / 2, top = view.z - view.height / 2;
  const u32 span = std::max(count(std::ceil(scale)), 1u);
  // At a scale of 4, a left edge of 10.25 starts at map pixel 10 with a phase of 1. The limit
  // keeps the phase inside the margin.
  const auto phase = [&](f64 edge) { return std::min(count((edge - std::floor(edge)) * scale), span - 1); };
  return {whole(std::floor(left)),
          whole(std::floor(top)),
          whole(std::floor(width + 0.5)),
          whole(std::floor(view.height + 0.5)),
          scale,
          phase(left),
          phase(top),
          span};
}

EngineView drawn_view(View view, OutputSize output) {
  EngineView drawn = engine_view(view, output);
  if (drawn.left < 0) drawn.left = 0, drawn.phase_x = 0;
  if (drawn.top < 0) drawn.top = 0, drawn.phase_y = 0;
  return drawn;
}

EngineView whole_map_view(MapBounds map, OutputSize output) {
  return drawn_view(clamp_view({map.width / 2.0, map.height / 2.0, fit_height(map, output)}, map, output), output);
}

}  // namespace zq::media::director
