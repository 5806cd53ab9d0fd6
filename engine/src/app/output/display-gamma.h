// The display's gamma, as the player set it.
#pragma once

#include "base/numbers.h"

namespace zq::app {

class Runtime;

void apply_saved_gamma(Runtime&);
// What each channel of a pixel becomes, 256 bytes. Null when it stays as it is.
const u8* display_gamma_table(Runtime&);

}  // namespace zq::app
