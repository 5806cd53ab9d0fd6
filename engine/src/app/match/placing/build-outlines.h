// Build outlines: frames on the ground where buildings are about to be placed, and the way in which they face.
#pragma once

#include "present/world/viewport.h"

namespace zq::sim::match_runtime {
class Match;
}

namespace zq::app {

class Runtime;
struct CommandState;
struct PendingBuildSite;

void draw_build_outlines(Runtime&, present::world_renderer::Surface& surface,
                         const present::world_renderer::BattlefieldViewport& view);

bool earns_nothing(const sim::match_runtime::Match&, const CommandState&,
                   const PendingBuildSite& site);  // a drill, where there is no metal
i32 build_site_outline_width(f32 zoom);            // pixels

}  // namespace zq::app
