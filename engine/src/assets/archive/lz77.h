// LZ77: the game's own way to pack bytes, in archives, saved games, recordings and network packets.
#pragma once

#include <span>
#include <vector>

#include "base/bytes.h"
#include "base/numbers.h"

namespace zq::formats::sqsh {

constexpr u64 dictionary_size = 4096;

enum class Lz77Status : u8 { finished, truncated, output_limit, bad_dictionary };

struct Lz77Result {
  u64 produced = 0;  // bytes written to the output, also when decoding stopped early
  Lz77Status status = Lz77Status::finished;
  u64 position = 0;  // in the input, where decoding stopped
};

// `dictionary` is empty or holds exactly `dictionary_size` bytes.
Lz77Result decode_lz77_into(std::span<const u8> input, std::span<u8> output, std::span<const u8> dictionary = {});
base::bytes::Decoded<std::vector<u8>> decode_lz77(std::span<const u8> input, u64 output_limit,
                                                  std::span<const u8> dictionary = {});
// The same input always gives the same bytes: players' files and packets are compared.
base::bytes::Decoded<std::vector<u8>> encode_lz77(std::span<const u8> input, u64 output_limit);

}  // namespace zq::formats::sqsh
