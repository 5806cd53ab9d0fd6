/*
 * Builds up the list of shots and keeps the state of the camera between them. Candidates are
 * framed and then marked down for what was shown lately; `switch_to` turns a chosen one into a pan
 * or a cut, `show` records the subject, and `add` appends the shot and moves the current view.
 * `show` resets the state that belongs to a subject, so `switch_to` sets the drift and the height
 * after it. The ending replaces whatever was planned from its first tick on.
 */
#include "director/planning/planner.h"

#include <ranges>

namespace zq::media::director::planning {

bool goes_before(const Candidate& a, const Candidate& b) {
  // Equal scores go by the subject's key, so the order doesn't depend on how the candidates were
  // found.
  return a.score != b.score ? a.score > b.score : a.subject < b.subject;
}

void ShotPlanner::add(const PlannedShot& shot) {
  // A drift that is cut short ends where it has got to.
  if (drift_state == DriftState::drifting && !shots.empty()) {
    PlannedShot& last = shots.back();
    // Applies only if the last shot is the drift itself and the new one comes before `hold` has
    // passed. `drift_view` still needs `view` as the drift's goal, so this has to happen before
    // `view` changes below.
    if (last.tick == drift_start && !last.spring && shot.tick > last.tick && shot.tick - last.tick < hold)
      last.end = drift_view(shot.tick);
  }
  shots.push_back(shot);
  last_shot = shot.tick;
  view = shot.end;
}

void ShotPlanner::show(const SubjectKey& next, i64 score, const PlannedShot& shot) {
  if (!shown.empty()) shown.back().until = shot.tick;
  // A shot without a start begins where the camera is, so `view` must be read before `add`
  // replaces it.
  shown.push_back({next, shot.start.value_or(view), shot.end});
  add(shot);
  subject = chosen = next;
  since = shot.tick;
  settle_view = view;
  lost = opening = false;
  subject_height = 0;
  drift_state = DriftState::still;
  notes.push_back({shot.tick, "tick " + std::to_string(shot.tick) + ": " + key_text(analysis, next) + " score " +
                                  std::to_string(score)});
}

// As the camera rig moves: the inverse of the height goes evenly.
PlannedView ShotPlanner::drift_view(u32 tick) const {
  const i64 length = std::max(hold, 1u), done = std::min<i64>(length, earlier(tick, drift_start));
  const PlannedView &from = drift_from, &to = view;
  // Going from height 1000 to 500, halfway through a hold of 300, the divisor is 225,000 and the
  // height 666, where an even change of height would give 750.
  const i64 divisor = length * to.height + (from.height - to.height) * done;
  return clamp_planned(stage, {from.x2 + (to.x2 - from.x2) * done / length, from.y2 + (to.y2 - from.y2) * done / length,
                               divisor ? length * to.height * from.height / divisor : to.height});
}

i64 ShotPlanner::freshness(const SubjectKey& key, const PlannedView& framed, u32 now) const {
  constexpr i64 memory = 1800;      // ticks
  constexpr i64 same_subject = 60;  // counts as so much overlap at least
  i64 stalest = 0;
  for (const Shown& old : shown | std::views::reverse) {
    // The subject on screen has no end yet, so it doesn't count against itself.
    if (old.until == never) continue;
    const i64 age = earlier(now, old.until);
    // The list runs from the newest back, so all that follow are older still. An overlap of 80
    // percent that ended 450 ticks ago counts as 60, which leaves a freshness of 40.
    if (age >= memory) break;
    const i64 overlap = std::max({overlap_percent(stage, framed, old.from), overlap_percent(stage, framed, old.to),
                                  old.subject == key ? same_subject : 0});
    stalest = std::max(stalest, overlap * (memory - age) / memory);
  }
  return 100 - stalest;
}

std::optional<Candidate> ShotPlanner::candidate(const SubjectKey& key, i64 raw_score, u32 tick, u32 now,
                                                i64 height) const {
  const auto framing = frame_subject(analysis, key, tick, {height});
  if (!framing) return {};
  const i64 fresh = freshness(key, framing->view, now);
  // Action loses only half as much for being stale: at a freshness of 40 it keeps 70 percent of
  // its score, and other subjects 40.
  i64 score = raw_score * (key.action() ? 100 - (100 - fresh) / 2 : fresh) / 100;
  if (key.kind == SubjectKind::hot) {
    constexpr i64 too_wet = 80, fading = 40;  // percent of water: little is seen of a fight at sea
    // Up to 40 percent of water costs nothing, 60 halves the score and 80 or more makes it zero.
    score = score * std::clamp<i64>(too_wet - water_percent(analysis, framing->view), 0, fading) / fading;
  }
  return Candidate{key, score, raw_score, tick, framing->view};
}

i64 ShotPlanner::height_for(const SubjectKey& key) const {
  using tuning::commander_heights;
  // Takes the heights in turn, but leaves it to others to advance the counter. Zero stands for the
  // usual height.
  return key.kind == SubjectKind::commander ? commander_heights[commander_turns % std::size(commander_heights)] : 0;
}

// None to a place that is in sight; a wipe, now and then, to another team's part of the map.
std::optional<PlannedTransition> ShotPlanner::transition_to(const PlannedView& next, u32 tick) const {
  constexpr u32 between_wipes = 3600;
  const auto shows = [this](const PlannedView& a, const PlannedView& b) {
    return within_part(stage, {a.x2, a.y2, a.height * 100 / safe_area}, b.centre());
  };
  // Tested both ways, so that closing in on a part of the view and drawing back from it are both
  // plain cuts.
  if (shows(view, next) || shows(next, view)) return {};
  const bool other_team = side_of(analysis, view.centre()) != side_of(analysis, next.centre());
  return other_team && long_ago(last_wipe, tick, between_wipes) ? wipe : dissolve;
}

void ShotPlanner::switch_to(const SubjectKey& next, u32 tick, i64 score, const Move& move,
                            std::optional<PlannedTransition> transition) {
  // A pan needs a start near the current view and no transition asked for. A move that drifts must
  // also start with its centre in sight; once panned to, it is shown without its drift.
  const bool pan = !transition && near_enough_to_pan(stage, view, move.from) &&
                   (!move.drift || within_part(stage, view, move.from.centre()));
  if (pan) {
    show(next, score, {tick, {}, limit_zoom(stage, view, move.to, tuning::follow_ticks), tuning::pan_spring});
  } else {
    if (!transition) transition = transition_to(move.from, tick);
    // Compares the kind, so that a wipe given by the caller also delays the next one.
    if (transition && transition->kind == wipe.kind) last_wipe = tick;
    show(next, score,
         {tick, move.from, limit_zoom(stage, move.from, move.to, tuning::follow_ticks), move.spring, transition});
    if (move.drift) drift_state = DriftState::drifting;
  }
  // `view` is already the new shot's end, so the start is taken from the record that `show` has
  // just made.
  drift_from = shown.back().from;
  drift_start = tick;
  subject_height = height_for(next);
}

// The camera is there before it, stays, and then draws back.
void ShotPlanner::end_on_deciding_death() {
  constexpr u32 stay = 150, close = 300;  // ticks after it
  constexpr i64 drawn_back = 250;         // percent
  const u32 death = analysis.ending_tick, begin = std::max(analysis.first_tick, earlier(death, ending_lead));
  // Shots from this tick on make way, so that the list stays in order when the ending is added.
  std::erase_if(shots, [begin](const PlannedShot& shot) { return shot.tick >= begin; });
  std::erase_if(notes, [begin](const PlanNote& note) { return note.tick >= begin; });

  const SubjectKey ending{SubjectKind::ending};
  const PlannedView scene = frame_subject(analysis, ending, begin)->view;
  // There is nothing to fade from if no shot is left before it.
  show(ending, analysis.ending_weight, {begin, scene, scene, {}, shots.empty() ? std::nullopt : std::optional{fade}});
  end_tick = std::min(later(death, close), analysis.end_tick);
  // For a death at 9000 in a match that lasts long enough, the shot begins at 8910, draws back at
  // 9150 and ends at 9300. If the film ends before the drawing back would begin, the view stays as
  // it is.
  if (const u32 tick = later(death, stay); tick > begin && tick < end_tick)
    add({tick, {}, widened(stage, scene, drawn_back), tuning::ending_spring});
}

}  // namespace zq::media::director::planning
