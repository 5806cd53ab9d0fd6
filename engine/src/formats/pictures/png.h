// Png: pictures of the engine's own packs, read in steps that report through callbacks, and written.
#pragma once

#include <array>
#include <span>
#include <vector>

#include "base/numbers.h"

namespace zq::formats::png {

using Bytes = std::span<const u8>;

enum class ColorType : u8 { grey = 0, rgb = 2, palette = 3, grey_alpha = 4, rgba = 6 };

struct Rgb {
  u8 red = 0, green = 0, blue = 0;
};

struct Header {
  u32 width = 0, height = 0;
  u8 bit_depth = 8;
  ColorType color_type = ColorType::rgb;
  u8 interlace = 0;  // 0 none, 1 Adam7
};

struct Info : Header {   // all that stands before the image data
  u16 palette_size = 0;  // 0: no palette
  std::array<Rgb, 256> palette{};
  std::vector<u8> transparency;  // the chunk's bytes; never applied
  u64 image_data = 0;            // offset of the first image data chunk
};

struct Messages {  // a null call is not made
  void* user = nullptr;
  void (*warning)(void* user, const char* text) = nullptr;
  void (*error)(void* user, const char* text) = nullptr;
};

struct Transforms {  // both to one byte a sample
  bool reduce_16 = false;
  bool widen_small = false;  // samples keep their value: white stays 1 in a picture of 1 bit
};

enum class ReadResult : u8 { failed, rows_only, complete };  // rows_only: the file's end did not read cleanly

bool has_signature(Bytes file);
bool read_info(Bytes file, const Messages& messages, Info& info);
Header header_of(const Info& info, const Messages& messages);  // warns of an over-wide picture
int channel_count(ColorType type);                             // 1 for a type that does not exist
u64 row_bytes(const Header& header, const Transforms& transforms);
// `out` holds row_bytes x height.
ReadResult read_image(Bytes file, const Info& info, const Transforms& transforms, const Messages& messages,
                      std::span<u8> out);

struct Image : Header {
  std::span<const Rgb> palette;  // colour type 3 only
  Bytes pixels;                  // packed rows, top first
};

// Appends the file to `out`. False, with nothing appended, for a picture that the format does not have.
bool write(const Image& image, std::vector<u8>& out);

}  // namespace zq::formats::png
