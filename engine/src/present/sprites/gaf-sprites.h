// GAF sprites: the frames of a sprite archive, drawn straight from the bytes of its file.
#pragma once

#include "present/surface.h"

namespace zq::present {

struct GafFrameSlot {
  const Sprite* sprite = nullptr;
  u32 info = 0;  // the word beside the frame in its sequence; its low half is the duration in ticks
};

struct GafSequence {
  u16 frame_count = 0;
  u16 flags = 0;
  u32 word = 0;
  std::array<char, 32> name{};  // filled up with NULs, of which a name of 32 characters has none
  const GafFrameSlot* frames = nullptr;
};

// Sprites point into `bytes` and `children`, so the whole set moves together.
struct GafSprites {
  u32 version = 0, entry_count = 0, header_word = 0;
  std::vector<u8> bytes;
  std::vector<GafSequence> sequences;
  std::vector<GafFrameSlot> frame_slots;  // of all sequences, one after the other
  std::vector<Sprite> sprites;            // parents before their children
  std::vector<const Sprite*> children;

  GafSprites() = default;
  GafSprites(GafSprites&&) = default;
  GafSprites& operator=(GafSprites&&) = default;
};

enum class GafStatus : u8 {
  ok,
  over_limit,
  truncated_header,
  bad_sequence,
  bad_frame_header,
  bad_child_table,
  shared_frame_header,
  nested_children,
  bad_pixels,
  bad_rows
};
const char* gaf_status_text(GafStatus status);

enum class SharedHeaders : u8 { refused, allowed };  // of frames

// `sprites` is empty afterwards unless all is well.
GafStatus relocate_gaf(std::span<const u8> file, GafSprites& sprites);
GafStatus relocate_gaf(std::vector<u8>&& file, GafSprites& sprites, SharedHeaders shared = SharedHeaders::refused);

const Sprite* gaf_frame(const GafSequence* sequence, i32 index);  // null when there is none
// Where the pictures of a sequence lie when they are drawn. The sequence is one of `sprites`.
void move_gaf_origins(GafSprites& sprites, const GafSequence& sequence, i32 down);
void clear_gaf_origins(GafSprites& sprites, const GafSequence* sequence);
// Ignores the case of A to Z.
const GafSequence* find_gaf_sequence(const GafSprites& sprites, const char* name);

}  // namespace zq::present
