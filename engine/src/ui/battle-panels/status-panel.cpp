/*
 * Moves the status strip in timed, slowing steps and composes its three texts from the state of
 * the match.
 */
#include "ui/battle-panels/status-panel.h"

#include <algorithm>
#include <cstdio>

#include "base/measures.h"
#include "ui/hud/game-time.h"

namespace zq::ui::hud {
namespace {

constexpr u32 step_milliseconds = 15;

std::string with_sign(i32 number) { return (number < 0 ? "" : "+") + std::to_string(number); }

}  // namespace

// A call makes one step at most, however late it comes. Each step covers a third of the way left,
// so showing runs 0, -10, -17, -21; the minimum of 1 keeps it moving once that third rounds down
// to 0.
void status_panel_step(StatusStrip& strip, u64 now, bool show) {
  if (now <= strip.next_step) return;
  strip.next_step = now + step_milliseconds;
  if (show && strip.offset > -strip_height) strip.offset -= std::max(1, (strip.offset + strip_height) / 3);
  if (!show && strip.offset < 0) strip.offset += std::max(1, -strip.offset / 3);
}

std::array<std::string, 3> status_panel_texts(const World& world, Translate translate) {
  const i32 units = world.local_player < player_count ? world.players[world.local_player].units_owned : 0;
  const i32 speed = world.game_speed, wanted = world.speed_setting;
  std::string speed_text =
      translate("Game Speed") + " " + (speed == normal_speed ? translate("Normal") : with_sign(speed - normal_speed));
  // The wanted speed is added only while it differs from the running one: two above normal with
  // normal wanted reads "+2 (+0)".
  if (wanted != speed) speed_text += " (" + with_sign(wanted - normal_speed) + ")";
  return {format_game_time(world, translate("Game Time")),
          translate("Total Units") + " : " + std::to_string(units) + "  (Max " +
              std::to_string(world.units_per_player) + ")",
          speed_text};
}

}  // namespace zq::ui::hud
