/*
 * Finds where the samples of a sound file lie and what format they have. describe_wave tells the
 * kind of container by its tags, then reads a RIFF file's chunks, a DIGI file's fixed offsets, or
 * takes the whole file as raw samples. All reading goes through one WaveCursor, which the helpers
 * move, so a position needed later must be saved first.
 */
#include "audio/wave-container.h"

#include <algorithm>
#include <cstring>

namespace zq::audio {
namespace {

constexpr u32 digi_rate_offset = 22, digi_data_offset = 40;
constexpr u32 first_chunk = 12, chunk_header = 8;
constexpr u32 format_bytes = 16;

template <class T>
T value_at(WaveCursor& cursor, u32 offset) {
  // Past the end of the data the value stays 0.
  T value{};
  wave_seek(cursor, offset);
  wave_read(cursor, &value, sizeof value);
  return value;
}

bool tag_at(WaveCursor& cursor, u32 offset, std::string_view tag) {
  char found[4] = {};
  wave_seek(cursor, offset);
  wave_read(cursor, found, sizeof found);
  return tag == std::string_view{found, sizeof found};
}

bool describe_riff(WaveCursor& cursor, WaveLayout& layout) {
  // The last field used, the bits at offset 14, ends at byte 16, so a shorter chunk is refused, as
  // is a missing one, whose size is 0.
  if (find_wave_chunk(cursor, "fmt ") < format_bytes) return false;
  const u32 body = cursor.position;
  layout.format.channels = value_at<u16>(cursor, body + 2);
  layout.format.sample_rate = value_at<u32>(cursor, body + 4);
  layout.format.bits = value_at<u16>(cursor, body + 14);
  layout.data_size = find_wave_chunk(cursor, "data");
  // Right after the search the cursor stands at the chunk's contents. Each search starts from the
  // first chunk, so the order in the file does not matter.
  layout.data_offset = cursor.position;
  // Refuses 0 and sizes from 2,147,483,648 on, which turn negative.
  return static_cast<i32>(layout.data_size) > 0;
}

}  // namespace

WaveCursor wave_cursor(const u8* data, u32 length) { return {data, length, 0}; }

// Seeking may go past the end; the comparison keeps the subtraction from wrapping.
u32 wave_remaining(const WaveCursor& cursor) {
  return cursor.position < cursor.length ? cursor.length - cursor.position : 0;
}

u32 wave_read(WaveCursor& cursor, void* to, u32 length) {
  const u32 count = std::min(length, wave_remaining(cursor));
  if (count > 0) std::memcpy(to, cursor.data + cursor.position, count);
  cursor.position += count;
  return count;
}

WaveKind detect_wave_container(WaveCursor& cursor) {
  if (tag_at(cursor, 0, "DIGI") && tag_at(cursor, 8, "HSHD") && tag_at(cursor, 32, "SDAT")) return WaveKind::digi;
  if (tag_at(cursor, 0, "RIFF") && tag_at(cursor, 8, "WAVE")) return WaveKind::riff;
  return WaveKind::raw;
}

// The game's files have no padding behind chunks of odd size.
u32 find_wave_chunk(WaveCursor& cursor, std::string_view tag) {
  const u32 riff_end = std::min(value_at<u32>(cursor, 4) + chunk_header, cursor.length);
  // 64 bits, so that a huge size leads past the end instead of wrapping back: 12 + 8 +
  // 4,294,967,295 would be 19 in 32 bits.
  u64 chunk = first_chunk;
  do {
    const auto at = static_cast<u32>(chunk);
    const u32 size = value_at<u32>(cursor, at + 4);
    if (tag_at(cursor, at, tag)) {
      wave_seek(cursor, at + chunk_header);
      return size;
    }
    // A chunk at 12 with 16 bytes is followed by one at 36.
    chunk += u64{chunk_header} + size;
  } while (chunk < riff_end);
  return 0;
}

bool describe_wave(WaveCursor& cursor, WaveLayout& layout) {
  layout = {.kind = detect_wave_container(cursor), .format = {11'025, 8, 1}};
  if (layout.kind == WaveKind::riff) {
    if (!describe_riff(cursor, layout)) return false;
  } else if (layout.kind == WaveKind::digi) {
    const u32 rate = value_at<u32>(cursor, digi_rate_offset);
    layout.format.sample_rate = rate == 11'000 ? 11'025 : rate;
    layout.data_offset = digi_data_offset;
    layout.data_size = cursor.length - digi_data_offset;
  } else {
    layout.data_size = cursor.length;
  }
  // The tag and value reads have moved the cursor, so it is set to the samples last.
  wave_seek(cursor, layout.data_offset);
  return true;
}

}  // namespace zq::audio
