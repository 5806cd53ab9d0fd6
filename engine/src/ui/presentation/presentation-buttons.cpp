/*
 * Draws a button with its keycap, arrow and caption, and supplies the state and key for it.
 * presentation_of looks up a gadget's live entry, and its result, null included, can go straight
 * into presentation_state and presentation_key, which then fall back on the layout's fields.
 */
#include "ui/presentation/presentation-buttons.h"

#include <algorithm>

#include "base/ascii.h"

namespace zq::ui::frontend_renderer {

void draw_presentation_button(Surface& surface, FontStack& fonts, OutputSize output, const PresentationButton& button) {
  const auto size = [&](i32 length) { return presentation_pixel_size(length, output); };
  const SourceRect& g = button.rect;
  const Colour ink = draw_presentation_control(surface, g, button.role, button.state, output);
  // Moves left past the keycap, so that arrow and caption keep clear of it.
  i32 right = g.x + g.width - size(8);
  if (button.key >= 32 && button.key <= 126) {
    right = draw_presentation_keycap(surface, fonts, button.key, right, g.y + g.height / 2, size(12),
                                     button.state.disabled, g) -
            size(4);
  }
  if (button.onward) {
    draw_presentation_arrow(surface, {right - size(8), g.y, size(8), g.height}, PresentationArrow::right,
                            button.state.disabled ? presentation_style::ink_disabled : *button.onward);
  }
  const bool small = button.role == PresentationRole::minor;
  const i32 left = g.x + size(small ? 8 : 12), room = std::max(right - left, 0), least = size(small ? 7 : 8);
  // Shrinks the caption a pixel at a time until it fits, from 11 units down to 8, or from 8 to 7
  // on a minor button. If it is still too long at the least size, the clip rect cuts it.
  i32 letters = size(small ? 8 : 11);
  while (letters > least && measure_presentation_line(fonts, button.caption, letters, Weight::bold) > room) --letters;
  draw_presentation_line(surface, fonts,
                         {button.caption,
                          left,
                          presentation_centred_baseline(g, letters),
                          letters,
                          ink,
                          Weight::bold,
                          {left, g.y, room, g.height}});
}

// The result points into `buttons` and is valid only as long as that array is; the first match
// wins.
const ButtonPresentation* presentation_of(std::span<const ButtonPresentation> buttons, std::string_view gadget) {
  const auto found =
      std::ranges::find_if(buttons, [&](const auto& shown) { return base::same_letters(shown.gadget, gadget); });
  return found == buttons.end() ? nullptr : &*found;
}

PresentationControlState presentation_state(const gui_layout::Gadget& gadget, const ButtonPresentation* shown) {
  // The live entry replaces the layout's state entirely. A hidden button sets none of the three
  // condition flags, so hiding it is up to the caller.
  if (shown) {
    return {shown->condition == ButtonCondition::greyed, shown->condition == ButtonCondition::hovered,
            shown->condition == ButtonCondition::pressed, shown->focused};
  }
  const auto* button = std::get_if<gui_layout::ButtonFields>(&gadget.fields);
  return {button && button->grayedout, false, button && button->status != 0, false};
}

// 0 means no key, either live or in the layout, and draw_presentation_button then draws no keycap.
u8 presentation_key(const gui_layout::Gadget& gadget, const ButtonPresentation* shown) {
  if (shown && shown->quick_key) return shown->quick_key;
  const auto* button = std::get_if<gui_layout::ButtonFields>(&gadget.fields);
  return button ? button->quickkey : u8{0};
}

}  // namespace zq::ui::frontend_renderer
