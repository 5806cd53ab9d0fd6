// The picture of a match: battlefield, side column and bars.
#pragma once

namespace zq::app {

class Runtime;

void render_match_surface(Runtime&);

}  // namespace zq::app
