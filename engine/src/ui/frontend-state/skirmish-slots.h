// One row of the skirmish screen for each player.
#pragma once

#include <span>

#include "ui/frontend-state/skirmish-ui.h"

namespace zq::ui::frontend_state::skirmish_ui {

// Throw std::invalid_argument for a count of slots that the settings can't hold.
std::span<game_entry::SkirmishSlot> slots_in_use(SkirmishSettings& settings);
std::span<const game_entry::SkirmishSlot> slots_in_use(const SkirmishSettings& settings);
// Throws std::out_of_range for a slot that isn't in use.
game_entry::SkirmishSlot& slot_at(SkirmishSettings& settings, i32 slot);

// What was stored for a game with more sides, or written by hand, may be more than this game can show.
void settle_slots(SkirmishSettings& settings, i32 side_count);

void show_slot(const game_entry::SkirmishSlot& slot, i32 index, Host& host);

void create_slot_widgets(const SkirmishSettings& settings, Host& host);
void cycle_player(SkirmishSettings& settings, i32 slot, Host& host);
void cycle_color(SkirmishSettings& settings, i32 slot, bool backward, Host& host);
void cycle_alliance(SkirmishSettings& settings, i32 slot, Host& host);
i32 advance_side(SkirmishSettings& settings, i32 slot, i32 side_count);  // 1 when it begins again with the first side
void enable_slot(i32 slot, bool enabled, Host& host);
void update_alliance_images(const SkirmishSettings& settings, Host& host);

bool all_slots_disabled(const SkirmishSettings& settings);
bool color_in_use(const SkirmishSettings& settings, i32 color, i32 except_slot);
inline constexpr u32 no_color = UINT32_MAX;
u32 first_unused_color(const SkirmishSettings& settings);
u32 alliance_members(const SkirmishSettings& settings, i32 group);

}  // namespace zq::ui::frontend_state::skirmish_ui
