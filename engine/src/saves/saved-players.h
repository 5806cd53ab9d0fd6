// Saved players: what a saved game keeps of the players of a match, and its clock.
#pragma once

namespace zq {
struct World;
}
namespace zq::base::game_loop {
struct Timing;
}

namespace zq::data::persist {

struct Bank;

void save_write_players(const World& world, const base::game_loop::Timing& timing, Bank& bank);
// Throws when the clock or a player's wealth could not be of any match: before a running match is left for a new one.
void save_check_players(Bank& bank);
// False, with only the local player restored, when the clock is missing.
bool save_read_players(World& world, base::game_loop::Timing& timing, Bank& bank);

}  // namespace zq::data::persist
