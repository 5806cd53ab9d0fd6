// Build tool: places buildings under the pointer, one at a time or in lines and rings.
#pragma once

#include "app/match/placing/build-facing.h"
#include "app/match/placing/build-lines.h"
#include "sim/match-runtime/legacy-records.h"

union SDL_Event;

namespace zq::app {

class Runtime;

struct PendingBuildSite {
  FixedVec3 position;          // the middle of the footprint
  i32 cell_x = 0, cell_z = 0;  // its first plot
  i32 width = 0, depth = 0;    // plots, as it is turned
  bool buildable = false;
  bool kickout = false;  // units stand there that have to move away
};

// Lines and rings are laid while the player holds a key.
struct BuildToolState {
  bool line_active = false, ring_active = false;
  u16 ring_unit = 0;  // which the ring goes round
  WorldPoint line_start, line_end;
  i32 gap = 0;                      // free plots between neighbours
  Plots footprint;                  // of the building
  BuildLine line;                   // as laid last; of a ring, its slots only
  std::optional<FixedVec3> corner;  // the last building that was ordered, where the next line begins
  BuildFacing facing = {};          // as the player chose it
};

bool placing_building(Runtime&);                                   // a building is to be placed by the next click
bool builds_pending(const World&, const CommandState&, u16 unit);  // it can build that

std::optional<FixedVec3> build_cursor_point(Runtime&, f32 x, f32 y);  // canvas pixels
std::optional<PendingBuildSite> pending_build_site(Runtime&, const FixedVec3& point);
std::optional<PendingBuildSite> build_site_under(Runtime&, f32 x, f32 y);
std::optional<PendingBuildSite> build_site_shown(Runtime&, f32 x, f32 y);  // the same, moved onto what lies near
Plots pending_build_footprint(Runtime&);

bool place_pending_build(Runtime&, f32 x, f32 y);
void place_pending_build_at(Runtime&, const FixedVec3& point, bool queued);

// While the player holds the key for lines and rings.
bool build_tool_click(Runtime&, f32 x, f32 y);
void build_tool_motion(Runtime&, f32 x, f32 y);
void lay_build_tool(Runtime&);
bool handle_build_tool_key(Runtime&, const SDL_Event& event);  // true when it took the event

}  // namespace zq::app
