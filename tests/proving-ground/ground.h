// The proving ground: counts how often units of the real game do what they are told, at many random places.
//
// A row of a table is a sentence, the share that must come true, and a trial that is played at each place. A row that
// falls below its floor prints the command that repeats its worst place.
#pragma once

#include <gtest/gtest.h>

#include <functional>
#include <ostream>
#include <random>
#include <string>
#include <vector>

#include "base/measures.h"
#include "sim/match-fixture.h"

namespace zq::test {

// One place of a row: the same number brings the same place.
class Place {
 public:
  explicit Place(u32 number) : random_(number) {}
  i32 between(i32 low, i32 high) { return low + static_cast<i32>(random_() % static_cast<u32>(high - low + 1)); }

 private:
  std::minstd_rand random_;
};

inline constexpr u32 second = ticks_a_second;
inline constexpr i32 near = 24;  // world units

struct Row {
  const char* name;                  // an English sentence
  f64 floor;                         // of the mean of what the trial answers
  std::function<f64(Place&)> trial;  // 0 for nothing to 1 for all that it should do
};
std::ostream& operator<<(std::ostream& out, const Row& row);

// What the land looks like. Maps are 1,024 world units wide and level, but for a hill, an island in the sea, or a mesa
// or a ridge from north to south, which nobody climbs. A gate of 144 world units may lead through it. Behind a ridge
// there is more.
enum class Land : u8 { flat, sea, island, hill_in_the_east, mesa, ridge, gate };
inline constexpr i32 map_middle = 512;

// A match of the game's own units, whose players never run out of anything. Places are whole world units.
class Ground : public MatchFixture {
 public:
  explicit Ground(Land land = Land::flat, void (*change)(MatchSetup&) = nullptr);

  struct Spot {
    i32 x = map_middle, z = map_middle;
  };
  static Spot away(Spot from, i32 distance, i32 degrees);
  static Spot somewhere(Place& place);  // around the middle, by up to 100

  static FixedVec3 fixed(Spot at) { return {at.x * 65536, 0, at.z * 65536}; }

  u16 add(u8 player, const char* type, Spot at);
  void put_feature(const char* name, Spot at);
  bool feature_at(Spot at);  // any
  void calm(u16 unit);       // it stays where it is and does not fire
  void hide();               // the whole map, which players then explore
  void play(u32 ticks);
  bool play_until(const std::function<bool()>& done, u32 limit);
  void hurry(u8 player, const char* kind);  // what has been begun of it is nearly finished

  // Those of a kind that a player has; the first of them, or 0.
  std::vector<u16> all_of(u8 player, const char* kind, bool finished = true);
  u16 first_of(u8 player, const char* kind);

  Spot spot(u16 unit) { return {this->unit(unit).x >> 16, this->unit(unit).z >> 16}; }
  f64 distance(u16 unit, Spot to);
  bool alive(u16 unit);
  bool whole(u16 unit);                    // not hurt
  u32 layer(u16 unit);                     // of unit_state
  bool at_rest(u16 unit);                  // has only what it does by itself
  bool fires_within(u16 unit, u32 ticks);  // a shot that begins only now
};

using Trial = std::function<f64(Place&)>;
using Spot = Ground::Spot;

u16 type(const char* name);
Spot to_the_side(Place& place, Spot from, i32 least, i32 most);  // so far away, in any direction

struct Distance {
  i32 least, most;
};

// All tables hold their rows in a file of their own, which ends with
//   INSTANTIATE_TEST_SUITE_P(Weapons, ProvingGround, testing::ValuesIn(rows), row_name);
class ProvingGround : public testing::TestWithParam<Row> {};
std::string row_name(const testing::TestParamInfo<Row>& row);

}  // namespace zq::test
