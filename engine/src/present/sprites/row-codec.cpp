/*
 * Encodes rows of pixels as runs and draws from such runs. For encoding, RowCutter gathers pixels
 * into segments of one kind and hands each finished one to the emit functions, which split it into
 * runs and write or just count the bytes. For decoding, decode_rows finds the rows, decode_row
 * clips their runs, and a rule such as Plain or BlendedRows puts the pixels on the picture.
 * each_masked_pixel serves pictures that aren't coded, with a callback for each pixel that isn't
 * the key.
 */
#include "present/sprites/row-codec.h"

#include <algorithm>
#include <cstring>

#include "base/little-endian.h"

namespace zq::present {
namespace {

// A run keeps its length in six bits as length - 1, a gap in seven bits as it is. A segment may be
// longer than either: a gap of 128 becomes two, of 127 and 1, and a repeat of 128 becomes two runs
// of 64.
constexpr u32 longest_segment = 128, longest_gap = 127, longest_run = 64;

// Counts even without an output. No decision depends on the output, so measuring and writing come
// to the same size.
void emit(RleEncoder& encoder, u8* output, u8 byte) {
  if (output) output[encoder.emitted] = byte;
  ++encoder.emitted;
}

// A row is cut into segments of one kind; `open` is a first pixel that may still become either.
enum class Segment : u8 { none, gap, open, repeat, literal };

// Holds one segment that isn't written yet. For an open or literal one the first `length` entries
// of `pending` are its pixels; for a repeat pending[0] is the colour, and `length` alone grows.
struct RowCutter {
  RleEncoder& encoder;
  u8* output;
  u8 key;
  Segment kind = Segment::none;
  u32 length = 0;

  void flush() {
    if (kind == Segment::gap) emit_repeat_runs(encoder, output, length, key, key);
    if (kind == Segment::repeat) emit_repeat_runs(encoder, output, length, encoder.pending[0], key);
    if (kind == Segment::open || kind == Segment::literal) emit_literal_runs(encoder, output, length);
    kind = Segment::none;
    length = 0;
  }
  void begin(Segment as, u8 pixel) {
    // Must come before pending[0] is overwritten, as the old segment is still written from it.
    flush();
    kind = as;
    length = 1;
    encoder.pending[0] = pixel;
  }

  void add(u8 pixel) {
    // A transparent pixel ends any other segment, even if it stands alone. The plain decoder
    // copies literal pixels without comparing them with the key, so one inside a literal would be
    // drawn.
    if (pixel == key) {
      if (kind == Segment::gap && length < longest_segment)
        ++length;
      else
        begin(Segment::gap, pixel);
      return;
    }
    switch (kind) {
      case Segment::none:
      case Segment::gap:
        return begin(Segment::open, pixel);
      case Segment::open:
        // The second pixel decides: equal to the first it makes a repeat, otherwise a literal.
        kind = pixel == encoder.pending[0] ? Segment::repeat : Segment::literal;
        encoder.pending[length++] = pixel;
        return;
      case Segment::repeat:
        if (pixel == encoder.pending[0] && length < longest_segment)
          ++length;
        else
          begin(Segment::open, pixel);
        return;
      case Segment::literal:
        return add_to_literal(pixel);
    }
  }

