// Poses smoothed for close-ups.
#include "render/visuals/piece-motion.h"

#include <algorithm>

namespace kry::render {
namespace {

namespace model_runtime = zq::sim::model_runtime;
using model_runtime::PieceState;
using Segment = CinematicPieceMotion::Segment;
using Components = std::array<double, 6>;

// Eases the pieces of a unit toward their scripted pose and gives the result back in fixed point.
// `sample` first asks `continues` whether the kept state still fits this model and moment, and
// `restart` rebuilds it if not. Then `follow` moves six numbers for a piece, and `pose_of` rounds
// a copy of them, so rounding never feeds back into the spring. The state stays in the motion
// object between calls, so each smoothed unit needs its own.
constexpr double longest_gap = 0.25;                    // seconds
constexpr double offset_lag = 16384, angle_lag = 1092;  // at most: a quarter of a world unit, 6 degrees
constexpr double words_to_the_turn = 65536;
constexpr std::size_t first_angle = 3;

bool continues(const CinematicPieceMotion& motion, const ModelInstance& instance, double time) {
  const auto same_piece = [](const Segment& segment, const PieceState& piece) {
    return segment.object == piece.object && segment.parent == piece.parent;
  };
  // A negative `last_time` means no usable history. A NaN time fails the comparisons and so breaks
  // the motion, while an equal time continues it.
  return motion.model == instance.model && motion.last_time >= 0 && time >= motion.last_time &&
         time - motion.last_time <= longest_gap && std::ranges::equal(motion.segments, instance.pieces, same_piece);
}

// Large pieces follow more slowly.
double stiffness_of(const ModelInstance& instance, const PieceState& piece) {
  double reach = 0;
  if (instance.model && piece.object < instance.model->objects.size())
    for (const FixedVector3 vertex : instance.model->objects[piece.object].vertices)
      reach = std::max(reach, length(widen(from_fixed(vertex))));
  // A reach of 4 or less gives about 39.6, 8 gives 28, and 32 or more gives 14. A piece without a
  // known object has reach 0 and is among the stiffest.
  return 28 / std::sqrt(std::clamp(reach * 0.125, 0.5, 4.0));
}

void restart(CinematicPieceMotion& motion, const ModelInstance& instance) {
  motion.model = instance.model;
  motion.segments.clear();
  for (const PieceState& piece : instance.pieces)
    motion.segments.push_back(
        {.stiffness = stiffness_of(instance, piece), .object = piece.object, .parent = piece.parent});
  motion.poses.resize(instance.pieces.size());
}

Components components_of(const PieceState& piece) {
  const auto angle = [](zq::u16 word) -> double { return static_cast<zq::i16>(word); };
  return {1.0 * piece.move.x,  1.0 * piece.move.y,  1.0 * piece.move.z,
          angle(piece.turn.z), angle(piece.turn.y), angle(piece.turn.x)};
}

PiecePose pose_of(const Components& value) {
  const auto offset = [&](int c) {
    // The spring may stand up to 16384 beyond a target near the end of the range, and converting
    // such a double unclamped would be undefined.
    return static_cast<zq::i32>(std::clamp<double>(std::round(value[c]), INT32_MIN, INT32_MAX));
  };
  // Angles wrap instead: -1 becomes 65535.
  const auto angle = [&](int c) { return static_cast<zq::u16>(std::llround(value[c])); };
  return {{offset(0), offset(1), offset(2)}, {angle(3), angle(4), angle(5)}};
}

// The exact step of a critically damped spring.
void follow(Segment& segment, const Components& target, double dt) {
  const double rate = segment.stiffness, decay = std::exp(-rate * dt);
  for (std::size_t c = 0; c < target.size(); ++c) {
    const bool turns = c >= first_angle;
    const double limit = turns ? angle_lag : offset_lag, apart = segment.value[c] - target[c];
    // Angles take the short way round: from 32760 to a target of -32760 the difference is 65520,
    // which becomes -16.
    const double lag = std::clamp(turns ? std::remainder(apart, words_to_the_turn) : apart, -limit, limit);
    // The closed form holds for a step of any length. With lag 1000, no velocity, rate 28 and a
    // step of 1/60 second, the lag falls to about 920.
    const double pull = rate * lag + segment.velocity[c];
    segment.value[c] = target[c] + std::clamp((dt * pull + lag) * decay, -limit, limit);
    segment.velocity[c] = (segment.velocity[c] - pull * rate * dt) * decay;
  }
}

}  // namespace

std::span<const PiecePose> CinematicPieceMotion::sample(const ModelInstance& instance, double time_seconds) {
  const bool fresh = !continues(*this, instance, time_seconds);
  if (fresh) restart(*this, instance);
  for (std::size_t k = 0; k < segments.size(); ++k) {
    const PieceState& piece = instance.pieces[k];
    Segment& segment = segments[k];
    const bool shown_or_hidden = (piece.flags ^ segment.flags) & model_runtime::piece_visible;
    // Pieces without a parent are never smoothed, and one that has just appeared or vanished must
    // not sweep in from an old pose.
    if (fresh || piece.parent == model_runtime::no_piece_index || shown_or_hidden) {
      segment.value = components_of(piece);
      segment.velocity = {};
    } else if (time_seconds > last_time) {
      follow(segment, components_of(piece), time_seconds - last_time);
    }
    segment.flags = piece.flags;
    poses[k] = pose_of(segment.value);
  }
  // -1 makes the next sample snap.
  last_time = std::isfinite(time_seconds) ? time_seconds : -1;
  return poses;
}

}  // namespace kry::render
