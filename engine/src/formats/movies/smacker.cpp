/*
 * Opens a movie, checks its header against the caller's limits and works out where each frame
 * lies, then takes single frames apart. Opening goes from the header to the frame tables and keeps
 * only the path, the header and the entries; the file is closed again, and the trees are read
 * later through a fresh handle. `split_frame` cuts a frame's bytes into the chunks that
 * `update_palette` and the picture and sound decoders take. Inner functions answer an error text
 * or null for success, the public ones put the text where the caller can read it.
 */
#include "formats/movies/smacker.h"

#include <cstdio>
#include <cstring>

#include "base/little-endian.h"
#include "platform/storage/files.h"

namespace zq::formats::smacker {
namespace {

using base::FileView;

constexpr u32 header_bytes = 104;
constexpr u32 ring_frame_flag = 1;  // one more frame leads from the last back to the first

struct Closer {
  void operator()(std::FILE* file) const { std::fclose(file); }
};
using File = std::unique_ptr<std::FILE, Closer>;

// A short read counts as failure, so callers need not look at how much arrived.
bool read_at(std::FILE* file, u64 offset, std::span<u8> out) {
  return std::fseek(file, static_cast<long>(offset), SEEK_SET) == 0 &&
         std::fread(out.data(), 1, out.size(), file) == out.size();
}

// Copies the fields unjudged; `read_movie` checks them before anything is sized by them.
Header read_header(const FileView& file) {
  Header header;
  header.width = file.dword(4);
  header.height = file.integer(8);
  header.frames = file.dword(12);
  header.frame_rate = file.integer(16);
  header.flags = file.dword(20);
  header.tree_bytes = file.dword(52);
  for (u32 i = 0; i < 4; ++i) header.tree_sizes[i] = file.dword(56 + 4 * i);
  for (u32 i = 0; i < 7; ++i) header.audio[i] = file.dword(72 + 4 * i);
  return header;
}

// The ring frame has table entries too, so it shifts all that follows: 100 frames with the flag
// make 101 entries of 5 bytes, and the trees start at 104 + 505 = 609.
u64 table_frames(const Header& header) { return u64{header.frames} + (header.flags & ring_frame_flag); }
u64 trees_at(const Header& header) { return header_bytes + table_frames(header) * 5; }

// Sizes and types of the frames stand in two tables; the frames follow the trees.
const char* read_frames(std::FILE* file, u64 file_bytes, const Limits& limits, SmackerReader& reader) {
  const Header& header = reader.header;
  const u64 count = table_frames(header);
  u64 offset = trees_at(header) + header.tree_bytes;
  // Comes before the table is allocated, so that a false frame count cannot ask for more memory
  // than the file has bytes.
  if (offset > file_bytes) return "Smacker frame tables exceed file";
  std::vector<u8> table(count * 5);
  if (!read_at(file, header_bytes, table)) return "Smacker frame tables cannot be read";
  reader.frames.resize(header.frames);
  // All sizes come first, 4 bytes each, then all types, 1 byte each; hence `count * 4 + i`, with
  // the ring frame in `count`. The ring frame itself gets no entry.
  for (u32 i = 0; i < header.frames; ++i) {
    const u32 size = base::load<u32>(&table[u64{i} * 4]) & ~3u;  // the low bits are flags
    if (size > limits.frame_bytes) return "Smacker frame is larger than allowed";
    reader.frames[i] = {i, offset, size, table[count * 4 + i], true};
    offset += size;
  }
  // The offset only grows, so this one test of the final end covers each frame before it.
  return offset > file_bytes ? "Smacker frame payloads exceed file" : nullptr;
}

const char* read_movie(const std::filesystem::path& path, const Limits& limits, SmackerReader& reader) {
  std::error_code failed;
  const u64 file_bytes = std::filesystem::file_size(path, failed);
  if (failed) return "Smacker movie cannot be opened";
  if (file_bytes < header_bytes || file_bytes > limits.file_bytes)
    return "Smacker resource size is outside configured bounds";
  const File file{platform::open_file(path, "rb")};
  std::array<u8, header_bytes> bytes;
  if (!file || !read_at(file.get(), 0, bytes)) return "Smacker movie cannot be opened";
  if (std::memcmp(bytes.data(), "SMK2", 4) != 0) return "unsupported Smacker signature (target requires SMK2)";
  Header& header = reader.header;
  header = read_header({bytes});
  // A negative height turns into at least 2147483648 here, so any limit below that refuses it.
  const u32 height = static_cast<u32>(header.height);
  if (!header.width || !height || !header.frames || header.width > limits.width || height > limits.height ||
      header.frames > limits.frames)
    return "Smacker geometry or frame count is outside bounds";
  if (header.tree_bytes > limits.tree_bytes) return "Smacker trees are larger than allowed";
  return read_frames(file.get(), file_bytes, limits, reader);
}

}  // namespace

// 40 means 40 ms a frame and gives 25; -4000 means 4000 units of 10 microseconds and gives 25 as
// well. A rate of 0 gives 0, which callers must not divide by.
double Header::frame_rate_hz() const {
  return frame_rate > 0 ? 1'000.0 / frame_rate : frame_rate < 0 ? -100'000.0 / frame_rate : 0;
}

OpenResult SmackerReader::open(const std::filesystem::path& path, const Limits& limits) {
  SmackerReader reader;
  reader.path = path;
  // On failure the half-filled reader is dropped and the result holds the text alone.
  if (const char* error = read_movie(path, limits, reader)) return {{}, error};
  return {std::move(reader), {}};
}

FrameEntry SmackerReader::frame(u32 index) const { return index < frames.size() ? frames[index] : FrameEntry{}; }

// The file must still be at `path`, as it is opened anew. After a failure `out` has its full size
// but no usable content.
bool SmackerReader::read_huffman_trees(std::vector<u8>& out, std::string& error) const {
  const File file{platform::open_file(path, "rb")};
  out.resize(header.tree_bytes);
  if (file && read_at(file.get(), trees_at(header), out)) return true;
  error = "Smacker trees cannot be read";
  return false;
}

// The chunks are views into `frame`, so its bytes must outlive them. They stand in a fixed order:
// palette, tracks 0 to 6, and the picture as whatever is left. With type 3, 100 bytes, a first
// byte of 3 and a sound length of 20, the palette gets 12 bytes, track 0 gets 16 and the picture
// 68.
bool split_frame(Bytes frame, u8 type, const Header&, Chunks& chunks, std::string& error) {
  const auto failed = [&](const char* text) {
    error = text;
    return false;
  };
  chunks = {};
  if (type & 1) {
    if (frame.empty() || !frame[0]) return failed("Smacker palette chunk is missing");
    // The length byte counts units of 4 bytes and includes itself, so 0 cannot be right.
    const std::size_t size = frame[0] * 4u;
    if (size > frame.size()) return failed("Smacker palette chunk exceeds its frame");
    chunks.palette = frame.first(size);
    frame = frame.subspan(size);
  }
  for (u32 track = 0; track < 7; ++track) {
    if (!(type >> track & 2)) continue;
    if (frame.size() < 4) return failed("Smacker audio chunk length is truncated");
    const u32 size = base::load<u32>(frame.data());
    // The length includes its own 4 bytes; exactly 4 is a valid chunk without content.
    if (size < 4 || size > frame.size()) return failed("Smacker audio chunk exceeds its frame");
    chunks.audio[track] = frame.subspan(4, size - 4);
    frame = frame.subspan(size);
  }
  chunks.video = frame;
  return true;
}

bool update_palette(Bytes chunk, std::array<u8, 768>& palette, std::string& error) {
  const auto failed = [&](const char* text) {
    error = text;
    return false;
  };
  // Copies must see the colours from before this chunk, even where an earlier code has already
  // overwritten them.
  const std::array<u8, 768> before = palette;
  std::size_t at = 1;  // behind the chunk's length
  for (u32 entry = 0; entry < 256;) {
    if (at >= chunk.size()) return failed("Smacker palette chunk is truncated");
    const u8 code = chunk[at++];
    if (code & 0x80) {
      // Leaves entries as they are: 0x82 passes over 3. A skip beyond 256 merely ends the loop, as
      // nothing is written.
      entry += (code & 0x7F) + 1u;
    } else if (code & 0x40) {
      if (at >= chunk.size()) return failed("Smacker palette chunk is truncated");
      const u32 from = chunk[at++], count = (code & 0x3F) + 1u;
      // Both ends need the test: code 0x43 copies 4 colours, so `from` may be 252 at most, and so
      // may `entry`.
      if (from + count > 256 || entry + count > 256) return failed("Smacker palette copy runs past the palette");
      std::memcpy(&palette[entry * 3], &before[from * 3], count * 3);
      entry += count;
    } else {
      if (at + 2 > chunk.size()) return failed("Smacker palette chunk is truncated");
      // The code is itself the first component, its two high bits being clear here.
      const u8 colour[3] = {code, chunk[at], chunk[at + 1]};
      for (u32 i = 0; i < 3; ++i) {
        const u32 value = colour[i] & 0x3F;  // 6 bits, widened so that the greatest becomes 255
        // Repeating the high bits below spreads the values over the whole range: 32 becomes 128 |
        // 2 = 130.
        palette[entry * 3 + i] = static_cast<u8>(value << 2 | value >> 4);
      }
      at += 2;
      ++entry;
    }
  }
  return true;
}

}  // namespace zq::formats::smacker
