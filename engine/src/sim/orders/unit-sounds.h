// Unit sounds: what units say while they carry out orders.
#pragma once

#include "data/unit-announcements.h"

namespace zq::sim {

// Gives announcement categories short names as u32, the type in which TickHost::play_sound takes
// its sound. The values are derived from the enum, so renumbering a category needs no change here.
// Being inline, each constant is one object across all sources that include it.
inline constexpr u32 sound_ok = data::number_of(data::UnitAnnouncementCategory::ok);
inline constexpr u32 sound_arrived = data::number_of(data::UnitAnnouncementCategory::arrived);
inline constexpr u32 sound_cant = data::number_of(data::UnitAnnouncementCategory::cant);
inline constexpr u32 sound_complete = data::number_of(data::UnitAnnouncementCategory::unit_complete);
inline constexpr u32 sound_build = data::number_of(data::UnitAnnouncementCategory::build);
inline constexpr u32 sound_repair = data::number_of(data::UnitAnnouncementCategory::repair);
inline constexpr u32 sound_working = data::number_of(data::UnitAnnouncementCategory::working);
inline constexpr u32 sound_load = data::number_of(data::UnitAnnouncementCategory::load);
inline constexpr u32 sound_unload = data::number_of(data::UnitAnnouncementCategory::unload);
inline constexpr u32 sound_capture = data::number_of(data::UnitAnnouncementCategory::capture);
// The name differs from its category: this is `count0`.
inline constexpr u32 sound_last_count = data::number_of(data::UnitAnnouncementCategory::count0);
// Stands for `cancel_destruct`, not for a category of its own name.
inline constexpr u32 sound_cancelled = data::number_of(data::UnitAnnouncementCategory::cancel_destruct);

}  // namespace zq::sim
