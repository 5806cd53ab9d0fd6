// Gaf: sprite archives, and one frame of them as a plain picture.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "base/bytes.h"

namespace zq::formats::gaf {

using Bytes = std::span<const u8>;
using Error = base::bytes::DecodeError;
template <class T>
using Result = base::bytes::Decoded<T>;

struct Frame {
  u16 width = 0, height = 0;
  i16 origin_x = 0, origin_y = 0;  // the pixel that lies on the drawing point
  u8 transparent = 0;              // palette index
  bool compressed = false;         // as stored; pixels are always decoded
  bool blend = false;              // a layer that is drawn through the alpha table
  i16 duration = 0;                // in ticks
  u32 data_offset = 0;             // of the pixel bytes in the file
  std::vector<u8> pixels, mask;    // width x height each, mask 0 = transparent; empty when deferred
  std::vector<Frame> layers;       // sub-frames; empty for a plain frame
};

struct Sequence {
  std::string name;  // at most 32 bytes
  u16 flags = 0;     // low byte not 0: the animation wraps
  u32 word = 0;      // kept, not interpreted
  std::vector<Frame> frames;
};

struct Archive {
  std::vector<Sequence> sequences;  // file order; users keep pointers into it
};

struct RenderedFrame {
  u16 width = 0, height = 0;
  i16 origin_x = 0, origin_y = 0;
  u8 transparent = 0;
  std::vector<u8> pixels, mask;  // width x height each; mask 1 = drawn, 0 = transparent
};

// `read` fills all of `out` from the file's byte `offset`, or answers false.
struct ReadHooks {
  void* context;
  bool (*read)(void* context, u64 offset, std::span<u8> out);
};

enum class PixelData : u8 { decode, defer };

Result<Archive> parse(Bytes file, PixelData pixels, u16 max_sequences);
Result<Sequence> parse_sequence(Bytes file, std::size_t index);  // with pixels
const Frame* frame_at(const Sequence* sequence, int index);      // null when there is none

// Draws a frame, or its layers one over the other, as one picture.
Result<RenderedFrame> render_normal(const Frame& frame);
Result<RenderedFrame> render_ranged(const Frame& frame, const ReadHooks& hooks);  // for deferred frames

u64 decoded_bytes(const Archive& archive);  // pixels and masks of all frames and layers

}  // namespace zq::formats::gaf
