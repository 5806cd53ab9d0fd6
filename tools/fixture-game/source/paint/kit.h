// The look of the interface: flat panels, buttons and troughs with a thin line around them, painted at any size.
#pragma once

#include <vector>

#include "files/gaf-file.h"
#include "paint/canvas.h"

namespace fixture {

enum class ButtonFace { normal, pressed, greyed };

// Everything of a side is tinted with its colour a little.
struct Theme {
  Colour light = rgb(0x9DB0C2), face = rgb(0x4C5B6B), deep = rgb(0x2C3641), dark = rgb(0x14191F), glow = rgb(0xFFC42E);
  // Grounds are entries of the palette, or they would be dotted.
  Colour well = rgb(0x0E131B), ground = rgb(0x14181E), raised = rgb(0x1E252D);
};
const Theme& theme_of(bool core);
inline const Theme& common_theme() { return theme_of(false); }

Canvas plain(int width, int height, const Theme& theme = common_theme());  // without the line
Canvas panel(int width, int height, const Theme& theme = common_theme());
Canvas trough(int width, int height, const Theme& theme = common_theme());  // a dark field
Canvas button(int width, int height, ButtonFace face, const Theme& theme = common_theme());

// A sequence of whole pictures, brought to the palette.
GafSequence pictures(const std::string& name, const std::vector<Canvas>& canvases);

// The sign of a side. ARM: a rising wing. CORE: a closed ring.
void draw_emblem(Canvas& canvas, bool core, float x, float y, float size, Colour colour);

// The corners, edges and middle of a picture of 3 x 3 equal squares, in reading order.
std::vector<Canvas> nine(const Canvas& picture);

}  // namespace fixture
