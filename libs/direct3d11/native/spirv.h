// Reading SPIR-V: a few of its instructions, and a walk over all.
#pragma once

#include <cstdint>
#include <span>

namespace direct3d11::native::spirv {

using Words = std::span<const std::uint32_t>;

inline constexpr std::uint32_t magic = 0x07230203, header_words = 5;
enum Op : std::uint32_t {
  op_extension = 10,
  op_function = 54,
  op_function_call = 57,
  op_variable = 59,
  op_load = 61,
  op_access_chain = 65,
  op_array_length = 68,
  op_decorate = 71,
  op_remainder = 140,
  op_modulo = 141,
  op_decorate_string = 5632,
  op_member_decorate_string = 5633,
};
enum Decoration : std::uint32_t { location = 30, binding = 33, descriptor_set = 34, semantic = 5635 };
inline constexpr std::uint32_t opaque_storage = 0;  // of images and samplers

template <class Visit>
void for_each_instruction(Words code, Visit&& visit) {
  for (std::size_t at = header_words; at < code.size();) {
    // The high half of an instruction's first word is its length, that word included, and the low
    // half its opcode: 0x0004003D is a load of four words.
    const std::size_t words = code[at] >> 16;
    // A length of 0 would never advance and one past the end would read beyond the code, so either
    // stops the walk.
    if (words == 0 || words > code.size() - at) return;
    visit(code[at] & 0xffff, code.subspan(at, words));
    at += words;
  }
}

}  // namespace direct3d11::native::spirv
