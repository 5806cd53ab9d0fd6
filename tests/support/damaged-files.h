// Damaged files: what every reader of a file format must bear without a crash, a hang or a greedy allocation.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "base/bytes.h"

namespace zq::test {

// One of these, with static lifetime and in a file of its own in tests/hostile, has a format tested: its sample is
// cut, changed and made longer in thousands of ways.
struct FileFormat {
  using Sample = std::vector<u8> (*)();                      // a small file that uses as much of the format as it can
  using Reader = std::string (*)(std::span<const u8> file);  // answers what is wrong with the file, or nothing

  // `most_memory`: the largest allocation that a file of the sample's size may lead to.
  FileFormat(const char* name, Sample sample, Reader reader, u64 most_memory = 16 << 20);
};

template <class T>
std::string problem(const base::bytes::Decoded<T>& result) {
  if (result) return {};
  return result.error.message ? result.error.message : std::string{base::bytes::decode_code_name(result.error.code)};
}

}  // namespace zq::test
