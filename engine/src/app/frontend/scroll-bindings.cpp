#include "app/frontend/scroll-bindings.h"

namespace zq::app {

void tick_scroll_bars(Runtime&) {}

}  // namespace zq::app
