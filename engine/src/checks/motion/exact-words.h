// Exact words: values as the traces of the motion check carry them, so that equal text means equal bits.
#pragma once

#include "checks/motion/motion-document.h"
#include "render/scene/math.h"

namespace zq::app::motion_document {

// Each element with the sign of its own type.
template <class Integers>
Node words(const Integers& source) {
  Node list = local_control::array();
  for (const auto word : source) list.items.push_back(local_control::integer(word));
  return list;
}
inline Node signed_words(const FixedVec3& point) { return words(std::array{point.x, point.y, point.z}); }
inline Node unsigned_words(const FixedVec3& point) {
  return words(std::array{static_cast<u32>(point.x), static_cast<u32>(point.y), static_cast<u32>(point.z)});
}

Node matrix(const kry::render::Mat4& matrix);  // its bit patterns; throws when one is not finite

// SHA-256 as 64 small hexadecimal digits. Of a node: of its compact text, so the order of members counts.
std::string digest(const Node& node);
std::string digest(std::span<const u8> bytes);

}  // namespace zq::app::motion_document
