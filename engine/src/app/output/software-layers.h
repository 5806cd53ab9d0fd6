// Software layers: what the processor has drawn goes to the window.
#pragma once

namespace zq::present::world_renderer {
struct Surface;
}

namespace zq::app {

class Runtime;

// The front end's own picture, unless another is given; that one fills the window.
void present_front_end(Runtime&, const present::world_renderer::Surface* picture = nullptr);

// Gives the finished frame to whoever asked for it, before it is shown.
void capture_render_target(Runtime&);

}  // namespace zq::app
