/*
 * Runs zlib over raw deflate data, one call to `inflate` for each pass. `start` comes first and
 * releases any former stream; until it succeeds, `pass` reports failure. zlib keeps its state
 * between passes but not the input, so the caller hands in the unconsumed rest again.
 */
#include "assets/zip/inflater.h"

#include <algorithm>

namespace zq::formats::zip::detail {
namespace {

constexpr int no_zlib_header = -15;  // and the largest window

uInt length_of(u64 size) { return static_cast<uInt>(std::min<u64>(size, 1 << 30)); }

}  // namespace

bool Inflater::start() {
  finish();
  stream_ = {};
  active_ = inflateInit2(&stream_, no_zlib_header) == Z_OK;
  return active_;
}

Inflater::Pass Inflater::pass(std::span<const u8> input, std::span<u8> output) {
  if (!active_) return {.failed = true};
  u8 nothing = 0;  // zlib wants an address even where there is no room
  stream_.next_in = const_cast<u8*>(input.data());
  stream_.avail_in = length_of(input.size());
  stream_.next_out = output.empty() ? &nothing : output.data();
  stream_.avail_out = length_of(output.size());
  const int status = inflate(&stream_, Z_NO_FLUSH);
  // Counts are taken from the clamped lengths that zlib was given. `Z_BUF_ERROR` only means that
  // no progress was possible, so it is not a failure.
  return {
      .consumed = length_of(input.size()) - stream_.avail_in,
      .produced = length_of(output.size()) - stream_.avail_out,
      .finished = status == Z_STREAM_END,
      .failed = status != Z_OK && status != Z_STREAM_END && status != Z_BUF_ERROR,
  };
}

int Inflater::finish() {
  if (!active_) return Z_OK;
  active_ = false;
  return inflateEnd(&stream_);
}

}  // namespace zq::formats::zip::detail
