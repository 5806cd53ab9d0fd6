/*
 * Asks SDL's GPU device, Vulkan or OpenGL which graphics card is in use, and writes the answer
 * into the caller's `AdapterFacts`. The readers are independent of one another, and each gives
 * false when a handle or function it needs is missing or the name is empty. Vulkan and OpenGL
 * functions are looked up through SDL at run time, so their own headers aren't needed.
 */
#if __has_include(<SDL3/SDL.h>)
#include "platform/graphics/adapter-readers.h"

#include <SDL3/SDL.h>
#include <SDL3/SDL_vulkan.h>

#include <cstddef>
#include <cstring>

namespace zq::platform::render_probe::readers {
namespace {

// The head of what Vulkan tells about a device, as its interface lays it out; the rest is only room.
struct VulkanDeviceProperties {
  u32 api_version, driver_version, vendor_id, device_id, device_type;
  char device_name[256];
  u8 pipeline_cache_id[16];
  // The limits that begin here hold 64-bit members in Vulkan, hence the alignment.
  alignas(8) u32 max_image_1d;
  u32 max_image_2d;
  std::byte rest[4096];
};
// The fields before the limits end at 20 + 256 + 16 = 292, which alignment raises to 296; the
// second limit follows 4 bytes on.
static_assert(offsetof(VulkanDeviceProperties, max_image_2d) == 300);

constexpr u32 vulkan_processor_device = 4;
constexpr u32 gl_vendor = 0x1f00, gl_renderer = 0x1f01;

using VulkanFunction = void (*)();

}  // namespace

bool read_gpu_adapter(SDL_Renderer* renderer, AdapterFacts& facts) {
  SDL_GPUDevice* device = SDL_GetGPURendererDevice(renderer);
  if (!device) return false;
  const char* name = SDL_GetStringProperty(SDL_GetGPUDeviceProperties(device), "SDL.gpu.device.name", nullptr);
  if (!name) return false;
  facts.adapter = name;
  return !facts.adapter.empty();
}

bool read_vulkan_adapter(SDL_Renderer* renderer, AdapterFacts& facts) {
  const auto properties = SDL_GetRendererProperties(renderer);
  void* instance = SDL_GetPointerProperty(properties, "SDL.renderer.vulkan.instance", nullptr);
  void* device = SDL_GetPointerProperty(properties, "SDL.renderer.vulkan.physical_device", nullptr);
  if (!instance || !device) return false;
  const auto find = reinterpret_cast<VulkanFunction (*)(void*, const char*)>(SDL_Vulkan_GetVkGetInstanceProcAddr());
  if (!find) return false;
  const auto ask =
      reinterpret_cast<void (*)(void*, VulkanDeviceProperties*)>(find(instance, "vkGetPhysicalDeviceProperties"));
  if (!ask) return false;

  VulkanDeviceProperties answer{};
  ask(device, &answer);
  // The length is bounded by the array, so a name without a closing zero isn't read past its end.
  facts.adapter.assign(answer.device_name, strnlen(answer.device_name, sizeof answer.device_name));
  facts.vendor_id = answer.vendor_id;
  facts.device_id = answer.device_id;
  facts.reported_software = answer.device_type == vulkan_processor_device;
  facts.reported_texture_limit = answer.max_image_2d;
  return !facts.adapter.empty();
}

bool read_gl_adapter(AdapterFacts& facts) {
  // `glGetString` answers for the current context, so there must be one.
  if (!SDL_GL_GetCurrentContext()) return false;
  const auto get_string = reinterpret_cast<const char* (*)(u32)>(SDL_GL_GetProcAddress("glGetString"));
  if (!get_string) return false;
  const auto text = [&](u32 name) {
    const char* value = get_string(name);
    // A null answer becomes an empty text, since a string can't be built from null.
    return std::string(value ? value : "");
  };
  facts.adapter = text(gl_renderer);
  facts.vendor = text(gl_vendor);
  return !facts.adapter.empty();
}

#ifndef _WIN32
DeviceState direct3d9_device_state(SDL_Renderer*) { return DeviceState::no_answer; }
bool running_under_wine() { return false; }
#endif

}  // namespace zq::platform::render_probe::readers
#endif
