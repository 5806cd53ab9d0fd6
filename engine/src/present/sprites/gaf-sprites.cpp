/*
 * Turns the bytes of a GAF file into sprites in two walks. Survey goes from the sequence table
 * through frame lists, frame headers and child tables, checks that what they point to lies within
 * the file, and counts what it meets. relocate_gaf sizes the vectors by these counts, and Filling
 * repeats the walk to fill them, leaving the pixels in the file's own bytes. Both walks must visit
 * the same records in the same order, or counts and indices drift apart. The functions at the end
 * find frames and sequences in a filled set and change origins.
 */
#include "present/sprites/gaf-sprites.h"

#include <algorithm>
#include <cstring>
#include <unordered_set>

#include "base/ascii.h"
#include "base/little-endian.h"

namespace zq::present {
namespace {

constexpr std::size_t largest_file = 268'435'456;
// Survey counts visits, not distinct headers, and refuses the 0x40000th, so 262,143 is the most
// that passes.
constexpr std::size_t most_frame_headers = 0x40000;
// A sequence header is 8 bytes of numbers and a name of 32; an entry is the offset of a frame
// header and a dword of info.
constexpr u32 sequence_header_bytes = 40, frame_entry_bytes = 8, frame_header_bytes = 24;

struct FrameHeader {
  u32 offset;
  u16 width, height;
  i16 origin_x, origin_y;
  u8 key, compressed, child_count, blend_child;
  u32 frame_word, data;
};
// Tests no bounds here: Survey makes sure of the 24 bytes first, and Filling relies on that.
FrameHeader frame_header(const base::FileView& file, u32 at) {
  return {at,
          file.word(at),
          file.word(at + 2),
          static_cast<i16>(file.word(at + 4)),
          static_cast<i16>(file.word(at + 6)),
          file.byte(at + 8),
          file.byte(at + 9),
          file.byte(at + 10),
          file.byte(at + 11),
          file.dword(at + 12),
          file.dword(at + 16)};
}

// A negative number means none.
i32 sequence_count(const base::FileView& file) { return std::max<i32>(static_cast<i16>(file.word(4)), 0); }

// Follows the runs until they cover `width` pixels. An odd control byte skips control >> 1 pixels;
// otherwise (control >> 2) + 1 pixels follow, as one repeated byte if bit 1 is set, else as a byte
// for each. For a width of 5, the bytes 05 0A 07 skip 2 pixels and repeat colour 7 three times,
// which covers the row. Bytes after that are ignored.
bool row_is_sound(std::span<const u8> runs, u32 width) {
  std::size_t at = 0;
  for (u32 x = 0; x < width;) {
    if (at == runs.size()) return false;
    const u8 control = runs[at++];
    if (control & 1) {
      x += control >> 1;
      continue;
    }
    // The last run may announce more than is left of the row, and then only the pixels within the
    // row need bytes. A gap needs no such cut, as it takes none.
    const u32 length = std::min<u32>((control >> 2) + 1u, width - x);
    at += control & 2 ? 1 : length;
    if (at > runs.size()) return false;
    x += length;
  }
  return true;
}

bool rows_are_sound(const base::FileView& file, const FrameHeader& frame) {
  // 64 bits, so that an offset near the end of the 32-bit range can't wrap while row sizes are
  // added.
  u64 at = frame.data;
  for (u32 row = 0; row < frame.height; ++row) {
    if (!file.has(at, 2)) return false;
    const u32 size = file.word(at);
    if (!file.has(at + 2, size)) return false;
    // A size of 0 stands for a wholly transparent row; row_is_sound would refuse it for having no
    // runs.
    if (size && !row_is_sound(file.bytes.subspan(at + 2, size), frame.width)) return false;
    at += 2 + size;
  }
  return true;
}

// Checks everything that drawing will trust, and counts it.
struct Survey {
  base::FileView file;
  std::size_t sequences = 0, slots = 0, children = 0, sprites = 0;
  std::unordered_set<u32> headers{};  // of frames with pixels of their own
  SharedHeaders allowed = SharedHeaders::refused;
  bool shared = false;

  GafStatus run() {
    if (file.bytes.size() > largest_file) return GafStatus::over_limit;
    if (!file.has(0, 12)) return GafStatus::truncated_header;
    sequences = static_cast<std::size_t>(sequence_count(file));
    if (!file.has(12, 4 * sequences)) return GafStatus::truncated_header;
    for (std::size_t i = 0; i < sequences; ++i)
      if (const GafStatus status = sequence(file.dword(12 + 4 * i)); status != GafStatus::ok) return status;
    // Sharing is judged after the whole walk, so damage found anywhere is reported in preference
    // to it.
    return shared && allowed == SharedHeaders::refused ? GafStatus::shared_frame_header : GafStatus::ok;
  }

