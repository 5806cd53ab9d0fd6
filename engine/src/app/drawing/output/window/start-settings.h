// Start settings: what the window needs of the engine's settings before there is a program that keeps them.
#pragma once

#include <string_view>

#include "ui/engine-settings/settings.h"

namespace zq::app {

struct Options;

ui::engine_settings::Inputs start_inputs(const Options& options, ui::engine_settings::ScreenSize desktop);
// A preferences file that can't be read is one line on the error stream, and the defaults count.
ui::engine_settings::EngineSettings start_settings(const Options& options, ui::engine_settings::ScreenSize desktop);
// None: the command line says it, or the player wants the desktop's own.
ui::engine_settings::ScreenSize starting_screen_size(const Options& options,
                                                     const ui::engine_settings::EngineSettings& settings);

// Why the window shows the display's own pixels instead of the system's larger ones. Empty when it doesn't.
std::string_view native_density_reason(const Options& options, const ui::engine_settings::EngineSettings& settings,
                                       u64 memory);

}  // namespace zq::app
