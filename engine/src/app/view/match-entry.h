// Entering and leaving the view of a match.
#pragma once

namespace zq::app {

class Runtime;

void enter_match_view(Runtime&);
void leave_match(Runtime&);

}  // namespace zq::app
