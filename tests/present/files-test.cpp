// GAF sprites, PCX and BMP files, and the rows of saved pictures.
#include <gtest/gtest.h>

#include "base/little-endian.h"
#include "present/pictures/bmp-strips.h"
#include "present/pictures/pcx-files.h"
#include "present/pictures/surface-rows.h"
#include "present/sprites/gaf-sprites.h"
#include "present/sprites/sprite-drawing.h"
#include "support/byte-writer.h"
#include "test-display.h"

namespace zq::present {
namespace {

// One sequence, named "idle", whose frames have their headers at the given places; then whatever is appended.
struct GafFile : test::ByteWriter {
  // The header takes 16 bytes and the sequence starts there with 8 bytes of its own. The name
  // begins at 24 and is padded to 32 bytes, hence 56. Eight bytes per frame follow, so the first
  // free place is 64 with one frame and 72 with two; the places passed in must allow for that.
  explicit GafFile(std::initializer_list<u32> frames) {
    numbers({0x10100, 1, 0, 16});
    put<u16>(static_cast<u16>(frames.size()));
    put<u16>(1);
    put<u32>(0);
    for (const char c : {'i', 'd', 'l', 'e'}) put(c);
    bytes.resize(56);
    for (const u32 frame : frames) {
      put(frame);
      // Comes back as the frame's info.
      put<u32>(5);
    }
  }
  // Writes a header of 24 bytes. The origin is (1, -1) and 9 is the transparent colour; data is
  // the place of the pixels, or of the child table when there are children.
  void frame(u16 width, u16 height, u8 compressed, u8 children, u32 data, u8 blend = 0) {
    put(width);
    put(height);
    put<i16>(1);
    put<i16>(-1);
    bytes_of({9, compressed, children, blend});
    numbers({0, data, 0});
  }
};

TEST(GafSprites, DrawFromTheFilesOwnBytes) {
  // Four headers of 24 bytes start at 72, so the data begins at 72 + 96 = 168: two raw pixels, the
  // child table at 170 and the coded row at 178. The frame table names just the first two headers;
  // the children at 120 and 144 are reached through the child table.
  GafFile file{64 + 8, 64 + 8 + 24};
  file.frame(2, 1, 0, 0, 72 + 24 * 4);      // raw
  file.frame(0, 0, 0, 2, 72 + 24 * 4 + 2);  // two children
  file.frame(4, 1, 1, 0, 72 + 24 * 4 + 10);
  file.frame(2, 1, 0, 0, 72 + 24 * 4, 1);
  file.bytes_of({3, 9});
  file.numbers({72 + 48, 72 + 72});
  // A row of two bytes. 0x0E has bit 1 set, which repeats the next byte (0x0E >> 2) + 1 = 4 times,
  // giving 5555.
  file.bytes_of({2, 0, 0x0E, 5});
  GafSprites sprites;
  ASSERT_EQ(relocate_gaf(file.bytes, sprites), GafStatus::ok);
  // The frames point into the file's bytes, so those pointers must still hold after a move.
  const GafSprites moved = std::move(sprites);

  const GafSequence* idle = find_gaf_sequence(moved, "IDLE");
  ASSERT_TRUE(idle);
  EXPECT_EQ(find_gaf_sequence(moved, "idles"), nullptr);
  EXPECT_EQ(gaf_frame(idle, 2), nullptr);
  EXPECT_EQ(gaf_frame(idle, -1), nullptr);
  EXPECT_EQ(idle->frames[1].info, 5u);
  auto to = create_surface(5, 1);
  // Drawing at (1, -1) cancels the origin, so the sprite lands at (0, 0). Its second pixel is the
  // transparent 9 and leaves the surface as it was.
  draw_sprite(&to.surface, gaf_frame(idle, 0), 1, -1);
  EXPECT_EQ(test::text_of(to.surface), "3....\n");
  const Sprite* both = gaf_frame(idle, 1);
  ASSERT_EQ(sprite_children(*both).size(), 2u);
  EXPECT_TRUE(both->children[1]->blend_child);
  // The coded child covers the earlier 3 with its four fives, and the blend child leaves them
  // standing here.
  draw_sprite(&to.surface, both, 1, -1);
  EXPECT_EQ(test::text_of(to.surface), "5555.\n");
}

TEST(GafSprites, SayWhatIsWrongWithAFile) {
  const auto with = [](std::initializer_list<u32> frames, auto build) {
    GafFile file{frames};
    build(file);
    return file.bytes;
  };
  // One frame of 4 by 1 with its header at 64 and its coded row right behind it, at 64 + 24 = 88.
  const auto coded = [&](std::vector<u8> row) {
    return with({64}, [&](GafFile& file) {
      file.frame(4, 1, 1, 0, 88);
      file.append(row);
    });
  };
  std::vector<u8> nothing(12), no_sequences(12);
  no_sequences[6] = 1;  // 65,536, of which only the lower half counts
  // With one header at 64 the file ends at 88. A header at 90 lies outside, a table of two
  // children at 84 would end at 92, and 81 pixels from 60 would end at 141. The code 0x0C asks for
  // four plain pixels in a row that has no bytes left.
  const struct {
    std::vector<u8> file;
    GafStatus status;
  } cases[] = {
      {std::vector<u8>(11), GafStatus::truncated_header},
      {nothing, GafStatus::ok},
      {no_sequences, GafStatus::ok},
      {with({90}, [](GafFile& file) { file.frame(1, 1, 0, 0, 0); }), GafStatus::bad_frame_header},
      {with({72, 72}, [](GafFile& file) { file.frame(1, 1, 0, 0, 0); }), GafStatus::shared_frame_header},
      {with({64}, [](GafFile& file) { file.frame(1, 1, 0, 2, 84); }), GafStatus::bad_child_table},
      {with({64}, [](GafFile& file) { file.frame(9, 9, 0, 0, 60); }), GafStatus::bad_pixels},
      {coded({1, 0, 0x0C}), GafStatus::bad_rows},
      {coded({2, 0, 0x0E, 5}), GafStatus::ok},
      {with({64},
            [](GafFile& file) {
              file.frame(1, 1, 0, 1, 112);
              file.frame(1, 1, 0, 1, 112);
              // The table at 112 names the header at 88, which claims a child of its own; children
              // may not have children.
              file.put<u32>(88);
            }),
       GafStatus::nested_children},
  };
  for (const auto& c : cases) {
    GafSprites sprites;
    EXPECT_EQ(relocate_gaf(c.file, sprites), c.status) << gaf_status_text(c.status);
    // After a failure no bytes may be left behind, so a caller cannot draw from a half-read file.
    EXPECT_TRUE(c.status == GafStatus::ok || sprites.bytes.empty());
  }
}

TEST(GafSprites, FramesMayShareAHeaderWhereThatIsAllowed) {
  GafFile file{72, 72};
  file.frame(1, 1, 0, 0, 0);
  GafSprites sprites;
  // The vector passed in is a temporary copy that is gone after this call, so the sprites must
  // keep the bytes themselves.
  ASSERT_EQ(relocate_gaf(std::vector{file.bytes}, sprites, SharedHeaders::allowed), GafStatus::ok);
  const GafSequence& idle = sprites.sequences[0];
  // Both entries lead to one header. Its origin goes from -1 to 2; moving it once per entry would
  // give 5.
  move_gaf_origins(sprites, idle, 3);
  EXPECT_EQ(gaf_frame(&idle, 0)->origin_y, 2);
  EXPECT_EQ(gaf_frame(&idle, 1)->origin_y, 2) << "each is moved once";
}

TEST(PcxFiles, EncodeRunsAndSinglePixels) {
  // A run is 192 plus its length, followed by the colour: three sevens become 195, 7. A single 200
  // would itself look like a run, so it is written as 193, 200. Runs end at 63, so a hundred fives
  // become 63 (255) and 37 (229).
  const struct {
    std::vector<u8> row, runs;
  } cases[] = {{{7, 7, 7, 200, 3}, {195, 7, 193, 200, 3}}, {std::vector<u8>(100, 5), {255, 5, 229, 5}}};
  for (const auto& c : cases) {
    MemoryWriter writer{{}, 0, 100};
    EXPECT_EQ(encode_pcx_row(memory_writer_stream(writer), c.row.data(), static_cast<i32>(c.row.size())),
              static_cast<i32>(c.runs.size()));
    EXPECT_EQ(writer.bytes, c.runs);
  }
}

std::vector<u8> pcx_file(i32 width, i32 height) {
  MemoryWriter writer{{}, 0, 1'000'000};
  std::vector<u8> pixels(static_cast<std::size_t>(width * height));
  for (std::size_t i = 0; i < pixels.size(); ++i) pixels[i] = static_cast<u8>(i * i / 7);
  ColourMap768 colours;
  // The values wrap at 256. Colour n takes bytes 3n to 3n + 2, so colour 1 is 3, 4, 5.
  for (std::size_t i = 0; i < colours.size(); ++i) colours[i] = static_cast<u8>(i);
  EXPECT_EQ(write_pcx_image(memory_writer_stream(writer), pixels.data(), width, height, colours), PcxStatus::ok);
  return writer.bytes;
}

TEST(PcxFiles, WhatWasWrittenComesBack) {
  const std::vector<u8> file = pcx_file(37, 11);
  MemoryReader reader{file.data(), file.size()};
  SurfaceBuffer surface;
  Palette palette;
  ASSERT_EQ(load_pcx_surface(memory_reader_stream(reader), surface, &palette), PcxStatus::ok);
  EXPECT_EQ(surface.surface.width, 37);
  // One index runs across all rows, so they must lie in storage without gaps; with this odd width
  // a padding byte would shift the second row.
  for (std::size_t i = 0; i < surface.storage.size(); ++i) ASSERT_EQ(surface.storage[i], static_cast<u8>(i * i / 7));
  EXPECT_EQ(palette[1], (PaletteEntry{3, 4, 5, 0}));
}

TEST(PcxFiles, SayWhatIsWrongWithAFile) {
  const std::vector<u8> sound = pcx_file(8, 8);
  const auto changed = [&](std::size_t at, u8 value) {
    std::vector<u8> file = sound;
    file[at] = value;
    return file;
  };
  // The header has 128 bytes, so 127 are one too few. Byte 9 is the upper half of the last column:
  // 7 becomes 0xFF07 and the picture 65,288 wide. 895 bytes are the header and 767 more, one less
  // than a colour map needs.
  const struct {
    std::vector<u8> file;
    PcxStatus status;
  } cases[] = {{{sound.begin(), sound.begin() + 127}, PcxStatus::short_header},
               {changed(0, 11), PcxStatus::not_pcx},
               {changed(9, 0xFF), PcxStatus::ok},
               {{sound.begin(), sound.begin() + 895}, PcxStatus::no_colour_map}};
  for (const auto& c : cases) {
    MemoryReader reader{c.file.data(), c.file.size()};
    PcxImage image;
    const PcxStatus status = load_pcx_image(memory_reader_stream(reader), image);
    // The entry marked ok is the widened picture, which fails here for its pixels but still gives
    // its palette below.
    if (c.status == PcxStatus::ok)
      EXPECT_EQ(status, PcxStatus::short_pixels) << "wider than its rows";
    else
      EXPECT_EQ(status, c.status) << pcx_status_text(c.status);
  }
  // Without its last rows a file still has its colours.
  const std::vector<u8> wide = changed(9, 0xFF);
  // A new reader, as the earlier ones were local to the loop.
  MemoryReader reader{wide.data(), wide.size()};
  Palette palette{};
  EXPECT_EQ(load_pcx_palette(memory_reader_stream(reader), palette), PcxStatus::ok);
  EXPECT_EQ(palette[1], (PaletteEntry{3, 4, 5, 0}));
}

TEST(PcxFiles, CapturesTakeTheNextNumber) {
  test::TestDisplay display{4, 2};
  auto active = create_surface(4, 2);
  struct Host {
    std::vector<const char*> files;
    std::string pattern, path;
    MemoryWriter writer{{}, 0, 10'000};
  };
  // The next number is one above the highest found, not the first free one: 41 and 7 give 42.
  // Names that are too short or have no digits are passed over. Numbers are padded to four digits
  // but may grow longer, and a folder gets a backslash only if it lacks one.
  const struct {
    std::vector<const char*> files;
    const char *folder, *pattern, *path;
  } cases[] = {
      {{}, "", "SHOT*.pcx", "SHOT0001.pcx"},
      {{"SHOT0041.pcx", "SHOT7.pcx", "SHO", "SHOTx.pcx"}, "captures", "captures\\SHOT*.pcx", "captures\\SHOT0042.pcx"},
      {{"SHOT12345.pcx"}, "captures\\", "captures\\SHOT*.pcx", "captures\\SHOT12346.pcx"}};
  for (const auto& c : cases) {
    Host host{c.files, {}, {}, {{}, 0, 10'000}};
    NumberedFileHost hooks;
    hooks.user_data = &host;
    // The host comes in through user_data, and each name found is handed back with the caller's
    // own state.
    hooks.list = [](void* user, const char* pattern, void (*found)(void*, const char*), void* state) {
      auto& own = *static_cast<Host*>(user);
      own.pattern = pattern;
      for (const char* file : own.files) found(state, file);
    };
    hooks.open = [](void* user, const char* path, ByteStream& stream) {
      auto& own = *static_cast<Host*>(user);
      own.path = path;
      stream = memory_writer_stream(own.writer);
      return true;
    };
    // From the second round on, the surface of the round before is still active and would be
    // saved.
    end_active_surface();
    EXPECT_FALSE(save_numbered_pcx(display.context, c.folder, "SHOT", hooks)) << "nothing is shown";
    set_active_surface(&active.surface);
    EXPECT_TRUE(save_numbered_pcx(display.context, c.folder, "SHOT", hooks));
    EXPECT_EQ(host.pattern, c.pattern);
    EXPECT_EQ(host.path, c.path);
  }
}

TEST(BmpStrips, LandFromTheBottomInAnyOrder) {
  test::TestDisplay display;
  MemoryWriter file{{}, 0, 10'000};
  const ByteStream stream = memory_writer_stream(file);
  BmpStripWriter writer;
  ASSERT_TRUE(bmp_strip_writer_begin(writer, &stream, display.context, 5, 3));
  const auto upper = test::picture({"99999", "12345"}), lower = test::picture({"66666", "77777"});
  // One row, to row 0 of the picture, from row 1 of this surface: 12345 becomes the top row and
  // 99999 is never written.
  EXPECT_TRUE(bmp_strip_writer_write_rows(writer, upper.surface, 1, 0, 1));
  EXPECT_TRUE(bmp_strip_writer_write_rows(writer, lower.surface, 2, 1, 0));
  EXPECT_EQ(base::load<u32>(&file.bytes[2]), file.bytes.size()) << "other programs ask for it";
  // Pixels start after 54 bytes of headers and 256 colours of four bytes, at 1078. Rows are stored
  // bottom first, and five pixels are padded to eight bytes.
  const std::vector<u8> rows(file.bytes.begin() + 1078, file.bytes.end());
  EXPECT_EQ(rows, (std::vector<u8>{7, 7, 7, 7, 7, 0, 0, 0, 6, 6, 6, 6, 6, 0, 0, 0, 1, 2, 3, 4, 5, 0, 0, 0}));
  EXPECT_EQ(file.bytes[54 + 4 * 5], 255) << "colour 5 is blue, which comes first";
}

TEST(SurfaceRows, ComeBackOrNotAtAll) {
  MemoryWriter writer{{}, 0, 10'000};
  ASSERT_TRUE(write_surface_rows(memory_writer_stream(writer), test::picture({"123", "456"}).surface));
  MemoryReader reader{writer.bytes.data(), writer.bytes.size()};
  SurfaceBuffer surface;
  ASSERT_TRUE(read_surface_rows(memory_reader_stream(reader), surface));
  EXPECT_EQ(test::text_of(surface.surface), "123\n456\n");
  // Assigning the reader anew also takes it back to the start, now with the last byte missing.
  reader = {writer.bytes.data(), writer.bytes.size() - 1};
  EXPECT_FALSE(read_surface_rows(memory_reader_stream(reader), surface));
  // The surface still held the picture read before; a failed read must empty it rather than leave
  // old or partial rows.
  EXPECT_TRUE(surface.storage.empty());
  writer.bytes[3] = writer.bytes[7] = 0x7F;
  reader = {writer.bytes.data(), writer.bytes.size()};
  EXPECT_FALSE(read_surface_rows(memory_reader_stream(reader), surface)) << "too large a picture";
}

TEST(ByteStream, WritersStopAtTheirLimit) {
  // The position is 8 and the limit 10. Three bytes would end at 11 and are refused whole, while
  // two end exactly at the limit and fit.
  MemoryWriter writer{{}, 8, 10};
  const ByteStream stream = memory_writer_stream(writer);
  EXPECT_FALSE(write_bytes(stream, "abc", 3));
  EXPECT_TRUE(writer.bytes.empty());
  EXPECT_TRUE(write_bytes(stream, "ab", 2));
  EXPECT_FALSE(seek_to(stream, 11));
}

}  // namespace
}  // namespace zq::present
