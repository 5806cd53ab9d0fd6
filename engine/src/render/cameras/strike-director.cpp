/*
 * Remembers the recent hits that involve the viewed player and holds one group of them as the shot
 * to follow. Each frame's hits go in first; the advance then drops stale ones, ends or prolongs
 * the held shot, and after the hold lets the best group around another unit take over. The hit
 * list, the shot, the last tick and the end of the hold are shared state, and a tick that runs
 * back clears them together.
 */
#include "render/cameras/strike-director.h"

#include <limits>

namespace kry::render {
namespace {

// A kill before all else, and of two kills the later; then a major strike, then the later, then the heavier.
bool outranks(const CombatShot& candidate, const std::optional<CombatShot>& holder) {
  if (!holder) return true;
  if (candidate.lethal != holder->lethal) return candidate.lethal;
  const bool same_tick = candidate.start_tick == holder->start_tick;
  // The two agree on `lethal` here, so between kills a major strike counts only within the same
  // tick.
  if (candidate.major != holder->major && (same_tick || !candidate.lethal)) return candidate.major;
  // On a full tie the candidate wins, so the hit that was added last is preferred.
  return same_tick ? candidate.damage >= holder->damage : candidate.start_tick > holder->start_tick;
}

void date(CombatShot& shot, std::uint64_t tick) {
  shot.start_tick = tick;
  shot.end_tick = tick + StrikeDirector::lead_ticks;
}

}  // namespace

void StrikeDirector::observe(CombatImpact impact, std::uint8_t view_player) {
  if (!impact.damage || !impact.id || !impact.in_sight || !impact.hit || !finite(impact.point)) return;
  if (impact.source_player == impact.target_player) return;
  if (view_player != impact.source_player && view_player != impact.target_player) return;
  if (impact.tick < last_tick_) reset();
  // This bound also protects the fixed array of ids in `strike_at`, which has room for just as
  // many hits.
  if (impacts_.size() == most_impacts) impacts_.erase(impacts_.begin());
  impact.radius = clamped_radius(impact.radius);
  if (!finite(impact.source_point)) impact.has_source = false;
  if (!impact.has_source) impact.source_id = 0;
  impacts_.push_back(impact);
}

std::optional<CombatShot> StrikeDirector::advance(std::uint64_t now) {
  if (now < last_tick_) reset();
  last_tick_ = now;
  // Later ticks are ruled out first, because the unsigned subtraction would wrap for them. A hit
  // exactly 30 ticks old still stays.
  std::erase_if(impacts_, [now](const CombatImpact& hit) { return hit.tick > now || now - hit.tick > window_ticks; });
  if (shot_ && now >= shot_->end_tick) shot_.reset();

  // Hits on the shot's own target prolong it; all others compete to follow it.
  const CombatImpact* continuation = nullptr;
  for (const CombatImpact& hit : impacts_)
    if (shot_ && hit.id == shot_->id && (!continuation || hit.tick >= continuation->tick)) continuation = &hit;
  if (continuation && continuation->tick >= shot_->start_tick) {
    CombatShot next = strike_at(*continuation);
    // `strike_at` may date the strike by a newer hit on a neighbour. The target's own hit counts
    // here: one at tick 100 lets the shot last until 340, whatever lands beside it.
    date(next, continuation->tick);
    refresh(next, now);
  }
  if (shot_ && now < hold_until_) return shot_;

  std::optional<CombatShot> best;
  for (const CombatImpact& hit : impacts_) {
    if (shot_ && hit.id == shot_->id) continue;
    if (const CombatShot candidate = strike_at(hit); outranks(candidate, best)) best = candidate;
  }
  if (best) take(*best, now);
  return shot_;
}

CombatShot StrikeDirector::strike_at(const CombatImpact& anchor) const {
  std::array<std::uint32_t, most_impacts> ids;
  auto ids_end = ids.begin();
  std::uint64_t damage = 0, newest = anchor.tick;
  float spread = 0;
  for (const CombatImpact& hit : impacts_) {
    const float distance = length(Vec3{hit.point.x - anchor.point.x, 0, hit.point.z - anchor.point.z});
    if (!(distance <= cluster_radius)) continue;
    *ids_end++ = hit.id;
    damage += hit.damage;
    spread = std::max(spread, distance);
    // A kill keeps its own tick, so later hits nearby cannot make it pass for a newer kill.
    if (!anchor.lethal) newest = std::max(newest, hit.tick);
  }
  std::sort(ids.begin(), ids_end);
  const auto targets = static_cast<std::uint32_t>(std::unique(ids.begin(), ids_end) - ids.begin());
  // Two units hit for 1300 in all make a major strike, while a single unit needs 2400. A spread of
  // 100 around a radius of 20 gives a span of 240.
  CombatShot shot{
      .focus = anchor.point,
      .span = 2 * (spread + anchor.radius),
      .damage = static_cast<std::uint32_t>(std::min<std::uint64_t>(damage, std::numeric_limits<std::uint32_t>::max())),
      .targets = targets,
      .second_point = anchor.source_point,
      .focus_radius = anchor.radius,
      .id = anchor.id,
      .has_source = anchor.has_source,
      .major = damage >= min_damage && (targets >= min_targets || damage >= heavy_damage),
      .lethal = anchor.lethal,
      .source_id = anchor.source_id};
  date(shot, newest);
  return shot;
}

void StrikeDirector::refresh(CombatShot next, std::uint64_t now) {
  // Must be read before `lethal` is merged below and `shot_` is overwritten. The caller makes sure
  // that there is a shot.
  const bool new_kill = next.lethal && !shot_->lethal;
  next.major |= shot_->major;
  next.lethal |= shot_->lethal;
  next.end_tick = std::max(next.end_tick, shot_->end_tick);
  shot_ = next;
  if (new_kill) dwell_on_kill(now);
}

void StrikeDirector::take(const CombatShot& candidate, std::uint64_t now) {
  shot_ = candidate;
  hold_until_ = now + hold_ticks;
  if (candidate.lethal) dwell_on_kill(now);
}

// Both times can only grow. A shot taken at tick 1000 is held until 1240; a kill that joins it at
// 1200 moves the hold to 1320.
void StrikeDirector::dwell_on_kill(std::uint64_t now) {
  shot_->end_tick = std::max(shot_->end_tick, now + lethal_hold_ticks);
  hold_until_ = std::max(hold_until_, now + lethal_hold_ticks);
}

}  // namespace kry::render
