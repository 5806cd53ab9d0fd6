// The sounds of a match on their way to the device: units that speak, effects in their places, music.
#pragma once

#include <string>

#include "audio/routing-probe.h"
#include "checks/reports.h"
#include "data/unit-announcements.h"

namespace zq::app {

class Runtime;

inline constexpr u32 mix_wait = 60'000;  // milliseconds

inline constexpr Requirement require{"audio routing check: "};
void silence_routes(Runtime&);
bool is_effect(const audio::routing_probe::Start& start, const std::string& resource);

// Starts a skirmish, whose first unit of the player speaks and is hit.
class MatchRoutes {
 public:
  explicit MatchRoutes(Runtime& runtime);

  void check_responses();
  std::string battle_sound();  // the resource of what the speaker's weapon hits with
  void check_placed_effects();
  void check_music();

 private:
  struct Effect {
    const char* label;
    i32 offset;          // of the speaker from the middle of the view, to the left
    bool twice = false;  // once from each side
  };
  audio::routing_probe::Phase play_effect(const Effect& effect);
  void look_away();
  void enqueue(data::UnitAnnouncementCategory);

  Runtime& runtime_;
  u16 speaker_ = 0;
  std::string hit_sound_;  // as the weapon names it
};

}  // namespace zq::app
