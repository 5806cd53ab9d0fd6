// Computer players and their match.
#include "base/unwritten.h"
#include "sim/rules/ai.h"

namespace zq::sim::ai {

// Lets a match go through setup and ticks with no computer player acting: configuring answers
// true, and preparing, ticking and holding builds do nothing. The remaining functions each end in
// a call to unwritten with their own name.
ComputerHost match_computer_host(Match&) { unwritten("match_computer_host"); }
ComputerPlayers& match_computer_players(Match&) { unwritten("match_computer_players"); }
// True without reading the two texts or the flag, so the answer does not tell whether they are
// valid.
bool configure_match_computer_players(Match&, std::string_view, std::string_view, bool) { return true; }
bool reload_match_computer_profiles(Match&, std::string_view) { unwritten("reload_match_computer_profiles"); }
void prepare_match_computer_players(Match&) {}
// Does not pass on to computer_player_tick_orders, whose body is a call to unwritten.
void tick_match_computer_orders(Match&, u8) {}
void hold_capturer_builds(Match&, u8, u32) {}
void write_match_computer_report(Match&, u8, const char*, const char*, std::FILE*) {
  unwritten("write_match_computer_report");
}
bool computer_players_configure(ComputerPlayers&, std::string_view, std::string_view) {
  unwritten("computer_players_configure");
}
bool computer_players_reload_profile(ComputerPlayers&, std::string_view) {
  unwritten("computer_players_reload_profile");
}
bool computer_players_reserve_types(ComputerPlayers&, u32) { unwritten("computer_players_reserve_types"); }
void computer_players_release(ComputerPlayers&) { unwritten("computer_players_release"); }
void computer_write_report(ComputerPlayers&, const ComputerHost&, u8, const char*, const char*, std::FILE*) {
  unwritten("computer_write_report");
}

}  // namespace zq::sim::ai
