/*
 * Encodes a movie in two passes, because every picture shares four code trees that must be known
 * before the first bit is written. Pictures turns frames into tree and name pairs while counting
 * uses; put_trees then builds the codes, and put_frame writes the pairs with them. smacker_movie
 * joins each frame from palette, sound and picture data, and puts the tables of sizes and types
 * ahead of the trees and frames. Sound carries its own trees in each compressed chunk.
 */
#include "files/smacker-writer.h"

#include <algorithm>
#include <cstring>
#include <functional>
#include <initializer_list>
#include <queue>
#include <stdexcept>
#include <utility>

namespace fixture {
namespace {

using Bytes = std::vector<std::uint8_t>;
using std::uint32_t;
using std::uint64_t;
using std::uint8_t;

void put_u32(Bytes& out, uint32_t value) {
  for (int i = 0; i < 4; ++i) out.push_back(static_cast<uint8_t>(value >> (8 * i)));
}
void append(Bytes& out, const Bytes& more) { out.insert(out.end(), more.begin(), more.end()); }
void fill_to_4(Bytes& out) { out.resize((out.size() + 3) / 4 * 4); }

class Bits {  // lowest bit first
 public:
  // Bits fill each byte from the bottom: put(6, 3) on an empty stream gives the byte 6, and a
  // following put(1, 1) sets bit 3 and makes it 14.
  void put(uint64_t value, int count) {
    for (int i = 0; i < count; ++i) {
      // Zero means that the last byte is full or that there is none yet.
      if (used_ == 0) bytes_.push_back(0);
      bytes_.back() = static_cast<uint8_t>(bytes_.back() | (value >> i & 1) << used_);
      used_ = (used_ + 1) % 8;
    }
  }
  Bytes take() { return std::move(bytes_); }

 private:
  Bytes bytes_;
  int used_ = 0;  // bits of the last byte
};

// The shortest codes for symbols that are used so often.
class Codes {
 public:
  // Huffman's method: the two least used nodes are joined until one is left. Uses of 5, 2 and 1
  // give symbol 0 a code of one bit and the other two codes of two bits. Unused symbols get no
  // node. If only one symbol is used, its code has length 0 and put writes nothing for it.
  explicit Codes(const std::vector<uint32_t>& uses) : codes_(uses.size()) {
    using Entry = std::pair<uint64_t, int>;  // uses and node; the lower node breaks ties, so that files repeat
    std::priority_queue<Entry, std::vector<Entry>, std::greater<>> open;
    for (uint32_t symbol = 0; symbol < uses.size(); ++symbol) {
      if (!uses[symbol]) continue;
      open.emplace(uses[symbol], static_cast<int>(nodes_.size()));
      nodes_.push_back({-1, -1, symbol});
    }
    while (open.size() > 1) {
      const Entry left = open.top();
      open.pop();
      const Entry right = open.top();
      open.pop();
      open.emplace(left.first + right.first, static_cast<int>(nodes_.size()));
      nodes_.push_back({left.second, right.second, 0});
    }
    if (!nodes_.empty()) assign(root(), 0, 0);
  }

  bool empty() const { return nodes_.empty(); }
  uint32_t size() const { return static_cast<uint32_t>(nodes_.size()); }
  void put(Bits& out, uint32_t symbol) const { out.put(codes_[symbol].bits, codes_[symbol].length); }

  template <class Leaf>
  void put_tree(Bits& out, const Leaf& leaf) const {
    put_node(out, root(), leaf);
  }

 private:
  struct Node {
    int left, right;  // -1: a leaf
    uint32_t symbol;
  };
  struct Code {
    uint64_t bits = 0;
    int length = 0;
  };

  // A parent is appended after its children, so the root is the last node. There must be at least
  // one node.
  int root() const { return static_cast<int>(nodes_.size()) - 1; }
  void assign(int node, uint64_t bits, int length) {
    const Node& at = nodes_[node];
    if (at.left < 0) {
      codes_[at.symbol] = {bits, length};
      return;
    }
    assign(at.left, bits, length + 1);
    // The choice at each depth goes to the bit of that depth, so Bits sends the choice at the root
    // first, as a walk down the tree needs it.
    assign(at.right, bits | uint64_t{1} << length, length + 1);
  }
  template <class Leaf>
  void put_node(Bits& out, int node, const Leaf& leaf) const {
    const Node& at = nodes_[node];
    // The tree goes out from the root, left before right: 1 for a fork, 0 for a leaf followed by
    // whatever the callback writes.
    out.put(at.left >= 0, 1);
    if (at.left < 0) return leaf(at.symbol);
    put_node(out, at.left, leaf);
    put_node(out, at.right, leaf);
  }

