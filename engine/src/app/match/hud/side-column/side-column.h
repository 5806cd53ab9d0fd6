// The longest page of the side column, for which the window has to have room.
#pragma once

#include "base/numbers.h"

namespace zq::app {

class Runtime;

i32 side_column_page_rows(Runtime&);  // of all pages that the match can open; read once for each match

}  // namespace zq::app
