/*
 * Reads files through an AssetStore from loose folders and mounted archives. The tests cover which
 * source wins, whole and piecewise reads, use from several threads, progress reports, damaged
 * archives and the calls made to an observer. The fixture writes files into a temporary folder,
 * and its archives are mounted as soon as they are written, so the order of those calls is the
 * order of search.
 */
#include <gmock/gmock.h>

#include <atomic>
#include <thread>

#include "assets/store/asset-store.h"
#include "support/archive-writer.h"
#include "support/command.h"
#include "support/places.h"

namespace zq {
namespace {

namespace fs = std::filesystem;
using test::bytes_of, test::NewFile;
using test::packed_zlib;
using testing::ElementsAre;
using testing::HasSubstr;

// The folder must be declared before the store, which is built from its path and has to be
// destroyed first.
struct Reading : testing::Test {
  test::TemporaryFolder folder;
  AssetStore store{folder.path(), 16384};

  void loose(const std::string& name, std::string_view text) {
    fs::create_directories((folder / name).parent_path());
    test::write_file(folder / name, bytes_of(text));
  }
  fs::path archive(const std::string& name, const std::vector<NewFile>& files) {
    test::write_file(folder / name, test::write_archive(files));
    store.mount(folder / name);
    // Returns the path as the store knows it, since that is what reads report and what the tests
    // compare with.
    return store.mount_paths().back();
  }
  static std::string text(const std::vector<u8>& bytes) { return {bytes.begin(), bytes.end()}; }
};

TEST_F(Reading, LooseFilesComeFirstThenArchivesInOrder) {
  // The entry c.txt/x makes c.txt a folder in this archive, so a lookup of the file c.txt has to
  // go on to the second one.
  const auto first = archive("one.hpi", {{"a.txt", bytes_of("1")}, {"b.txt", bytes_of("1")}, {"c.txt/x", {}}});
  const auto second =
      archive("two.hpi", {{"b.txt", bytes_of("2")}, {"c.txt", bytes_of("2")}, {"A.txt", bytes_of("2")}});
  loose("Sub/Own.TXT", "loose");
  loose("A.TXT", "loose");

  EXPECT_EQ(text(store.read("a.txt").bytes), "loose");
  EXPECT_FALSE(store.read("a.txt").archived);
  EXPECT_FALSE(store.providing_archive("a.txt"));
  // The escape \x42 is the letter B, so this asks for B.txt.
  EXPECT_EQ(text(store.read("\x42.txt").bytes), "1");
  EXPECT_EQ(store.read("b.txt").path, first);
  EXPECT_EQ(store.providing_archive("B.TXT"), first);
  EXPECT_EQ(text(store.read_without("b.txt", first).bytes), "2");
  EXPECT_EQ(store.read("c.txt").path, second) << "a folder of that name in the first archive does not count";
  EXPECT_EQ(text(store.read("sub\\own.txt").bytes), "loose");

  EXPECT_FALSE(store.try_read("none"));
  try {
    store.read("No\\\\Such.File");
    FAIL();
  } catch (const std::runtime_error& error) {
    // The message shows the name as it was searched for: in lower case, with the two backslashes
    // turned into one slash.
    EXPECT_STREQ(error.what(), "asset not found: no/such.file");
  }
}

TEST_F(Reading, FilesCanBeReadPieceByPiece) {
  // 150,000 bytes make three chunks of up to 65,536 bytes, so reads have to cross chunk borders.
  std::string content(150'000, ' ');
  for (u64 i = 0; i < content.size(); ++i) content[i] = static_cast<char>('a' + i * i % 23);
  archive("a.hpi", {{"packed", bytes_of(content), packed_zlib}, {"stored", bytes_of(content)}});
  loose("loose", content);
  for (const char* name : {"packed", "stored", "loose"}) {
    const auto file = store.open(name);
    ASSERT_TRUE(file) << name;
    EXPECT_EQ(AssetStore::length(*file), content.size()) << name;
    EXPECT_EQ(AssetStore::archived(*file), name != std::string{"loose"});
    std::string read;
    // 65,536 is not a multiple of 1,777, so some pieces begin in one chunk and end in the next.
    std::vector<u8> piece(1'777);
    while (const u32 count = AssetStore::read(*file, piece)) {
      read.append(piece.begin(), piece.begin() + count);
      ASSERT_EQ(AssetStore::tell(*file), read.size()) << name;
    }
    EXPECT_TRUE(read == content) << name;

    piece.resize(10);
    // These go backwards from the end of the file. The ten bytes from 65,530 lie on both sides of
    // the first chunk border.
    for (const u32 position : {140'000u, 65'530u, 3u}) {
      EXPECT_GE(AssetStore::seek(*file, position), 0) << name;
      EXPECT_EQ(AssetStore::read(*file, piece), 10u) << name;
      EXPECT_EQ(text(piece), content.substr(position, 10)) << name << " from " << position;
    }
    EXPECT_GE(AssetStore::seek(*file, AssetStore::end_of_file), 0);
    EXPECT_EQ(AssetStore::read(*file, piece), 0u) << name;
    // Only five bytes are left here, which still counts as success, and just those five are
    // compared. Starting at the very end is a failure.
    EXPECT_TRUE(store.read_chunk(name, 149'995, piece));
    EXPECT_EQ(text(piece).substr(0, 5), content.substr(149'995)) << name;
    EXPECT_FALSE(store.read_chunk(name, 150'000, piece));
    EXPECT_EQ(text(*store.load_file_contents(name)), content) << name;
    EXPECT_EQ(store.file_size(name), content.size()) << name;
  }
  EXPECT_FALSE(store.open("none"));
  EXPECT_EQ(store.file_size("none"), 0u);
  EXPECT_FALSE(store.load_file_contents("none"));
}

TEST_F(Reading, ServesSeveralThreadsAtOnce) {
  std::vector<NewFile> files;
  for (u8 i = 0; i < 20; ++i) {
    // Every file is longer than one chunk and filled with its own number, so bytes mixed up
    // between threads would show. Odd numbers are packed, even ones stored.
    files.push_back({"sub/" + std::to_string(i), std::vector<u8>(100'000 + i, i), i % 2 ? packed_zlib : test::stored});
    loose("other/" + std::to_string(i), std::to_string(i));
  }
  archive("a.hpi", files);
  // The threads only count mismatches, and the sum is checked after all have been joined.
  std::atomic<int> wrong = 0;
  std::vector<std::thread> threads;
  for (int thread = 0; thread < 4; ++thread) {
    threads.emplace_back([&] {
      for (u8 i = 0; i < 20; ++i) {
        wrong += store.read("sub/" + std::to_string(i)).bytes != files[i].bytes;
        wrong += text(store.read("other/" + std::to_string(i)).bytes) != std::to_string(i);
      }
    });
  }
  for (std::thread& thread : threads) thread.join();
  EXPECT_EQ(wrong, 0);
}

TEST_F(Reading, TellsHowFarItIs) {
  loose("file", "0123456789abcdefghijklmno");
  std::vector<int> percents;
  // The lambda captures nothing, so it can be passed as a plain function; the list reaches it
  // through the context pointer.
  const auto bytes = store.load_with_progress(
      "file", [](void* list, u8 percent) { static_cast<std::vector<int>*>(list)->push_back(percent); }, &percents);
  EXPECT_EQ(text(bytes), "0123456789abcdefghijklmno");
  // Ten reports come for these 25 bytes, and the last is 90, not 100, though the whole file is
  // returned.
  EXPECT_THAT(percents, ElementsAre(9, 18, 27, 36, 45, 54, 63, 72, 81, 90));
  EXPECT_THROW(store.load_with_progress(
                   "No", [](void*, u8) {}, nullptr),
               std::runtime_error);
}

TEST_F(Reading, TellsWhichFileIsDamaged) {
  const std::vector<NewFile> files = {{"sub/long", std::vector<u8>(100'000, 7), packed_zlib}};
  auto bytes = test::write_archive(files);
  ++bytes[bytes.size() - 40];  // in the second chunk
  test::write_file(folder / "Broken.hpi", bytes);
  store.mount(folder / "Broken.hpi");
  // The byte position is left out of the expected text, so the end of the message is checked on
  // its own.
  const std::string expected = "HPI decompression error SQUASHERR_BADCHECKSUM (long, length 100000, at byte ";
  const auto file = store.open("sub/long");
  std::vector<u8> piece(65'536);
  // This also moves the file on to the damaged chunk, which the second of the reads below needs.
  EXPECT_EQ(AssetStore::read(*file, piece), 65'536u) << "the first chunk is sound";
  const std::function<void()> reads[] = {[&] { store.read("sub/long"); }, [&] { AssetStore::read(*file, piece); }};
  for (const auto& read : reads) {
    try {
      read();
      ADD_FAILURE();
    } catch (const std::runtime_error& error) {
      EXPECT_THAT(error.what(), HasSubstr(expected));
      EXPECT_THAT(error.what(), HasSubstr(" of Broken.hpi)"));
    }
  }
  // The same damage gives an empty result here instead of an exception.
  EXPECT_FALSE(store.load_file_contents("sub/long"));

  // One that has lost its end ends a piecewise read without an exception.
  archive("cut.hpi", {{"cut", std::vector<u8>(100'000, 7), packed_zlib}});
  // Cut only after mounting, so that the archive was whole when the store took it in and the loss
  // shows up while reading.
  fs::resize_file(folder / "cut.hpi", fs::file_size(folder / "cut.hpi") - 100);
  const auto cut = store.open("cut");
  EXPECT_EQ(AssetStore::read(*cut, piece), 65'536u);
  EXPECT_EQ(AssetStore::read(*cut, piece), AssetStore::read_failed);
}

TEST_F(Reading, ObserversHearWhatIsLookedUpAndFound) {
  archive("a.hpi", {{"packed", bytes_of("text"), packed_zlib}});
  loose("loose", "text");
  std::vector<std::string> heard;
  LookupObserver observer;
  // The store hands this pointer back in each call, so the list has to outlive the lookups.
  observer.context = &heard;
  observer.on_lookup = [](void* list, std::string_view name) {
    static_cast<std::vector<std::string>*>(list)->push_back("look up " + std::string{name});
  };
  observer.on_found = [](void* list, std::string_view name, const fs::path& path, bool from_archive) {
    static_cast<std::vector<std::string>*>(list)->push_back(
        "found " + std::string{name} + " in " + path.filename().string() + (from_archive ? " archive" : ""));
  };
  observer.on_loose_file = [](void* list, std::string_view name, const fs::path&) {
    static_cast<std::vector<std::string>*>(list)->push_back("loose " + std::string{name});
  };
  observer.on_missing = [](void* list, std::string_view name) {
    static_cast<std::vector<std::string>*>(list)->push_back("missing " + std::string{name});
  };
  store.observe_lookups(observer);

  store.read("Packed");
  store.read("loose");
  store.loose_file("loose");
  store.try_read("none");
  // Names arrive as the caller wrote them, with the capital P kept. A lookup is told before its
  // outcome, and a loose file that is read counts as found without the word archive.
  EXPECT_THAT(heard,
              ElementsAre("look up Packed", "found Packed in a.hpi archive", "look up loose", "found loose in loose",
                          "look up loose", "loose loose", "look up none", "missing none"));
  heard.clear();
  const auto file = store.open("packed");
  std::vector<u8> piece(1);
  // Four reads of one byte each must not repeat the report.
  while (AssetStore::read(*file, piece)) {
  }
  EXPECT_THAT(heard, ElementsAre("look up packed", "found packed in a.hpi archive")) << "once, at the first bytes";
}

}  // namespace
}  // namespace zq
