/*
 * Checks a renderer by drawing small pictures whose right result is known and reading them back.
 * run_function_test makes a FunctionTest and runs three steps: a cleared target, a reduction by
 * half, and a chain of magnifying, reducing and overlaying that is compared with the processor's
 * own scaler. The steps share the renderer and a list of textures. A step reports trouble by
 * throwing, which skips those after it and becomes the result's message. failing_call_name stands
 * apart and turns an error text into a short name.
 */
#include "app/drawing/renderer/function-test.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <array>
#include <cstdlib>
#include <stdexcept>
#include <utility>
#include <vector>

#include "app/drawing/output/pixels/layer-scaling.h"
#include "app/drawing/output/pixels/tiled-texture.h"
#include "present/world/scaling-filters.h"

namespace zq::app {
namespace {

constexpr u32 opaque = 0xFF000000;

// Noise that is the same on every machine.
class Pattern {
 public:
  explicit Pattern(u32 seed) : state_(seed) {}
  u8 next() {
    // Unsigned arithmetic wraps, which keeps the sequence the same everywhere. The top byte is
    // taken because the low bits of such a generator repeat after short periods.
    state_ = state_ * 1'664'525 + 1'013'904'223;
    return static_cast<u8>(state_ >> 24);
  }
  u32 next_pixel() {
    // Declarators are evaluated from left to right, so the bytes go to red, green and blue in a
    // fixed order. Calls within one expression would leave that order open.
    const u32 red = next(), green = next(), blue = next();
    return opaque | red << 16 | green << 8 | blue;
  }

 private:
  u32 state_;
};
constexpr u32 picture_seed = 625'341'585, overlay_seed = 1'812'433'253;

// Channel 0 is red (shift 16), 1 green (shift 8) and 2 blue (shift 0), the same order as the bytes
// that read returns.
u8 channel_of(u32 pixel, std::size_t channel) { return static_cast<u8>(pixel >> (16 - channel * 8)); }

class FunctionTest {
 public:
  explicit FunctionTest(SDL_Renderer* renderer) : renderer_(renderer) {
    // Kept because target changes the draw colour. If it cannot be read, the destructor leaves the
    // colour alone.
    colour_known_ = SDL_GetRenderDrawColor(renderer, &colour_[0], &colour_[1], &colour_[2], &colour_[3]);
  }
  FunctionTest(const FunctionTest&) = delete;
  FunctionTest& operator=(const FunctionTest&) = delete;
  ~FunctionTest() {
    // The destructor's body runs before textures_ is destroyed, so none of them is still the
    // target by then. It sets the default target, not one remembered from before the test.
    SDL_SetRenderTarget(renderer_, nullptr);
    if (colour_known_) SDL_SetRenderDrawColor(renderer_, colour_[0], colour_[1], colour_[2], colour_[3]);
  }

  void clears_targets() {
    // Three different channel values make swapped channels show as well as a wrong colour.
    target(4, 4, SDL_SCALEMODE_NEAREST, {48, 144, 192});
    const std::vector<u8> pixel = read({1, 2, 1, 1});
    if (pixel != std::vector<u8>{48, 144, 192})
      throw std::runtime_error("a render target read back another colour than it was cleared to");
  }

  void halves_pictures(bool faulty) {
    Pattern pattern{picture_seed};
    std::array<u32, 16> pixels;
    for (u32& pixel : pixels) pixel = pattern.next_pixel();
    SDL_Texture* source = picture(4, 4, pixels.data(), faulty ? SDL_SCALEMODE_NEAREST : SDL_SCALEMODE_LINEAR);
    target(2, 2, SDL_SCALEMODE_NEAREST);
    draw(source, nullptr, {0, 0, 2, 2});
    const std::vector<u8> halved = read({0, 0, 2, 2});
    // Each target pixel's centre falls where four texels meet, so LINEAR weighs them equally. i
    // counts bytes: i = 9 is the red of the lower right pixel, first is 8 + 2 = 10, and the texels
    // are 10, 11, 14 and 15.
    for (std::size_t i = 0; i < 12; ++i) {
      const std::size_t first = i / 6 * 8 + i / 3 % 2 * 2, channel = i % 3;
      // Starting at 2 makes the division by 4 round to nearest.
      int sum = 2;
      for (const std::size_t at : {first, first + 1, first + 4, first + 5}) sum += channel_of(pixels[at], channel);
      if (std::abs(halved[i] - sum / 4) > 2)
        throw std::runtime_error("a LINEAR reduction by half did not read back the texels' average");
    }
  }

