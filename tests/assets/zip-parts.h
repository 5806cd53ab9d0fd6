// Zip parts: archives put together record by record, so that any of them can lie.
#pragma once

#include <zlib.h>

#include <string>
#include <vector>

#include "assets/zip/zip-records.h"
#include "support/byte-writer.h"

namespace zq::test {

using formats::zip::detail::CentralRecord;
using formats::zip::detail::EndRecord;
using formats::zip::detail::LocalHeader;

// Both headers are kept apart so that a test can make one contradict the other. Name and extra
// lengths are filled in later by zip_of; sizes, method and checksum stay as set here.
struct ZipPart {
  std::string name;
  std::vector<u8> data;  // as stored
  LocalHeader local;
  CentralRecord central;
  std::vector<u8> local_extra = {}, central_extra = {};
};

inline ZipPart zip_part(std::string name, std::vector<u8> bytes, bool deflated = false) {
  ZipPart part{std::move(name), bytes, {}, {}};
  if (deflated) {
    z_stream stream{};
    // Negative window bits give a bare deflate stream without zlib's header and trailer, which is
    // how zip entries hold it.
    deflateInit2(&stream, 6, Z_DEFLATED, -15, 8, Z_DEFAULT_STRATEGY);
    // With room for the worst case, a single call with Z_FINISH completes the stream, and the
    // surplus is cut off afterwards.
    part.data.resize(deflateBound(&stream, bytes.size()));
    stream.next_in = bytes.data();
    stream.avail_in = static_cast<uInt>(bytes.size());
    stream.next_out = part.data.data();
    stream.avail_out = static_cast<uInt>(part.data.size());
    deflate(&stream, Z_FINISH);
    part.data.resize(stream.total_out);
    deflateEnd(&stream);
  }
  part.local.method = part.central.method = deflated ? 8 : 0;
  // Taken over the unpacked bytes, also when the data is deflated.
  part.local.crc32 = part.central.crc32 = formats::zip::crc32_of(bytes);
  part.local.compressed_size = part.central.compressed_size = static_cast<u32>(part.data.size());
  part.local.uncompressed_size = part.central.uncompressed_size = static_cast<u32>(bytes.size());
  return part;
}

struct Zip {
  std::vector<u8> bytes;
  u32 directory = 0;  // where it begins
  u32 end = 0;
};

// `before_end` stands between directory and end record.
inline Zip zip_of(std::vector<ZipPart> parts, EndRecord end = {}, const std::vector<u8>& before_end = {}) {
  ByteWriter out;
  for (ZipPart& part : parts) {
    // Added to what the test has set, so 0 gives the true place and -1u the byte before it. The
    // parts were passed by value, so the caller's stay as they were.
    part.central.local_header_offset += out.at();
    part.local.name_length = part.central.name_length = static_cast<u16>(part.name.size());
    part.local.extra_length = static_cast<u16>(part.local_extra.size());
    part.central.extra_length = static_cast<u16>(part.central_extra.size());
    out.put(part.local);
    out.append(std::span{reinterpret_cast<const u8*>(part.name.data()), part.name.size()});
    out.append(part.local_extra);
    out.append(part.data);
  }
  Zip zip;
  zip.directory = out.at();
  for (const ZipPart& part : parts) {
    out.put(part.central);
    out.append(std::span{reinterpret_cast<const u8*>(part.name.data()), part.name.size()});
    out.append(part.central_extra);
  }
  // The end record works the same way: its fields hold offsets from the truth. 0xFFFE entries and
  // one part give 0xFFFF.
  end.directory_offset += zip.directory;
  end.directory_size += out.at() - zip.directory;
  end.entries_here = static_cast<u16>(end.entries_here + parts.size());
  end.entries = static_cast<u16>(end.entries + parts.size());
  // Comes after the directory has been measured, so it is not counted in the directory's size.
  out.append(before_end);
  zip.end = out.at();
  out.put(end);
  zip.bytes = std::move(out.bytes);
  return zip;
}

}  // namespace zq::test
