/*
 * Installing the hooks does nothing here; the Runtime stays unchanged.
 */
#include "app/text/modern-fonts.h"

namespace zq::app {

void install_game_text_hooks(Runtime&) {}

}  // namespace zq::app
