// Model faces: the way of a piece's vertices onto a picture, and of its faces to whoever fills them.
#pragma once

#include "present/model/model-renderer.h"
#include "present/polygons.h"

namespace zq::present::model {

// Half the height of a point lifts it on the screen.
struct ModelProjection {
  i64 level = 1;         // pixels to the screen pixel
  i32 x = 0, y = 0;      // where the model's own origin lies
  i32 depth = 0;         // of what is at its height
  FixedVector3 offset;   // added to every vertex
  bool doubled = false;  // every whole pixel becomes two

  DepthVertex operator()(const FixedVector3& vertex) const {
    const i64 vx = i64{vertex.x} + offset.x, vy = i64{vertex.y} + offset.y, vz = i64{offset.z} - vertex.z;
    const i64 right = level * vx >> 16, down = level * vz >> 16;
    const i32 height = depth + static_cast<i32>(vy >> 16);
    if (doubled) return {x + static_cast<i32>(2 * right), y + static_cast<i32>(2 * down - (level * vy >> 16)), height};
    return {x + static_cast<i32>(right), y + static_cast<i32>(down - (level * vy >> 17)), height};
  }
};

// The least box around what is added, which always holds the origin.
struct ModelBounds {
  i32 x_min = 0, x_max = 0, y_min = 0, y_max = 0;

  void add(i32 x, i32 y) {
    x_min = std::min(x_min, x);
    x_max = std::max(x_max, x);
    y_min = std::min(y_min, y);
    y_max = std::max(y_max, y);
  }
};

// The frame of all visible pieces, with a margin. What doesn't fit one is no unit; it is then empty.
template <class Project>
SpriteFrame frame_of_pieces(const Instance& instance, u32 level, Project&& project) {
  ModelBounds bounds;
  for (const PieceState& piece : instance.pieces) {
    if (!(piece.flags & sim::model_runtime::piece_visible)) continue;
    for (const FixedVector3& vertex : piece.vertices) {
      const DepthVertex point = project(vertex);
      bounds.add(point.x, point.y);
    }
  }
  const i32 margin = 2 * static_cast<i32>(level);
  const i32 width = bounds.x_max - bounds.x_min + 2 * margin, height = bounds.y_max - bounds.y_min + 2 * margin;
  if (width > INT16_MAX || height > INT16_MAX) return {};
  return {static_cast<u16>(width), static_cast<u16>(height), static_cast<i16>(margin - bounds.x_min),
          static_cast<i16>(margin - bounds.y_min)};
}

// Visible pieces from the last to the first, which is the order of drawing.
template <class Visit>
void each_visible_piece(const ModelRef& ref, Visit&& visit) {
  const auto& pieces = ref.instance->pieces;
  for (std::size_t i = pieces.size(); i-- > 0;) {
    const PieceState& piece = pieces[i];
    if (!(piece.flags & sim::model_runtime::piece_visible)) continue;
    if (piece.object < ref.prepared->objects.size() && piece.object < ref.prepared->model->objects.size()) visit(piece);
  }
}

// Calls draw(face, corners) for each face whose corners are all among `points`.
template <class Vertex, class Draw>
void each_face(const formats::objects3d::Object& object, const PreparedObject& prepared,
               const std::vector<Vertex>& points, Draw&& draw) {
  thread_local std::vector<Vertex> corners;
  for (const PreparedPrimitive& face : prepared.faces()) {
    if (face.primitive >= object.primitives.size()) continue;
    corners.clear();
    bool sound = true;
    for (const u16 vertex : object.primitives[face.primitive].vertices) {
      sound = sound && vertex < points.size();
      if (!sound) break;
      corners.push_back(points[vertex]);
    }
    if (sound && !corners.empty()) draw(face, std::span<const Vertex>{corners});
  }
}

}  // namespace zq::present::model
