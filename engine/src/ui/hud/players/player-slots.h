// Player slots: who sits where in a match, who is allied, and what everyone starts with.
#pragma once

#include <span>

#include "data/campaigns/campaign.h"
#include "ui/frontend-state/game-entry.h"

namespace zq {
struct World;
}

namespace zq::ui::hud {

using data::campaign::SessionKind;
using frontend_state::game_entry::SkirmishSlot;

struct MissionResources {
  f32 metal[10] = {}, energy[10] = {};
};

// Slots 0 to 10; the last is a spare seat. `memory`: bytes that this machine can offer a match.
void init_player_slot(World& world, u8 slot, u8 controller, SessionKind kind, u32 memory);

// The first place from `from` on that holds `index` itself or an ally of it; -1 for none.
i32 next_roster_ally(std::span<const SkirmishSlot> roster, i32 index, i32 from);
void init_player_slots_from_roster(World& world, std::span<const SkirmishSlot> roster, SessionKind kind, u32 memory);

// Missions need `resources`, skirmishes `roster`; in a network game all have what the host set.
void set_starting_resources(World& world, SessionKind kind, const MissionResources* resources,
                            std::span<const SkirmishSlot> roster);

}  // namespace zq::ui::hud
