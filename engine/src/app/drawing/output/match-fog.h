// Match fog: what the viewing player has never seen, or does not see now, laid over the battlefield.
#pragma once

#include "present/world/fog-grid.h"

namespace zq::present::world_renderer {
struct BattlefieldViewport;
}

namespace zq::app {

class Runtime;

enum class FogOverride : u8 { as_played, on, off };

struct MatchFog {
  present::world_renderer::FogTileSet tiles;
  present::world_renderer::FogShading shading;
  FogOverride forced = FogOverride::as_played;  // no command sets it: they change the rules
};

MatchFog& match_fog(Runtime&);
present::world_renderer::FogOptions match_fog_options(Runtime&);

// `view` tells where the surface shows which piece of the map.
void apply_match_fog(Runtime&, present::world_renderer::Surface& surface,
                     const present::world_renderer::BattlefieldViewport& view);

}  // namespace zq::app
