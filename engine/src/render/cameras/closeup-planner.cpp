/*
 * Decides which landed hit the close-up shows and returns a camera pair for it. Hits enter through
 * `observe`, which files them in two queues; `cameras` builds a `Frame` and, in the moving modes,
 * lets `select_landed` pick a shot before the cameras are planned. Match ticks decide whether a
 * hit is due, fresh or stale, while the panel's clock in seconds decides how long a shot is held.
 * An impact tick or a clock that runs backwards wipes the state. The flags and times set by
 * `select` are what later calls use to hold, release or replace the shot.
 */
#include "render/cameras/closeup-planner.h"

#include <utility>

#include "base/measures.h"

namespace kry::render {
namespace {

constexpr std::size_t longest_queue = 32;
constexpr std::uint64_t queue_ticks = 1800, fresh_kill_ticks = 30;
constexpr double least_seconds_shown = 8, release_seconds = 4;

// A full queue loses its front, so a 33rd shot pushes out the oldest and neither queue grows
// without limit while the cameras are fixed.
void append(std::deque<CombatShot>& queue, const CombatShot& shot) {
  if (queue.size() == longest_queue) queue.pop_front();
  queue.push_back(shot);
}

}  // namespace

void CloseupCameraState::observe(const CombatImpact& impact, std::uint8_t view_player) {
  // The director is built anew for each impact, so the shot describes this one hit and carries
  // nothing over from earlier ones.
  StrikeDirector director;
  director.observe(impact, view_player);
  const auto shot = director.advance(impact.tick);
  if (!shot) return;
  // The reset has to come before the lines below, since it also clears `observed_`, `current_` and
  // both queues. Hits on the same tick pass.
  if (impact.tick < last_impact_tick_) reset();
  observed_ = true;
  last_impact_tick_ = impact.tick;

  const bool shown = current_ && showing_landed_ && current_->id == shot->id;
  // The kill falls on the target already in the picture, so the shot is upgraded in place, and
  // `kill_seen_` makes the next `holds_current` extend the hold.
  if (shown && shot->lethal && !current_->lethal) {
    current_->lethal = kill_seen_ = true;
    current_->major |= shot->major;
  }
  // A newer hit on a waiting target replaces the entry where it stands, so the target keeps its
  // turn. In `recent_` the entry moves to the back instead.
  if (const auto queued = std::ranges::find(pending_, shot->id, &CombatShot::id); queued != pending_.end())
    *queued = *shot;
  else if (!shown)
    append(pending_, *shot);
  std::erase_if(recent_, [&](const CombatShot& earlier) { return earlier.id == shot->id; });
  append(recent_, *shot);
}

CameraPair CloseupCameraState::cameras(const Camera& map, const std::optional<CombatShot>& director_shot,
                                       const CloseupCameraControls& controls, double seconds, float aspect,
                                       const Terrain* terrain, std::span<const CombatSubject> subjects,
                                       std::optional<std::uint64_t> tick) {
  // A time that is NaN or infinite repeats the last one. `last_time_` is -1 at first, so the lower
  // bound turns that case into 0.
  const double clock = std::max(std::isfinite(seconds) ? seconds : last_time_, 0.0);
  if (clock < last_time_) reset();
  // The limit of 2^63 keeps the cast defined for a very large clock.
  const auto tick_of_clock = static_cast<std::uint64_t>(std::min(clock * zq::ticks_a_second, 0x1p63));
  // The tick is never below that of the last impact, so a hit just observed is already due even
  // when the caller's tick lags behind.
  const Frame frame{map,
                    terrain,
                    subjects,
                    clock,
                    std::max(tick.value_or(tick_of_clock), last_impact_tick_),
                    std::isfinite(aspect) && aspect > 0 ? std::clamp(aspect, 0.25f, 8.0f) : combat_aspect};
  re_aimed_ = false;
  const bool mode_changed = !output_ || controls.mode != last_mode_;
  if (controls.mode == CloseupCameraMode::fixed)
    plan_fixed(frame, controls, mode_changed);
  else
    plan_moving(frame, director_shot, controls.mode, mode_changed);

  for (Camera& camera : *output_) camera.aspect = frame.aspect;
  combat_.cameras = *output_;
  last_mode_ = controls.mode;
  last_time_ = clock;
  return *output_;
}

void CloseupCameraState::plan_fixed(const Frame& frame, const CloseupCameraControls& controls, bool mode_changed) {
  // The base is stored once on entry, and the player's settings are applied to it rather than to
  // the last output, so successive changes do not add up.
  if (mode_changed) {
    transitioning_ = false;
    fixed_base_ = output_ ? *output_ : impact_cameras(frame, select_landed(frame, {}));
  } else if (controls.revision == controls_revision_) {
    return;
  }
  controls_revision_ = controls.revision;
  output_ = {fixed_camera(fixed_base_[0], controls, frame.terrain),
             fixed_camera(fixed_base_[1], controls, frame.terrain)};
}

void CloseupCameraState::plan_moving(const Frame& frame, const std::optional<CombatShot>& director_shot,
                                     CloseupCameraMode mode, bool mode_changed) {
  const bool elevated = mode == CloseupCameraMode::elevated;
  // A shot that the director supplied in elevated mode must not carry over into impacts mode,
  // which shows landed hits.
  if (!elevated && !showing_landed_) current_.reset();
  const bool changed = select_landed(frame, elevated ? director_shot : std::nullopt);
  if (mode_changed) transition_blocked_ = false;
  if (director_shot) merge(*director_shot, frame.tick);
  if (elevated) {
    output_ = transition_cameras(orbit_cameras(frame, mode_changed), frame, mode_changed, false);
    return;
  }
  // During a release or a blocked transition the last picture is kept, not planned again from a
  // target that may be gone. A new shot ends this at once.
  const bool hold = output_ && current_ && (releasing_ || transition_blocked_) && !changed;
  const CameraPair pair = hold ? *output_ : impact_cameras(frame, changed);
  output_ = transition_cameras(pair, frame, changed || mode_changed || (re_aimed_ && !transitioning_), hold);
}

// The director sees the whole strike that a single hit belongs to.
void CloseupCameraState::merge(const CombatShot& strike, std::uint64_t tick) {
  if (!showing_landed_ || !current_ || strike.id != current_->id) return;
  // A strike with less damage is ignored, so a merge never lowers the figure: with 40 shown, 35
  // changes nothing and 60 replaces it.
  if (strike.start_tick < current_->start_tick || strike.start_tick > tick || strike.damage < current_->damage) return;
  current_->major |= strike.major;
  current_->damage = strike.damage;
  current_->targets = strike.targets;
  if (std::isfinite(strike.span)) current_->span = std::max(current_->span, strike.span);
}

// The order sets the priority: a shot still held, the next due hit, a new attacker on the same
// target, then the director's shot, which counts until a first hit is observed. A shot that is not
// being released stays on after its hold if none of these replaces it.
bool CloseupCameraState::select_landed(const Frame& frame, const std::optional<CombatShot>& director_shot) {
  for (auto* queue : {&pending_, &recent_})
    std::erase_if(*queue, [&](const CombatShot& shot) {
      // The first test also guards the unsigned subtraction, which would wrap for a shot that
      // starts after this tick.
      return shot.start_tick <= frame.tick && frame.tick - shot.start_tick > queue_ticks;
    });
  if (current_ && holds_current(frame)) return false;
  if (const auto changed = show_next_pending(frame)) return *changed;
  if (current_ && !releasing_) follow_new_attacker(frame);

  const bool director_leads = !observed_ && director_shot && live_subject(frame.subjects, director_shot->id) &&
                              finite(director_shot->focus) && director_shot->end_tick >= frame.tick;
  if (director_leads && (!current_ || current_->id != director_shot->id)) {
    select(*director_shot, false, frame.clock);
    return true;
  }
  if (releasing_) {
    current_.reset();
    showing_landed_ = false;
    combat_ = {.has_cameras = true};
  }
  return false;
}

// A shot holds until the later of eight seconds after its selection and four seconds after its end
// was noticed. Selected at 10 it holds to 18; a kill seen at 17 moves that to 21.
bool CloseupCameraState::holds_current(const Frame& frame) {
  constexpr double rounding = 1e-6;
  const bool over = current_->lethal || !live_subject(frame.subjects, current_->id);
  if (std::exchange(kill_seen_, false) || (over && !releasing_)) {
    release_at_ = std::max(release_at_, frame.clock + release_seconds);
    releasing_ = true;
    transitioning_ = false;
  }
  return std::max(release_at_, selected_at_ + least_seconds_shown) > frame.clock + rounding;
}

// Whether the picture changes; nothing when no shot in the queue is still worth showing.
std::optional<bool> CloseupCameraState::show_next_pending(const Frame& frame) {
  while (!pending_.empty() && pending_.front().start_tick <= frame.tick) {
    // Copied before the pop destroys the element. A hit whose target is gone is dropped for good,
    // unless it is a kill at most 30 ticks old.
    const CombatShot shot = pending_.front();
    pending_.pop_front();
    const bool fresh_kill = shot.lethal && frame.tick - shot.start_tick <= fresh_kill_ticks;
    if (!fresh_kill && !live_subject(frame.subjects, shot.id)) continue;
    const bool changed = !current_ || current_->id != shot.id || current_->lethal != shot.lethal;
    select(shot, true, frame.clock);
    // This must follow `select`, which sets `release_at_` back to -1.
    if (shot.lethal) release_at_ = frame.clock + release_seconds;
    return changed;
  }
  return std::nullopt;
}

void CloseupCameraState::follow_new_attacker(const Frame& frame) {
  const auto latest = std::ranges::find(recent_, current_->id, &CombatShot::id);
  if (latest == recent_.end() || !latest->has_source || latest->source_id == current_->source_id) return;
  if (!live_subject(frame.subjects, latest->source_id)) return;
  current_->source_id = latest->source_id;
  current_->second_point = latest->second_point;
  current_->has_source = re_aimed_ = true;
  // Restarting the hold gives the new view its own eight seconds, so attackers that take turns
  // cannot swing the cameras at every hit.
  selected_at_ = frame.clock;
  transition_blocked_ = false;
}

void CloseupCameraState::select(const CombatShot& shot, bool landed, double clock) {
  current_ = shot;
  showing_landed_ = landed;
  releasing_ = kill_seen_ = transition_blocked_ = false;
  selected_at_ = clock;
  release_at_ = -1;
}

}  // namespace kry::render
