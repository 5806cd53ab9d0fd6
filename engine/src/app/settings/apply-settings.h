// The engine's settings: read at the start, and put into effect.
#pragma once

#include "base/numbers.h"

namespace zq::present {
struct TextStyle;
}
namespace zq::ui::engine_settings {
enum class MenuScaling : u8;
}

namespace zq::app {

class Runtime;

void load_engine_settings(Runtime&);
ui::engine_settings::MenuScaling menu_scaling(const Runtime&);
present::TextStyle game_text_style(const Runtime&);

}  // namespace zq::app
