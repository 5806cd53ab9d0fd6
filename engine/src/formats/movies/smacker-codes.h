// Smacker codes: the bits of a movie, lowest first, and the trees that turn them into values.
#pragma once

#include <array>
#include <span>
#include <vector>

#include "base/little-endian.h"

namespace zq::formats::smacker {

// Behind the end come zeros; `ran_out` tells when one of them was used.
class BitReader {
 public:
  explicit BitReader(std::span<const u8> bytes) : next_(bytes.data()), end_(next_ + bytes.size()) {}

  // Makes at least 56 bits ready for `peek` and `skip`.
  void refill() {
    if (end_ - next_ >= 8) {
      buffer_ |= base::load<u64>(next_) << count_;
      next_ += (63 - count_) >> 3;
      count_ |= 56;
      return;
    }
    for (; count_ <= 56; count_ += 8) {
      if (next_ < end_)
        buffer_ |= u64{*next_++} << count_;
      else
        padding_ += 8;
    }
  }
  u32 peek(u32 bits) const { return static_cast<u32>(buffer_ & ((u64{1} << bits) - 1)); }
  void skip(u32 bits) {
    buffer_ >>= bits;
    count_ -= bits;
  }
  u32 take(u32 bits) {  // at most 32
    refill();
    const u32 value = peek(bits);
    skip(bits);
    return value;
  }
  bool ran_out() const { return padding_ > count_; }

 private:
  const u8 *next_, *end_;
  u64 buffer_ = 0;
  u64 padding_ = 0;  // bits that were made up
  u32 count_ = 0;
};

// A binary tree over values of 16 bits. Short codes are looked up at once, the rest is walked.
class CodeTree {
 public:
  // Reads the tree's shape, bit for bit; `leaf` reads what stands at a leaf. False when the tree is not sound.
  template <class Leaf>
  bool read(BitReader& bits, u32 max_leaves, Leaf leaf) {
    nodes_.clear();
    leaves_left_ = max_leaves;
    root_ = read_node(bits, 0, leaf);
    if (root_ == broken || bits.ran_out()) return false;
    fill_table(root_, 0, 0);
    return true;
  }
  // A tree of one value, whose code has no bits.
  void set_single(u32 value) {
    root_ = value << 1;
    fill_table(root_, 0, 0);
  }

  u32 next(BitReader& bits) const {
    bits.refill();
    const Entry entry = table_[bits.peek(table_bits)];
    bits.skip(entry.length);
    u32 node = entry.node;
    for (u32 walked = 0; node & 1; ++walked) {
      if (walked % 32 == 31) bits.refill();
      node = nodes_[node >> 1][bits.peek(1)];
      bits.skip(1);
    }
    return node >> 1;
  }

 private:
  // A reference to a node: bit 0 clear, a leaf's value above it; bit 0 set, an index into `nodes_`.
  static constexpr u32 table_bits = 10, deepest = 500, broken = 0xFFFFFFFF;
  struct Entry {
    u32 node;
    u32 length;
  };

  template <class Leaf>
  u32 read_node(BitReader& bits, u32 depth, Leaf& leaf) {
    if (depth > deepest || bits.ran_out()) return broken;
    if (!bits.take(1)) return leaves_left_-- ? u32{leaf(bits)} << 1 : broken;
    const u32 index = static_cast<u32>(nodes_.size());
    nodes_.emplace_back();
    for (int side = 0; side < 2; ++side) {
      const u32 child = read_node(bits, depth + 1, leaf);
      if (child == broken) return broken;
      nodes_[index][side] = child;
    }
    return index << 1 | 1;
  }

  void fill_table(u32 node, u32 code, u32 length) {
    if (node & 1 && length < table_bits) {
      fill_table(nodes_[node >> 1][0], code, length + 1);
      fill_table(nodes_[node >> 1][1], code | 1u << length, length + 1);
      return;
    }
    for (u32 i = code; i < table_.size(); i += 1u << length) table_[i] = {node, length};
  }

  std::vector<std::array<u32, 2>> nodes_;
  std::array<Entry, 1u << table_bits> table_;
  u32 root_ = 0, leaves_left_ = 0;
};

// A tree of bytes; a missing one stands for 0.
inline bool read_byte_tree(BitReader& bits, CodeTree& tree) {
  if (!bits.take(1)) {
    tree.set_single(0);
    return true;
  }
  const bool sound = tree.read(bits, 256, [](BitReader& from) { return from.take(8); });
  bits.take(1);
  return sound;
}

}  // namespace zq::formats::smacker
