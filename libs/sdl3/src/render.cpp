// The renderer, textures and surfaces on SDL 2's renderer.
// Viewport, clip, scale and logical size are kept here and given to SDL 2 as plain pixels.
#include <algorithm>
#include <cmath>
#include <vector>

#include "layer.h"

namespace {

// How drawing places become pixels, kept for the window and for each target texture.
struct View {
  // Both are 0 while the mode is DISABLED.
  int logical_w = 0, logical_h = 0;
  SDL_RendererLogicalPresentation mode = SDL_LOGICAL_PRESENTATION_DISABLED;
  // The viewport keeps its last value when it is switched off, so the flag has to be asked first.
  bool has_viewport = false, has_clip = false;
  // In the caller's units; apply() turns them into pixels. A negative viewport width or height
  // stands for the whole presented size.
  SDL_Rect viewport{}, clip{};
  float scale_x = 1, scale_y = 1;
  // Computed:
  int output_w = 0, output_h = 0;      // the size that the rest was computed for
  float logical_x = 1, logical_y = 1;  // scale of the logical presentation
  // Corner and size of the presented picture in output pixels. With OVERSCAN an offset can be
  // negative, as the picture is then larger than the output.
  float offset_x = 0, offset_y = 0, presented_w = 0, presented_h = 0;
};

// Callers hold a pointer to the SDL_Texture part, and old() casts it back to the whole. That is
// valid only for textures made by SDL_CreateTexture below.
struct Texture : SDL_Texture {
  sdl2::SDL_Texture* texture = nullptr;
  SDL_Renderer* renderer = nullptr;
  SDL_ScaleMode scale_mode = SDL_SCALEMODE_LINEAR;
  SDL_PropertiesID properties = 0;
  // In force while this texture is the target, and kept from one time to the next.
  View view;
};
Texture* old(SDL_Texture* texture) { return static_cast<Texture*>(texture); }

// Relies on both versions having the same four ints in a rectangle. Null stays null.
const sdl2::SDL_Rect* old(const SDL_Rect* area) { return reinterpret_cast<const sdl2::SDL_Rect*>(area); }

// Rounds to the nearest byte: 0.5 gives 128 and 1 gives 255. What lies outside 0 to 1 is clamped
// first, as the cast could not hold it.
Uint8 byte_of(float part) { return Uint8(std::clamp(part, 0.0f, 1.0f) * 255.0f + 0.5f); }

}  // namespace

// Owns the SDL 2 renderer, the frame and the textures in its list, which SDL_DestroyRenderer
// frees. The window belongs to the caller.
struct SDL_Renderer {
  sdl2::SDL_Renderer* r = nullptr;
  SDL_Window* window = nullptr;
  std::string name;
  bool software = false;
  View view;  // of the window
  // Null while drawing goes to the window.
  Texture* target = nullptr;
  sdl2::SDL_Texture* frame = nullptr;  // the window's picture until it is shown; not with software
  // The size the window reported, which may be 0; the frame texture itself is at least 1 by 1.
  int frame_w = 0, frame_h = 0;
  int vsync = 0;
  // Kept as floats because SDL 2 only holds bytes, so the float getter gives back exactly what was
  // set.
  SDL_FColor colour{0, 0, 0, 1};
  SDL_TextureAddressMode address_u = SDL_TEXTURE_ADDRESS_AUTO, address_v = SDL_TEXTURE_ADDRESS_AUTO;
  std::vector<Texture*> textures;
  SDL_PropertiesID properties = 0;
};

