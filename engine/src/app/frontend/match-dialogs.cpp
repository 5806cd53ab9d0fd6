#include "app/frontend/match-dialogs.h"

namespace zq::app {

bool draw_match_dialogs(Runtime&, i32, i32, std::vector<u8>&) { return false; }

}  // namespace zq::app
