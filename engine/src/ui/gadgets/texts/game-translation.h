// Texts of gadgets in the game's own table of translations.
#pragma once

#include "formats/gui-layout.h"

namespace zq::ui::gui_layout {

TranslationLookup game_translation_lookup();

}  // namespace zq::ui::gui_layout