  std::vector<Node> nodes_;
  std::vector<Code> codes_;
};

// A tree of byte values sits between a 1, which says that it is present, and a closing 0.
void put_byte_tree(Bits& out, const Codes& codes) {
  out.put(1, 1);
  codes.put_tree(out, [&](uint32_t value) { out.put(value, 8); });
  out.put(0, 1);
}

// Words of 16 bits. One of the three used last has a short name of its own instead.
constexpr uint32_t recent_name = 0x10000, names = 0x10000 + 3;

class WordStream {
 public:
  WordStream() : uses_(names) {}

  // Each frame starts with three zeros as the recent words, so names do not depend on the frame
  // before.
  void start_frame() { recent_ = {}; }
  uint32_t name(uint32_t word) {
    uint32_t name = word;
    // Going down lets the lowest slot win when several hold the same word, as they do at the start
    // of a frame. A first word of 0 is thus named 0x10000.
    for (uint32_t i = 3; i-- > 0;)
      if (recent_[i] == word) name = recent_name + i;
    // The word moves to the front and the last slot drops out, even if the word was already in
    // slot 1: after 5, 7, 9 the word 7 leaves 7, 5, 7.
    if (word != recent_[0]) recent_ = {word, recent_[0], recent_[1]};
    ++uses_[name];
    return name;
  }
  const std::vector<uint32_t>& uses() const { return uses_; }

 private:
  std::array<uint32_t, 3> recent_{};
  std::vector<uint32_t> uses_;
};

// The tree of a whole movie. Answers how many bytes a player needs for it.
uint32_t put_word_tree(Bits& out, const Codes& codes, const std::vector<uint32_t>& uses) {
  out.put(!codes.empty(), 1);
  // The same as the formula at the end with no nodes: 4 * (0 + 4).
  if (codes.empty()) return 16;
  std::array<uint32_t, 3> escapes{};  // words that stand for the three short names
  uint32_t found = 0;
  // A leaf can hold just 16 bits, so each short name borrows a word whose plain name is not used.
  // Such a word cannot be mistaken for a real leaf.
  for (uint32_t word = 0; word < recent_name && found < 3; ++word)
    if (!uses[word]) escapes[found++] = word;
  if (found < 3) throw std::runtime_error("the movie uses every pair of colours");
  const auto word_of = [&](uint32_t name) { return name < recent_name ? name : escapes[name - recent_name]; };

  std::vector<uint32_t> low(256), high(256);
  // The byte codes are used once for each leaf of the big tree, so each name counts once here,
  // however often the movie uses it.
  for (uint32_t name = 0; name < names; ++name)
    if (uses[name]) ++low[word_of(name) & 255], ++high[word_of(name) >> 8];
  const Codes low_codes{low}, high_codes{high};
  put_byte_tree(out, low_codes);
  put_byte_tree(out, high_codes);
  for (const uint32_t escape : escapes) out.put(escape, 16);
  codes.put_tree(out, [&](uint32_t name) {
    low_codes.put(out, word_of(name) & 255);
    high_codes.put(out, word_of(name) >> 8);
  });
  out.put(0, 1);
  return 4 * (codes.size() + 4);
}

enum Tree : uint32_t { mono_maps, mono_colours, full_blocks, block_types };
enum Kind : uint32_t { mono, full, kept, solid };

// The pictures as names in the four trees; written only when all uses are counted.
class Pictures {
 public:
  // Counts everything at once, so the codes may be built right after construction. The movie is
  // held by reference and must outlive this object.
  explicit Pictures(const Movie& movie) : movie_(movie), width_(movie.width) {
    for (std::size_t i = 0; i < movie.frames.size(); ++i)
      add_frame(movie.frames[i], i ? &movie.frames[i - 1] : nullptr);
  }

