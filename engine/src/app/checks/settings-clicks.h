// Clicks of the program itself on its settings dialog, over the menus.
#pragma once

#include "base/numbers.h"

namespace zq::ui::engine_settings {
enum class Page : u8;
enum class Setting : u8;
}  // namespace zq::ui::engine_settings

namespace zq::app {

class Runtime;

// All throw when the dialog doesn't show what is to be clicked.
void open_settings_page(Runtime&, ui::engine_settings::Page page);
void click_setting(Runtime&, ui::engine_settings::Setting setting);  // scrolls until it is seen
void cancel_settings(Runtime&);

}  // namespace zq::app
