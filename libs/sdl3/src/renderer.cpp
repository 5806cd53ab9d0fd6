// Making and ending a renderer, and what it tells of itself.
#include "renderer.h"

#include <algorithm>

using namespace layer;

namespace {

// Makes renderers on top of SDL 2's and keeps them in one list, through which a window finds its
// renderer and destruction checks that a pointer is still live. Creation tries the wanted driver
// names in turn, wraps the SDL 2 renderer that results, enters it in the list and only then binds
// the window's picture and applies the view. Destruction takes it out of the list first and gives
// up the SDL 2 renderer last, because textures and frame belong to that. The list itself is never
// freed, so it can be used until the program ends.
std::vector<SDL_Renderer*>& renderers() {
  static auto* all = new std::vector<SDL_Renderer*>;
  return *all;
}

}  // namespace

int SDL_GetNumRenderDrivers() { return sdl2::SDL_GetNumRenderDrivers(); }
const char* SDL_GetRenderDriver(int index) {
  sdl2::SDL_RendererInfo information;
  // The record is a local, but its name points to the driver's own string, which outlives the
  // call.
  return sdl2::SDL_GetRenderDriverInfo(index, &information) == 0 ? information.name : nullptr;
}

namespace {

int driver_number(const std::string& name) {
  for (int i = 0; i < SDL_GetNumRenderDrivers(); ++i)
    if (name == SDL_GetRenderDriver(i)) return i;
  // SDL 2 reads -1 as "any driver", so the caller has to stop here or an unknown name would
  // quietly give some other one.
  return -1;
}

// An empty name leaves the choice to SDL 2 with index -1.
sdl2::SDL_Renderer* make_renderer(SDL_Window* window, const std::string& name) {
  int index = -1;
  if (!name.empty()) {
    index = driver_number(name);
    if (index < 0) {
      SDL_SetError("%s not available", name.c_str());
      return nullptr;
    }
    // SDL 2 would otherwise show the software picture through OpenGL.
    if (name == "software" && !SDL_GetHint(SDL_HINT_FRAMEBUFFER_ACCELERATION))
      SDL_SetHint(SDL_HINT_FRAMEBUFFER_ACCELERATION, "0");
  }
  // Read before the renderer is made, while the window still has its limits.
  int least_w = 0, least_h = 0;
  SDL_GetWindowMinimumSize(window, &least_w, &least_h);
  auto* made = sdl2::SDL_CreateRenderer(reinterpret_cast<sdl2::SDL_Window*>(window), index, 0);
  // For it SDL 2 may open the native window anew, which does not know its limits any more.
  if (least_w > 0 && least_h > 0) SDL_SetWindowMinimumSize(window, least_w, least_h);
  return made;
}

}  // namespace

SDL_Renderer* SDL_CreateRenderer(SDL_Window* window, const char* name) {
  if (SDL_GetRenderer(window)) {
    layer::failed("Renderer already associated with window");
    return nullptr;
  }
  // A name from the caller wins, and then the hint is not even looked at.
  const char* hint = name ? nullptr : SDL_GetHint(SDL_HINT_RENDER_DRIVER);
  std::string names = name ? name : hint ? hint : "";
  sdl2::SDL_Renderer* made = nullptr;
  // Takes one name after another until one works: "opengl,software" tries "opengl" first, then
  // "software". Without name or hint the loop doesn't run.
  while (!names.empty() && !made) {
    const std::size_t comma = names.find(',');
    made = make_renderer(window, names.substr(0, comma));
    names = comma == std::string::npos ? "" : names.substr(comma + 1);
  }
  if (!made && !name) {
    // The hint named nothing that works here: SDL 2 chooses, and must not read the hint again.
    const std::string kept = hint ? hint : "";
    // The value was copied above, so putting it back does not depend on the hint's old pointer.
    if (hint) sdl2::SDL_SetHintWithPriority("SDL_RENDER_DRIVER", "", sdl2::SDL_HINT_OVERRIDE);
    made = make_renderer(window, "");
    if (hint) sdl2::SDL_SetHintWithPriority("SDL_RENDER_DRIVER", kept.c_str(), sdl2::SDL_HINT_OVERRIDE);
  }
  if (!made) return nullptr;

  auto* renderer = new SDL_Renderer;
  renderer->r = made;
  renderer->window = window;
  sdl2::SDL_RendererInfo information;
  if (sdl2::SDL_GetRendererInfo(made, &information) == 0) renderer->name = information.name;
  // Has to be known before bind_window, which gives a software renderer no frame texture.
  renderer->software = renderer->name == "software";
  renderers().push_back(renderer);
  bind_window(renderer);
  refresh(renderer);
  // Goes through the setter, so that a refused value leaves the stored vsync at 0.
  if (const char* vsync = SDL_GetHint(SDL_HINT_RENDER_VSYNC)) SDL_SetRenderVSync(renderer, std::atoi(vsync));
  return renderer;
}

