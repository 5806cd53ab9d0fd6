#include "assets/archive/lz77.h"

#include <algorithm>
#include <cstring>

namespace zq::formats::sqsh {
namespace {

using base::bytes::DecodeCode;
using base::bytes::DecodeError;

constexpr u64 window_size = dictionary_size;

// Copies `length` bytes that lie `distance` back; a copy may reach into bytes that it has just written.
void copy_back(u8* to, u64 distance, u64 length) {
  if (distance >= length) {
    std::memcpy(to, to - distance, length);
  } else {
    for (u64 i = 0; i < length; ++i) to[i] = to[i - distance];
  }
}

}  // namespace

Lz77Result decode_lz77_into(std::span<const u8> input, std::span<u8> output, std::span<const u8> dictionary) {
  if (!dictionary.empty() && dictionary.size() != dictionary_size) return {0, Lz77Status::bad_dictionary, 0};

  // The window is a ring whose write position starts at 1. It always holds the last bytes of the output, so
  // only what was there at the start has to be looked up elsewhere.
  const auto before_start = [&](u64 position) { return dictionary.empty() ? u8{0} : dictionary[position]; };
  u64 in = 0, out = 0;
  while (in < input.size()) {
    u32 flags = input[in++];
    for (int item = 0; item < 8; ++item, flags >>= 1) {
      if (!(flags & 1)) {
        if (in == input.size()) return {out, Lz77Status::truncated, in};
        if (out == output.size()) return {out, Lz77Status::output_limit, in};
        output[out++] = input[in++];
        continue;
      }
      if (input.size() - in < 2) return {out, Lz77Status::truncated, in};
      const u32 token = input[in] | input[in + 1] << 8;
      const u64 from = token >> 4;
      if (from == 0) return {out, Lz77Status::finished, in + 2};

      const u64 wanted = (token & 15) + 2;
      const u64 length = std::min<u64>(wanted, output.size() - out);
      const u64 distance = (out - from) % window_size + 1;  // 1 to window_size; the write position is out + 1
      u64 done = 0;
      for (; done < length && out + done < distance; ++done) {
        output[out + done] = before_start((from + done) % window_size);
      }
      if (done < length) copy_back(output.data() + out + done, distance, length - done);
      out += length;
      if (length < wanted) return {out, Lz77Status::output_limit, in};
      in += 2;
    }
  }
  return {out, Lz77Status::truncated, input.size()};
}

// Not called by the engine.
base::bytes::Decoded<std::vector<u8>> decode_lz77(std::span<const u8> input, u64 output_limit,
                                                  std::span<const u8> dictionary) {
  // Eight copies of 17 bytes from 17 bytes of input are the most that a stream can grow.
  std::vector<u8> output(std::min<u64>(output_limit, 9 * input.size()));
  const Lz77Result result = decode_lz77_into(input, output, dictionary);
  switch (result.status) {
    case Lz77Status::truncated:
      return DecodeError{DecodeCode::truncated, result.position, "truncated LZ77 stream"};
    case Lz77Status::output_limit:
      return DecodeError{DecodeCode::over_limit, result.position, "LZ77 output limit exceeded"};
    case Lz77Status::bad_dictionary:
      return DecodeError{DecodeCode::out_of_range, 0, "LZ77 dictionary must contain 4096 bytes"};
    case Lz77Status::finished:
      break;
  }
  output.resize(result.produced);
  return output;
}

}  // namespace zq::formats::sqsh
