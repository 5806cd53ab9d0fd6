// Gadget renderer: draws the layouts of a gadget panel on the thread's 8-bit display, with the art of its host.
#pragma once

#include <string>

#include "present/sprites/gaf-sprites.h"
#include "ui/gadgets/gadget-panel.h"

namespace zq::ui::gadget_render {

using gui_input::GadgetPanel;

struct GadgetRenderer {
  void* user = nullptr;  // the first argument of both
  // Null when there is no such file. What they answer stays the host's, and must outlive the layouts that use it.
  present::GafSprites* (*load_gaf)(void* user, const std::string& path) = nullptr;
  const u8* (*load_file)(void* user, const std::string& path) = nullptr;  // its bytes
};

void bind_renderer(GadgetPanel& panel, GadgetRenderer& renderer);

// From the panel's folder; the ending follows by itself.
present::GafSprites* load_panel_gaf(GadgetRenderer& renderer, const GadgetPanel& panel, std::string_view name);
// In which panels and gadgets look for what they have no art of their own for. A missing file changes nothing.
void load_common_gaf(GadgetRenderer& renderer, GadgetPanel& panel, std::string_view name);

// --- Texts in the panel's current font ---

inline const present::GafSprites* font_of(const GadgetPanel& panel) { return panel.fonts[GadgetPanel::current_font]; }
i32 text_width(const GadgetPanel& panel, std::string_view text);
i32 text_height(const GadgetPanel& panel);
// `light`: 0 to 31.
void draw_text(const GadgetPanel& panel, const Surface* surface, std::string_view text, i32 x, i32 y, i32 max_width,
               i32 light);
// Lines end at spaces and at carriage returns. Answers the y below the last one.
i32 draw_wrapped_text(const GadgetPanel& panel, const Surface* surface, std::string_view text, i32 x, i32 y, i32 width,
                      i32 height, i32 light);
void set_font_colour(u8 colour);  // of the fonts that have none of their own

}  // namespace zq::ui::gadget_render
