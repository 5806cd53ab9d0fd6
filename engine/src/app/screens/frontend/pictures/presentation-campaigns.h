// High-resolution screens of campaigns: the choice of a side, and briefings over pictures of their own.
#pragma once

#include <span>

#include "ui/frontend-renderer/screen-resources.h"

namespace zq::ui::frontend_renderer {
class PresentationFrame;
}

namespace zq::app {

class Runtime;

void prepare_presentation_campaign(Runtime&);  // while its screen is entered
void prepare_presentation_briefing(Runtime&);  // of the mission that is bound
bool has_presentation_briefing(Runtime&);      // would there be one?

// Both are for the screen that is open; null and false when it's another, or one of the game's own.
ui::frontend_renderer::PresentationFrame* presentation_campaign_frame(Runtime&);
bool draw_presentation_campaign(Runtime&, std::span<const ui::frontend_renderer::ButtonPresentation> buttons);

}  // namespace zq::app
