/*
 * Opens an HPI archive, finds files by path and reads them whole or in part. Opening checks header
 * and trailer, unscrambles the directory and turns it into a list of nodes with an index of names;
 * after that only the source is used under a lock, so several threads can read at once. Plain
 * files come straight from State::read(), which unscrambles by position. Packed files go through
 * ChunkReader, which walks the table of chunk lengths, decodes chunk by chunk and can spread a
 * long file over threads. Failures come back as a DecodeError with the place in the archive.
 */
#include "assets/archive/hpi-archive.h"

#include <algorithm>
#include <array>
#include <future>
#include <new>
#include <stdexcept>

#include "assets/archive/chunk.h"
#include "assets/archive/hpi-directory.h"
#include "assets/archive/hpi-layout.h"
#include "assets/archive/name-index.h"
#include "base/little-endian.h"
#include "base/threads.h"

namespace zq {

using base::bytes::DecodeCode;
using base::bytes::Decoded;
using base::bytes::DecodeError;
using namespace formats::hpi;

namespace {

// Sizes come from the archive itself, so these limits are checked before memory is taken for them.
constexpr u64 largest_directory = 256 << 20;
constexpr u64 largest_file = 512 << 20;
constexpr u64 largest_stored_chunk = 1 << 20;
constexpr u64 part_size = 16 * chunk_size;  // of a long file, for one thread
// 4 bytes in the table of lengths and 19 of header make 23.
constexpr u64 smallest_stored_chunk = sizeof(u32) + sizeof(formats::sqsh::ChunkHeader);  // with its length

// Rounds up: size 0 needs no chunk, one full chunk needs 1, and a single byte more needs 2.
u64 chunks_of(u64 size) { return (size + chunk_size - 1) / chunk_size; }

bool known_trailer(std::string_view trailer) { return trailer == own_trailer || trailer.starts_with(makers_trailer); }

}  // namespace

// Lives behind a pointer, so a ChunkReader can keep a reference to it while the archive object
// itself is moved.
struct HpiArchive::State {
  std::unique_ptr<ArchiveSource> source;
  u64 length = 0;
  u8 key = 0;
  std::vector<ArchiveNode> nodes;
  NameIndex names;
  base::threads::Mutex mutex;  // for `source`

  // Unscrambled. Answers how much there was.
  u64 read(u64 position, std::span<u8> output) {
    u64 count = 0;
    {
      // The lock covers only the source. Unscrambling works on the caller's own buffer and can run
      // in several threads at once.
      const std::lock_guard lock{mutex};
      count = source->read_at(position, output);
    }
    // The position goes into the unscrambling, so a read may begin anywhere. Only the bytes that
    // were really read are touched.
    scramble(output.first(count), position, key);
    return count;
  }

