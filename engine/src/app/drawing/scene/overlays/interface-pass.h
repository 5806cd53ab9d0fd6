// Interface pass: what is drawn over the battlefield, and beside it.
#pragma once

#include "present/world/viewport.h"

namespace zq::app {

class Runtime;
struct MatchModels;

void draw_match_interface(Runtime&, MatchModels& models, const present::world_renderer::BattlefieldViewport& view);

}  // namespace zq::app
