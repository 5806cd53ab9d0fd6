// The way of a front-end picture to the window.
#pragma once

namespace zq::present::world_renderer {
struct Surface;
}

namespace zq::app {

class Runtime;

// The front end's own picture, unless another is given; that one fills the window.
void present_front_end(Runtime&, const present::world_renderer::Surface* picture = nullptr);

}  // namespace zq::app
