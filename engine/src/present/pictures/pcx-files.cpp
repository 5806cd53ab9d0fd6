/*
 * Reads and writes 8-bit PCX pictures: a 128-byte header, rows packed as runs, and a 768-byte
 * colour map at the very end. Loading checks the header, fetches the map from the end and then
 * goes back for the rows; saving writes the parts in file order. Positions are absolute, so a
 * picture to be loaded has to start at the beginning of its stream and fill it. save_numbered_pcx
 * puts the display's active surface into a file with the next free number.
 */
#include "present/pictures/pcx-files.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <new>
#include <string>

#include "base/little-endian.h"

namespace zq::present {
namespace {

constexpr i32 header_bytes = 128, colour_map_bytes = 768;
// A byte with both top bits set announces a run, and its lower six bits hold the length, hence 63
// at most.
constexpr u8 run_mark = 192, longest_run = 63;

struct Header {
  std::array<u8, header_bytes> bytes{};
  i32 width = 0, height = 0;
};

// As far as a picture's own code can be trusted: its first bytes and its size.
PcxStatus read_header(const ByteStream& stream, Header& header) {
  if (!read_bytes(stream, header.bytes.data(), header_bytes)) return PcxStatus::short_header;
  if (header.bytes[0] != 10 || header.bytes[1] != 5) return PcxStatus::not_pcx;
  const auto word = [&](std::size_t at) { return i32{base::load<u16>(header.bytes.data() + at)}; };
  // The bounds include their last pixel: 0 to 639 is 640 wide. Inverted bounds come out below 1
  // and are refused.
  header.width = word(8) - word(4) + 1;
  header.height = word(10) - word(6) + 1;
  // Multiplied in 64 bits, since two sizes of up to 65536 would overflow 32.
  if (header.width < 1 || header.height < 1 || i64{header.width} * header.height > max_sprite_pixels)
    return PcxStatus::bad_size;
  return PcxStatus::ok;
}

Palette palette_of(const ColourMap768& map) {
  Palette palette;
  for (std::size_t i = 0; i < 256; ++i) palette[i] = {map[3 * i], map[3 * i + 1], map[3 * i + 2], 0};
  return palette;
}

ColourMap768 colour_map_of(const Palette& palette) {
  ColourMap768 map;
  for (std::size_t i = 0; i < 256; ++i) {
    map[3 * i] = palette[i].red;
    map[3 * i + 1] = palette[i].green;
    map[3 * i + 2] = palette[i].blue;
  }
  return map;
}

}  // namespace

const char* pcx_status_text(PcxStatus status) {
  switch (status) {
    case PcxStatus::ok:
      return "ok";
    case PcxStatus::no_stream:
      return "no stream";
    case PcxStatus::short_header:
      return "PCX data is shorter than its 128-byte header";
    case PcxStatus::not_pcx:
      return "not a version 5 PCX (bad manufacturer/version bytes)";
    case PcxStatus::bad_size:
      return "PCX bounds are inverted or exceed the image size limit";
    case PcxStatus::no_colour_map:
      return "PCX data is too short to hold its 768-byte color map";
    case PcxStatus::short_pixels:
      return "PCX pixel data ends before the last row";
    case PcxStatus::write_failed:
      return "image stream write failed";
  }
  return "unknown PCX status";
}

bool decode_pcx_row(const ByteStream& stream, u8* row, i32 width) {
  for (i32 x = 0; x < width;) {
    u8 value = 0;
    if (!read_bytes(stream, &value, 1)) return false;
    i32 count = 1;
    if (value >= run_mark) {
      // A run is cut at the row's end and its rest dropped: at x 3 of 5, a run of 4 fills 2
      // pixels. A run of length 0 fills nothing, but its two bytes are still used up, so the loop
      // ends with the stream at the latest.
      count = std::min<i32>(value & longest_run, width - x);
      if (!read_bytes(stream, &value, 1)) return false;
    }
    std::memset(row + x, value, static_cast<std::size_t>(count));
    x += count;
  }
  return true;
}

// Returns the number of bytes meant for the stream, whether or not the writes went well. A count
// of 0 writes nothing.
i32 encode_pcx_run(const ByteStream& stream, u8 value, i32 count) {
  // Only a value below 192 can stand alone, as a larger one would read as a run mark: a single 200
  // becomes 193, 200.
  if (count == 1 && value < run_mark) {
    write_bytes(stream, &value, 1);
    return 1;
  }
  i32 emitted = 0;
  // Long runs are split: 130 equal pixels become runs of 63, 63 and 4, six bytes in all.
  for (; count > 0; count -= longest_run, emitted += 2) {
    const u8 run[]{static_cast<u8>(run_mark + std::min<i32>(count, longest_run)), value};
    write_bytes(stream, run, 2);
  }
  return emitted;
}

// Runs end with the row, as the decoder expects. The row 5 5 5 200 7 becomes 195 5, 193 200, 7, so
// 5 is returned.
i32 encode_pcx_row(const ByteStream& stream, const u8* row, i32 width) {
  i32 emitted = 0;
  for (i32 x = 0; x < width;) {
    const i32 start = x;
    while (x < width && row[x] == row[start]) ++x;
    emitted += encode_pcx_run(stream, row[start], x - start);
  }
  return emitted;
}

PcxStatus load_pcx_image(const ByteStream& stream, PcxImage& image) {
  image = {};
  Header header;
  if (const PcxStatus status = read_header(stream, header); status != PcxStatus::ok) return status;
  const i32 length = stream.length ? stream.length(stream.user_data) : 0;
  // Without a length hook the length counts as 0, so loading stops here.
  if (length < header_bytes + colour_map_bytes) return PcxStatus::no_colour_map;
  image.width = header.width;
  image.height = header.height;
  image.pixels.resize(static_cast<std::size_t>(image.width) * static_cast<std::size_t>(image.height));
  // The map is read before the pixels, so it is complete even if the rows break off.
  // load_pcx_palette depends on this order.
  if (!seek_to(stream, length - colour_map_bytes) || !read_bytes(stream, image.colour_map.data(), colour_map_bytes))
    return PcxStatus::no_colour_map;
  if (!seek_to(stream, header_bytes)) return PcxStatus::short_pixels;
  for (i32 y = 0; y < image.height; ++y)
    if (!decode_pcx_row(stream, image.pixels.data() + std::size_t(y) * std::size_t(image.width), image.width))
      return PcxStatus::short_pixels;
  return PcxStatus::ok;
}

// Not called by the engine.
PcxStatus load_pcx_surface(const ByteStream& stream, SurfaceBuffer& surface, Palette* palette) {
  Header header;
  if (const PcxStatus status = read_header(stream, header); status != PcxStatus::ok) return status;
  // The surface is replaced before the pixels are decoded, so a later failure leaves the new one
  // behind, while the palette stays untouched.
  surface = create_surface(header.width, header.height);
  // load_pcx_image reads the header again, so the stream has to go back to the start.
  if (!seek_to(stream, 0)) return PcxStatus::short_header;
  PcxImage image;
  if (const PcxStatus status = load_pcx_image(stream, image); status != PcxStatus::ok) return status;
  std::copy(image.pixels.begin(), image.pixels.end(), surface.storage.begin());
  if (palette) *palette = palette_of(image.colour_map);
  return PcxStatus::ok;
}

// Not called by the engine.
PcxStatus load_pcx_palette(const ByteStream& stream, Palette& palette) {
  PcxImage image;
  const PcxStatus status = load_pcx_image(stream, image);
  // Missing pixels don't matter here, since the colour map has been read by then.
  if (status != PcxStatus::ok && status != PcxStatus::short_pixels) return status;
  palette = palette_of(image.colour_map);
  return PcxStatus::ok;
}

PcxStatus write_pcx_image(const ByteStream& stream, const u8* pixels, i32 width, i32 height,
                          const ColourMap768& colour_map) {
  // PCX mark, version 5, run-length packing, 8 bits a pixel. The lower bounds stay 0, so the upper
  // ones are the size less 1.
  std::array<u8, header_bytes> header{10, 5, 1, 8};
  const auto put = [&](std::size_t at, i32 value) {
    header[at] = static_cast<u8>(value);
    header[at + 1] = static_cast<u8>(value >> 8);
  };
  put(8, width - 1);
  put(10, height - 1);
  put(12, width);
  put(14, height);
  // The header has room for 16 colours, so the first 48 bytes of the map go there as well.
  std::copy_n(colour_map.begin(), 48, header.begin() + 16);
  header[65] = 1;
  put(66, width);
  if (!write_bytes(stream, header.data(), header_bytes)) return PcxStatus::write_failed;
  // Rows are taken as lying `width` bytes apart, without gaps.
  for (i32 y = 0; y < height; ++y) encode_pcx_row(stream, pixels + std::ptrdiff_t{y} * width, width);
  // PCX puts this byte directly before the 256-colour map, which must be the last thing in the
  // file.
  const u8 map_mark = 12;
  write_bytes(stream, &map_mark, 1);
  return write_bytes(stream, colour_map.data(), colour_map_bytes) ? PcxStatus::ok : PcxStatus::write_failed;
}

PcxStatus save_pcx_surface(const ByteStream& stream, const DisplayContext& context, const Surface& surface) {
  // The pitch isn't passed on, so it has to equal the width.
  return write_pcx_image(stream, surface.pixels, surface.width, surface.height, colour_map_of(context.entries));
}

void keep_highest_frame(void* state, const char* name) {
  auto& frames = *static_cast<HighestFrame*>(state);
  if (std::strlen(name) < frames.prefix_length) return;
  // Reads digits up to the first other character: with a prefix of 4 letters, "shot0012.pcx" gives
  // 12. A name without digits there counts as 0.
  const long number = std::strtol(name + frames.prefix_length, nullptr, 10);
  // Stops one below the largest i32, so that the caller can add 1 without overflow.
  frames.highest = std::max(frames.highest, static_cast<i32>(std::clamp<long>(number, 0, INT32_MAX - 1)));
}

bool save_numbered_pcx(const DisplayContext& context, std::string_view folder, std::string_view prefix,
                       const NumberedFileHost& host) try {
  if (!context.active_in_use || !context.active_surface) return false;
  std::string path{folder};
  if (!path.empty() && path.back() != '\\') path += '\\';
  path += prefix;
  // Only the prefix is skipped in each name, so the host has to list names without their folder.
  HighestFrame frames{prefix.size()};
  if (host.list) host.list(host.user_data, (path + "*.pcx").c_str(), keep_highest_frame, &frames);
  char number[16];
  // Counts on from the highest number and leaves gaps open: after 1, 2 and 7 comes 0008. Past 9999
  // the number simply gets longer.
  std::snprintf(number, sizeof number, "%04i", frames.highest + 1);
  path += number;
  path += ".pcx";
  ByteStream stream;
  if (!host.open || !host.open(host.user_data, path.c_str(), stream)) return false;
  const PcxStatus status = save_pcx_surface(stream, context, *context.active_surface);
  // Closed before the result is looked at, so a failed write doesn't leave the file open.
  if (stream.close) stream.close(stream.user_data);
  return status == PcxStatus::ok;
} catch (const std::bad_alloc&) {
  return false;
}

}  // namespace zq::present
