// Texts of gadgets in the game's own table of translations.
#include "data/languages.h"
#include "formats/gui-layout.h"

namespace zq::ui::gui_layout {

TranslationLookup game_translation_lookup() { return {nullptr, data::languages::installed_translation}; }

}  // namespace zq::ui::gui_layout
