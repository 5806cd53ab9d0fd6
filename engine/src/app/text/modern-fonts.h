// Scalable fonts for the game's texts.
#pragma once

namespace zq::app {

class Runtime;

void install_game_text_hooks(Runtime&);

}  // namespace zq::app
