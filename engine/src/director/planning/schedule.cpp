/*
 * Decides what the film shows and when, by walking over an analysed match in steps of 15 ticks. At
 * each step `Schedule` tries, in order of priority, to cut to a moment, to switch to better
 * fighting and to give the next player a turn; if none succeeds it corrects the picture of the
 * present subject. `ShotPlanner` holds the shots and the state of what is on screen, which each
 * choice reads and changes, while `Schedule` keeps the clock and the turns. `plan_script` runs the
 * analysis, then the schedule, and turns the shots into a script.
 */
#include "director/planning/schedule.h"

#include "base/measures.h"
#include "director/planning/armies.h"
#include "director/planning/planner.h"
#include "director/planning/script-output.h"

namespace zq::media::director::planning {
namespace {

using Kind = SubjectKind;

// All in ticks.
constexpr u32 step_ticks = 15;
constexpr u32 opening_ticks = 240;
constexpr u32 moment_lead = 60;  // by which the camera comes before a moment; nothing is shown for less
// A subject stays at least this long before other action or a turn replaces it; `worth_a_cut`
// lists the moments that may come sooner.
constexpr u32 shortest_subject = 150;
constexpr u32 barrage_ticks = 240, action_ticks = 600;  // after which these give way to anything
// Least gaps between one wide view of fighting and the next, and between flights over the map.
constexpr u32 between_big_views = 2700, between_overviews = 5400;
// Measured from the last shot of whatever sort, so corrections do not crowd a cut either.
constexpr u32 between_corrections = 60;

// Weaker fighting is not switched to, unless an army on screen is walking into it.
constexpr i64 least_action_score = 100;

// Good for one `run`. It keeps a reference to the planner and its analysis, so both must outlive
// it.
class Schedule {
 public:
  explicit Schedule(ShotPlanner& planner)
      : p_(planner),
        a_(planner.analysis),
        stop_(a_.ending_tick == never ? a_.end_tick : earlier(a_.ending_tick, ending_lead)) {}

  void run() {
    // The film opens on the first side that has a commander whose life starts before the end.
    const auto first = std::ranges::find_if(a_.sides, [this](u8 player) {
      return !a_.commanders[player].empty() && a_.lives[a_.commanders[player].front()].start_tick < a_.end_tick;
    });
    // With no such side the whole film is one still view of the whole map.
    if (first == a_.sides.end()) return p_.show({}, 0, {a_.first_tick, whole_map(a_.stage), whole_map(a_.stage)});
    if (stop_ > a_.first_tick) open_on_commander(*first);
    for (now_ = later(a_.first_tick, step_ticks); now_ < std::min(stop_, never - 1); now_ = later(now_, step_ticks)) {
      // The first that succeeds ends the step, so the order of these calls is their priority.
      if (!cut_to_moment() && !switch_to_action() && !rotate()) keep_following();
    }
    if (a_.ending_tick != never) p_.end_on_deciding_death();
  }

 private:
  bool showing(Kind kind) const { return p_.subject.kind == kind; }
  u32 shown_for() const { return now_ - p_.since; }
  // Whether a shot at this tick belongs to the present step: at 300 that is 300 to 314. It must
  // also come after the last shot, which keeps the shots in ascending order.
  bool due_now(u32 tick) const {
    return tick >= now_ && tick < later(now_, step_ticks) && tick < stop_ && tick > p_.last_shot;
  }
  // A subject lost from the picture scores nothing, so that anything of worth can replace it.
  i64 current_score() const { return p_.lost ? 0 : subject_score(a_, p_.subject, now_); }

  // From the whole map down.
  void open_on_commander(u8 player) {
    const SubjectKey key{Kind::commander, player};
    // The close view is framed for the time the camera arrives, not for the first tick, or for the
    // commander's start if that comes later. `run` has made sure that the player has a commander.
    const u32 landed =
        std::max(later(a_.first_tick, opening_ticks), a_.lives[a_.commanders[player].front()].start_tick);
    const PlannedView close = frame_subject(a_, key, landed, {.live = false})->view;
    p_.show(key, subject_score(a_, key, a_.first_tick),
            {a_.first_tick, whole_map(a_.stage), close, tuning::opening_spring});
    // Tells `keep_following` to leave the descent alone until `opening_ticks` have passed.
    p_.opening = true;
    p_.commander_turns = 1;
    player_ = player;
    // The opening counts as this player's first subject, so `rotate` may add one more before it
    // turns to the next side.
    run_ = 1;
  }

