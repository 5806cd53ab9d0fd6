// Mod package: a ZIP archive that holds a mod's folder, checked before anything of it is unpacked.
#pragma once

#include <filesystem>
#include <fstream>
#include <memory>
#include <optional>

#include "app/files/mod-packages/refusal.h"
#include "assets/zip/zip-stream.h"
#include "data/mods/mod-profile.h"
#include "platform/storage/preferences.h"

namespace zq::app::mod_install {

// The archive while it is read. Its hooks point to it.
class PackageFile {
 public:
  explicit PackageFile(const std::filesystem::path& path);
  bool is_open() const { return stream_.is_open(); }
  u64 size() const { return size_; }
  formats::zip::SourceHooks source();

 private:
  std::ifstream stream_;
  u64 size_ = 0;
};

struct PackagedFile {
  std::size_t entry = 0;  // in the directory
  std::string name;       // below the mod's folder
};

struct Package {
  std::filesystem::path path;
  std::string file_name;
  formats::zip::StreamDirectory directory;
  std::vector<PackagedFile> files;   // without entries of folders
  std::vector<std::string> folders;  // each after the one that holds it
  std::shared_ptr<const data::mod_profile::ModProfile> profile;
  std::vector<std::string> warnings;  // of the profile
  u64 unpacked_size = 0;
  bool kept_version_left_out = false;  // one that the packager's own game had kept
};

struct PackageOptions {
  bool accept_unimplemented_hacks = false;
  const platform::preferences::Map* preferences = nullptr;  // for parameters that follow them; not owned
  std::filesystem::path game_folder{};                      // its settings count when the package has none
};

// Only the archive's directory and the mod's profile are read.
std::optional<Package> open_package(const std::filesystem::path& path, const PackageOptions& options, Problem& problem);

}  // namespace zq::app::mod_install