namespace {

// Never destroyed, so renderers can still be looked up and ended while the program's static
// objects go away.
std::vector<SDL_Renderer*>& renderers() {
  static auto* all = new std::vector<SDL_Renderer*>;
  return *all;
}

// The setters for viewport, clip, scale and logical size go through this, so what is set for a
// target texture leaves the window's view alone.
View& view_of(SDL_Renderer* renderer) { return renderer->target ? renderer->target->view : renderer->view; }

void window_pixels(SDL_Renderer* renderer, int& w, int& h) {
  // Zero first, so that a failed query reads as an empty window; SDL_GetRenderOutputSize tells
  // failure by that.
  w = h = 0;
  SDL_GetWindowSizeInPixels(renderer->window, &w, &h);
}

// Fits the logical size into the output. For 640x480 in 1920x1080, a is 3 and b is 2.25. The
// smaller one letterboxes: 1440x1080 at 240,0. OVERSCAN takes 3: 1920x1440 at 0,-180.
// INTEGER_SCALE lowers 2.25 to 2: 1280x960 at 320,60.
void compute(View& v) {
  const int ow = v.output_w, oh = v.output_h;
  v.logical_x = v.logical_y = 1;
  v.offset_x = v.offset_y = 0;
  v.presented_w = float(ow);
  v.presented_h = float(oh);
  // Without a usable logical size the plain values above stand, and the divisions below never see
  // a zero.
  if (v.mode == SDL_LOGICAL_PRESENTATION_DISABLED || v.logical_w <= 0 || v.logical_h <= 0) return;
  const float a = float(ow) / float(v.logical_w), b = float(oh) / float(v.logical_h);
  if (v.mode == SDL_LOGICAL_PRESENTATION_STRETCH) {
    v.logical_x = a;
    v.logical_y = b;
    return;
  }
  float s = v.mode == SDL_LOGICAL_PRESENTATION_OVERSCAN ? std::max(a, b) : std::min(a, b);
  // Never below 1: 640x480 in an output of 320x240 would round 0.5 down to 0. It stays at scale 1
  // and runs over the edges, with an offset of -160,-120.
  if (v.mode == SDL_LOGICAL_PRESENTATION_INTEGER_SCALE) s = std::max(1.0f, std::floor(s));
  v.logical_x = v.logical_y = s;
  v.presented_w = std::floor(float(v.logical_w) * s);
  v.presented_h = std::floor(float(v.logical_h) * s);
  v.offset_x = std::floor((float(ow) - v.presented_w) / 2);
  v.offset_y = std::floor((float(oh) - v.presented_h) / 2);
}

// Gives SDL 2 the view in force. Its own logical size stays unset: it would change mouse events.
void apply(SDL_Renderer* renderer) {
  View& v = view_of(renderer);
  compute(v);
  // Output pixels for one drawing unit: the logical scale times the caller's own.
  const float sx = v.logical_x * v.scale_x, sy = v.logical_y * v.scale_y;
  sdl2::SDL_Rect port{int(v.offset_x), int(v.offset_y), int(v.presented_w), int(v.presented_h)};
  // The corner is rounded down and the size up, so partly covered pixels stay inside. With an
  // offset of 240 and sx at 2.25, x = 10 gives 262 and a width of 5 gives 12.
  if (v.has_viewport) {
    port.x = int(v.offset_x + std::floor(float(v.viewport.x) * sx));
    port.y = int(v.offset_y + std::floor(float(v.viewport.y) * sy));
    port.w = v.viewport.w < 0 ? int(v.presented_w) : int(std::ceil(float(v.viewport.w) * sx));
    port.h = v.viewport.h < 0 ? int(v.presented_h) : int(std::ceil(float(v.viewport.h) * sy));
  }
  sdl2::SDL_RenderSetScale(renderer->r, 1, 1);  // viewport and clip are then plain pixels
  sdl2::SDL_RenderSetViewport(renderer->r, &port);
  if (v.has_clip) {
    // SDL 2 counts the clip from the viewport's corner, so no offset is added here.
    const sdl2::SDL_Rect clip{int(std::floor(float(v.clip.x) * sx)), int(std::floor(float(v.clip.y) * sy)),
                              int(std::ceil(float(v.clip.w) * sx)), int(std::ceil(float(v.clip.h) * sy))};
    sdl2::SDL_RenderSetClipRect(renderer->r, &clip);
  } else {
    sdl2::SDL_RenderSetClipRect(renderer->r, nullptr);
  }
  // From here on SDL 2 multiplies by this scale, so the drawing calls can pass the caller's
  // coordinates as they are.
  sdl2::SDL_RenderSetScale(renderer->r, sx, sy);
}

// Binds what the window's picture is drawn into. OpenGL's own buffer keeps its old size after a resize until
// the next present, and frames drawn then are lost; a texture of ours does not.
void bind_window(SDL_Renderer* renderer) {
  if (renderer->software) {
    sdl2::SDL_SetRenderTarget(renderer->r, nullptr);
    return;
  }
  int w, h;
  window_pixels(renderer, w, h);
  // Only a new size makes a new frame; whatever was drawn into the old one goes with it.
  if (!renderer->frame || w != renderer->frame_w || h != renderer->frame_h) {
    if (renderer->frame) {
      // The frame may be the bound target, so it is unbound before it is destroyed.
      sdl2::SDL_SetRenderTarget(renderer->r, nullptr);
      sdl2::SDL_DestroyTexture(renderer->frame);
    }
    renderer->frame = sdl2::SDL_CreateTexture(renderer->r, SDL_PIXELFORMAT_ARGB8888, sdl2::SDL_TEXTUREACCESS_TARGET,
                                              std::max(w, 1), std::max(h, 1));
    // Copying the frame to the window then replaces every pixel, whatever alpha the drawing left
    // in it.
    if (renderer->frame) sdl2::SDL_SetTextureBlendMode(renderer->frame, sdl2::SDL_BLENDMODE_NONE);
    // Keeps the size as reported, not the one raised to 1. Otherwise an empty window would get a
    // new frame at each call.
    renderer->frame_w = w;
    renderer->frame_h = h;
  }
  // If no frame could be made this is null, and drawing goes to the window itself.
  sdl2::SDL_SetRenderTarget(renderer->r, renderer->frame);
}

// Before every drawing, reading and asking: SDL 2 sets its viewport back by itself when a window is resized.
void refresh(SDL_Renderer* renderer) {
  View& v = view_of(renderer);
  int w, h;
  if (renderer->target) {
    w = renderer->target->w;
    h = renderer->target->h;
  } else {
    window_pixels(renderer, w, h);
  }
  // The usual case, and cheap enough to run before each drawing. A new view has an output size of
  // 0, so its first refresh gets past this.
  if (w == v.output_w && h == v.output_h) return;
  v.output_w = w;
  v.output_h = h;
  // Binding comes before apply(), since changing the target also changes the viewport, clip and
  // scale that SDL 2 has in force.
  if (!renderer->target) bind_window(renderer);
  apply(renderer);
}

void use_colour(SDL_Renderer* renderer) {
  const SDL_FColor& c = renderer->colour;
  sdl2::SDL_SetRenderDrawColor(renderer->r, byte_of(c.r), byte_of(c.g), byte_of(c.b), byte_of(c.a));
}

// The premultiplied mode is composed from factors: source plus target times one minus the source's
// alpha, for colour and alpha alike. Other modes are passed on with their own number.
sdl2::SDL_BlendMode old_blend(SDL_BlendMode mode) {
  if (mode == SDL_BLENDMODE_BLEND_PREMULTIPLIED)
    return sdl2::SDL_ComposeCustomBlendMode(sdl2::SDL_BLENDFACTOR_ONE, sdl2::SDL_BLENDFACTOR_ONE_MINUS_SRC_ALPHA,
                                            sdl2::SDL_BLENDOPERATION_ADD, sdl2::SDL_BLENDFACTOR_ONE,
                                            sdl2::SDL_BLENDFACTOR_ONE_MINUS_SRC_ALPHA, sdl2::SDL_BLENDOPERATION_ADD);
  return sdl2::SDL_BlendMode(mode);
}

}  // namespace

// ---- Surfaces

const char* SDL_GetPixelFormatName(SDL_PixelFormat format) { return sdl2::SDL_GetPixelFormatName(format); }

SDL_Surface* SDL_CreateSurfaceFrom(int width, int height, SDL_PixelFormat format, void* pixels, int pitch) {
  if (width < 0 || height < 0) {
    layer::failed("Parameter 'width' is invalid");
    return nullptr;
  }
  return new SDL_Surface{1, format, width, height, pitch, pixels, 1, nullptr};  // flag 1: pixels are the caller's
}
// Rows are padded to a multiple of 4 bytes: 5 pixels of 3 bytes are 15, which gives a pitch of 16.
SDL_Surface* SDL_CreateSurface(int width, int height, SDL_PixelFormat format) {
  const int pitch = (width * SDL_BYTESPERPIXEL(format) + 3) & ~3;
  SDL_Surface* surface = SDL_CreateSurfaceFrom(width, height, format, nullptr, pitch);
  if (!surface) return nullptr;
  // Clears the flag for foreign pixels, so that SDL_DestroySurface frees the block allocated here.
  surface->flags = 0;
  // The extra byte keeps the size above zero, so an empty surface still gets a pointer and null
  // can only mean failure. The pixels start as zeros.
  surface->pixels = sdl2::SDL_calloc(std::size_t(pitch) * std::size_t(height) + 1, 1);
  if (surface->pixels) return surface;
  delete surface;
  layer::failed("Out of memory");
  return nullptr;
}
// The result is a separate surface for the caller to destroy; the source is left as it was.
SDL_Surface* SDL_ConvertSurface(SDL_Surface* surface, SDL_PixelFormat format) {
  SDL_Surface* result = SDL_CreateSurface(surface->w, surface->h, format);
  if (result && !SDL_ConvertPixels(surface->w, surface->h, surface->format, surface->pixels, surface->pitch, format,
                                   result->pixels, result->pitch)) {
    SDL_DestroySurface(result);
    return nullptr;
  }
  return result;
}
bool SDL_ConvertPixels(int width, int height, SDL_PixelFormat from_format, const void* from, int from_pitch,
                       SDL_PixelFormat to_format, void* to, int to_pitch) {
  return layer::ok(sdl2::SDL_ConvertPixels(width, height, from_format, from, from_pitch, to_format, to, to_pitch));
}
bool SDL_ReadSurfacePixel(SDL_Surface* surface, int x, int y, Uint8* r, Uint8* g, Uint8* b, Uint8* a) {
  if (!surface || x < 0 || y < 0 || x >= surface->w || y >= surface->h)
    return layer::failed("Parameter 'x' is invalid");
  const int bytes = SDL_BYTESPERPIXEL(surface->format);
  // Rows are pitch bytes apart, which may be more than their pixels need. With a pitch of 16 and 4
  // bytes a pixel, x = 2 and y = 1 is byte 24.
  const auto* place = static_cast<const Uint8*>(surface->pixels) + std::size_t(y) * std::size_t(surface->pitch) +
                      std::size_t(x) * std::size_t(bytes);
  Uint8 pixel[4];
  // RGBA32 has its bytes in the order r, g, b, a on every machine, so the four can be read by
  // index.
  if (!SDL_ConvertPixels(1, 1, surface->format, place, bytes, SDL_PIXELFORMAT_RGBA32, pixel, 4)) return false;
  if (r) *r = pixel[0];
  if (g) *g = pixel[1];
  if (b) *b = pixel[2];
  if (a) *a = pixel[3];
  return true;
}
void SDL_DestroySurface(SDL_Surface* surface) {
  // Only the last reference frees anything.
  if (!surface || --surface->refcount > 0) return;
  if (!(surface->flags & 1)) sdl2::SDL_free(surface->pixels);
  delete surface;
}

