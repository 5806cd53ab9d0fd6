/*
 * Checks the zip reader and writer from both sides: archives pass between them and cmake's tar
 * command, and archives built in memory are damaged a field or two at a time. Reading takes two
 * steps: read_directory fills a CentralDirectory, then read_entry unpacks one Entry of it from the
 * same bytes. Failures land in a ZipError, whose status, offset or name the tests compare, and
 * output left over from an earlier success must not survive a failed call.
 */
#include "assets/zip/zip.h"

#include <gmock/gmock.h>

#include <functional>

#include "base/little-endian.h"
#include "support/archive-writer.h"
#include "support/command.h"
#include "support/places.h"
#include "zip-parts.h"

namespace zq::formats::zip {
namespace {

using test::bytes_of, test::zip_of, test::zip_part, test::ZipPart;

// The values climb ever faster and wrap at 256, so the bytes repeat enough to be packed without
// being all alike: places 0 to 9 hold 0, places 10 to 14 hold 1, and place 160 gives 256, which is
// stored as 0.
std::vector<u8> pattern(u64 size) {
  std::vector<u8> bytes(size);
  for (u64 i = 0; i < size; ++i) bytes[i] = static_cast<u8>(i * i / 100);
  return bytes;
}

TEST(Zip, AgreesWithAnotherProgram) {
  test::TemporaryFolder folder;
  const auto text = pattern(100'000);
  std::filesystem::create_directories(folder / "a/sub");
  test::write_file(folder / "a/sub/packed", text);
  test::write_file(folder / "a/empty", {});
  const std::string in = "cd '" + folder.path().string() + "' && ";
  std::string log;
  ASSERT_TRUE(test::run(in + "cmake -E tar cf theirs.zip --format=zip a", &log)) << log;
  const auto theirs = test::read_file(folder / "theirs.zip");
  CentralDirectory directory;
  ZipError error;
  ASSERT_TRUE(read_directory(theirs, directory, error)) << zip_status_message(error.status);
  std::vector<u8> bytes;
  const Entry* packed = find_entry(directory, "a/sub/packed");
  ASSERT_TRUE(packed);
  // The smaller size proves that the other program packed the file, so the comparison below tests
  // unpacking and not just a copy.
  EXPECT_LT(packed->compressed_size, text.size());
  ASSERT_TRUE(read_entry(theirs, *packed, bytes, error)) << zip_status_message(error.status);
  EXPECT_EQ(bytes, text);
  EXPECT_TRUE(read_entry(theirs, *find_entry(directory, "a/empty"), bytes, error));
  // Folders have entries of their own, whose names end in a slash, and the lookup heeds upper and
  // lower case.
  EXPECT_TRUE(find_entry(directory, "a/sub/")->is_directory);
  EXPECT_FALSE(find_entry(directory, "A/empty"));

  // No entry names b/sub/, so the other program has to make that folder from the path of the file.
  // The bytes C3 BC are one letter in UTF-8, which is why the command below sets a UTF-8 locale.
  const NewEntry entries[] = {{"b/", {}}, {"b/sub/copy", text}, {"\xC3\xBC", text}};
  ASSERT_TRUE(write_archive(entries, bytes, error));
  test::write_file(folder / "ours.zip", bytes);
  ASSERT_TRUE(test::run(in + "LC_ALL=C.UTF-8 cmake -E tar xf ours.zip", &log)) << log;
  EXPECT_EQ(test::read_file(folder / "b/sub/copy"), text);
}

TEST(Zip, WritesTheSimplestForm) {
  std::vector<u8> archive;
  ZipError error;
  ASSERT_TRUE(write_archive({}, archive, error));
  // Without entries only the end record remains, which takes 22 bytes when it has no comment.
  EXPECT_EQ(archive.size(), 22u);
  const auto abc = bytes_of("abc");
  const NewEntry one[] = {{"a.txt", abc}};
  ASSERT_TRUE(write_archive(one, archive, error));
  // A local header of 30 bytes, the name of 5 and the data of 3 make 38; the central record of 46
  // and the name again make 51; with the end record of 22 that is 111. Three bytes are thus stored
  // as they are, with no extra fields.
  EXPECT_EQ(archive.size(), 111u);
  // The local header is at the front of the archive, with its flags at offset 6 and the checksum
  // of the data at 14.
  EXPECT_EQ(base::load<u32>(archive.data() + 14), 0x352441C2u);
  EXPECT_EQ(base::load<u16>(archive.data() + 6), 0);
  const NewEntry umlaut[] = {{"\xC3\xBC", abc}};
  ASSERT_TRUE(write_archive(umlaut, archive, error));
  // Bit 11 marks a name as UTF-8. The plain name above had to do without it.
  EXPECT_EQ(base::load<u16>(archive.data() + 6), 0x0800);

  const std::string long_name(513, 'a');
  // The name is that of the entry at fault, and it is empty when the number of entries is. The 257
  // default entries also have empty and repeated names, so the count must be judged before the
  // names.
  const struct {
    std::vector<NewEntry> entries;
    ZipStatus status;
    std::string name;
  } refused[] = {
      {std::vector<NewEntry>(257), ZipStatus::too_many_entries, ""},
      {{{"a", {}}, {long_name, {}}}, ZipStatus::name_too_long, long_name},
      {{{"../a", {}}}, ZipStatus::unsafe_name, "../a"},
      {{{"a", {}}, {"a", {}}}, ZipStatus::duplicate_name, "a"},
      {{{"d/", abc}}, ZipStatus::wrong_size, "d/"},
  };
  for (const auto& c : refused) {
    EXPECT_FALSE(write_archive(c.entries, archive, error));
    EXPECT_EQ(error.status, c.status) << zip_status_message(error.status);
    EXPECT_EQ(error.name, c.name);
    // The first refused call finds the umlaut archive still in the vector, so being empty means
    // that a failure clears older output.
    EXPECT_TRUE(archive.empty());
  }
}

TEST(Zip, KnowsSafeNames) {
  using namespace std::string_view_literals;
  // These come close to a refused name: three dots are not a parent folder, COM0 and lpt10 are not
  // device names, and the colon in ab:c does not follow a single first letter.
  for (const auto name :
       {"a", "dir/", "a/b.c", "...", "a..b", "con/x", "console", "COM0", "com", "c", "lpt10", "ab:c"}) {
    EXPECT_TRUE(name_is_safe(name)) << name;
  }
  // The suffix keeps the length of each literal, without which the name with a zero byte would end
  // after its first letter. Device names are refused in either case and with an ending, spaces or
  // dots behind them.
  for (const auto name : {""sv, "/"sv, "/a"sv, "c:a"sv, "Z:"sv, "a\\b"sv, "a\0b"sv, "a/../b"sv, "./a"sv, "a//b"sv,
                          "a//"sv, ".."sv, "dir/nul.txt"sv, "con"sv, "Aux "sv, "lpt3.log"sv, "COM1/"sv, "prn . .x"sv}) {
    EXPECT_FALSE(name_is_safe(name)) << name;
  }
}

// What is wrong with an archive of one packed file, whose name is "file".
TEST(Zip, SaysWhatDoesNotHold) {
  // These stand for offsets that are known only once the archive is built. A fault in the local
  // header is reported at 0, because the only entry starts the archive.
  constexpr u64 at_end = 1, at_record = 2, at_header = 3;
  // A change to the local header alone breaks its match with the central record. To reach the
  // checks on the data, the last cases change both alike, as with the checksum 7. Flag 8 is the
  // exception that may pass: it lets the local checksum and size be 0, and the central record
  // counts. A value with all bits set, 0xFFFF or -1u, is the mark of zip64.
  const struct {
    ZipStatus status;
    u64 place;
    std::function<void(ZipPart&, test::EndRecord&)> change;
  } cases[] = {
      {ZipStatus::ok, 0, [](auto&, auto&) {}},
      {ZipStatus::ok, 0, [](auto& p, auto&) { p.local.flags = 8, p.local.crc32 = p.local.compressed_size = 0; }},
      {ZipStatus::needs_zip64, at_end, [](auto&, auto& e) { e.disk = 0xFFFF; }},
      {ZipStatus::several_disks, at_end, [](auto&, auto& e) { e.directory_disk = 1; }},
      {ZipStatus::several_disks, at_end, [](auto&, auto& e) { e.entries = 1; }},
      {ZipStatus::too_many_entries, at_end, [](auto&, auto& e) { e.entries = e.entries_here = 256; }},
      {ZipStatus::past_the_end, at_end, [](auto&, auto& e) { e.directory_offset = 1; }},
      {ZipStatus::past_the_end, at_record, [](auto&, auto& e) { e.directory_size = -1u; }},
      {ZipStatus::past_the_end, at_record, [](auto& p, auto&) { p.central.comment_length = 1; }},
      {ZipStatus::bad_central_record, at_record, [](auto& p, auto&) { ++p.central.signature; }},
      {ZipStatus::needs_zip64, at_record, [](auto& p, auto&) { p.central.compressed_size = -1u; }},
      {ZipStatus::several_disks, at_record, [](auto& p, auto&) { p.central.disk = 1; }},
      {ZipStatus::encrypted, at_record, [](auto& p, auto&) { p.central.flags = 0x2000; }},
      {ZipStatus::unknown_method, at_record, [](auto& p, auto&) { p.central.method = 9; }},
      {ZipStatus::name_too_long, at_record, [](auto& p, auto&) { p.name = std::string(513, 'a'); }},
      {ZipStatus::unsafe_name, at_record, [](auto& p, auto&) { p.name = "a\\b"; }},
      {ZipStatus::entry_too_large, at_record, [](auto& p, auto&) { p.central.uncompressed_size = (1 << 30) + 1; }},
      {ZipStatus::wrong_size, at_record, [](auto& p, auto&) { p.central.compressed_size = 1; }},
      {ZipStatus::wrong_size, at_record, [](auto& p, auto&) { p.name = "folder/"; }},
      {ZipStatus::bad_local_header, at_header, [](auto& p, auto&) { ++p.local.signature; }},
      {ZipStatus::bad_local_header, at_header, [](auto& p, auto&) { p.local.method = 0; }},
      {ZipStatus::bad_local_header, at_header, [](auto& p, auto&) { p.local.crc32 = 0; }},
      {ZipStatus::encrypted, at_header, [](auto& p, auto&) { p.local.flags = 1; }},
      {ZipStatus::needs_zip64, at_header, [](auto& p, auto&) { p.local.compressed_size = -1u; }},
      {ZipStatus::wrong_crc, at_header, [](auto& p, auto&) { p.local.crc32 = p.central.crc32 = 7; }},
      {ZipStatus::bad_deflate, at_header, [](auto& p, auto&) { p.data[0] = 0xFF; }},
      {ZipStatus::wrong_size, at_header,
       [](auto& p, auto&) { p.local.uncompressed_size = --p.central.uncompressed_size; }},
      {ZipStatus::wrong_size, at_header, [](auto& p, auto&) { p.local.compressed_size = --p.central.compressed_size; }},
  };
  for (const auto& c : cases) {
    // Part and end record are made anew for each case, so changes do not add up.
    ZipPart part = zip_part("file", pattern(5'000), true);
    test::EndRecord end;
    c.change(part, end);
    const auto zip = zip_of({part}, end);
    CentralDirectory directory;
    ZipError error;
    std::vector<u8> bytes;
    // The second call is reached only if the first succeeds, so entries[0] exists when it is used.
    const bool read =
        read_directory(zip.bytes, directory, error) && read_entry(zip.bytes, directory.entries[0], bytes, error);
    const auto number = &c - cases;
    EXPECT_EQ(read, c.status == ZipStatus::ok) << number;
    EXPECT_STREQ(zip_status_message(error.status), zip_status_message(c.status)) << number;
    EXPECT_EQ(error.offset, c.place == at_end ? zip.end : c.place == at_record ? zip.directory : 0) << number;
    EXPECT_EQ(bytes, read ? pattern(5'000) : std::vector<u8>{}) << number;
  }
}

TEST(Zip, FindsTheEndBeforeItsCommentOnly) {
  auto zip = zip_of({zip_part("A", {}), zip_part("a", {})});
  zip.bytes.resize(zip.bytes.size() + 10, 'c');
  CentralDirectory directory;
  ZipError error;
  // Offset 20 of the end record holds the low byte of the comment length. The comment has to reach
  // exactly to the end: with 9 one byte is left over, with 10 none. The good length comes last, so
  // its two entries remain for the check below.
  for (const u8 length : {9, 10}) {
    zip.bytes[zip.end + 20] = length;
    EXPECT_EQ(read_directory(zip.bytes, directory, error), length == 10);
  }
  EXPECT_EQ(directory.entries.size(), 2u);
  EXPECT_FALSE(read_directory(zip_of({zip_part("a", {}), zip_part("a", {})}).bytes, directory, error));
  EXPECT_EQ(error.status, ZipStatus::duplicate_name);
  EXPECT_TRUE(directory.entries.empty());
  // One byte less than the smallest end record.
  EXPECT_FALSE(read_directory(std::vector<u8>(21), directory, error));
  EXPECT_STREQ(zip_status_message(ZipStatus{24}), "unknown zip status");
}

}  // namespace
}  // namespace zq::formats::zip
