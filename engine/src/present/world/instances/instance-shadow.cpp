// The shadow that a posed model casts on the ground.
#include <algorithm>

#include "present/polygon-scan.h"
#include "present/world/instances/instance-projection.h"

namespace zq::present::world_renderer {
namespace {

constexpr i32 longest_shadow = 160, shortest_limit = 64;  // map pixels from the unit

// What was darkened already: in this frame, and by this model.
struct FrameMask {
  // While either is 0 no pass is running, and darken looks only at the model's own marks.
  u32 width = 0, height = 0;
  std::vector<u8> marks;
};
// One per thread, so begin_shadow_pass has to run on the same thread as the stamping it is meant
// for.
thread_local FrameMask frame;

struct Stamp {
  Surface& surface;
  ClipBounds box;
  std::vector<u8>& marks;

  // Faces of one model overlap, so its own marks stop a second halving; the frame's marks do the
  // same between models. The own marks are indexed from the corner of the box, so the point must
  // lie inside it, and the box inside the surface.
  void darken(i32 x, i32 y) {
    u8& own = marks[static_cast<std::size_t>(y - box.top) * static_cast<std::size_t>(box.right - box.left) +
                    static_cast<std::size_t>(x - box.left)];
    if (own) return;
    own = 1;
    if (frame.width && frame.height) {
      // A negative coordinate becomes a huge unsigned one, so one comparison covers both sides.
      if (static_cast<u32>(x) >= frame.width || static_cast<u32>(y) >= frame.height) return;
      u8& shared = frame.marks[static_cast<std::size_t>(y) * frame.width + static_cast<std::size_t>(x)];
      if (shared) return;
      shared = 1;
    }
    u8* pixel = &surface.pixels[(static_cast<std::size_t>(y) * surface.width + static_cast<std::size_t>(x)) * 3];
    for (int channel = 0; channel < 3; ++channel) pixel[channel] >>= 1;
  }

  // Rows and columns are both cut to the box here, which keeps the indices in darken within the
  // marks.
  void fill(const std::vector<PolygonVertex>& corners) {
    const i32 count = static_cast<i32>(corners.size());
    const PolygonExtent extent = polygon_extent(corners.data(), count);
    const PolygonScan<0> scan{corners.data(),
                              count,
                              extent,
                              std::max(extent.top, box.top),
                              std::min(extent.bottom, box.bottom),
                              [](const PolygonVertex& v, i32) {
                                return ScanCorner<0>{v.x, v.y};
                              }};
    for (i32 y = scan.top(); y < scan.end(); ++y)
      for (i32 x = std::max(scan.row(y).left, box.left); x < std::min(scan.row(y).right, box.right); ++x) darken(x, y);
  }
};

}  // namespace

// Not called by the engine.
void begin_shadow_pass(u32 width, u32 height) {
  frame.width = width;
  frame.height = height;
  // Starting again clears every mark, so call this once before the first model of a picture and
  // not between models.
  frame.marks.assign(std::size_t{width} * height, 0);
}

void stamp_instance_shadow(Surface& surface, const sim::model_runtime::Instance& instance,
                           const InstanceProjection& projection, i32 ground, const ClipBounds& clip) {
  // These buffers keep their memory between calls on a thread, so each list must be cleared before
  // use.
  thread_local std::vector<std::vector<PolygonVertex>> points;
  thread_local std::vector<PolygonVertex> corners;
  thread_local std::vector<u8> marks;
  const PolygonVertex anchor = projection.shadow_anchor(ground);
  // The limit shrinks with the scale but not below 64: scale 1 gives 160, scale 0.25 gives 64
  // instead of 40.
  const i32 reach = std::max(projection.scaled(longest_shadow), shortest_limit);
  // Starts inside out, so the first point sets all four sides; if no visible piece has a point it
  // stays so and the call ends below.
  ClipBounds box{INT32_MAX, INT32_MAX, INT32_MIN, INT32_MIN};
  points.resize(instance.pieces.size());
  for (std::size_t i = 0; i < points.size(); ++i) {
    points[i].clear();
    if (!(instance.pieces[i].flags & sim::model_runtime::piece_visible)) continue;
    for (const auto& vertex : instance.pieces[i].vertices) {
      const PolygonVertex point = projection.shadow(anchor, vertex);
      points[i].push_back(point);
      box = {std::min(box.left, point.x), std::min(box.top, point.y), std::max(box.right, point.x),
             std::max(box.bottom, point.y)};
    }
  }
  if (box.right < box.left) return;
  // Right and bottom are outside the box, so 3 there and 2 on the other sides both leave a margin
  // of two pixels.
  box = {std::max({box.left, anchor.x - reach}) - 2, std::max(box.top, anchor.y - reach) - 2,
         std::min(box.right, anchor.x + reach) + 3, std::min(box.bottom, anchor.y + reach) + 3};
  box = {std::max(box.left, clip.left), std::max(box.top, clip.top), std::min(box.right, clip.right),
         std::min(box.bottom, clip.bottom)};
  if (box.empty()) return;
  marks.assign(static_cast<std::size_t>(box.right - box.left) * static_cast<std::size_t>(box.bottom - box.top), 0);
  Stamp stamp{surface, box, marks};
  for (std::size_t i = points.size(); i-- > 0;) {
    // Hidden pieces left an empty list and are passed over here.
    if (points[i].empty()) continue;
    const auto& object = instance.model->objects[instance.pieces[i].object];
    for (std::size_t face = 0; face < object.primitives.size(); ++face) {
      // The selection face marks the unit's foot and isn't part of its body, so it casts nothing.
      if (static_cast<i32>(face) == object.selection_primitive) continue;
      corners.clear();
      for (const u16 vertex : object.primitives[face].vertices)
        if (vertex < points[i].size()) corners.push_back(points[i][vertex]);
      // Indices beyond the piece's points were dropped, which may leave too few corners for an
      // area.
      if (corners.size() >= 3) stamp.fill(corners);
    }
  }
}

}  // namespace zq::present::world_renderer
