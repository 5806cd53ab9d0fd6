// Transforms: where the posed pieces of a model are.
#include <algorithm>
#include <climits>
#include <tuple>

#include "base/turn.h"
#include "sim/models/model-runtime.h"

namespace zq::sim::model_runtime {

namespace {

using base::game_math::Turn;
using base::game_math::turn_by;

// Models have x and z the other way round than their pieces.
FixedVector3 mirrored(const FixedVector3& v) { return {-v.x, v.y, -v.z}; }

// The scripted move is added to the offset in the model after that has been mirrored. Offset {4,
// 5, 6} and move {1, 0, 0} give {-3, 5, -6}.
FixedVector3 translation(const Instance& instance, const PieceState& piece) {
  return piece.move + mirrored(instance.model->objects[piece.object].offset);
}

// One level of a piece's way up to the top.
struct Level {
  Turn z, x, y;
  FixedVector3 translation;

  // Needed for the array in `Ascent`, which is made before its levels are known.
  Level() = default;
  Level(const RotationWords& words, const FixedVector3& way) : translation(way) {
    // Angles are read as signed, so 0xC000 becomes -16384. Axes without a turn are left at their
    // default and skipped in `lift`, which saves work on the many points that pass through.
    if (words.z != 0) z = turn_by(static_cast<i16>(words.z));
    if (words.x != 0) x = turn_by(static_cast<i16>(words.x));
    if (words.y != 0) y = turn_by(static_cast<i16>(words.y));
  }

  // In the order of `rotate_vector`.
  FixedVector3 lift(FixedVector3 point) const {
    if (z.angle != 0) z.rotate(point.x, point.y);
    if (x.angle != 0) x.rotate(point.y, point.z);
    if (y.angle != 0) y.rotate(point.x, point.z);
    return point + translation;
  }
};

// The unit's rotation enters only at a piece without a parent, through `turning_words`; other
// levels get just their own turn.
Level level_of(const Instance& instance, u32 piece, const RotationWords& words) {
  return {instance.turning_words(piece, words), translation(instance, instance.pieces[piece])};
}

constexpr std::size_t prepared_levels = 8;

// The way of one piece into the frame of the instance. Few models are deeper than the levels kept ready.
class Ascent {
 public:
  // Prepares levels from the piece upwards and stops at the top or when the array is full. With a
  // chain of ten pieces, eight are prepared and `deeper_` names the ninth, so `lift` works out the
  // last two for each point. Starting from `no_piece_index` gives no levels, and points come back
  // unchanged.
  Ascent(const Instance& instance, u32 piece, const RotationWords& words) : instance_(instance), words_(words) {
    for (; piece != no_piece_index && count_ < prepared_levels; piece = instance.pieces[piece].parent) {
      levels_[count_++] = level_of(instance, piece, words);
    }
    deeper_ = piece;
  }

  FixedVector3 lift(FixedVector3 point) const {
    // From the piece itself up to the top: each level expects points in its own frame and hands
    // them on in its parent's.
    for (std::size_t i = 0; i < count_; ++i) point = levels_[i].lift(point);
    for (u32 p = deeper_; p != no_piece_index; p = instance_.pieces[p].parent)
      point = level_of(instance_, p, words_).lift(point);
    return point;
  }

