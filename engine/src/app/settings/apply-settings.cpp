#include "app/settings/apply-settings.h"

namespace zq::app {

void load_engine_settings(Runtime&) {}

}  // namespace zq::app
