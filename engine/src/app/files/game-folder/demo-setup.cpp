/*
 * Finds the demo's installer in a folder and unpacks the game archive from it into the per-user
 * data folder. set_up_demo picks candidates by size, reuses an archive that was unpacked before if
 * its SHA-256 still matches, and otherwise checks the installer and unpacks it. The archive is
 * written under a temporary name, checked and then renamed. Each step leaves its outcome and
 * problem in DemoSetup, which the describe functions turn into sentences.
 */
#include "app/files/game-folder/demo-setup.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <fstream>
#include <optional>

#include "app/core/text/text-paths.h"
#include "base/ascii.h"
#include "data/languages.h"

namespace zq::app {
namespace {

namespace fs = std::filesystem;
using base::sha256::Digest;
using Outcome = DemoSetup::Outcome;

constexpr std::size_t block_bytes = 65'536;
// A temporary file younger than this may still be in use by another running copy of the program,
// so it's left alone.
constexpr auto stale_age = std::chrono::seconds{60};
constexpr const char* unpacking = ".unpacking-";

struct InstallerCandidates {
  std::vector<fs::path> same_size, other_programs;
};

// Size is a cheap first test, so only files of the exact size are read later. They count whatever
// their extension, which lets a renamed installer be found. Other .exe files are gathered just to
// be named in the message. Both lists are sorted, since the order of a directory isn't fixed.
InstallerCandidates find_candidates(const fs::path& folder, u64 installer_size) {
  InstallerCandidates found;
  std::error_code error;
  for (fs::directory_iterator entry{folder, error}, end; !error && entry != end; entry.increment(error)) {
    // Separate from the loop's error, so a file that can't be examined is skipped without ending
    // the search.
    std::error_code unknown;
    if (!fs::is_regular_file(entry->path(), unknown)) continue;
    const auto size = fs::file_size(entry->path(), unknown);
    if (unknown) continue;
    if (size == installer_size) {
      found.same_size.push_back(entry->path());
    } else if (base::same_letters(path_to_utf8(entry->path().extension()), ".exe")) {
      found.other_programs.push_back(entry->path());
    }
  }
  std::sort(found.same_size.begin(), found.same_size.end());
  std::sort(found.other_programs.begin(), found.other_programs.end());
  return found;
}

// Nothing unless the file has exactly that size.
std::optional<Digest> file_digest(const fs::path& file, u64 size) {
  std::ifstream stream{file, std::ios::binary};
  std::vector<u8> block(block_bytes);
  base::sha256::Hasher hasher;
  u64 total = 0;
  // The test is <= so that a file of exact size is read to its end. With 131,072 bytes, two full
  // blocks leave the stream good, and only a third read, of 0 bytes, sets eof. A longer file ends
  // the loop as soon as total passes size.
  while (stream && total <= size) {
    stream.read(reinterpret_cast<char*>(block.data()), static_cast<std::streamsize>(block.size()));
    const auto count = static_cast<std::size_t>(stream.gcount());
    update(hasher, std::span{block}.first(count));
    total += count;
  }
  if (total != size || stream.bad() || !stream.eof()) return {};
  return finish(hasher);
}

// The whole file, if it is the installer.
std::optional<std::vector<u8>> read_installer(const fs::path& file, const DemoRelease& release) {
  std::ifstream stream{file, std::ios::binary};
  // The buffer has exactly the expected size: a shorter file fails the read, and peek finds a
  // longer one. This holds even if the file changed after find_candidates measured it.
  std::vector<u8> bytes(release.installer_size);
  stream.read(reinterpret_cast<char*>(bytes.data()), static_cast<std::streamsize>(bytes.size()));
  if (!stream || stream.peek() != std::ifstream::traits_type::eof()) return {};
  if (base::sha256::digest_of(bytes) != release.installer_sha256) return {};
  return bytes;
}

// Nothing is written through a link: whoever laid it could choose what is overwritten.
bool blocked(const DemoSetup& setup) {
  const auto other_than = [](const fs::path& path, fs::file_type wanted) {
    std::error_code error;
    // symlink_status looks at the link itself, so a link to a directory counts as a link and
    // blocks. A missing path is fine, since it will be made. A status that can't be read blocks as
    // well.
    const auto type = fs::symlink_status(path, error).type();
    return type != fs::file_type::not_found && type != wanted;
  };
  return other_than(setup.folder, fs::file_type::directory) || other_than(setup.archive, fs::file_type::regular);
}

void remove_stale_files(const fs::path& folder, const DemoRelease& release) {
  // Must match the names that temporary_file makes, or leftovers of interrupted runs would stay.
  const std::string beginning = std::string{release.archive_name} + unpacking;
  std::error_code error;
  for (fs::directory_iterator entry{folder, error}, end; !error && entry != end; entry.increment(error)) {
    std::error_code unknown;
    if (!path_to_utf8(entry->path().filename()).starts_with(beginning)) continue;
    const auto written = fs::last_write_time(entry->path(), unknown);
    // A time in the future gives a negative age, which is under the limit, so such a file is kept.
    if (unknown || fs::file_time_type::clock::now() - written < stale_age) continue;
    if (fs::is_regular_file(entry->path(), unknown)) fs::remove(entry->path(), unknown);
  }
}

fs::path temporary_file(const DemoSetup& setup) {
  static std::atomic<u32> temporary_sequence;
  const auto now = std::chrono::steady_clock::now().time_since_epoch();
  const auto nanoseconds = std::chrono::duration_cast<std::chrono::nanoseconds>(now).count();
  // Built on the archive's own path, so the later rename stays within one folder. The clock tells
  // runs apart and the counter tells calls within one process apart.
  fs::path file = setup.archive;
  file += unpacking + std::to_string(nanoseconds) + "-" + std::to_string(temporary_sequence++);
  return file;
}

void fail(DemoSetup& setup, std::string problem) {
  setup.outcome = Outcome::failed;
  setup.problem = std::move(problem);
}

// Rounds to the nearest million: 1,499,999 bytes give "1 MB" and 1,500,000 give "2 MB".
std::string megabytes(u64 bytes) { return std::to_string((bytes + 500'000) / 1'000'000) + " MB"; }

// True means that the outcome and problem are already set, so callers just stop. When the free
// space can't be told it returns false, and the write is tried. The folder must exist for the
// question to be answered, which is why unpack makes it first.
bool disk_is_full(DemoSetup& setup, u64 needed) {
  std::error_code error;
  const fs::space_info space = fs::space(setup.folder, error);
  if (error || space.available >= needed) return false;
  setup.outcome = Outcome::disk_full;
  setup.problem = "unpacking its game data needs about " + megabytes(needed) + " free in " +
                  path_to_utf8(setup.folder) + ", and about " + megabytes(space.available) + " is free";
  return true;
}

bool write_file(const fs::path& file, std::span<const u8> bytes) {
  std::ofstream stream{file, std::ios::binary | std::ios::trunc};
  stream.write(reinterpret_cast<const char*>(bytes.data()), static_cast<std::streamsize>(bytes.size()));
  // Closing writes out what is still buffered, so a full disk may show only here. That's why the
  // state is tested afterwards.
  stream.close();
  return !stream.fail();
}

// The archive gets its name only when it has passed its check.
void put_in_place(DemoSetup& setup, std::span<const u8> archive, const DemoRelease& release) {
  const fs::path temporary = temporary_file(setup);
  std::error_code ignored;
  if (!write_file(temporary, archive)) {
    // Removed before the free space is measured, so the partial file isn't counted as used space
    // in the message.
    fs::remove(temporary, ignored);
    if (!disk_is_full(setup, archive.size())) {
      fail(setup, "its game data could not be written to " + path_to_utf8(setup.folder));
    }
    return;
  }
  // Reads the file back from disk, so a bad write is caught as well as bad data. A digest that
  // couldn't be made is empty, which also differs from the expected one.
  if (file_digest(temporary, release.archive_size) != release.archive_sha256) {
    fs::remove(temporary, ignored);
    return fail(setup, "the unpacked game data did not pass its SHA-256 check, so it was not kept");
  }
  std::error_code error;
  // Also replaces an archive already there, such as one that failed archive_matches.
  fs::rename(temporary, setup.archive, error);
  if (error) {
    fs::remove(temporary, ignored);
    return fail(setup, "the unpacked game data could not be put in place as " + path_to_utf8(setup.archive) + ": " +
                           error.message());
  }
  setup.outcome = Outcome::ready;
  setup.unpacked_now = true;
}

void unpack(DemoSetup& setup, std::span<const u8> installer, const DemoRelease& release) {
  const auto resource = formats::pe::find_resource(installer, release.resource);
  if (resource.error != formats::pe::Error::none) {
    return fail(setup, "its game data could not be found in it: " + std::string{describe(resource.error)} +
                           " (at byte " + std::to_string(resource.error_offset) + ")");
  }
  // Checked before the folder is made, so a resource of the wrong size leaves nothing on disk.
  if (resource.size != release.archive_size) {
    return fail(setup, "its game data is " + std::to_string(resource.size) + " bytes, where " +
                           std::to_string(release.archive_size) + " were expected");
  }
  std::error_code error;
  fs::create_directories(setup.folder, error);
  if (error) {
    return fail(setup, "the folder " + path_to_utf8(setup.folder) + " could not be made: " + error.message());
  }
  if (!disk_is_full(setup, resource.size)) {
    put_in_place(setup, installer.subspan(resource.offset, resource.size), release);
  }
}

std::string names_of(const std::vector<fs::path>& files) {
  std::string text;
  for (std::size_t i = 0; i < files.size(); ++i) {
    // Three files give "a, b and c": at i = 1 a comma, at i = 2, the last, " and ".
    if (i > 0) text += i + 1 == files.size() ? " and " : ", ";
    text += path_to_utf8(files[i].filename());
  }
  return text;
}

}  // namespace

bool archive_matches(const fs::path& archive, const DemoRelease& release) {
  std::error_code error;
  // The size is compared first, so a file of the wrong size isn't read at all.
  return fs::is_regular_file(archive, error) && fs::file_size(archive, error) == release.archive_size && !error &&
         file_digest(archive, release.archive_size) == release.archive_sha256;
}

DemoSetup set_up_demo(const fs::path& folder, const fs::path& data_folder, const DemoRelease& release) {
  DemoSetup setup;
  InstallerCandidates candidates = find_candidates(folder, release.installer_size);
  setup.rejected = std::move(candidates.other_programs);
  // An archive that was unpacked earlier doesn't count here: without a file of the installer's
  // size in the folder, the setup ends before looking for one.
  if (candidates.same_size.empty()) {
    setup.outcome = setup.rejected.empty() ? Outcome::no_installer : Outcome::not_recognised;
    return setup;
  }

  // A draft with the paths filled in. setup gets them only once an installer is confirmed, so an
  // unrecognised one is reported without them.
  DemoSetup ready = setup;
  ready.folder = data_folder / release.folder_name;
  ready.archive = ready.folder / release.archive_name;
  // Tested before remove_stale_files, so that nothing is deleted through a link either.
  const bool in_the_way = !data_folder.empty() && blocked(ready);
  if (!data_folder.empty() && !in_the_way) {
    remove_stale_files(ready.folder, release);
    if (archive_matches(ready.archive, release)) {
      ready.outcome = Outcome::ready;
      // The archive's own digest is the proof here, so the installer isn't read. The first file of
      // its size, by path, is named as the source.
      ready.installer = candidates.same_size.front();
      return ready;
    }
  }

  std::optional<std::vector<u8>> installer;
  // The first candidate with the right digest wins, and those before it join the rejected files.
  // They arrive after the other programs, hence the new sort below.
  for (const fs::path& candidate : candidates.same_size) {
    installer = read_installer(candidate, release);
    if (installer) {
      setup.installer = candidate;
      break;
    }
    setup.rejected.push_back(candidate);
  }
  std::sort(setup.rejected.begin(), setup.rejected.end());
  if (!installer) {
    setup.outcome = Outcome::not_recognised;
    return setup;
  }
  // Asked only after an installer is confirmed, because the message for a failed outcome begins by
  // saying that the folder holds one.
  if (data_folder.empty()) {
    fail(setup, "no per-user data folder is known to unpack it to");
    return setup;
  }
  setup.folder = ready.folder;
  setup.archive = ready.archive;
  if (in_the_way) {
    fail(setup,
         path_to_utf8(setup.folder) + " or the archive in it is a link, and its game data is not written through one");
  } else {
    unpack(setup, *installer, release);
  }
  return setup;
}

std::string describe_ready(const DemoSetup& setup) {
  return "mounted the Brunmark demo (1997) from " + path_to_utf8(setup.archive) +
         (setup.unpacked_now ? ", unpacked now from " : ", unpacked earlier and checked, from ") +
         path_to_utf8(setup.installer);
}

// Problems are stored as fragments without a closing full stop, since they are set into a sentence
// here. A new problem text must read on from "could not be unpacked: ".
std::string describe_archive_problem(const DemoSetup& setup) {
  const std::string nothing = "It holds no Brunmark archives (.hpi, .ufo, .vmx or rev31.gp3 files)";
  const std::string installer =
      "It holds the installer of the Brunmark demo (1997), " + path_to_utf8(setup.installer.filename());
  switch (setup.outcome) {
    case Outcome::no_installer:
      return std::string{data::languages::interface_text(nothing + " and no installer of the Brunmark demo (1997).")};
    case Outcome::not_recognised:
      return nothing + ", and " + names_of(setup.rejected) + (setup.rejected.size() == 1 ? " is not" : " are not") +
             " the release of the Brunmark demo (1997) that Zaqmire recognises.";
    case Outcome::ready:
      return "The Brunmark demo (1997) unpacked to " + path_to_utf8(setup.archive) + " could not be opened.";
    case Outcome::failed:
      return installer + ", but its game data could not be unpacked: " + setup.problem + ".";
    case Outcome::disk_full:
      return installer + ", but the disk is full: " + setup.problem + ".";
    case Outcome::not_tried:
      // Leaves the switch for the plain sentence below, which says nothing about an installer
      // because none was looked for.
      break;
  }
  return std::string{data::languages::interface_text(nothing + ".")};
}

}  // namespace zq::app
