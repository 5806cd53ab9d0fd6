// Unit panel: the bottom bar tells what is selected, what the pointer shows, and what a building would cost.
#pragma once

#include <optional>
#include <string_view>

#include "ui/hud/readouts.h"

namespace zq::app {

class Runtime;

void draw_unit_panel(Runtime&);
std::optional<ui::hud::Readout> build_button_lines(Runtime&, std::string_view button);  // none for other buttons

}  // namespace zq::app
