/*
 * Builds an archive in memory: a header, the tree of folders, then the contents of the files.
 * Records are written before the places of their contents are known, so write_folder notes where
 * each record lies and write_archive patches it once the contents are laid down. Contents finds
 * the files that can share their bytes, and pack_files packs each different one on several threads
 * without changing their order. All offsets count from the start of the archive. Scrambling comes
 * after the last patch, since patches write plain numbers.
 */
#include "support/archive-writer.h"

#include <zlib.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <future>
#include <map>
#include <stdexcept>
#include <thread>
#include <tuple>

#include "support/byte-writer.h"

namespace zq::test {
namespace {

constexpr std::size_t chunk_size = 65536;  // of a file, before it is packed
// The header is "HAPI" and four numbers of 4 bytes; an entry is two such numbers and a byte that
// marks folders.
constexpr std::size_t header_size = 20, entry_size = 9;

struct Node {
  std::string name;
  const NewFile* file = nullptr;  // none: a folder
  std::vector<Node> children = {};
};

// Searches from the newest child back, so files listed folder by folder find theirs soon. A file
// of the same name does not count as the folder. The reference holds until the parent gets another
// child.
Node& folder_in(Node& parent, const std::string& name) {
  const auto known = std::find_if(parent.children.rbegin(), parent.children.rend(),
                                  [&](const Node& child) { return !child.file && child.name == name; });
  return known != parent.children.rend() ? *known : parent.children.emplace_back(Node{.name = name});
}

Node tree_of(std::span<const NewFile> files) {
  Node root;
  for (const NewFile& file : files) {
    Node* folder = &root;
    std::string name = file.path;
    // "a/b/c.txt" enters folder a, then b inside it, and leaves "c.txt" as the name. `folder`
    // stays valid because each step adds only to the children of the folder it points to.
    for (std::size_t slash; (slash = name.find('/')) != name.npos; name.erase(0, slash + 1)) {
      folder = &folder_in(*folder, name.substr(0, slash));
    }
    folder->children.push_back({.name = name, .file = &file});
  }
  return root;
}

// Notes where the record of each file lies.
void write_folder(ByteWriter& out, const Node& folder, std::span<const NewFile> files, std::vector<u32>& records) {
  // The entries follow these two numbers, hence the 8: a root folder at 20 has its entries at 28.
  out.numbers({static_cast<i64>(folder.children.size()), out.at() + 8});
  std::size_t entry = out.at();
  // Reserves the whole table, so that entries stay side by side while names, records and
  // subfolders are added behind it. Entries are kept as offsets because the vector may move as it
  // grows.
  out.bytes.resize(entry + folder.children.size() * entry_size);
  for (const Node& child : folder.children) {
    out.patch(entry, out.at());
    out.text(child.name);
    out.patch(entry + 4, out.at());
    // Both values are u8, so the patch writes one byte and leaves the next entry alone.
    out.patch(entry + 8, child.file ? u8{0} : u8{1});
    entry += entry_size;
    if (child.file) {
      // The distance from the start of `files` is the file's index. This needs the very span from
      // which the tree was made.
      records[static_cast<std::size_t>(child.file - files.data())] = out.at();
      // The 0 holds the place of the contents until write_archive patches it.
      out.numbers({0, static_cast<i64>(child.file->bytes.size())});
      out.put(child.file->method);
    } else {
      write_folder(out, child, files, records);
    }
  }
}

// The game's own coder: eight items behind a byte that tells bytes from copies. A copy names its place in a ring of the
// last 4,096 bytes that is written from place 1 on; place 0 ends the stream.
struct RingCoder {
  // A copy's length is stored less 2 in four bits, so it runs from 2 to 17. `tries` bounds the
  // search where a pair of bytes is frequent.
  static constexpr std::size_t ring = 4096, longest = 17, tries = 24;
  std::span<const u8> bytes;
  std::vector<u8> out = {};
  std::size_t flags = 0;                           // where they are
  u32 items = 8;                                   // that they tell of
  std::array<std::vector<u32>, 4096> places = {};  // where two bytes like these have been

