/*
 * Opens a mod's zip archive and checks it before any of its files are written out. open_package
 * runs a PackageReader, whose steps build on each other: the directory gives the entries, finding
 * the profile settles the mod's root folder, taking the entries needs that root and adds up their
 * sizes, and last the profile is unpacked and resolved. The first step that fails fills the shared
 * Problem and ends the chain, so a Package comes out complete or not at all.
 */
#include "app/files/mod-packages/package.h"

#include <algorithm>
#include <map>

#include "app/core/options/names.h"
#include "app/core/options/options.h"
#include "app/core/text/text-paths.h"
#include "app/files/game-folder/mods/mod-settings.h"
#include "base/ascii.h"
#include "data/mods/mod-resolver.h"

namespace zq::app::mod_install {
namespace {

namespace fs = std::filesystem;
namespace zip = formats::zip;

// The braces make the numbers 64 bits wide before the shift: 64 << 30 is 64 GiB, more than an int
// can hold. The directory may take 8 MiB and one entry 4 GiB.
constexpr zip::StreamLimits limits{
    .archive_size = u64{64} << 30, .entries = 65'535, .directory_size = u64{8} << 20, .entry_size = u64{4} << 30};
constexpr u64 largest_mod = u64{4} << 30, largest_profile = u64{256} << 10, largest_settings = u64{1} << 20;
// Files of a mod don't shrink to less than that part of their size.
constexpr u64 always_fine = u64{64} << 20, greatest_ratio = 200;
constexpr std::size_t most_folders = 16'384;
constexpr std::string_view profile_name = "zqmod.yaml";

// Several faults share one refusal; read() puts the message for the exact status in the Problem's
// `detail`.
Refusal refusal_of(zip::ZipStatus status) {
  switch (status) {
    case zip::ZipStatus::no_end_record:
      return Refusal::not_zip;
    case zip::ZipStatus::name_too_long:
    case zip::ZipStatus::unsafe_name:
    case zip::ZipStatus::duplicate_name:
    case zip::ZipStatus::not_utf8:
      return Refusal::unsafe_name;
    case zip::ZipStatus::encrypted:
      return Refusal::encrypted;
    case zip::ZipStatus::unknown_method:
      return Refusal::unsupported_method;
    case zip::ZipStatus::read_failed:
      return Refusal::unreadable;
    default:
      return Refusal::damaged;
  }
}

std::string_view first_part(std::string_view name) { return name.substr(0, name.find('/')); }

std::string_view last_part(std::string_view name) {
  if (name.ends_with('/')) name.remove_suffix(1);
  return name.substr(name.find_last_of('/') + 1);
}

// What other systems add to archives of theirs.
bool left_by_a_system(std::string_view name) {
  // .DS_Store and names that begin with "._" count at any depth, __MACOSX only as the first part.
  const std::string last = base::lower(last_part(name));
  return base::same_letters(first_part(name), "__macosx") || last == ".ds_store" || last.starts_with("._");
}

// Names are one tree, in which nothing may differ only in its capital letters.
class NameTree {
 public:
  enum class Added : u8 { fresh, known, clash };

  // `parent` becomes the folder that was added or found.
  Added add(std::size_t& parent, std::string_view part, bool folder) {
    // The key is the parent's id with the name in lower case, so "Data/a" and "data/b" meet at one
    // key, where the spelling tells them apart. Ids start at 1, as size() is read before the
    // insertion, which leaves 0 for the top.
    const auto [place, fresh] =
        parts_.try_emplace({parent, base::lower(part)}, Part{std::string{part}, parts_.size() + 1, folder});
    // One name used for both a file and a folder clashes as well.
    if (!fresh && (place->second.name != part || place->second.folder != folder)) return Added::clash;
    parent = place->second.id;
    return fresh ? Added::fresh : Added::known;
  }

 private:
  struct Part {
    std::string name;
    std::size_t id;
    bool folder;
  };
  std::map<std::pair<std::size_t, std::string>, Part> parts_;
};

struct PackageReader {
  PackageFile& file;
  const PackageOptions& options;
  Package& package;
  Problem& problem;
  std::string root{};  // the mod's folder in the archive, with its separator
  std::size_t profile_entry = 0;
  NameTree names{};

  const std::vector<zip::StreamEntry>& entries() const { return package.directory.entries; }

  // Returns false so that a check can refuse and end in one statement. The Problem is replaced
  // whole, so lines are added to it only afterwards.
  bool refuse(Refusal kind, std::string name = {}, std::string detail = {}) {
    problem = {.kind = kind, .name = std::move(name), .detail = std::move(detail)};
    return false;
  }

  bool read() {
    zip::ZipError error;
    if (!read_stream_directory(file.source(), file.size(), limits, package.directory, error)) {
      return refuse(refusal_of(error.status), error.name, zip_status_message(error.status));
    }
    return find_profile() && take_entries() && check_sizes() && read_profile();
  }

  // Case doesn't matter, so ZQMOD.YAML is found too; the first match wins.
  std::optional<std::size_t> entry_named(std::string_view name) const {
    for (std::size_t i = 0; i < entries().size(); ++i) {
      const zip::StreamEntry& entry = entries()[i];
      if (!entry.is_directory && base::same_letters(entry.name, name) && !left_by_a_system(entry.name)) return i;
    }
    return {};
  }

  // At the top, or in the only folder there.
  bool find_profile() {
    auto found = entry_named(profile_name);
    if (!found) {
      for (const zip::StreamEntry& entry : entries()) {
        if (left_by_a_system(entry.name)) continue;
        // The first entry sets the root, and the others must lie beneath it. "mod/zqmod.yaml"
        // gives "mod/"; a "readme.txt" beside that folder gets the archive refused.
        if (root.empty()) root = std::string{first_part(entry.name)} + "/";
        if (!entry.name.starts_with(root)) return refuse(Refusal::no_profile);
      }
      found = entry_named(root + std::string{profile_name});
    }
    if (!found) return refuse(Refusal::no_profile);
    profile_entry = *found;
    return true;
  }

  bool take_entries() {
    for (std::size_t i = 0; i < entries().size(); ++i) {
      const zip::StreamEntry& entry = entries()[i];
      if (left_by_a_system(entry.name)) continue;
      // find_profile made sure that entries not skipped above begin with `root`, so this cuts off
      // just that. The root folder's own entry leaves an empty name.
      const std::string name = entry.name.substr(root.size());
      if (name.empty()) continue;
      // This is the name kept_folder looks for: unpacked, it would pass for a version kept from an
      // earlier install.
      if (base::same_letters(first_part(name), ".backup")) {
        package.kept_version_left_out = true;
        continue;
      }
      if (entry.is_symbolic_link || entry.is_special_file) return refuse(Refusal::link, name);
      if (std::string reason = portable_name_problem(name); !reason.empty()) {
        return refuse(Refusal::unsafe_name, name, std::move(reason));
      }
      if (!add_name(name)) return false;
      if (entry.is_directory) continue;
      package.files.push_back({i, name});
      package.unpacked_size += entry.uncompressed_size;
    }
    return true;
  }

  // Walks the path part by part: "a/b/c.txt" adds the folders "a" and "a/b", then the file.
  // Parents therefore come before what they hold in package.folders, and folders without an entry
  // of their own are listed too.
  bool add_name(std::string_view name) {
    std::size_t parent = 0;
    for (std::size_t start = 0; start < name.size();) {
      const std::size_t end = std::min(name.find('/', start), name.size());
      const bool folder = end < name.size();
      const auto added = names.add(parent, name.substr(start, end - start), folder);
      if (added == NameTree::Added::clash) return refuse(Refusal::case_clash, std::string{name});
      if (folder && added == NameTree::Added::fresh) package.folders.emplace_back(name.substr(0, end));
      start = end + 1;
    }
    return package.folders.size() <= most_folders || refuse(Refusal::too_many_folders);
  }

  // Above 64 MiB, the archive must have at least a 200th of the size it unpacks to: 100 MiB needs
  // 512 KiB. open_package cleared `problem` and the steps before left it so, which is why it can
  // tell the result.
  bool check_sizes() {
    const u64 size = package.unpacked_size;
    if (size > largest_mod) {
      problem = {.kind = Refusal::too_large, .size = size, .limit = largest_mod};
    } else if (size > always_fine && file.size() < size / greatest_ratio) {
      problem = {.kind = Refusal::too_compressed, .size = size, .limit = file.size()};
    }
    return !problem;
  }

  std::optional<std::vector<u8>> bytes_of(std::size_t entry, u64 most, zip::ZipError& error) {
    std::vector<u8> bytes;
    if (!read_stream_entry(file.source(), file.size(), entries()[entry], most, bytes, error)) return {};
    return bytes;
  }

  // The package's own settings file, or the game's.
  data::mod_profile::Settings settings_for(const data::mod_profile::ModProfile& profile) {
    const auto entry = entry_named(root + profile.identity.settings_file);
    if (!entry) return mod_settings_of(profile, {options.game_folder}, options.preferences);
    zip::ZipError ignored;
    const auto bytes = bytes_of(*entry, largest_settings, ignored);
    // A settings file that can't be unpacked counts as an empty one and doesn't get the mod
    // refused.
    if (!bytes) return mod_settings_from(profile, {}, options.preferences);
    return mod_settings_from(profile, std::string_view{reinterpret_cast<const char*>(bytes->data()), bytes->size()},
                             options.preferences);
  }

  bool read_profile() {
    const zip::StreamEntry& entry = entries()[profile_entry];
    if (entry.uncompressed_size > largest_profile) return refuse(Refusal::profile_too_large);
    zip::ZipError error;
    const auto text = bytes_of(profile_entry, largest_profile, error);
    if (!text) return refuse(Refusal::damaged, entry.name, zip_status_message(error.status));
    const std::string source = package.file_name + "/" + std::string{profile_name};
    data::mod_profile::ResolveOptions resolving;
    resolving.accept_unimplemented_hacks = options.accept_unimplemented_hacks;
    // This first pass is there to learn the name of the settings file; when it succeeds, the
    // second pass, which has the settings, gives the result that counts. When it fails, its own
    // errors are reported.
    auto resolved = resolve_profile(*text, source, resolving);
    if (resolved.resolution) {  // its own names tell where its settings are
      resolving.settings = settings_for(resolved.resolution->profile);
      resolved = resolve_profile(*text, source, resolving);
    }
    if (!resolved.resolution) {
      refuse(Refusal::profile_errors);
      for (const auto& line : resolved.errors) problem.lines.push_back(format_diagnostic(line));
      return false;
    }
    for (const auto& line : resolved.warnings) package.warnings.push_back(format_diagnostic(line));
    const std::string& id = resolved.resolution->profile.id;
    // The id names the mod's folder, and Windows reserves names such as CON and NUL.
    if (windows_device_name(id)) return refuse(Refusal::device_id, id);
    package.profile = std::make_shared<const data::mod_profile::ModProfile>(std::move(resolved.resolution->profile));
    return true;
  }
};

bool read_bytes(void* user, u64 offset, std::span<u8> output) {
  auto& stream = *static_cast<std::ifstream*>(user);
  // A read that ran into the end leaves flags set that would make the next seek or read fail.
  stream.clear();
  stream.seekg(static_cast<std::streamoff>(offset));
  stream.read(reinterpret_cast<char*>(output.data()), static_cast<std::streamsize>(output.size()));
  return static_cast<std::size_t>(stream.gcount()) == output.size();
}

}  // namespace

PackageFile::PackageFile(const fs::path& path) {
  std::error_code error;
  // Anything but a regular file leaves the stream unopened and the size as it was.
  if (!fs::is_regular_file(path, error)) return;
  stream_.open(path, std::ios::binary | std::ios::ate);
  // The stream was opened at its end, so tellg gives the size; a failed tellg gives -1, which
  // becomes 0.
  if (stream_) size_ = static_cast<u64>(std::max<std::streamoff>(stream_.tellg(), 0));
}

zip::SourceHooks PackageFile::source() { return {&stream_, read_bytes}; }

std::optional<Package> open_package(const fs::path& path, const PackageOptions& options, Problem& problem) {
  problem = {};
  PackageFile file{path};
  if (!file.is_open()) {
    problem = {.kind = Refusal::unreadable, .detail = "the file cannot be opened"};
    return {};
  }
  Package package;
  package.path = path;
  package.file_name = path_to_utf8(path.filename());
  if (!PackageReader{file, options, package, problem}.read()) return {};
  return package;
}

}  // namespace zq::app::mod_install
