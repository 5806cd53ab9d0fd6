/*
 * Gives fixed answers whatever the runtime holds: sharp scaling for menus and the default style
 * for game texts.
 */
#include "app/settings/apply-settings.h"

#include "present/game-text.h"
#include "ui/engine-settings/menu-scaling.h"

namespace zq::app {

void load_engine_settings(Runtime&) {}
ui::engine_settings::MenuScaling menu_scaling(const Runtime&) { return ui::engine_settings::MenuScaling::sharp; }
present::TextStyle game_text_style(const Runtime&) { return {}; }

}  // namespace zq::app
