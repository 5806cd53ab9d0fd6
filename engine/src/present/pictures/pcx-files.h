// PCX files: 8-bit pictures read and written through streams, and captures that number themselves.
#pragma once

#include <string_view>

#include "present/display-context.h"
#include "present/pictures/byte-stream.h"

namespace zq::present {

using ColourMap768 = std::array<u8, 768>;  // red, green, blue

struct PcxImage {
  std::vector<u8> pixels;  // width x height
  ColourMap768 colour_map{};
  i32 width = 0, height = 0;
};

enum class PcxStatus : u8 { ok, no_stream, short_header, not_pcx, bad_size, no_colour_map, short_pixels, write_failed };
const char* pcx_status_text(PcxStatus status);

bool decode_pcx_row(const ByteStream& stream, u8* row, i32 width);
i32 encode_pcx_run(const ByteStream& stream, u8 value, i32 count);  // answers the bytes it took
i32 encode_pcx_row(const ByteStream& stream, const u8* row, i32 width);

PcxStatus load_pcx_image(const ByteStream& stream, PcxImage& image);
PcxStatus load_pcx_surface(const ByteStream& stream, SurfaceBuffer& surface, Palette* palette);
PcxStatus load_pcx_palette(const ByteStream& stream, Palette& palette);  // doesn't mind missing pixels

PcxStatus write_pcx_image(const ByteStream& stream, const u8* pixels, i32 width, i32 height,
                          const ColourMap768& colour_map);
// In the display's colours before gamma. The surface's rows follow one another without gaps.
PcxStatus save_pcx_surface(const ByteStream& stream, const DisplayContext& context, const Surface& surface);

struct NumberedFileHost {
  void* user_data = nullptr;
  // Calls back for every file that matches, with its name only.
  void (*list)(void* user_data, const char* pattern, void (*found)(void* state, const char* name),
               void* state) = nullptr;
  bool (*open)(void* user_data, const char* path, ByteStream& stream) = nullptr;
};
struct HighestFrame {
  std::size_t prefix_length = 0;
  i32 highest = 0;
};
void keep_highest_frame(void* state, const char* name);  // `state` is a HighestFrame
// Writes the active surface as PREFIX0001.pcx or with the next higher number.
bool save_numbered_pcx(const DisplayContext& context, std::string_view folder, std::string_view prefix,
                       const NumberedFileHost& host);

}  // namespace zq::present
