/*
 * Walks an archive held in a byte source, records each file entry with its size and digest, then
 * does the same for the archives among the entries. scan_archive checks the archive's own size and
 * its names before it reads entries, and charge counts what they add up to against limits that one
 * Scanner keeps for the whole inspection. An archive with game resources goes to the inventory's
 * files, one that merely wraps other archives to its containers.
 */
#include "content/inspection/archive-scan.h"

#include <algorithm>

#include "base/ascii.h"
#include "content/content-names.h"
#include "content/digests.h"

namespace kry::content {
namespace {

using zq::base::lower;

constexpr std::size_t longest_entry_path = 4096;

struct Entry {
  std::string path;  // as stored
  u32 node;
};

void check_names(std::span<const zq::ArchiveNode> nodes, const Options& options) {
  // The root is a node too, hence the one more: a limit of 10 lets 11 nodes pass, folders counted.
  if (nodes.size() > u64{options.max_files} + 1) throw std::runtime_error("Archive exceeds entry-count safety limit");
  for (const zq::ArchiveNode& node : nodes.subspan(1)) {
    if (node.name.find('/') != std::string::npos || !safe_relative_path(node.name)) {
      throw std::runtime_error("Unsafe archive entry name: " + node.name);
    }
  }
}

// In stored order, each folder's where the folder stands.
template <class Take>
void for_each_file(std::span<const zq::ArchiveNode> nodes, const Take& take) {
  struct DirectoryCursor {
    u32 node, next;
    std::string prefix;
  };
  for (std::vector<DirectoryCursor> open{{0, 0, ""}}; !open.empty();) {
    DirectoryCursor& cursor = open.back();
    if (cursor.next == nodes[cursor.node].child_count) {
      open.pop_back();
      continue;
    }
    // `next` moves on before the push below, which may reallocate `open` and leave `cursor`
    // dangling; nothing uses it after that.
    const u32 child = nodes[cursor.node].first_child + cursor.next++;
    const std::string path = cursor.prefix + nodes[child].name;
    if (path.size() > longest_entry_path) throw std::runtime_error("Archive path exceeds length safety limit");
    nodes[child].directory() ? open.push_back({child, 0, path + "/"}) : take(Entry{path, child});
  }
}

}  // namespace

void Scanner::charge(u64 bytes) {
  // Subtracting avoids a sum that could wrap: with 100 allowed and 90 used, 10 more pass and 11
  // throw.
  if (bytes > options.max_expanded_bytes - expanded_bytes) {
    throw std::runtime_error("Content exceeds expanded-byte safety limit");
  }
  expanded_bytes += bytes;
  if (++file_count > options.max_files) throw std::runtime_error("Content exceeds file-count safety limit");
}

void Scanner::scan_archive(File file, Source source) {
  if (file.nested.size() > options.max_nesting) throw std::runtime_error("Nested archive depth exceeds safety limit");
  // Taken before size, digest and resources are filled in, so that an inner archive inherits the
  // place alone. `file` itself is moved away below.
  const File place = file;
  file.bytes = source->size();
  if (file.bytes > options.max_archive_bytes) throw std::runtime_error("Archive exceeds byte safety limit");
  file.sha256 = digest(*source, options, file.target);
  const SharedArchive archive = archive_from(std::move(source));
  check_names(archive->nodes(), options);

  std::vector<Entry> inner_archives;
  for_each_file(archive->nodes(), [&](const Entry& entry) {
    EntrySource bytes{archive, entry.node};
    charge(bytes.size());
    file.resources.push_back({lower(entry.path), bytes.size(), digest(bytes, options, entry.path)});
    if (archive_extension(entry.path)) inner_archives.push_back(entry);
  });
  const bool of_the_game = std::ranges::any_of(file.resources, resource_path, &Resource::path);
  if (!of_the_game && inner_archives.empty()) {
    throw std::runtime_error("Archive contains no recognized game resources: " + file.target);
  }
  file.kind = of_the_game ? kind::archive : kind::installer;
  (of_the_game ? inventory.files : inventory.containers).push_back(std::move(file));

  // The outer archive is already recorded at this point, and stays so if an inner one throws.
  for (const Entry& entry : inner_archives) {
    File inner = place;
    inner.nested.push_back(entry.path);
    inner.target = lower(archive->nodes()[entry.node].name);
    scan_archive(std::move(inner), std::make_unique<EntrySource>(archive, entry.node));
  }
}

}  // namespace kry::content
