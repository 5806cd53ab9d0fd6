// Paths as UTF-8 text, under the program's own names.
#pragma once

#include "base/text-paths.h"

namespace zq::app {

using base::path_from_utf8;
using base::path_to_utf8;

}  // namespace zq::app
