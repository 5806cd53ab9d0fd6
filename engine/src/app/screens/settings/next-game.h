// The next game: what the menus have settled for it. An extension with menus of its own may keep that record.
#pragma once

#include "base/numbers.h"

namespace zq::app {

class Runtime;

u16& next_game_unit_limit(Runtime&);  // of one player, 0 for none yet; throws when the extension fails

}  // namespace zq::app
