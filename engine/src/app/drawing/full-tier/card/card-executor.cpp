/*
 * Creates, fills and frees the textures of pages and render targets, and finds out what the
 * renderer can do. `open` comes first: it probes blend and scale modes and sets the renderer last,
 * which is what lets the other calls through. Creating a page or target checks its description,
 * makes the textures and only then files them in a handle table, so a failure halfway leaves no
 * handle behind. Faults go through `refuse`, or `fail` where SDL has an error to add, and land in
 * `error_`.
 */
#include "app/drawing/full-tier/card/card-executor.h"

#include <algorithm>
#include <bit>
#include <string_view>

namespace zq::app::card {
namespace {

using std::to_string;

// The edge limit holds for the texture, supersampling included: a target of 2048 pixels at factor
// 8 has 16,384 texels and just fits.
constexpr u32 largest_edge = 16'384, largest_factor = 16;
constexpr std::size_t most_pages = 4096, most_targets = 64;

std::string size_text(const SDL_Texture& texture) {
  return card::size_text(static_cast<u64>(texture.w), static_cast<u64>(texture.h));
}

}  // namespace

std::string size_text(u64 width, u64 height) { return to_string(width) + "x" + to_string(height); }

// SDL's message is read at once, so call this before any further SDL call that could replace it.
bool Executor::fail(const std::string& call) { return refuse(call + ": " + SDL_GetError()); }

bool Executor::refuse(std::string reason) {
  error_ = std::move(reason);
  return false;
}

// Closes first, so both handle tables start empty. The renderer is stored only at the end: after a
// failed open `is_open` is false and other calls are refused.
bool Executor::open(SDL_Renderer* renderer, u32 texture_limit) {
  close();
  if (!renderer) return refuse("no renderer to run card frames on");
  capabilities_ = {};
  statistics_ = {};
  texture_limit_ = texture_limit;
  const char* name = SDL_GetRendererName(renderer);
  // SDL may answer null for the name, which a string view can't be made from.
  const bool software = name && std::string_view{name} == SDL_SOFTWARE_RENDERER;
  page_access_ = software ? SDL_TEXTUREACCESS_STREAMING : SDL_TEXTUREACCESS_STATIC;
  capabilities_.clamps_addresses =
      SDL_SetRenderTextureAddressMode(renderer, SDL_TEXTURE_ADDRESS_CLAMP, SDL_TEXTURE_ADDRESS_CLAMP);
  // Multiplies the destination's colour by one minus the source's alpha and keeps the
  // destination's alpha: alpha 0.25 over 0.8 leaves 0.6. The source's colour plays no part.
  darken_mode_ =
      SDL_ComposeCustomBlendMode(SDL_BLENDFACTOR_ZERO, SDL_BLENDFACTOR_ONE_MINUS_SRC_ALPHA, SDL_BLENDOPERATION_ADD,
                                 SDL_BLENDFACTOR_ZERO, SDL_BLENDFACTOR_ONE, SDL_BLENDOPERATION_ADD);
  // Takes the smaller of source and destination in each colour channel and keeps the destination's
  // alpha.
  minimum_mode_ = SDL_ComposeCustomBlendMode(SDL_BLENDFACTOR_ONE, SDL_BLENDFACTOR_ONE, SDL_BLENDOPERATION_MINIMUM,
                                             SDL_BLENDFACTOR_ZERO, SDL_BLENDFACTOR_ONE, SDL_BLENDOPERATION_ADD);

  // Setting a mode on a texture is how SDL is asked whether the renderer supports it, hence one
  // texel to try them on.
  const TextureHandle probe{SDL_CreateTexture(renderer, SDL_PIXELFORMAT_ABGR8888, SDL_TEXTUREACCESS_STATIC, 1, 1)};
  if (!probe) return fail("SDL_CreateTexture of the blend probe");
  capabilities_.has_darken_blend = SDL_SetTextureBlendMode(probe.get(), darken_mode_);
  capabilities_.has_minimum_blend = SDL_SetTextureBlendMode(probe.get(), minimum_mode_);
  capabilities_.has_premultiplied_blend = SDL_SetTextureBlendMode(probe.get(), SDL_BLENDMODE_BLEND_PREMULTIPLIED);
  capabilities_.has_pixel_art = SDL_SetTextureScaleMode(probe.get(), SDL_SCALEMODE_PIXELART);
  // A mode refused above is an answer and not a failure; its message mustn't turn up in a later
  // error.
  SDL_ClearError();
  renderer_ = renderer;
  return true;
}

// Error, capabilities and statistics stay readable after closing; the next successful start of
// `open` resets the latter two.
void Executor::close() {
  pages_ = {};
  targets_ = {};
  scratch_ = {};
  renderer_ = nullptr;
}

// Both pixel formats take 4 bytes a texel. A page of 1024x1024 with two levels counts 4,194,304 +
// 1,048,576 = 5,242,880 bytes. Drivers may use more.
u64 Executor::texture_bytes() const {
  u64 bytes = 0;
  const auto add = [&bytes](const std::vector<Texture>& textures) {
    for (const Texture& texture : textures)
      bytes += 4 * static_cast<u64>(texture.get()->w) * static_cast<u64>(texture.get()->h);
  };
  pages_.each([&](const Page& page) { add(page.levels); });
  targets_.each([&](const Target& target) { add(target.pictures); });
  return bytes;
}

// Targets are always read smoothed: drawing one at half its size is what takes the mean of four texels.
bool Executor::make_texture(std::vector<Texture>& into, SDL_TextureAccess access, u32 width, u32 height) {
  // Both modes are set outright because SDL's defaults for a new texture differ from the records,
  // and the run skips any call whose mode is recorded already. On failure the unfinished entry
  // stays in `into` for the caller to drop, and SDL's message is left for the caller's `fail`.
  const bool target = access == SDL_TEXTUREACCESS_TARGET;
  Texture& texture = into.emplace_back();
  texture.scale_in_force = target ? SDL_SCALEMODE_LINEAR : SDL_SCALEMODE_NEAREST;
  texture.handle.reset(SDL_CreateTexture(renderer_, target ? SDL_PIXELFORMAT_ARGB8888 : SDL_PIXELFORMAT_ABGR8888,
                                         access, static_cast<int>(width), static_cast<int>(height)));
  return texture.handle && SDL_SetTextureScaleMode(texture.get(), texture.scale_in_force) &&
         SDL_SetTextureBlendMode(texture.get(), texture.blend_in_force);
}

// --- Pages ---

bool Executor::check_page(const PageDescription& description) {
  const auto [width, height, levels] = description;
  const std::string what = "a page of " + size_text(width, height) + " texels ";
  const u32 edge = std::max(width, height);
  if (!is_open()) return refuse("the executor is not open");
  if (!width || !height) return refuse(what + "has no texels");
  if (edge > largest_edge) return refuse(what + "is beyond the largest page edge of " + to_string(largest_edge));
  if (texture_limit_ && edge > texture_limit_)
    return refuse(what + "is beyond the renderer's texture limit of " + to_string(texture_limit_));
  if (levels < 1 || levels > most_levels)
    return refuse("a page of " + to_string(levels) + " levels; a page has 1 to " + to_string(most_levels));
  return pages_.size() < most_pages || refuse(to_string(most_pages) + " pages are alive already");
}

// The texels are undefined until `update_page` writes them. If a level fails, the page goes out of
// scope together with the levels already made.
PageHandle Executor::create_page(const PageDescription& description) {
  if (!check_page(description)) return 0;
  Page page;
  for (u32 level = 0; level < description.levels; ++level) {
    // Sides are halved rounding down but never reach 0: level 2 of a 5x3 page is 1x1.
    const u32 width = std::max(description.width >> level, 1u), height = std::max(description.height >> level, 1u);
    if (make_texture(page.levels, page_access_, width, height)) continue;
    fail("SDL_CreateTexture of page level " + to_string(level) + " (" + size_text(width, height) + ")");
    return 0;
  }
  return pages_.add(std::move(page));
}

// `texels` points at the part's first texel, not the level's, and `pitch` is the distance in bytes
// between its rows, which may be wider than the part.
bool Executor::update_page(PageHandle page, u8 level, const std::optional<Rect>& part, const u8* texels, u32 pitch) {
  if (!page_alive(page)) return refuse("page " + to_string(page) + " is not alive");
  SDL_Texture* texture = page_texture(page, level);
  if (!texture) return refuse("page " + to_string(page) + " has no level " + to_string(level));
  const auto [x, y, w, h] = part.value_or(Rect{0, 0, texture->w, texture->h});
  // With the part inside the texture, 4 * w can't overflow in the pitch check that follows: a part
  // 10 texels wide needs at least 40 bytes a row.
  if (x < 0 || y < 0 || w < 1 || h < 1 || i64{x} + w > texture->w || i64{y} + h > texture->h) {
    return refuse("a part at " + to_string(x) + "," + to_string(y) + " of " + to_string(w) + "x" + to_string(h) +
                  " outside level " + to_string(level) + " of " + size_text(*texture));
  }
  if (!texels) return refuse("no texels to write");
  if (pitch < 4 * static_cast<u32>(w)) {
    return refuse("a pitch of " + to_string(pitch) + " bytes under the " + to_string(4 * w) + " of the part's " +
                  to_string(w) + " texels");
  }
  // SDL takes the pitch as a signed int.
  if (pitch > INT32_MAX) return refuse("a pitch of " + to_string(pitch) + " bytes is beyond reach");
  const SDL_Rect area{x, y, w, h};
  return SDL_UpdateTexture(texture, &area, texels, static_cast<int>(pitch)) ||
         fail("SDL_UpdateTexture of page level " + to_string(level));
}

// Null for a dead page as for a missing level; callers that need to tell them apart ask
// `page_alive`.
SDL_Texture* Executor::page_texture(PageHandle page, u8 level) const {
  const Page* found = pages_.find(page);
  return found && level < found->levels.size() ? found->levels[level].get() : nullptr;
}

// --- Render targets ---

bool Executor::check_target(u32 width, u32 height, u32 factor, const std::string& what) {
  // Taken in 64 bits so that a huge size can't wrap and pass: 5000 pixels at factor 4 need 20,000
  // texels and are refused. Factor 0 isn't a power of two and is refused as well.
  const u64 edge = u64{std::max(width, height)} * factor;
  if (!is_open()) return refuse("the executor is not open");
  if (!std::has_single_bit(factor) || factor > largest_factor) {
    return refuse("a supersampling factor of " + to_string(factor) +
                  "; a render target takes a power of two from 1 to " + to_string(largest_factor));
  }
  if (!width || !height) return refuse("a render target of " + size_text(width, height) + " pixels has no pixels");
  if (edge > largest_edge) return refuse(what + ", beyond the largest target edge of " + to_string(largest_edge));
  if (texture_limit_ && edge > texture_limit_)
    return refuse(what + ", beyond the renderer's texture limit of " + to_string(texture_limit_));
  return targets_.size() < most_targets || refuse(to_string(most_targets) + " render targets are alive already");
}

TargetHandle Executor::create_target(u32 width, u32 height, u32 factor, bool with_half) {
  const std::string what = "a render target of " + size_text(width, height) + " at factor " + to_string(factor) +
                           " needs a texture of " + size_text(u64{width} * factor, u64{height} * factor);
  if (!check_target(width, height, factor, what)) return 0;
  // The last halving is the resolve itself.
  const i32 halves = std::max(std::countr_zero(factor) - 1, with_half ? 1 : 0);
  Target target{.pictures = {}, .factor = factor};
  // Factor 8 at 640 pixels wide gives pictures of 5120, 2560 and 1280 texels, and the resolve goes
  // from 1280 to 640. Factors 1 and 2 need no half for this and get one only if asked. The product
  // fits 32 bits, as `check_target` has bounded it.
  for (i32 i = 0; i <= halves; ++i) {
    if (make_texture(target.pictures, SDL_TEXTUREACCESS_TARGET, width * factor >> i, height * factor >> i)) continue;
    fail((i ? "SDL_CreateTexture of a half of " : "SDL_CreateTexture of ") + what);
    return 0;
  }
  return prepare_pictures(target, what) ? targets_.add(std::move(target)) : 0;
}

// Preparing changes the bound target and draw colour, which belong to whoever is drawing, so both
// are put back even after a failure. The error then stays that of the preparation.
bool Executor::prepare_pictures(const Target& target, const std::string& what) {
  SDL_Texture* bound = SDL_GetRenderTarget(renderer_);
  Colour colour{0, 0, 0, 0};
  bool prepared = SDL_GetRenderDrawColorFloat(renderer_, &colour.r, &colour.g, &colour.b, &colour.a) ||
                  fail("SDL_GetRenderDrawColorFloat before preparing " + what);
  // SDL keeps the scale with each target, so it is set once here: drawing into the full picture is
  // in pixels, while the halves are drawn in their own texels.
  for (std::size_t i = 0; prepared && i < target.pictures.size(); ++i)
    prepared = prepare_target(target.pictures[i].get(), i ? 1 : target.factor, i ? "a half of " + what : what);
  const bool rebound = SDL_SetRenderTarget(renderer_, bound);
  const bool recoloured = SDL_SetRenderDrawColorFloat(renderer_, colour.r, colour.g, colour.b, colour.a);
  return prepared && ((rebound && recoloured) || fail("SDL putting back the target and draw colour after " + what));
}

// Drivers short of memory hand out targets that hold nothing: each has to show one pixel first.
bool Executor::prepare_target(SDL_Texture* texture, u32 scale, const std::string& what) {
  // Three different values, so a blank pixel or one with its channels swapped doesn't pass.
  constexpr std::array<u8, 3> proof{90, 165, 60};
  if (!SDL_SetRenderTarget(renderer_, texture) ||
      !SDL_SetRenderScale(renderer_, static_cast<f32>(scale), static_cast<f32>(scale)) ||
      !SDL_SetRenderDrawColor(renderer_, proof[0], proof[1], proof[2], 255) || !SDL_RenderClear(renderer_))
    return fail("SDL clearing " + what);
  // Reading back also makes SDL carry out the clear, which it may only have queued.
  const SDL_Rect corner{0, 0, 1, 1};
  SDL_Surface* picture = SDL_RenderReadPixels(renderer_, &corner);
  if (!picture) return fail("SDL_RenderReadPixels of " + what);
  std::array<u8, 3> seen{};
  const bool read = SDL_ReadSurfacePixel(picture, 0, 0, &seen[0], &seen[1], &seen[2], nullptr);
  // Freed before the result is looked at, so no way out leaks it.
  SDL_DestroySurface(picture);
  if (!read) return fail("SDL_ReadSurfacePixel of " + what);
  if (seen != proof) {
    return refuse("the one pixel read back from " + what + " is " + to_string(seen[0]) + "," + to_string(seen[1]) +
                  "," + to_string(seen[2]) + ", not the colour it was cleared to");
  }
  return (SDL_SetRenderDrawColor(renderer_, 0, 0, 0, 0) && SDL_RenderClear(renderer_)) ||
         fail("SDL clearing " + what + " transparent");
}

// The full picture, at `factor` texels to the pixel, not one of its halves.
SDL_Texture* Executor::target_texture(TargetHandle target) const {
  const Target* found = targets_.find(target);
  return found ? found->pictures.front().get() : nullptr;
}

}  // namespace zq::app::card
