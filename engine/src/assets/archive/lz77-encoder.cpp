// Packs the chunks of an archive.
#include <algorithm>
#include <array>
#include <bit>
#include <cstring>

#include "assets/archive/lz77.h"

namespace zq::formats::sqsh {
namespace {

constexpr u16 encoder_window = 4096;
constexpr u16 longest_match = 17, string_room = 24;

constexpr u16 wrapped(u32 position) { return position % encoder_window; }

struct Match {
  u16 position = 0;
  u16 length = 0;
};

// A binary search tree over the strings of 17 bytes that start at each window position. Which of several
// matches it finds decides the packed bytes, so its shape is part of the format.
class MatchTree {
 public:
  // Its first bytes once more behind the last, so that no string is cut.
  std::array<i8, encoder_window + string_room> window{};

  void put(u16 position, u8 byte) {
    window[position] = static_cast<i8>(byte);
    if (position < string_room) window[encoder_window + position] = static_cast<i8>(byte);
  }

  MatchTree() {
    links_[header].greater = 1;
    links_[1].parent = header;
  }

  Match insert(u16 r) {
    Match best;
    u16 p = links_[header].greater;
    for (;;) {
      const int equal = equal_bytes(r, p);
      if (equal == longest_match) {
        take_place(r, p);
        return {p, longest_match};
      }
      if (equal >= best.length) best = {p, static_cast<u16>(equal)};
      u16& child = window[r + equal] < window[p + equal] ? links_[p].smaller : links_[p].greater;
      if (child == 0) {
        child = r;
        links_[r] = {p, 0, 0};
        return best;
      }
      p = child;
    }
  }

  void remove(u16 s) {
    Links& node = links_[s];
    if (node.parent == 0) return;
    if (node.smaller != 0 && node.greater != 0) {
      u16 q = node.smaller;
      while (links_[q].greater != 0) q = links_[q].greater;
      remove(q);
      take_place(q, s);
      return;
    }
    const u16 child = node.greater != 0 ? node.greater : node.smaller;
    if (child != 0) links_[child].parent = node.parent;
    link_to(s) = child;
    node.parent = 0;
  }

 private:
  int equal_bytes(u16 r, u16 p) const {
    for (int done = 0; done < longest_match - 1; done += 8) {
      u64 a, b;
      std::memcpy(&a, &window[r + done], 8);
      std::memcpy(&b, &window[p + done], 8);
      if (a != b) return done + std::countr_zero(a ^ b) / 8;
    }
    return longest_match - (window[r + longest_match - 1] != window[p + longest_match - 1]);
  }

  static constexpr u16 header = encoder_window;  // its greater child is the root

  struct Links {
    u16 parent = 0;  // 0: not in the tree
    u16 smaller = 0;
    u16 greater = 0;
  };

  // The link of a node's parent that leads to the node.
  u16& link_to(u16 s) {
    Links& parent = links_[links_[s].parent];
    return parent.smaller == s ? parent.smaller : parent.greater;
  }

  void take_place(u16 r, u16 p) {
    link_to(p) = r;
    links_[r] = links_[p];
    if (links_[r].smaller != 0) links_[links_[r].smaller].parent = r;
    if (links_[r].greater != 0) links_[links_[r].greater].parent = r;
    links_[p].parent = 0;
  }

  std::array<Links, encoder_window + 1> links_{};
};

// A flag byte and up to eight items, written when they are complete.
class Groups {
 public:
  explicit Groups(u64 limit) : limit_{limit} {}

  void literal(u8 byte) { add(0, byte, 1); }
  void copy(u16 token) { add(1, token, 2); }

  bool write_full() { return items_ < 8 || write(); }
  // False when the output has outgrown its limit.
  bool write() {
    overflowed_ |= group_size_ > limit_ - output.size();
    if (!overflowed_) output.insert(output.end(), group_.begin(), group_.begin() + group_size_);
    group_[0] = 0;
    group_size_ = 1;
    items_ = 0;
    return !overflowed_;
  }

  std::vector<u8> output;

 private:
  void add(u8 flag, u16 value, int bytes) {
    group_[0] |= static_cast<u8>(flag << items_++);
    group_[group_size_++] = static_cast<u8>(value);
    if (bytes == 2) group_[group_size_++] = static_cast<u8>(value >> 8);
  }

  u64 limit_;
  bool overflowed_ = false;
  std::array<u8, 17> group_{};
  u64 group_size_ = 1;
  int items_ = 0;
};

}  // namespace

base::bytes::Decoded<std::vector<u8>> encode_lz77(std::span<const u8> input, u64 output_limit) {
  MatchTree tree;
  Groups groups{output_limit};
  u64 consumed = std::min<u64>(longest_match, input.size());
  u64 lookahead = consumed;
  for (u16 i = 0; i < consumed; ++i) tree.put(static_cast<u16>(i + 1), input[i]);
  const auto too_long = [&] {
    return base::bytes::DecodeError{base::bytes::DecodeCode::over_limit, consumed, "LZ77 output limit exceeded"};
  };

  u16 r = 1;
  Match match;
  while (lookahead > 0) {
    u64 step = std::min<u64>(match.length, lookahead);
    if (step < 2) {
      groups.literal(static_cast<u8>(tree.window[r]));
      step = 1;
    } else {
      groups.copy(static_cast<u16>(match.position << 4 | (step - 2)));
    }
    if (!groups.write_full()) return too_long();

    for (; step > 0; --step) {
      const u16 ahead = wrapped(r + longest_match);
      tree.remove(ahead);
      if (consumed < input.size()) {
        tree.put(ahead, input[consumed++]);
      } else {
        --lookahead;
      }
      r = wrapped(r + 1);
      // Position 0 marks the end of a stream, so no match may begin there.
      if (lookahead > 0) match = r == 0 ? Match{} : tree.insert(r);
    }
  }
  groups.copy(0);
  if (!groups.write()) return too_long();
  return std::move(groups.output);
}

}  // namespace zq::formats::sqsh
