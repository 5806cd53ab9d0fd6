// Battles: a few short ones that together use every kind of unit, weapon, order and feature of the fixture game.
#pragma once

#include <initializer_list>
#include <iosfwd>
#include <memory>
#include <span>
#include <string_view>

#include "base/numbers.h"
#include "sim/match-fixture.h"
#include "sim/match-runtime/land/offline-effects.h"
#include "sim/rules/environment/world-environment.h"
#include "view/world-view.h"

namespace zq::test {

// A match on a map of the fixture game, with all that the program does for it while it ticks.
struct Battle;

class Field {
 public:
  // `resuming`: nothing stands on the map yet, for all comes with a saved game.
  explicit Field(const Battle& battle, bool resuming = false);
  ~Field();

  // Whole world units; the unit's index. A place that the match refuses fails the test.
  u16 add(u8 player, std::string_view type, i32 x, i32 z, bool finished = true);
  FixedVec3 at(i32 x, i32 z);
  u16 type(std::string_view name) const;
  void pay();  // fills the stores of all players
  void tick();
  void note(std::initializer_list<i64> values);  // what the recording would not see by itself

  std::map<std::string_view, u16> named;  // units that a battle speaks of again
  u64 told = 0;                           // a digest of all that the match has told the program
  sim::world_environment::MeteorState meteors;
  std::unique_ptr<MatchFixture> fixture;
  sim::match_runtime::Match& match;
  WorldView view;

 private:
  struct Listener;
  std::unique_ptr<Listener> listener_;
};

struct Battle {
  const char* name;
  const char* map;
  u32 ticks;
  void (*prepare)(MatchSetup& setup);     // before the match is made; may be missing
  bool computers;                         // play for both
  void (*fight)(Field& field, u32 tick);  // before each tick, from 0
};
std::span<const Battle> battles();
void PrintTo(const Battle& battle, std::ostream* out);  // for the names of tests

}  // namespace zq::test