  // --- A moment that is not in the picture ---

  u32 cut_for(const Moment& moment) const {
    // The camera comes 60 ticks ahead, but not before the present subject has had 60 itself: for a
    // moment at 1000 and a subject shown since 900, the later of 940 and 960, so 960.
    return std::max(earlier(moment.tick, moment_lead), later(p_.since, moment_lead));
  }

  bool worth_a_cut(const Moment& moment) const {
    const u32 cut = cut_for(moment);
    // No cut if the present subject's 60 ticks would run past the moment, if the cut belongs to
    // another step, or if the place is already in the picture.
    if (later(p_.since, moment_lead) > moment.tick || !due_now(cut) || within_part(a_.stage, p_.view, moment.point))
      return false;
    if (!showing(Kind::moment)) return true;
    // For a subject of this kind `first` is an index into `a_.moments`, as `cut_to_moment` sets
    // it.
    const Moment& shown = a_.moments[p_.subject.first];
    // A launch and its impact share a `long_range` number; a negative one means there is no such
    // link.
    const bool its_impact =
        shown.kind == MomentKind::launch && shown.long_range >= 0 && shown.long_range == moment.long_range;
    // From one moment to another, the first must have had its 150 ticks, unless a commander dies
    // or the shot just launched comes down. Two moments on the same tick do not replace each
    // other.
    return moment.tick != shown.tick &&
           (cut - p_.since >= shortest_subject || moment.kind == MomentKind::commander_death || its_impact);
  }

  bool cut_to_moment() {
    const Moment* best = nullptr;
    // Looks 75 ticks ahead: the camera leads by 60, and the step itself covers 15.
    for (const Moment& moment : between(a_.moments, now_, later(now_, moment_lead + step_ticks))) {
      // Kind decides before weight, so the order of `MomentKind` is an order of importance. On a
      // tie the earlier found stays.
      if (worth_a_cut(moment) && (!best || std::pair{moment.kind, moment.weight} > std::pair{best->kind, best->weight}))
        best = &moment;
    }
    if (!best) return false;
    const SubjectKey key{Kind::moment, static_cast<i32>(best - a_.moments.data())};
    const PlannedView view = frame_subject(a_, key, now_)->view;
    // Start and end are the same view, so the camera stands still; `held` below then keeps
    // `keep_following` from moving it.
    PlannedShot shot{cut_for(*best), view, view};
    if (best->kind >= MomentKind::blast) shot.transition = checkerboard;
    p_.show(key, best->weight, shot);
    p_.drift_state = DriftState::held;
    return true;
  }

  // --- Fighting that is better than what is shown ---

  std::optional<Candidate> best_action() {
    std::optional<Candidate> best;
    const auto offer = [&](const SubjectKey& key, i64 score, u32 tick) {
      // The subject on screen is no rival to itself, but once lost it may be offered again.
      if (key == p_.chosen || (!p_.lost && key == p_.subject)) return;
      const auto candidate = p_.candidate(key, score, tick, now_);
      if (candidate && (!best || goes_before(*candidate, *best))) best = candidate;
    };
    const bool following = showing(Kind::hot) && !p_.lost;
    const HotSpots spots =
        find_hot_spots(a_, now_, following ? std::optional{p_.subject.cell()} : std::nullopt, scratch_);
    const auto key_of = [](const HotSpot& spot) { return SubjectKey{Kind::hot, spot.cell.column, spot.cell.row}; };
    // A fight moves, and the subject moves with it while its neighbourhood still overlaps that of
    // `chosen`. Comparing with `chosen`, which stays put here, keeps the camera from creeping from
    // fight to fight across the map.
    if (following && spots.best && neighbourhoods_overlap(spots.best->cell, p_.chosen.cell()))
      p_.subject = key_of(*spots.best);
    // Comes after the subject has been moved, which must happen at each step. A candidate lies
    // within this step: at 135 ticks shown, the latest would come at 149, still short of 150.
    if (shown_for() + step_ticks <= shortest_subject) return {};  // nothing could take over yet
    if (const auto& spot = spots.elsewhere) offer(key_of(*spot), spot->score, earlier(spot->tick, fight_lead));
    for (const u8 player : a_.sides) {
      if (const auto army = best_army(a_, player, now_)) offer({Kind::army, player}, army->score, now_);
    }
    if (long_ago(last_big_, now_, between_big_views)) {
      if (const auto barrage = find_barrage(a_, now_)) offer({Kind::barrage}, barrage->score, now_);
    }
    return best;
  }

