/*
 * Keeps the one layout in force for the whole program and builds folder names and paths from it.
 * Until use_data_layout stores another, the defaults hold. The returned references and views point
 * into this shared layout, so a later replacement changes what they show.
 */
#include "data/data-layout.h"

namespace zq::data::defs {
namespace {

// Built at the first call, so it is ready even for code that runs before main.
DataLayout& current() {
  static DataLayout layout;
  return layout;
}

}  // namespace

void use_data_layout(const DataLayout& layout) { current() = layout; }
const DataLayout& data_layout() { return current(); }

const std::string& directory_name(DataDirectory directory) { return base::said_of(current().directories, directory); }

std::string data_path(DataDirectory directory, std::string_view name) {
  std::string path = directory_name(directory) + "/";
  return path.append(name);
}

std::string gui_path(std::string_view name) { return data_path(DataDirectory::guis, name); }

const std::string& unit_extension() { return current().unit_extension; }

std::string_view side_name(std::size_t side) {
  return side < 2 ? std::string_view(current().side_names[side]) : std::string_view();
}

}  // namespace zq::data::defs
