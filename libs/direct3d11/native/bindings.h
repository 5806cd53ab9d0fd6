// Where the registers and semantics of a shader text lie in Vulkan.
#pragma once

#include <cstdint>
#include <string>

namespace direct3d11::native {

// Set 0 holds the constant buffers of all stages, the pixel stage's last. The others hold the rest of one stage.
inline constexpr std::uint32_t constant_set = 0, first_stage_set = 1, pixel_stage_set = 2;
inline constexpr std::uint32_t constant_slots = 4, resource_slots = 32, sampler_slots = 16, output_slots = 8;
inline constexpr std::uint32_t first_texture_binding = 2 * constant_slots;
inline constexpr std::uint32_t first_sampler_binding = first_texture_binding + resource_slots;
inline constexpr std::uint32_t first_output_binding = first_sampler_binding + sampler_slots;
inline constexpr std::uint32_t first_structured_binding = first_output_binding + output_slots;

// The same for input layouts, vertex programs and pixel programs. -1 for the system's own semantics.
int semantic_location(std::string name, unsigned index);

}  // namespace direct3d11::native
