// A whole match of four machines, with all that players do to each other in it.
#pragma once

#include <array>
#include <string>
#include <vector>

#include "support/player/machine.h"

namespace zq::test {

// With "ZQ_FULL_LENGTH" set, the long scenarios take as long as they do between people.
bool full_length();

struct Pause {
  std::string census;
  std::vector<int> ticks;  // at which each machine stood
};

// For a test whose own links lose packets: told false before a census, and true after it.
using SetLossy = std::function<void(bool)>;

// Pauses the match, waits without loss until all have the same census, and goes on. Throws when they never do, when
// one has refused a record, or when one has printed an error of the simulation.
Pause take_census(const std::vector<Machine*>& machines, const SetLossy& set_lossy = {});

// A living unit as "units" lists it.
struct SeenUnit {
  std::string number, type;
  int x = 0, z = 0, health = 0;
  double unbuilt = 0;
};
std::vector<SeenUnit> units_of(Machine& machine, int seat);
std::string spawn(Machine& machine, const std::string& type, int x, int z);  // for its human; answers the number

// The host and a second player with a computer each, a third who is the host's ally, and a watcher.
using FourMachines = std::array<Machine*, 4>;

// From the main menus into the battle room.
void meet_for_full_match(const FourMachines& machines);
// From the battle room, which all have entered in that order, to the scores. A census is taken every 900 ticks.
std::vector<Pause> play_full_match(const FourMachines& machines, int ticks, const SetLossy& set_lossy = {});

}  // namespace zq::test
