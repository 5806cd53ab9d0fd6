/*
 * Works out the default settings from what is known about the machine and the installation, and
 * turns the path search setting into the amounts that matches use. Defaults are built in layers,
 * and a later layer replaces values of an earlier one, so their order matters. Nothing is kept
 * between calls.
 */
#include "ui/engine-settings/settings.h"

#include <algorithm>

#include "base/ascii.h"
#include "ui/engine-settings/plain-values.h"

namespace zq::ui::engine_settings {
namespace {

// A multiple of 5 within what the setting allows.
i32 handheld_frame_rate(i32 refresh) {
  if (refresh < lowest_max_fps) return lowest_max_fps;
  // Rounds to the nearest multiple of 5, as 28 is 2 below the lowest rate: 57 gives 55, 58 gives
  // 60.
  return std::min(lowest_max_fps + 5 * ((std::min(refresh, highest_max_fps) - 28) / 5), highest_max_fps);
}

ScreenSize light_screen(ScreenSize display) {
  // An unknown display isn't small, so it gets 800 by 600.
  const bool small = display && (display.width < 800 || display.height < 600);
  return small ? ScreenSize{640, 480} : ScreenSize{800, 600};
}

}  // namespace

f32 control_size_scale(ControlSize size) {
  switch (size) {
    case ControlSize::large:
      return 1.25f;
    case ControlSize::larger:
      return 1.5f;
    default:
      return 1.0f;
  }
}

EngineSettings default_settings(const Inputs& inputs) {
  EngineSettings settings;
  settings.native_density = inputs.native_density_always;
  settings.unit_limit = inputs.units.standard;
  if (!inputs.user_preferences) return settings;

  settings.escape_opens_menu = inputs.escape_menu_default;
  settings.hardware_acceleration = HardwareAcceleration::full;
  settings.modern_fonts = true;
  settings.language = system_language;
  settings.unit_limit = installation_unit_limit(inputs.installation_ini, inputs.units).value_or(inputs.units.standard);
  if (inputs.raspberry_pi || inputs.light_machine) settings.max_fps = 60;
  if (inputs.light_machine) settings.screen_size = light_screen(inputs.display_size);
  // Follows the light machine's cap, so a light handheld of 90 hertz ends at 90 frames, not 60.
  if (inputs.handheld_refresh) {
    settings.max_fps = handheld_frame_rate(inputs.handheld_refresh);
    settings.touch_control_size = ControlSize::larger;
  }
  return settings;
}

std::optional<u16> installation_unit_limit(std::string_view ini, const data::limits::UnitsPerPlayer& units) {
  constexpr std::size_t longest_file = 65'536;
  ini = ini.substr(0, longest_file);
  bool inside = false;
  while (!ini.empty()) {
    const std::size_t end = std::min(ini.find('\n'), ini.size());
    const std::string_view line = trimmed(ini.substr(0, end));
    // The last line may lack a line break, and no more than what is left may be removed.
    ini.remove_prefix(std::min(end + 1, ini.size()));
    if (line.empty() || line.starts_with(';')) continue;
    if (line.starts_with('[')) {
      if (inside) return {};  // a second section of that name doesn't count
      inside = base::same_letters(trimmed(line.substr(1, line.find(']') - 1)), "preferences");
      continue;
    }
    const std::size_t equals = line.find('=');
    if (!inside || equals == line.npos || !base::same_letters(trimmed(line.substr(0, equals)), "UnitLimit")) continue;
    // Text behind the digits is ignored, so "500 units" counts as 500. No digits or a negative
    // number count as 0, which becomes the least limit.
    const i32 value = std::max(leading_number(trimmed(line.substr(equals + 1))).value, 0);
    return static_cast<u16>(std::clamp<i32>(value, units.min, std::max(units.min, units.max)));
  }
  return {};
}

u32 path_search_multiplier(i32 nodes) {
  if (nodes < 667) return 1;
  // Rounds to the nearest multiple of 1333: 1999 gives 1, 2000 gives 2. Below 667 the division
  // would give 0.
  return static_cast<u32>(std::min<i64>((i64{nodes} + 666) / standard_path_search_nodes, highest_path_search_factor));
}

i32 match_path_search_nodes(const EngineSettings& settings, bool shared, i32 base) {
  if (shared) return base;
  constexpr i64 most = 10'000'000;
  // Multiplied in 64 bits, then divided: 2666 nodes with a base of 1000 give 2000.
  const i64 product = i64{settings.path_search_nodes} * base;
  return product < standard_path_search_nodes ? 1
                                              : static_cast<i32>(std::min(product / standard_path_search_nodes, most));
}

}  // namespace zq::ui::engine_settings
