// Modern fonts: outline fonts for what the game's own can't write, drawn once and kept.
#pragma once

#include <memory>
#include <string_view>

#include "present/text/modern-text.h"

namespace zq::app {

// One set of fonts for the whole process, opened when it is first asked for.
bool modern_fonts_open();

i32 face_base_size(present::TextFace face);  // pixels
// Null without fonts, and for a text that they can't draw. `smooth` gives it grey edges.
std::shared_ptr<const present::TextMask> modern_text_mask(std::string_view text, present::TextFace face, i32 pixel_size,
                                                          bool smooth);

}  // namespace zq::app
