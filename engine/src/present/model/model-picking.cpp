/*
 * Answers whether a posed model covers a point without drawing it: the pieces are placed for the
 * current pose, their vertices projected, and the faces tested one by one.
 */
#include "present/model/model-picking.h"

#include "present/model/model-changes.h"
#include "present/model/model-faces.h"

namespace zq::present::model {
namespace {

// Seen from either side. Faces are convex, so all edges have an inner point on the same hand.
bool covers(std::span<const PolygonVertex> corners, i32 x, i32 y) {
  bool left = false, right = false;
  for (std::size_t i = 0; i < corners.size(); ++i) {
    const PolygonVertex &from = corners[i], &to = corners[(i + 1) % corners.size()];
    // For the square (0,0) (4,0) (4,4) (0,4), the point (1,1) gives only positive sides and is
    // covered; (5,1) gives 4 and then -4 and is not. Zero sets neither flag, so a point on an edge
    // still counts.
    const i64 side = i64{to.x - from.x} * (y - from.y) - i64{to.y - from.y} * (x - from.x);
    left |= side < 0;
    right |= side > 0;
  }
  return left != right;
}

}  // namespace

bool shows_at(const ModelRef& ref, i32 right, i32 down) {
  thread_local std::vector<PolygonVertex> points;
  update_model_transforms(ref);
  bool found = false;
  each_visible_piece(ref, [&](const PieceState& piece) {
    // The walk is not broken off here, so later pieces are skipped one at a time.
    if (found) return;
    points.clear();
    for (const FixedVector3& vertex : piece.vertices) {
      const DepthVertex point = ModelProjection{}(vertex);
      points.push_back({point.x, point.y});
    }
    each_face(ref.prepared->model->objects[piece.object], ref.prepared->objects[piece.object], points,
              [&](const PreparedPrimitive&, std::span<const PolygonVertex> corners) {
                found = found || covers(corners, right, down);
              });
  });
  return found;
}

}  // namespace zq::present::model
