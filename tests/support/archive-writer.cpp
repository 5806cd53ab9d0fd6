#include "support/archive-writer.h"

#include <zlib.h>

#include <algorithm>
#include <atomic>
#include <future>
#include <map>
#include <stdexcept>
#include <thread>
#include <tuple>

#include "assets/archive/hpi-archive.h"
#include "assets/archive/hpi-layout.h"
#include "assets/archive/lz77.h"
#include "support/byte-writer.h"

namespace zq::test {
namespace {

using namespace formats::hpi;

struct Node {
  std::string name;
  const NewFile* file = nullptr;  // none: a folder
  std::vector<Node> children = {};
};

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
    for (std::size_t slash; (slash = name.find('/')) != name.npos; name.erase(0, slash + 1)) {
      folder = &folder_in(*folder, name.substr(0, slash));
    }
    folder->children.push_back({.name = name, .file = &file});
  }
  return root;
}

// Notes where the record of each file lies.
void write_folder(ByteWriter& out, const Node& folder, std::span<const NewFile> files, std::vector<u32>& records) {
  const u32 entries = out.at() + sizeof(DirectoryRecord);
  out.put(DirectoryRecord{static_cast<i32>(folder.children.size()), entries});
  out.bytes.resize(entries + folder.children.size() * sizeof(EntryRecord));
  for (std::size_t i = 0; i < folder.children.size(); ++i) {
    const Node& child = folder.children[i];
    EntryRecord entry{.name = out.at(), .flags = child.file ? u8{0} : u8{1}};
    out.text(child.name);
    entry.record = out.at();
    if (child.file) {
      records[static_cast<std::size_t>(child.file - files.data())] = entry.record;
      out.put(FileRecord{0, static_cast<u32>(child.file->bytes.size()), child.file->method});
    } else {
      write_folder(out, child, files, records);
    }
    out.patch(entries + i * sizeof(EntryRecord), entry);
  }
}

std::vector<u8> pack(std::span<const u8> bytes, u8 method) {
  if (method == formats::sqsh::method_lz77) {
    return *formats::sqsh::encode_lz77(bytes, 2 * bytes.size() + 3).value;
  }
  uLongf size = compressBound(bytes.size());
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
  out.bytes.resize((file.bytes.size() + chunk_size - 1) / chunk_size * sizeof(u32));
  for (std::size_t at = 0, length = 0; at < file.bytes.size(); at += chunk_size, length += sizeof(u32)) {
    const auto part = std::span{file.bytes}.subspan(at, std::min(chunk_size, file.bytes.size() - at));
    const auto chunk = write_chunk(part, file.method, file.scrambled);
    out.patch(length, static_cast<u32>(chunk.size()));
    out.append(chunk);
  }
  return std::move(out.bytes);
}

std::vector<std::vector<u8>> pack_files(const std::vector<const NewFile*>& files) {
  std::vector<std::vector<u8>> packed(files.size());
  std::atomic<std::size_t> next = 0;
  std::vector<std::future<void>> workers(std::clamp(std::thread::hardware_concurrency(), 1u, 8u));
  for (auto& worker : workers) {
    worker = std::async(std::launch::async, [&] {
      for (std::size_t i; (i = next++) < files.size();) packed[i] = pack_file(*files[i]);
    });
  }
  for (auto& worker : workers) worker.get();
  return packed;
}

// Files that are the same in all but their names share their bytes.
struct Contents {
  std::vector<const NewFile*> different;
  std::vector<std::size_t> of_file;  // its place in `different`

  explicit Contents(std::span<const NewFile> files) {
    std::map<std::tuple<std::string_view, u8, bool>, std::size_t> known;
    for (const NewFile& file : files) {
      const std::string_view bytes{reinterpret_cast<const char*>(file.bytes.data()), file.bytes.size()};
      const auto [content, added] = known.emplace(std::tuple{bytes, file.method, file.scrambled}, different.size());
      if (added) different.push_back(&file);
      of_file.push_back(content->second);
    }
  }
};

}  // namespace

std::vector<u8> write_chunk(std::span<const u8> bytes, u8 method, bool scrambled) {
  return formats::sqsh::write_chunk(pack(bytes, method), method, scrambled, static_cast<u32>(bytes.size()));
}

std::vector<u8> write_archive(std::span<const NewFile> files, u8 header_key) {
  ByteWriter out;
  std::vector<u32> records(files.size());
  out.put(Header{.key = header_key, .root = sizeof(Header)});
  write_folder(out, tree_of(files), files, records);
  out.patch(offsetof(Header, directory_size), out.at());
  const Contents contents{files};
  std::vector<u32> places;
  for (const auto& packed : pack_files(contents.different)) {
    places.push_back(out.at());
    out.append(packed);
  }
  for (std::size_t i = 0; i < files.size(); ++i) {
    out.patch(records[i] + offsetof(FileRecord, data), places[contents.of_file[i]]);
  }
  scramble(std::span{out.bytes}.subspan(sizeof(Header)), sizeof(Header), hpi_archive_key(header_key));
  out.append(bytes_of(own_trailer));
  return std::move(out.bytes);
}

std::vector<u8> bytes_of(std::string_view text) { return {text.begin(), text.end()}; }

}  // namespace zq::test