  bool worth_a_switch(const Candidate& next) const {
    // The army on screen is meeting a fight that overlaps the picture. Going on to it continues
    // the story, so neither the least score nor the comparison of scores applies.
    const bool army_engages =
        showing(Kind::army) && next.subject.kind == Kind::hot && overlap_percent(a_.stage, next.view, p_.view) > 0;
    // How long the present subject will have been on screen when the candidate starts, not now.
    const u32 shown = earlier(next.tick, p_.since);
    if (next.score < least_action_score && !army_engages) return false;
    if (!due_now(next.tick) || later(next.tick, shortest_subject) > stop_ || shown < shortest_subject) return false;
    // Quiet subjects give way at once, and action does too after its time: 240 ticks for a
    // barrage, 600 for the rest.
    if (army_engages || !p_.subject.action() || shown >= (showing(Kind::barrage) ? barrage_ticks : action_ticks))
      return true;
    // Before that, the newcomer must score at least half as much again: against 200 it needs 300.
    return 3 * current_score() <= 2 * next.score;
  }

  bool switch_to_action() {
    const auto next = best_action();
    if (!next || !worth_a_switch(*next)) return false;
    // If no camera move can be found nothing has been changed yet, and the step goes on to
    // `rotate`.
    const auto move = follow_move(a_, next->subject, next->tick, long_ago(last_big_, next->tick, between_big_views));
    if (!move) return false;
    const Kind kind = next->subject.kind;
    // A fight seen from higher than usual counts as a big view, just as a barrage does, and starts
    // the wait for the next.
    if (kind == Kind::barrage || (kind == Kind::hot && move->from.height > hot_spot_height)) last_big_ = next->tick;
    // Only the first switch to action gets a fade; `exchange` sets the flag as it is read.
    p_.switch_to(next->subject, next->tick, next->raw_score, *move,
                 std::exchange(switched_, true) ? std::nullopt : std::optional{fade});
    return true;
  }

  // --- In quiet times, the players in turn ---

  bool fighting_nearby() const {
    constexpr u32 before = 450, after = 240;
    constexpr i64 least_damage = 500;
    // Near in time, not in place: damage from 450 ticks back to 240 ahead. It stays false until
    // the film has first switched to action.
    return switched_ && damage_between(a_, earlier(now_, before), later(now_, after)) >= least_damage;
  }

  bool shown_long_enough() const {
    if (showing(Kind::barrage)) return shown_for() >= barrage_ticks;
    // Action may leave after 600 ticks, or after 150 if its score has dropped to nothing.
    if (p_.subject.action())
      return shown_for() >= action_ticks || (shown_for() >= shortest_subject && current_score() <= 0);
    return shown_for() >= (showing(Kind::moment) ? shortest_subject : p_.hold);
  }

  // Not while a fight goes on, nor just before something that would cut the new subject short.
  bool may_rotate() const {
    constexpr u32 longest_action = 750, before_first_fight = 240;
    if (!shown_long_enough() || later(now_, shortest_subject) > stop_) return false;
    // A fight holds off the next turn only up to 750 ticks, lest a long battle keep one subject on
    // screen for good.
    if ((p_.subject.action() || showing(Kind::moment)) && shown_for() < longest_action && fighting_nearby())
      return false;
    if (a_.first_fight_tick > now_ && a_.first_fight_tick < later(now_, before_first_fight)) return false;
    // At 1000 this looks for moments from about 1061 to 1210, whose cuts would come less than 150
    // ticks after the new subject.
    return between(a_.moments, later(now_, moment_lead + 1), later(now_, moment_lead + shortest_subject)).empty();
  }

