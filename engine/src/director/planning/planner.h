// Shot planner: the shots so far, what they have shown, and how the camera gets from one subject to the next.
#pragma once

#include "director/planning/camera/moves.h"

namespace zq::media::director::planning {

struct PlannedTransition {
  formats::zqscript::TransitionKind kind{};
  u32 milliseconds = 0;
};
constexpr PlannedTransition fade{formats::zqscript::TransitionKind::fade, 1000};
constexpr PlannedTransition wipe{formats::zqscript::TransitionKind::wipe, 600};
constexpr PlannedTransition dissolve{formats::zqscript::TransitionKind::dissolve, 500};
constexpr PlannedTransition checkerboard{formats::zqscript::TransitionKind::checkerboard, 500};

constexpr u32 ending_lead = 90;  // ticks by which the last shot comes before the deciding death

struct PlannedShot {
  u32 tick = 0;
  std::optional<PlannedView> start;  // none: from where the camera is
  PlannedView end;
  Spring spring{};
  std::optional<PlannedTransition> transition{};
};

struct PlanNote {
  u32 tick = 0;
  std::string text;
};

struct Shown {
  SubjectKey subject;
  PlannedView from, to;
  u32 until = never;
};

struct Candidate {
  SubjectKey subject;
  i64 score = 0;  // less for what has just been shown
  i64 raw_score = 0;
  u32 tick = 0;  // that it was framed for
  PlannedView view;
};
bool goes_before(const Candidate& a, const Candidate& b);

enum class DriftState : u8 { still, drifting, held };  // the last on a moment, which needs no following

// When to change the subject is for the schedule to say.
struct ShotPlanner {
  explicit ShotPlanner(const Analysis& match) : analysis(match), stage(match.stage), end_tick(match.end_tick) {}

  void add(const PlannedShot& shot);
  void show(const SubjectKey& next, i64 score, const PlannedShot& shot);  // adds the first shot of a subject
  void switch_to(const SubjectKey& next, u32 tick, i64 score, const Move& move, std::optional<PlannedTransition> = {});
  void end_on_deciding_death();

  PlannedView drift_view(u32 tick) const;
  i64 freshness(const SubjectKey& key, const PlannedView& framed, u32 now) const;  // percent
  std::optional<Candidate> candidate(const SubjectKey& key, i64 score, u32 tick, u32 now, i64 height = 0) const;
  i64 height_for(const SubjectKey& key) const;

  const Analysis& analysis;
  const Stage& stage;
  std::vector<PlannedShot> shots;
  std::vector<PlanNote> notes;  // one for each subject
  std::vector<Shown> shown;
  u32 end_tick;

  SubjectKey subject, chosen;  // a hot spot wanders from where it was chosen
  u32 since = 0, last_shot = 0;
  u32 hold = 300;  // ticks for which the subject is meant to be shown
  i64 subject_height = 0;
  bool opening = false;
  bool lost = false;        // the hot spot has left `settle_view`
  PlannedView view;         // at the end of the last shot
  PlannedView settle_view;  // at the end of the subject's first

  DriftState drift_state = DriftState::still;
  PlannedView drift_from;
  u32 drift_start = 0;
  u32 last_wipe = never;
  u32 commander_turns = 0;

 private:
  std::optional<PlannedTransition> transition_to(const PlannedView& next, u32 tick) const;
};

// Has it never been, or at least so many ticks ago?
inline bool long_ago(u32 last, u32 now, u32 ticks) { return last == never || earlier(now, last) >= ticks; }

}  // namespace zq::media::director::planning
