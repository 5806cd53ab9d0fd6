/*
 * Both calls return at once; the runtime stays as it was.
 */
#include "app/frontend/preference-host.h"

namespace zq::app {

void load_preference_file(Runtime&) {}
void flush_preferences(Runtime&) {}

}  // namespace zq::app
