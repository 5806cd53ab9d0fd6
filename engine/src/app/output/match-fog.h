// Fog and filtered terrain of the battlefield's picture.
#pragma once

namespace zq::app {

class Runtime;

void refresh_filtered_terrain(Runtime&);

}  // namespace zq::app
