// Dialog layout: every text and control that the settings dialog shows, for those who use it without looking.
#pragma once

#include <string>
#include <vector>

#include "ui/engine-settings/dialog/dialog-geometry.h"
#include "ui/engine-settings/drawing/dialog-fonts.h"

namespace zq::ui::engine_settings {

struct LayoutPart {
  SourceRect rect;
  std::string text;  // in the interface's language; empty for a bare control
  DialogFont font = DialogFont::regular;
  i32 letter_spacing = 0;
  i32 control = control::none;  // that a press in the rectangle reaches
};

// Parts that aren't wholly visible are left out. Without fonts texts are measured by their characters.
std::vector<LayoutPart> dialog_layout(const Dialog& dialog, const DialogFonts* fonts);

}  // namespace zq::ui::engine_settings
