// Files by name: loose folders first, then the archives in the order in which they were mounted.
#include <algorithm>
#include <fstream>
#include <stdexcept>

#include "assets/store/asset-store.h"
#include "assets/store/host-paths.h"
#include "assets/store/resource-file.h"
#include "base/text-paths.h"

namespace zq {
namespace fs = std::filesystem;
namespace {

// 512 MiB, or 536870912 bytes, which still fits the `int` in which the shift is done.
constexpr u64 largest_file = 512 << 20;

// The size is checked before the buffer is allocated. A file that shrinks after it was measured
// throws as truncated, one that grows is cut at the measured size, and an empty one gives an empty
// vector.
std::vector<u8> read_loose_file(const fs::path& path) {
  const u64 size = fs::file_size(path);
  if (size > largest_file) throw std::runtime_error("loose asset exceeds entry size limit");
  std::ifstream file{path, std::ios::binary};
  if (!file) throw std::runtime_error("cannot open loose asset '" + base::path_to_utf8(path) + "'");
  std::vector<u8> bytes(size);
  if (!file.read(reinterpret_cast<char*>(bytes.data()), static_cast<std::streamsize>(size))) {
    throw std::runtime_error("truncated loose asset '" + base::path_to_utf8(path) + "'");
  }
  return bytes;
}

}  // namespace

// The first mount that holds the name as a file wins; a directory of that name is passed over, so
// a later archive can still answer. The result points into `mounts_` and lasts only as long as
// that list is left alone.
auto AssetStore::archived_node(std::string_view name, const fs::path* skipped) const -> std::optional<ArchivedNode> {
  for (const Mount& mount : mounts_) {
    if (skipped && mount.path == *skipped) continue;
    const auto node = mount.archive.lookup(name);
    if (node && !mount.archive.nodes()[*node].directory()) return ArchivedNode{&mount, *node};
  }
  return {};
}

// `skipped` concerns archives only, so a loose file still answers first. Once a source is chosen,
// a failing read throws instead of trying the next one, and then neither hook is called.
std::optional<AssetData> AssetStore::try_read_skipping(std::string_view name, const fs::path* skipped) const {
  std::optional<AssetData> data;
  if (const auto path = loose_path(name)) {
    data = {read_loose_file(*path), *path, false};
  } else if (const auto found = archived_node(name, skipped)) {
    auto bytes = found->mount->archive.read_node(found->node);
    if (!bytes) fail_entry_read(bytes.error, *found->mount, found->node);
    data = {std::move(*bytes.value), found->mount->path, true};
  }
  if (data) {
    if (observer_.on_found) observer_.on_found(observer_.context, name, data->path, data->archived);
  } else if (observer_.on_missing) {
    observer_.on_missing(observer_.context, name);
  }
  return data;
}

AssetData AssetStore::read_skipping(std::string_view name, const fs::path* skipped) const {
  auto data = try_read_skipping(name, skipped);
  if (!data) throw std::runtime_error("asset not found: " + normalized_path(name));
  return std::move(*data);
}

AssetData AssetStore::read(std::string_view name) const { return read_skipping(name, nullptr); }
std::optional<AssetData> AssetStore::try_read(std::string_view name) const { return try_read_skipping(name, nullptr); }
// Not called by the engine.
AssetData AssetStore::read_without(std::string_view name, const fs::path& mount) const {
  return read_skipping(name, &mount);
}

// A loose file hides the archives, so the answer is then empty even if one of them holds the name.
std::optional<fs::path> AssetStore::providing_archive(std::string_view name) const {
  if (loose_path(name)) return {};
  const auto found = archived_node(name);
  return found ? std::optional{found->mount->path} : std::nullopt;
}

// Opening does not report a find; `read` does so when the first bytes arrive. Only a miss is
// reported here. A null `mount` marks the file as loose for the calls that follow.
AssetStore::OpenFile AssetStore::open(std::string_view name) const {
  OpenFile file{new ResourceFile};
  file->name = name;
  file->observer = observer_;
  if (auto path = loose_path(name)) {
    file->stream.open(*path, std::ios::binary);
    // A loose file that cannot be opened is no error here: the search goes on in the archives.
    if (file->stream) {
      std::error_code error;
      const u64 size = fs::file_size(*path, error);
      // Lengths are 32 bits wide, so a file of 5 GiB shows as 4294967295 bytes. An unknown size
      // counts as 0.
      file->length = error ? 0 : static_cast<u32>(std::min<u64>(size, UINT32_MAX));
      file->host_path = std::move(*path);
      return file;
    }
  }
  if (const auto found = archived_node(name)) {
    file->mount = found->mount;
    file->node = found->node;
    return file;
  }
  if (observer_.on_missing) observer_.on_missing(observer_.context, name);
  return nullptr;
}

// Missing, empty, too large and unreadable files all give nothing. Only the read is inside the
// `try`, so an invalid or ambiguous name still throws from `open`.
std::optional<std::vector<u8>> AssetStore::load_file_contents(std::string_view name) const {
  const OpenFile file = open(name);
  if (!file || length(*file) == 0 || length(*file) > largest_file) return {};
  std::vector<u8> bytes(length(*file));
  try {
    const u32 count = read(*file, bytes);
    if (count == 0 || count == read_failed) return {};
  } catch (const std::runtime_error&) {
    return {};
  }
  return bytes;
}

// Not called by the engine.
std::vector<u8> AssetStore::load_with_progress(std::string_view name, Progress progress, void* context) const {
  const OpenFile file = open(name);
  if (!file) throw std::runtime_error("cannot open " + std::string{name});
  if (length(*file) > largest_file) throw std::runtime_error(std::string{name} + " exceeds the entry size limit");
  std::vector<u8> bytes(length(*file));
  u64 done = 0;
  // Writes behind what has arrived so far; a failed read adds nothing to `done`.
  const auto read_slice = [&](u64 size) {
    const u32 count = read(*file, std::span{bytes}.subspan(done, size));
    if (count != read_failed) done += count;
  };
  constexpr u8 slices = 10;
  for (u8 slice = 1; slice <= slices; ++slice) {
    // Division rounds down: 1005 bytes make ten slices of 100, and the read after the loop fetches
    // the other 5. With fewer than ten bytes every slice is empty and that last read does it all.
    read_slice(bytes.size() / slices);
    progress(context, static_cast<u8>(slice * 9));  // the rest is the caller's own work
  }
  if (done < bytes.size()) read_slice(bytes.size() - done);
  return bytes;
}

// 0 stands for a missing file as well as for an empty one.
u32 AssetStore::file_size(std::string_view name) const {
  const OpenFile file = open(name);
  return file ? length(*file) : 0;
}

// True means that at least one byte arrived, not that `output` is full.
bool AssetStore::read_chunk(std::string_view name, u32 offset, std::span<u8> output) const {
  const OpenFile file = open(name);
  if (!file || seek(*file, offset) == -1) return false;
  const u32 count = read(*file, output);
  return count != 0 && count != read_failed;
}

}  // namespace zq
