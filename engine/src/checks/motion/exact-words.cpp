/*
 * Turns matrices into lists of their raw 32-bit words, and nodes or bytes into SHA-256 text.
 */
#include "checks/motion/exact-words.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <stdexcept>

#include "base/sha256.h"

namespace zq::app::motion_document {

Node matrix(const kry::render::Mat4& matrix) {
  if (!std::ranges::all_of(matrix, [](float element) { return std::isfinite(element); }))
    throw std::runtime_error("nonfinite motion matrix");
  // Copies bits, not values, so 0.0 and -0.0 give different words although they compare equal.
  return words(std::bit_cast<std::array<u32, 16>>(matrix));
}

std::string digest(std::span<const u8> bytes) { return base::sha256::digest_text(base::sha256::digest_of(bytes)); }

std::string digest(const Node& node) {
  const std::string line = local_control::compact_json(node);
  return digest(std::span{reinterpret_cast<const u8*>(line.data()), line.size()});
}

}  // namespace zq::app::motion_document
