/*
 * Copies one file in pieces, so that it can be stopped and its progress seen. chunked_copy builds
 * a Copier, whose run checks the source, writes the target, closes it, sets its time and takes the
 * partial ending off. Each step passes its CopyOutcome up, and the first one that isn't `copied`
 * ends the copy and has the target removed.
 */
#include "app/files/game-files/staging/chunked-copy.h"

#include <cerrno>
#include <memory>

#include "app/core/text/text-paths.h"
#include "app/files/game-files/staging/import-paths.h"
#include "platform/storage/files.h"

namespace zq::app::game_files {
namespace {

namespace fs = std::filesystem;
using OpenFile = std::unique_ptr<std::FILE, int (*)(std::FILE*)>;

constexpr std::size_t chunk_bytes = 1 << 20;

// Call it straight after the failing call, before anything else can change errno.
std::error_code last_error() { return {errno, std::generic_category()}; }

CopyOutcome read_outcome(std::error_code code) {
  using enum std::errc;
  if (code == no_such_file_or_directory || code == no_such_device_or_address || code == no_such_device ||
      code == not_connected) {
    return CopyOutcome::source_gone;
  }
  return code == operation_not_permitted || code == permission_denied ? CopyOutcome::refused : CopyOutcome::failed;
}

struct Copier {
  const FileCopy& file;
  std::string& error;
  fs::path source, target;
  i64 source_time = 0;

  bool stopped() const { return file.stop && *file.stop; }
  CopyOutcome end(CopyOutcome outcome, std::string reason) {
    error = std::move(reason);
    return outcome;
  }
  CopyOutcome unread(std::error_code code) { return end(read_outcome(code), code.message()); }
  CopyOutcome unwritten(std::error_code code) {
    return end(code == std::errc::no_space_on_device ? CopyOutcome::no_space : CopyOutcome::failed, code.message());
  }

  // Each step answers `copied` when the next may follow.
  CopyOutcome check_source() {
    std::error_code code;
    const fs::file_status status = fs::status(source, code);
    if (code) return unread(code);
    if (!fs::is_regular_file(status)) return end(CopyOutcome::failed, "it is not a file");
    const u64 size = fs::file_size(source, code);
    if (code) return unread(code);
    const fs::file_time_type time = fs::last_write_time(source, code);
    if (code) return unread(code);
    source_time = seconds_since_1970(time);
    // Only a planned file of known size is compared; for others the source is taken as it is now.
    if (file.known && (size != file.size || source_time != file.time)) {
      return end(CopyOutcome::changed, "its size or time changed since the folder was read");
    }
    return CopyOutcome::copied;
  }

  CopyOutcome copy_chunks(std::FILE* from, std::FILE* to) {
    const auto buffer = std::make_unique_for_overwrite<char[]>(chunk_bytes);
    u64 written = 0;
    // A short read ends the loop. A file of 2.5 MiB takes reads of 1, 1 and 0.5 MiB; one of
    // exactly 2 MiB takes a third read of 0 bytes, which writes nothing.
    for (std::size_t count = chunk_bytes; count == chunk_bytes; written += count) {
      if (stopped()) return CopyOutcome::stopped;
      count = std::fread(buffer.get(), 1, chunk_bytes, from);
      // A short count can mean the end or an error, and only ferror tells them apart.
      if (std::ferror(from)) return unread(last_error());
      if (std::fwrite(buffer.get(), 1, count, to) != count) return unwritten(last_error());
      if (file.progress) *file.progress += count;
    }
    if (file.known && written != file.size) return end(CopyOutcome::changed, "its size changed while it was copied");
    return platform::flush_file(to) ? CopyOutcome::copied : unwritten(last_error());
  }

  CopyOutcome write_target(std::FILE* from) {
    OpenFile to{platform::open_file(target, "wb"), std::fclose};
    if (!to) return unwritten(last_error());
    const CopyOutcome outcome = copy_chunks(from, to.get());
    if (outcome != CopyOutcome::copied) return outcome;
    // Closing can still report a failed write, so its answer counts. release() keeps the deleter
    // from closing the file a second time.
    return std::fclose(to.release()) == 0 ? finish_target() : unwritten(last_error());
  }

  CopyOutcome finish_target() {
    std::error_code code;
    // Set after closing, as later writes would change the time again. staged_matches compares it
    // with the plan to know the file on the next run.
    fs::last_write_time(target, file_time_from_seconds(file.known || file.time != 0 ? file.time : source_time), code);
    if (!is_partial(path_to_utf8(target.filename()))) return CopyOutcome::copied;
    // Cuts the ending off the name: "a/b.dat.part" becomes "a/b.dat". Until this rename, nothing
    // new stands under the final name.
    fs::rename(target, path_from_utf8(file.target.substr(0, file.target.size() - partial_ending.size())), code);
    return code ? unwritten(code) : CopyOutcome::copied;
  }

  CopyOutcome run() {
    if (stopped()) return CopyOutcome::stopped;
    if (const CopyOutcome outcome = check_source(); outcome != CopyOutcome::copied) return outcome;
    const OpenFile from{platform::open_file(source, "rb"), std::fclose};
    if (!from) return unread(last_error());
    std::error_code ignored;
    fs::create_directories(target.parent_path(), ignored);
    const CopyOutcome outcome = write_target(from.get());
    // write_target has closed its file by now, which Windows needs before a file can be removed.
    if (outcome != CopyOutcome::copied) fs::remove(target, ignored);
    return outcome;
  }
};

}  // namespace

CopyOutcome chunked_copy(const std::string& source, const FileCopy& file, std::string& error) {
  error.clear();
  Copier copier{file, error, path_from_utf8(source), path_from_utf8(file.target)};
  return source.empty() || file.target.empty() ? copier.end(CopyOutcome::failed, "no file to copy") : copier.run();
}

}  // namespace zq::app::game_files
