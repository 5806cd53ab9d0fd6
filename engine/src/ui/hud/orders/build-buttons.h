// Build buttons: how many of each thing a unit has in its queue, as captions on its build page.
#pragma once

#include <span>
#include <string>

#include "formats/gui-layout.h"
#include "sim/match-runtime/legacy-records.h"

namespace zq::ui::hud {

using gui_layout::builds_unit, gui_layout::builds_weapon;

struct QueueCounts {
  void* user_data = nullptr;
  u16 (*type_index)(void*, const char* name) = nullptr;        // 0: no such kind of unit
  i32 (*queued)(void*, const Unit& unit, u16 type) = nullptr;  // type 0: weapons
};

struct BuildPageRecord {  // of a button
  const char* name = "";
  u8 attribs = 0;  // its `commonattribs`
  bool invalid = false;
  std::string text;  // its caption
};

// The text stays for a button that builds no known kind of unit.
void format_build_counts(std::span<BuildPageRecord> records, const Unit& unit, const QueueCounts& counts);
// Pages may offer units that the match doesn't have.
void update_build_button_validity(std::span<BuildPageRecord> records, const QueueCounts& counts);

}  // namespace zq::ui::hud