  std::optional<DecodeError> load();
  bool is_file(u32 node) const { return node < nodes.size() && !nodes[node].directory(); }
};

std::optional<DecodeError> HpiArchive::State::load() {
  std::array<u8, sizeof(Header)> start;
  if (read(0, start) < start.size() || base::load<u32>(start.data()) != marker) {
    return DecodeError{DecodeCode::bad_signature, 0, "invalid HPI marker"};
  }
  const auto header = base::load<Header>(start.data());
  if (header.version != version) return DecodeError{DecodeCode::unsupported_version, 4, "unsupported HPI version"};

  // An archive shorter than the trailer reports offset 0 instead of a wrapped difference.
  const u64 trailer_at = length < trailer_size ? 0 : length - trailer_size;
  std::string trailer(trailer_size, '\0');
  if (length < trailer_size || read(trailer_at, {reinterpret_cast<u8*>(trailer.data()), trailer_size}) < trailer_size ||
      !known_trailer(trailer)) {
    return DecodeError{DecodeCode::bad_signature, trailer_at, "HPI archive has no copyright trailer"};
  }

  // The directory size counts from the start of the archive and so includes the header.
  if (header.directory_size < sizeof(Header) || header.directory_size > length) {
    return DecodeError{DecodeCode::out_of_range, 8, "invalid HPI directory bounds"};
  }
  if (header.directory_size > largest_directory) {
    return DecodeError{DecodeCode::over_limit, 8, "HPI directory exceeds the 256 MiB safety limit"};
  }
  std::vector<u8> block(header.directory_size);
  const u64 count = read(0, block);
  if (count < block.size()) return DecodeError{DecodeCode::truncated, count, "truncated HPI directory"};
  // The key may be set only now: header, trailer and directory block went through read() above,
  // which would have unscrambled them with it.
  key = hpi_archive_key(static_cast<u8>(header.key));
  // The header is stored plain, so unscrambling begins behind it, with the position that those
  // bytes have in the archive.
  scramble(std::span{block}.subspan(sizeof(Header)), sizeof(Header), key);

  if (header.root < sizeof(Header)) {
    return DecodeError{DecodeCode::out_of_range, 16, "HPI root directory overlaps the header"};
  }
  auto directory = load_directory(block, header.root);
  if (!directory) return directory.error;
  // The index is built from the nodes, so they have to be in place first.
  nodes = std::move(*directory.value);
  names = NameIndex{nodes};
  return {};
}

// Defined here, where State is complete, as the pointer must be able to delete it.
HpiArchive::HpiArchive(std::unique_ptr<State> state) : state_{std::move(state)} {}
HpiArchive::HpiArchive(HpiArchive&&) noexcept = default;
HpiArchive& HpiArchive::operator=(HpiArchive&&) noexcept = default;
HpiArchive::~HpiArchive() = default;

Decoded<HpiArchive> HpiArchive::open(std::unique_ptr<ArchiveSource> source) {
  if (!source) return DecodeError{DecodeCode::not_found, 0, "no HPI archive source"};
  auto state = std::make_unique<State>();
  // The size has to be asked before the source is moved away.
  state->length = source->size();
  state->source = std::move(source);
  if (const auto error = state->load()) return *error;
  return HpiArchive{std::move(state)};
}

Decoded<HpiArchive> HpiArchive::open(std::vector<u8> bytes) {
  return open(std::make_unique<ArchiveBuffer>(std::move(bytes)));
}

std::span<const ArchiveNode> HpiArchive::nodes() const { return state_->nodes; }

// Walks the tree from node 0 and lists files only, with their full path. One string serves as the
// path for the whole walk: each node appends its name, and the old length is restored afterwards.
// For file b in directory a it grows to "a/", then "a/b", and shrinks back the same way.
std::vector<ArchiveEntry> HpiArchive::entries() const {
  std::vector<ArchiveEntry> entries;
  std::string path;
  const auto list = [&](const auto& self, const ArchiveNode& directory) -> void {
    for (const ArchiveNode& node : nodes().subspan(directory.first_child, directory.child_count)) {
      const u64 length = path.size();
      path += node.name;
      if (node.directory()) {
        // A directory without a name at the top must not give its files a leading slash.
        if (!path.empty()) path += '/';
        self(self, node);
      } else {
        entries.push_back({path, node.size});
      }
      path.resize(length);
    }
  };
  list(list, nodes()[0]);
  return entries;
}

std::optional<u32> HpiArchive::lookup(std::string_view path) const {
  const auto directory = lookup_directory(path);
  if (!directory) return {};
  // Without a separator find_last_of() gives npos, and npos + 1 is 0, so the whole path is taken
  // as the name.
  return state_->names.find(state_->nodes, *directory, path.substr(path.find_last_of("/\\") + 1));
}

// Follows every part that ends in a slash or backslash and ignores what comes after the last one:
// "a/b/c" gives the directory a/b, and "c" alone gives the root. A part that is missing or is a
// file gives nothing.
std::optional<u32> HpiArchive::lookup_directory(std::string_view path) const {
  u32 directory = 0;
  for (u64 end; (end = path.find_first_of("/\\")) != path.npos; path.remove_prefix(end + 1)) {
    const auto child = state_->names.find(state_->nodes, directory, path.substr(0, end));
    if (!child || !nodes()[*child].directory()) return {};
    directory = *child;
  }
  return directory;
}

// Decodes a packed file from any place on.
class HpiArchive::ChunkReader {
 public:
  // The position starts at the table of lengths, so open() has to come before any read; it fills
  // the table and moves on to the first chunk.
  ChunkReader(State& archive, const ArchiveNode& node)
      : archive_{archive}, lengths_(chunks_of(node.size)), position_{node.data_offset} {}