// ---- Making and ending a renderer

int SDL_GetNumRenderDrivers() { return sdl2::SDL_GetNumRenderDrivers(); }
// Null for an index that SDL 2 doesn't know.
const char* SDL_GetRenderDriver(int index) {
  sdl2::SDL_RendererInfo information;
  return sdl2::SDL_GetRenderDriverInfo(index, &information) == 0 ? information.name : nullptr;
}

namespace {

// Gives -1 for an unknown name. make_renderer has to catch that, because to SDL_CreateRenderer -1
// means any driver.
int driver_number(const std::string& name) {
  for (int i = 0; i < SDL_GetNumRenderDrivers(); ++i)
    if (name == SDL_GetRenderDriver(i)) return i;
  return -1;
}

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
  // The window pointer is handed on as SDL 2's own window.
  return sdl2::SDL_CreateRenderer(reinterpret_cast<sdl2::SDL_Window*>(window), index, 0);
}

}  // namespace

SDL_Renderer* SDL_CreateRenderer(SDL_Window* window, const char* name) {
  if (SDL_GetRenderer(window)) {
    layer::failed("Renderer already associated with window");
    return nullptr;
  }
  const char* hint = name ? nullptr : SDL_GetHint(SDL_HINT_RENDER_DRIVER);
  // An explicit name wins over the hint; with neither, the loop below is skipped and SDL 2
  // chooses.
  std::string names = name ? name : hint ? hint : "";
  sdl2::SDL_Renderer* made = nullptr;
  // Tries a list from left to right: "opengl,software" asks for opengl and goes on to software
  // only if that fails. Without a comma, substr takes the whole rest.
  while (!names.empty() && !made) {
    const std::size_t comma = names.find(',');
    made = make_renderer(window, names.substr(0, comma));
    names = comma == std::string::npos ? "" : names.substr(comma + 1);
  }
  // Only callers who gave no name get this second chance; a name that doesn't work is an error.
  if (!made && !name) {
    // The hint named nothing that works here: SDL 2 chooses, and must not read the hint again.
    const std::string kept = hint ? hint : "";
    if (hint) sdl2::SDL_SetHintWithPriority("SDL_RENDER_DRIVER", "", sdl2::SDL_HINT_OVERRIDE);
    made = make_renderer(window, "");
    // Puts the caller's hint back after the empty one did its work, whether or not a renderer came
    // of it.
    if (hint) sdl2::SDL_SetHintWithPriority("SDL_RENDER_DRIVER", kept.c_str(), sdl2::SDL_HINT_OVERRIDE);
  }
  if (!made) return nullptr;

  auto* renderer = new SDL_Renderer;
  renderer->r = made;
  renderer->window = window;
  sdl2::SDL_RendererInfo information;
  // The name SDL 2 reports, which is needed when it made the choice itself.
  if (sdl2::SDL_GetRendererInfo(made, &information) == 0) renderer->name = information.name;
  renderer->software = renderer->name == "software";
  renderers().push_back(renderer);
  // Done here as well because refresh() returns early for a window of 0 by 0 and would then bind
  // nothing.
  bind_window(renderer);
  refresh(renderer);
  if (const char* vsync = SDL_GetHint(SDL_HINT_RENDER_VSYNC)) SDL_SetRenderVSync(renderer, std::atoi(vsync));
  return renderer;
}

void SDL_DestroyRenderer(SDL_Renderer* renderer) {
  const auto at = std::find(renderers().begin(), renderers().end(), renderer);
  // Null, or a renderer that is already gone, is simply ignored.
  if (at == renderers().end()) return;
  // The loop after this ends because SDL_DestroyTexture takes each texture out of the list.
  renderers().erase(at);
  while (!renderer->textures.empty()) SDL_DestroyTexture(renderer->textures.back());
  if (renderer->frame) {
    // Nothing may be bound to the frame when it is destroyed.
    sdl2::SDL_SetRenderTarget(renderer->r, nullptr);
    sdl2::SDL_DestroyTexture(renderer->frame);
  }
  if (renderer->properties) SDL_DestroyProperties(renderer->properties);
  // Comes after the textures and the frame, since SDL 2 frees what is left of a renderer's
  // textures along with it.
  sdl2::SDL_DestroyRenderer(renderer->r);
  delete renderer;
}
SDL_Renderer* SDL_GetRenderer(SDL_Window* window) {
  for (SDL_Renderer* renderer : renderers())
    if (renderer->window == window) return renderer;
  return nullptr;
}
SDL_Window* SDL_GetRenderWindow(SDL_Renderer* renderer) { return renderer->window; }
// The string belongs to the renderer and is valid as long as that is.
const char* SDL_GetRendererName(SDL_Renderer* renderer) {
  if (renderer) return renderer->name.c_str();
  layer::failed("Parameter 'renderer' is invalid");
  return nullptr;
}
SDL_PropertiesID SDL_GetRendererProperties(SDL_Renderer* renderer) {
  // Made when first asked for, then kept until the renderer is destroyed.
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
// The window's size even while a texture is the target; SDL_GetCurrentRenderOutputSize gives the
// size of what is being drawn into.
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
  // SDL 2's call is used here only to turn waiting on or off, so adaptive and longer intervals are
  // refused.
  if (vsync == SDL_RENDERER_VSYNC_ADAPTIVE || vsync > 1) return layer::failed("That operation is not supported");
  if (sdl2::SDL_RenderSetVSync(renderer->r, vsync) != 0) return false;
  // Reached only when SDL 2 agreed, so the getter reports what is in force.
  renderer->vsync = vsync;
  return true;
}
bool SDL_GetRenderVSync(SDL_Renderer* renderer, int* vsync) {
  *vsync = renderer->vsync;
  return true;
}