  GafStatus sequence(u32 at) {
    if (!file.has(at, sequence_header_bytes)) return GafStatus::bad_sequence;
    const u32 frames = file.word(at);
    // The product is taken in 64 bits. Once it fits the file, the entry offsets below fit 32 bits,
    // because the file is no larger than largest_file.
    if (!file.has(at, sequence_header_bytes + u64{frames} * frame_entry_bytes)) return GafStatus::bad_sequence;
    slots += frames;
    for (u32 i = 0; i < frames; ++i) {
      const u32 entry = at + sequence_header_bytes + i * frame_entry_bytes;
      if (const GafStatus status = frame(file.dword(entry), false); status != GafStatus::ok) return status;
    }
    return GafStatus::ok;
  }

  GafStatus frame(u32 at, bool is_child) {
    if (!file.has(at, frame_header_bytes)) return GafStatus::bad_frame_header;
    if (++sprites >= most_frame_headers) return GafStatus::over_limit;
    const FrameHeader header = frame_header(file, at);
    // With children, `data` is the offset of a table of header offsets, not of pixels. One level
    // is allowed, which also keeps a child from leading back to its parent without end.
    if (header.child_count) {
      if (is_child) return GafStatus::nested_children;
      if (!file.has(header.data, 4u * header.child_count)) return GafStatus::bad_child_table;
      children += header.child_count;
      for (u32 i = 0; i < header.child_count; ++i)
        if (const GafStatus status = frame(file.dword(header.data + 4 * i), true); status != GafStatus::ok)
          return status;
      return GafStatus::ok;
    }
    // A header met again had its pixels checked the first time. The visit still counted in
    // `sprites`, because Filling makes a separate Sprite for each one. A parent met twice shows up
    // here through its children.
    if (!headers.insert(at).second) {
      shared = true;
      return GafStatus::ok;
    }
    if (header.compressed) return rows_are_sound(file, header) ? GafStatus::ok : GafStatus::bad_rows;
    return file.has(header.data, u64{header.width} * header.height) ? GafStatus::ok : GafStatus::bad_pixels;
  }
};

// Walks the checked file once more, in the same order. Nothing here grows, so pointers stay good.
struct Filling {
  GafSprites& to;
  // Views the bytes in their final place, so they must have been moved into `to` before a Filling
  // is made.
  base::FileView file{to.bytes};
  std::size_t next_slot = 0, next_sprite = 0, next_child = 0;

  void run() {
    for (std::size_t i = 0; i < to.sequences.size(); ++i) sequence(to.sequences[i], file.dword(12 + 4 * i));
  }

  void sequence(GafSequence& sequence, u32 at) {
    sequence.frame_count = file.word(at);
    sequence.flags = file.word(at + 2);
    sequence.word = file.dword(at + 4);
    std::memcpy(sequence.name.data(), file.at(at + 8), sequence.name.size());
    // An empty sequence gets null: if it's the last one, next_slot is already the size of the
    // vector and must not be used as an index.
    sequence.frames = sequence.frame_count ? &to.frame_slots[next_slot] : nullptr;
    for (u32 i = 0; i < sequence.frame_count; ++i) {
      const u32 entry = at + sequence_header_bytes + i * frame_entry_bytes;
      to.frame_slots[next_slot++] = {frame(file.dword(entry)), file.dword(entry + 4)};
    }
  }

