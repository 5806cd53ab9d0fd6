// The combat cameras of a match: what they know of the battle, where they look, and their panel.
#pragma once

#include <memory>

#include "base/numbers.h"
#include "render/panel/panel.h"

namespace zq::app {

class Runtime;
struct MetalState;

struct CombatCameras {
  static constexpr std::size_t most_pending_impacts = 256;

  std::vector<kry::render::CombatImpact> pending_impacts;  // since the last frame
  u64 damage_events = 0, observed_impacts = 0, visible_health_removed = 0;

  // Of this frame, and only while a camera looks.
  std::vector<kry::render::CombatSubject> subjects;
  std::vector<u16> subject_of_unit;  // place + 1 in `subjects`
  std::optional<kry::render::CombatShot> shot;
  kry::render::CombatSubject framed_subject;

  kry::render::StrikeDirector strike_director;
  kry::render::CombatCameraState ground_cameras;
  kry::render::CloseupCameraState closeup_planner;
  u64 feature_subjects = 0, combat_camera_frames = 0;
  f64 combat_camera_ms = 0;

  std::unique_ptr<kry::render::CinematicPanel> panel;  // none where the game's window cannot have one
  bool panel_tried = false, panel_snapshot_taken = false;
  f64 panel_clock = 0;  // seconds for which it has shown a running match
  std::optional<kry::render::PanelClock::time_point> panel_clock_sample;

  // For the scene of this frame.
  bool panel_wants_scene = false, major_strike = false;
  kry::render::CameraPair panel_cameras{};
  std::array<bool, 2> panel_feed_live{true, true};
  std::array<kry::render::ViewVolume, 2> panel_views{kry::render::ViewVolume{{}},  // what each of them sees
                                                     kry::render::ViewVolume{{}}};
};

// --- combat-feed.cpp ---

void direct_combat_cameras(Runtime&, MetalState& state);  // once a frame, when camera and fog are up to date
void add_scenery_subjects(Runtime&, MetalState& state);   // when the draw list is full; only measurements heed them
void frame_the_action(Runtime&, MetalState& state);  // by the ground camera that was just entered, if a unit is seen

// --- panel-control.cpp ---

void prepare_cinematic_panel(Runtime&, MetalState& state);  // before `direct_combat_cameras`
void offer_scene_to_panel(MetalState& state);               // when it is captured
// Into the folder that KRY_CINEMATIC_EXPORT names, once in a match. Answers the folder; empty when nothing was written.
std::string export_panel_snapshot(CombatCameras& combat);

}  // namespace zq::app