 private:
  const Instance& instance_;
  // Kept by reference, so the words must outlive the ascent; do not pass a temporary and store the
  // object.
  const RotationWords& words_;
  Level levels_[prepared_levels];
  std::size_t count_ = 0;
  u32 deeper_ = no_piece_index;
};

PieceBox merge(const PieceBox& a, const PieceBox& b) {
  return {std::min(a.min_x, b.min_x), std::min(a.min_y, b.min_y), std::min(a.min_z, b.min_z),
          std::max(a.max_x, b.max_x), std::max(a.max_y, b.max_y), std::max(a.max_z, b.max_z)};
}

// Whether nothing on the piece's way up has moved since the box was taken.
bool still_holds(const Instance& instance, const Instance::BoundsCache& cache, u32 piece, bool under_root,
                 const RotationWords& words) {
  // The key holds object indices and not the model's offsets or vertices, so those must stay fixed
  // while a box is kept.
  if (!cache.valid || cache.object != instance.pieces[piece].object || cache.under_root != under_root ||
      !(cache.words == words)) {
    return false;
  }
  // Boxes of pieces outside the root are taken without any ancestors, so there is no chain to
  // compare.
  if (!under_root) return cache.ancestors.empty();
  // Walks the stored chain and the present one side by side. A move, a turn, another object or a
  // new parent at any level makes the box stale.
  for (const auto& then : cache.ancestors) {
    if (piece == no_piece_index || then.piece != piece) return false;
    const PieceState& now = instance.pieces[piece];
    if (then.object != now.object || then.parent != now.parent || then.move != now.move || !(then.turn == now.turn)) {
      return false;
    }
    piece = now.parent;
  }
  // The present chain must end where the stored one does; otherwise the piece has gained ancestors
  // since.
  return piece == no_piece_index;
}

}  // namespace

// Turns about z, then x, then y. The order matters, since each step works on the result of the one
// before, and `Level::lift` has to keep to the same one.
FixedVector3 rotate_vector(const FixedVector3& vector, const RotationWords& words) {
  using base::game_math::rotate_pair_whole;
  FixedVector3 v = vector;
  if (words.z != 0) std::tie(v.x, v.y) = rotate_pair_whole(v.x, v.y, static_cast<i16>(words.z));
  if (words.x != 0) std::tie(v.y, v.z) = rotate_pair_whole(v.y, v.z, static_cast<i16>(words.x));
  if (words.y != 0) std::tie(v.x, v.z) = rotate_pair_whole(v.x, v.z, static_cast<i16>(words.y));
  return v;
}

RotationWords Instance::turning_words(u32 piece, const RotationWords& words) const {
  const PieceState& p = pieces[piece];
  if (p.parent != no_piece_index) return p.turn;
  // Only a piece without a parent takes on the unit's rotation, so it counts once for the whole
  // chain. Sums wrap at 16 bits: 0xF000 + 0x2000 gives 0x1000.
  return {static_cast<u16>(p.turn.z + words.z), static_cast<u16>(p.turn.y + words.y),
          static_cast<u16>(p.turn.x + words.x)};
}

void Instance::rebuild_transforms(const RotationWords& words) {
  // Kept between calls so that its memory is used again; each thread has its own.
  thread_local std::vector<Level> levels;
  levels.clear();
  // All levels come first, because a parent may have a higher index than its child and each level
  // serves every piece below it.
  for (u32 i = 0; i < pieces.size(); ++i) levels.push_back(level_of(*this, i, words));
  for (u32 i = 0; i < pieces.size(); ++i) {
    PieceState& piece = pieces[i];
    const std::vector<FixedVector3>& shape = model->objects[piece.object].vertices;
    piece.vertices.resize(shape.size());
    std::transform(shape.begin(), shape.end(), piece.vertices.begin(), mirrored);
    piece.origin = {};
    piece.pose_mark = 0;
    // Pieces outside the root keep their mirrored vertices and a zero origin, with no turn or
    // translation applied.
    if (!under_root(i)) continue;
    // Starts with the piece's own level, so the origin, still zero, first becomes its translation
    // and is then carried through the parents.
    for (u32 p = i; p != no_piece_index; p = pieces[p].parent) {
      piece.origin = levels[p].lift(piece.origin);
      for (FixedVector3& vertex : piece.vertices) vertex = levels[p].lift(vertex);
    }
  }
  transforms_dirty = false;
}

// Works from the present moves and turns, not from the rebuilt vertices, so it is right even while
// `transforms_dirty` is set. An unknown piece gives zero.
FixedVector3 Instance::attachment_position(u32 piece, const RotationWords& words) const {
  if (piece >= pieces.size()) return {};
  // The piece's own turn is left out, as turning a piece about its origin does not move that
  // origin. Parents are then applied from the nearest upwards.
  FixedVector3 point = translation(*this, pieces[piece]);
  for (u32 p = pieces[piece].parent; p != no_piece_index; p = pieces[p].parent) {
    point = rotate_vector(point, turning_words(p, words)) + translation(*this, pieces[p]);
  }
  // Flips z on the way out: an unmoved piece without a parent at offset {4, 5, 6} has the
  // translation {-4, 5, -6} and is returned as {-4, 5, 6}.
  return {point.x, point.y, -point.z};
}

// Returns `box` widened by the vertices of this one piece, without its children. An unknown piece
// gives `box` back unchanged.
PieceBox Instance::piece_box(u32 piece, const RotationWords& words, const PieceBox& box) const {
  if (piece >= pieces.size()) return box;
  const bool top_is_root = under_root(piece);
  // Writes to the cache although the method is const, so two threads must not ask the same
  // instance at once. The resize has to come before the reference below, which it could leave
  // dangling.
  if (bounds_cache.size() < pieces.size()) bounds_cache.resize(pieces.size());
  BoundsCache& cache = bounds_cache[piece];
  if (still_holds(*this, cache, piece, top_is_root, words)) return merge(box, cache.box);

  cache.ancestors.clear();
  // For a piece outside the root the loop does not run, and the empty chain is what `still_holds`
  // expects of it.
  for (u32 p = top_is_root ? piece : no_piece_index; p != no_piece_index; p = pieces[p].parent) {
    const PieceState& level = pieces[p];
    cache.ancestors.push_back({p, level.object, level.parent, level.move, level.turn});
  }
  // Starts inside out, so the first vertex sets all six sides. If the object has no vertices,
  // merging this leaves `box` as it is.
  PieceBox found{INT_MAX, INT_MAX, INT_MAX, INT_MIN, INT_MIN, INT_MIN};
  const Ascent ascent(*this, top_is_root ? piece : no_piece_index, words);
  for (const FixedVector3& vertex : model->objects[pieces[piece].object].vertices) {
    const FixedVector3 v = ascent.lift(mirrored(vertex));
    found = merge(found, {v.x, v.y, v.z, v.x, v.y, v.z});
  }
  // Stored without the caller's `box`, so the same entry can serve later calls that pass a
  // different one.
  cache.box = found;
  cache.words = words;
  cache.object = pieces[piece].object;
  cache.under_root = top_is_root;
  cache.valid = true;
  return merge(box, found);
}

}  // namespace zq::sim::model_runtime
