/*
 * Puts memory behind the ByteStream hooks and offers all-or-nothing helpers over any stream. The
 * hooks are lambdas without captures, so their state travels through user_data, and the reader or
 * writer has to outlive its stream.
 */
#include "present/pictures/byte-stream.h"

#include <algorithm>
#include <cstring>

namespace zq::present {

ByteStream memory_reader_stream(MemoryReader& reader) {
  ByteStream stream;
  stream.user_data = &reader;
  stream.read = [](void* user, void* to, i32 count) -> i32 {
    auto& from = *static_cast<MemoryReader*>(user);
    if (count <= 0 || from.position >= from.size) return 0;
    // Near the end only what is left is read: 10 wanted with 4 left gives 4. read_bytes then
    // reports false, though the position has moved on.
    const std::size_t size = std::min(static_cast<std::size_t>(count), from.size - from.position);
    std::memcpy(to, from.data + from.position, size);
    from.position += size;
    return static_cast<i32>(size);
  };
  stream.seek = [](void* user, i32 position) -> i32 {
    auto& from = *static_cast<MemoryReader*>(user);
    // The end itself is a valid position; reading there gives 0 bytes.
    if (position < 0 || static_cast<std::size_t>(position) > from.size) return -1;
    from.position = static_cast<std::size_t>(position);
    return 0;
  };
  stream.tell = [](void* user) { return static_cast<i32>(static_cast<MemoryReader*>(user)->position); };
  stream.length = [](void* user) {
    const std::size_t size = static_cast<MemoryReader*>(user)->size;
    return size > INT32_MAX ? -1 : static_cast<i32>(size);
  };
  return stream;
}

ByteStream memory_writer_stream(MemoryWriter& writer) {
  ByteStream stream;
  stream.user_data = &writer;
  stream.write = [](void* user, const void* from, i32 count) -> i32 {
    auto& to = *static_cast<MemoryWriter*>(user);
    const std::size_t size = static_cast<std::size_t>(std::max(count, 0));
    // Writes all or nothing. The position is checked first so that the subtraction can't wrap
    // around. As the limit starts at 0, it has to be set before anything can be written.
    if (!size || to.position > to.limit || size > to.limit - to.position) return 0;
    // Grows only past the current end, so writing after a seek back replaces bytes in place.
    if (to.bytes.size() < to.position + size) to.bytes.resize(to.position + size);
    std::memcpy(to.bytes.data() + to.position, from, size);
    to.position += size;
    return count;
  };
  stream.seek = [](void* user, i32 position) -> i32 {
    auto& to = *static_cast<MemoryWriter*>(user);
    if (position < 0 || static_cast<std::size_t>(position) > to.limit) return -1;
    to.position = static_cast<std::size_t>(position);
    // Seeking past the end fills the gap with zeros and counts towards the length: from 10 bytes,
    // a seek to 100 adds 90.
    if (to.bytes.size() < to.position) to.bytes.resize(to.position);
    return 0;
  };
  stream.tell = [](void* user) { return static_cast<i32>(static_cast<MemoryWriter*>(user)->position); };
  stream.length = [](void* user) { return static_cast<i32>(static_cast<MemoryWriter*>(user)->bytes.size()); };
  return stream;
}

bool read_bytes(const ByteStream& stream, void* to, i32 count) {
  return stream.read && stream.read(stream.user_data, to, count) == count;
}
bool write_bytes(const ByteStream& stream, const void* from, i32 count) {
  return stream.write && stream.write(stream.user_data, from, count) == count;
}
bool seek_to(const ByteStream& stream, i32 position) {
  return stream.seek && stream.seek(stream.user_data, position) == 0;
}

}  // namespace zq::present
