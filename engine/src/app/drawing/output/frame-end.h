// The end of a frame: whoever asked for it gets a copy, and it shows.
#pragma once

#include "base/numbers.h"

struct SDL_Renderer;
namespace zq::present::world_renderer {
struct Surface;
}

namespace zq::app {

class Runtime;
struct OutputLayers;
struct RenderRun;

// Gives the finished frame to whoever asked for it, before it is shown.
void capture_render_target(Runtime&);
void read_render_target(const OutputLayers&, const RenderRun*, SDL_Renderer*,
                        present::world_renderer::Surface* target);  // null: does nothing
// `call` names the step where it fails; `began_ns` is when the presenting began.
void show_frame(Runtime&, const char* call, u64 began_ns);

}  // namespace zq::app
