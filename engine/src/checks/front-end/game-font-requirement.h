// Proof that a screen in the game's own letters looks the same whatever the player has set for outline fonts.
#pragma once

#include <functional>
#include <string_view>

namespace zq::app {

class Runtime;

// `draw` draws the screen into the front end's frame; `name` begins each line. Throws when the pictures differ.
void require_game_fonts(Runtime&, std::string_view name, const std::function<void()>& draw);

}  // namespace zq::app