  std::optional<Candidate> best_of_side(u8 player) const {
    const bool action = fighting_nearby();
    std::optional<Candidate> best;
    for (const auto& [key, score] : side_subjects(a_, player, now_)) {
      // Passes over what is on screen, and when the same player goes on, also another subject of
      // the same kind.
      if (key == p_.subject || key == p_.chosen || (player == player_ && showing(key.kind))) continue;
      // While there is fighting, a commander with nothing to do is not worth a turn.
      if (action && key.kind == Kind::commander && score <= idle_commander_score) continue;
      const auto candidate = p_.candidate(key, score, now_, now_, p_.height_for(key));
      if (candidate && (!best || goes_before(*candidate, *best))) best = candidate;
    }
    return best && best->score >= 1 ? best : std::nullopt;
  }

  // Lengths differ from turn to turn, lest the cuts come like a clock.
  u32 next_hold(bool idle) const {
    constexpr u32 idle_ticks = 180, busy_ticks = 300, second = ticks_a_second;
    // The extra seconds run 0, 3, 1, 4, 2 over five turns, on top of 180 or 300 ticks.
    return turns_ * 3 % 5 * second + (idle ? idle_ticks : busy_ticks);
  }

  void take_turn(u8 player, u32 run, u32 hold) {
    player_ = player;
    run_ = run;
    p_.hold = hold;
    ++turns_;
  }

  // High over the map to the next player's base, when nothing there is better.
  bool fly_over_to(u8 player, i64 rival_score) {
    if (player == player_ || a_.sides.size() < 2 || showing(Kind::overview) ||
        !long_ago(last_overview_, now_, between_overviews))
      return false;
    // Without a base to frame, the flight goes to where the player started.
    const auto base = frame_subject(a_, {Kind::base, player}, now_);
    const Point goal = base ? base->view.centre() : a_.start_point[player];
    const PlannedView from = clamp_planned(a_.stage, {p_.view.x2, p_.view.y2, high_height});
    // A view stores twice its centre, hence the doubled goal, computed in 64 bits so that it
    // cannot overflow.
    const PlannedView to = clamp_planned(a_.stage, {2 * i64{goal.x}, 2 * i64{goal.y}, high_height});
    const PlannedView midway{(from.x2 + to.x2) / 2, (from.y2 + to.y2) / 2, to.height};
    // Freshness is in percent, so a recent look at the same place makes the flight easier to beat.
    // A route whose middle is mostly open water is not flown either.
    if (rival_score >= overview_score * p_.freshness({}, to, now_) / 100 || water_percent(a_, midway) > open_water)
      return false;
    p_.switch_to({}, now_, overview_score, {from, to, {}, true});
    last_overview_ = now_;
    // A run of 0 leaves the flight uncounted, so the player can still have two subjects after it.
    take_turn(player, 0, next_hold(true));
    return true;
  }

  std::optional<Move> move_over(const SubjectKey& key, u32 hold) const {
    constexpr i64 breath = 120, push = 140;  // percent
    const FramingWish wish{p_.height_for(key)};
    const auto first = frame_subject(a_, key, now_, wish);
    if (!first) return {};
    if (key.kind == Kind::base) return turn_move(a_, *first, *first);
    if (key.kind == Kind::factory) return Move{widened(a_.stage, first->view, push), first->view, tuning::push_spring};
    if (key.kind != Kind::commander) return follow_move(a_, key, now_, false);
    // Framed for where the commander will be when the hold ends, or as at the start if that gives
    // no framing.
    const Framing last = frame_subject(a_, key, later(now_, hold), wish).value_or(*first);
    // Commanders are shown by closing in, turning and drawing back, in rotation. `take_turn`
    // raises the count only after the move has been chosen.
    switch (turns_ % 3) {
      case 0:
        return Move{widened(a_.stage, first->view, breath), last.view, {}, true};
      case 1:
        return turn_move(a_, *first, last);
      default:
        return Move{first->view, widened(a_.stage, last.view, breath), {}, true};
    }
  }

  bool visit(u8 player, const Candidate& next) {
    const Kind kind = next.subject.kind;
    const u32 hold = next_hold((kind == Kind::commander && next.raw_score <= idle_commander_score) ||
                               (kind == Kind::base && next.raw_score <= idle_base_score));
    const auto move = move_over(next.subject, hold);
    // Nothing has been changed so far, so `rotate` can try the next side.
    if (!move) return false;
    p_.switch_to(next.subject, now_, next.raw_score, *move);
    take_turn(player, player == player_ ? run_ + 1 : 1, hold);
    p_.commander_turns += kind == Kind::commander;
    return true;
  }

