// Software layers: what the processor has drawn goes to the window.
#pragma once

#include "base/numbers.h"

namespace zq::present::world_renderer {
struct Surface;
}

namespace zq::app {

class Runtime;

// The front end's own picture, unless another is given; that one fills the window.
void present_front_end(Runtime&, const present::world_renderer::Surface* picture = nullptr);

// Nothing while the match has not been drawn: the last frame stays.
void present_match_layers(Runtime&);
// Whatever drew the battlefield: panels, dialogs and pointer come over it, and the frame shows.
void finish_match_layers(Runtime&, bool dialogs, u64 upload_began_ns);

// Gives the finished frame to whoever asked for it, before it is shown.
void capture_render_target(Runtime&);
void read_render_target(Runtime&, present::world_renderer::Surface* target);  // null: does nothing
// `call` names the step where it fails; `began_ns` is when the presenting began.
void show_frame(Runtime&, const char* call, u64 began_ns);

}  // namespace zq::app