  // Turns the end of a literal into a repeat once three pixels are equal; two stay in the literal.
  // For 1 2 3 3 3 the fifth pixel makes `length` 5, the first two are written as a literal and a
  // repeat of 3 stays open. After the flush the row is 04 01 02 0A 03. The first two pixels of a
  // literal differ, so at least one is left to write here.
  void add_to_literal(u8 pixel) {
    if (length == longest_segment) return begin(Segment::open, pixel);
    encoder.pending[length++] = pixel;
    if (pixel != encoder.pending[length - 2] || pixel != encoder.pending[length - 3]) return;
    emit_literal_runs(encoder, output, length - 3);
    // Set by hand rather than through begin(), whose flush would write the pixels again.
    encoder.pending[0] = pixel;
    kind = Segment::repeat;
    length = 3;
  }
};

// The ways to bring decoded pixels onto the picture.
struct Plain {
  void repeat(u8* t, u8 value, i32 count) const { std::memset(t, value, static_cast<std::size_t>(count)); }
  void copy(u8* t, const u8* s, i32 count) const { std::memcpy(t, s, static_cast<std::size_t>(count)); }
};
struct BlendedRows {
  const u8* table;
  void repeat(u8* t, u8 value, i32 count) const {
    const u8* row = table + value * 256;
    for (i32 i = 0; i < count; ++i) t[i] = row[t[i]];
  }
  void copy(u8* t, const u8* s, i32 count) const {
    for (i32 i = 0; i < count; ++i) t[i] = table[s[i] * 256 + t[i]];
  }
};
struct Shaded {
  const u8* table;
  void repeat(u8* t, u8 value, i32 count) const {
    // Colours 79 to 110 choose rows 0 to 31. Other colours leave the picture as it is.
    const i32 row = value - first_shadow_colour;
    if (row >= 0 && row < 32) BlendedRows{table}.repeat(t, static_cast<u8>(row), count);
  }
  void copy(u8* t, const u8* s, i32 count) const {
    for (i32 i = 0; i < count; ++i) repeat(t + i, s[i], 1);
  }
};
struct Remapped {
  const u8* table;
  void repeat(u8* t, u8 value, i32 count) const { Plain{}.repeat(t, table[value], count); }
  void copy(u8* t, const u8* s, i32 count) const {
    for (i32 i = 0; i < count; ++i) t[i] = table[s[i]];
  }
};

// `skip` pixels are passed over, then `width` are drawn.
template <class Rule>
bool decode_row(std::span<const u8> runs, u8* target, i32 skip, i32 width, const Rule& rule) {
  // Clips each run to the part shown. With a `skip` of 3 and a first run of 5 literal pixels, x
  // begins at -3, `first` is 0 and `last` is 2, so the fourth and fifth pixels land on the first
  // two places of the target.
  const u8* at = runs.data();
  const u8* const end = at + runs.size();
  i32 x = -skip;  // where the next run begins
  while (x < width) {
    if (at == end) return false;
    const u8 control = *at++;
    if (control & 1) {
      x += control >> 1;
      continue;
    }
    const i32 length = (control >> 2) + 1;
    const i32 first = std::max(x, 0), last = std::min(x + length, width);
    if (control & 2) {
      if (at == end) return false;
      if (last > first) rule.repeat(target + first, *at, last - first);
      ++at;
    } else {
      // A run may announce more than the row shows; only what is drawn has to be there.
      if (end - at < last - x) return false;
      if (last > first) rule.copy(target + first, at + (first - x), last - first);
      // Stops at the end of the data when the run announced more than there is; x then passes
      // `width` and the loop ends.
      at += std::min<std::ptrdiff_t>(length, end - at);
    }
    x += length;
  }
  return true;
}

template <class Rule>
bool decode_rows(u8* pixels, i32 pitch, const Rect32& target, std::span<const u8> data, const Rect32& source,
                 const Rule& rule) {
  if (empty(source)) return true;
  if (source.top < 0) return false;
  const i32 width = source.right - source.left + 1;
  // Begins at row 0 even if source.top is further down: rows differ in size, so the only way to a
  // later one is over the counts before it. `data` must therefore begin with the picture's first
  // row.
  for (i32 row = 0; row <= source.bottom; ++row) {
    if (data.size() < 2) return false;
    const std::size_t size = base::load<u16>(data.data());
    if (data.size() - 2 < size) return false;
    // A row of size 0 is transparent. decode_row would take its missing runs for damage.
    if (row >= source.top && size) {
      u8* t = pixels + static_cast<std::ptrdiff_t>(target.top + row - source.top) * pitch + target.left;
      if (!decode_row(data.subspan(2, size), t, source.left, width, rule)) return false;
    }
    data = data.subspan(2 + size);
  }
  return true;
}

// A unit's picture is empty around it and full within: eight pixels are mostly all drawn, or none of them.
template <class Pixel>
void each_masked_pixel(const Surface& to, const Surface& from, const Rect32& source, const Rect32& target, u8 key,
                       const Pixel& pixel) {
  constexpr i32 at_once = 8;
  constexpr u64 ones = 0x0101010101010101;
  const i32 width = source.right - source.left + 1;
  for (i32 row = source.top; row <= source.bottom; ++row) {
    const u8* s = from.pixels + static_cast<std::ptrdiff_t>(row) * from.pitch + source.left;
    u8* t = to.pixels + static_cast<std::ptrdiff_t>(target.top + row - source.top) * to.pitch + target.left;
    i32 x = 0;
    for (; x + at_once <= width; x += at_once) {
      u64 drawn = 0;
      std::memcpy(&drawn, s + x, at_once);
      // Makes each byte that equals the key zero. With a key of 9, eight nines give 0 and are
      // skipped at once.
      drawn ^= key * ones;
      if (drawn == 0) continue;
      // The usual test for a zero byte in a word: the masked value is nonzero if there's at least
      // one. Without any, the pixels need no comparison of their own; a mixed group is compared
      // pixel by pixel.
      const bool all = !((drawn - ones) & ~drawn & 0x80 * ones);
      for (i32 i = x; i < x + at_once; ++i)
        if (all || s[i] != key) pixel(t + i, s + i);
    }
    // The last width % 8 pixels go singly, as a load of eight would reach past the row.
    for (; x < width; ++x)
      if (s[x] != key) pixel(t + x, s + x);
  }
}

}  // namespace

// Writes the first `count` pending pixels in runs of up to 64, each after its control byte. 70
// pixels become 252 and 64 pixels, then 20 and 6 pixels: 72 bytes.
void emit_literal_runs(RleEncoder& encoder, u8* output, u32 count) {
  for (u32 first = 0; first < count; first += longest_run) {
    const u32 length = std::min(longest_run, count - first);
    emit(encoder, output, static_cast<u8>((length - 1) << 2));
    for (u32 i = 0; i < length; ++i) emit(encoder, output, encoder.pending[(first + i) % 256]);
  }
}

// Whether `value` is the key decides between gaps of one byte and runs of two. 100 pixels of
// colour 5 become FE 05 8E 05, runs of 64 and 36.
void emit_repeat_runs(RleEncoder& encoder, u8* output, u32 count, u8 value, u8 key) {
  while (count) {
    const u32 length = std::min(value == key ? longest_gap : longest_run, count);
    if (value == key) {
      emit(encoder, output, static_cast<u8>(length << 1 | 1));
    } else {
      emit(encoder, output, static_cast<u8>((length - 1) << 2 | 2));
      emit(encoder, output, value);
    }
    count -= length;
  }
}

u32 encode_rle_row(RleEncoder& encoder, u8* output, const u8* pixels, u32 width, u8 key) {
  encoder.emitted = 0;
  // A row with nothing to draw, or of width 0, has no runs at all; its count of 0 says enough.
  if (std::all_of(pixels, pixels + width, [key](u8 pixel) { return pixel == key; })) return 0;
  RowCutter cutter{encoder, output, key};
  for (u32 x = 0; x < width; ++x) cutter.add(pixels[x]);
  // Writes the last segment, a gap at the end included: the decoder wants runs until the row is
  // covered.
  cutter.flush();
  return encoder.emitted;
}

u32 encode_rle_sprite(RleEncoder& encoder, u8* output, const Sprite& sprite) {
  u32 total = 0;
  for (u32 row = 0; row < sprite.height; ++row) {
    u8* out = output ? output + total : nullptr;
    const u32 size = encode_rle_row(encoder, out ? out + 2 : nullptr, sprite.pixels + std::size_t{row} * sprite.width,
                                    sprite.width, sprite.key);
    if (out) {
      // The count goes in front, low byte first, but is known only after the row has been encoded
      // behind it.
      out[0] = static_cast<u8>(size);
      out[1] = static_cast<u8>(size >> 8);
    }
    total += size + 2;
  }
  return total;
}

bool decode_rle_rows(u8* pixels, i32 pitch, const Rect32& target, std::span<const u8> data, const Rect32& source) {
  return decode_rows(pixels, pitch, target, data, source, Plain{});
}
bool decode_rle_rows_blended(u8* pixels, i32 pitch, const Rect32& target, std::span<const u8> data,
                             const Rect32& source, const u8* table) {
  return decode_rows(pixels, pitch, target, data, source, BlendedRows{table});
}
bool decode_rle_rows_shaded(u8* pixels, i32 pitch, const Rect32& target, std::span<const u8> data, const Rect32& source,
                            const u8* table) {
  return decode_rows(pixels, pitch, target, data, source, Shaded{table});
}
bool decode_rle_rows_remapped(u8* pixels, i32 pitch, const Rect32& target, std::span<const u8> data,
                              const Rect32& source, const u8* table) {
  return decode_rows(pixels, pitch, target, data, source, Remapped{table});
}

// Not called by the engine.
void copy_rect_blended(const Surface& to, const Surface& from, const Rect32& source, const Rect32& target, u8 key,
                       const u8* table) {
  each_masked_pixel(to, from, source, target, key, [table](u8* t, const u8* s) { *t = table[*s * 256 + *t]; });
}
// Not called by the engine.
void copy_rect_shaded(const Surface& to, const Surface& from, const Rect32& source, const Rect32& target, u8 key,
                      const u8* table) {
  each_masked_pixel(to, from, source, target, key, [table](u8* t, const u8* s) { Shaded{table}.copy(t, s, 1); });
}
// The mask's pixels only tell where to change something; their colours don't matter.
void remap_under_mask(const Surface& to, const Surface& mask, const Rect32& source, const Rect32& target, u8 key,
                      const u8* table) {
  each_masked_pixel(to, mask, source, target, key, [table](u8* t, const u8*) { *t = table[*t]; });
}

}  // namespace zq::present
