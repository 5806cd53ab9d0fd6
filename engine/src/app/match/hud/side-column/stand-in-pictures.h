// Stand-in pictures: what build buttons show whose own picture the game doesn't have.
#pragma once

#include "formats/pictures/gaf.h"

namespace zq::app {

class Runtime;
struct HudPage;

// One sequence for each such button of the loaded page: the unit's picture from its information, else a plain button
// with the unit's name.
formats::gaf::Archive stand_in_pictures(Runtime&, HudPage&);

}  // namespace zq::app
