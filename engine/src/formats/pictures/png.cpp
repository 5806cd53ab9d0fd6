/*
 * Reads PNG pictures in two steps. `read_info` checks the signature, walks the chunks up to the
 * first image data and keeps header, palette, transparency and the offset where it stopped.
 * `read_image` goes on from that offset: it inflates one row at a time across the data chunks,
 * takes off the prediction with the help of the row above, converts samples if asked, and places
 * the pixels in the caller's buffer. Errors and warnings go out through the callbacks. Damage
 * found only after the last row still leaves a usable result, `rows_only`.
 */
#include "formats/pictures/png.h"

#include <zlib.h>

#include <algorithm>
#include <optional>

#include "formats/pictures/png-layout.h"

namespace zq::formats::png {
namespace {

constexpr u32 chunk_overhead = 12;  // length, name, checksum

// Returns false in every case, so that a caller can report and give up in one statement.
bool fail(const Messages& messages, const char* text) {
  if (messages.error) messages.error(messages.user, text);
  return false;
}

void warn(const Messages& messages, const char* text) {
  if (messages.warning) messages.warning(messages.user, text);
}

// A view into the file. `is_intact` reads the 4 bytes before the data and the 4 behind it, so a
// chunk must come from `chunk_at`, which has checked that they exist.
struct Chunk {
  u32 name = 0;
  Bytes data;
  u64 next = 0;  // offset of the chunk behind it
  // The bit 0x20 makes an ASCII letter small, and a capital first letter marks a critical chunk:
  // 'I' (0x49) in IHDR is critical, 't' (0x74) in tRNS is not.
  bool is_critical() const { return !(name >> 24 & 0x20); }
  // The checksum covers the name too, and stands behind the data.
  bool is_intact() const { return crc32_z(0, data.data() - 4, data.size() + 4) == load_big(data.data() + data.size()); }
};

// Empty unless the whole chunk lies within the file. Each subtraction follows a check that keeps
// it from wrapping. With a header chunk at offset 8 of a file of 33 bytes, 25 bytes are left, 13
// of them may be data, and `next` becomes 33.
std::optional<Chunk> chunk_at(Bytes file, u64 offset) {
  if (offset > file.size() || file.size() - offset < chunk_overhead) return {};
  const u8* at = file.data() + offset;
  const u32 size = load_big(at);
  if (size > file.size() - offset - chunk_overhead) return {};
  return Chunk{load_big(at + 4), {at + 8, size}, offset + chunk_overhead + size};
}

// However much of it the file still has.
bool image_data_begins(Bytes file, u64 offset) {
  // `offset` must not lie beyond the end, or the difference wraps. `read_info` passes the end of
  // the signature or of a chunk that fitted.
  return file.size() - offset >= 8 && load_big(file.data() + offset + 4) == data_chunk;
}

// Fills `info` before it judges the values, so after false they are the refused ones. A colour
// type that does not exist falls through the switch of `is_allowed` and is refused there.
bool read_header(const Chunk& chunk, Info& info) {
  if (chunk.data.size() != 13) return false;
  const u8* at = chunk.data.data();
  info.width = load_big(at);
  info.height = load_big(at + 4);
  info.bit_depth = at[8];
  info.color_type = static_cast<ColorType>(at[9]);
  info.interlace = at[12];
  return at[10] == 0 && at[11] == 0 && is_allowed(info);
}

// A palette in a grey picture is skipped with a warning. One in an RGB picture is kept, though its
// pixels do not need it.
bool read_palette(const Chunk& chunk, const Messages& messages, Info& info) {
  if (info.color_type == ColorType::grey || info.color_type == ColorType::grey_alpha) {
    warn(messages, "Palette in a grey picture");
    return true;
  }
  const std::size_t count = chunk.data.size() / 3;
  if (!count || chunk.data.size() % 3 || count > 256) return fail(messages, "Invalid palette chunk");
  info.palette_size = static_cast<u16>(count);
  for (std::size_t i = 0; i < count; ++i)
    info.palette[i] = {chunk.data[i * 3], chunk.data[i * 3 + 1], chunk.data[i * 3 + 2]};
  return true;
}

// The rows' bytes as they come out of the image data chunks.
class Inflater {
 public:
  Inflater(Bytes file, u64 offset) : file_(file), next_(offset) { usable_ = inflateInit(&stream_) == Z_OK; }
  ~Inflater() { inflateEnd(&stream_); }
  Inflater(const Inflater&) = delete;
  Inflater& operator=(const Inflater&) = delete;

