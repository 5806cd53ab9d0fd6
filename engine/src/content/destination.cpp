/*
 * Finds where a target goes inside a managed folder and tells whether its bytes are there already.
 * Construction opens the folder, then ".import" in it, then takes the lock there, which relies on
 * the order in which the members are declared. `place_of` walks the target name by name, using for
 * each part the spelling found on disk, and `holds` compares what lies at the end of that way.
 */
#include "content/destination.h"

#include "base/ascii.h"
#include "content/digests.h"

namespace kry::content {

bool same_file_at(const files::Descriptor& directory, const std::string& name, const File& file) {
  const files::Descriptor existing = files::open_existing(directory, name);
  if (!existing) return false;
  // The size comes first, so that a file of another length is refused without being hashed.
  if (files::checked_size(existing) == file.bytes && digest_descriptor(existing, file.bytes) == file.sha256)
    return true;
  throw std::runtime_error("Destination conflict; existing content preserved: " + file.target);
}

Destination::Destination(const std::filesystem::path& folder)
    : folder_(files::open_directory(folder, true)),
      staging_(files::directory_at(folder_, ".import", true)),
      lock_(files::lock(staging_)) {}

std::string Destination::spelling(const files::Descriptor& directory, const std::string& way, std::string_view name) {
  // Each folder is listed once, and names added later are not seen. If "Music" was there, it is
  // kept under "music", so "music/2.wav" goes into "Music".
  const auto [names, is_new] = spellings_.try_emplace(way);
  if (is_new) {
    for (const std::string& found : files::names_in(directory)) names->second[zq::base::lower(found)] = found;
  }
  const auto earlier = names->second.find(name);
  return earlier == names->second.end() ? std::string{name} : earlier->second;
}

Destination::Place Destination::place_of(std::string_view target) {
  files::Descriptor directory = files::duplicate(folder_);
  for (std::size_t start = 0;;) {
    const std::size_t end = target.find('/', start);
    std::string name = spelling(directory, std::string{target.substr(0, start)}, target.substr(start, end - start));
    if (end == target.npos) return {std::move(directory), std::move(name)};
    directory = files::directory_at(directory, name, true);
    start = end + 1;
  }
}

bool Destination::holds(const File& file) {
  const Place place = place_of(file.target);
  return same_file_at(place.directory, place.name, file);
}

files::PartialFile Destination::partial_of(const File& file) const { return {staging_, file.sha256 + ".part"}; }

}  // namespace kry::content
