#include "app/menus/outcome.h"

namespace zq::app {

void present_match_outcome(Runtime&) {}
void finish_match_outcome(Runtime&) {}

}  // namespace zq::app
