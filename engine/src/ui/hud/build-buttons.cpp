/*
 * Writes what a unit has queued into the caption of a build button; a callback of `counts` that is
 * not set answers 0.
 */
#include "ui/hud/build-buttons.h"

namespace zq::ui::hud {

void format_build_count(std::string& caption, const char* button, u8 attributes, const Unit& unit,
                        const QueueCounts& counts) {
  const auto queued = [&](u16 type) { return counts.queued ? counts.queued(counts.user_data, unit, type) : 0; };
  if (attributes & builds_unit) {
    const u16 type = counts.type_index ? counts.type_index(counts.user_data, button) : u16{0};
    // Returns before the caption is touched, so it keeps its text.
    if (type == 0) return;
    const i32 count = queued(type);
    caption = count ? "+" + std::to_string(count) : "";
  } else if (attributes & builds_weapon) {
    const i32 ready = unit.weapons[0].stockpile, count = queued(0);
    // Three in stock and two queued give "3 +2".
    caption = ready ? std::to_string(ready) : "";
    if (count) caption += " +" + std::to_string(count);
  }
}

}  // namespace zq::ui::hud
