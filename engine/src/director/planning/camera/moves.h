// Moves: the ways in which the camera goes over a subject.
#pragma once

#include "director/planning/camera/subject-framing.h"

namespace zq::media::director::tuning {

using formats::zqscript::Decimal;

// Frequencies, each second.
constexpr Decimal opening_spring{25, 2}, ending_spring{2, 1}, follow_spring{5, 1}, pan_spring{4, 1}, push_spring{3, 1};
constexpr Decimal spring_damping{1};
constexpr i64 commander_heights[] = {540, 760, 1000};  // in turn
constexpr u32 follow_ticks = 60;                       // the camera makes for where its subject will be then

}  // namespace zq::media::director::tuning

namespace zq::media::director::planning {

using Spring = std::optional<formats::zqscript::Decimal>;  // none: in a line

struct Move {
  PlannedView from, to;
  Spring spring{};
  bool drift = false;  // it takes as long as the subject is held
};

// Cuts to the subject and goes after it.
std::optional<Move> follow_move(const Analysis&, const SubjectKey&, u32 tick, bool wide);
// Glides across the subject, the way that shows the least water.
Move turn_move(const Analysis&, const Framing& first, const Framing& last);
// The same view while the subject sits well in it, else one that is a little nearer to the wanted one.
PlannedView reframe(const Stage&, const PlannedView& view, const Framing& wanted, bool hot_spot);

}  // namespace zq::media::director::planning
