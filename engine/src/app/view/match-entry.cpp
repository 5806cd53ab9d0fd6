#include "app/view/match-entry.h"

namespace zq::app {

void leave_match(Runtime&) {}

}  // namespace zq::app