  const Sprite* frame(u32 at) {
    const FrameHeader header = frame_header(file, at);
    Sprite& sprite = to.sprites[next_sprite++];
    sprite.width = header.width;
    sprite.height = header.height;
    sprite.origin_x = header.origin_x;
    sprite.origin_y = header.origin_y;
    sprite.key = header.key;
    sprite.compressed = header.compressed;
    sprite.child_count = header.child_count;
    sprite.blend_child = header.blend_child;
    sprite.frame_word = header.frame_word;
    if (header.child_count) {
      const Sprite** children = &to.children[next_child];
      // Claims the whole block of the table before the children are filled in, so that the next
      // parent begins behind it.
      next_child += header.child_count;
      for (u32 i = 0; i < header.child_count; ++i) children[i] = frame(file.dword(header.data + 4 * i));
      sprite.children = children;
    } else if (header.data < to.bytes.size()) {
      // The test before this matters for a compressed frame of height 0: it has no rows to check
      // and passes Survey with any offset, even one behind the file.
      sprite.pixels = to.bytes.data() + header.data;
    }
    return &sprite;
  }
};

}  // namespace

const char* gaf_status_text(GafStatus status) {
  switch (status) {
    case GafStatus::ok:
      return "ok";
    case GafStatus::over_limit:
      return "GAF exceeds the loader size or header limit";
    case GafStatus::truncated_header:
      return "GAF header or sequence table is truncated";
    case GafStatus::bad_sequence:
      return "GAF sequence record or frame list lies outside the file";
    case GafStatus::bad_frame_header:
      return "GAF frame header lies outside the file";
    case GafStatus::bad_child_table:
      return "GAF child table lies outside the file";
    case GafStatus::shared_frame_header:
      return "GAF frame header is referenced more than once";
    case GafStatus::nested_children:
      return "GAF child frame has children of its own";
    case GafStatus::bad_pixels:
      return "GAF raw pixels lie outside the file";
    case GafStatus::bad_rows:
      return "GAF row-RLE stream is truncated or a row does not cover its width";
  }
  return "unknown GAF status";
}

GafStatus relocate_gaf(std::span<const u8> file, GafSprites& sprites) {
  // Tested here as well, so that an oversized file is refused before it's copied.
  if (file.size() > largest_file) {
    sprites = {};
    return GafStatus::over_limit;
  }
  return relocate_gaf(std::vector<u8>(file.begin(), file.end()), sprites);
}

// `file` is moved from only after the survey has passed, so on failure it's untouched. It must not
// be the `bytes` of `sprites`, which are emptied first.
GafStatus relocate_gaf(std::vector<u8>&& file, GafSprites& sprites, SharedHeaders shared) {
  sprites = {};
  Survey survey{.file = {file}, .allowed = shared};
  if (const GafStatus status = survey.run(); status != GafStatus::ok) return status;
  sprites.version = survey.file.dword(0);
  sprites.entry_count = survey.file.dword(4);
  sprites.header_word = survey.file.dword(8);
  sprites.bytes = std::move(file);
  sprites.sequences.resize(survey.sequences);
  sprites.frame_slots.resize(survey.slots);
  sprites.sprites.resize(survey.sprites);
  sprites.children.resize(survey.children);
  Filling{sprites}.run();
  return GafStatus::ok;
}

const Sprite* gaf_frame(const GafSequence* sequence, i32 index) {
  if (!sequence || index < 0 || index >= sequence->frame_count) return nullptr;
  return sequence->frames[index].sprite;
}

namespace {

// Slots hold pointers to const; the position in the vector leads to the same sprite for writing.
// The slot must belong to `sprites`, or the difference of the pointers means nothing.
Sprite& own_sprite(GafSprites& sprites, const GafFrameSlot& slot) {
  return sprites.sprites[static_cast<std::size_t>(slot.sprite - sprites.sprites.data())];
}

}  // namespace

// Drawing subtracts the origin, so a larger origin_y shows a picture higher: drawn at y = 100, an
// origin of 10 puts its top at 90, and after a `down` of 5 at 85. Each slot has its own sprite,
// even for a shared header, so none is moved twice.
void move_gaf_origins(GafSprites& sprites, const GafSequence& sequence, i32 down) {
  for (const GafFrameSlot& slot : std::span{sequence.frames, sequence.frame_count}) {
    Sprite& sprite = own_sprite(sprites, slot);
    sprite.origin_y = static_cast<i16>(sprite.origin_y + down);
  }
}

void clear_gaf_origins(GafSprites& sprites, const GafSequence* sequence) {
  if (!sequence) return;
  for (const GafFrameSlot& slot : std::span{sequence->frames, sequence->frame_count}) {
    Sprite& sprite = own_sprite(sprites, slot);
    sprite.origin_x = sprite.origin_y = 0;
  }
}

// The first match wins if names repeat. A null name finds nothing.
const GafSequence* find_gaf_sequence(const GafSprites& sprites, const char* name) {
  if (!name) return nullptr;
  const std::string_view wanted = name;
  for (const GafSequence& sequence : sprites.sequences) {
    const std::string_view own{sequence.name.data(), strnlen(sequence.name.data(), sequence.name.size())};
    if (base::same_letters(own, wanted)) return &sequence;
  }
  return nullptr;
}

}  // namespace zq::present
