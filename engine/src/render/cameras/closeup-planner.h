// The planner of the live close-up: which strike is shown, for how long, and how the cameras get there.
#pragma once

#include <deque>

#include "render/cameras/camera-pair.h"

namespace kry::render {

enum class CloseupCameraMode : std::uint8_t { elevated, impacts, fixed };

struct CloseupCameraControls {
  CloseupCameraMode mode = CloseupCameraMode::elevated;
  float yaw_offset = 0, pitch_offset = 0, distance_scale = 1;  // of the fixed cameras
  std::uint64_t revision = 0;                                  // rises with every change
};

class CloseupCameraState {
 public:
  void observe(const CombatImpact& impact, std::uint8_t view_player);
  // `seconds` is the panel's own clock, which stands still with the match. `terrain` may be null.
  CameraPair cameras(const Camera& map, const std::optional<CombatShot>& director_shot,
                     const CloseupCameraControls& controls, double seconds, float aspect, const Terrain* terrain,
                     std::span<const CombatSubject> subjects, std::optional<std::uint64_t> tick = {});
  void reset() { *this = {}; }

  const std::optional<CombatShot>& current() const { return current_; }
  const CombatCameraState& combat() const { return combat_; }

 private:
  // What one call of `cameras` works with.
  struct Frame {
    const Camera& map;
    const Terrain* terrain;
    std::span<const CombatSubject> subjects;
    double clock;
    std::uint64_t tick;
    float aspect;
  };

  // --- closeup-planner.cpp ---
  void plan_fixed(const Frame& frame, const CloseupCameraControls& controls, bool mode_changed);
  void plan_moving(const Frame& frame, const std::optional<CombatShot>& director_shot, CloseupCameraMode mode,
                   bool mode_changed);
  bool select_landed(const Frame& frame, const std::optional<CombatShot>& director_shot);  // true: another shot
  bool holds_current(const Frame& frame);
  std::optional<bool> show_next_pending(const Frame& frame);
  void follow_new_attacker(const Frame& frame);
  void select(const CombatShot& shot, bool landed, double clock);
  void merge(const CombatShot& director_shot, std::uint64_t tick);

  // --- closeup-modes.cpp ---
  const CombatSubject* follow_target(const Frame& frame);
  CameraPair impact_cameras(const Frame& frame, bool changed);
  CameraPair orbit_cameras(const Frame& frame, bool mode_changed);
  CameraPair transition_cameras(const CameraPair& pair, const Frame& frame, bool start, bool hold);

  std::deque<CombatShot> pending_, recent_;  // one for each target, oldest first
  std::optional<CombatShot> current_;
  bool observed_ = false;        // from the first hit on, the director's shots are not needed
  bool showing_landed_ = false;  // the current shot came from the queue
  bool releasing_ = false;       // its target is dead or out of sight
  bool kill_seen_ = false, re_aimed_ = false;
  std::uint64_t last_impact_tick_ = 0;
  double last_time_ = -1, selected_at_ = -1, release_at_ = -1;

  CombatCameraState combat_;
  std::optional<CameraPair> output_;
  CloseupCameraMode last_mode_ = CloseupCameraMode::impacts;
  CameraPair fixed_base_{};
  std::uint64_t controls_revision_ = 0;
  std::optional<Vec3> smoothed_focus_;

  CameraPair transition_from_{}, transition_to_{};
  double transition_start_ = -1;
  bool transitioning_ = false, transition_blocked_ = false;
};

// The camera turned about its target, tilted and moved closer, as the player has set it.
Camera fixed_camera(Camera camera, const CloseupCameraControls& controls, const Terrain* terrain);

}  // namespace kry::render
