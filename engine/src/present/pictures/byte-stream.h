// Byte stream: where the writers and readers of pictures get their bytes from, whatever stands behind it.
#pragma once

#include <vector>

#include "base/numbers.h"

namespace zq::present {

// Every hook may be missing. Counts are what was really read or written; `seek` answers 0 when it went well.
struct ByteStream {
  void* user_data = nullptr;
  i32 (*read)(void* user_data, void* to, i32 count) = nullptr;
  i32 (*write)(void* user_data, const void* from, i32 count) = nullptr;
  i32 (*seek)(void* user_data, i32 position) = nullptr;
  i32 (*tell)(void* user_data) = nullptr;
  i32 (*length)(void* user_data) = nullptr;
  void (*close)(void* user_data) = nullptr;
};

struct MemoryReader {
  const u8* data = nullptr;
  std::size_t size = 0, position = 0;
};
struct MemoryWriter {
  std::vector<u8> bytes;
  std::size_t position = 0;
  std::size_t limit = 0;  // nothing is written behind it
};
// Both keep a pointer to what they are given.
ByteStream memory_reader_stream(MemoryReader& reader);
ByteStream memory_writer_stream(MemoryWriter& writer);

// All or nothing; false without the hook.
bool read_bytes(const ByteStream& stream, void* to, i32 count);
bool write_bytes(const ByteStream& stream, const void* from, i32 count);
bool seek_to(const ByteStream& stream, i32 position);

}  // namespace zq::present