  // Magnifies a picture, reduces it smoothly, and lays another over it.
  void draws_chains(bool faulty) {
    constexpr u32 side = 32, bordered = side + 2, doubled = 2 * side, shown = 48;
    Pattern pattern{picture_seed};
    std::vector<u8> rgb(side * side * 3);
    for (u8& channel : rgb) channel = pattern.next();
    std::vector<u32> border(bordered * bordered);
    for (u32 i = 0; i < border.size(); ++i) {
      // Maps a bordered coordinate to the picture: 0 and 1 give 0, 32 and 33 give 31. The border
      // thus repeats the edge pixels, and a sample just outside the inner rectangle still finds
      // the edge colour.
      const auto inside = [](u32 at) { return std::clamp(static_cast<int>(at) - 1, 0, static_cast<int>(side) - 1); };
      const u8* from =
          &rgb[static_cast<std::size_t>(inside(i / bordered) * static_cast<int>(side) + inside(i % bordered)) * 3];
      border[i] = opaque | static_cast<u32>(from[0]) << 16 | static_cast<u32>(from[1]) << 8 | from[2];
    }
    // Starts as zeroes, which are fully transparent, so only the square from 12 to 29 covers what
    // lies beneath.
    std::vector<u32> overlay(shown * shown);
    Pattern overlay_pattern{overlay_seed};
    for (u32 y = 12; y < 30; ++y)
      for (u32 x = 12; x < 30; ++x) overlay[y * shown + x] = overlay_pattern.next_pixel();

    SDL_Texture* source = picture(bordered, bordered, border.data(), SDL_SCALEMODE_NEAREST);
    SDL_Texture* large = target(doubled, doubled, faulty ? SDL_SCALEMODE_NEAREST : SDL_SCALEMODE_LINEAR);
    const SDL_FRect inner{1, 1, side, side};
    draw(source, &inner, {0, 0, doubled, doubled});
    // The new target has to come first, as large cannot be drawn from while it is still the
    // target. Going from 32 to 64 and down to 48 makes 1.5 overall, the scale that expected uses.
    target(shown, shown, SDL_SCALEMODE_NEAREST);
    draw(large, nullptr, {0, 0, shown, shown});
    SDL_Texture* above = picture(shown, shown, overlay.data(), SDL_SCALEMODE_NEAREST, SDL_BLENDMODE_BLEND);
    draw(above, nullptr, {0, 0, shown, shown});
    compare(read({0, 0, shown, shown}), expected(rgb, side, overlay, shown));
  }

 private:
  static std::vector<u8> expected(const std::vector<u8>& rgb, u32 side, const std::vector<u32>& overlay, u32 shown) {
    namespace world = present::world_renderer;
    std::vector<u8> out(std::size_t{shown} * shown * 3);
    const world::RgbTarget target{out.data(), shown, shown, shown};
    world::sharp_bilinear_rgb24({rgb.data(), side, side, side}, {.scale_x = 1.5, .scale_y = 1.5}, 2, target);
    world::overlay_rgb24(target, overlay.data(), shown);
    return out;
  }

  static void compare(const std::vector<u8>& drawn, const std::vector<u8>& computed) {
    int most = 0, sum = 0;
    for (std::size_t i = 0; i < std::min(drawn.size(), computed.size()); ++i) {
      const int difference = std::abs(drawn[i] - computed[i]);
      most = std::max(most, difference);
      sum += difference;
    }
    // A single byte may be off by 3, but the mean by no more than one half: 48 by 48 pixels have
    // 6912 bytes, so the sum may reach 3456.
    if (most > 3 || sum * 2 > static_cast<int>(computed.size()))
      throw std::runtime_error("the known pattern did not read back as the processor computes it");
  }

  [[noreturn]] static void fail(const char* step) {
    throw std::runtime_error(std::string{step} + ": " + SDL_GetError());
  }

  SDL_Texture* make(u32 width, u32 height, SDL_TextureAccess access, SDL_ScaleMode scale, SDL_BlendMode blend) {
    TextureHandle texture{SDL_CreateTexture(renderer_, SDL_PIXELFORMAT_ARGB8888, access, static_cast<int>(width),
                                            static_cast<int>(height))};
    if (!texture) fail("SDL_CreateTexture");
    if (!SDL_SetTextureBlendMode(texture.get(), blend) || !SDL_SetTextureScaleMode(texture.get(), scale))
      fail("a texture's blend or scale mode");
    // The list keeps the texture until the test ends; callers get a plain pointer and free
    // nothing.
    textures_.push_back(std::move(texture));
    return textures_.back().get();
  }

