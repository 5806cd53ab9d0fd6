/*
 * Turns a unit's queue into captions on its build page, and marks the unit buttons whose kind the
 * match doesn't have. Both passes look a unit button up by name through the same callback, where 0
 * means unknown; weapon buttons skip that lookup.
 */
#include "ui/hud/orders/build-buttons.h"

namespace zq::ui::hud {
namespace {

u16 type_of(const BuildPageRecord& button, const QueueCounts& counts) {
  return counts.type_index ? counts.type_index(counts.user_data, button.name) : u16{0};
}

}  // namespace

void format_build_counts(std::span<BuildPageRecord> records, const Unit& unit, const QueueCounts& counts) {
  const auto queued = [&](u16 type) { return counts.queued ? counts.queued(counts.user_data, unit, type) : 0; };
  for (BuildPageRecord& button : records) {
    if (button.attribs & builds_unit) {
      const u16 type = type_of(button, counts);
      if (type == 0) continue;
      const i32 count = queued(type);
      button.text = count ? "+" + std::to_string(count) : "";
    } else if (button.attribs & builds_weapon) {
      // Stockpiled weapons come first and queued ones after: 2 ready and 3 queued read "2 +3".
      const i32 ready = unit.weapons[0].stockpile, count = queued(0);
      button.text = ready ? std::to_string(ready) : "";
      if (count) button.text += " +" + std::to_string(count);
    }
  }
}

void update_build_button_validity(std::span<BuildPageRecord> records, const QueueCounts& counts) {
  for (BuildPageRecord& button : records) {
    if (button.attribs & builds_unit) button.invalid = type_of(button, counts) == 0;
  }
}

}  // namespace zq::ui::hud
