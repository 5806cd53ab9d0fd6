// Dialog fonts: the two fonts of the settings dialog and its messages, and texts written in them.
#pragma once

#include <string_view>

#include "present/text/game-text.h"
#include "ui/engine-settings/dialog/hints.h"
#include "ui/frontend-renderer/placement-drawing.h"

namespace zq {
class AssetStore;
}

namespace zq::ui::engine_settings {

enum class DialogFont : u8 { regular, small };

// The game's own bitmap fonts. Outline fonts write what these lack, and everything while the interface uses them.
struct DialogFonts {
  frontend_renderer::TextFont regular, small;
  present::FontCharacters regular_characters, small_characters;
};
DialogFonts load_dialog_fonts(const AssetStore& assets);  // throws std::runtime_error that says what is missing

i32 dialog_text_width(const DialogFonts& fonts, DialogFont font, std::string_view text);
// Without fonts (null) every character counts 7 pixels.
TextWidth width_in(const DialogFonts* fonts, DialogFont font);

// For the time of one frame.
struct TextBrush {
  frontend_renderer::Surface& surface;
  const frontend_renderer::Placement& placement;
  const DialogFonts& fonts;
};

enum class Align : u8 { left, centre, right };
enum class Wording : u8 {
  as_it_is,
  caption,   // written as the interface writes captions
  interface  // translated, and then as a caption
};
struct BoxedText {
  DialogFont font = DialogFont::small;
  Align align = Align::left;
  i32 letter_spacing = 0;  // pixels
  Wording wording = Wording::interface;
};
// One line, in the middle of the box's height.
void draw_boxed_text(const TextBrush& brush, std::string_view text, const frontend_renderer::SourceRect& box,
                     const frontend_renderer::Colour& colour, const BoxedText& how = {});
// How wide such a text is drawn.
i32 boxed_text_width(const TextBrush& brush, std::string_view text, const BoxedText& how);

}  // namespace zq::ui::engine_settings
