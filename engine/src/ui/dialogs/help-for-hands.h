// Help for hands: the first pages of the help for who plays with a gamepad or with fingers.
#pragma once

#include "ui/dialogs/help-lines.h"
#include "ui/pad/pad-controls.h"

namespace zq::ui::frontend_dialogs {

std::vector<HelpLine> help_for_pads(const pad_controls::MapContext& map, pad_controls::GlyphStyle style);
std::vector<HelpLine> help_for_fingers();

}  // namespace zq::ui::frontend_dialogs
