// A unit's fixed-point pose as matrices.
#include "render/visuals/posing.h"

#include <algorithm>
#include <stdexcept>

namespace kry::render {
namespace {

namespace objects3d = zq::formats::objects3d;
namespace model_runtime = zq::sim::model_runtime;
using model_runtime::no_piece_index;
using model_runtime::PieceState;

// Turns a tree of pieces, listed in any order, into one matrix for each piece, and measures the
// visible faces with them. `build_piece_matrices` lets `walk_up` stack a piece with its unfinished
// ancestors, then `pose_piece` takes them from the highest down, so a parent's matrix is ready
// before its child needs it. `PoseScratch` carries the visit states, the stack and the matrices
// between these steps. `original_visual_bounds` then moves each visible piece into the world and
// gathers its faces.
enum Visit : std::uint8_t { unvisited, on_walk, done };

// Leaves the piece and those above it that are not yet done on the walk, the highest last.
void walk_up(const ModelInstance& instance, std::uint32_t piece, PoseScratch& scratch) {
  // If piece 0 hangs from piece 2 and 2 is a top piece, the walk holds 0, 2 and is emptied as 2,
  // 0.
  for (; piece != no_piece_index; piece = instance.pieces[piece].parent) {
    if (piece >= instance.pieces.size()) throw std::invalid_argument("piece parent is outside model");
    if (scratch.visit_state[piece] == done) return;
    // The caller marks a piece done before it pops it, so `on_walk` can only come from this same
    // climb. Without the test a cycle would climb forever.
    if (scratch.visit_state[piece] == on_walk) throw std::invalid_argument("piece hierarchy contains a cycle");
    scratch.visit_state[piece] = on_walk;
    scratch.walk.push_back(piece);
  }
}

// The casts wrap at a full turn: 65535 + 2 gives 1.
RotationWords sum(RotationWords a, RotationWords b) {
  return {static_cast<zq::u16>(a.z + b.z), static_cast<zq::u16>(a.y + b.y), static_cast<zq::u16>(a.x + b.x)};
}

void pose_piece(const ModelInstance& instance, std::uint32_t index, RotationWords rotation, PiecePose pose,
                PoseScratch& scratch) {
  const PieceState& piece = instance.pieces[index];
  if (!instance.model || piece.object >= instance.model->objects.size())
    throw std::invalid_argument("piece object is outside model");
  const bool top = piece.parent == no_piece_index;
  scratch.visit_state[index] = done;
  // A top piece counts only if it is the root; others inherit the answer, so a whole stray subtree
  // keeps its identity matrices.
  scratch.attached[index] = top ? index == instance.root_piece : scratch.attached[piece.parent];
  if (!scratch.attached[index]) return;
  // The unit's rotation enters at the top piece alone, since children receive it through their
  // parent's matrix. The two offsets differ in sign: a stored x of 65536 becomes -1, but a
  // scripted one becomes +1.
  const Mat4 local = piece_matrix(top ? sum(pose.angles, rotation) : pose.angles,
                                  from_fixed(pose.offset) + model_point(instance.model->objects[piece.object].offset));
  scratch.matrices[index] = top ? local : multiply(scratch.matrices[piece.parent], local);
}

bool include_faces(BoundsGatherer& gatherer, const objects3d::Object& object, const Mat4& world) {
  for (std::size_t k = 0; k < object.primitives.size(); ++k) {
    const objects3d::Primitive& face = object.primitives[k];
    // A face needs a texture or a nonzero flag, and three vertices, to count.
    const bool drawn = (!face.texture.empty() || face.flags != 0) && face.vertices.size() >= 3;
    if (!drawn || std::cmp_equal(k, object.selection_primitive)) continue;
    for (const zq::u16 vertex : face.vertices) {
      // One bad index voids the bounds of the whole unit, not just of this face.
      if (vertex >= object.vertices.size()) return false;
      gatherer.include(transform_point(world, model_point(object.vertices[vertex])));
    }
  }
  return true;
}

}  // namespace

Mat4 piece_matrix(RotationWords angles, Vec3 origin) {
  if (angles == RotationWords{}) return translation(origin);
  constexpr zq::i32 one = 65536;
  // Each unit axis goes through the fixed-point rotation and becomes a column of the matrix.
  const auto turned = [&](FixedVector3 axis) { return from_fixed(model_runtime::rotate_vector(axis, angles)); };
  return from_columns(turned({one, 0, 0}), turned({0, one, 0}), turned({0, 0, one}), origin);
}

void build_piece_matrices(const ModelInstance& instance, RotationWords rotation, std::span<const PiecePose> pose,
                          PoseScratch& scratch) {
  const std::size_t count = instance.pieces.size();
  if (!pose.empty() && pose.size() != count) throw std::invalid_argument("sampled pose does not match model topology");
  scratch.matrices.assign(count, identity());
  scratch.visit_state.assign(count, unvisited);
  scratch.attached.assign(count, false);
  scratch.walk.clear();
  // A piece is pushed at most once, so the walk never outgrows this.
  scratch.walk.reserve(count);
  for (std::uint32_t first = 0; first < count; ++first) {
    for (walk_up(instance, first, scratch); !scratch.walk.empty(); scratch.walk.pop_back()) {
      const std::uint32_t index = scratch.walk.back();
      const PieceState& own = instance.pieces[index];
      pose_piece(instance, index, rotation, pose.empty() ? PiecePose{own.move, own.turn} : pose[index], scratch);
    }
  }
}

Mat4 placed_piece_matrix(const Mat4& piece, Vec3 position) {
  Mat4 world = piece;
  // These four elements are the z row. The flip must come before the position is added: a piece at
  // z 3 in a unit at z 10 lands at 7.
  for (const unsigned z : {2, 6, 10, 14}) world[z] = -world[z];
  world[12] += position.x;
  world[13] += position.y;
  world[14] += position.z;
  return world;
}

// Not called by the engine.
void copy_piece_pose(ModelInstance& target, const ModelInstance& source) {
  const auto same_links = [](const PieceState& a, const PieceState& b) {
    return a.object == b.object && a.parent == b.parent && a.child == b.child && a.sibling == b.sibling;
  };
  if (target.model != source.model || target.root_piece != source.root_piece ||
      !std::ranges::equal(target.pieces, source.pieces, same_links)) {
    target = source;
    return;
  }
  // The comparison above also proved equal lengths, so `k` is valid in both lists.
  for (std::size_t k = 0; k < source.pieces.size(); ++k) {
    target.pieces[k].move = source.pieces[k].move;
    target.pieces[k].turn = source.pieces[k].turn;
    target.pieces[k].pose_mark = source.pieces[k].pose_mark;
    target.pieces[k].flags = source.pieces[k].flags;
  }
}

UnitVisualBounds original_visual_bounds(const ModelInstance& instance, RotationWords rotation, Vec3 position,
                                        PoseScratch& scratch) {
  if (!finite(position)) return {};
  build_piece_matrices(instance, rotation, {}, scratch);
  BoundsGatherer gatherer;
  for (std::size_t k = 0; k < instance.pieces.size(); ++k) {
    const PieceState& piece = instance.pieces[k];
    if (!(piece.flags & model_runtime::piece_visible)) continue;
    // The object index and the model need no test here, because `build_piece_matrices` throws if
    // either is bad.
    if (!include_faces(gatherer, instance.model->objects[piece.object],
                       placed_piece_matrix(scratch.matrices[k], position)))
      return {};
  }
  return gatherer.bounds();
}

UnitVisualBounds original_visual_bounds(const ModelInstance& instance, RotationWords rotation, Vec3 position) {
  PoseScratch scratch;
  return original_visual_bounds(instance, rotation, position, scratch);
}

std::shared_ptr<const objects3d::Model> loose_piece_model(const objects3d::Object& object) {
  auto model = std::make_shared<objects3d::Model>();
  objects3d::Object& piece = model->objects.emplace_back(object);
  // The copy stands alone in its model, so links to its former relatives would name nothing there.
  // Its offset goes too, or the piece would sit away from where it is placed.
  piece.parent = piece.first_child = piece.next_sibling = objects3d::no_object;
  piece.offset = {};
  return model;
}

}  // namespace kry::render
