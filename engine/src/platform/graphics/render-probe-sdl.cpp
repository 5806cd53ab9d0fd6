// The renderer that SDL made: its name, its limits and the card behind it.
#if __has_include(<SDL3/SDL.h>)
#include <SDL3/SDL.h>

#include "platform/graphics/adapter-readers.h"

namespace zq::platform::render_probe {
namespace {

// SDL answers null when it has no name to give, and a `string_view` must not be built from a null
// pointer.
std::string_view text_or_empty(const char* text) { return text ? text : ""; }

bool read_adapter(void* context, AdapterFacts& facts) {
  auto* renderer = static_cast<SDL_Renderer*>(context);
  // A view into `facts.renderer`, so it holds only while that string is left alone; the
  // comparisons are all done before a reader gets `facts` to change.
  const std::string_view name = facts.renderer;
  if (name == "direct3d" || name == "direct3d11" || name == "direct3d12") {
    return readers::read_direct3d_adapter(renderer, facts);
  }
  if (name == "gpu") return readers::read_gpu_adapter(renderer, facts);
  if (name == "vulkan") return readers::read_vulkan_adapter(renderer, facts);
  if (name == "opengl" || name == "opengles2") return readers::read_gl_adapter(facts);
  return false;
}

}  // namespace

// Without a renderer the facts keep their defaults: empty names and an adapter that counts as not
// read.
AdapterFacts describe(SDL_Renderer* renderer, AdapterRead read) {
  if (!renderer) return {};
  const i64 texture_size =
      SDL_GetNumberProperty(SDL_GetRendererProperties(renderer), "SDL.renderer.max_texture_size", 0);
  AdapterFacts facts =
      describe_reported(text_or_empty(SDL_GetRendererName(renderer)), text_or_empty(SDL_GetCurrentVideoDriver()),
                        texture_size, read, {renderer, read_adapter});
  // This may come after `classify` has run, because neither of the flags set there depends on
  // `under_wine`.
  if (read == AdapterRead::query) facts.under_wine = readers::running_under_wine();
  return facts;
}

// "direct3d" is SDL's name for its Direct3D 9 driver; the newer ones carry a number.
DeviceState device_state(SDL_Renderer* renderer) {
  if (!renderer || text_or_empty(SDL_GetRendererName(renderer)) != "direct3d") return DeviceState::no_answer;
  return readers::direct3d9_device_state(renderer);
}

}  // namespace zq::platform::render_probe
#endif
