// Gadget text: captions on an 8-bit surface, in fonts that are made of pictures.
#pragma once

#include <string_view>
#include <vector>

#include "present/sprites/gaf-sprites.h"
#include "present/text/modern-text.h"

namespace zq::ui::frontend_renderer {

// A GUI font is a GAF file whose first sequence has a picture for each character. Where outline fonts help out, or take
// over, their letters stand on the same line.

// Reads one, so that the letters hang from the pen instead of standing on it.
present::GafStatus load_gui_font(std::vector<u8>&& file, present::GafSprites& font, present::SharedHeaders shared);
i32 gui_font_baseline(const present::GafSprites& font);  // rows below the pen
present::TextFace gui_font_face(const present::GafSprites& font);
present::FontCharacters gui_font_characters(const present::GafSprites& font);  // kept for each font
void forget_gui_font_characters();  // when other fonts may come to lie where the known ones were

struct GadgetCaption {
  const present::GafSprites* font = nullptr;  // null: the display's own font
  std::string_view text;
  bool prefer_modern = false;
  bool caption_case = false;  // spelled like other captions while the interface is in outline fonts
};

inline constexpr i32 any_width = -1;

// Leaves out what doesn't fit. Without a surface it draws on the thread's display. `light`: 0 to 31.
void draw_gadget_text(const zq::Surface* surface, const GadgetCaption& caption, i32 x, i32 y, i32 max_width, i32 light);
i32 measure_gadget_text(const GadgetCaption& caption);

i32 screen_text_size(const present::TextRun& run);  // percent: among pictures no letter is larger than they are

Rgb lit_text_color(Rgb colour, std::span<const u8> palette, i32 light);

}  // namespace zq::ui::frontend_renderer
