#include "support/archive-writer.h"

#include <zlib.h>

#include <algorithm>
#include <stdexcept>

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
  u32 record = 0;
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

void write_folder(ByteWriter& out, Node& folder) {
  folder.record = out.at();
  const u32 entries = folder.record + sizeof(DirectoryRecord);
  out.put(DirectoryRecord{static_cast<i32>(folder.children.size()), entries});
  out.bytes.resize(entries + folder.children.size() * sizeof(EntryRecord));
  for (std::size_t i = 0; i < folder.children.size(); ++i) {
    Node& child = folder.children[i];
    EntryRecord entry{.name = out.at(), .flags = child.file ? u8{0} : u8{1}};
    out.text(child.name);
    entry.record = child.record = out.at();
    if (child.file) {
      out.put(FileRecord{0, static_cast<u32>(child.file->bytes.size()), child.file->method});
    } else {
      write_folder(out, child);
    }
    out.patch(entries + i * sizeof(EntryRecord), entry);
  }
}

void write_data(ByteWriter& out, const Node& node) {
  for (const Node& child : node.children) write_data(out, child);
  if (!node.file) return;
  const NewFile& file = *node.file;
  out.patch(node.record, out.at());
  if (file.method == stored) return out.append(file.bytes);
  std::size_t length = out.bytes.size();
  out.bytes.resize(length + (file.bytes.size() + chunk_size - 1) / chunk_size * sizeof(u32));
  for (std::size_t at = 0; at < file.bytes.size(); at += chunk_size, length += sizeof(u32)) {
    const auto part = std::span{file.bytes}.subspan(at, std::min(chunk_size, file.bytes.size() - at));
    const auto chunk = write_chunk(part, file.method, file.scrambled);
    out.patch(length, static_cast<u32>(chunk.size()));
    out.append(chunk);
  }
}

std::vector<u8> pack(std::span<const u8> bytes, u8 method) {
  if (method == formats::sqsh::method_lz77) {
    return *formats::sqsh::encode_lz77(bytes, 2 * bytes.size() + 3).value;
  }
  uLongf size = compressBound(bytes.size());
  std::vector<u8> packed(size);
  if (compress(packed.data(), &size, bytes.data(), bytes.size()) != Z_OK) throw std::runtime_error("zlib refuses");
  packed.resize(size);
  return packed;
}

}  // namespace

std::vector<u8> write_chunk(std::span<const u8> bytes, u8 method, bool scrambled) {
  std::vector<u8> payload = pack(bytes, method);
  if (scrambled) formats::sqsh::encrypt_chunk(payload);
  formats::sqsh::ChunkHeader header;
  header.method = method;
  header.scrambled = scrambled;
  header.stored_length = static_cast<u32>(payload.size());
  header.decoded_length = static_cast<u32>(bytes.size());
  header.checksum = formats::sqsh::chunk_checksum(payload);
  ByteWriter out;
  out.put(header);
  out.append(payload);
  return std::move(out.bytes);
}

std::vector<u8> write_archive(std::span<const NewFile> files, u8 header_key) {
  Node root = tree_of(files);
  ByteWriter out;
  out.put(Header{.key = header_key, .root = sizeof(Header)});
  write_folder(out, root);
  out.patch(offsetof(Header, directory_size), out.at());
  write_data(out, root);
  scramble(std::span{out.bytes}.subspan(sizeof(Header)), sizeof(Header), hpi_archive_key(header_key));
  out.append(bytes_of(own_trailer));
  return std::move(out.bytes);
}

std::vector<u8> bytes_of(std::string_view text) { return {text.begin(), text.end()}; }

}  // namespace zq::test
