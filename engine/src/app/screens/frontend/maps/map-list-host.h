// The lists of maps that the front end offers, and the rows of the map selection.
#pragma once

#include <cstddef>
#include <string>

#include "base/numbers.h"

namespace zq {
class AssetStore;
}

namespace zq::app {

class Runtime;

// Finds the maps that several players can play. The first becomes the selected one.
void discover_first_map(Runtime&);

// Why the first map that the lists leave out for its file's sake cannot be read; empty when all can.
std::string unreadable_map(AssetStore&);

std::size_t map_first_visible(Runtime&);
void preview_map_index(Runtime&, i64 row);  // rows that aren't there are ignored
void step_map_row(Runtime&, i32 step);      // past damaged maps, too
void select_map_row_at(Runtime&, f32 y);    // in the frame's coordinates
void close_map_modal(Runtime&);             // back to the skirmish screen

}  // namespace zq::app
