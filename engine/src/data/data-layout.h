// Data layout: the folders in which a game keeps its definitions. A mod may rename them.
#pragma once

#include <string>
#include <string_view>

#include "base/enum-rows.h"
#include "base/numbers.h"

namespace zq::data::defs {

enum class DataDirectory : u8 { units, weapons, gamedata, ai, guis, unitpics, download };
constexpr std::size_t data_directory_count = 7;

struct DataLayout {
  base::EnumRow<DataDirectory, std::string> directories[data_directory_count] = {
      {DataDirectory::units, "units"},       {DataDirectory::weapons, "Weapons"},
      {DataDirectory::gamedata, "gamedata"}, {DataDirectory::ai, "ai"},
      {DataDirectory::guis, "guis"},         {DataDirectory::unitpics, "unitpics"},
      {DataDirectory::download, "download"}};
  std::string unit_extension = "FBI";
  std::string map_units_section = "units";
  u8 network_version[2] = {3, 1};
  std::string side_names[2] = {"Arm", "Core"};
};

// Set once at the start, before any definition is read.
void use_data_layout(const DataLayout& layout);
const DataLayout& data_layout();

const std::string& directory_name(DataDirectory directory);
std::string data_path(DataDirectory directory, std::string_view name);  // the folder, a slash and the name
std::string gui_path(std::string_view name);
const std::string& unit_extension();
std::string_view side_name(std::size_t side);  // of side 0 or 1, else empty

}  // namespace zq::data::defs