  void begin(bool copy) {
    // Starting with eight items makes the first call open a flag byte. Call this before adding the
    // item's own bytes, or the flag byte would land behind them.
    if (items == 8) flags = out.size(), items = 0, out.push_back(0);
    out[flags] = static_cast<u8>(out[flags] | (copy ? 1u << items : 0u));
    ++items;
  }
  void copy(std::size_t from, std::size_t length) {
    begin(true);
    // Twelve bits of place above four of length, low byte first. Five bytes from offset 0 give
    // place 1 and 3, so 0x0013, written as 13 00.
    const std::size_t token = (from + 1) % ring << 4 | (length - 2);
    out.push_back(static_cast<u8>(token)), out.push_back(static_cast<u8>(token >> 8));
  }
  // Needs a byte after `at`. Different pairs can fall into the same list, so a hit still has to be
  // compared.
  std::vector<u32>& like(std::size_t at) { return places[(bytes[at] * 33u ^ bytes[at + 1] * 129u) % places.size()]; }
  // The earlier run may reach into the bytes being matched: in "aaaaaa", offset 1 matches offset 0
  // for five bytes.
  std::size_t same(std::size_t earlier, std::size_t at) const {
    std::size_t length = 0;
    while (length < longest && at + length < bytes.size() && bytes[earlier + length] == bytes[at + length]) ++length;
    return length;
  }
  std::vector<u8> run() {
    for (std::size_t at = 0, next = 0; at < bytes.size(); at = next) {
      std::size_t length = 1, from = 0;
      if (at + 1 < bytes.size()) {
        const std::vector<u32>& known = like(at);
        for (std::size_t i = known.size(), left = tries; i > 0 && left > 0; --left) {
          const std::size_t earlier = known[--i];
          // Places stand in rising order and are tried newest first, so all that remain are even
          // farther away. The margin of 17 keeps the source of a copy clear of the ring places
          // that the copy itself fills.
          if (at - earlier > ring - longest) break;
          // An offset such as 4095 would get place 0, which ends the stream, so no copy starts
          // there. Of equally long matches the nearest wins.
          if ((earlier + 1) % ring != 0 && same(earlier, at) > length) from = earlier, length = same(earlier, at);
        }
      }
      if (length > 1) {
        copy(from, length);
      } else {
        begin(false), out.push_back(bytes[at]);
      }
      // Every offset that the item covers is recorded, so later copies can also start inside it.
      // The last byte has no pair and is left out.
      for (next = at + length; at < next; ++at)
        if (at + 1 < bytes.size()) like(at).push_back(static_cast<u32>(at));
    }
    begin(true), out.push_back(0), out.push_back(0);
    // Moves the member out, so a coder serves for one run.
    return std::move(out);
  }
};

std::vector<u8> pack(std::span<const u8> bytes, u8 method) {
  if (method == packed_lz77) return RingCoder{bytes}.run();
  uLongf size = compressBound(bytes.size());
  // Room for the worst case; compress2 then sets `size` to what it used.
  std::vector<u8> packed(size);
  constexpr int quick = 4;  // half the time for a few bytes more
  if (compress2(packed.data(), &size, bytes.data(), bytes.size(), quick) != Z_OK)
    throw std::runtime_error("zlib refuses");
  packed.resize(size);
  return packed;
}

// A file's bytes as they stand in the archive: as they are, or the lengths of its chunks and then the chunks.
std::vector<u8> pack_file(const NewFile& file) {
  if (file.method == stored) return file.bytes;
  ByteWriter out;
  // One length for each chunk, rounded up: 65,537 bytes make two chunks and a table of 8 bytes. An
  // empty file has neither table nor chunks.
  out.bytes.resize((file.bytes.size() + chunk_size - 1) / chunk_size * sizeof(u32));
  for (std::size_t at = 0, length = 0; at < file.bytes.size(); at += chunk_size, length += sizeof(u32)) {
    const auto part = std::span{file.bytes}.subspan(at, std::min(chunk_size, file.bytes.size() - at));
    const auto chunk = write_chunk(part, file.method, file.scrambled);
    out.patch(length, static_cast<u32>(chunk.size()));
    out.append(chunk);
  }
  return std::move(out.bytes);
}

// The workers draw indices from one counter and each result goes to its own element, so no lock is
// needed and the order stays that of `files`. The clamp also covers a hardware_concurrency of 0,
// which means unknown.
std::vector<std::vector<u8>> pack_files(const std::vector<const NewFile*>& files) {
  std::vector<std::vector<u8>> packed(files.size());
  std::atomic<std::size_t> next = 0;
  std::vector<std::future<void>> workers(std::clamp(std::thread::hardware_concurrency(), 1u, 8u));
  for (auto& worker : workers) {
    worker = std::async(std::launch::async, [&] {
      for (std::size_t i; (i = next++) < files.size();) packed[i] = pack_file(*files[i]);
    });
  }
  // get also passes on what a worker threw.
  for (auto& worker : workers) worker.get();
  return packed;
}

// Files that are the same in all but their names share their bytes.
struct Contents {
  std::vector<const NewFile*> different;
  std::vector<std::size_t> of_file;  // its place in `different`

