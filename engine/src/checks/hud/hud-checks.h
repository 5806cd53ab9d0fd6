// Checks of the side column and the bars. Each plays a skirmish in the window from the main menu on, prints what it
// has seen, and throws std::runtime_error when that was wrong. Pictures go to "local/reports".
#pragma once

#include <span>

#include "app/match/view/camera/match-camera.h"

namespace zq::app {

class Runtime;

inline constexpr std::size_t most_lines = 40;  // of what is wrong

void check_factory_orders(Runtime&);    // what a factory builds leaves with the factory's order
void check_unit_speech(Runtime&);       // units answer when they are selected and sent
void check_download_builds(Runtime&);   // units that came later get buttons on a page of their own
void check_stockpile_builds(Runtime&);  // silos queue rounds, and keep them in a saved game
void check_unit_page_memory(Runtime&);  // each unit keeps its page
void check_match_bars(Runtime&);        // the bars reach the window's edge with the side's art
void check_unit_pages(Runtime&);        // every button of the listed units' pages takes its click
void check_unit_language(Runtime&);     // units are named in the chosen language

// Every build button can be reached, whatever the window's size.
void check_side_column(Runtime&);
void check_side_column_at(Runtime&, std::span<const MapSize> window_sizes);

}  // namespace zq::app
