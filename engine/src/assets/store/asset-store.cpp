/*
 * Sets up the store's root folders and looks after its list of mounted archives. try_mount is the
 * way in: it resolves the path, opens the file, decodes it as an HPI archive and only then adds
 * it, so a failure leaves the lists as they were. `mounts_` and `mounted_paths_` run in parallel
 * and must change together. The position in `mounts_` is the mount's number, which searches hand
 * out and take back. The free functions at the end work on single files without a store.
 */
#include "assets/store/asset-store.h"

#include <algorithm>
#include <fstream>
#include <stdexcept>

#include "assets/store/archive-file.h"
#include "assets/store/host-paths.h"
#include "assets/store/loose-index.h"
#include "base/text-paths.h"

namespace zq {
namespace fs = std::filesystem;

AssetStore::AssetStore(const fs::path& folder, u64 entry_limit) : AssetStore{std::vector{folder}, entry_limit} {}

// `root_filters_` gets one empty filter for each root, which admits every name. Both lists share
// their index, so a root can't be added without its filter.
AssetStore::AssetStore(const std::vector<fs::path>& folders, u64 entry_limit)
    : root_filters_(folders.size()), loose_index_{std::make_unique<LooseIndex>(entry_limit)} {
  if (folders.empty()) throw std::runtime_error("an asset store needs a folder");
  for (const fs::path& folder : folders) roots_.push_back(fs::absolute(folder));
}

// Defaulted here and not in the class, because destroying the unique_ptr needs the whole of
// LooseIndex, which the header only declares.
AssetStore::AssetStore(AssetStore&&) noexcept = default;
AssetStore& AssetStore::operator=(AssetStore&&) noexcept = default;
AssetStore::~AssetStore() = default;

void AssetStore::observe_lookups(const LookupObserver& observer) { observer_ = observer; }

void AssetStore::note_lookup(std::string_view name) const {
  if (observer_.on_lookup) observer_.on_lookup(observer_.context, name);
}

bool AssetStore::is_mounted(const fs::path& path) const {
  const std::string key = full_path_key(path);
  std::error_code error;
  // Without a file there is nothing for fs::equivalent to compare, so the key alone decides then.
  const bool exists = fs::exists(path, error);
  // Where the file system tells cases apart, `Maps.hpi` and `maps.hpi` are two archives.
  return std::ranges::any_of(mounts_, [&](const Mount& mount) {
    return mount.key == key && (!exists || fs::equivalent(mount.path, path, error));
  });
}

bool AssetStore::try_mount(const fs::path& path, std::string* error) {
  std::string ignored;
  // Lets the steps below write a reason without asking each time whether the caller wants one.
  std::string& reason = error ? *error : ignored;
  if (is_mounted(path)) {
    reason = "already mounted";
    return false;
  }
  std::error_code code;
  fs::path canonical = fs::weakly_canonical(path, code);
  if (code) {
    reason = "cannot resolve HPI archive path '" + base::path_to_utf8(path) + "': " + code.message();
    return false;
  }
  auto source = open_archive_file(canonical, reason);
  if (!source) return false;
  // Told before the archive is decoded, so the observer also hears of files that turn out to be no
  // valid archive.
  if (observer_.on_mount) observer_.on_mount(observer_.context, canonical);
  auto archive = HpiArchive::open(std::move(source));
  if (!archive) {
    reason = archive.error.message;
    return false;
  }
  // Copies the path here and moves it in the next line; the other way round the mount would get an
  // emptied path.
  mounts_.push_back({canonical, full_path_key(canonical), std::move(*archive.value)});
  mounted_paths_.push_back(std::move(canonical));
  return true;
}

void AssetStore::mount(const fs::path& path) {
  std::string error;
  // An archive that is mounted already counts as success here, while try_mount answers false for
  // it.
  if (!is_mounted(path) && !try_mount(path, &error)) throw std::runtime_error(error);
}

// Tests each archive by opening it anew. Mounts behind a dropped one move up, so numbers from
// earlier searches no longer hold: without mount 1, the old 2 becomes 1.
void AssetStore::drop_vanished_mounts() {
  std::erase_if(mounts_, [](const Mount& mount) { return !std::ifstream{mount.path, std::ios::binary}; });
  mounted_paths_.clear();
  for (const Mount& mount : mounts_) mounted_paths_.push_back(mount.path);
}

// Not called by the engine.
base::bytes::Decoded<HpiArchive> open_hpi_file(const fs::path& path) {
  std::string error;
  auto source = open_archive_file(path, error);
  if (!source) return base::bytes::DecodeError{base::bytes::DecodeCode::not_found, 0, "cannot open HPI archive"};
  return HpiArchive::open(std::move(source));
}

// Not called by the engine.
i32 write_loose_file(const fs::path& path, std::span<const u8> bytes) {
  std::ofstream file{path, std::ios::binary};
  if (!file) return -1;
  file.write(reinterpret_cast<const char*>(bytes.data()), static_cast<std::streamsize>(bytes.size()));
  // Bytes may still wait in the stream's buffer, so a full disk may show only at the flush.
  return file.flush() ? static_cast<i32>(bytes.size()) : 0;
}

// Not called by the engine.
bool create_directory_path(const fs::path& path) {
  std::error_code error;
  return fs::create_directories(path, error);
}

}  // namespace zq
