/*
 * Builds zip archives in memory, mostly with one number made wrong, and reads them through the
 * streaming reader. A source hook serves the bytes, the directory is read first, and its entries
 * are then unpacked whole or in steps. Most tests go through status_of, which reads the first
 * entry only, so an error that lies in a later entry must already be found with the directory. Zip
 * parts and the function that joins them come from zip-parts.h.
 */
#include "assets/zip/zip-stream.h"

#include <gmock/gmock.h>

#include <functional>

#include "support/archive-writer.h"
#include "zip-parts.h"

namespace zq::formats::zip {
namespace {

using detail::Zip64EndRecord, detail::Zip64Locator;
using test::bytes_of, test::Zip, test::zip_of, test::zip_part, test::ZipPart;

constexpr StreamLimits generous{1 << 30, 1000, 1 << 20, 1 << 30};

// The hooks keep a pointer to the vector, which must outlive them and stay in place.
SourceHooks source_of(std::vector<u8>& archive) {
  return {&archive, [](void* user, u64 offset, std::span<u8> output) {
            const auto& bytes = *static_cast<std::vector<u8>*>(user);
            // The offset is checked first because the subtraction would wrap for one beyond the
            // end.
            if (offset > bytes.size() || output.size() > bytes.size() - offset) return false;
            std::copy_n(bytes.begin() + static_cast<i64>(offset), output.size(), output.begin());
            return true;
          }};
}

// The status of reading the directory and then the first entry.
ZipStatus status_of(Zip zip, StreamDirectory& directory, std::vector<u8>& bytes,
                    const StreamLimits& limits = generous) {
  ZipError error;
  const SourceHooks source = source_of(zip.bytes);
  // The entry is read only after the directory has been accepted, so the status is that of the
  // first step that failed.
  if (read_stream_directory(source, zip.bytes.size(), limits, directory, error) && !directory.entries.empty()) {
    read_stream_entry(source, zip.bytes.size(), directory.entries[0], 1 << 20, bytes, error);
  }
  return error.status;
}

std::vector<u8> pattern(u64 size) {
  std::vector<u8> bytes(size);
  for (u64 i = 0; i < size; ++i) bytes[i] = static_cast<u8>(i * i / 100 + i / 7);
  return bytes;
}

TEST(ZipStream, NamesComeOutAsUtf8) {
  const std::vector<u8> unicode_path = [] {
    test::ByteWriter w;
    // The length counts one version byte, four of checksum and three of name. The checksum is that
    // of the stored name "?", so the same field on an entry called "!" is stale and must be
    // ignored.
    w.numbers<u16>({0x7075, 5 + 3});
    w.bytes_of({1});
    w.put(crc32_of(bytes_of("?")));
    w.bytes_of({0xE2, 0x82, 0xAC});
    return w.bytes;
  }();
  // Flag 0x0800 declares UTF-8, and a name that breaks the promise is refused. Without it, host 3
  // gets UTF-8 if the bytes are valid and code page 437 otherwise, while host 0 always gets the
  // code page: C3 BC becomes two box-drawing characters there.
  const struct {
    const char* stored;
    u16 flags;
    u8 host;
    std::vector<u8> extra;
    const char* name;  // null: not UTF-8
  } cases[] = {
      {"a\x81\xE1\xFF", 0, 0, {}, "a\u00FC\u00DF\u00A0"},
      {"\x81", 0x0800, 0, {}, nullptr},
      {"\xC3\xBC", 0x0800, 3, {}, "\u00FC"},
      {"\xC3\xBC", 0, 3, {}, "\u00FC"},
      {"\x81", 0, 3, {}, "\u00FC"},
      {"\xC3\xBC", 0, 0, {}, "\u251C\u255D"},
      {"?", 0, 3, unicode_path, "\u20AC"},
      {"!", 0, 3, unicode_path, "!"},
      {"a\\b", 0, 0, {}, "a/b"},
      {"a\\b", 0, 10, {}, "a/b"},
  };
  for (const auto& c : cases) {
    ZipPart part = zip_part(c.stored, bytes_of("text"));
    part.central.flags = part.local.flags = c.flags;
    part.central.host = c.host;
    part.central_extra = c.extra;
    StreamDirectory directory;
    std::vector<u8> bytes;
    const ZipStatus status = status_of(zip_of({part}), directory, bytes);
    EXPECT_EQ(status, c.name ? ZipStatus::ok : ZipStatus::not_utf8) << c.stored;
    // A refused directory has no entry to look at.
    if (!c.name) continue;
    EXPECT_EQ(directory.entries.at(0).name, c.name);
    EXPECT_EQ(recorded_name_of(directory.entries[0]), c.stored);
    EXPECT_EQ(bytes, bytes_of("text")) << "the local header has the stored name";
  }
}

TEST(ZipStream, KnowsWhatFilesWereOnUnix) {
  // The file type is in the upper octal digits: 012 is a link, 002 a character device, 001 a pipe
  // and 004 a folder, which is not special. The mode counts for hosts 3 and 19, but not for host
  // 0.
  const struct {
    u32 mode;
    u8 host;
    bool link, special;
  } cases[] = {{0100644, 3, false, false}, {0120777, 3, true, false},  {0120777, 0, false, false},
               {0020666, 19, false, true}, {0040755, 3, false, false}, {0010644, 3, false, true}};
  for (const auto& c : cases) {
    ZipPart part = zip_part("a", {});
    part.central.host = c.host;
    // The Unix mode takes the upper 16 bits of the attributes.
    part.central.external_attributes = c.mode << 16;
    StreamDirectory directory;
    std::vector<u8> bytes;
    EXPECT_EQ(status_of(zip_of({part}), directory, bytes), ZipStatus::ok);
    EXPECT_EQ(directory.entries.at(0).is_symbolic_link, c.link) << std::oct << c.mode;
    EXPECT_EQ(directory.entries[0].is_special_file, c.special) << std::oct << c.mode;
  }
}

// All numbers of a small archive in the 64-bit extension.
Zip wide_archive(const std::function<void(Zip64EndRecord&, Zip64Locator&)>& change = {}, bool locator = true) {
  ZipPart part = zip_part("file", pattern(300), true);
  test::ByteWriter extra;
  extra.numbers<u16>({1, 24});
  // Must be read before the narrow fields are overwritten below. The last number is the offset of
  // the local header, 0 for the first entry.
  extra.numbers<u64>({part.central.uncompressed_size, part.central.compressed_size, 0});
  part.central_extra = extra.bytes;
  part.local_extra = extra.bytes;
  part.local.compressed_size = part.local.uncompressed_size = -1u;
  // zip_of adds the entry's place to the offset. That place is 0 here, so -1u survives as the sign
  // to look in the extension.
  part.central.compressed_size = part.central.uncompressed_size = part.central.local_header_offset = -1u;
  // Built only to learn where directory and end lie. The extra records go behind the directory, so
  // those places hold for the final archive too.
  const Zip plain = zip_of({part});

  // 44 is the size of this record without its first 12 bytes, the signature and the size field
  // itself.
  Zip64EndRecord end{Zip64EndRecord::marker, 44, 45, 45, 0, 0, 1, 1, plain.end - plain.directory, plain.directory};
  // The wide end record is written first behind the directory, exactly where the plain archive had
  // its end.
  Zip64Locator place{Zip64Locator::marker, 0, plain.end, 1};
  if (change) change(end, place);
  test::ByteWriter before_end;
  before_end.put(end);
  if (locator) before_end.put(place);
  test::EndRecord narrow;
  narrow.entries = narrow.entries_here = 0xFFFE;  // one more makes it point elsewhere
  return zip_of({part}, narrow, before_end.bytes);
}

TEST(ZipStream, ReadsThe64BitExtension) {
  StreamDirectory directory;
  std::vector<u8> bytes;
  EXPECT_EQ(status_of(wide_archive(), directory, bytes), ZipStatus::ok);
  EXPECT_TRUE(directory.zip64);
  EXPECT_EQ(bytes, pattern(300));
  EXPECT_EQ(directory.uncompressed_size, 300u);

  // Each change spoils one number of an archive that is otherwise sound.
  const auto status = [&](auto change) { return status_of(wide_archive(change), directory, bytes); };
  EXPECT_EQ(status_of(wide_archive({}, false), directory, bytes), ZipStatus::bad_zip64);
  EXPECT_EQ(status([](auto& e, auto&) { ++e.signature; }), ZipStatus::bad_zip64);
  EXPECT_EQ(status([](auto& e, auto&) { e.size_after_this = 43; }), ZipStatus::bad_zip64);
  EXPECT_EQ(status([](auto& e, auto&) { e.size_after_this = 45; }), ZipStatus::bad_zip64);
  EXPECT_EQ(status([](auto& e, auto&) { ++e.directory_size; }), ZipStatus::bad_zip64);
  EXPECT_EQ(status([](auto&, auto& l) { ++l.end_offset; }), ZipStatus::bad_zip64);
  // An offset at the top of the 64-bit range would wrap if a record's size were added to it.
  EXPECT_EQ(status([](auto&, auto& l) { l.end_offset = -1; }), ZipStatus::bad_zip64);
  EXPECT_EQ(status([](auto&, auto& l) { l.disks = 2; }), ZipStatus::several_disks);
  // The first read filled this directory, so a failed one must clear what was there before.
  EXPECT_TRUE(directory.entries.empty());
}

TEST(ZipStream, SaysWhatDoesNotHold) {
  // The first entry takes 30 + 1 bytes of header and name plus its data; the second takes 30 + 1 +
  // 50 = 81.
  const ZipPart a = zip_part("a", pattern(3'000), true), b = zip_part("b", pattern(50));
  // The directory has two records of 46 + 1 bytes, 94 in all, so a limit of 93 is one short.
  // Taking 31 and the data's size from the second offset puts both entries at 0, and 100 more than
  // the true place lands inside the directory. Where local and central numbers are changed
  // together, the headers agree and only unpacking can notice.
  const struct {
    ZipStatus status;
    std::function<void(std::vector<ZipPart>&, StreamLimits&)> change;
  } cases[] = {
      {ZipStatus::ok, [](auto&, auto&) {}},
      {ZipStatus::archive_too_large, [](auto&, auto& l) { l.archive_size = 100; }},
      {ZipStatus::too_many_entries, [](auto&, auto& l) { l.entries = 1; }},
      {ZipStatus::directory_too_large, [](auto&, auto& l) { l.directory_size = 93; }},
      {ZipStatus::entry_too_large, [](auto&, auto& l) { l.entry_size = 2'999; }},
      {ZipStatus::duplicate_name, [](auto& p, auto&) { p[1].name = "a"; }},
      {ZipStatus::overlapping, [](auto& p, auto&) { p[1].central.local_header_offset = 0u - 31 - p[0].data.size(); }},
      {ZipStatus::overlapping, [](auto& p, auto&) { p[1].central.local_header_offset = -1u; }},
      {ZipStatus::overlapping, [](auto& p, auto&) { p[1].central.local_header_offset = 100; }},
      {ZipStatus::wrong_size, [](auto& p, auto&) { p[1].central.compressed_size = 49; }},
      {ZipStatus::encrypted, [](auto& p, auto&) { p[1].central.flags = 1; }},
      {ZipStatus::unknown_method, [](auto& p, auto&) { p[1].central.method = 12; }},
      {ZipStatus::bad_local_header, [](auto& p, auto&) { p[0].local.uncompressed_size = 7; }},
      {ZipStatus::bad_zip64, [](auto& p, auto&) { p[0].local.uncompressed_size = -1u; }},
      {ZipStatus::wrong_crc, [](auto& p, auto&) { p[0].local.crc32 = p[0].central.crc32 = 7; }},
      {ZipStatus::bad_deflate, [](auto& p, auto&) { p[0].data[0] = 0xFF; }},
      {ZipStatus::wrong_size, [](auto& p, auto&) { p[0].local.uncompressed_size = --p[0].central.uncompressed_size; }},
      {ZipStatus::wrong_size, [](auto& p, auto&) { p[0].local.compressed_size = --p[0].central.compressed_size; }},
  };
  for (const auto& c : cases) {
    // Fresh copies, as the change may alter both parts and limits.
    std::vector<ZipPart> parts{a, b};
    StreamLimits limits = generous;
    c.change(parts, limits);
    StreamDirectory directory;
    std::vector<u8> bytes;
    EXPECT_STREQ(zip_status_message(status_of(zip_of(parts), directory, bytes, limits)), zip_status_message(c.status))
        << &c - cases;
    // A failure must not leave half an entry in the output, not even when only the checksum is
    // wrong at the end.
    EXPECT_EQ(bytes.empty(), c.status != ZipStatus::ok) << &c - cases;
  }
}

TEST(ZipStream, UnpacksInSteps) {
  const auto text = pattern(1 << 20);
  Zip zip = zip_of({zip_part("stored", text), zip_part("deflated", text, true)});
  const SourceHooks source = source_of(zip.bytes);
  StreamDirectory directory;
  ZipError error;
  ASSERT_TRUE(read_stream_directory(source, zip.bytes.size(), generous, directory, error));
  for (const StreamEntry& entry : directory.entries) {
    std::vector<u8> bytes;
    const SinkHooks sink{&bytes, [](void* user, std::span<const u8> more) {
                           auto& all = *static_cast<std::vector<u8>*>(user);
                           all.insert(all.end(), more.begin(), more.end());
                           return true;
                         }};
    EntryStream stream;
    ASSERT_TRUE(stream.open(source, zip.bytes.size(), entry, error));
    int steps = 0;
    // Counts the steps that leave something to do. The stored megabyte takes 16 of 65,536 bytes,
    // and one further call reports the end.
    for (u64 read = 0; stream.step(sink, 65'536, error) == EntryStream::Outcome::more; ++steps) {
      // The budget limits the packed bytes taken in, not the bytes given out.
      EXPECT_LE(stream.input_done() - read, 65'536u);
      read = stream.input_done();
    }
    EXPECT_EQ(error.status, ZipStatus::ok);
    EXPECT_EQ(bytes, text) << entry.name;
    EXPECT_EQ(stream.output_done(), text.size());
    // The number of steps is fixed for the stored entry only, since the other depends on how well
    // it packs.
    EXPECT_TRUE(steps == 16 || entry.name != "stored") << steps;
    EXPECT_EQ(stream.step(sink, 1, error), EntryStream::Outcome::done) << "again";

    // The same object can be opened again after it has finished.
    ASSERT_TRUE(stream.open(source, zip.bytes.size(), entry, error));
    // A budget of 0 still takes one byte, so a caller that passes it makes progress.
    EXPECT_EQ(stream.step({}, 0, error), EntryStream::Outcome::more);
    EXPECT_EQ(stream.input_done(), 1u);
    // A sink that returns false stops the entry, and the error names the writing, not the archive.
    const SinkHooks full{nullptr, [](void*, std::span<const u8>) { return false; }};
    EXPECT_EQ(stream.step(full, 65'536, error), EntryStream::Outcome::failed);
    EXPECT_EQ(error.status, ZipStatus::write_failed);
    stream = {};
    EXPECT_EQ(stream.step(full, 65'536, error), EntryStream::Outcome::failed) << "nothing is open";
  }
}

}  // namespace
}  // namespace zq::formats::zip
