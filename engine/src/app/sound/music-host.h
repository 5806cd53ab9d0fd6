// Music of menus and matches.
#pragma once

namespace zq::app {

class Runtime;

void step_music(Runtime&);
void park_music_while_inactive(Runtime&);

}  // namespace zq::app
