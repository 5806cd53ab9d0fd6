/*
 * Sorts archives into parts of the game by file name alone, without opening them. parts_of runs
 * the names of a list through part_of_archive and marks the kinds that turn up.
 */
#include "app/game-files/game-parts.h"

#include <algorithm>
#include <span>

#include "app/startup/text-paths.h"
#include "base/ascii.h"

namespace zq::app::game_files {
namespace {

using ui::game_files::PartKind;

constexpr std::string_view base_archives[] = {"brunma1.hpi", "brunma2.hpi", "brunma3.hpi", "brunma4.hpi", "worlds.hpi"};
constexpr std::string_view velmoran_archives[] = {"vmdata.vmx", "vmmaps.vmx", "vmmiss.vmx"};
constexpr std::string_view sordane_archives[] = {"sodata.vmx", "somaps.vmx"};

bool one_of(std::string_view name, std::span<const std::string_view> names) {
  return std::ranges::find(names, name) != names.end();
}

bool numbered_sordane_archive(std::string_view name) {
  // The length is tested first, so name[7] exists. "sordane1.hpi" to "sordane8.hpi" pass;
  // "sordane10.hpi" is too long.
  return name.size() == 12 && name.starts_with("sordane") && name[7] >= '1' && name[7] <= '8' && name.ends_with(".hpi");
}

}  // namespace

PartKind part_of_archive(std::string_view file_name) {
  // The tables are in lower case, so the name must be too. A name that matches none counts as an
  // extra.
  const std::string name = base::lower(file_name);
  if (one_of(name, base_archives)) return PartKind::game_archives;
  if (name == "rev31.gp3") return PartKind::update;
  if (one_of(name, velmoran_archives)) return PartKind::velmoran;
  if (one_of(name, sordane_archives) || numbered_sordane_archive(name)) return PartKind::sordane;
  return PartKind::extra;
}

ui::game_files::PartsPresent parts_of(const std::vector<std::filesystem::path>& archives) {
  // Starts with no part present; several archives of one part set the same mark.
  ui::game_files::PartsPresent present{};
  for (const auto& archive : archives) {
    present[static_cast<std::size_t>(part_of_archive(path_to_utf8(archive.filename())))] = true;
  }
  return present;
}

}  // namespace zq::app::game_files
