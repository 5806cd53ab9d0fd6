// Draw dialog: the picture of the settings dialog, made anew from it for each frame.
#pragma once

#include "ui/engine-settings/drawing/dialog-style.h"

namespace zq::ui::engine_settings {

struct ModRowText;

// `icon`: of the program; one that can't be drawn has a mark in its place.
void draw_dialog(frontend_renderer::Surface& surface, const frontend_renderer::Placement& placement,
                 const Dialog& dialog, const DialogFonts& fonts, const RgbaPicture& icon);

// The right side, with the open page.
void draw_section(const TextBrush& brush, const Dialog& dialog);

void draw_badge(const TextBrush& brush, const SourceRect& rect, const ModRowText& mod, bool without_mod);

}  // namespace zq::ui::engine_settings
