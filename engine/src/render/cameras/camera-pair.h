// The pair of combat cameras: one looks down at a shot's target, the other at its attacker or from the side.
#pragma once

#include <span>

#include "render/cameras/strike-director.h"
#include "render/scene/camera.h"

namespace kry::render {

struct Terrain;

using CameraPair = std::array<Camera, 2>;
inline constexpr std::array<float, 2> pair_headings{pi, pi / 2};  // from the subject to each eye
inline constexpr float combat_aspect = 16.0f / 9, combat_near_plane = 0.5f;

enum class SubjectRole : std::uint8_t { none, source, target };

// The last pair, and what it showed.
struct CombatCameraState {
  CameraPair cameras{};
  bool has_cameras = false;
  std::array<bool, 2> still{};  // the eye has not moved since the pair before
  std::array<CombatSubject, 2> subjects{};
  std::array<SubjectRole, 2> roles{};
  double time = -1;  // seconds

  const CombatSubject& subject() const { return subjects[0]; }
  void reset() { *this = {}; }
};

// Null when the unit is not among them.
const CombatSubject* live_subject(std::span<const CombatSubject> subjects, std::uint32_t id);

// Without a shot they show the unit nearest to the middle of the map view. `terrain` may be null.
CameraPair combat_cameras(const Camera& map, const std::optional<CombatShot>& shot, const Terrain* terrain,
                          std::span<const CombatSubject> subjects);
CameraPair stabilized_combat_cameras(const Camera& map, const std::optional<CombatShot>& shot, CombatCameraState& state,
                                     const Terrain* terrain, std::span<const CombatSubject> subjects,
                                     std::optional<double> seconds = {});

}  // namespace kry::render
