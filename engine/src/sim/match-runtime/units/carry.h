// Carrying: units on board of others, and the switches of a unit.
#pragma once

#include <optional>
#include <span>

#include "base/numbers.h"

namespace zq {
struct FixedVec3;
struct Unit;
}  // namespace zq

namespace zq::sim::match_runtime {

class Match;

bool carry_link_accepted(Match& match, u16 unit, u16 carrier);
void set_carry_link(Match& match, u16 unit, u16 carrier, i8 piece, u8 mode);
void set_down(Match& match, u16 unit);                                          // on the ground, carried by nobody
void apply_carry_link(Match& match, u16 unit, u16 carrier, i8 piece, u8 mode);  // heard from another machine
void script_attach_unit(Match& match, u16 carrier, i32 unit, i32 piece, i32 mode);
void script_drop_unit(Match& match, u16 carrier, i32 unit);
bool can_set_down(Match& match, const zq::Unit& cargo, const FixedVec3& place);
// So near to `wanted` as there is room, by whole plots beside it; none when all within `reach` plots is taken.
std::optional<FixedVec3> place_to_set_down(Match& match, const zq::Unit& cargo, const FixedVec3& wanted,
                                           i32 reach = 12);
bool get_off_pad(Match& match, u16 unit);  // beside it; false where there is no room
void toggle_activation(Match& match, u16 unit, u8 bits);
void toggle_self_destruct(Match& match, std::span<const u16> units);
u32 self_destruct_remaining(Match& match, u16 unit);  // seconds, 0 for a unit that is not told to
// The word that such a countdown keeps in its order.
constexpr u32 countdown_started = 0xF0000000, countdown_seconds = ~countdown_started;
bool selectable(Match& match, u16 unit);

}  // namespace zq::sim::match_runtime
