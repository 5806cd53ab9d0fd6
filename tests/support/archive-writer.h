// Archive writer: packs files into one of the game's archives. It shares nothing with the reader, so that each proves
// the other.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/numbers.h"

namespace zq::test {

constexpr u8 stored = 0, packed_lz77 = 1, packed_zlib = 2;  // methods

struct NewFile {
  std::string path;  // with "/"; folders stand in the order in which files first need them
  std::vector<u8> bytes;
  u8 method = stored;
  bool scrambled = false;
};

// `header_key` scrambles the whole archive unless it is 0 or 255.
std::vector<u8> write_archive(std::span<const NewFile> files, u8 header_key = 0);

std::vector<u8> write_chunk(std::span<const u8> bytes, u8 method, bool scrambled = false);

std::vector<u8> bytes_of(std::string_view text);

}  // namespace zq::test
