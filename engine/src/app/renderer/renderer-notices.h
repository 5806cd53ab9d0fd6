// What the player is told about the renderer.
#pragma once

namespace zq::app {

class Runtime;

void tell_renderer_records(Runtime&);

}  // namespace zq::app
