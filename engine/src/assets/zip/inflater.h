// Inflater: one deflate stream, inflated pass by pass.
#pragma once

#include <zlib.h>

#include <span>

#include "base/numbers.h"

namespace zq::formats::zip::detail {

class Inflater {
 public:
  Inflater() = default;
  Inflater(const Inflater&) = delete;
  Inflater& operator=(const Inflater&) = delete;
  ~Inflater() { finish(); }

  bool start();  // a new stream

  struct Pass {
    u64 consumed = 0;
    u64 produced = 0;
    bool finished = false;  // the stream has ended
    bool failed = false;
  };
  // At most 1 GiB of either at a time.
  Pass pass(std::span<const u8> input, std::span<u8> output);

  int finish();  // zlib's own status

 private:
  z_stream stream_{};
  bool active_ = false;
};

}  // namespace zq::formats::zip::detail
