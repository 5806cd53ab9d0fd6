/*
 * Answers a lookup made of a null first field and `installed_translation`.
 */
#include "ui/gadgets/texts/game-translation.h"

#include "data/languages.h"

namespace zq::ui::gui_layout {

TranslationLookup game_translation_lookup() { return {nullptr, data::languages::installed_translation}; }

}  // namespace zq::ui::gui_layout
