/*
 * Plans where a camera move begins and ends. A following move frames the subject now and again a
 * little later, and lets `reframe` decide whether the view need change at all. A turning move
 * tries eight directions and shifts its two framings opposite ways along each. Both ends pass
 * through the stage's limits, and water chooses between the directions.
 */
#include "director/planning/camera/moves.h"

#include <cstdlib>

namespace zq::media::director::planning {
namespace {

// The diagonals use 707 so that they are about as long as the straight ones.
constexpr Point drift_directions[] = {{1000, 0},  {707, 707},   {0, 1000},  {-707, 707},
                                      {-1000, 0}, {-707, -707}, {0, -1000}, {707, -707}};  // thousandths

// By so many percent of its width, or by less where the subject would leave the safe area.
PlannedView shifted(const Stage& stage, const Framing& framing, Point direction, i64 percent) {
  const PlannedView& view = framing.view;
  const i64 way = view_width(stage, view.height) * percent / 100;
  // The way is halved until the points stay in the safe area: 120, 60, 30 and so on. When a step
  // of one still fails, the view stays where it was.
  for (i64 dx = way * direction.x / 1000, dy = way * direction.y / 1000;; dx /= 2, dy /= 2) {
    const PlannedView moved = clamp_planned(stage, {view.x2 + 2 * dx, view.y2 + 2 * dy, view.height});
    if (all_within_part(stage, moved, framing.points)) return moved;
    if (std::abs(dx) <= 1 && std::abs(dy) <= 1) return view;
  }
}

}  // namespace

std::optional<Move> follow_move(const Analysis& a, const SubjectKey& subject, u32 tick, bool wide) {
  const auto now = frame_subject(a, subject, tick, {.wide = wide});
  if (!now) return {};
  Move move{now->view, now->view};
  // If the subject can't be framed later, the move keeps its first view and has no spring.
  if (const auto soon = frame_subject(a, subject, later(tick, tuning::follow_ticks), {.wide = wide}))
    move.to = reframe(a.stage, now->view, *soon, subject.kind == SubjectKind::hot);
  if (move.to != move.from) move.spring = tuning::follow_spring;
  return move;
}

Move turn_move(const Analysis& a, const Framing& first, const Framing& last) {
  constexpr i64 each_side = 12;  // percent
  Move best;
  i64 least_water = INT64_MAX;
  for (const Point direction : drift_directions) {
    const Move move{
        shifted(a.stage, first, direction, -each_side), shifted(a.stage, last, direction, each_side), {}, true};
    // The end counts double. The first direction always beats the starting value, and a tie keeps
    // the earlier one.
    const i64 water = water_percent(a, move.from) + 2 * water_percent(a, move.to);
    if (water >= least_water) continue;
    least_water = water;
    best = move;
  }
  return best;
}

PlannedView reframe(const Stage& stage, const PlannedView& view, const Framing& wanted, bool hot_spot) {
  constexpr i64 zoom_step = 120, well_centred = 40;  // percent
  const PlannedView& goal = wanted.view;
  const Point centre = wanted.points.empty() ? goal.centre() : middle_of_points(wanted.points);
  const bool close_enough = goal.height * 2 >= view.height;
  if (close_enough) {
    const bool shows_all =
        wanted.points.empty() ? view.height >= goal.height : all_within_part(stage, view, wanted.points);
    // A hot spot needs only its middle in the safe area and a goal at most 1.2 times as high.
    // Other subjects need all points there, and their middle within the inner 40 percent.
    const bool sits_well = hot_spot ? within_part(stage, view, centre) && view.height * zoom_step >= goal.height * 100
                                    : shows_all && within_part(stage, view, centre, well_centred);
    if (sits_well) return view;
  }
  // Half the view in doubled units, so a quarter of it at most in one go.
  const i64 across = view_width(stage, view.height) / 2, down = view.height / 2;
  i64 height = view.height;
  if (view.height < goal.height) height = std::min(view.height * zoom_step / 100, goal.height);
  // Only a goal below half the height zooms in, and by one step: from 1200 towards 500 gives 1000.
  if (!close_enough) height = std::max(view.height * 100 / zoom_step, goal.height);
  return clamp_planned(stage, {view.x2 + std::clamp(goal.x2 - view.x2, -across, across),
                               view.y2 + std::clamp(goal.y2 - view.y2, -down, down), height});
}

}  // namespace zq::media::director::planning
