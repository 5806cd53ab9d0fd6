// Recording: how a battle went, one sign for each tick and part, in a text that people can read and compare.
#pragma once

#include <map>
#include <set>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/numbers.h"

namespace zq {
struct WorldView;
}
namespace zq::sim::match_runtime {
class Match;
}

namespace zq::test {

class Recording {
 public:
  void note_use(const sim::match_runtime::Match& match);  // before each tick: some orders are carried out at once
  // After each tick. `told`: what the match has told the program since it began, as a digest.
  void sample(sim::match_runtime::Match& match, const WorldView& view, u64 told);
  void sample_saved_parts(sim::match_runtime::Match& match);  // what a saved game brings back
  std::string text() const;
  std::string first_difference_of_parts(const std::string& recorded) const;  // of those that were sampled

 private:
  using Digests = std::vector<std::pair<const char*, u64>>;
  // Much to read, and mostly as it was at the tick before.
  struct Landscape {
    u64 read(std::vector<u32> now);  // its digest
    std::vector<u32> words;
    u64 digest = 0;
  };
  Digests saved_parts(const sim::match_runtime::Match& match);
  void add(const Digests& now);

  struct Part {
    const char* name;
    u64 digest = 0;     // of the last tick
    std::string signs;  // a dot where nothing has changed
  };
  std::vector<Part> parts_;
  Landscape features_, sight_;
  std::map<std::string_view, std::set<std::string_view>> used_;  // units, orders and weapons
  std::vector<u64> sums_;                                        // of everything, for each hundred ticks
  u32 ticks_ = 0;
};

// What the battle made use of: its "units", "orders" or "weapons".
std::set<std::string> used_in(const std::string& recorded, const std::string& what);

// Where two recordings part: "tick 312: health, players". Empty when they are equal.
std::string first_difference(const std::string& recorded, const std::string& played);

}  // namespace zq::test
