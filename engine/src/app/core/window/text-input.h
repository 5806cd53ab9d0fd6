// Text input: the system's keyboard and its suggestions, for whoever lets the player write.
#pragma once

#include <optional>

#include "base/geometry.h"

namespace zq::app {

class Runtime;

// `area`: where the text stands, in the frame's coordinates, so that suggestions don't cover it.
void start_text_input(Runtime&, const std::optional<Rect32>& area);
void stop_text_input(Runtime&);

}  // namespace zq::app
