/*
 * Builds a whole HAPI archive in memory from a set of named files. archive_file numbers the files
 * in the order of iteration, finds those with equal bytes, and packs each distinct one on one of
 * four threads. Only then does it write the header and the folder tree, whose records need the
 * packing results, and after them the data, filling in the offsets as they become known. A nonzero
 * key scrambles all but the header, and a plain trailer closes the archive.
 */
#include "archive-file.h"

#include <zlib.h>

#include <algorithm>
#include <array>
#include <future>
#include <stdexcept>
#include <string_view>
#include <utility>
#include <vector>

namespace fixture {
namespace {

constexpr std::size_t chunk_bytes = 65536, ring = 4096;
constexpr std::string_view trailer = "Zaqmire independent content archive.";

// Copies name places in a ring of the last 4,096 bytes, whose place 0 ends the stream and so begins no copy.
Bytes pack_lz77(const std::uint8_t* data, std::size_t size) {
  Bytes out;
  // Earlier positions by the hash of the two bytes found there, oldest first in each list.
  std::array<std::vector<std::uint32_t>, 4096> places;
  std::size_t flags = 0;
  int bit = 8;
  // Items go in groups of eight behind a flag byte, lowest bit first; a set bit means a copy, a
  // clear one a plain byte. flags is an index because out may move as it grows.
  auto item = [&](bool copy) {
    if (bit == 8) flags = out.size(), out.push_back(0), bit = 0;
    out[flags] = static_cast<std::uint8_t>(out[flags] | (copy ? 1 << bit : 0));
    ++bit;
  };
  // Reads data[i + 1], so i must not be the last byte. Different pairs can share a slot, which is
  // why the search compares the bytes themselves.
  auto slot = [&](std::size_t i) { return (data[i] * 33u ^ data[i + 1] * 129u) & 4095u; };
  for (std::size_t i = 0; i < size;) {
    std::size_t best = 0, from = 0;
    if (i + 2 < size) {
      const auto& list = places[slot(i)];
      // Tries the newest 24 positions at most, and ends at the first that is too far back, as the
      // rest are older still. The limit of 4,079 leaves room for a full copy of 17 within the
      // ring.
      for (std::size_t k = list.size(), tries = 0; k-- > 0 && tries < 24 && i - list[k] < ring - 17; ++tries) {
        const std::size_t j = list[k];
        // Byte j lies at ring place (j + 1) % 4096, so j = 4095 would get place 0, the end mark.
        if ((j + 1) % ring == 0) continue;
        std::size_t length = 0;
        while (length < 17 && i + length < size && data[j + length] == data[i + length]) ++length;
        if (length > best) best = length, from = j;
      }
    }
    const std::size_t step = best >= 2 ? best : 1;
    item(best >= 2);
    if (best >= 2) {
      // Twelve bits of place above four of length less 2, which is why lengths run from 2 to 17.
      // Five bytes from position 9 give 10 << 4 | 3 = 163, stored as 163, 0.
      const std::size_t token = ((from + 1) % ring) << 4 | (best - 2);
      out.push_back(static_cast<std::uint8_t>(token)), out.push_back(static_cast<std::uint8_t>(token >> 8));
    } else {
      out.push_back(data[i]);
    }
    // Positions inside a copy are listed too, so later matches can begin there.
    for (const std::size_t end = i + step; i < end; ++i)
      if (i + 1 < size) places[slot(i)].push_back(static_cast<std::uint32_t>(i));
  }
  // The end mark is a copy with a token of zero. Empty input therefore still packs to three bytes:
  // 1, 0, 0.
  item(true);
  out.push_back(0), out.push_back(0);
  return out;
}

Bytes pack_zlib(const std::uint8_t* data, std::size_t size) {
  uLongf length = compressBound(static_cast<uLong>(size));
  Bytes out(length);
  if (compress2(out.data(), &length, data, static_cast<uLong>(size), 4) != Z_OK)
    throw std::runtime_error("zlib refuses a chunk");
  out.resize(length);
  return out;
}

Bytes pack_chunk(const std::uint8_t* data, std::size_t size, int method, bool scrambled) {
  Bytes payload = method == 1 ? pack_lz77(data, size) : pack_zlib(data, size);
  // Uses the low byte of the position within this chunk's payload: 0x10 at position 3 becomes
  // (0x10 ^ 3) + 3 = 0x16. A reader subtracts first, then applies the XOR.
  if (scrambled)
    for (std::size_t i = 0; i < payload.size(); ++i)
      payload[i] =
          static_cast<std::uint8_t>((payload[i] ^ static_cast<std::uint8_t>(i)) + static_cast<std::uint8_t>(i));
  // Summed after scrambling, so it covers the bytes as stored.
  std::uint32_t sum = 0;
  for (const std::uint8_t byte : payload) sum += byte;
  ByteWriter out;
  out.text("SQSH"), out.u8(2), out.u8(static_cast<std::uint32_t>(method)), out.u8(scrambled);
  out.u32(static_cast<std::uint32_t>(payload.size())), out.u32(static_cast<std::uint32_t>(size)), out.u32(sum);
  out.bytes(payload);
  return std::move(out.data);
}

struct Packed {
  Bytes data;
  bool chunked = false;
};

// Every kind of entry occurs: short files are stored, texts take the ring coder, the rest zlib; every third is
// scrambled.
Packed pack_entry(const std::string& path, const Bytes& file, std::size_t number) {
  if (file.size() < 512) return {file, false};
  const bool text =
      path.ends_with(".tdf") || path.ends_with(".fbi") || path.ends_with(".gui") || path.ends_with(".ota");
  // The sizes of all packed chunks come before the first chunk. A file of 150,000 bytes makes
  // chunks of 65,536, 65,536 and 18,928, with a table of 12 bytes.
  ByteWriter table;
  Bytes chunks;
  for (std::size_t at = 0; at < file.size(); at += chunk_bytes) {
    const Bytes chunk =
        pack_chunk(file.data() + at, std::min(chunk_bytes, file.size() - at), text ? 1 : 2, number % 3 == 0);
    table.u32(static_cast<std::uint32_t>(chunk.size()));
    chunks.insert(chunks.end(), chunk.begin(), chunk.end());
  }
  table.bytes(chunks);
  return {std::move(table.data), true};
}

struct Folder {
  std::map<std::string, Folder> folders;
  std::map<std::string, std::size_t> files;  // name and number of the entry
};

struct Entry {
  std::uint32_t size = 0, record = 0;
  std::size_t twin = 0;  // the first entry with the same bytes, often itself
  Packed packed;
  std::uint32_t place = 0;
};

// Each entry takes 9 bytes: offset of the name, offset of its record, and a folder flag. All of
// them are reserved up front, so they stay together while names and inner folders are appended
// behind. Offsets count from the start of the archive.
void write_folder(ByteWriter& out, const Folder& folder, std::vector<Entry>& entries) {
  const std::size_t record = out.size();
  out.u32(static_cast<std::uint32_t>(folder.folders.size() + folder.files.size())), out.u32(0);
  out.set_u32(record + 4, out.size());
  std::size_t entry = out.size();
  out.zeros((folder.folders.size() + folder.files.size()) * 9);
  auto begin_entry = [&](const std::string& name, bool is_folder) {
    out.set_u32(entry, out.size());
    out.name(name);
    out.set_u32(entry + 4, out.size());
    out.data[entry + 8] = is_folder;
    entry += 9;
  };
  for (const auto& [name, inner] : folder.folders) begin_entry(name, true), write_folder(out, inner, entries);
  for (const auto& [name, number] : folder.files) {
    begin_entry(name, false);
    // Remembers where the record is, because its first field, the place of the data, is still
    // unknown; archive_file fills it in later.
    entries[number].record = out.size();
    out.u32(0), out.u32(entries[number].size), out.u8(entries[entries[number].twin].packed.chunked ? 2 : 0);
  }
}

}  // namespace

Bytes archive_file(const Files& files, std::uint8_t key) {
  Folder root;
  std::vector<Entry> entries(files.size());
  std::vector<std::future<void>> work;
  std::size_t number = 0;
  std::map<std::string_view, std::size_t> seen;
  for (const auto& [path, data] : files) {
    const std::string_view bytes(reinterpret_cast<const char*>(data.data()), data.size());
    // emplace keeps the number already there, so duplicates point to the first file with these
    // bytes. The keys are views into files, not copies.
    entries[number].twin = seen.emplace(bytes, number).first->second;
    Folder* folder = &root;
    std::size_t start = 0;
    for (std::size_t slash; (slash = path.find('/', start)) != std::string::npos; start = slash + 1)
      folder = &folder->folders[path.substr(start, slash - start)];
    folder->files[path.substr(start)] = number;
    entries[number].size = static_cast<std::uint32_t>(data.size());
    ++number;
  }
  constexpr std::size_t workers = 4;
  // Each worker packs the entries whose number leaves its own remainder by 4 and writes to no
  // others, so no lock is needed. Duplicates are skipped.
  for (std::size_t worker = 0; worker < workers; ++worker)
    work.push_back(std::async(std::launch::async, [&, worker] {
      std::size_t i = 0;
      for (const auto& [path, data] : files) {
        if (i % workers == worker && entries[i].twin == i) entries[i].packed = pack_entry(path, data, i);
        ++i;
      }
    }));
  // get() also rethrows what a worker threw. It has to come before write_folder, which reads
  // packed.chunked.
  for (auto& part : work) part.get();

  ByteWriter out;
  out.text("HAPI"), out.u32(0x00010000), out.u32(0), out.u32(key), out.u32(20);
  write_folder(out, root, entries);
  out.set_u32(8, out.size());
  for (std::size_t i = 0; i < entries.size(); ++i) {
    Entry& entry = entries[i];
    if (entry.twin == i) {
      entry.place = out.size();
      out.bytes(entry.packed.data);
    }
    // A twin never has a higher number than its entry, so its place is already set here.
    out.set_u32(entry.record, entries[entry.twin].place);
  }
  if (key != 0) {
    // Inverted here and again in the loop, so the mask is the key rotated left by two bits,
    // combined with the low byte of the offset. Key 1 gives 4, and the byte at offset 20 is
    // changed by 20 ^ 4 = 16. The first 20 bytes, which hold the key, stay readable.
    const auto turned = static_cast<std::uint8_t>(~static_cast<std::uint8_t>(key << 2 | key >> 6));
    for (std::size_t i = 20; i < out.data.size(); ++i)
      out.data[i] =
          static_cast<std::uint8_t>(out.data[i] ^ static_cast<std::uint8_t>(i) ^ static_cast<std::uint8_t>(~turned));
  }
  out.text(trailer);
  return std::move(out.data);
}

}  // namespace fixture
