// Zip stream: ZIP archives of any size that stay where they are, unpacked in steps.
#pragma once

#include <memory>

#include "assets/zip/zip.h"

namespace zq::formats::zip {

// `read` fills all of `output` from the archive's byte `offset`, or answers false.
struct SourceHooks {
  void* user = nullptr;
  bool (*read)(void* user, u64 offset, std::span<u8> output) = nullptr;
};

// `write` answers false to refuse the bytes. Without it they are only checked.
struct SinkHooks {
  void* user = nullptr;
  bool (*write)(void* user, std::span<const u8> bytes) = nullptr;
};

struct StreamLimits {
  u64 archive_size = 0;
  u32 entries = 0;
  u64 directory_size = 0;
  u64 entry_size = 0;  // uncompressed
};

struct StreamEntry {
  std::string name;           // UTF-8, with "/"
  std::string recorded_name;  // as in the archive, if it is another
  u16 method = 0;             // 0 stored, 8 deflated
  u32 crc32 = 0;
  u64 compressed_size = 0;
  u64 uncompressed_size = 0;
  u64 local_header_offset = 0;
  u64 data_limit = 0;  // where the entry must have ended
  bool is_directory = false;
  bool is_symbolic_link = false;
  bool is_special_file = false;  // neither file, folder nor link
};
const std::string& recorded_name_of(const StreamEntry& entry);

struct StreamDirectory {
  std::vector<StreamEntry> entries;
  u64 uncompressed_size = 0;  // of all entries
  u64 compressed_size = 0;
  bool zip64 = false;
};

bool read_stream_directory(const SourceHooks& source, u64 archive_size, const StreamLimits& limits,
                           StreamDirectory& directory, ZipError& error);

// One entry on its way out of the archive.
class EntryStream {
 public:
  EntryStream();
  EntryStream(EntryStream&&) noexcept;
  EntryStream& operator=(EntryStream&&) noexcept;
  ~EntryStream();

  bool open(const SourceHooks& source, u64 archive_size, const StreamEntry& entry, ZipError& error);

  enum class Outcome : u8 { more, done, failed };
  // Reads at most `budget` bytes of the archive. What the sink has got is only good once the outcome is `done`.
  Outcome step(const SinkHooks& sink, u64 budget, ZipError& error);

  u64 input_done() const;  // bytes, compressed
  u64 output_done() const;

 private:
  struct State;
  std::unique_ptr<State> state_;
};

bool read_stream_entry(const SourceHooks& source, u64 archive_size, const StreamEntry& entry, u64 largest_size,
                       std::vector<u8>& bytes, ZipError& error);

}  // namespace zq::formats::zip
