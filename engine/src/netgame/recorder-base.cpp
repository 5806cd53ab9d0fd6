/*
 * Turns the text of a base file into a list of buildings, words the outcome for the user, and
 * supplies a built-in layout. The reader collects into a list of its own and hands it over only
 * after the whole text has passed, so a refused text changes nothing for the caller. The status it
 * answers is the number that the wording function takes.
 */
#include "netgame/recorder-base.h"

#include <cstdlib>
#include <sstream>

namespace zq::netgame {
namespace {

// `read` must stay first: its value 0 is what callers take for success.
enum Status { read, bad_line, too_far, too_many, no_buildings };

constexpr std::size_t most_buildings = 64, longest_unit_name = 31;
constexpr long farthest = 2048;

}  // namespace

int recorder_read_base(std::string_view text, RecorderBase& base) {
  RecorderBase found;
  std::istringstream lines{std::string{text}};
  for (std::string line; std::getline(lines, line);) {
    std::istringstream words{line.substr(0, line.find(';'))};
    std::string unit, more;
    long x = 0, z = 0;
    if (!(words >> unit)) continue;
    // A fourth word spoils the line: "tower 10 20 5" is refused, but "tower 10 20 ; 5" has lost
    // its tail above and passes.
    if (!(words >> x >> z) || words >> more || unit.size() > longest_unit_name) return bad_line;
    // Checked while still `long`, so that the casts to 16 bits below lose nothing.
    if (x < -farthest || x > farthest || z < -farthest || z > farthest) return too_far;
    if (found.buildings.size() == most_buildings) return too_many;
    found.buildings.push_back({unit, static_cast<i16>(x), static_cast<i16>(z)});
  }
  if (found.buildings.empty()) return no_buildings;
  base = std::move(found);
  return read;
}

const char* recorder_base_read_text(int status) {
  switch (status) {
    case read:
      return "The base was read";
    case too_far:
      return "A building of the base is over 2048 from the commander";
    case too_many:
      return "A base has at most 64 buildings";
    case no_buildings:
      return "The base file names no building";
    default:
      return "Each line of a base file must read: UNIT X Z";
  }
}

void recorder_standard_base(RecorderBase& base) {
  const std::string energy{RecorderBase::any_energy}, metal{RecorderBase::any_metal},
      factory{RecorderBase::any_factory};
  base.buildings = {{energy, -112, -96}, {energy, -112, 0}, {energy, -112, 96},
                    {metal, 0, -112},    {metal, 0, 112},   {factory, 144, 0}};
}

}  // namespace zq::netgame
