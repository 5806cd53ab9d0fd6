#include "app/scene/match-scene.h"

namespace zq::app {

void render_match_surface(Runtime&) {}

}  // namespace zq::app
