/*
 * Translates a mod profile into the two structures by which the game's data is found: the names of
 * its folders and the plan for mounting archives. Without a profile both keep their defaults,
 * apart from one switch in the plan.
 */
#include "app/files/game-folder/mods/data-layout.h"

#include <algorithm>

#include "data/mods/mod-profile.h"

namespace zq::app {

data::defs::DataLayout data_layout_of(const data::mod_profile::ModProfile* profile) {
  data::defs::DataLayout layout;
  if (!profile) return layout;
  const auto& names = profile->layout.directories;
  using data::defs::DataDirectory;
  const auto name = [&](DataDirectory directory, const std::string& folder) {
    // The enum's value is the index into `directories`.
    layout.directories[static_cast<std::size_t>(directory)].said = folder;
  };
  name(DataDirectory::units, names.units);
  name(DataDirectory::weapons, names.weapons);
  name(DataDirectory::gamedata, names.gamedata);
  name(DataDirectory::ai, names.ai);
  name(DataDirectory::guis, names.guis);
  name(DataDirectory::unitpics, names.unitpics);
  name(DataDirectory::download, names.download);
  layout.unit_extension = profile->layout.unit_extension;
  layout.map_units_section = profile->layout.map_units_section;
  for (int i = 0; i < 2; ++i) {
    // Clamped before the cast to a byte, which would turn 300 into 44. Here 300 becomes 127, and
    // -1 becomes 0.
    layout.network_version[i] = static_cast<u8>(std::clamp(profile->identity.network_version[i], 0, 127));
    layout.side_names[i] = profile->identity.side_names[i];
  }
  return layout;
}

DiscoveryPlan discovery_plan_of(const data::mod_profile::ModProfile* profile) {
  DiscoveryPlan plan;
  // Holds for the plain game too, so it is set before the return.
  plan.extra_in_roots = true;
  if (!profile) return plan;
  plan.revision_archive = profile->layout.revision_archive;
  plan.expansion_pattern = profile->layout.archive_patterns.vmx;
  plan.unit_pattern = profile->layout.archive_patterns.ufo;
  plan.main_pattern = profile->layout.archive_patterns.hpi;
  return plan;
}

}  // namespace zq::app
