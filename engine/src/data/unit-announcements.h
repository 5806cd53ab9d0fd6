// Unit announcements: the occasions on which units speak. The rules name them by their numbers, and "sound.tdf" has
// what is heard then.
#pragma once

#include "base/numbers.h"

namespace zq::data {

enum class UnitAnnouncementCategory : u8 {
  none,
  select,
  under_attack,
  activate,
  deactivate,
  ok,
  arrived,
  cant,
  unit_complete,
  build,
  repair,
  working,
  load,
  unload,
  cloak,
  uncloak,
  capture,
  count5,
  count4,
  count3,
  count2,
  count1,
  count0,
  cancel_destruct
};

constexpr u32 number_of(UnitAnnouncementCategory category) { return static_cast<u32>(category); }

}  // namespace zq::data
