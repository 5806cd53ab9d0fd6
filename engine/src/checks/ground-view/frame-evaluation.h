// What the frames of the ground view check show: effects in their middle, and a subject that is well framed.
#pragma once

#include <limits>

#include "checks/ground-view/evidence.h"

namespace zq::app {
struct FragmentDraw;
}

namespace zq::app::ground_view {

enum EvidenceKind : u8 { projectile_pose, explosion_sprite, debris, fragment, evidence_kinds };

// Effects in the safe region of a frame, and those of them around which it is not of one colour.
struct CentralEffects {
  std::array<u32, evidence_kinds> central{}, contrast{};
  u32 central_presentation = 0, contrast_presentation = 0;  // of fragments that only the picture has

  bool destruction() const { return central[explosion_sprite] && (central[debris] || central[fragment]); }
};

struct Film {
  const char* view;
  u32 frames = 0;
  base::sha256::Hasher hasher{};
};

struct FrameEvaluation {
  Film map{"map"}, ground{"ground"};
  u32 width = 0, height = 0;  // of all frames

  // Frames of the ground view.
  u32 useful_subject_frames = 0, central_projectile_approach_frames = 0, central_destruction_frames = 0;
  CentralEffects frames_with;
  f32 minimum_subject_scale_ratio = std::numeric_limits<f32>::max(), maximum_abs_pitch = 0;

  bool takes_size_of(const FramePicture& picture);  // false when it differs from that of the others
};

struct CapturedFrame {
  const FramePicture& picture;
  u32 tick;
  f32 fraction;
  bool before_first_loss;
};
// Of the frame that was just drawn, in the view that is on.
CentralEffects evaluate_frame(Runtime&, const CapturedFrame& frame, FrameEvaluation& totals, Evidence& evidence);

bool is_presentation_fragment(Runtime&, const FragmentDraw& draw);

}  // namespace zq::app::ground_view