  // The lengths of all chunks stand in front of them.
  std::optional<DecodeError> open() {
    const std::span table{reinterpret_cast<u8*>(lengths_.data()), lengths_.size() * sizeof(u32)};
    if (archive_.read(position_, table) < table.size()) {
      return DecodeError{DecodeCode::truncated, position_, "HPI chunk size table lies past the end of the archive"};
    }
    position_ += table.size();
    return {};
  }

  // Ranges must follow one another.
  std::optional<DecodeError> read(u64 start, std::span<u8> output) {
    while (!output.empty()) {
      // Chunks can only be found by adding up the lengths before them, and this walk never goes
      // back, hence the rule about the order of ranges. If chunks held 100 bytes, 120 bytes from
      // 250 on would take 50 from the end of chunk 2 and then 70 from chunk 3.
      for (; chunk_ < start / chunk_size; ++chunk_) position_ += lengths_[chunk_];
      const u64 skipped = start % chunk_size;
      const u64 count = std::min<u64>(output.size(), chunk_size - skipped);
      // A full chunk is decoded straight into the output. For a part of one the window gives the
      // decoder room for a whole chunk, and the wanted piece is copied out.
      if (count == chunk_size) {
        if (auto error = decode(output.first(count), count)) return error;
      } else {
        window_.resize(chunk_size);
        if (auto error = decode(window_, skipped + count)) return error;
        std::copy_n(&window_[skipped], count, output.begin());
      }
      start += count;
      output = output.subspan(count);
    }
    return {};
  }

  // The same with a thread for each part, since every chunk is packed by itself.
  std::optional<DecodeError> read_parts(u64 start, std::span<u8> output) const {
    const auto read_part = [&](u64 at) {
      // Each part works on a copy with its own place and buffers; only the archive is shared.
      // Parts begin at multiples of `part_size`, so with a start on a chunk border no chunk is
      // decoded twice.
      ChunkReader reader{*this};
      return reader.read(start + at, output.subspan(at, std::min(part_size, output.size() - at)));
    };
    std::vector<std::future<std::optional<DecodeError>>> others;
    for (u64 at = part_size; at < output.size(); at += part_size) others.push_back(std::async(read_part, at));
    // The calling thread does the first part itself.
    std::optional<DecodeError> first = read_part(0);
    // Every future is waited for, even after an error, since the parts write into `output`. The
    // error kept is that of the earliest part.
    for (auto& other : others)
      if (auto error = other.get(); !first) first = error;
    return first;
  }

 private:
  // Only the first `used` bytes are looked at afterwards.
  std::optional<DecodeError> decode(std::span<u8> output, u64 used) {
    const u32 length = lengths_[chunk_];
    if (length > largest_stored_chunk) {
      return DecodeError{DecodeCode::over_limit, position_, "stored HPI chunk exceeds the 1 MiB safety limit"};
    }
    // The buffer only grows and is used again for the next chunk, so the span has to be cut to
    // this chunk's length.
    if (stored_.size() < length) stored_.resize(length);
    const auto chunk = std::span{stored_}.first(length);
    if (archive_.read(position_, chunk) < length) {
      return DecodeError{DecodeCode::truncated, position_, "HPI chunk lies past the end of the archive"};
    }
    const SquashStatus status = unsquash_archive_block(output, chunk);
    if (status != SquashStatus::ok) {
      return DecodeError{DecodeCode::malformed, position_, squash_status_name(status), static_cast<u16>(status)};
    }
    // A chunk may hold less than its share; the rest is zeros.
    const auto header = base::load<formats::sqsh::ChunkHeader>(chunk.data());
    // The window may still hold the chunk before, so the gap has to be cleared: with 100 bytes
    // used and 60 decoded, the last 40 become zeros. Reading the header after decoding is fine, as
    // only the payload is unscrambled in place.
    if (header.decoded_length < used) std::ranges::fill(output.first(used).subspan(header.decoded_length), 0);
    return {};
  }

