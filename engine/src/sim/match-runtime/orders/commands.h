// Commands: the orders that a player gives, each by its name.
#pragma once

#include "base/numbers.h"

namespace zq {
struct FixedVec3;
struct UnitDef;
}  // namespace zq
namespace zq::data::mission_types {
enum Kind : u8;
}

namespace zq::sim::match_runtime {

class Match;
struct RuntimeOrder;

// Moves the point of a building onto the grid of its footprint.
FixedVec3 snap_build_position(const FixedVec3& point, i16 width, i16 depth);

// What a patrol is for units of this type: builders also repair and reclaim on their way.
data::mission_types::Kind patrol_kind(const UnitDef& type, bool moves);

RuntimeOrder& issue_cloak(Match& match, u16 unit, bool on);
RuntimeOrder& issue_mobile_build(Match& match, u16 unit, u16 type, const FixedVec3& point, bool queued, u8 facing);
RuntimeOrder& issue_patrol(Match& match, u16 unit, const FixedVec3& point, bool queued);
RuntimeOrder& issue_feature_reclaim(Match& match, u16 unit, const FixedVec3& point, bool queued);
RuntimeOrder& issue_build_weapon(Match& match, u16 unit, i32 value, i32 count);
RuntimeOrder& issue_attack_special(Match& match, u16 unit, const FixedVec3& point, bool queued, u16 target);
RuntimeOrder& issue_building_build(Match& match, u16 unit, u16 type, i32 count, bool queued);
RuntimeOrder& issue_help_build(Match& match, u16 unit, u16 target, bool queued);
RuntimeOrder& issue_repair(Match& match, u16 unit, u16 target, bool queued);
RuntimeOrder& issue_reclaim(Match& match, u16 unit, u16 target, bool queued);
RuntimeOrder& issue_capture(Match& match, u16 unit, u16 target, bool queued);
RuntimeOrder& issue_load(Match& match, u16 unit, u16 target, bool queued);
RuntimeOrder& issue_unload(Match& match, u16 unit, const FixedVec3& point, bool queued);
RuntimeOrder& issue_guard(Match& match, u16 unit, u16 target, bool queued);
RuntimeOrder& issue_stop(Match& match, u16 unit);

}  // namespace zq::sim::match_runtime
