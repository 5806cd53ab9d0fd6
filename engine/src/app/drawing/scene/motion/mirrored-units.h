// Mirrored units: those of players at other machines, shown evenly although their news arrive in bursts.
#pragma once

#include <array>

#include "present/unit-playout/playout.h"

namespace zq::sim::match_runtime {
class Match;
}

namespace zq::app {

class Runtime;
struct MatchPresentation;
struct MatchModels;

using PlayoutPose = present::unit_playout::UnitPose;

struct PlayoutState {
  present::unit_playout::Playout playout;
  std::array<i32, player_count> player_ticks{};  // how far each player's own machine was when its news left
  bool shown = true;                             // off: units stand where the match has them
};

PlayoutState& unit_playout(Runtime&);
void observe_unit_playout(sim::match_runtime::Match*, PlayoutState&);  // after every step of the match

// The moment that a frame shows.
present::unit_playout::FrameTime playout_moment(const MatchPresentation& presentation, u32 fraction);
// Nothing for units that are simulated here.
std::optional<PlayoutPose> mirrored_pose(const MatchModels& models, const Unit& unit,
                                         present::unit_playout::FrameTime moment);
std::optional<PlayoutPose> mirrored_pose(const MatchModels& models, const Unit& unit);  // now
std::optional<PlayoutPose> mirrored_pose(const sim::match_runtime::Match*, const MatchModels*,
                                         const Unit& unit);  // as last drawn

}  // namespace zq::app
