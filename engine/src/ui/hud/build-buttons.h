// Build buttons: how many of each thing a unit has in its queue, as captions on its build page.
#pragma once

#include <string>

#include "sim/match-runtime/legacy-records.h"

namespace zq::ui::hud {

// Bits of a gadget's `commonattribs`.
constexpr u8 builds_unit = 4, builds_weapon = 8;

struct QueueCounts {
  void* user_data = nullptr;
  u16 (*type_index)(void*, const char* name) = nullptr;        // 0: no such kind of unit
  i32 (*queued)(void*, const Unit& unit, u16 type) = nullptr;  // type 0: weapons
};

// `caption` stays for a button that builds no known kind of unit.
void format_build_count(std::string& caption, const char* button, u8 attributes, const Unit& unit,
                        const QueueCounts& counts);

}  // namespace zq::ui::hud
