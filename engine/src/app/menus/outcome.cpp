#include "app/menus/outcome.h"

namespace zq::app {

void present_match_outcome(Runtime&) {}
void finish_match_outcome(Runtime&) {}
bool outcome_title_shown(const Runtime&) { return false; }

}  // namespace zq::app
