/*
 * Unpacks a package into a staging folder in short steps, so that a caller can go on drawing
 * frames. start() locks the Mods folder, checks that the mod is still what the player saw, and
 * prepares staging. Each step() then makes folders, copies files one after another and at last
 * waits for the flush to the disk. When that has finished, release() passes the lock on and leaves
 * the files; abandon() discards them instead. The lock decides which of the two happens, as
 * staging is only discarded while it is held.
 */
#include "app/files/mod-packages/unpacking.h"

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <thread>
#include <utility>

#include "app/core/options/names.h"
#include "app/core/text/text-paths.h"
#include "app/files/game-folder/path-length.h"
#include "app/files/mod-packages/pending-change.h"
#include "platform/storage/files.h"

namespace zq::app::mod_install {
namespace {

namespace fs = std::filesystem;

// Serves as the time budget of a step and as the longest wait for the flush within it.
constexpr std::chrono::milliseconds longest_step{4};
constexpr u64 input_step = 64 << 10, spare_space = u64{64} << 20;
constexpr u64 room_beside_names = 17;  // for the names that folders have while the mod is put in place

std::error_code last_error() { return {errno, std::generic_category()}; }

}  // namespace

Unpacking::Unpacking(const Package& package, const fs::path& mods_folder, const std::string& name, ModsFolderHold hold)
    : package_(package), moves_{options_, mods_folder, name}, hold_(std::move(hold)), source_(package.path) {}

std::unique_ptr<Unpacking> Unpacking::start(const Package& package, const fs::path& mods_folder,
                                            const std::string& name, const InstalledMod& expected, Problem& problem) {
  problem = {};
  std::error_code error;
  fs::create_directories(mods_folder, error);
  if (error) {
    problem = {.kind = refusal_to_write(error), .detail = "cannot make the Mods folder: " + error.message()};
    return {};
  }
  ModsFolderHold hold = hold_mods_folder(mods_folder, error);
  if (!hold) {
    // An empty hold without an error means that another copy of the game has the lock.
    problem = {.kind = error ? refusal_to_write(error) : Refusal::folder_busy,
               .detail = error ? "cannot lock the Mods folder: " + error.message() : ""};
    return {};
  }
  std::unique_ptr<Unpacking> unpacking{new Unpacking{package, mods_folder, name, std::move(hold)}};
  // Compared only now that the lock is held, so no other copy of the game can change the mod
  // between this check and the unpacking.
  if (!read_installed_mod(unpacking->moves_.installed()).same(expected)) {
    problem = {.kind = Refusal::folder_changed, .name = name};
  } else if (unpacking->prepare(problem)) {
    return unpacking;
  }
  // Whatever was set aside up to here is still to be deleted, so it goes to the list that outlives
  // this object.
  keep_discards(unpacking->abandon());
  return {};
}

bool Unpacking::refuse(Problem& problem, Refusal kind, std::string name, std::string detail) const {
  problem = {.kind = kind, .name = std::move(name), .detail = std::move(detail)};
  return false;
}

bool Unpacking::prepare(Problem& problem) {
  std::error_code error;
  // Some room is left over for the rest of the system: a package of 100 MiB needs 164 MiB free.
  const u64 needed = package_.unpacked_size + spare_space;
  const fs::space_info space = fs::space(moves_.mods_folder, error);
  // If the free space can't be read it counts as 0, which refuses the package.
  if (const u64 free = error ? 0 : space.available; free < needed) {
    problem = {.kind = Refusal::no_space, .size = needed, .limit = free};
    return false;
  }
  u64 longest = 0;
  for (const PackagedFile& file : package_.files) longest = std::max<u64>(longest, file.name.size());
  // Checked with the longest name before anything is written, so that a path that is too long
  // doesn't stop the work halfway.
  if (std::string reason = path_length_problem(staging(), longest + room_beside_names); !reason.empty()) {
    return refuse(problem, Refusal::path_too_long, {}, std::move(reason));
  }
  moves_.discard(staging());  // of an earlier run
  if (!fs::create_directory(staging(), error)) {
    return refuse(problem, refusal_to_write(error), {},
                  "cannot make " + path_to_utf8(staging()) + ": " + error.message());
  }
  return source_.is_open() || refuse(problem, Refusal::unreadable, {}, "the file cannot be opened again");
}

bool Unpacking::make_folder(Problem& problem) {
  // The counter moves on even if this fails; a failed unpacking isn't resumed. Parents come first
  // in the list, so making one level is enough.
  const std::string& name = package_.folders[folders_made_++];
  const fs::path folder = staging() / path_from_utf8(name);
  std::error_code error;
  if (fs::create_directory(folder, error)) return true;
  // False without an error means that the folder exists. Staging began empty, so an earlier name
  // of this package made it, such as "Maps" before "maps".
  if (!error) return refuse(problem, Refusal::case_clash, name, {});  // to this file system the names are one
  return refuse(problem, refusal_to_write(error), name, "cannot make " + path_to_utf8(folder) + ": " + error.message());
}

bool Unpacking::open_file(Problem& problem) {
  const PackagedFile& packed = package_.files[files_done_];
  const fs::path path = staging() / path_from_utf8(packed.name);
  // Opening would empty a file that is already there, so two names that are one to the file system
  // must be caught before it.
  if (is_there(path)) return refuse(problem, Refusal::case_clash, packed.name, {});
  file_.open(path, std::ios::binary);
  if (!file_) {
    const std::error_code cause = last_error();
    return refuse(problem, refusal_to_write(cause), packed.name,
                  "cannot make " + path_to_utf8(path) + ": " + cause.message());
  }
  formats::zip::ZipError error;
  stream_ = {};
  if (!stream_.open(source_.source(), source_.size(), package_.directory.entries[packed.entry], error)) {
    return refuse(problem, Refusal::damaged, packed.name, zip_status_message(error.status));
  }
  return file_open_ = true;
}

bool Unpacking::copy_some(Problem& problem) {
  const std::string& name = package_.files[files_done_].name;
  // The hook is a plain function without captures, so the object comes back through the user
  // pointer. Answering false stops the stream.
  const formats::zip::SinkHooks sink{this, [](void* user, std::span<const u8> bytes) {
                                       auto& unpacking = *static_cast<Unpacking*>(user);
                                       unpacking.file_.write(reinterpret_cast<const char*>(bytes.data()),
                                                             static_cast<std::streamsize>(bytes.size()));
                                       unpacking.written_ += bytes.size();
                                       return unpacking.file_.good();
                                     }};
  formats::zip::ZipError error;
  const auto outcome = stream_.step(sink, input_step, error);
  if (outcome == formats::zip::EntryStream::Outcome::more) return true;
  const bool failed = outcome == formats::zip::EntryStream::Outcome::failed;
  // A failed write is the fault of the target and is handled below; other failures mean that the
  // package is damaged.
  if (failed && error.status != formats::zip::ZipStatus::write_failed) {
    return refuse(problem, Refusal::damaged, name, zip_status_message(error.status));
  }
  // Closing writes out what is still buffered, so a full disk may show only here. That is why the
  // file is checked again afterwards.
  if (!failed) file_.close();
  if (failed || !file_) {
    const std::error_code cause = last_error();
    return refuse(problem, refusal_to_write(cause), name,
                  (failed ? "cannot write " : "cannot finish ") + path_to_utf8(staging() / path_from_utf8(name)));
  }
  file_open_ = false;
  ++files_done_;
  return true;
}

// Does one small piece of work, chosen by what is left: all folders, then each file opened and
// copied, then the flush. The order matters, as files need their folders.
bool Unpacking::work(Problem& problem) {
  if (folders_made_ < package_.folders.size()) return make_folder(problem);
  if (file_open_) return copy_some(problem);
  if (files_done_ < package_.files.size()) return open_file(problem);
  if (!flushing_.valid()) {
    // The future of a packaged task doesn't block when it is destroyed, unlike one from
    // std::async. The thread owns the task and a copy of the path, so it may outlive this object.
    std::packaged_task<void(fs::path)> flush{platform::flush_to_storage};
    flushing_ = flush.get_future();
    std::thread{std::move(flush), staging()}.detach();  // whoever cancels doesn't wait for the disk
  }
  finished_ = flushing_.wait_for(longest_step) == std::future_status::ready;
  return true;
}

Unpacking::Status Unpacking::step(Problem& problem) {
  problem = {};
  const auto start = std::chrono::steady_clock::now();
  // At least one piece of work is done per call, and the time is checked after each. A call can
  // therefore exceed 4 ms by the last piece.
  while (!finished_) {
    if (!hold_) return Status::failed;
    if (!work(problem)) {
      log_line(package_.file_name + ": unpacking stopped: " + (problem.detail.empty() ? problem.name : problem.detail));
      return Status::failed;
    }
    if (std::chrono::steady_clock::now() - start >= longest_step) break;
  }
  return finished_ ? Status::finished : Status::working;
}

ModsFolderHold Unpacking::release() { return std::exchange(hold_, {}); }

// Can be called again, as the destructor does: without the hold, staging is left alone. The file
// is closed first, because some systems don't move or delete a folder with an open file in it.
std::vector<fs::path> Unpacking::abandon() {
  file_.close();
  if (hold_) moves_.discard(staging());
  for (const std::string& note : moves_.notes) log_line(note);
  moves_.notes.clear();
  hold_.reset();
  return std::exchange(moves_.discards, {});
}

}  // namespace zq::app::mod_install
