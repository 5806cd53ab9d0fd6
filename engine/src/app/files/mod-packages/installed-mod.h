// Installed mods: what the folders of the Mods folder hold, and what it means to install another one there.
#pragma once

#include <filesystem>
#include <optional>
#include <string>

#include "base/numbers.h"

namespace zq::data::mod_profile {
struct ModProfile;
}

namespace zq::app::mod_install {

struct Incoming {
  std::string id;  // names its folder, too
  std::string title, version;
  i64 revision = 0;  // of its packaging; 0: unknown

  bool same_version(const Incoming& other) const { return id == other.id && version == other.version; }
};
Incoming mod_version(const data::mod_profile::ModProfile& profile);

struct InstalledMod {
  enum class State : u8 { missing, unreadable, readable };  // unreadable: something that isn't a mod
  State state = State::missing;
  Incoming mod{};

  bool readable() const { return state == State::readable; }
  bool same(const InstalledMod& other) const {
    return state == other.state && mod.same_version(other.mod) && mod.revision == other.mod.revision;
  }
};
InstalledMod read_installed_mod(const std::filesystem::path& folder);
std::optional<InstalledMod> read_kept_version(const std::filesystem::path& folder);  // of the mod there

struct InstallPlan {
  enum class Kind : u8 {
    install,
    update,             // the same version in other packaging
    already_installed,  // even the same revision
    another_version,
    folder_in_use,  // by something else
    no_free_name
  };
  Kind kind = Kind::install;
  std::string folder;                // to install into; empty when there is none
  std::string alongside;             // a free one
  InstalledMod installed;            // in the folder that it is about
  std::optional<InstalledMod> kept;  // of it
  bool older = false;                // the package's revision
};
InstallPlan plan_install(const Incoming& incoming, const std::filesystem::path& mods_folder);

std::string version_label(const Incoming& mod, bool with_revision);  // "1.0 revision 3"

// The versions that would change places; empty when the mod keeps none.
struct RollBackOffer {
  std::string from, to;
};
RollBackOffer roll_back_offer(const std::filesystem::path& folder);

}  // namespace zq::app::mod_install
