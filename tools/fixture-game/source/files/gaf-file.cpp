/*
 * Builds a sprite archive as one byte image: a header, a table of sequence offsets, then each
 * sequence with its frame slots, frame headers and pixels. Offsets point forward, so they are
 * written as zeros and patched once the target's position is known; all of them count from the
 * start of the image. write_header must run before write_pixels for the same Header, because it
 * records the field that write_pixels patches. Rows of compressed sprites pass through
 * compress_row one at a time.
 */
#include "files/gaf-file.h"

#include <algorithm>
#include <utility>

namespace fixture {
namespace {

// A row is a byte count and runs: skipped pixels, one repeated pixel, or pixels as they are.
Bytes compress_row(const std::uint8_t* row, int width) {
  Bytes out;
  for (int x = 0; x < width;) {
    int run = 1;
    while (x + run < width && row[x + run] == row[x]) ++run;
    // Bit 0 marks transparent pixels and leaves seven bits for the count, hence 127 at most. Five
    // such pixels become 5 << 1 | 1 = 11.
    if (row[x] == no_colour) {
      run = std::min(run, 127);
      out.push_back(static_cast<std::uint8_t>(run << 1 | 1));
      x += run;
    } else if (run > 2) {
      // Bit 1 marks a repeated colour, with the count less one in the upper six bits. Three equal
      // pixels give 2 << 2 | 2 = 10 and then the colour.
      run = std::min(run, 64);
      out.push_back(static_cast<std::uint8_t>((run - 1) << 2 | 2));
      out.push_back(row[x]);
      x += run;
    } else {
      int end = x;
      // Literal pixels stop before a transparent one or before three equal ones, which the
      // branches above store in fewer bytes.
      while (end < width && end - x < 64 && row[end] != no_colour &&
             !(end + 2 < width && row[end + 1] == row[end] && row[end + 2] == row[end]))
        ++end;
      end = std::max(end, x + 1);
      out.push_back(static_cast<std::uint8_t>((end - x - 1) << 2));
      out.insert(out.end(), row + x, row + end);
      x = end;
    }
  }
  return out;
}

struct Header {
  const Sprite* sprite;
  bool compressed;
  int layers;
  std::size_t data_field = 0;  // where the offset of the pixels or of the layer table is to go
};

void write_header(ByteWriter& out, Header& header) {
  const Sprite& s = *header.sprite;
  out.u16(static_cast<std::uint32_t>(s.width)), out.u16(static_cast<std::uint32_t>(s.height));
  out.u16(static_cast<std::uint32_t>(s.origin_x)), out.u16(static_cast<std::uint32_t>(s.origin_y));
  out.u8(no_colour), out.u8(header.compressed), out.u8(static_cast<std::uint32_t>(header.layers)), out.u8(0);
  out.u32(0);
  header.data_field = out.size();
  out.u32(0), out.u32(0);
}

void write_pixels(ByteWriter& out, const Header& header) {
  out.set_u32(header.data_field, out.size());
  const Sprite& s = *header.sprite;
  // Raw pixels have no byte counts between rows.
  if (!header.compressed) return out.bytes(s.pixels);
  for (int y = 0; y < s.height; ++y) {
    const Bytes row = compress_row(s.pixels.data() + y * s.width, s.width);
    out.u16(static_cast<std::uint32_t>(row.size()));
    out.bytes(row);
  }
}

bool has_holes(const Sprite& s) { return std::find(s.pixels.begin(), s.pixels.end(), no_colour) != s.pixels.end(); }

}  // namespace

Bytes gaf_file(const std::vector<GafSequence>& sequences) {
  ByteWriter out;
  out.u32(0x00010100), out.u32(static_cast<std::uint32_t>(sequences.size())), out.u32(0);
  const std::size_t table = out.size();
  out.zeros(sequences.size() * 4);
  for (std::size_t s = 0; s < sequences.size(); ++s) {
    const GafSequence& sequence = sequences[s];
    // With two sequences the table starts at 12 and takes 8 bytes, so the first sequence lies at
    // 20.
    out.set_u32(table + 4 * s, out.size());
    out.u16(static_cast<std::uint32_t>(sequence.frames.size())), out.u16(sequence.wraps ? 1 : 0), out.u32(0);
    out.field(sequence.name, 32);
    const std::size_t slots = out.size();
    for (const GafFrame& frame : sequence.frames) out.u32(0), out.u32(static_cast<std::uint32_t>(frame.duration));
    for (std::size_t f = 0; f < sequence.frames.size(); ++f) {
      const GafFrame& frame = sequence.frames[f];
      out.set_u32(slots + 8 * f, out.size());
      // The header of a layered frame is not marked as compressed, since its data field leads to a
      // table of layers. Otherwise an explicit choice outranks the search for holes.
      const bool compressed = frame.layers.empty() && frame.stored != Stored::raw &&
                              (frame.stored == Stored::compressed || has_holes(frame.sprite));
      Header header{&frame.sprite, compressed, static_cast<int>(frame.layers.size())};
      write_header(out, header);
      if (frame.layers.empty()) {
        write_pixels(out, header);
        continue;
      }
      // All layer headers come first, then all pixels, then the table. The headers are kept so
      // that their data fields can be patched, the places so that the table can name them.
      std::vector<Header> layers;
      std::vector<std::uint32_t> places;
      for (const Sprite& layer : frame.layers) {
        places.push_back(out.size());
        layers.push_back({&layer, has_holes(layer), 0});
        write_header(out, layers.back());
      }
      for (const Header& layer : layers) write_pixels(out, layer);
      out.set_u32(header.data_field, out.size());
      for (const std::uint32_t place : places) out.u32(place);
    }
  }
  return std::move(out.data);
}

GafSequence sequence(std::string name, std::vector<Sprite> sprites, int duration) {
  GafSequence out;
  out.name = std::move(name);
  for (Sprite& sprite : sprites) out.frames.push_back({std::move(sprite), duration, Stored::automatic, {}});
  return out;
}

}  // namespace fixture
