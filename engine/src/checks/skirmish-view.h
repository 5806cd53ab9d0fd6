// The skirmish that checks look at: from the main menu into a match as the options want it shown, and back.
#pragma once

namespace zq::app {

class Runtime;

void start_skirmish_view(Runtime&);
void leave_for_main_menu(Runtime&);  // out of the match, if there is one, without the screens at its end

}  // namespace zq::app