// ---- Textures

SDL_Texture* SDL_CreateTexture(SDL_Renderer* renderer, SDL_PixelFormat format, SDL_TextureAccess access, int w, int h) {
  sdl2::SDL_Texture* made = sdl2::SDL_CreateTexture(renderer->r, format, access, w, h);
  if (!made) return nullptr;
  auto* texture = new Texture;
  texture->format = format;
  texture->w = w;
  texture->h = h;
  texture->refcount = 1;
  texture->texture = made;
  texture->renderer = renderer;
  // The list lets the renderer destroy textures that the caller leaves behind.
  renderer->textures.push_back(texture);
  // Matches the initial scale_mode; SDL_SetTextureScaleMode skips a mode that is already set, so
  // the two must agree from the start.
  sdl2::SDL_SetTextureScaleMode(made, sdl2::SDL_ScaleModeLinear);
  // These four formats carry alpha and start out blended; any other format overwrites what is
  // below it.
  const bool alpha = format == SDL_PIXELFORMAT_ARGB8888 || format == SDL_PIXELFORMAT_ABGR8888 ||
                     format == SDL_PIXELFORMAT_RGBA8888 || format == SDL_PIXELFORMAT_BGRA8888;
  sdl2::SDL_SetTextureBlendMode(made, alpha ? sdl2::SDL_BLENDMODE_BLEND : sdl2::SDL_BLENDMODE_NONE);
  return texture;
}
SDL_Texture* SDL_CreateTextureFromSurface(SDL_Renderer* renderer, SDL_Surface* surface) {
  SDL_Texture* texture = SDL_CreateTexture(renderer, surface->format, SDL_TEXTUREACCESS_STATIC, surface->w, surface->h);
  // The pixels are copied into the texture, so the surface may be destroyed afterwards.
  if (texture) SDL_UpdateTexture(texture, nullptr, surface->pixels, surface->pitch);
  return texture;
}
void SDL_DestroyTexture(SDL_Texture* texture) {
  if (!texture) return;
  Texture* mine = old(texture);
  SDL_Renderer* renderer = mine->renderer;
  // A destroyed texture must not stay as target: view_of() would read its view. This goes back to
  // the window while the texture still exists.
  if (renderer->target == mine) SDL_SetRenderTarget(renderer, nullptr);
  std::erase(renderer->textures, mine);
  if (mine->properties) SDL_DestroyProperties(mine->properties);
  sdl2::SDL_DestroyTexture(mine->texture);
  delete mine;
}
SDL_PropertiesID SDL_GetTextureProperties(SDL_Texture* texture) {
  if (!old(texture)->properties) old(texture)->properties = SDL_CreateProperties();
  return old(texture)->properties;
}
bool SDL_GetTextureSize(SDL_Texture* texture, float* w, float* h) {
  if (w) *w = float(texture->w);
  if (h) *h = float(texture->h);
  return true;
}
bool SDL_UpdateTexture(SDL_Texture* texture, const SDL_Rect* area, const void* pixels, int pitch) {
  return layer::ok(sdl2::SDL_UpdateTexture(old(texture)->texture, old(area), pixels, pitch));
}
bool SDL_LockTexture(SDL_Texture* texture, const SDL_Rect* area, void** pixels, int* pitch) {
  return layer::ok(sdl2::SDL_LockTexture(old(texture)->texture, old(area), pixels, pitch));
}
void SDL_UnlockTexture(SDL_Texture* texture) { sdl2::SDL_UnlockTexture(old(texture)->texture); }
bool SDL_SetTextureColorMod(SDL_Texture* texture, Uint8 r, Uint8 g, Uint8 b) {
  return layer::ok(sdl2::SDL_SetTextureColorMod(old(texture)->texture, r, g, b));
}
bool SDL_SetTextureAlphaMod(SDL_Texture* texture, Uint8 alpha) {
  return layer::ok(sdl2::SDL_SetTextureAlphaMod(old(texture)->texture, alpha));
}
bool SDL_SetTextureAlphaModFloat(SDL_Texture* texture, float alpha) {
  return SDL_SetTextureAlphaMod(texture, byte_of(alpha));
}
bool SDL_GetTextureAlphaModFloat(SDL_Texture* texture, float* alpha) {
  // If SDL 2 fails to answer, the caller still gets 1. As it keeps a byte, an alpha set to 0.5
  // comes back as 128/255, about 0.502.
  Uint8 value = 255;
  const bool known = layer::ok(sdl2::SDL_GetTextureAlphaMod(old(texture)->texture, &value));
  *alpha = float(value) / 255.0f;
  return known;
}
bool SDL_SetTextureBlendMode(SDL_Texture* texture, SDL_BlendMode mode) {
  return layer::ok(sdl2::SDL_SetTextureBlendMode(old(texture)->texture, old_blend(mode)));
}
bool SDL_GetTextureBlendMode(SDL_Texture* texture, SDL_BlendMode* mode) {
  sdl2::SDL_BlendMode found = sdl2::SDL_BLENDMODE_NONE;
  const bool known = layer::ok(sdl2::SDL_GetTextureBlendMode(old(texture)->texture, &found));
  *mode = found;
  return known;
}
bool SDL_SetTextureScaleMode(SDL_Texture* texture, SDL_ScaleMode mode) {
  Texture* mine = old(texture);
  // Pixel art is taken only by the software renderer, where it is drawn as nearest.
  if (mode == SDL_SCALEMODE_PIXELART && !mine->renderer->software)
    return layer::failed("this renderer cannot scale pixel art");
  if (mode == mine->scale_mode) return true;
  sdl2::SDL_RenderFlush(mine->renderer->r);  // what is queued was drawn with the old mode
  if (sdl2::SDL_SetTextureScaleMode(
          mine->texture, mode == SDL_SCALEMODE_LINEAR ? sdl2::SDL_ScaleModeLinear : sdl2::SDL_ScaleModeNearest) != 0)
    return false;
  // Keeps the mode that was asked for, so PIXELART is reported as such although SDL 2 was told
  // nearest.
  mine->scale_mode = mode;
  return true;
}
bool SDL_GetTextureScaleMode(SDL_Texture* texture, SDL_ScaleMode* mode) {
  *mode = old(texture)->scale_mode;
  return true;
}

// ---- Where and how things are drawn

bool SDL_SetRenderTarget(SDL_Renderer* renderer, SDL_Texture* texture) {
  if (old(texture) == renderer->target) return true;
  if (texture) {
    // On failure the target stays as it was, here and in SDL 2.
    if (sdl2::SDL_SetRenderTarget(renderer->r, old(texture)->texture) != 0) return false;
  } else {
    bind_window(renderer);
  }
  // Has to come before refresh() and apply(), which find their view through the target.
  renderer->target = old(texture);
  refresh(renderer);
  // refresh() does nothing when the size is the one last seen, but SDL 2 changed viewport, clip
  // and scale with the target, so they are always set again.
  apply(renderer);
  return true;
}
SDL_Texture* SDL_GetRenderTarget(SDL_Renderer* renderer) { return renderer->target; }

