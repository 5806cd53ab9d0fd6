// The layers of a match as one flat picture, for runs without a window and for whoever keeps a picture of it.
#pragma once

namespace zq::present::world_renderer {
struct Surface;
}

namespace zq::app {

class Runtime;

// Column, bars, battlefield and panel. Black where there is no match.
void compose_match_layers(Runtime&, present::world_renderer::Surface& out);
// With gamma and dialogs: what the window would show.
void compose_match_frame(Runtime&, present::world_renderer::Surface& out);
// The same, as the processor alone draws it, whatever share of the last frame the graphics card had.
present::world_renderer::Surface match_frame_to_keep(Runtime&);

// Only these, as far as `out` reaches. It keeps its size.
void compose_column_and_bars(Runtime&, present::world_renderer::Surface& out);

}  // namespace zq::app
