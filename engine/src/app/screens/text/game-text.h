// Game text: tells all that draws texts how this program wants them, and lends it the outline fonts.
#pragma once

#include <string>
#include <string_view>

#include "present/text/game-text.h"

namespace zq::app {

class Runtime;

struct TextHooks {
  void* installed_for = nullptr;
  bool classic_text = false;  // the game's own letters even with a pack of pictures, as checks want them

  TextHooks() = default;
  TextHooks(const TextHooks&) = delete;
  TextHooks& operator=(const TextHooks&) = delete;
  ~TextHooks();  // takes the hooks back, unless another program has put its own there
};

void install_game_text_hooks(Runtime&);
bool modern_interface_typography(const Runtime&);  // with a pack of pictures, all texts use outline fonts
present::GameTextSettings game_text_settings(Runtime&);
bool game_text_utf8(const Runtime&);  // a mod says so; else its texts are in the game's code page
std::string typed_game_text(Runtime&, std::string_view text);  // from UTF-8, as the player typed it

}  // namespace zq::app