bool SDL_SetRenderLogicalPresentation(SDL_Renderer* renderer, int w, int h, SDL_RendererLogicalPresentation mode) {
  // Brings the output size up to date first, since compute() works from it.
  refresh(renderer);
  View& view = view_of(renderer);
  view.mode = mode;
  view.logical_w = mode == SDL_LOGICAL_PRESENTATION_DISABLED ? 0 : w;
  view.logical_h = mode == SDL_LOGICAL_PRESENTATION_DISABLED ? 0 : h;
  apply(renderer);
  return true;
}
bool SDL_GetRenderLogicalPresentation(SDL_Renderer* renderer, int* w, int* h, SDL_RendererLogicalPresentation* mode) {
  const View& view = view_of(renderer);
  if (w) *w = view.logical_w;
  if (h) *h = view.logical_h;
  if (mode) *mode = view.mode;
  return true;
}
// In output pixels, not in logical units.
bool SDL_GetRenderLogicalPresentationRect(SDL_Renderer* renderer, SDL_FRect* area) {
  refresh(renderer);
  const View& view = view_of(renderer);
  *area = {view.offset_x, view.offset_y, view.presented_w, view.presented_h};
  return true;
}

// Window units become pixels, then lose the offset and the logical scale. With 640x480 letterboxed
// in 1920x1080 and a density of 1, x = 960 gives (960 - 240) / 2.25 = 320.
bool SDL_RenderCoordinatesFromWindow(SDL_Renderer* renderer, float window_x, float window_y, float* x, float* y) {
  // With a target texture bound, refresh() would update that texture's view instead. The window's
  // view is then used as last computed.
  if (!renderer->target) refresh(renderer);
  const View& view = renderer->view;
  const float density = SDL_GetWindowPixelDensity(renderer->window);
  const float px = (window_x * density - view.offset_x) / view.logical_x;
  const float py = (window_y * density - view.offset_y) / view.logical_y;
  if (x) *x = (px - (view.has_viewport ? float(view.viewport.x) : 0.0f)) / view.scale_x;
  if (y) *y = (py - (view.has_viewport ? float(view.viewport.y) : 0.0f)) / view.scale_y;
  return true;
}
// The way back, step by step in reverse: 320 * 2.25 + 240 gives 960 again.
bool SDL_RenderCoordinatesToWindow(SDL_Renderer* renderer, float x, float y, float* window_x, float* window_y) {
  if (!renderer->target) refresh(renderer);
  const View& view = renderer->view;
  const float density = SDL_GetWindowPixelDensity(renderer->window);
  const float px = x * view.scale_x + (view.has_viewport ? float(view.viewport.x) : 0.0f);
  const float py = y * view.scale_y + (view.has_viewport ? float(view.viewport.y) : 0.0f);
  if (window_x) *window_x = (px * view.logical_x + view.offset_x) / density;
  if (window_y) *window_y = (py * view.logical_y + view.offset_y) / density;
  return true;
}

bool SDL_ConvertEventToRenderCoordinates(SDL_Renderer* renderer, SDL_Event* event) {
  const SDL_WindowID id = SDL_GetWindowID(renderer->window);
  // The same variables are input and output, which works because the window coordinates are passed
  // by value.
  const auto place = [&](float& x, float& y) { SDL_RenderCoordinatesFromWindow(renderer, x, y, &x, &y); };
  switch (event->type) {
    case SDL_EVENT_MOUSE_MOTION: {
      if (event->motion.windowID != id) break;
      const float density = SDL_GetWindowPixelDensity(renderer->window);
      place(event->motion.x, event->motion.y);
      // A movement is only scaled, without any offset: at a scale of 2.25 and a density of 1, 9
      // becomes 4. place() runs first, so the view is fresh by then.
      event->motion.xrel *= density / (renderer->view.logical_x * renderer->view.scale_x);
      event->motion.yrel *= density / (renderer->view.logical_y * renderer->view.scale_y);
      break;
    }
    case SDL_EVENT_MOUSE_BUTTON_DOWN:
    case SDL_EVENT_MOUSE_BUTTON_UP:
      if (event->button.windowID == id) place(event->button.x, event->button.y);
      break;
    case SDL_EVENT_MOUSE_WHEEL:
      if (event->wheel.windowID == id) place(event->wheel.mouse_x, event->wheel.mouse_y);
      break;
    case SDL_EVENT_FINGER_DOWN:
    case SDL_EVENT_FINGER_UP:
    case SDL_EVENT_FINGER_MOTION:
    case SDL_EVENT_FINGER_CANCELED: {
      if (event->tfinger.windowID != id) break;
      int w = 0, h = 0;
      SDL_GetWindowSize(renderer->window, &w, &h);
      // Fingers come as parts of the window from 0 to 1 and have to be window units for place():
      // 0.5 of a width of 1920 is 960.
      event->tfinger.x *= float(w);
      event->tfinger.y *= float(h);
      place(event->tfinger.x, event->tfinger.y);
      break;
    }
    case SDL_EVENT_PEN_MOTION:
      if (event->pmotion.windowID == id) place(event->pmotion.x, event->pmotion.y);
      break;
    case SDL_EVENT_PEN_DOWN:
    case SDL_EVENT_PEN_UP:
      if (event->ptouch.windowID == id) place(event->ptouch.x, event->ptouch.y);
      break;
    case SDL_EVENT_DROP_FILE:
    case SDL_EVENT_DROP_TEXT:
    case SDL_EVENT_DROP_POSITION:
      if (event->drop.windowID == id) place(event->drop.x, event->drop.y);
      break;
    default:
      break;
  }
  // Also true for events of other windows or other kinds, which are left as they are.
  return true;
}

bool SDL_SetRenderViewport(SDL_Renderer* renderer, const SDL_Rect* area) {
  refresh(renderer);
  View& view = view_of(renderer);
  view.has_viewport = area != nullptr;
  if (area) view.viewport = *area;
  apply(renderer);
  return true;
}
bool SDL_GetRenderViewport(SDL_Renderer* renderer, SDL_Rect* area) {
  refresh(renderer);
  // Without a viewport this is the presented area in drawing units: 1440 pixels at a scale of 2.25
  // are 640.
  const View& view = view_of(renderer);
  *area = view.has_viewport ? view.viewport
                            : SDL_Rect{0, 0, int(view.presented_w / (view.logical_x * view.scale_x)),
                                       int(view.presented_h / (view.logical_y * view.scale_y))};
  return true;
}
bool SDL_SetRenderClipRect(SDL_Renderer* renderer, const SDL_Rect* area) {
  refresh(renderer);
  View& view = view_of(renderer);
  view.has_clip = area != nullptr;
  // Emptied when clipping is switched off, so that SDL_GetRenderClipRect then gives an empty
  // rectangle.
  view.clip = area ? *area : SDL_Rect{};
  apply(renderer);
  return true;
}
bool SDL_GetRenderClipRect(SDL_Renderer* renderer, SDL_Rect* area) {
  *area = view_of(renderer).clip;
  return true;
}
bool SDL_RenderClipEnabled(SDL_Renderer* renderer) { return view_of(renderer).has_clip; }
bool SDL_SetRenderScale(SDL_Renderer* renderer, float x, float y) {
  refresh(renderer);
  view_of(renderer).scale_x = x;
  view_of(renderer).scale_y = y;
  apply(renderer);
  return true;
}
bool SDL_GetRenderScale(SDL_Renderer* renderer, float* x, float* y) {
  if (x) *x = view_of(renderer).scale_x;
  if (y) *y = view_of(renderer).scale_y;
  return true;
}

