// Where a check finds the notice that is shown over a menu, and its buttons. Points are those of the frame.
#pragma once

#include <algorithm>

#include "app/core/runtime/runtime.h"
#include "app/match/view/camera/match-camera.h"
#include "app/screens/notices/player-notices.h"
#include "app/screens/settings/dialog-actions.h"
#include "checks/reports.h"

namespace zq::app {

inline constexpr int frames_of_the_menu = 4;  // until the notice is there

inline ui::engine_settings::PlacedNotice placed_notice(Runtime& runtime) {
  return place_notice(runtime.player_notices.make().shown.value(), engine_settings_fonts(runtime));
}

inline MapPoint notice_corner(Runtime& runtime) {
  return {(640 - ui::engine_settings::notice_width) / 2, (480 - placed_notice(runtime).height) / 2};
}

// Its middle. Button 0 is OK.
inline MapPoint notice_button_point(Runtime& runtime, i32 button, const Requirement& require) {
  const auto parts = notice_layout(runtime.player_notices.make().shown.value(), engine_settings_fonts(runtime));
  const auto part = std::ranges::find(parts, button, &ui::engine_settings::LayoutPart::control);
  require(part != parts.end(), "the notice has no such button");
  const auto rect = part->rect;
  const MapPoint corner = notice_corner(runtime);
  return {corner.x + rect.x + rect.width / 2, corner.y + rect.y + rect.height / 2};
}

}  // namespace zq::app
