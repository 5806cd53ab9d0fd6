/*
 * Checks that GAF archives turn into the right pixels, masks and layers, and that damaged ones
 * fail with the right code. A hand-built archive supplies raw, compressed and layered frames; its
 * offsets are computed from the record sizes, so a new record shifts whatever follows. Parsing
 * either decodes pixels at once, ready for render_normal, or defers them, after which
 * render_ranged fetches them through a read hook. The tests hold both ways to the same result.
 */
#include "formats/pictures/gaf.h"

#include <gmock/gmock.h>

#include "support/byte-writer.h"

namespace zq::formats::gaf {
namespace {

using base::bytes::DecodeCode;
using testing::ElementsAre;

// 12 bytes of file header, one 4-byte sequence offset, the 40-byte record and three 8-byte frame
// entries make 80.
constexpr u32 first_frame = 12 + 4 + 40 + 3 * 8;  // headers follow the one sequence record

// Writes one 24-byte frame header. With layers at 0, `at` is where the pixels start; otherwise it
// is where a list of offsets to other frame headers starts.
void put_frame(test::ByteWriter& w, int width, int height, int x, int y, int compressed, int layers, int blend,
               u32 at) {
  w.numbers<u16>({width, height, x, y});
  w.bytes_of({9, compressed, layers, blend});
  w.numbers({0, at, 0});
}

// A raw frame, a compressed one, and one with two layers; transparent is 9.
test::ByteWriter archive() {
  test::ByteWriter w;
  const u32 data = first_frame + 5 * 24;
  w.numbers({0x10100, 1, 0, 16});
  w.numbers<u16>({3, 1});
  w.put(7);
  w.text("Explode", 32);
  // The duration is the low half of the second number: 0x5000A gives 10.
  for (u32 i = 0; i < 3; ++i) w.numbers({first_frame + i * 24, 0x50000 + 10 * i});
  // The sequence lists only the first three headers. The last two are reached through the third
  // frame's layer list, and the fourth shares the first one's pixels.
  put_frame(w, 3, 2, 1, -1, 0, 0, 0, data);
  put_frame(w, 4, 3, 0, 0, 1, 0, 0, data + 6);
  put_frame(w, 4, 2, 2, 1, 0, 2, 0, data + 23);
  put_frame(w, 3, 2, 1, 0, 0, 0, 0, data);       // sticks out below
  put_frame(w, 2, 1, 0, 1, 0, 0, 1, data + 31);  // drawn over it
  w.bytes_of({1, 9, 3, 4, 5, 9});
  // Each row opens with its length in two bytes. 0x0C copies 12 / 4 + 1 = 4 bytes. In the last row
  // 0x03 skips 1 pixel, 0x06 repeats the next byte twice and 0x05 skips 2, which runs past the
  // width of 4, so what follows is ignored.
  w.bytes_of({5, 0, 0x0C, 1, 9, 9, 3, 0, 0, 6, 0, 0x03, 0x06, 6, 0x05, 0, 0});  // literal; empty; skip, repeat, skip
  w.numbers({first_frame + 3 * 24, first_frame + 4 * 24});
  w.bytes_of({7, 9});
  return w;
}

bool read_memory(void* context, u64 offset, std::span<u8> out) {
  const auto& bytes = *static_cast<const std::vector<u8>*>(context);
  // The offset is compared first, since the subtraction would wrap round for one past the end.
  if (offset > bytes.size() || out.size() > bytes.size() - offset) return false;
  std::copy_n(bytes.begin() + static_cast<std::ptrdiff_t>(offset), out.size(), out.begin());
  return true;
}

TEST(Gaf, DecodesRawAndCompressedFrames) {
  const auto gaf = parse(archive().bytes, PixelData::decode, 65'535);
  ASSERT_TRUE(gaf) << gaf.error.message;
  const Sequence& sequence = gaf.value->sequences.at(0);
  EXPECT_EQ(sequence.name, "Explode");
  EXPECT_EQ(sequence.flags, 1);
  ASSERT_EQ(sequence.frames.size(), 3u);
  EXPECT_EQ(sequence.frames[1].duration, 10);
  EXPECT_THAT(sequence.frames[0].pixels, ElementsAre(1, 9, 3, 4, 5, 9));
  EXPECT_THAT(sequence.frames[0].mask, ElementsAre(1, 0, 1, 1, 1, 0));
  // A run covers its pixels whatever their colour.
  EXPECT_THAT(sequence.frames[1].pixels, ElementsAre(1, 9, 9, 3, 9, 9, 9, 9, 9, 6, 6, 9));
  EXPECT_THAT(sequence.frames[1].mask, ElementsAre(1, 1, 1, 1, 0, 0, 0, 0, 0, 1, 1, 0));
  EXPECT_EQ(frame_at(&sequence, 2), &sequence.frames[2]);
  EXPECT_EQ(frame_at(&sequence, 3), nullptr);
  EXPECT_EQ(frame_at(nullptr, 0), nullptr);
  // A pixel costs one byte of colour and one of mask. The sum runs over the three frames and then
  // the two layers.
  EXPECT_EQ(decoded_bytes(*gaf.value), 2u * (6 + 12 + 8 + 6 + 2));
}

TEST(Gaf, DrawsLayersWhereTheirOriginsMeet) {
  // A layer's place is the frame's origin less its own: (2 - 1, 1 - 0) and (2 - 0, 1 - 1). The
  // first layer's second row would be y = 2, below the frame, and is dropped.
  const auto frame = render_normal(parse_sequence(archive().bytes, 0).value->frames[2]);
  ASSERT_TRUE(frame) << frame.error.message;
  // The first layer's top left lies at (1, 1), the second's at (2, 0).
  EXPECT_THAT(frame.value->pixels, ElementsAre(9, 9, 7, 9, 9, 1, 9, 3));
  EXPECT_THAT(frame.value->mask, ElementsAre(0, 0, 1, 0, 0, 1, 0, 1));
  EXPECT_EQ(frame.value->origin_x, 2);
}

TEST(Gaf, ReadsDeferredPixelsFromTheFile) {
  std::vector<u8> file = archive().bytes;
  const auto deferred = parse(file, PixelData::defer, 65'535);
  const auto decoded = parse(file, PixelData::decode, 65'535);
  ASSERT_TRUE(deferred && decoded);
  const ReadHooks hooks{&file, read_memory}, broken{&file, [](void*, u64, std::span<u8>) { return false; }};
  for (std::size_t i = 0; i < 3; ++i) {
    const Frame& frame = deferred.value->sequences[0].frames[i];
    // A deferred frame has no pixels of its own, so it cannot be drawn without a hook, and a hook
    // that fails makes the drawing fail too.
    EXPECT_FALSE(render_normal(frame)) << i;
    EXPECT_FALSE(render_ranged(frame, broken)) << i;
    const auto ranged = render_ranged(frame, hooks), normal = render_normal(decoded.value->sequences[0].frames[i]);
    ASSERT_TRUE(ranged && normal) << i;
    EXPECT_EQ(ranged.value->pixels, normal.value->pixels) << i;
    EXPECT_EQ(ranged.value->mask, normal.value->mask) << i;
  }
}

// Long rows take the fast way through the decoder, the last ones of a frame the careful one.
TEST(Gaf, KeepsRunsApartInLargeFrames) {
  constexpr int width = 200, height = 5;
  test::ByteWriter w;
  w.numbers({0x10100, 1, 0, 16});
  w.numbers<u16>({1, 0});
  w.put(0);
  w.text("big", 32);
  w.numbers({64, 0});
  put_frame(w, width, height, 0, 0, 1, 0, 0, 88);
  std::vector<u8> pixels, mask;
  for (int y = 0; y < height; ++y) {
    // The length is known only once the row is written, so two bytes are reserved here and patched
    // below.
    const u32 length_at = w.at();
    w.put<u16>(0);
    for (int x = 0, run = 0; x < width; ++run) {
      // Runs are at most 64 long because the codes for repeats and literals keep the count less
      // one in six bits. Adding y shifts the run lengths from row to row.
      const int count = std::min(width - x, 1 + (run * 7 + y) % 64);
      x += count;
      // The lowest bit marks a skip, the next one a repeat, and neither a literal. Eight pixels
      // thus become 17, 30 or 28.
      if (run % 3 == 0) w.bytes_of({count * 2 + 1});
      if (run % 3 == 1) w.bytes_of({count * 4 - 2, run});
      if (run % 3 == 2) w.bytes_of({count * 4 - 4});
      for (int i = 0; i < count; ++i) {
        if (run % 3 == 2) w.bytes_of({i});
        // Skipped pixels take the transparent 9 with mask 0; a literal 9 stays covered.
        pixels.push_back(static_cast<u8>(run % 3 == 0 ? 9 : run % 3 == 1 ? run : i));
        mask.push_back(run % 3 != 0);
      }
    }
    // The length leaves out its own two bytes.
    w.patch(length_at, static_cast<u16>(w.at() - length_at - 2));
  }
  const auto sequence = parse_sequence(w.bytes, 0);
  ASSERT_TRUE(sequence) << sequence.error.message;
  EXPECT_EQ(sequence.value->frames[0].pixels, pixels);
  EXPECT_EQ(sequence.value->frames[0].mask, mask);
}

TEST(Gaf, RefusesWhatDoesNotHold) {
  const u32 data = first_frame + 5 * 24;
  const struct {
    const char* what;
    u32 offset;
    u16 value;
    DecodeCode code;
  } cases[] = {
      {"more sequences than the file can list", 4, 500, DecodeCode::truncated},
      {"a sequence past the end", 12, 0x7000, DecodeCode::out_of_range},
      {"more frames than the record has", 16, 9000, DecodeCode::out_of_range},
      {"a frame past the end", 56, 0x7000, DecodeCode::out_of_range},
      {"a raw frame larger than the file", first_frame, 300, DecodeCode::truncated},
      {"a frame of 4,294 million pixels", first_frame, 0xFFFF, DecodeCode::over_limit},
      {"a layer with layers", first_frame + 3 * 24 + 10, 1, DecodeCode::malformed},
      {"a row that ends early", data + 6, 4, DecodeCode::malformed},
      {"a row longer than the file", data + 6, 0xFFFF, DecodeCode::truncated},
  };
  for (const auto& c : cases) {
    test::ByteWriter file = archive();
    file.patch(c.offset, c.value);
    // Width and height must both be 0xFFFF to reach 4,294 million pixels. The row case also has
    // the value 0xFFFF, so there the height is written back as the 2 it already was.
    if (c.value == 0xFFFF) file.patch(first_frame + 2, u16{c.offset == first_frame ? u16{0xFFFF} : u16{2}});
    EXPECT_EQ(parse(file.bytes, PixelData::decode, 65'535).error.code, c.code) << c.what;
  }
  EXPECT_EQ(parse(archive().bytes, PixelData::decode, 0).error.code, DecodeCode::over_limit);
  EXPECT_EQ(parse_sequence(archive().bytes, 1).error.code, DecodeCode::not_found);
  Frame huge;
  huge.width = huge.height = 4097;
  // The frame holds no pixels either, but the limit is what gets reported.
  EXPECT_STREQ(render_normal(huge).error.message, "GAF render pixels exceed limit");
}

}  // namespace
}  // namespace zq::formats::gaf
