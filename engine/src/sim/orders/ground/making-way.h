// Making way: who rests steps aside for one of his own side who has no other way, or who wants to build there.
#pragma once

#include <span>

#include "sim/match-runtime/simulation-state.h"
#include "sim/orders/routes/ground-orders.h"

namespace zq::sim::match_runtime {

class Match;

// After a search without a route. True when somebody steps aside, so that another search is worth it.
bool make_way(Match& match, u16 unit);

// It does not stay where one of its side's builders wants to build: it has nothing to do there, drives on by itself or
// guards that builder.
bool makes_room_for(Match& match, u16 unit, std::span<const u16> builders);

// Those of the player who stand idle where one of them wants to build go to the nearest place beside it.
void leave_site(Match& match, u8 player, const ground_orders::OccupancyRectangle& site);

// Who stands idle in a yard leaves it.
void park_if_idle(Match& match, u16 unit);

// Who stands idle comes as near to the point as he gets. False when he has something else to do.
bool call_to(Match& match, u16 unit, const FixedVec3& point);
// He is still on the way to where one of his own side wants him.
bool obliges(Match& match, u16 unit);

}  // namespace zq::sim::match_runtime
