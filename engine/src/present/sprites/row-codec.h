// Row codec: sprites whose rows are stored as runs of transparent, repeated and single pixels.
// Each row is a count of bytes and that many bytes of runs.
#pragma once

#include "present/surface.h"

namespace zq::present {

inline constexpr i32 first_shadow_colour = 79;  // of those that only darken what lies below

struct RleEncoder {
  std::array<u8, 256> pending{};  // pixels that have no run yet
  u32 emitted = 0;                // bytes of the current row
};

// Without an output these only count, so a caller measures first and then encodes into what it needs.
u32 encode_rle_sprite(RleEncoder& encoder, u8* output, const Sprite& sprite);
u32 encode_rle_row(RleEncoder& encoder, u8* output, const u8* pixels, u32 width, u8 key);  // without the row's count
void emit_literal_runs(RleEncoder& encoder, u8* output, u32 count);                        // of the pending pixels
void emit_repeat_runs(RleEncoder& encoder, u8* output, u32 count, u8 value, u8 key);

// Draw the part `source` (inclusive) of the rows in `data` from the left top of `target` on. `pixels` is the first
// pixel of the whole picture. False for damaged data, of which the sound rows are drawn. They never read past `data`.
bool decode_rle_rows(u8* pixels, i32 pitch, const Rect32& target, std::span<const u8> data, const Rect32& source);
// New pixel: table[drawn][below].
bool decode_rle_rows_blended(u8* pixels, i32 pitch, const Rect32& target, std::span<const u8> data,
                             const Rect32& source, const u8* table);
// New pixel: table[drawn - 79][below], in a table of 32 rows.
bool decode_rle_rows_shaded(u8* pixels, i32 pitch, const Rect32& target, std::span<const u8> data, const Rect32& source,
                            const u8* table);
// New pixel: table[drawn].
bool decode_rle_rows_remapped(u8* pixels, i32 pitch, const Rect32& target, std::span<const u8> data,
                              const Rect32& source, const u8* table);

// The first two rules for pixels that aren't coded, and a remap of what lies under a mask: table[below]. They don't
// clip; pixels of `key` are left out.
void copy_rect_blended(const Surface& to, const Surface& from, const Rect32& source, const Rect32& target, u8 key,
                       const u8* table);
void copy_rect_shaded(const Surface& to, const Surface& from, const Rect32& source, const Rect32& target, u8 key,
                      const u8* table);
void remap_under_mask(const Surface& to, const Surface& mask, const Rect32& source, const Rect32& target, u8 key,
                      const u8* table);

}  // namespace zq::present