  // Null when `out` was filled, else what went wrong.
  const char* read(std::span<u8> out) {
    u8* to = out.data();
    for (u64 left = out.size(); left;) {
      if (!usable_) return "Decompression Error";
      if (ended_) return "Not enough image data";
      // New input is fetched only when the old is used up, as a row may begin in one chunk and end
      // in another.
      if (!stream_.avail_in && !next_chunk()) return "Image data ends early";
      const uInt room = static_cast<uInt>(std::min<u64>(left, 1 << 30));
      stream_.next_out = to;
      stream_.avail_out = room;
      const int result = inflate(&stream_, Z_NO_FLUSH);
      // What inflate has left of `room` tells how much it wrote. A buffer error only means that it
      // could not go on, and the next turn brings more input.
      to += room - stream_.avail_out;
      left -= room - stream_.avail_out;
      if (result == Z_STREAM_END)
        ended_ = true;
      else if (result != Z_OK && result != Z_BUF_ERROR)
        return "Decompression Error";
    }
    return nullptr;
  }

  // Reads what is left of the stream, which should be its checksum only. False when it does not end soundly.
  bool finish() {
    // Room for bytes that should not come: a single one written here means that the stream holds
    // more than the picture's rows, and `finish` fails.
    u8 extra[64];
    while (!ended_) {
      if (!stream_.avail_in && !next_chunk()) return false;
      stream_.next_out = extra;
      stream_.avail_out = sizeof extra;
      const int result = inflate(&stream_, Z_NO_FLUSH);
      if (result == Z_STREAM_END) ended_ = true;
      if ((result != Z_OK && result != Z_STREAM_END) || stream_.avail_out != sizeof extra) return false;
    }
    return true;
  }

  u64 next() const { return next_; }  // the chunk after those read so far

 private:
  // Loops because a data chunk may be empty. `next_` moves only past chunks that were accepted, so
  // after a failure it still points at the one refused.
  bool next_chunk() {
    while (!stream_.avail_in) {
      const auto chunk = chunk_at(file_, next_);
      if (!chunk || chunk->name != data_chunk || !chunk->is_intact()) return false;
      next_ = chunk->next;
      stream_.next_in = const_cast<u8*>(chunk->data.data());
      stream_.avail_in = static_cast<uInt>(chunk->data.size());
    }
    return true;
  }

