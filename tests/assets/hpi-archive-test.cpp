/*
 * Checks the archive reader from both sides: good archives must give back what was written, and
 * damaged ones must be refused with the right message, code and offset. Archives come from the
 * test writer or, where the directory itself has to lie, are put together record by record by a
 * small builder. Most of the refusals sit in tables whose functions each spoil a fresh copy. The
 * offsets in those tables follow from the layout of the bytes, so a change to the layout changes
 * them too.
 */
#include "assets/archive/hpi-archive.h"

#include <gmock/gmock.h>

#include <functional>

#include "assets/archive/hpi-layout.h"
#include "base/little-endian.h"
#include "support/archive-writer.h"
#include "support/byte-writer.h"

namespace zq {
namespace {

using base::bytes::DecodeCode;
using test::bytes_of, test::NewFile;
using test::packed_lz77, test::packed_zlib;
using testing::ElementsAre;

// Repeats itself, but never at the length of a chunk.
std::vector<u8> long_text(u64 size) {
  std::vector<u8> bytes(size);
  // The squared term climbs faster and faster while the remainder repeats every 11 bytes. For i =
  // 1000 it is 1023 + 10 = 1033, stored as 9.
  for (u64 i = 0; i < size; ++i) bytes[i] = static_cast<u8>(i * i / 977 + i % 11);
  return bytes;
}

// Throws the reader's message when the archive is refused, so callers can use the result without
// checking it.
HpiArchive opened(std::vector<u8> bytes) {
  auto archive = HpiArchive::open(std::move(bytes));
  if (!archive) throw std::runtime_error(archive.error.message);
  return std::move(*archive.value);
}

TEST(HpiArchive, ReadsFilesHoweverTheyArePacked) {
  // With chunks of 65,536 bytes this makes three full ones and a fourth of 3,392 bytes.
  const auto text = long_text(200'000);
  std::vector<NewFile> files;
  for (const u8 method : {test::stored, packed_lz77, packed_zlib}) {
    for (const bool scrambled : {false, true}) {
      files.push_back({"a/" + std::to_string(method) + (scrambled ? "s" : ""), text, method, scrambled});
    }
  }
  // Exactly two chunks, so there is no shorter one at the end.
  files.push_back({"a/exact", long_text(131'072), packed_zlib});
  files.push_back({"empty", {}, packed_zlib});
  for (const u8 key : {0, 1, 0x7D, 0xFF}) {
    const HpiArchive archive = opened(test::write_archive(files, key));
    for (const NewFile& file : files) {
      const auto bytes = archive.read(file.path);
      ASSERT_TRUE(bytes) << file.path << ": " << bytes.error.message;
      EXPECT_EQ(*bytes.value, file.bytes) << file.path << ", key " << int{key};
    }
    // Longer than a chunk, so a read has to join pieces: from 65,535 it takes the last byte of the
    // first chunk, the whole second one and the start of the third.
    std::vector<u8> part(70'000);
    for (const char* path : {"a/0", "a/1s", "a/2"}) {
      for (const u32 start : {0u, 1u, 65'535u, 65'536u, 130'001u, 199'999u, 200'000u, 4'000'000'000u}) {
        const auto count = archive.read_node_range(*archive.lookup(path), start, part);
        ASSERT_TRUE(count) << path;
        // A read is cut at the end of the file: from 130,001 only 69,999 bytes are left. Starting
        // at the end or beyond it gives 0 and no error.
        ASSERT_EQ(*count.value, start < text.size() ? std::min<u64>(part.size(), text.size() - start) : 0) << start;
        // The smaller of the two keeps the iterator within the text when the start lies far past
        // its end.
        EXPECT_TRUE(std::equal(part.begin(), part.begin() + *count.value, text.begin() + std::min(start, 200'000u)))
            << path << " from " << start;
      }
    }
  }
}

TEST(HpiArchive, FindsNamesInAnyCaseAndTheLastOfEqualOnes) {
  const HpiArchive archive = opened(test::write_archive(std::vector<NewFile>{
      {"Units/Tank.fbi", bytes_of("old")},
      {"Units/deep/x", bytes_of("x")},
      {"top", bytes_of("t")},
      {"Units/TANK.FBI", bytes_of("new")},
      {"Units/[_]`{", bytes_of("signs")},
  }));
  EXPECT_EQ(archive.read("uNITS\\tank.FBI").value, bytes_of("new"));
  EXPECT_EQ(archive.read("units/[_]`{").value, bytes_of("signs"));
  // The last name has each sign swapped for the one that differs by the same bit as a capital from
  // its small letter, such as [ and {. Only letters may be treated as equal.
  for (const char* missing : {"", "units", "units/", "/top", "top/x", "units//tank.fbi", "Units/{_}@["}) {
    EXPECT_EQ(archive.read(missing).error.code, DecodeCode::not_found) << missing;
  }

  const u32 units = *archive.lookup("UNITS");
  // The look-up answers with the folder that holds the last part of the path, whether or not that
  // part exists. So "units/deep" gives units and not deep.
  for (const char* inside : {"units/", "units/nothing", "units\\tank.fbi", "units/deep"}) {
    EXPECT_EQ(archive.lookup_directory(inside), units) << inside;
  }
  // A single name has the root as its folder, which is node 0.
  EXPECT_EQ(archive.lookup_directory("whatever"), 0u);
  // Here top is a file, so nothing can lie inside it.
  EXPECT_FALSE(archive.lookup_directory("top/x"));

  std::vector<std::string> paths;
  for (const ArchiveEntry& entry : archive.entries()) paths.push_back(entry.path + " " + std::to_string(entry.size));
  // Both spellings of the tank are listed, though reading finds only the later one. A folder's
  // contents come where the folder stands, and folders themselves aren't listed.
  EXPECT_THAT(paths, ElementsAre("Units/Tank.fbi 3", "Units/deep/x 1", "Units/TANK.FBI 3", "Units/[_]`{ 5", "top 1"));
}

std::vector<u8> small_archive() { return test::write_archive(std::vector<NewFile>{{"a/b", bytes_of("text")}}); }

TEST(HpiArchive, RefusesWhatIsNoArchive) {
  using formats::hpi::own_trailer;
  // The place where the trailer begins, which is the offset reported when its text is wrong.
  const auto end = small_archive().size() - own_trailer.size();
  const struct {
    const char* change;
    std::function<void(test::ByteWriter&)> make;
    DecodeCode code;
    u64 offset;
    const char* message;
  } cases[] = {
      {"marker", [](auto& w) { w.bytes[0] = 'h'; }, DecodeCode::bad_signature, 0, "invalid HPI marker"},
      {"short", [](auto& w) { w.bytes.resize(19); }, DecodeCode::bad_signature, 0, "invalid HPI marker"},
      {"version", [](auto& w) { w.patch(4, 2u); }, DecodeCode::unsupported_version, 4, "unsupported HPI version"},
      {"30 bytes", [](auto& w) { w.bytes.resize(30); }, DecodeCode::bad_signature, 0,
       "HPI archive has no copyright trailer"},
      {"trailer", [](auto& w) { w.bytes.back() = '!'; }, DecodeCode::bad_signature, end,
       "HPI archive has no copyright trailer"},
      {"small directory", [](auto& w) { w.patch(8, 19u); }, DecodeCode::out_of_range, 8,
       "invalid HPI directory bounds"},
      {"large directory", [](auto& w) { w.patch(8, w.at() + 1); }, DecodeCode::out_of_range, 8,
       "invalid HPI directory bounds"},
      {"root", [](auto& w) { w.patch(16, 19u); }, DecodeCode::out_of_range, 16,
       "HPI root directory overlaps the header"},
      {"root outside", [](auto& w) { w.patch(16, 1'000'000u); }, DecodeCode::out_of_range, 1'000'000,
       "HPI directory node lies outside the directory"},
  };
  for (const auto& c : cases) {
    test::ByteWriter w{small_archive()};
    c.make(w);
    const auto archive = HpiArchive::open(std::move(w.bytes));
    ASSERT_FALSE(archive) << c.change;
    EXPECT_EQ(archive.error.code, c.code) << c.change;
    EXPECT_EQ(archive.error.offset, c.offset) << c.change;
    EXPECT_STREQ(archive.error.message, c.message) << c.change;
  }
  EXPECT_STREQ(HpiArchive::open(std::unique_ptr<ArchiveSource>{}).error.message, "no HPI archive source");

  test::ByteWriter w{small_archive()};
  // This has the 36 characters of the trailer it overwrites, so it starts at the same place and
  // ends with the file.
  const std::string_view old = "Copyright 19x7 Somebody Else, Ltd...";
  std::copy(old.begin(), old.end(), w.bytes.end() - 36);
  EXPECT_TRUE(HpiArchive::open(w.bytes)) << "any year and any maker will do";
}

// Archives whose directory lies about itself, written record by record.
struct Directory : test::ByteWriter {
  // Five numbers of four bytes make the header. The directory's size at offset 8 stays 0 until the
  // end is known, and the last number puts the root right behind the header, at 20.
  Directory() { numbers({formats::hpi::marker, formats::hpi::version, 0, 0, 20}); }
  // A folder takes 8 bytes: the count and the place of its entries, which is set to the byte right
  // after it. The entries must therefore be written next.
  void folder(i32 count) { numbers({count, at() + 8}); }
  // An entry takes 9 bytes: two offsets and the folder flag. After a root with one entry the next
  // free byte is 20 + 8 + 9 = 37, the number seen in many cases below.
  void entry(u32 name, u32 record, bool is_folder) {
    numbers({name, record});
    bytes_of({is_folder});
  }
  base::bytes::DecodeError error() {
    // The size has to be set before the trailer is added, or the trailer would count as part of
    // the directory. Call this once, when all records are written.
    patch(8, at());
    append(test::bytes_of(formats::hpi::own_trailer));
    const auto archive = HpiArchive::open(bytes);
    return archive ? base::bytes::DecodeError{} : archive.error;
  }
};

TEST(HpiArchive, RefusesDirectoriesThatLie) {
  const struct {
    const char* message;
    DecodeCode code;
    u64 offset;
    std::function<void(Directory&)> make;
  } cases[] = {
      {"HPI directory contains a cycle or reused node", DecodeCode::cyclic, 20,
       [](auto& d) { d.folder(1), d.entry(37, 20, true), d.text("up"); }},
      {"HPI directory contains a cycle or reused node", DecodeCode::cyclic, 48,
       [](auto& d) { d.folder(2), d.entry(46, 48, true), d.entry(46, 48, true), d.text("a"), d.folder(0); }},
      {"HPI archive contains too many entries", DecodeCode::over_limit, 20, [](auto& d) { d.folder(1'000'000); }},
      {"HPI directory entry list lies outside the directory", DecodeCode::out_of_range, 24,
       [](auto& d) { d.folder(2), d.entry(20, 20, false); }},
      {"HPI entry name lies outside the directory", DecodeCode::out_of_range, 37,
       [](auto& d) { d.folder(1), d.entry(37, 20, false); }},
      {"unterminated HPI entry name", DecodeCode::malformed, 37,
       [](auto& d) {
         // The bytes are written one by one because text would add the closing zero.
         d.folder(1), d.entry(37, 20, false), d.bytes_of({'a', 'b'});
       }},
      {"HPI entry name exceeds the 4 KiB safety limit", DecodeCode::over_limit, 37,
       [](auto& d) { d.folder(1), d.entry(37, 20, false), d.text(std::string(4097, 'a')); }},
      {"HPI file record lies outside the directory", DecodeCode::out_of_range, 32,
       [](auto& d) { d.folder(1), d.entry(37, 33, false), d.text("a"); }},
      {"assembled HPI path exceeds the 4 KiB safety limit", DecodeCode::over_limit, 37,
       [](auto& d) {
         // The name takes 4096 bytes and a zero, so the inner folder starts at 37 + 4097. Each
         // name is within the limit, but the inner entry uses the same one again and the joined
         // path is too long.
         d.folder(1), d.entry(37, 37 + 4097, true), d.text(std::string(4096, 'a'));
         d.folder(1), d.entry(37, 20, false);
       }},
      {"HPI directory nesting exceeds the safety limit", DecodeCode::over_limit, 20 + 129 * 17,
       [](auto& d) {
         // Each level takes 17 bytes, and its entry points just behind itself, to the next folder.
         // The names point into the header at byte 3, so none have to be written. The 129th step
         // down is refused.
         for (u32 level = 0; level < 129; ++level) d.folder(1), d.entry(3, d.at() + 9, true);
         d.folder(0);
       }},
      {nullptr, DecodeCode::none, 0,
       [](auto& d) {
         for (u32 level = 0; level < 128; ++level) d.folder(1), d.entry(3, d.at() + 9, true);
         // One level fewer is accepted, and a negative count is taken as an empty folder.
         d.folder(-5);
       }},
      {"decoded HPI entry names exceed the 32 MiB safety limit", DecodeCode::over_limit, 20 + 8 + 9 * 9000,
       [](auto& d) {
         d.folder(9000);
         // All entries share one name, so the archive stays small while the decoded names add up
         // to 9000 * 4096 = 36,864,000 bytes, above the 33,554,432 allowed.
         for (int i = 0; i < 9000; ++i) d.entry(20 + 8 + 9 * 9000, 20, false);
         d.text(std::string(4096, 'a'));
       }},
  };
  for (const auto& c : cases) {
    Directory directory;
    c.make(directory);
    const auto error = directory.error();
    EXPECT_STREQ(error.message, c.message);
    EXPECT_EQ(error.code, c.code) << c.message;
    EXPECT_EQ(error.offset, c.offset) << c.message;
  }
}

TEST(HpiArchive, SaysWhichPartOfAFileIsDamaged) {
  const auto text = long_text(100'000);
  const std::vector<NewFile> files = {{"f", text, packed_zlib}, {"plain", text}};
  const auto good = test::write_archive(files);
  const HpiArchive archive = opened(good);
  const u32 table = archive.nodes()[1].data_offset;
  // The 100,000 bytes make two chunks, so two sizes of four bytes stand before the first chunk.
  // Node 0 is the root and node 1 the first file.
  const u32 first = table + 8;
  const u32 second = first + base::load<u32>(good.data() + table);

  const struct {
    const char* message;
    DecodeCode code;
    u64 offset;
    u16 status;
    std::function<void(test::ByteWriter&)> make;
  } cases[] = {
      {"SQUASHERR_BADCHECKSUM", DecodeCode::malformed, second, 2, [&](auto& w) { ++w.bytes[second + 100]; }},
      {"SQUASHERR_BADHEADER", DecodeCode::malformed, first, 1, [&](auto& w) { ++w.bytes[first]; }},
      {"stored HPI chunk exceeds the 1 MiB safety limit", DecodeCode::over_limit, first, 0,
       [&](auto& w) { w.patch(table, 1'048'577u); }},
      {"HPI chunk lies past the end of the archive", DecodeCode::truncated, second, 0,
       [&](auto& w) { w.patch(table + 4, 1'048'576u); }},
  };
  for (const auto& c : cases) {
    test::ByteWriter w{good};
    c.make(w);
    const auto bytes = opened(w.bytes).read("f");
    ASSERT_FALSE(bytes) << c.message;
    EXPECT_STREQ(bytes.error.message, c.message);
    EXPECT_EQ(bytes.error.code, c.code) << c.message;
    EXPECT_EQ(bytes.error.offset, c.offset) << c.message;
    // The status is the codec's own number, and stays 0 when the chunk is refused before it gets
    // to unpacking.
    EXPECT_EQ(bytes.error.codec_status, c.status) << c.message;
  }

  // The records of both files name sizes that the archive cannot hold.
  const auto record_of = [&](u32 size) {
    test::ByteWriter w{good};
    // The records aren't aligned, so every byte offset in the directory is tried. Reading from the
    // good copy keeps the search unaffected by the patches.
    for (u32 at = 20; at + 4 < table; ++at) {
      if (base::load<u32>(good.data() + at) == text.size()) w.patch(at, size);
    }
    return opened(w.bytes);
  };
  EXPECT_STREQ(record_of(536'000'000).read("f").error.message, "HPI entry lies past the end of the archive");
  EXPECT_STREQ(record_of(200'000'000).read("plain").error.message, "HPI entry lies past the end of the archive");
  // One byte more than 512 MiB, so the size limit answers before the archive's end matters.
  EXPECT_STREQ(record_of(536'870'913).read("f").error.message, "HPI entry exceeds the entry size limit");
}

TEST(HpiArchive, ReadsLongFilesAsShortOnesThoughSeveralThreadsUnpackThem) {
  const std::vector<NewFile> files = {{"map", long_text(2'200'000), packed_lz77}};
  auto packed = test::write_archive(files);
  const HpiArchive archive = opened(packed);
  EXPECT_EQ(archive.read("map").value, files[0].bytes);

  // Rounded up: 2,200,000 bytes make 34 chunks, and the table before them has 34 * 4 = 136 bytes.
  const u64 table = archive.nodes()[1].data_offset, chunks = (files[0].bytes.size() + 65'535) / 65'536;
  u64 at = table + chunks * 4, first_damaged = 0;
  for (u64 chunk = 0; chunk < chunks; ++chunk) {
    if (chunk == 20) first_damaged = at;
    // Two chunks are spoiled, and the error must name the earlier one even if a thread comes upon
    // the later one first.
    if (chunk == 20 || chunk == 30) ++packed[at];
    at += base::load<u32>(packed.data() + table + chunk * 4);
  }
  EXPECT_EQ(opened(packed).read("map").error.offset, first_damaged);
}

}  // namespace
}  // namespace zq
