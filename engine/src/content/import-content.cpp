/*
 * Copies the files that an inspection finds in a source into a managed folder, replacing nothing
 * there. `import_content` first makes sure that the two places don't overlap, then inspects the
 * source, locks the destination and collects the files it lacks. For each of these, `bytes_of`
 * builds the contents from the source, a `Transfer` writes and verifies them in a partial file,
 * and that file is then published under its target. The provenance record comes last, so a copy
 * that fails leaves none.
 */
#include "content/import-content.h"

#include <algorithm>
#include <atomic>

#include "content/aiff.h"
#include "content/content-names.h"
#include "content/destination.h"
#include "content/digests.h"
#include "content/inspection/inspect.h"
#include "content/installed-content.h"
#include "content/inventory-report.h"
#include "platform/processes/process.h"

namespace kry::content {
namespace {

namespace fs = std::filesystem;

// Also where a folder has two names, as on disks that ignore the case of letters.
bool beneath(fs::path path, const fs::path& folder) {
  // Climbs from `path` until it meets `folder` or the root: "/a/b/c" meets "/a/b" after one step,
  // and a path counts as beneath itself. An error in the comparison counts as "not the same",
  // since the destination may not exist yet.
  for (std::error_code missing; path != folder && !fs::equivalent(path, folder, missing); path = path.parent_path()) {
    if (!path.has_relative_path()) return false;
  }
  return true;
}

// Each layer takes over the one before, so their order matters: the digest is of the raw file, but
// the slice is cut from the converted bytes.
Source bytes_of(const File& file, const Options& options) {
  Source source = std::make_unique<DiskSource>(file.source);
  if (!file.source_sha256.empty() &&
      digest(*source, options, path_text(file.source.filename())) != file.source_sha256) {
    throw std::runtime_error("Source audio changed after inspection");
  }
  if (file.conversion == aiff_conversion) source = aiff_to_wave(std::move(source));
  if (file.source_length)
    source = std::make_unique<SliceSource>(std::move(source), file.source_offset, file.source_length);
  // Each path is looked up in the archive that the one before it led to: with "x" and "y", "x" is
  // found in the source and "y" inside "x".
  for (const std::string& path : file.nested) {
    const SharedArchive archive = archive_from(std::move(source));
    const auto node = archive->lookup(path);
    if (!node || archive->nodes()[*node].directory()) throw std::runtime_error("Nested archive disappeared: " + path);
    source = std::make_unique<EntrySource>(archive, *node);
  }
  if (source->size() != file.bytes) throw std::runtime_error("Source changed after inspection: " + file.target);
  return source;
}

// One file's way into its partial file. `done_` counts the bytes that are both in the partial file
// and in `hasher_`, and the two must move together, as `count` does it.
class Transfer {
 public:
  Transfer(const File& file, zq::ArchiveSource& source, files::PartialFile& partial, const Options& options)
      : file_(file),
        source_(source),
        partial_(partial),
        options_(options),
        buffer_(std::min(file.bytes, chunk_bytes)) {}

  void run() {
    // A failed `resume` may have counted some chunks that matched, so the file, the hash and the
    // count all start again.
    if (!resume()) {
      partial_.reset();
      hasher_ = {};
      done_ = 0;
    }
    copy_rest();
    if (digest_text(finish(hasher_)) != file_.sha256) {
      throw std::runtime_error("Source changed while copying; destination not published");
    }
    // Must come before publication, which flushes only the folder. The digest after it is of the
    // file read back, whereas the one above is of the bytes as the source gave them.
    files::sync(partial_.file());
    if (digest_descriptor(partial_.file(), file_.bytes) != file_.sha256)
      throw std::runtime_error("Destination verification failed");
  }

 private:
  std::span<u8> next_chunk(u64 end) { return std::span{buffer_}.first(std::min(end - done_, chunk_bytes)); }

  void count(std::span<const u8> chunk) {
    update(hasher_, chunk);
    done_ += chunk.size();
  }