  Bytes file_;
  u64 next_;
  z_stream stream_{};
  bool usable_, ended_ = false;
};

// Takes the prediction off a row. `distance`: bytes from a pixel to the same byte of the one before.
template <u32 distance>
void restore(u8 filter, u8* row, const u8* above, u64 size) {
  const u64 head = std::min<u64>(distance, size);  // has no pixel on its left
  // Works in place from left to right, so `row[i - distance]` is already restored when it is used:
  // at distance 1 the bytes 10, 5, 5 become 10, 15, 20 under filter 1. Filter 0 has no case
  // because its row is already plain.
  switch (filter) {
    case 1:
      for (u64 i = distance; i < size; ++i) row[i] = static_cast<u8>(row[i] + row[i - distance]);
      break;
    case 2:
      for (u64 i = 0; i < size; ++i) row[i] = static_cast<u8>(row[i] + above[i]);
      break;
    case 3:
      for (u64 i = 0; i < head; ++i) row[i] = static_cast<u8>(row[i] + above[i] / 2);
      // The sum is formed as an int and cannot wrap before it is halved: 200 and 100 predict 150.
      for (u64 i = distance; i < size; ++i) row[i] = static_cast<u8>(row[i] + (row[i - distance] + above[i]) / 2);
      break;
    case 4:
      // With left and corner as zero, the nearest of the three is always the value above.
      for (u64 i = 0; i < head; ++i) row[i] = static_cast<u8>(row[i] + above[i]);
      for (u64 i = distance; i < size; ++i)
        row[i] = static_cast<u8>(row[i] + paeth(row[i - distance], above[i], above[i - distance]));
      break;
  }
}

using Restore = void (*)(u8 filter, u8* row, const u8* above, u64 size);
// The distance is a whole pixel in bytes. Pixels of 8 bits or fewer use 1, so small samples are
// predicted from the byte before, however many pixels it holds.
Restore restore_for(u32 bits) {
  switch (bits) {
    case 16:
      return restore<2>;
    case 24:
      return restore<3>;
    case 32:
      return restore<4>;
    case 48:
      return restore<6>;
    case 64:
      return restore<8>;
    default:
      return restore<1>;
  }
}

// What one sample takes in the output.
u32 sample_bits(const Header& header, const Transforms& transforms) {
  // 16 bits become 8 with `reduce_16`, and 1, 2 or 4 become 8 with `widen_small`. A depth of 8
  // stays in either case.
  const bool changed =
      (header.bit_depth == 16 && transforms.reduce_16) || (header.bit_depth < 8 && transforms.widen_small);
  return changed ? 8 : header.bit_depth;
}

// Of 16 bits the high byte is kept without rounding, so 0x12FF gives 0x12. Small samples are
// unpacked from the highest bit down: at depth 2, sample 5 starts at bit 10, which is byte 1
// shifted right by 4.
void to_bytes(const u8* row, u64 samples, u32 depth, u8* out) {
  if (depth == 16) {
    for (u64 i = 0; i < samples; ++i) out[i] = row[i * 2];
    return;
  }
  for (u64 i = 0; i < samples; ++i) {
    const u64 bit = i * depth;
    out[i] = static_cast<u8>(row[bit / 8] >> (8 - depth - bit % 8) & ((1u << depth) - 1));
  }
}

// Null when all rows are in `out`.
const char* read_rows(Inflater& data, const Header& header, const Transforms& transforms, std::span<u8> out) {
  const u32 bits = pixel_bits(header), out_depth = sample_bits(header, transforms);
  const u32 out_bits = out_depth * channel_count(header.color_type);
  const u64 out_row = packed_bytes(header.width, out_bits);
  const Restore restore = restore_for(bits);
  // Pixels below 8 bits are added to bytes that they share with others, perhaps from another pass,
  // so the output must start as zeros.
  if (header.interlace) std::ranges::fill(out, u8{0});
  // Both rows carry the filter byte in front, and their pixels begin at index 1.
  std::vector<u8> row(packed_bytes(header.width, bits) + 1), above(row.size()), bytes;
  // `bytes` stays empty when samples keep their depth, and the loop below takes that as the sign
  // to use the row directly.
  if (out_depth != header.bit_depth) bytes.resize(out_row);
  for (const Pass& pass : passes(header)) {
    // A pass without columns has nothing in the stream, not even filter bytes. Reading rows for it
    // would shift all that follows.
    const u32 columns = pass.columns(header), rows = columns ? pass.rows(header) : 0;
    const u64 size = packed_bytes(columns, bits);
    std::ranges::fill(above, u8{0});
    for (u32 y = 0; y < rows; ++y) {
      if (const char* error = data.read(std::span(row).first(size + 1))) return error;
      if (row[0] > 4) return "Unknown row filter";
      restore(row[0], &row[1], &above[1], size);
      const u8* pixels = &row[1];
      if (!bytes.empty()) {
        to_bytes(pixels, u64{columns} * channel_count(header.color_type), header.bit_depth, bytes.data());
        pixels = bytes.data();
      }
      u8* to = out.data() + (pass.first_y + u64{y} * pass.step_y) * out_row;
      if (header.interlace)
        for (u32 x = 0; x < columns; ++x) move_pixel(pixels, x, to, pass.first_x + u64{x} * pass.step_x, out_bits);
      else
        std::memcpy(to, pixels, out_row);
      // The restored row becomes the one above, and the older buffer is filled anew by the next
      // read.
      row.swap(above);
    }
  }
  return nullptr;
}

// Walks the rest of the file to its last chunk.
bool ends_cleanly(Bytes file, u64 offset) {
  // A damaged chunk that is not critical is passed over, a damaged critical one is not. A file
  // that is cut off before its end chunk gives false.
  while (const auto chunk = chunk_at(file, offset)) {
    if (!chunk->is_intact() && chunk->is_critical()) return false;
    if (chunk->name == end_chunk) return true;
    offset = chunk->next;
  }
  return false;
}

}  // namespace

bool has_signature(Bytes file) {
  return file.size() >= signature.size() && std::equal(signature.begin(), signature.end(), file.begin());
}

bool read_info(Bytes file, const Messages& messages, Info& info) {
  info = {};
  if (!has_signature(file)) return fail(messages, "Not a PNG file");
  bool has_header = false;
  // Stops in front of the first image data chunk without checking it. Until a header was read the
  // loop goes on, so that image data in first place is reported as a missing header.
  for (u64 offset = signature.size(); !has_header || !image_data_begins(file, offset);) {
    const auto chunk = chunk_at(file, offset);
    if (!chunk) return fail(messages, "Read Error");
    if (!has_header && chunk->name != header_chunk) return fail(messages, "Missing IHDR before IDAT");
    if (!chunk->is_intact()) {
      if (chunk->is_critical()) return fail(messages, "Checksum of a chunk does not match");
      // The contents of the damaged chunk are not used. Only its length is, to find the next one.
      warn(messages, "Checksum of a chunk does not match");
    } else if (chunk->name == header_chunk) {
      if (has_header || !read_header(*chunk, info)) return fail(messages, "Invalid IHDR data");
      has_header = true;
    } else if (chunk->name == palette_chunk) {
      if (!read_palette(*chunk, messages, info)) return false;
    } else if (chunk->name == transparency_chunk) {
      if (chunk->data.size() <= 256)
        info.transparency.assign(chunk->data.begin(), chunk->data.end());
      else
        warn(messages, "Transparency is too long");
    } else if (chunk->name == end_chunk) {
      return fail(messages, "Picture without image data");
    } else if (chunk->is_critical()) {
      return fail(messages, "Unknown critical chunk");
    }
    offset = chunk->next;
    // After the last turn this is the offset of the image data, where `read_image` begins.
    info.image_data = offset;
  }
  if (info.color_type == ColorType::palette && !info.palette_size) return fail(messages, "Missing PLTE before IDAT");
  return true;
}

// Only warns: the header is returned whatever the width.
Header header_of(const Info& info, const Messages& messages) {
  constexpr u32 widest = 1'000'000;
  if (info.width > widest) warn(messages, "Width is too large to be processed");
  return info;
}

int channel_count(ColorType type) {
  switch (type) {
    case ColorType::rgb:
      return 3;
    case ColorType::grey_alpha:
      return 2;
    case ColorType::rgba:
      return 4;
    default:
      return 1;
  }
}

// Ten pixels of 1 bit take 2 bytes, or 10 with `widen_small`.
u64 row_bytes(const Header& header, const Transforms& transforms) {
  return packed_bytes(header.width, sample_bits(header, transforms) * channel_count(header.color_type));
}

ReadResult read_image(Bytes file, const Info& info, const Transforms& transforms, const Messages& messages,
                      std::span<u8> out) {
  const auto failed = [&](const char* text) {
    fail(messages, text);
    return ReadResult::failed;
  };
  if (!is_allowed(info)) return failed("Invalid IHDR data");
  const u64 row = row_bytes(info, transforms);
  // Dividing avoids an overflow of row times height. `row` is not zero, since `is_allowed` has
  // refused a width of 0.
  if (out.size() / row < info.height) return failed("Row read request is not permitted");
  Inflater data{file, info.image_data};
  if (const char* error = read_rows(data, info, transforms, out.first(row * info.height))) return failed(error);
  // `finish` must run first, because it may read further data chunks and so move `next()`. All
  // rows are in `out` by now.
  if (!data.finish() || !ends_cleanly(file, data.next())) {
    fail(messages, "The end of the file is damaged");
    return ReadResult::rows_only;
  }
  return ReadResult::complete;
}

}  // namespace zq::formats::png
