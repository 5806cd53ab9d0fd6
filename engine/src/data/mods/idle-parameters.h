// Parameters that profiles may hold, though nothing in this program asks for them.
#pragma once

#include <algorithm>
#include <string>
#include <string_view>

#include "data/mods/mod-registry.h"

namespace zq::data::mod_profile::registry {

inline bool is_idle(const Entry& entry, const Parameter& parameter) {
  static constexpr std::string_view names[] = {
      "limits.units-per-player.limits-screen-fallback", "limits.unit-types.partial-widening",
      "recorder.bm-demo-recorder.cheat-notices",        "recorder.bm-demo-recorder.weapon-id-patch",
      "recorder.bm-demo-recorder.registry-root",        "ui.display-modes.dx-warning"};
  return std::ranges::count(names, std::string{entry.name}.append(".").append(parameter.name)) != 0;
}

}  // namespace zq::data::mod_profile::registry
