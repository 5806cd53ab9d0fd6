// Sight: what each player sees, and what he has mapped.
#pragma once

#include <span>

#include "base/numbers.h"

namespace zq {
struct FixedVec3;
struct Player;
struct Unit;
}  // namespace zq
namespace zq::sim::unit_spawn {
struct Slot;
}
namespace zq::sim::visibility_state {
struct SightContext;
}

namespace zq::sim::match_runtime {

class Match;

visibility_state::SightContext sight_context(Match& match);
std::span<const u16> player_coverage(Match& match, u8 player);
bool point_visible(Match& match, u8 player, const FixedVec3& point);
bool point_mapped(Match& match, const FixedVec3& point);  // by the player whose view is shown
bool point_seen_by(Match& match, u8 player, const FixedVec3& point);
bool cell_or_footprint_corner_visible(Match& match, u8 player, i32 column, i32 row, i32 width, i32 depth, i32 height);
bool unit_visible(Match& match, u8 player, const zq::Unit& unit);
void update_moving_sight(Match& match, unit_spawn::Slot&);
void update_player_sight(Match& match, zq::Player& player);
void reset_sight_buffers(Match& match, bool clear_mapping);

}  // namespace zq::sim::match_runtime
