// Saved game: the sections of a save bank that belong together, and the small ones among them.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "base/numbers.h"

namespace zq::sim::match_runtime {
class Match;
}
namespace zq::sim::world_environment {
struct MeteorState;
}

namespace zq::data::persist {

struct Bank;
struct Continuity;

constexpr const char* saved_game_description = "Brunmark 3.0";

// Units, ground and features of a match, and how it goes on. Answers how many scripts could not be saved.
u32 save_write_match(const sim::match_runtime::Match& match, Bank& bank);

// Throws when one of these numbers could not be of any match: before a running match is left for a new one.
void save_check_match(Bank& bank);

// Into a new match of the same map and players, whose tick and players are restored already. Answers how many things
// could not be restored. The players' records and `apply_continuity` have the last word.
u32 save_read_match(sim::match_runtime::Match& match, Bank& bank, const Continuity& continuity,
                    const std::function<u16(const char* name)>& feature_type);

struct SavedCamera {
  i32 x = 0, z = 0;  // the view's corner
};
void save_write_camera(Bank& bank, SavedCamera camera);
SavedCamera save_read_camera(Bank& bank, SavedCamera fallback);

void save_write_meteor(Bank& bank, const sim::world_environment::MeteorState& meteors);
void save_read_meteor(Bank& bank, sim::world_environment::MeteorState& meteors);

// Which program wrote the file, and what it must know to read it.
struct SavedCompatibility {
  u32 format = 1, simulation = 1;
  std::string game_version, writer, writer_version;
};
void save_write_compatibility(Bank& bank, const SavedCompatibility& record);
std::optional<SavedCompatibility> save_read_compatibility(Bank& bank);

// The mod that the match was played with.
struct SavedProfile {
  std::string id, version;
  i32 catalogue = 0;
  std::string simulation_hash, full_hash;
};
void save_write_profile(Bank& bank, const SavedProfile& profile);
std::optional<SavedProfile> save_read_profile(Bank& bank);
// What the rules of the match keep, a mod's or the game's own.
void save_write_rule_states(Bank& bank, const sim::match_runtime::Match& match);
// Throws when a rule refuses it.
void save_read_rule_states(Bank& bank, sim::match_runtime::Match& match);

}  // namespace zq::data::persist
