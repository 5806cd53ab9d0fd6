// Self-checks of the director. Each films a skirmish, and throws std::runtime_error at the first thing that is wrong.
#pragma once

#include "app/match/view/camera/match-camera.h"

namespace zq::app {

void check_director_view(Runtime&);    // its frames and sounds, and that filming leaves the match alone
void check_director_render(Runtime&);  // the files of a render, whole and of one chunk

// The skirmish of both, with two small armies. Answers where on the map's picture they meet.
MapPoint start_director_skirmish(Runtime&);

}  // namespace zq::app
