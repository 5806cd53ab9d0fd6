// The skirmish that checks look at: from the main menu into a match as the options want it shown, and back.
#pragma once

namespace zq::app {

class Runtime;

void start_skirmish_view(Runtime&);
void leave_for_main_menu(Runtime&);  // without the screens at the end of a match

}  // namespace zq::app
