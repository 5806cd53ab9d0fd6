/*
 * Gathers the battles into one fixed table and hands it out as a read-only view. A row ties a name
 * to a map, a length in ticks, an optional change of the setup and the function that acts before
 * each tick. Whoever runs a row first lets it change the setup, then makes the match, then calls
 * the fight with tick numbers from 0. The fights live elsewhere, and what they share between ticks
 * they keep in the Field.
 */
#include "sim/battles/battles.h"

#include <ostream>

#include "sim/battles/bodies.h"
#include "sim/battles/fights.h"
#include "sim/battles/limits.h"

namespace zq::test {
namespace {

// Rows are filled by position: name, map, ticks, prepare, computers, fight. A null prepare leaves
// the setup as it is. A fight may serve several rows: live_in_turmoil stands in five, which differ
// in map, length, setup or whether computers play. has_bodies compares the fight pointer and not
// the name, so a new row with drive_bodies counts as one with bodies at once.
constexpr Battle all[] = {
    {"land", "gravel", 1200, nullptr, false, land},
    {"sea", "inlet v1.2", 1200, nullptr, false, sea},
    {"air", "gravel", 1200, nullptr, false, air},
    {"works", "quarry", 1500, nullptr, false, works},
    {"unseen", "gravel", 800, nullptr, false, unseen},
    {"rockets", "knoll", 1200, nullptr, false, rockets},
    {"computers", "oxbow", 2000, nullptr, true, computers},
    {"mission", "gravel", 1000, give_goals, false, mission},
    {"orders", "gravel", 800, nullptr, false, orders},
    {"rules", "gravel", 1000, change_rules, false, other_rules},
    {"strategies", "oxbow", 2500, change_computers, true, bold_computers},
    {"navies", "inlet v1.2", 1200, change_computers, true, rule_the_sea},
    {"stuns", "gravel", 1000, nullptr, false, stuns},
    {"transports", "inlet v1.2", 1300, nullptr, false, transports},
    {"flights", "gravel", 1000, nullptr, false, flights},
    {"crowds", "oxbow", 800, nullptr, false, crowds},
    {"goals", "gravel", 900, give_all_goals, false, goals},
    {"survival", "gravel", 700, nullptr, false, last_stand},
    {"clicks", "gravel", 100, nullptr, false, click_everywhere},
    {"yards", "gravel", 900, leave_out_gifts, false, yards},
    {"fog", "gravel", 500, nullptr, false, fog},
    {"hands", "gravel", 400, nullptr, false, play_with_both_hands},
    {"woods", "knoll", 700, change_woods, false, crowd_the_woods},
    {"bodies", "gravel", 180, nullptr, false, drive_bodies},
    {"balance", "gravel", 40, nullptr, false, balance_bodies},
    {"watching", "gravel", 450, nullptr, false, lose_and_watch},
    {"allies", "gravel", 300, nullptr, false, win_together},
    {"peers", "gravel", 300, nullptr, false, fight_from_afar},
    {"arsenal", "inlet v1.2", 500, change_guns, false, fire_odd_guns},
    {"wings", "gravel", 700, change_wings, false, build_from_the_air},
    {"bases", "oxbow", 600, change_bases, true, keep_bases},
    {"edges", "gravel", 400, nullptr, false, live_at_the_edge},
    {"sites", "gravel", 500, change_sites, false, clear_sites},
    {"hills", "knoll", 300, change_hills, false, look_over_hills},
    {"whims", "gravel", 800, nullptr, false, follow_whims},
    {"fancies", "gravel", 800, change_rules, false, follow_whims},
    {"sailors", "inlet v1.2", 600, nullptr, false, sail_by_whims},
    {"prey", "gravel", 1500, change_wings, false, end_flights},
    {"scrap", "knoll", 1500, nullptr, false, end_works},
    {"cargo", "inlet v1.2", 1200, nullptr, false, end_crossings},
    {"pointers", "gravel", 30, change_rules, false, click_everywhere},
    {"papers", "gravel", 60, nullptr, false, keep_papers},
    {"duel", "gravel", 250, nullptr, false, beat_the_last},
    {"turmoil", "knoll", 1200, drown_the_hill, false, live_in_turmoil},
    {"uproar", "knoll", 1200, change_everything, true, live_in_turmoil},
    {"havoc", "inlet v1.2", 2000, change_everything, false, live_in_turmoil},
    {"riot", "oxbow", 2000, drown_the_hill, true, live_in_turmoil},
    {"corner", "quarry", 1500, drown_the_hill, false, live_in_the_corner},
    {"border", "gravel", 1500, change_everything, true, live_in_the_corner},
    {"brawl", "gravel", 1500, change_everything, false, live_in_turmoil},
    {"limits", "gravel", 900, change_limits, false, reach_the_limit},
};

}  // namespace

// The table has static storage, so the span stays valid for the whole run, and its length follows
// from the rows.
std::span<const Battle> battles() { return all; }
// GoogleTest finds this by argument-dependent lookup, so it has to stay in the namespace of Battle
// and outside the unnamed one.
void PrintTo(const Battle& battle, std::ostream* out) { *out << battle.name; }

}  // namespace zq::test