// Dividing by 255 loses nothing: byte_of() rounds back to the same byte.
bool SDL_SetRenderDrawColor(SDL_Renderer* renderer, Uint8 r, Uint8 g, Uint8 b, Uint8 a) {
  return SDL_SetRenderDrawColorFloat(renderer, float(r) / 255, float(g) / 255, float(b) / 255, float(a) / 255);
}
bool SDL_GetRenderDrawColor(SDL_Renderer* renderer, Uint8* r, Uint8* g, Uint8* b, Uint8* a) {
  if (r) *r = byte_of(renderer->colour.r);
  if (g) *g = byte_of(renderer->colour.g);
  if (b) *b = byte_of(renderer->colour.b);
  if (a) *a = byte_of(renderer->colour.a);
  return true;
}
// Values above 1 are kept for the getter, while SDL 2 gets them clamped.
bool SDL_SetRenderDrawColorFloat(SDL_Renderer* renderer, float r, float g, float b, float a) {
  renderer->colour = {r, g, b, a};
  use_colour(renderer);
  return true;
}
bool SDL_GetRenderDrawColorFloat(SDL_Renderer* renderer, float* r, float* g, float* b, float* a) {
  if (r) *r = renderer->colour.r;
  if (g) *g = renderer->colour.g;
  if (b) *b = renderer->colour.b;
  if (a) *a = renderer->colour.a;
  return true;
}
bool SDL_SetRenderDrawBlendMode(SDL_Renderer* renderer, SDL_BlendMode mode) {
  return layer::ok(sdl2::SDL_SetRenderDrawBlendMode(renderer->r, old_blend(mode)));
}
bool SDL_GetRenderDrawBlendMode(SDL_Renderer* renderer, SDL_BlendMode* mode) {
  sdl2::SDL_BlendMode found = sdl2::SDL_BLENDMODE_NONE;
  sdl2::SDL_GetRenderDrawBlendMode(renderer->r, &found);
  *mode = found;
  return true;
}
SDL_BlendMode SDL_ComposeCustomBlendMode(SDL_BlendFactor source_colour, SDL_BlendFactor target_colour,
                                         SDL_BlendOperation colour, SDL_BlendFactor source_alpha,
                                         SDL_BlendFactor target_alpha, SDL_BlendOperation alpha) {
  return sdl2::SDL_ComposeCustomBlendMode(sdl2::SDL_BlendFactor(source_colour), sdl2::SDL_BlendFactor(target_colour),
                                          sdl2::SDL_BlendOperation(colour), sdl2::SDL_BlendFactor(source_alpha),
                                          sdl2::SDL_BlendFactor(target_alpha), sdl2::SDL_BlendOperation(alpha));
}
bool SDL_SetRenderTextureAddressMode(SDL_Renderer* renderer, SDL_TextureAddressMode u, SDL_TextureAddressMode v) {
  if (u == SDL_TEXTURE_ADDRESS_WRAP || v == SDL_TEXTURE_ADDRESS_WRAP)
    return layer::failed("this renderer cannot repeat textures");
  // Kept for the getter and not passed to SDL 2; texture places in geometry are clamped to the
  // texture anyway.
  renderer->address_u = u;
  renderer->address_v = v;
  return true;
}
bool SDL_GetRenderTextureAddressMode(SDL_Renderer* renderer, SDL_TextureAddressMode* u, SDL_TextureAddressMode* v) {
  if (u) *u = renderer->address_u;
  if (v) *v = renderer->address_v;
  return true;
}

// ---- Drawing

bool SDL_RenderClear(SDL_Renderer* renderer) {
  refresh(renderer);
  return layer::ok(sdl2::SDL_RenderClear(renderer->r));
}
bool SDL_RenderPoint(SDL_Renderer* renderer, float x, float y) {
  refresh(renderer);
  return layer::ok(sdl2::SDL_RenderDrawPointF(renderer->r, x, y));
}
bool SDL_RenderLine(SDL_Renderer* renderer, float x1, float y1, float x2, float y2) {
  refresh(renderer);
  return layer::ok(sdl2::SDL_RenderDrawLineF(renderer->r, x1, y1, x2, y2));
}
bool SDL_RenderRect(SDL_Renderer* renderer, const SDL_FRect* area) {
  refresh(renderer);
  return layer::ok(sdl2::SDL_RenderDrawRectF(renderer->r, reinterpret_cast<const sdl2::SDL_FRect*>(area)));
}
bool SDL_RenderFillRect(SDL_Renderer* renderer, const SDL_FRect* area) {
  refresh(renderer);
  return layer::ok(sdl2::SDL_RenderFillRectF(renderer->r, reinterpret_cast<const sdl2::SDL_FRect*>(area)));
}

