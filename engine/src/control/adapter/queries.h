// Queries: the observations that the match adapter answers. All throw a `Refusal`, and none changes the match.
#pragma once

#include "control/adapter/encodings.h"

namespace zq::app::local_control {

// --- units.cpp ---
Node get_unit(AdapterState& adapter, const Node& params);
Node list_units(AdapterState& adapter, const Node& params);
Node get_selection(AdapterState& adapter, const Node& params);

// --- orders.cpp ---
Node list_orders(AdapterState& adapter, const Node& params);
bool stockpile_weapon(const World& world, u32 weapon);  // weapon id + 1
i32 stockpile_queued(const AdapterState& adapter, const Unit& unit, i32 weapon_slot);

// --- unit-types.cpp ---
Node list_unit_types(AdapterState& adapter, const Node& params);
bool type_allowed(const AdapterState& adapter, u16 type, i64 more);  // the player may have so many more of them
// 0 is an empty place. Nothing when the catalogue is not the one that the match was made from.
std::optional<std::span<const u16>> build_menu(const AdapterState& adapter, u16 type);

// --- objectives.cpp ---
Node list_objectives(AdapterState& adapter, const Node& params);
std::string_view local_control_outcome_name(i32 outcome);

// --- regions.cpp ---
Node terrain_region(AdapterState& adapter, const Node& params);
Node movement_region(AdapterState& adapter, const Node& params);
Node feature_region(AdapterState& adapter, const Node& params);

// --- ground.cpp ---
Node query_build_site(AdapterState& adapter, const Node& params);
Node query_extractor_yield(AdapterState& adapter, const Node& params);

}  // namespace zq::app::local_control