  explicit Contents(std::span<const NewFile> files) {
    // Method and scrambling belong to the key because they change the packed bytes. The views
    // point into the files, which must stay in place meanwhile.
    std::map<std::tuple<std::string_view, u8, bool>, std::size_t> known;
    for (const NewFile& file : files) {
      const std::string_view bytes{reinterpret_cast<const char*>(file.bytes.data()), file.bytes.size()};
      // The size is the index that a new content will get. Files with contents A, B, A give two
      // different ones and the places 0, 1, 0.
      const auto [content, added] = known.emplace(std::tuple{bytes, file.method, file.scrambled}, different.size());
      if (added) different.push_back(&file);
      of_file.push_back(content->second);
    }
  }
};

}  // namespace

std::vector<u8> write_chunk(std::span<const u8> bytes, u8 method, bool scrambled) {
  std::vector<u8> packed = pack(bytes, method);
  u32 sum = 0;
  for (std::size_t i = 0; i < packed.size(); ++i) {
    // Byte 0x10 at index 3 becomes 0x13 by the XOR and 0x16 by the addition. The sum is taken
    // after this step, over the bytes as they are stored.
    if (scrambled) packed[i] = static_cast<u8>((packed[i] ^ (i & 255)) + i);
    sum += packed[i];
  }
  ByteWriter out;
  out.append(bytes_of("SQSH"));
  out.bytes_of({2, method, scrambled});
  out.numbers({static_cast<i64>(packed.size()), static_cast<i64>(bytes.size()), sum});
  out.append(packed);
  return std::move(out.bytes);
}

std::vector<u8> write_archive(std::span<const NewFile> files, u8 header_key) {
  ByteWriter out;
  std::vector<u32> records(files.size());
  out.append(bytes_of("HAPI"));
  out.numbers({0x10000, 0, header_key, header_size});
  write_folder(out, tree_of(files), files, records);
  // Fills in the second number of the header, 0 until now: where the folders end, counted from the
  // archive's start.
  out.patch(8, out.at());
  const Contents contents{files};
  std::vector<u32> places;
  for (const auto& packed : pack_files(contents.different)) {
    places.push_back(out.at());
    out.append(packed);
  }
  for (std::size_t i = 0; i < files.size(); ++i) out.patch(records[i], places[contents.of_file[i]]);
  if (header_key != 0 && header_key != 255) {
    // Turns the key left by two bits; the excess above eight bits drops out in the cast below. Key
    // 0x41 gives 0x105, so the byte at 20 is XORed with 0x11. The header stays plain, with the key
    // in it.
    const u32 mask = header_key << 2 | header_key >> 6;
    for (std::size_t i = header_size; i < out.bytes.size(); ++i) out.bytes[i] ^= static_cast<u8>(i ^ mask);
  }
  // Added after the scrambling, so it stays readable.
  out.append(bytes_of("Zaqmire independent content archive."));
  return std::move(out.bytes);
}

std::vector<u8> bytes_of(std::string_view text) { return {text.begin(), text.end()}; }

}  // namespace zq::test
