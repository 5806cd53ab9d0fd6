// Bitmap text: the game's own fonts of one bit a pixel, and the choice between them and outline fonts.
#pragma once

#include "present/surface.h"

namespace zq::present {

// The colours, and the font below, belong to the thread's display.
void set_text_colors(i32 foreground, i32 background);  // -1 leaves one as it is
void set_text_transparent(i32 colour);                 // is never written
i32 text_transparent();

// A font is the bytes of an FNT file.
void set_active_font(const u8* font);  // null is ignored
const u8* active_font();
i32 active_font_height();
inline i32 font_height(const u8* font) { return font[0]; }

i32 measure_text_width(const u8* font, const char* text);  // up to its end or a new line
// The text must lie inside the pixels.
void draw_font_text(u8* pixels, i32 pitch, const u8* font, const char* text, i32 x, i32 y, u8 foreground, u8 background,
                    u8 transparent);

// Without a surface on the thread's display. What is wider than `max_width` loses its end (-1: no limit); what crosses
// the clip rectangle isn't drawn at all.
void draw_text(const Surface* surface, const char* text, i32 x, i32 y, i32 max_width);

}  // namespace zq::present
