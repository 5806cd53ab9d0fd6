#include "app/core/options/options.h"

namespace zq::app {

// Not called by the engine.
ui::engine_settings::HardwareAcceleration hardware_acceleration_asked(
    const Options& options, ui::engine_settings::HardwareAcceleration setting) {
  return options.hardware_acceleration.value_or(setting);
}

}  // namespace zq::app
