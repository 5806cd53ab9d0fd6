// What the menus of the front end ask of their widgets.
#pragma once

namespace zq::app {

class Runtime;

void load_logo_textures(Runtime&);

}  // namespace zq::app
