// Poses smoothed for close-ups: each piece follows its script on a stiff spring, never far behind.
#pragma once

#include "render/visuals/posing.h"

namespace kry::render {

// One for each smoothed unit. Assigning `{}` makes the next sample snap to the pose.
struct CinematicPieceMotion {
  struct Segment {
    std::array<double, 6> value{}, velocity{};  // offset x, y, z, then the angle words
    double stiffness = 0;                       // per second
    std::uint32_t object = 0, parent = 0;
    std::uint16_t flags = 0;
  };

  // For `build_piece_matrices`; valid until the next call. Snaps after a gap, a step back in time or a new model.
  std::span<const PiecePose> sample(const ModelInstance& instance, double time_seconds);

  std::shared_ptr<const zq::formats::objects3d::Model> model{};
  std::vector<Segment> segments{};
  std::vector<PiecePose> poses{};
  double last_time = -1;
};

}  // namespace kry::render
