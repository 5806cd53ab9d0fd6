// The end of a match in high resolution, where the player has it.
#pragma once

#include <memory>
#include <span>
#include <string>

#include "ui/frontend-renderer/screen-resources.h"
#include "ui/presentation/presentation-frame.h"

namespace zq::app {

class Runtime;

struct EndPresentation {
  std::unique_ptr<ui::frontend_renderer::FontStack> fonts;
  ui::frontend_renderer::PresentationFrame frame;
  std::string key;  // of what `frame` shows
};

bool end_presentation_enabled(Runtime&);
bool end_presentation_shown(Runtime&);  // it has been drawn
// False on other screens, and as long as the end isn't told yet. Throws without fonts.
bool draw_end_presentation(Runtime&, std::span<const ui::frontend_renderer::ButtonPresentation> buttons,
                           std::span<const ui::frontend_renderer::ListPresentation> lists);

}  // namespace zq::app