  SDL_Texture* picture(u32 width, u32 height, const u32* pixels, SDL_ScaleMode scale,
                       SDL_BlendMode blend = SDL_BLENDMODE_NONE) {
    SDL_Texture* texture = make(width, height, SDL_TEXTUREACCESS_STREAMING, scale, blend);
    if (!SDL_UpdateTexture(texture, nullptr, pixels, static_cast<int>(width * 4))) fail("SDL_UpdateTexture");
    return texture;
  }

  // What is drawn next goes there.
  SDL_Texture* target(u32 width, u32 height, SDL_ScaleMode scale, std::array<u8, 3> colour = {}) {
    SDL_Texture* texture = make(width, height, SDL_TEXTUREACCESS_TARGET, scale, SDL_BLENDMODE_NONE);
    // The target stays set after the return; draw and read work on it until the next call.
    if (!SDL_SetRenderTarget(renderer_, texture) ||
        !SDL_SetRenderDrawColor(renderer_, colour[0], colour[1], colour[2], 255) || !SDL_RenderClear(renderer_)) {
      fail("clearing a render target");
    }
    return texture;
  }

  void draw(SDL_Texture* texture, const SDL_FRect* source, const SDL_FRect& place) {
    if (!SDL_RenderTexture(renderer_, texture, source, &place)) fail("SDL_RenderTexture");
  }

  std::vector<u8> read(const SDL_Rect& area) {
    const std::unique_ptr<SDL_Surface, void (*)(SDL_Surface*)> pixels{SDL_RenderReadPixels(renderer_, &area),
                                                                      SDL_DestroySurface};
    if (!pixels) fail("SDL_RenderReadPixels");
    std::vector<u8> rgb(static_cast<std::size_t>(area.w * area.h) * 3);
    u8 alpha = 0;
    // The surface's pixel format is up to SDL and the renderer, so each pixel is converted on its
    // own; alpha is dropped.
    for (int i = 0; i < area.w * area.h; ++i) {
      u8* out = &rgb[static_cast<std::size_t>(i) * 3];
      if (!SDL_ReadSurfacePixel(pixels.get(), i % area.w, i / area.w, &out[0], &out[1], &out[2], &alpha))
        fail("SDL_ReadSurfacePixel");
    }
    return rgb;
  }

  SDL_Renderer* renderer_;
  std::array<u8, 4> colour_{};
  bool colour_known_ = false;
  std::vector<TextureHandle> textures_;
};

}  // namespace

FunctionTestResult run_function_test(SDL_Renderer* renderer, const FunctionTestFaults& faults) {
  FunctionTestResult result;
  if (!renderer) {
    result.message = "there is no renderer";
    return result;
  }
  try {
    // It is destroyed at the end of the try block, also when a step throws, so the default target
    // is back before probe_pixelart runs.
    FunctionTest test{renderer};
    test.clears_targets();
    test.halves_pictures(faults.nearest_reduction);
    test.draws_chains(faults.nearest_magnified);
    result.ok = true;
  } catch (const std::exception& error) {
    result.message = error.what();
  }
  result.pixelart = result.ok && probe_pixelart(renderer, nullptr);
  return result;
}

std::string failing_call_name(std::string_view error) {
  constexpr std::size_t longest = 64;
  std::string name;
  bool gap = false;
  for (const char c : error.substr(0, error.find(':'))) {
    const bool passes =
        (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9') || c == '-' || c == '_';
    if (!passes) {
      // A run of other characters is held back as one dash until a passing one follows, and is
      // dropped at the front: "a texture's blend" becomes "a-texture-s-blend".
      gap = !name.empty();
      continue;
    }
    // A dash is added only with a character behind it, so both must fit: 62 characters grow to 64,
    // while at 63 the name ends.
    if (gap && name.size() + 1 >= longest) break;
    if (std::exchange(gap, false)) name += '-';
    if (name.size() == longest) break;
    name += c;
  }
  while (name.ends_with('-')) name.pop_back();
  return name.empty() ? "unnamed" : name;
}

}  // namespace zq::app
