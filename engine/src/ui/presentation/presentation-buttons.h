// Presentation buttons: controls with their caption and the key that presses them, on screens of high resolution.
#pragma once

#include "ui/frontend-renderer/screen-resources.h"
#include "ui/presentation/presentation-style.h"

namespace zq::ui::frontend_renderer {

struct PresentationButton {
  SourceRect rect;  // in pixels of the output
  PresentationRole role = PresentationRole::secondary;
  PresentationControlState state;
  std::string_view caption;
  u8 key = 0;                      // 0: none is shown
  const Colour* onward = nullptr;  // a small line that leads on, with an arrow of that colour
};
void draw_presentation_button(Surface& surface, FontStack& fonts, OutputSize output, const PresentationButton& button);

// What is told of a gadget; null when it's nothing.
const ButtonPresentation* presentation_of(std::span<const ButtonPresentation> buttons, std::string_view gadget);
// `shown` may be null.
PresentationControlState presentation_state(const gui_layout::Gadget& gadget, const ButtonPresentation* shown);
u8 presentation_key(const gui_layout::Gadget& gadget, const ButtonPresentation* shown);

}  // namespace zq::ui::frontend_renderer