  // Must run once, before any put_frame, which reads the codes made here. The trees go out in the
  // order of the enum Tree.
  Bytes put_trees(std::array<uint32_t, 4>& sizes) {
    Bits out;
    for (uint32_t i = 0; i < 4; ++i) {
      codes_.emplace_back(streams_[i].uses());
      sizes[i] = put_word_tree(out, codes_[i], streams_[i].uses());
    }
    return out.take();
  }
  Bytes put_frame(std::size_t index) const {
    Bits out;
    for (const auto& [tree, name] : frames_[index]) codes_[tree].put(out, name);
    return out.take();
  }

 private:
  using Block = std::array<uint8_t, 16>;

  void add(Tree tree, uint32_t word) { frames_.back().emplace_back(tree, streams_[tree].name(word)); }

  Block block_at(const Bytes& frame, int index) const {
    const int across = width_ / 4;
    // Blocks are numbered row by row. At a width of 320 there are 80 across, so block 81 starts at
    // 1 * 4 * 320 + 1 * 4 = 1284.
    const uint8_t* from = &frame[static_cast<std::size_t>(index / across * 4 * width_ + index % across * 4)];
    Block block;
    for (int row = 0; row < 4; ++row) std::memcpy(&block[row * 4], from + row * width_, 4);
    return block;
  }
  static uint8_t other_colour(const Block& block) {
    const auto other = std::find_if(block.begin(), block.end(), [&](uint8_t c) { return c != block[0]; });
    return other == block.end() ? block[0] : *other;
  }
  // With the colour above it for a solid block.
  static uint32_t kind_of(const Block& block, const Block* before) {
    // Tested first, since an unchanged block needs no words of its own. The first frame has
    // nothing before it and so keeps nothing.
    if (before && block == *before) return kept;
    const uint8_t first = block[0], second = other_colour(block);
    // Colour 7 gives 7 << 8 | 3 = 1795. With the colour in the word, blocks of different solid
    // colours do not join in one run.
    if (first == second) return uint32_t{first} << 8 | solid;
    const bool two = std::all_of(block.begin(), block.end(), [&](uint8_t c) { return c == first || c == second; });
    return two ? mono : full;
  }

  void add_frame(const Bytes& frame, const Bytes* before) {
    frames_.emplace_back();
    for (WordStream& stream : streams_) stream.start_frame();
    const int count = width_ / 4 * (movie_.height / 4);
    std::vector<uint32_t> kinds(count);
    for (int i = 0; i < count; ++i) {
      const Block old = before ? block_at(*before, i) : Block{};
      kinds[i] = kind_of(block_at(frame, i), before ? &old : nullptr);
    }
    for (int i = 0; i < count;) {
      int run = 1;
      while (i + run < count && kinds[i + run] == kinds[i]) ++run;
      uint32_t length = 0;  // 1 to 59 as they are, then 128 to 2,048 in doublings
      if (run >= 128) {
        // Lengths 59 to 63 stand for 128, 256, 512, 1,024 and 2,048 blocks. A run of 300 takes
        // length 60 for 256 blocks, and the other 44 start a new run; a run of 100 is split into
        // 59 and 41.
        length = 59;
        while (length < 63 && 128 << (length - 58) <= run) ++length;
        run = 128 << (length - 59);
      } else {
        run = std::min(run, 59);
        length = static_cast<uint32_t>(run) - 1;
      }
      // Kind in bits 0 and 1, length in bits 2 to 7, a solid colour above them.
      add(block_types, kinds[i] | length << 2);
      for (const int end = i + run; i < end; ++i) add_block(kinds[i] & 3, block_at(frame, i));
    }
  }
  void add_block(uint32_t kind, const Block& block) {
    if (kind == mono) {
      uint32_t map = 0;
      // A set bit means the other colour, which is the upper byte of the colour word; the first
      // pixel's colour is the lower byte.
      for (int i = 0; i < 16; ++i) map |= static_cast<uint32_t>(block[i] != block[0]) << i;
      add(mono_colours, uint32_t{other_colour(block)} << 8 | block[0]);
      add(mono_maps, map);
    } else if (kind == full) {
      // Each row is two words of two pixels, the right pair before the left one.
      for (int row = 0; row < 16; row += 4)
        for (const int column : {2, 0}) add(full_blocks, uint32_t{block[row + column + 1]} << 8 | block[row + column]);
    }
  }

