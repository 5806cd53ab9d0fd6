/*
 * Gathers what the window needs to open from the command line, the stored preferences and the
 * machine. start_settings loads the preferences and reads them together with start_inputs. The two
 * functions after it take such settings and let the command line overrule them.
 */
#include "app/drawing/output/window/start-settings.h"

#include <cstdio>
#include <exception>

#include "app/core/options/options.h"
#include "app/drawing/renderer/tiers/tier-policy.h"
#include "app/files/game-folder/game-directory.h"
#include "platform/launchers/steam-deck.h"
#include "platform/machine.h"
#include "platform/storage/preferences.h"
#include "ui/engine-settings/settings-keys.h"

namespace zq::app {

using ui::engine_settings::EngineSettings;
using ui::engine_settings::ScreenSize;

ui::engine_settings::Inputs start_inputs(const Options& options, ScreenSize desktop) {
  ui::engine_settings::Inputs inputs;
  // Off as soon as the options name a preferences file.
  inputs.user_preferences = !options.preferences_file;
  inputs.raspberry_pi = platform::running_on_raspberry_pi();
  inputs.light_machine = platform::light_machine(platform::read_machine_traits());
  inputs.display_size = desktop;
  inputs.handheld_refresh = static_cast<i32>(platform::steam_deck_refresh_hz(platform::running_steam_deck_model()));
  inputs.native_density_always = options.native_density_forced;
  return inputs;
}

EngineSettings start_settings(const Options& options, ScreenSize desktop) {
  platform::preferences::Map preferences;
  try {
    // When loading throws, the map stays empty and read_settings runs on it all the same, so a bad
    // file doesn't stop the start.
    preferences = platform::preferences::load(preference_file(options.preferences_file));
  } catch (const std::exception& error) {
    std::fprintf(stderr, "zaqmire: the settings start at their defaults: %s\n", error.what());
  }
  return read_settings(preferences, start_inputs(options, desktop), false);
}

ScreenSize starting_screen_size(const Options& options, const EngineSettings& settings) {
  return options.resolution_given ? ScreenSize{} : settings.screen_size;
}

std::string_view native_density_reason(const Options& options, const EngineSettings& settings, u64 memory) {
  const bool card_refused = options.hardware_acceleration == ui::engine_settings::HardwareAcceleration::off;
  // Refusals come first: too little memory, or acceleration switched off in the options, gives an
  // empty reason even when native density is forced.
  if (memory < render_policy::least_memory || card_refused) return {};
  if (options.native_density_forced) return "as every window of this platform";
  if (options.native_density) return "--native-density";
  return settings.native_density ? "the Native pixel density setting" : std::string_view{};
}

}  // namespace zq::app
