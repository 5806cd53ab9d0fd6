/*
 * Leaves the picture as it is: applying the saved gamma does nothing, and the null table tells
 * callers such as the layer uploads that no channel value changes.
 */
#include "app/output/display-gamma.h"

namespace zq::app {

void apply_saved_gamma(Runtime&) {}
const u8* display_gamma_table(Runtime&) { return nullptr; }

}  // namespace zq::app
