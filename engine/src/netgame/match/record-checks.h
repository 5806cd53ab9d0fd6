// What every record from outside must pass: who may tell it, and whether its numbers make sense.
#pragma once

#include "netgame/match/net-match.h"

namespace zq::netgame::match {

// A record that only comes late is passed over like one that was applied.
struct Verdict {
  const char* refusal = nullptr;
};
inline constexpr Verdict taken{};

struct Sender {
  u8 machine = no_machine;  // the seat that speaks for it
};

bool speaks_for(const NetMatch&, Sender, u8 player);
u8 machine_of(const NetMatch&, u16 slot);  // of the player whose units have that slot
bool owns_slot(const NetMatch&, Sender, u16 slot);
bool is_judge(const NetMatch&, Sender);
bool is_host(const NetMatch&, Sender);
bool plays(const NetMatch&, u8 player);  // is seated, has not left and does not only watch

bool in_pool(const NetMatch&, u16 slot);
bool local_unit(const NetMatch&, u16 slot);
UnitLife unit_life(const NetMatch&, u16 slot);
Unit* living_unit(const NetMatch&, UnitLife);  // none when that life is over
// The id that a weapon has here; none for one that only the sender has, which is no fault of his.
std::optional<u8> weapon_of(const NetMatch&, u32 name);

// How far a unit may have come in the second since its machine was last heard of, 16.16. An aircraft that has landed
// has stayed there.
i64 way_unheard_of(const World&, const Unit&);

// On the map, or as far beside it as aircraft and shots may come.
bool near_map(const World&, const FixedVec3& point);
bool slow_enough(const FixedVec3& velocity);
inline bool is_share(f32 value) { return value >= 0 && value <= 1; }

}  // namespace zq::netgame::match
