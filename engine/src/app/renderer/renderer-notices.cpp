/*
 * Takes the runtime but does nothing with it, so the player sees no notice.
 */
#include "app/renderer/renderer-notices.h"

namespace zq::app {

void tell_renderer_records(Runtime&) {}

}  // namespace zq::app
