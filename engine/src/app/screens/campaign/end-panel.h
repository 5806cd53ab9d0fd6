// The panel at the end of a match: the campaign's missions, the difficulty, and the way on.
#pragma once

#include <string>

namespace zq::app {

class Runtime;
struct FrontendView;

void hide_end_panel(FrontendView&);
void open_end_panel(Runtime&);
void activate_end_panel_default(Runtime&);  // what Enter does: on with the campaign, else back to the main menu
void click_end_panel(Runtime&, const std::string& gadget);

}  // namespace zq::app
