// The strike director: groups recent hits by place, and holds the best group long enough to be watched.
#pragma once

#include <vector>

#include "render/cameras/combat-subjects.h"

namespace kry::render {

// The strike that the cameras follow.
struct CombatShot {
  Vec3 focus{};
  float span = 0;  // the size to be framed
  std::uint64_t start_tick = 0, end_tick = 0;
  std::uint32_t damage = 0;
  std::uint32_t targets = 0;  // units that were hit
  Vec3 second_point{};        // where the attacker stands
  float focus_radius = usual_subject_radius;
  std::uint32_t id = 0;  // of the unit at the focus
  bool has_source = false, major = false, lethal = false;
  std::uint32_t source_id = 0;
  bool exchange = false;  // the unit at the focus fires back
};

class StrikeDirector {
 public:
  static constexpr std::uint64_t min_damage = 1200;  // makes a strike on `min_targets` units major
  static constexpr std::uint32_t min_targets = 2;
  static constexpr std::uint64_t heavy_damage = 2400;  // makes any strike major
  static constexpr std::uint64_t window_ticks = 30;    // for which a hit is remembered
  static constexpr std::uint64_t lead_ticks = 240;     // for which a shot outlasts its newest hit
  static constexpr std::uint64_t hold_ticks = 240;     // for which a new shot is not replaced
  static constexpr std::uint64_t lethal_hold_ticks = 120;
  static constexpr float cluster_radius = 256;
  static constexpr std::size_t most_impacts = 256;

  // Once a frame: all its hits, then `advance`. Both forget everything when time runs back.
  void observe(CombatImpact impact, std::uint8_t view_player);
  std::optional<CombatShot> advance(std::uint64_t now);
  void reset() { *this = {}; }

 private:
  CombatShot strike_at(const CombatImpact& anchor) const;
  void refresh(CombatShot next, std::uint64_t now);
  void take(const CombatShot& candidate, std::uint64_t now);
  void dwell_on_kill(std::uint64_t now);

  std::vector<CombatImpact> impacts_;
  std::optional<CombatShot> shot_;
  std::uint64_t last_tick_ = 0, hold_until_ = 0;
};

}  // namespace kry::render
