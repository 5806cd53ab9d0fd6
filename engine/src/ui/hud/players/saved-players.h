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
}

namespace zq::ui::hud {

void save_players_section(const World& world, const base::game_loop::Timing& timing, data::persist::Bank& bank);
// Throws when the clock or a player's wealth could not be of any match: before a running match is left for a new one.
void check_players_section(data::persist::Bank& bank);
// False, with only the local player restored, when the clock is missing.
bool load_players_section(World& world, base::game_loop::Timing& timing, data::persist::Bank& bank);

}  // namespace zq::ui::hud
