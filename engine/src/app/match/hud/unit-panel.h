// Unit panel: the bottom bar tells what is selected, what the pointer shows, and what a building would cost.
#pragma once

#include <optional>
#include <string_view>

#include "ui/hud/readouts.h"

namespace zq::app {

class Runtime;

void draw_unit_panel(Runtime&);
std::string unit_info_name(Runtime&, u16 unit);  // "ARM Peewee", as its files call it
std::optional<ui::hud::Readout> build_button_lines(Runtime&, std::string_view button);  // none for other buttons

}  // namespace zq::app
