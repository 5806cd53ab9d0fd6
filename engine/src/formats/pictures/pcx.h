// Pcx: pictures of the interface, as indices, colours or both.
#pragma once

#include <array>
#include <optional>
#include <span>
#include <vector>

#include "base/bytes.h"

namespace zq {

struct Image {
  i32 width = 0, height = 0;
  std::vector<u8> rgb;                          // 3 bytes a pixel
  std::vector<u8> indices;                      // 1 byte a pixel; none in a picture of three planes
  std::optional<std::array<u8, 1024>> palette;  // red, green, blue, 0
};

base::bytes::Decoded<Image> decode_pcx(std::span<const u8> file);

}  // namespace zq