void SDL_DestroyRenderer(SDL_Renderer* renderer) {
  // Null and renderers already destroyed are not in the list, so they do nothing.
  const auto at = std::find(renderers().begin(), renderers().end(), renderer);
  if (at == renderers().end()) return;
  // Each SDL_DestroyTexture below removes its texture from the vector, which ends the loop. The
  // frame must still exist then, since destroying the current target binds it again.
  renderers().erase(at);
  while (!renderer->textures.empty()) SDL_DestroyTexture(renderer->textures.back());
  if (renderer->frame) {
    sdl2::SDL_SetRenderTarget(renderer->r, nullptr);
    sdl2::SDL_DestroyTexture(renderer->frame);
  }
  if (renderer->properties) SDL_DestroyProperties(renderer->properties);
  sdl2::SDL_DestroyRenderer(renderer->r);
  delete renderer;
}
SDL_Renderer* SDL_GetRenderer(SDL_Window* window) {
  for (SDL_Renderer* renderer : renderers())
    if (renderer->window == window) return renderer;
  return nullptr;
}
SDL_Window* SDL_GetRenderWindow(SDL_Renderer* renderer) { return renderer->window; }
const char* SDL_GetRendererName(SDL_Renderer* renderer) {
  if (renderer) return renderer->name.c_str();
  layer::failed("Parameter 'renderer' is invalid");
  return nullptr;
}
// Made at the first request, then kept until the renderer is destroyed.
SDL_PropertiesID SDL_GetRendererProperties(SDL_Renderer* renderer) {
  if (!renderer->properties) {
    renderer->properties = SDL_CreateProperties();
    sdl2::SDL_RendererInfo information;
    if (sdl2::SDL_GetRendererInfo(renderer->r, &information) == 0)
      SDL_SetNumberProperty(renderer->properties, SDL_PROP_RENDERER_MAX_TEXTURE_SIZE_NUMBER,
                            information.max_texture_width);
    SDL_SetStringProperty(renderer->properties, SDL_PROP_RENDERER_NAME_STRING, renderer->name.c_str());
  }
  return renderer->properties;
}
SDL_GPUDevice* SDL_GetGPURendererDevice(SDL_Renderer*) {
  layer::failed("This renderer has no GPU device");
  return nullptr;
}
SDL_PropertiesID SDL_GetGPUDeviceProperties(SDL_GPUDevice*) { return 0; }
// This is the window's size even while a texture is the target; the next function gives the
// target's.
bool SDL_GetRenderOutputSize(SDL_Renderer* renderer, int* w, int* h) {
  int width, height;
  window_pixels(renderer, width, height);
  if (w) *w = width;
  if (h) *h = height;
  return width > 0;
}
bool SDL_GetCurrentRenderOutputSize(SDL_Renderer* renderer, int* w, int* h) {
  refresh(renderer);
  if (w) *w = view_of(renderer).output_w;
  if (h) *h = view_of(renderer).output_h;
  return true;
}
bool SDL_SetRenderVSync(SDL_Renderer* renderer, int vsync) {
  if (vsync == SDL_RENDERER_VSYNC_ADAPTIVE || vsync > 1) return layer::failed("That operation is not supported");
  // On refusal the old value stays stored, so SDL_GetRenderVSync tells what is in force.
  if (sdl2::SDL_RenderSetVSync(renderer->r, vsync) != 0) return false;
  renderer->vsync = vsync;
  return true;
}
bool SDL_GetRenderVSync(SDL_Renderer* renderer, int* vsync) {
  *vsync = renderer->vsync;
  return true;
}
