/*
 * Reads a map description from TDF text into names, schemas and start positions, and picks a
 * schema for a number of players. Parsing goes from the GlobalHeader section to its numbered
 * Schema sections, and from each of those to its specials. The choice works on the parsed map
 * alone and returns a pointer into it, so the map must outlive that pointer with its schemas
 * unchanged.
 */
#include "formats/ota.h"

#include <algorithm>

#include "formats/tdf.h"

namespace zq::formats::ota {
namespace {

constexpr std::size_t max_bytes = 4 << 20;
constexpr const char* network_types[] = {"Network 1", "Network 2", "Network 3", "Network 4"};

// The number in "Schema 3" or "StartPos3"; -1 when `text` begins otherwise.
i32 number_after(std::string_view prefix, std::string_view text) {
  if (text.size() <= prefix.size()) return -1;
  const std::string start{text.substr(0, prefix.size())};
  if (tdf::compare_nocase(start.c_str(), std::string(prefix).c_str()) != 0) return -1;
  const std::string rest{text.substr(prefix.size())};
  // A rest without a digit, as in "StartPosX", counts as no match.
  return rest.find_first_of("0123456789") == std::string::npos ? -1 : tdf::parse_int(rest.c_str());
}

// A missing key gives 0. A number beyond 16 bits stops at the nearest end: 40000 becomes 32767 and
// does not wrap to a negative place.
i16 coordinate(const tdf::Block* block, const char* key) {
  return static_cast<i16>(std::clamp(tdf::get_int(block, key, 0), -32768, 32767));
}

std::vector<StartPosition> read_starts(const tdf::Block* schema) {
  std::vector<StartPosition> starts;
  const tdf::Block* specials = tdf::find_child(schema, "specials");
  for (u32 i = 0; i < tdf::child_count(specials); ++i) {
    const tdf::Block* special = tdf::child_at(specials, i);
    const i32 player = number_after("StartPos", tdf::find_text(special, "SpecialWhat"));
    // The text counts players from 1, the result from 0: StartPos1 becomes number 0, and StartPos0
    // is left out.
    if (player > 0) starts.push_back({player - 1, coordinate(special, "XPos"), coordinate(special, "ZPos")});
  }
  return starts;
}

}  // namespace

ParseResult parse(std::string_view text) {
  using base::bytes::DecodeCode;
  using base::bytes::DecodeError;
  if (text.size() > max_bytes) return DecodeError{DecodeCode::over_limit, max_bytes, "OTA input exceeds 4 MiB limit"};
  tdf::OwnedDocument document;
  tdf::ParseError error;
  if (!document.parse(text, &error)) {
    return DecodeError{DecodeCode::malformed, error.offset, "OTA text is not well formed"};
  }
  const tdf::Block* header = tdf::find_child(&document.root, "GlobalHeader");
  if (!header) return DecodeError{DecodeCode::not_found, 0, "OTA has no GlobalHeader section"};

  MapMetadata map;
  map.mission_name = tdf::find_text(header, "missionname");
  map.mission_description = tdf::find_text(header, "missiondescription");
  for (u32 i = 0; i < tdf::child_count(header); ++i) {
    const tdf::Block* section = tdf::child_at(header, i);
    const i32 index = number_after("Schema", section->name);
    if (index < 0) continue;
    map.schemas.push_back(
        {static_cast<u32>(index), std::string(tdf::find_text(section, "Type")), read_starts(section)});
  }
  // Schemas with the same number stay in file order, which decides between equals in the selection
  // below.
  std::stable_sort(map.schemas.begin(), map.schemas.end(),
                   [](const Schema& a, const Schema& b) { return a.index < b.index; });
  return map;
}

const Schema* select_multiplayer_schema(const MapMetadata& map, u32 players) {
  const Schema* choice = nullptr;
  for (const char* type : network_types) {
    for (const Schema& schema : map.schemas) {
      if (schema.starts.empty() || tdf::compare_nocase(schema.type.c_str(), type) != 0) continue;
      const bool fits = schema.starts.size() == players;
      // For 4 players and schemas of 2, 8 and 4 starts met in that order, 8 replaces 2 as the
      // larger and 4 replaces 8 as the exact fit. After that only another exact fit can replace
      // it. With 0 players each match replaces the one before, so the last stays.
      const bool better = !choice || (choice->starts.size() != players && schema.starts.size() > choice->starts.size());
      if (players == 0 || fits || better) choice = &schema;
    }
  }
  return choice;
}

}  // namespace zq::formats::ota
