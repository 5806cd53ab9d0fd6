// Destination: a managed folder while one import holds it.
#pragma once

#include <map>

#include "content/files/private-files.h"
#include "content/inventory.h"

namespace kry::content {

// False when the name is free, true when it holds that file already. Anything else is a conflict, and throws.
bool same_file_at(const files::Descriptor& directory, const std::string& name, const File& file);

class Destination {
 public:
  explicit Destination(const std::filesystem::path& folder);  // made if need be; throws while another import has it

  struct Place {
    files::Descriptor directory;
    std::string name;
  };
  // Makes its folders. What was there before counts under any spelling, as it does for the game.
  Place place_of(std::string_view target);
  bool holds(const File& file);
  files::PartialFile partial_of(const File& file) const;

 private:
  std::string spelling(const files::Descriptor& directory, const std::string& way, std::string_view name);

  files::Descriptor folder_, staging_, lock_;
  // For each folder, its earlier names under their small letters. An import itself adds only names in small letters.
  std::map<std::string, std::map<std::string, std::string, std::less<>>> spellings_;
};

}  // namespace kry::content
