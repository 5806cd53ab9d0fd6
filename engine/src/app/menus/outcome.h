// The outcome of a match, told to the player.
#pragma once

#include <vector>

#include "base/numbers.h"

namespace zq::app {

class Runtime;

void present_match_outcome(Runtime&);
void finish_match_outcome(Runtime&);  // once the battlefield is dark
bool outcome_title_shown(const Runtime&);

// The title and the darkness over the whole canvas: red, green, blue and how opaque.
void draw_outcome_title(Runtime&, i32 width, i32 height, std::vector<u8>& pixels);

}  // namespace zq::app