  const Movie& movie_;
  int width_;
  std::array<WordStream, 4> streams_;
  std::vector<Codes> codes_;
  std::vector<std::vector<std::pair<uint32_t, uint32_t>>> frames_;  // tree and name
};

// What stays is skipped, what moved within the palette is copied, the rest is written out.
Bytes palette_chunk(Movie::Palette now, Movie::Palette& before) {
  // Cut to six bits before comparing, so that colours that differ only in the lost bits count as
  // unchanged.
  for (auto& colour : now)
    for (uint8_t& part : colour) part >>= 2;
  Bytes out{0};
  // Compares the old palette from `source` with the new one from `entry`. The count less one has
  // six bits, hence 64 at most.
  const auto run_from = [&](int source, int entry) {
    int run = 0;
    while (run < 64 && source + run < 256 && entry + run < 256 && before[source + run] == now[entry + run]) ++run;
    return run;
  };
  for (int entry = 0; entry < 256;) {
    // An unchanged palette becomes four bytes of 0x80 | 63. With the size byte that makes 5,
    // filled up to 8, so the size byte is 2.
    if (const int same = run_from(entry, entry)) {
      out.push_back(static_cast<uint8_t>(0x80 | (same - 1)));
      entry += same;
      continue;
    }
    int best = 0, source = 0;
    for (int from = 0; from < 256; ++from)
      if (const int run = run_from(from, entry); run > best) best = run, source = from;
    if (best) {
      out.push_back(static_cast<uint8_t>(0x40 | (best - 1)));
      out.push_back(static_cast<uint8_t>(source));
      entry += best;
      continue;
    }
    // Parts below 64 leave the two top bits clear, which tells a colour from the two commands
    // above.
    out.insert(out.end(), now[entry].begin(), now[entry].end());
    ++entry;
  }
  fill_to_4(out);
  out[0] = static_cast<uint8_t>(out.size() / 4);
  // The next frame is compared with this cut palette, so frames must be handled in order.
  before = now;
  return out;
}

// Each sample is the one before it in its channel plus a difference; every byte of a channel has its own tree.
Bytes compressed_sound(const MovieTrack& track, const std::int16_t* samples, std::size_t count) {
  const int width = track.bits / 8, channels = track.channels;
  // 16 bits stay as they are; 8 bits are the upper half moved to unsigned, so silence is 128.
  const auto value = [&](std::size_t i) {
    return width == 2 ? static_cast<uint32_t>(samples[i]) & 0xFFFF : static_cast<uint32_t>((samples[i] >> 8) + 128);
  };
  std::vector<std::vector<uint32_t>> uses(static_cast<std::size_t>(channels * width), std::vector<uint32_t>(256));
  // Runs twice with the same order, first to count and then to write. Differences wrap around: 10
  // after 12 is 0xFFFE in 16 bits, split into 254 and 255. In 16-bit stereo the upper byte of the
  // second channel uses tree 3.
  const auto each_difference = [&](const auto& take) {
    for (std::size_t i = channels; i < count; ++i) {
      const uint32_t difference = value(i) - value(i - channels);
      for (int byte = 0; byte < width; ++byte) take(i % channels * width + byte, difference >> (8 * byte) & 255);
    }
  };
  each_difference([&](std::size_t tree, uint32_t byte) { ++uses[tree][byte]; });
  Bits out;
  out.put(count != 0, 1);
  if (count) {
    out.put(channels == 2, 1);
    out.put(width == 2, 1);
    std::vector<Codes> codes;
    for (auto& tree : uses) {
      // With just the first samples there is no difference to count. One use gives the tree a
      // leaf, as a tree without nodes cannot be written.
      if (count <= static_cast<std::size_t>(channels)) tree[0] = 1;
      codes.emplace_back(tree);
      put_byte_tree(out, codes.back());
    }
    // The starting values go out whole, last channel first and upper byte first.
    for (int channel = channels; channel-- > 0;)
      for (int byte = width; byte-- > 0;) out.put(value(channel) >> (8 * byte), 8);
    each_difference([&](std::size_t tree, uint32_t byte) { codes[tree].put(out, byte); });
  }
  Bytes chunk;
  put_u32(chunk, static_cast<uint32_t>(count * width));
  append(chunk, out.take());
  return chunk;
}

Bytes raw_sound(const MovieTrack& track, const std::int16_t* samples, std::size_t count) {
  Bytes chunk;
  for (std::size_t i = 0; i < count; ++i) {
    if (track.bits == 16) chunk.push_back(static_cast<uint8_t>(samples[i]));
    chunk.push_back(static_cast<uint8_t>((samples[i] >> 8) + (track.bits == 16 ? 0 : 128)));
  }
  return chunk;
}

// The part of a track that belongs to a frame; the last frame takes the rest.
Bytes sound_chunk(const Movie& movie, const MovieTrack& track, std::size_t frame) {
  // Each start is computed from the beginning of the movie, so rounding does not add up. At 22,050
  // Hz and 67 ms the frames start at 0, 1,477, 2,954 and 4,432, and the third one gets 1,478
  // samples.
  const auto begin_of = [&](std::size_t index) {
    const std::size_t moments = track.samples.size() / track.channels;
    if (index >= movie.frames.size()) return moments * track.channels;
    return std::min(moments, index * movie.frame_milliseconds * track.rate / 1'000) * track.channels;
  };
  const std::size_t begin = begin_of(frame), count = begin_of(frame + 1) - begin;
  if (!count) return {};
  const std::int16_t* samples = &track.samples[begin];
  const Bytes data = track.compressed ? compressed_sound(track, samples, count) : raw_sound(track, samples, count);
  Bytes chunk;
  put_u32(chunk, static_cast<uint32_t>(data.size() + 4));
  append(chunk, data);
  return chunk;
}

uint32_t track_word(const MovieTrack& track) {
  return static_cast<uint32_t>(track.rate) | uint32_t{track.compressed} << 31 | 1u << 30 |
         static_cast<uint32_t>(track.bits == 16) << 29 | static_cast<uint32_t>(track.channels == 2) << 28;
}
uint32_t largest_chunk(const Movie& movie, const MovieTrack& track) {
  // The last frame may take all that is left, so the whole track is counted as a possible chunk.
  const std::size_t per_frame = static_cast<std::size_t>(movie.frame_milliseconds * track.rate / 1'000 + 1);
  return static_cast<uint32_t>(std::max(per_frame * track.channels, track.samples.size()) * track.bits / 8);
}

}  // namespace

std::vector<uint8_t> smacker_movie(const Movie& movie) {
  Pictures pictures{movie};
  std::array<uint32_t, 4> tree_sizes;
  const Bytes trees = pictures.put_trees(tree_sizes);

  Bytes sizes, types, frames;
  Movie::Palette palette{};
  for (std::size_t i = 0; i < movie.frames.size(); ++i) {
    Bytes frame;
    uint32_t type = 0;
    if (i < movie.palettes.size()) {
      append(frame, palette_chunk(movie.palettes[i], palette));
      type |= 1;
    }
    // The order is palette, sound, picture. Track 0 sets bit 1 of the type, as bit 0 stands for
    // the palette; a track without samples here leaves its bit clear.
    for (std::size_t track = 0; track < movie.tracks.size(); ++track) {
      const Bytes sound = sound_chunk(movie, movie.tracks[track], i);
      if (sound.empty()) continue;
      append(frame, sound);
      type |= 2u << track;
    }
    append(frame, pictures.put_frame(i));
    fill_to_4(frame);
    // Frames are filled up to multiples of 4, which leaves the low bits of the size free for
    // flags.
    put_u32(sizes, static_cast<uint32_t>(frame.size()) | (i == 0));  // bit 0: nothing before it is needed
    types.push_back(static_cast<uint8_t>(type));
    append(frames, frame);
  }

  Bytes out{'S', 'M', 'K', '2'};
  for (const int number : {movie.width, movie.height, static_cast<int>(movie.frames.size()), movie.frame_milliseconds})
    put_u32(out, static_cast<uint32_t>(number));
  put_u32(out, movie.flags);
  // There are seven places for tracks, whether used or not; the rest are zero.
  for (std::size_t i = 0; i < 7; ++i) put_u32(out, i < movie.tracks.size() ? largest_chunk(movie, movie.tracks[i]) : 0);
  put_u32(out, static_cast<uint32_t>(trees.size()));
  for (const uint32_t size : tree_sizes) put_u32(out, size);
  for (std::size_t i = 0; i < 7; ++i) put_u32(out, i < movie.tracks.size() ? track_word(movie.tracks[i]) : 0);
  put_u32(out, 0);
  for (const Bytes* part : std::initializer_list<const Bytes*>{&sizes, &types, &trees, &frames}) append(out, *part);
  return out;
}

}  // namespace fixture
