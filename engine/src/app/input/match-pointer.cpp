#include "app/input/match-pointer.h"

namespace zq::app {

bool take_match_pointer(Runtime&, const SDL_Event&) { return false; }

}  // namespace zq::app