namespace {

bool whole(float value) { return value == std::floor(value); }

template <class T>
const T* vertex_at(const T* first, int stride, std::size_t index) {
  // The stride is in bytes, so this walks packed arrays and fields inside larger structs alike. A
  // stride of 0 gives the first element for every index.
  return reinterpret_cast<const T*>(reinterpret_cast<const Uint8*>(first) + std::ptrdiff_t(index) * stride);
}

// Without indices the vertices are taken in their own order.
Uint32 index_at(const void* indices, int bytes, int position) {
  if (!indices) return Uint32(position);
  if (bytes == 1) return static_cast<const Uint8*>(indices)[position];
  return bytes == 2 ? static_cast<const Uint16*>(indices)[position] : static_cast<const Uint32*>(indices)[position];
}

// SDL 2's software renderer fills two triangles that make a rectangle of one colour or one texel by its alpha, whatever
// the blend mode is. It can't pair triangles that come one at a time.
bool loses_blend_mode(SDL_Renderer* renderer, SDL_Texture* texture, const std::vector<float>& places) {
  if (!renderer->software) return false;
  SDL_BlendMode mode = SDL_BLENDMODE_BLEND;
  texture ? SDL_GetTextureBlendMode(texture, &mode) : SDL_GetRenderDrawBlendMode(renderer, &mode);
  // Plain alpha blending is what the shortcut does anyway, so nothing is lost there.
  if (mode == SDL_BLENDMODE_BLEND) return false;
  // Without a texture the colour alone may trigger the shortcut. With one, it takes vertices that
  // all share one texel: comparing the list with itself moved by one u, v pair shows whether all
  // pairs are equal.
  return !texture || (places.size() > 2 && std::equal(places.begin() + 2, places.end(), places.begin()));
}

// The view's whole area in drawing units.
SDL_FRect whole_view(SDL_Renderer* renderer) {
  const View& view = view_of(renderer);
  // Starts at 0,0 because drawing is counted from the viewport's corner.
  if (view.has_viewport) return {0, 0, float(view.viewport.w), float(view.viewport.h)};
  return {0, 0, view.presented_w / (view.logical_x * view.scale_x), view.presented_h / (view.logical_y * view.scale_y)};
}

// Software cuts a stretched picture at the clip rectangle by cutting its source to whole pixels, which stretches the
// rest by another measure. So an opaque picture is stretched first, and cut then.
bool bent_by_clip(SDL_Renderer* renderer, SDL_Texture* texture, const SDL_FRect& from, const SDL_FRect& to) {
  const View& view = view_of(renderer);
  // A picture copied at its own size has nothing to stretch, and less than one unit is not worth
  // the detour.
  if (!renderer->software || !view.has_clip || (from.w == to.w && from.h == to.h) || to.w < 1 || to.h < 1) return false;
  sdl2::SDL_BlendMode blend{};
  sdl2::SDL_GetTextureBlendMode(old(texture)->texture, &blend);
  const SDL_Rect& clip = view.clip;
  // Only a picture that sticks out of the clip rectangle gets cut, so one that lies inside takes
  // the plain copy.
  return blend == sdl2::SDL_BLENDMODE_NONE &&
         (to.x < float(clip.x) || to.y < float(clip.y) || to.x + to.w > float(clip.x + clip.w) ||
          to.y + to.h > float(clip.y + clip.h));
}

bool stretch_then_cut(SDL_Renderer* renderer, SDL_Texture* texture, const sdl2::SDL_Rect& area,
                      const sdl2::SDL_FRect& place) {
  const View& view = view_of(renderer);
  // The size is in output pixels, so the second copy no longer stretches: 100 units at a scale of
  // 2.25 make 225 pixels.
  sdl2::SDL_Texture* stretched =
      sdl2::SDL_CreateTexture(renderer->r, SDL_PIXELFORMAT_ARGB8888, sdl2::SDL_TEXTUREACCESS_TARGET,
                              std::max(int(place.w * view.logical_x * view.scale_x), 1),
                              std::max(int(place.h * view.logical_y * view.scale_y), 1));
  if (!stretched) return layer::ok(-1);
  // Asks SDL 2 for its own target, which for the window is the frame; renderer->target would be
  // null then.
  sdl2::SDL_Texture* target = sdl2::SDL_GetRenderTarget(renderer->r);
  int result = sdl2::SDL_SetRenderTarget(renderer->r, stretched);
  // The null target fills all of the new texture, so the whole picture is stretched by one
  // measure.
  if (!result) result = sdl2::SDL_RenderCopy(renderer->r, old(texture)->texture, &area, nullptr);
  sdl2::SDL_SetRenderTarget(renderer->r, target);
  // The change of target dropped viewport, clip and scale; the clip has to be back before the next
  // copy, which does the cutting.
  apply(renderer);
  if (!result) result = sdl2::SDL_RenderCopyF(renderer->r, stretched, nullptr, &place);
  sdl2::SDL_DestroyTexture(stretched);
  return layer::ok(result);
}

}  // namespace

bool SDL_RenderTexture(SDL_Renderer* renderer, SDL_Texture* texture, const SDL_FRect* source, const SDL_FRect* target) {
  refresh(renderer);
  const SDL_FRect from = source ? *source : SDL_FRect{0, 0, float(texture->w), float(texture->h)};
  const SDL_FRect to = target ? *target : whole_view(renderer);
  // SDL 2 cuts a source to whole pixels; as a quad it keeps its fractions. Software cuts it there too.
  if (!renderer->software && !(whole(from.x) && whole(from.y) && whole(from.w) && whole(from.h))) {
    // The alpha set on the texture travels in the vertex colour.
    float alpha = 1;
    SDL_GetTextureAlphaModFloat(texture, &alpha);
    const float xy[8] = {to.x, to.y, to.x + to.w, to.y, to.x + to.w, to.y + to.h, to.x, to.y + to.h};
    // Texture places are parts of the whole: in a texture 64 wide, x = 0.5 and w = 16 give about
    // 0.0078 to 0.2578.
    const float u0 = from.x / float(texture->w), u1 = (from.x + from.w) / float(texture->w);
    const float v0 = from.y / float(texture->h), v1 = (from.y + from.h) / float(texture->h);
    const float uv[8] = {u0, v0, u1, v0, u1, v1, u0, v1};
    const SDL_FColor colour{1, 1, 1, alpha};
    // Two triangles that share the diagonal from the top left to the bottom right corner.
    const Uint8 corners[6] = {0, 1, 2, 0, 2, 3};
    // The colour stride of 0 gives all four corners the same colour; 8 is the size of one pair of
    // floats.
    return SDL_RenderGeometryRaw(renderer, texture, xy, 8, &colour, 0, uv, 8, 4, corners, 6, 1);
  }
  const sdl2::SDL_Rect area{int(from.x), int(from.y), int(from.w), int(from.h)};
  const sdl2::SDL_FRect place{to.x, to.y, to.w, to.h};
  if (bent_by_clip(renderer, texture, from, to)) return stretch_then_cut(renderer, texture, area, place);
  return layer::ok(sdl2::SDL_RenderCopyF(renderer->r, old(texture)->texture, &area, &place));
}