  State& archive_;
  std::vector<u32> lengths_;
  u64 chunk_ = 0;
  u64 position_;  // of `chunk_` in the archive
  std::vector<u8> stored_;
  std::vector<u8> window_;
};

Decoded<std::vector<u8>> HpiArchive::read(std::string_view path) const {
  const auto node = lookup(path);
  if (!node || nodes()[*node].directory()) return DecodeError{DecodeCode::not_found, 0, "HPI entry not found"};
  return read_node(*node);
}

Decoded<std::vector<u8>> HpiArchive::read_node(u32 index) const {
  if (!state_->is_file(index)) return DecodeError{DecodeCode::out_of_range, 0, "HPI node is not a file"};
  const ArchiveNode& node = nodes()[index];
  if (node.size > largest_file) {
    return DecodeError{DecodeCode::over_limit, node.data_offset, "HPI entry exceeds the entry size limit"};
  }
  // The least room that the file must take in the archive: a packed one of 3 chunks needs 3 * 23 =
  // 69 bytes. This refuses a size that the archive cannot back before memory is reserved.
  const u64 least = node.compression ? smallest_stored_chunk * chunks_of(node.size) : node.size;
  // The offset is compared first so that the subtraction cannot wrap.
  if (node.data_offset > state_->length || least > state_->length - node.data_offset) {
    return DecodeError{DecodeCode::truncated, node.data_offset, "HPI entry lies past the end of the archive"};
  }

  std::vector<u8> bytes;
  try {
    // Reserving once means that the steps below never move the bytes already decoded.
    bytes.reserve(node.size);
    if (node.compression) {
      ChunkReader reader{*state_, node};
      if (const auto error = reader.open()) return *error;
      // Step by step: a damaged file touches little more memory than it can fill, and short ones stay in the cache.
      const bool is_long = node.size >= 2 * part_size;
      const u64 step = is_long ? 4 * part_size : chunk_size;
      while (bytes.size() < node.size) {
        const u64 start = bytes.size();
        bytes.resize(std::min<u64>(start + step, node.size));
        const auto output = std::span{bytes}.subspan(start);
        if (const auto error = is_long ? reader.read_parts(start, output) : reader.read(start, output)) return *error;
      }
    } else {
      bytes.resize(node.size);
      // Shrinks to what was really read, so that the check below notices a source that ended
      // early.
      bytes.resize(state_->read(node.data_offset, bytes));
    }
  } catch (const std::bad_alloc&) {
    return DecodeError{DecodeCode::over_limit, node.data_offset, "HPI entry is larger than memory allows"};
  }
  if (bytes.size() < node.size) {
    return DecodeError{DecodeCode::truncated, node.data_offset + bytes.size(), "truncated HPI entry"};
  }
  return bytes;
}

// Answers how many bytes were written: 0 from the end of the file on or for an empty output, and
// fewer than asked where the file ends first.
Decoded<u32> HpiArchive::read_node_range(u32 index, u32 start, std::span<u8> output) const {
  if (!state_->is_file(index)) return DecodeError{DecodeCode::out_of_range, 0, "HPI node is not a file"};
  const ArchiveNode& node = nodes()[index];
  if (start >= node.size || output.empty()) return 0;
  const auto wanted = output.first(std::min<u64>(output.size(), node.size - start));
  // Added in 64 bits, as offset and start together may exceed 32.
  if (!node.compression) return static_cast<u32>(state_->read(u64{node.data_offset} + start, wanted));

  // A new reader for each call keeps nothing between calls, so ranges may be asked for in any
  // order; the price is reading the table of lengths again.
  ChunkReader reader{*state_, node};
  if (const auto error = reader.open()) return *error;
  if (const auto error = reader.read(start, wanted)) return *error;
  return static_cast<u32>(wanted.size());
}

}  // namespace zq
