// Stage direction: the units of a stage file in their groups, the orders to these, and the lines that wait for a tick.
#pragma once

#include <array>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "app/match/view/camera/match-camera.h"
#include "app/outside/stage/destruction-observer.h"
#include "app/outside/stage/stage-lines.h"
#include "sim/match-runtime/legacy-records.h"

namespace zq::app {

struct StageState {
  struct Member {
    u16 unit = 0, type = 0;
    u8 player = 0;
  };
  struct TimedLine {
    u32 tick = 0;
    StageLine line;
  };

  std::array<std::optional<MapPoint>, player_count> starts;  // of each player's first unit
  u16 current_unit = 0;                                      // placed last, 0 for none
  std::string current_group;                                 // empty: none
  std::map<std::string, std::vector<Member>> groups;
  std::vector<TimedLine> timed;  // by tick, then in the order in which they were kept
  std::optional<DestructionObserver> destruction;
};

StageState& stage_state(Runtime&);
void begin_stage_state(Runtime&);  // forgets the stage before

// False when the line was kept for later; else reads the action that follows.
bool take_stage_tick(const StageCall& call, const StageLine& line, std::string& action);
void run_due_stage_lines(Runtime&);  // before a tick, whose number the clock already shows

// False for words that are no direction.
bool run_stage_direction(const StageCall& call, const std::string& action);

// --- For all lines that place units ---

struct StageUnit {
  u8 player = 0;
  u16 type = 0;
  MapPoint at;           // whole map units
  u8 quarter_turns = 0;  // from south
};
u16 stage_type(const StageCall& call, const std::string& name);
void check_stage_player(const StageCall& call, i32 player);
FixedVec3 stage_ground_point(Runtime&, MapPoint at);
void spawn_stage_unit(const StageCall& call, const StageUnit& unit, const std::string& type_name);

}  // namespace zq::app
