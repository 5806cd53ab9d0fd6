/*
 * Gives loose and archived files the same calls for reading, seeking and length, choosing between
 * them by whether `mount` is set. A loose file keeps its place in its stream, an archived one in
 * `position`. Stored entries are read straight into the caller's buffer, packed ones through the
 * decoded `window`. Changes of `position` go through `move_to`, so that a window never outlives
 * its place.
 */
#include "assets/store/resource-file.h"

#include <algorithm>
#include <stdexcept>

#include "base/text-paths.h"

namespace zq {
namespace {

constexpr u32 window_size = 65536;  // that of an archive's chunks

const ArchiveNode& node_of(const ResourceFile& file) { return file.mount->archive.nodes()[file.node]; }

void move_to(ResourceFile& file, u32 position) {
  // Works because the window size is a power of two: places in one window differ only in their low
  // 16 bits. 65536 and 70000 give 4464 and keep the window; 65535 and 65536 give 131071 and drop
  // it.
  if ((file.position ^ position) >= window_size) file.window.clear();
  file.position = position;
}

u32 read_loose(ResourceFile& file, std::span<u8> output) {
  file.stream.read(reinterpret_cast<char*>(output.data()), static_cast<std::streamsize>(output.size()));
  // Reading up to the end sets the stream's failure flags, which would block later reads and make
  // `tellg` return -1. Clearing them leaves `gcount` as it was.
  file.stream.clear();
  return static_cast<u32>(file.stream.gcount());
}

u32 read_stored(ResourceFile& file, std::span<u8> output) {
  const auto count = file.mount->archive.read_node_range(file.node, file.position, output);
  if (!count) fail_entry_read(count.error, *file.mount, file.node);
  move_to(file, file.position + *count.value);
  return *count.value;
}

u32 read_packed(ResourceFile& file, std::span<u8> output) {
  const u32 size = node_of(file).size;
  // The comparison comes first because the subtraction would wrap for a position beyond the end.
  const u32 wanted = file.position < size ? static_cast<u32>(std::min<u64>(output.size(), size - file.position)) : 0;
  // Each round copies from one window. 1000 bytes from position 65000 take 536 from the first;
  // `move_to` then drops it, and the next round decodes the second for the other 464.
  for (u32 done = 0; done < wanted;) {
    const u32 start = file.position / window_size * window_size;
    if (file.window.empty()) {
      file.window.resize(std::min(size - start, window_size));
      const auto count = file.mount->archive.read_node_range(file.node, start, file.window);
      if (!count) {
        // The window has its size but no valid bytes yet; left so, the next read would take it for
        // decoded data.
        file.window.clear();
        // Truncated data is told by the return value, other errors by an exception.
        if (count.error.code == base::bytes::DecodeCode::truncated) return AssetStore::read_failed;
        fail_entry_read(count.error, *file.mount, file.node);
      }
    }
    const auto from = std::span{file.window}.subspan(file.position - start);
    const u32 count = static_cast<u32>(std::min<u64>(from.size(), wanted - done));
    std::ranges::copy(from.first(count), output.begin() + done);
    done += count;
    move_to(file, file.position + count);
  }
  return wanted;
}

}  // namespace

void fail_entry_read(const base::bytes::DecodeError& error, const AssetStore::Mount& mount, u32 node) {
  const ArchiveNode& entry = mount.archive.nodes()[node];
  throw std::runtime_error((error.codec_status ? "HPI decompression error " : "") + std::string{error.message} + " (" +
                           entry.name + ", length " + std::to_string(entry.size) + ", at byte " +
                           std::to_string(error.offset) + " of " + base::path_to_utf8(mount.path.filename()) + ")");
}

u32 AssetStore::length(const ResourceFile& file) { return file.mount ? node_of(file).size : file.length; }

u32 AssetStore::tell(ResourceFile& file) { return file.mount ? file.position : static_cast<u32>(file.stream.tellg()); }

i32 AssetStore::seek(ResourceFile& file, u32 position) {
  if (file.mount) {
    move_to(file, position == end_of_file ? node_of(file).size : position);
    return 0;
  }
  // After an earlier failure `seekg` would do nothing.
  file.stream.clear();
  if (position == end_of_file) {
    file.stream.seekg(0, std::ios::end);
  } else {
    file.stream.seekg(position);
  }
  // Success gives the new place for a loose file but 0 for an archived one, so callers can compare
  // only with -1.
  return file.stream ? static_cast<i32>(file.stream.tellg()) : -1;
}

u32 AssetStore::read(ResourceFile& file, std::span<u8> output) {
  const u32 count = !file.mount                      ? read_loose(file, output)
                    : node_of(file).compression != 0 ? read_packed(file, output)
                                                     : read_stored(file, output);
  if (count != 0 && count != read_failed && !file.reported) {
    file.reported = true;
    if (file.observer.on_found) {
      file.observer.on_found(file.observer.context, file.name, file.mount ? file.mount->path : file.host_path,
                             archived(file));
    }
  }
  return count;
}

bool AssetStore::archived(const ResourceFile& file) { return file.mount != nullptr; }

void AssetStore::close(ResourceFile* file) { delete file; }

}  // namespace zq
