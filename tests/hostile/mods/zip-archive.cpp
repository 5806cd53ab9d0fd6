/*
 * Damages a ZIP archive made by CMake and reads each copy in two ways: from memory as a whole, and
 * through a hook that fetches ranges. Both read the directory first and then the entries in turn,
 * and end at the first problem.
 */
#include "assets/zip/zip-stream.h"
#include "support/archive-writer.h"
#include "support/command.h"
#include "support/damaged-files.h"
#include "support/places.h"

namespace zq::test {
namespace {

using namespace formats::zip;

// Deflated by another program, with a folder and extra fields.
std::vector<u8> sample() {
  TemporaryFolder folder;
  std::filesystem::create_directory(folder / "a");
  write_file(folder / "a/text", bytes_of("some text, some more text, and some more text again"));
  // Changing into the folder first keeps the names in the archive relative. The shell must be able
  // to find cmake.
  run("cd '" + folder.path().string() + "' && cmake -E tar cf a.zip --format=zip a");
  return read_file(folder / "a.zip");
}

std::string read_in_memory(std::span<const u8> file) {
  CentralDirectory directory;
  ZipError error;
  if (!read_directory(file, directory, error)) return zip_status_message(error.status);
  std::vector<u8> bytes;
  for (const Entry& entry : directory.entries) {
    if (!read_entry(file, entry, bytes, error)) return zip_status_message(error.status);
  }
  return {};
}

std::string read_as_stream(std::span<const u8> file) {
  const SourceHooks source{&file, [](void* user, u64 offset, std::span<u8> output) {
                             const auto& bytes = *static_cast<std::span<const u8>*>(user);
                             // The offset is tested first, so the subtraction cannot wrap. Of 300
                             // bytes, offset 290 with 20 wanted is refused, because only 10 are
                             // left.
                             if (offset > bytes.size() || output.size() > bytes.size() - offset) return false;
                             std::ranges::copy(bytes.subspan(offset, output.size()), output.begin());
                             return true;
                           }};
  constexpr StreamLimits limits{1 << 20, 100, 1 << 20, 1 << 20};
  StreamDirectory directory;
  ZipError error;
  if (!read_stream_directory(source, file.size(), limits, directory, error)) return zip_status_message(error.status);
  std::vector<u8> bytes;
  for (const StreamEntry& entry : directory.entries) {
    if (!read_stream_entry(source, file.size(), entry, 1 << 20, bytes, error)) return zip_status_message(error.status);
  }
  return {};
}

// Each test makes its own sample, so CMake runs once for either.
const FileFormat in_memory{"ZipArchive", sample, read_in_memory};
const FileFormat as_stream{"ZipStream", sample, read_as_stream};

}  // namespace
}  // namespace zq::test
