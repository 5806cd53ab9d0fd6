// Pad glyphs: pictures of a gamepad's buttons, for prompts.
#pragma once

#include "app/core/painting/painter-text.h"
#include "ui/pad/pad-controls.h"

namespace zq::app::pad_glyphs {

using ui::pad_controls::Chord;
using ui::pad_controls::GlyphSpec;
using ui::pad_controls::GlyphStyle;
using ui::pad_controls::PadButton;

f32 glyph_width(PadButton button, GlyphStyle style, f32 height);
f32 chord_width(const Chord& chord, GlyphStyle style, f32 height);

struct GlyphPaint {
  touch_paint::Painter& painter;
  touch_paint::FontStack* fonts;  // without them letters are left out
  touch_paint::Rgba ink, face;
};
void draw_glyph(const GlyphPaint& paint, PadButton button, GlyphStyle style, const touch_paint::Area& area);
void draw_chord(const GlyphPaint& paint, const Chord& chord, GlyphStyle style, const touch_paint::Area& area);

}  // namespace zq::app::pad_glyphs
