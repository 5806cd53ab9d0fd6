/*
 * Reads the sides from the side data into a table of fixed size, then works out which interface
 * and font files they name. Loading picks the language's variant of the file, parses it and takes
 * sections SIDE0, SIDE1 and so on until one is missing. The table's count covers only sides read
 * in full, and the later functions look no further than that. side_missing_files builds its paths
 * through side_file_path, so both agree on where a file is expected.
 */
#include "data/definitions/sides.h"

#include <algorithm>

#include "data/data-layout.h"
#include "data/definitions/files.h"
#include "data/text-keys.h"

namespace zq::data::defs {
namespace {

namespace tdf = formats::tdf;

// In the order of SideDef::rectangles.
constexpr const char* rectangle_names[] = {
    "LOGO",           "ENERGYBAR",     "ENERGYNUM",     "METALBAR",     "METALNUM",    "TOTALUNITS",
    "TOTALTIME",      "ENERGYMAX",     "METALMAX",      "ENERGY0",      "METAL0",      "ENERGYPRODUCED",
    "ENERGYCONSUMED", "METALPRODUCED", "METALCONSUMED", "LOGO2",        "UNITNAME",    "DAMAGEBAR",
    "UNITENERGYMAKE", "UNITENERGYUSE", "UNITMETALMAKE", "UNITMETALUSE", "MISSIONTEXT", "UNITNAME2",
    "DAMAGEBAR2",     "NAME",          "DESCRIPTION",   "RELOAD1",      "RELOAD2",     "RELOAD3",
};
// Names and rectangles are matched by position alone, so a name added or dropped must change both
// arrays.
static_assert(std::size(rectangle_names) == std::size(SideDef{}.rectangles));

// Stops at the first missing rectangle, with those before it already stored. The side's name must
// be set beforehand, since the error text uses it.
bool read_rectangles(const tdf::Block* section, SideDef& side, std::string& error) {
  for (std::size_t i = 0; i < std::size(rectangle_names); ++i) {
    const tdf::Block* rectangle = tdf::find_child(section, rectangle_names[i]);
    if (!rectangle) {
      error = std::string("Section [") + rectangle_names[i] + "] is missing from GAMEDATA/SIDEDATA.TDF for the " +
              side.name + " side";
      return false;
    }
    const TextKeys keys{rectangle};
    side.rectangles[i] = {keys.whole<i32>("x1"), keys.whole<i32>("y1"), keys.whole<i32>("x2"), keys.whole<i32>("y2")};
  }
  return true;
}

}  // namespace

bool side_table_load(const tdf::OwnedDocument& document, SideTable& table) {
  table = {};
  for (u32 i = 0; i < max_sides; ++i) {
    const tdf::Block* section = tdf::find_child(&document.root, ("SIDE" + std::to_string(i)).c_str());
    // Numbers must run without a gap: with SIDE0 and SIDE2 in the file, only SIDE0 is read.
    if (!section) break;
    const TextKeys keys{section};
    SideDef& side = table.sides[i];
    set_text(side.name, keys.text("name"));
    set_text(side.name_prefix, keys.text("nameprefix"));
    set_text(side.commander, keys.text("commander"));
    set_text(side.interface_gaf, keys.text("intgaf"));
    set_text(side.font, keys.text("font"));
    // Recorded apart from the text, because a key may be there and still give no name.
    // side_missing_files passes over a side without the key but counts one whose name is empty.
    table.names_gaf[i] = tdf::find_value(section, "intgaf") != nullptr;
    table.names_font[i] = tdf::find_value(section, "font") != nullptr;
    side.energy_color = keys.whole<i32>("energycolor");
    side.metal_color = keys.whole<i32>("metalcolor");
    side.index = static_cast<i32>(i);
    // A side is counted only after its rectangles are read. On failure the sides before it stay in
    // the table, and the count leaves out the faulty one.
    if (!read_rectangles(section, side, table.error)) return false;
    ++table.count;
  }
  return true;
}

bool load_side_data(const Files& files, SideTable& table, const char* word) {
  char path[256];
  build_variant_path(files, path, sizeof path, directory_name(DataDirectory::gamedata), "sidedata", "TDF", word);
  tdf::OwnedDocument document;
  return load_tdf_file(files, path, document) && side_table_load(document, table);
}

bool side_file_path(const Files& files, const SideTable& table, u32 side, SideFile file, const char* word, char* buffer,
                    std::size_t size) {
  // The count is capped as well, so a larger value in the table can't lead past the array.
  if (side >= std::min<u32>(table.count, max_sides)) return false;
  const bool gaf = file == SideFile::gaf;
  const std::string_view name = gaf ? text_of(table.sides[side].interface_gaf) : text_of(table.sides[side].font);
  if (name.empty()) return false;
  build_variant_path(files, buffer, size, gaf ? "anims" : "fonts", name, gaf ? "GAF" : "FNT", word);
  return true;
}

std::size_t side_missing_files(const Files& files, const SideTable& table, const char* word,
                               std::span<SideMissingFile> missing) {
  std::size_t count = 0;
  // All interface files come before all fonts, so a short `missing` fills up with interface files
  // first.
  for (const SideFile file : {SideFile::gaf, SideFile::font}) {
    const bool gaf = file == SideFile::gaf;
    for (u32 side = 0; side < std::min<u32>(table.count, max_sides); ++side) {
      if (!(gaf ? table.names_gaf : table.names_font)[side]) continue;
      char path[512];
      const bool named = side_file_path(files, table, side, file, word, path, sizeof path);
      // Without an `exists` callback, every file that is named counts as missing.
      if (named && files.exists && files.exists(files.context, path)) continue;
      if (count < missing.size()) {
        // An empty name has no path to show, so a bare extension in its folder stands for it.
        std::string shown = named ? path : gaf ? "anims/.GAF" : "fonts/.FNT";
        std::replace(shown.begin(), shown.end(), '\\', '/');
        missing[count] = {side, file, shown};
      }
      // Counting goes on when `missing` is full, so an empty span can be used to learn the number,
      // and the result may be larger than the span.
      ++count;
    }
  }
  return count;
}

}  // namespace zq::data::defs
