// The picture of the open screen, composed anew for every frame.
#pragma once

namespace zq::present::world_renderer {
struct Surface;
}

namespace zq::app {

class Runtime;

void rebuild_surface(Runtime&);  // a match draws its battlefield instead
present::world_renderer::Surface frame_without_cursor(Runtime&);

}  // namespace zq::app
