#include "app/output/display-gamma.h"

namespace zq::app {

void apply_saved_gamma(Runtime&) {}

}  // namespace zq::app
