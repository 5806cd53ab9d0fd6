// The outcome of a match, told to the player, and the title of a match that is held.
#pragma once

#include <vector>

#include "base/numbers.h"

namespace zq::app {

class Runtime;

void present_match_outcome(Runtime&);
void finish_match_outcome(Runtime&);  // goes on to the end screen, unless an extension holds it back
bool outcome_title_shown(const Runtime&);

// Over the whole canvas: red, green, blue and how opaque.
void draw_outcome_title(Runtime&, i32 width, i32 height, std::vector<u8>& pixels);
bool pause_title_shown(Runtime&);  // a menu pauses a match, too, unless others go on playing
void draw_pause_title(Runtime&, i32 width, i32 height, std::vector<u8>& pixels);  // behind what is opaque there

}  // namespace zq::app
