// Side data: what the game says of each of its sides.
#pragma once

#include <span>
#include <string>

#include "data/side-def.h"

namespace zq::formats::tdf {
struct OwnedDocument;
}

namespace zq::data::defs {

struct Files;

constexpr std::size_t max_sides = 5;

struct SideTable {
  SideDef sides[max_sides];
  bool names_gaf[max_sides] = {};  // is the key there?
  bool names_font[max_sides] = {};
  u32 count = 0;
  std::string error;
};

// False when a side lacks one of its rectangles; the table's error then names it.
bool side_table_load(const formats::tdf::OwnedDocument& document, SideTable& table);
bool load_side_data(const Files& files, SideTable& table, const char* word);

enum class SideFile : u8 { gaf, font };

// False for a side that doesn't name that file.
bool side_file_path(const Files& files, const SideTable& table, u32 side, SideFile file, const char* word, char* buffer,
                    std::size_t size);

struct SideMissingFile {
  u32 side = 0;
  SideFile file = SideFile::gaf;
  std::string path;
};
// Counts the files that sides name and the game lacks, and records as many as there is room for.
std::size_t side_missing_files(const Files& files, const SideTable& table, const char* word,
                               std::span<SideMissingFile> missing);

}  // namespace zq::data::defs