  // False when what an earlier import wrote isn't the beginning of the source.
  bool resume() {
    const u64 existing = files::checked_size(partial_.file());
    if (existing > file_.bytes) return false;
    // These bytes are compared with the source and hashed, not written again. With 10 of 25 bytes
    // there, `done_` ends at 10 and `copy_rest` goes on from that offset.
    while (done_ < existing) {
      check_cancel(options_);
      const std::span<u8> chunk = next_chunk(existing);
      std::vector<u8> written(chunk.size());
      if (files::read_at(partial_.file(), done_, written) != chunk.size() ||
          source_.read_at(done_, chunk) != chunk.size() || !std::ranges::equal(chunk, written)) {
        return false;
      }
      count(chunk);
    }
    return true;
  }

  void copy_rest() {
    while (done_ < file_.bytes) {
      progress(options_, "Copying", file_.target, done_, file_.bytes);
      const std::span<u8> chunk = next_chunk(file_.bytes);
      if (source_.read_at(done_, chunk) != chunk.size()) throw std::runtime_error("Source shortened while copying");
      partial_.write_all(done_, chunk);
      count(chunk);
    }
  }

  const File& file_;
  zq::ArchiveSource& source_;
  files::PartialFile& partial_;
  const Options& options_;
  std::vector<u8> buffer_;
  zq::base::sha256::Hasher hasher_;
  u64 done_ = 0;
};

void put(Destination& destination, const File& file, zq::ArchiveSource& source, const Options& options) {
  files::PartialFile partial = destination.partial_of(file);
  Transfer{file, source, partial, options}.run();
  // Cancelling here leaves a complete partial file. It is named after the digest, so the next
  // import finds it and has nothing left to copy.
  check_cancel(options);
  const Destination::Place place = destination.place_of(file.target);
  partial.publish(place.directory, place.name);
}

// Named after its contents, so the same import leaves the same one.
void record_provenance(Destination& destination, const Inventory& inventory) {
  static std::atomic<u64> records = 0;
  const std::string text = to_json(inventory);
  const std::vector<u8> bytes{text.begin(), text.end()};
  zq::ArchiveBuffer source{bytes};
  File record{.bytes = bytes.size(), .sha256 = digest(source, {}, {})};
  record.target = ".provenance/" + inventory.fingerprint + "-" + record.sha256 + ".json";
  const Destination::Place place = destination.place_of(record.target);
  // The digest is part of the name, so repeating an import finds its own record and writes
  // nothing.
  if (same_file_at(place.directory, place.name, record)) return;
  // The counter keeps apart the records that threads of one process write at the same time, and
  // the process number those of different processes.
  files::PartialFile partial{place.directory, place.name + ".part-" + std::to_string(zq::platform::process_number()) +
                                                  "-" + std::to_string(records++)};
  try {
    partial.reset();
    partial.write_all(0, bytes);
    files::sync(partial.file());
    partial.publish(place.directory, place.name);
  } catch (const std::exception&) {
    partial.discard();  // no other import would resume it
    throw;
  }
}

}  // namespace

Inventory import_content(const fs::path& source, const fs::path& destination, const Options& options) {
  const fs::path from = files::canonical_path(source, false), to = files::canonical_path(destination, true);
  if (beneath(to, from) || beneath(from, to)) {
    throw std::runtime_error("Source and destination must be separate, non-overlapping locations");
  }
  Inventory inventory = inspect(from, options);
  // Returned before `Destination` is made, so an inspection with errors neither creates nor locks
  // a folder.
  if (!inventory.errors.empty()) return inventory;

  Destination folder{to};
  // The pointers lead into `inventory.files`, which must not change until the copying is done.
  std::vector<const File*> missing;  // a conflict anywhere stops it before the first byte
  for (const File& file : inventory.files) {
    check_cancel(options);
    if (!folder.holds(file)) missing.push_back(&file);
  }
  for (const File* file : missing) {
    put(folder, *file, *bytes_of(*file, options), options);
    progress(options, "Copied", file->target, file->bytes, file->bytes);
  }
  record_provenance(folder, inventory);

  // Describes the destination as it is now, not the source, while `folder` still holds the lock.
  Inventory result = inspect_installed(to, options);
  result.diagnostics.push_back("Source files were read only. Per-import provenance is stored in .provenance.");
  return result;
}

}  // namespace kry::content