bool SDL_RenderGeometryRaw(SDL_Renderer* renderer, SDL_Texture* texture, const float* xy, int xy_stride,
                           const SDL_FColor* colour, int colour_stride, const float* uv, int uv_stride, int vertices,
                           const void* indices, int index_count, int index_bytes) {
  refresh(renderer);
  // Kept between calls, one set for each thread, so that steady drawing doesn't allocate each
  // time.
  static thread_local std::vector<sdl2::SDL_Color> colours;
  static thread_local std::vector<float> places;
  static thread_local std::vector<Uint32> numbers;
  // Callers hand the same long array to many calls. Only the part of it that this one draws is converted.
  if (indices && index_count > 0 && index_bytes == 4) {
    const auto* given = static_cast<const Uint32*>(indices);
    const auto [lowest, highest] = std::minmax_element(given, given + index_count);
    // Checked before any vertex is read. A negative int index turns into a huge Uint32 and fails
    // here too.
    if (vertices <= 0 || *highest >= Uint32(vertices)) return layer::failed("Values of 'indices' out of bounds");
    // Indices 100, 101, 102, 102, 103, 100 become 0, 1, 2, 2, 3, 0. The arrays then start at
    // vertex 100, and 4 vertices are converted. Indices, arrays and count must all move together.
    const Uint32 first = *lowest;
    numbers.resize(std::size_t(index_count));
    std::transform(given, given + index_count, numbers.begin(), [first](Uint32 index) { return index - first; });
    xy = vertex_at(xy, xy_stride, first);
    colour = vertex_at(colour, colour_stride, first);
    if (uv) uv = vertex_at(uv, uv_stride, first);
    vertices = int(*highest - first + 1);
    indices = numbers.data();
  }
  // A negative count becomes zero instead of a huge size.
  colours.resize(std::size_t(std::max(vertices, 0)));
  for (std::size_t i = 0; i < colours.size(); ++i) {
    const SDL_FColor& c = *vertex_at(colour, colour_stride, i);
    colours[i] = {byte_of(c.r), byte_of(c.g), byte_of(c.b), byte_of(c.a)};
  }
  if (texture) {
    // SDL 2 refuses places outside the texture, which rounding can give.
    places.resize(colours.size() * 2);
    for (std::size_t i = 0; i < colours.size(); ++i) {
      const float* at = vertex_at(uv, uv_stride, i);
      places[i * 2] = std::clamp(at[0], 0.0f, 1.0f);
      places[i * 2 + 1] = std::clamp(at[1], 0.0f, 1.0f);
    }
  }
  // Draws count vertices from first on. Positions are still the caller's, with their stride, while
  // colours and texture places are packed copies; all three have to start at the same vertex.
  const auto draw = [&](int first, int count, const void* drawn, int drawn_count, int bytes) {
    const std::size_t at = std::size_t(first);
    return layer::ok(sdl2::SDL_RenderGeometryRaw(renderer->r, texture ? old(texture)->texture : nullptr,
                                                 vertex_at(xy, xy_stride, at), xy_stride, colours.data() + at,
                                                 sizeof(sdl2::SDL_Color), texture ? places.data() + 2 * at : nullptr,
                                                 2 * sizeof(float), count, drawn, drawn_count, bytes));
  };
  if (!loses_blend_mode(renderer, texture, places)) return draw(0, vertices, indices, index_count, index_bytes);
  // One triangle at a time, so that the software renderer can't pair them. One or two corners left
  // over at the end are not drawn.
  for (int first = 0; first + 3 <= (indices ? index_count : vertices); first += 3) {
    Uint32 corners[3];
    for (int i = 0; i < 3; ++i) corners[i] = index_at(indices, index_bytes, first + i);
    const auto [lowest, highest] = std::minmax({corners[0], corners[1], corners[2]});
    // Indices of 1 or 2 bytes did not go through the check above, so they are checked here.
    if (highest >= Uint32(vertices)) return layer::failed("Values of 'indices' out of bounds");
    // Corners 4, 5 and 7 become 0, 1 and 3, drawn from vertex 4 with a count of 4. SDL 2 gets only
    // the vertices this triangle spans.
    for (Uint32& corner : corners) corner -= lowest;
    if (!draw(int(lowest), int(highest - lowest + 1), corners, 3, 4)) return false;
  }
  return true;
}
bool SDL_RenderGeometry(SDL_Renderer* renderer, SDL_Texture* texture, const SDL_Vertex* vertices, int vertex_count,
                        const int* indices, int index_count) {
  constexpr int stride = sizeof(SDL_Vertex);
  // Positions, colours and texture places lie inside one struct, so each is walked with the size
  // of the whole vertex.
  return SDL_RenderGeometryRaw(renderer, texture, &vertices->position.x, stride, &vertices->color, stride,
                               &vertices->tex_coord.x, stride, vertex_count, indices, index_count, sizeof(int));
}

SDL_Surface* SDL_RenderReadPixels(SDL_Renderer* renderer, const SDL_Rect* area) {
  refresh(renderer);
  const View& view = view_of(renderer);
  // The area is counted from the presented picture's corner. With 640x480 letterboxed in
  // 1920x1080, left is 240 and right 1680, so x = 0 with a width of 100 reads columns 240 to 339.
  const int left = int(view.offset_x), top = int(view.offset_y);
  const int right = left + int(view.presented_w), bottom = top + int(view.presented_h);
  // The lower bound of 0 matters with OVERSCAN, where left or top can lie outside the output.
  const int x0 = std::max(area ? area->x + left : left, std::max(left, 0));
  const int y0 = std::max(area ? area->y + top : top, std::max(top, 0));
  const int x1 = std::min(area ? area->x + left + area->w : right, std::min(right, view.output_w));
  const int y1 = std::min(area ? area->y + top + area->h : bottom, std::min(bottom, view.output_h));
  if (x1 <= x0 || y1 <= y0) {
    layer::failed("Can't read outside the current viewport");
    return nullptr;
  }
  // Has the size of the part that could be read, which may be smaller than the area asked for.
  SDL_Surface* surface = SDL_CreateSurface(x1 - x0, y1 - y0, SDL_PIXELFORMAT_ARGB8888);
  if (!surface) return nullptr;
  // SDL 2 reads relative to its viewport's corner on some renderers: read with the whole output as viewport.
  sdl2::SDL_RenderSetScale(renderer->r, 1, 1);
  sdl2::SDL_RenderSetViewport(renderer->r, nullptr);
  const sdl2::SDL_Rect place{x0, y0, x1 - x0, y1 - y0};
  const bool read =
      sdl2::SDL_RenderReadPixels(renderer->r, &place, SDL_PIXELFORMAT_ARGB8888, surface->pixels, surface->pitch) == 0;
  // Puts the caller's view back, also when reading failed.
  apply(renderer);
  if (read) return surface;
  SDL_DestroySurface(surface);
  return nullptr;
}

bool SDL_FlushRenderer(SDL_Renderer* renderer) { return layer::ok(sdl2::SDL_RenderFlush(renderer->r)); }

bool SDL_RenderPresent(SDL_Renderer* renderer) {
  if (renderer->target) return layer::failed("You can't present on a render target");
  if (renderer->software) {
    sdl2::SDL_RenderPresent(renderer->r);
    return true;
  }
  // From here to the copy SDL 2 draws into the window itself. Scale, viewport and clip are reset
  // so that the frame covers all of it.
  sdl2::SDL_SetRenderTarget(renderer->r, nullptr);
  sdl2::SDL_RenderSetScale(renderer->r, 1, 1);
  sdl2::SDL_RenderSetViewport(renderer->r, nullptr);
  sdl2::SDL_RenderSetClipRect(renderer->r, nullptr);
  if (renderer->frame) sdl2::SDL_RenderCopy(renderer->r, renderer->frame, nullptr, nullptr);
  sdl2::SDL_RenderPresent(renderer->r);
  // Drawing goes on into the frame, not into the window's own buffer. The change of target and the
  // resets above make the apply() after it necessary.
  bind_window(renderer);
  apply(renderer);
  return true;
}
