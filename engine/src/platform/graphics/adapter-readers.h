// Adapter readers: the name of the graphics card, asked of the interface behind SDL's renderer.
#pragma once

#include "platform/graphics/render-probe.h"

namespace zq::platform::render_probe::readers {

// Each fills what its interface tells and leaves the rest; false when the adapter's name stays unknown.
bool read_direct3d_adapter(SDL_Renderer* renderer, AdapterFacts& facts);
bool read_gpu_adapter(SDL_Renderer* renderer, AdapterFacts& facts);
bool read_vulkan_adapter(SDL_Renderer* renderer, AdapterFacts& facts);
bool read_gl_adapter(AdapterFacts& facts);  // of the current context

DeviceState direct3d9_device_state(SDL_Renderer* renderer);
bool running_under_wine();

}  // namespace zq::platform::render_probe::readers
