#include "sim/orders/routes/wall-walk.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "sim/orders/map/spatial-state.h"

namespace zq::sim::ground_orders {

namespace passage = spatial_state::passage;

bool crossed_start_goal_axis(i32 hit_x, i32 hit_z, i32 target_x, i32 target_z, i32 x, i32 z) {
  const i32 way_x = target_x - hit_x, way_z = target_z - hit_z;
  const i32 done_x = way_x < 0 ? hit_x - x : x - hit_x, done_z = way_z < 0 ? hit_z - z : z - hit_z;
  if (done_z == 0 && done_x > 0) return done_x <= std::abs(way_x);
  return done_z > 0 && done_z <= std::abs(way_z) && done_x == std::abs(way_x);
}

namespace {

constexpr std::size_t longest_trail = 80;

struct Walker {
  i32 x = 0, z = 0;
  i32 direction = 0;
  bool at(const Walker& other) const { return x == other.x && z == other.z; }
};

// Walks straight to the target. At an obstacle two walkers go round it, one on each side, until one comes back to the
// straight way nearer to the target. They go by what is there, known or not: nobody explores a whole coast for a place
// in the sea.
class WallWalk {
 public:
  WallWalk(SearchWorker& w, bool past_units, i64 most_steps)
      : worker_(w),
        past_units_(past_units),
        end_{w.start_x, w.start_z},
        best_(w.heuristic(w.start_x, w.start_z)),
        away_(goal_cost(*w.record.goal, w.start_x, w.start_z)),
        most_steps_(std::min(i64{w.grid.width} * w.grid.height * 8 + 8, most_steps)),
        left_(most_steps_) {}

  // Where else than at the goal the unit comes nearer becomes a goal cell.
  WalkEnd run() {
    const i32 from_start = best_, rest = walk();
    if (rest != 0 && rest < from_start) worker_.at(end_.x, end_.z).cell_flags |= goal_bit;
    if (past_units_) worker_.way_past_units = std::move(trail_);
    return {rest, end_steps_};
  }

 private:
  i32 walk() {
    Walker here{worker_.start_x, worker_.start_z};
    --left_;  // also where nothing could be driven to: the unit is there, and may leave
    while (best_ != 0 && left_ > 0) {
      const i32 ahead = towards_target(here);
      Walker next = moved(here, ahead, 1);
      if (open_at(next)) {
        if (step_on(next)) return 0;
        approach(next);
        note(trail_, next);
        here = next;
      } else if (!go_round(here, ahead)) {
        return best_;
      }
      --left_;
    }
    return best_;
  }

  i32 towards_target(const Walker& w) const {
    if (w.x != worker_.target_x) return worker_.target_x < w.x ? 2 : 6;
    return worker_.target_z > w.z ? 4 : 0;
  }

  bool open_at(const Walker& w) const {
    const MovementMap& map = *worker_.record.map;
    return map.cell(w.x, w.z) != passage::closed ||
           (past_units_ && map.sampler->classify_cell(w.x, w.z) != passage::closed);
  }

  static Walker moved(const Walker& w, i32 direction, i32 way) {
    const auto i = static_cast<std::size_t>(direction & 7);
    return {w.x + way * search_direction_x[i], w.z + way * search_direction_z[i], direction & 7};
  }

  // True on a goal cell.
  bool step_on(const Walker& w) {
    SearchMapCell& cell = worker_.at(w.x, w.z);
    const bool is_goal = cell.cell_flags & goal_bit;
    cell.cell_flags |= traced_bit;
    cell.direction = static_cast<u8>(w.direction);
    worker_.mark_dirty(static_cast<u32>(&cell - worker_.grid.cells.data()));
    if (is_goal) {
      best_ = 0;
      end_ = w;
      end_steps_ = most_steps_ - left_;
    }
    return is_goal;
  }

  // A long way round is worth it only for a place that is much nearer to the goal; even more so for who is near
  // already, or he would go to and fro. Builders need each step that brings them nearer.
  void approach(const Walker& w) {
    constexpr i64 cell_cost = 18;
    const i64 worth = end_.at({worker_.start_x, worker_.start_z}) ? 2 : 4;
    const i64 away = goal_cost(*worker_.record.goal, w.x, w.z), gain = away_ - away;
    const bool small = worker_.record.goal->kind == goal_disc && gain < away;
    if (gain <= 0 || (small && (round_ - end_round_) * cell_cost > worth * gain)) return;
    end_ = w;
    end_round_ = round_;
    end_steps_ = most_steps_ - left_;
    best_ = worker_.heuristic(w.x, w.z);
    away_ = away;
  }

  // The first free way of eight, from `direction` on; `turning` and `way` tell the two sides apart.
  bool feel_along(Walker& w, i32 direction, i32 turning, i32 way) const {
    for (i32 i = 0; i < 8; ++i) {
      const Walker next = moved(w, direction + i * turning, way);
      if (!open_at(next)) continue;
      w = next;
      return true;
    }
    return false;
  }

  // Only what lies near matters, and only to who looks past units.
  void note(std::vector<u32>& trail, const Walker& w) const {
    if (past_units_ && trail.size() < longest_trail) trail.push_back(pack_cell(w.x, w.z));
  }

  // Leaves `here` where the straight way goes on. False when the walk is over.
  bool go_round(Walker& here, i32 ahead) {
    const Walker hit = here;
    const auto leaves = [&](const Walker& w) {
      return crossed_start_goal_axis(hit.x, hit.z, worker_.target_x, worker_.target_z, w.x, w.z);
    };
    const auto gets_past = [&](const Walker& w, std::vector<u32>& trail) {
      note(trail, w);
      if (step_on(w) || leaves(w)) {
        trail_ = std::move(trail);
        here = w;
        return true;
      }
      approach(w);
      return false;
    };
    Walker a{here.x, here.z, (ahead + 2) & 6}, b = a;
    std::vector<u32> trail_a = trail_, trail_b = trail_;
    for (bool first = true; --left_ > 0; first = false, ++round_) {
      const Walker old_a = a, old_b = b;
      if (!feel_along(a, a.direction - 2, 1, 1)) return false;
      if (!first && old_a.at(old_b) && a.direction == old_b.direction) return false;
      if (gets_past(a, trail_a)) return best_ != 0;
      if (!feel_along(b, b.direction + 2, -1, -1)) return false;
      if (a.at(old_b) && b.direction == a.direction) return false;
      if (gets_past(b, trail_b)) return best_ != 0;
      if (best_ == 0) return false;
    }
    return false;
  }

  SearchWorker& worker_;
  bool past_units_;  // as if nobody stood anywhere
  Walker end_;
  i32 best_;
  i64 away_, most_steps_, left_, end_steps_ = 0;
  i64 round_ = 0, end_round_ = 0;  // steps along obstacles
  std::vector<u32> trail_;         // the first cells of the way
};

}  // namespace

WalkEnd walk_along_walls(SearchWorker& worker, i64 most_steps) { return WallWalk(worker, false, most_steps).run(); }

WalkEnd walk_past_units(SearchWorker& worker) {
  u32& threshold = worker.record.map->threshold;
  const u32 kept = std::exchange(threshold, 0);
  const WalkEnd end = WallWalk(worker, true, INT64_MAX).run();
  threshold = kept;
  return end;
}

}  // namespace zq::sim::ground_orders
