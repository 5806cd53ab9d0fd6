// Match layers check: all that is drawn over the battlefield reaches the picture, and the window shows that picture.
#pragma once

#include <filesystem>
#include <functional>

#include "checks/frames/frame-comparison.h"

namespace zq::app {

class Runtime;

// All of them throw std::runtime_error with the first thing that is wrong.

void check_match_layers(Runtime&);  // starts its own skirmish, and ends it
void check_loading_sink(Runtime&);  // the loading screen's 8-bit frame reaches the window unchanged

// These need a running skirmish, and put back what they change. `draw` answers the match as it is now.
using DrawMatch = std::function<FramePicture()>;
void check_match_overlays(Runtime&, const DrawMatch& draw, const std::filesystem::path& snapshot);
void check_selection_visuals(Runtime&, const DrawMatch& draw);  // leaves two more units
void check_composed_frame(Runtime&);                            // the overlays, without a window and at an odd size

}  // namespace zq::app
