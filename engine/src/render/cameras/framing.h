// Framing: how well a camera shows a subject among all the others.
#pragma once

#include <span>

#include "render/cameras/combat-subjects.h"
#include "render/scene/camera.h"

namespace kry::render {

struct Terrain;

// Fractions are of the view's height. A subject that holds the eye has this one.
inline constexpr float engulfing_fraction = 1000;

struct CombatFraming {
  Vec2 ndc{};  // of the centre, when it lies in front
  float fraction = 0, reference_fraction = 0;
  float eye_clearance = 0;  // above the ground
  float alignment = 0;      // cosine between the view and the direction of the centre
  float horizontal_distance = 0;
  std::uint32_t occluders = 0;  // subjects on the line from the eye
  bool centre_in_view = false, fully_visible = false;
  bool line_of_sight = false;  // the ground does not hide the centre
  bool unobstructed = false;   // no occluder, and `clear`
  bool at_ground_height = false;

  // Of the subjects that are nearer to a perspective camera.
  std::uint32_t larger_nearer = 0;
  std::uint32_t partial_nearer = 0;  // large ones that the screen's edge cuts
  float largest_nearer_fraction = 0;
  bool clear = true;  // none of either kind
};

// `terrain` may be null.
CombatFraming measure_combat_framing(const Camera& camera, const CombatSubject& subject, const Camera& reference,
                                     const Terrain* terrain, std::span<const CombatSubject> subjects);

}  // namespace kry::render
