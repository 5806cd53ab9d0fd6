/*
 * Reads the game's sight tables and turns each into a ray pattern. The shared table reader calls
 * back into `LosTables`, which it carries as an untyped context: `resize` has to come first,
 * because `table` stores each pattern by index. A pattern that cannot be built leaves its message
 * in the context, and `load_sight_tables` throws it once the reader reports failure.
 */
#include "sim/rules/sight/sight-tables.h"

#include <algorithm>
#include <stdexcept>
#include <string>

#include "data/definitions/files.h"
#include "formats/tdf.h"

namespace zq::sim::visibility_state {
namespace {

constexpr std::size_t longest_line = 511;

struct LosTables {
  std::vector<AltitudeSightPattern> patterns;
  std::string error;

  static void resize(void* context, i16 count) {
    static_cast<LosTables*>(context)->patterns.assign(static_cast<std::size_t>(std::max<i16>(count, 0)), {});
  }

  static bool table(void* context, i16 index, const formats::tdf::Block* section, i16 count) {
    std::vector<std::string_view> lines;
    for (i32 line = 1; line <= count; ++line) {
      const char* text = formats::tdf::find_value(section, ("line" + std::to_string(line)).c_str());
      // A missing line becomes an empty one, so the pattern builder still gets `count` lines.
      lines.push_back(std::string_view{text ? text : ""}.substr(0, longest_line));
    }
    auto& tables = *static_cast<LosTables*>(context);
    auto built = build_altitude_pattern(lines);
    if (built.error) {
      tables.error = "gamedata/los.tdf TABLE" + std::to_string(index + 1) + ": " + built.error;
      return false;
    }
    tables.patterns[static_cast<std::size_t>(index)] = std::move(built.pattern);
    return true;
  }
};

}  // namespace

std::vector<AltitudeSightPattern> load_sight_tables(const data::defs::Files& files) {
  LosTables tables;
  if (!data::defs::load_gamedata_tables(files, {&tables, LosTables::resize, LosTables::table})) {
    throw std::runtime_error(tables.error.empty() ? "cannot load gamedata/los.tdf" : tables.error);
  }
  // A member of a local is not moved implicitly on return; without the move all patterns would be
  // copied.
  return std::move(tables.patterns);
}

}  // namespace zq::sim::visibility_state
