// Unit playout: the units of players at other machines, moving evenly although their news arrive in bursts.
#pragma once

#include <optional>
#include <vector>

#include "present/unit-playout/clock.h"
#include "present/unit-playout/prediction.h"

namespace zq::present::unit_playout {

struct UnitPose {
  FixedVec3 position;
  u16 heading = 0;
  u16 pitch = 0, roll = 0;
  bool operator==(const UnitPose&) const = default;
};

struct Hooks {  // either may be missing
  void* context = nullptr;
  u32 (*slot_generation)(void* context, u32 unit) = nullptr;  // changes when the slot gets a new unit
  void (*unit_motion)(void* context, u32 unit, Motion& motion) = nullptr;
};

struct OwnerClock {
  bool present = false;
  i32 tick = 0;
  i64 position = 0;
  u32 rate = 0, estimate = 0;
  i64 target_offset = 0, lead = 0;
  u32 restarts = 0;
};

// For one thread: asking about a new frame is noted. Then several may ask about that frame.
class Playout {
 public:
  void reset();
  // After every step of the match. `player_ticks`: how far each player's own machine has come.
  void observe(const World& world, const std::array<i32, player_count>& player_ticks, const Hooks& hooks) noexcept;
  std::optional<UnitPose> unit_pose(u32 unit, FrameTime frame) const;  // only of players elsewhere
  OwnerClock owner(u32 player) const;

 private:
  struct Place {
    i32 tick = 0;
    UnitPose pose;
    bool cut = false;  // the unit jumped here
    bool carried = false;
  };
  struct Correction {  // of what was on the screen before the news; fades out
    f64 x = 0, y = 0, z = 0;
  };
  struct Track {
    Ring<Place, 48> places;
    u32 generation = 0;
    u16 type = 0;
    u8 owner = 0;
    bool active = false;
    Plan plan{};
    Correction correction;
    i64 correction_time = 0;
  };

  void forget_player(u8 player);
  void make_tracks(const World& world);
  void record_units(const World& world, const Hooks& hooks, u8 player, bool started);
  static bool record_unit(const World& world, const Unit& unit, u32 generation, Track& track, const Clock& clock,
                          u8 player, bool started);
  static UnitPose track_pose(const Track& track, i32 tick, i64 position);
  static bool jumps(const Place& from, const Place& to, i64 speed);
  static f64 fade(const Track& track, i64 time);

  std::array<Clock, player_count> clocks_;
  std::vector<Track> tracks_;  // by unit slot
  const World* world_ = nullptr;
  u32 slots_ = 0, observed_at_ = 0;
  bool observed_ = false;
  mutable bool frame_seen_ = false;
  mutable i64 latest_frame_ = 0;
};

}  // namespace zq::present::unit_playout