  bool rotate() {
    constexpr u32 longest_run = 2;
    if (!may_rotate()) return false;
    // Begins with the present player, or with the one after once that player has had two subjects
    // in a row; the modulo below wraps around.
    const std::size_t first = std::ranges::find(a_.sides, player_) - a_.sides.begin() + (run_ >= longest_run);
    for (std::size_t i = 0; i < a_.sides.size(); ++i) {
      const u8 player = a_.sides[(first + i) % a_.sides.size()];
      const auto best = best_of_side(player);
      // The flight is tried first but needs a subject there to measure itself against, so a side
      // with none is skipped.
      if (best && (fly_over_to(player, best->score) || visit(player, *best))) return true;
    }
    return false;
  }

  // --- The same subject, kept in the picture ---

  bool drift_keeps_subject() const {
    constexpr i64 in_sight = 80;  // percent
    const auto framing = frame_subject(a_, p_.subject, now_, {p_.subject_height});
    return framing && all_within_part(a_.stage, p_.drift_view(now_), framing->points, in_sight);
  }

  void keep_following() {
    // A held picture or a lost subject is left as it is until something else takes over.
    if (p_.drift_state == DriftState::held || p_.lost || earlier(now_, p_.last_shot) < between_corrections) return;
    const bool fixed = showing(Kind::barrage) || showing(Kind::base) || showing(Kind::overview);
    const bool drifting = p_.drift_state == DriftState::drifting;
    const bool under_way = drifting && now_ < later(p_.drift_start, p_.hold);
    // Fixed subjects are looked at only once their drift has run out. For the others a running
    // drift goes on as long as it keeps them well inside the picture.
    if (fixed ? !drifting || under_way : under_way && drift_keeps_subject()) return;
    if (!under_way) p_.drift_state = DriftState::still;
    if (p_.opening && now_ < later(a_.first_tick, opening_ticks)) return;

    // A drift is corrected from where it has got to, so that the picture does not jump.
    const PlannedView view = under_way ? p_.drift_view(now_) : p_.view;
    const auto wanted = frame_subject(a_, p_.subject, later(now_, tuning::follow_ticks), {p_.subject_height});
    if (wanted && showing(Kind::hot))
      p_.lost = !within_part(a_.stage, p_.settle_view, middle_of_points(wanted->points), 100);
    const PlannedView next = wanted && !p_.lost ? reframe(a_.stage, view, *wanted, showing(Kind::hot)) : view;
    // If the view is unchanged but a drift is under way, a shot is still needed to stop it.
    if (next == view && !under_way) return;
    // It has no start view, so the script moves on from the present picture instead of cutting.
    p_.add({now_, {}, next, next == view ? Spring{} : tuning::follow_spring});
    p_.drift_state = DriftState::still;
    p_.shown.back().to = next;
  }

  ShotPlanner& p_;
  const Analysis& a_;
  const u32 stop_;  // what comes after it belongs to the ending
  u32 now_ = 0;
  // `never` here means not shown yet.
  u32 last_big_ = never, last_overview_ = never;
  bool switched_ = false;  // the film has shown action
  u8 player_ = nobody;     // whose turn it is
  u32 run_ = 0;            // subjects of that player in a row
  u32 turns_ = 0;
  std::vector<i64> scratch_;
};

}  // namespace
}  // namespace zq::media::director::planning

namespace zq::media::director {

Plan plan_script(const Timeline& timeline, const PlannerSettings& settings) {
  // Both planner and schedule refer to this analysis, so it must outlive them.
  const planning::Analysis analysis = planning::analyse(timeline, settings);
  planning::ShotPlanner planner{analysis};
  planning::Schedule{planner}.run();
  Plan plan{script_of(planner.shots, planner.end_tick, settings), {}};
  // The notes are moved out, which is fine as the planner is dropped on return.
  for (planning::PlanNote& note : planner.notes) plan.notes.push_back(std::move(note.text));
  return plan;
}

}  // namespace zq::media::director
