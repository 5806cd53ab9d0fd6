// Drawing, reading back and showing.
#include <algorithm>
#include <cmath>
#include <vector>

#include "renderer.h"

using namespace layer;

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
  // The cast relies on both versions laying out a rectangle as the same four floats. SDL 2 takes a
  // null area as the whole target.
  return layer::ok(sdl2::SDL_RenderDrawRectF(renderer->r, reinterpret_cast<const sdl2::SDL_FRect*>(area)));
}
bool SDL_RenderFillRect(SDL_Renderer* renderer, const SDL_FRect* area) {
  refresh(renderer);
  return layer::ok(sdl2::SDL_RenderFillRectF(renderer->r, reinterpret_cast<const sdl2::SDL_FRect*>(area)));
}

namespace {

// Tells whether a cast to int would lose a fraction: -2.0 is whole and 1.5 is not.
bool whole(float value) { return value == std::floor(value); }

// The stride is in bytes, so the step is taken on a byte pointer and can cross interleaved fields.
// A stride of 0 gives the first element for every index, which lets one colour serve all corners.
template <class T>
const T* vertex_at(const T* first, int stride, std::size_t index) {
  return reinterpret_cast<const T*>(reinterpret_cast<const Uint8*>(first) + std::ptrdiff_t(index) * stride);
}

Uint32 index_at(const void* indices, int bytes, int position) {
  // Without indices the vertices are used in their given order, so a position is its own index.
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
  // Blending by alpha is what the shortcut does anyway, so nothing is lost in this mode.
  if (mode == SDL_BLENDMODE_BLEND) return false;
  // Places holds pairs of u and v. Comparing the list with itself moved on by one pair succeeds
  // only if all pairs are equal, which means a single texel.
  return !texture || (places.size() > 2 && std::equal(places.begin() + 2, places.end(), places.begin()));
}

// The view's whole area in drawing units.
SDL_FRect whole_view(SDL_Renderer* renderer) {
  const View& view = view_of(renderer);
  // Drawing is relative to the viewport's corner, so the area starts at 0, 0 and not at the
  // viewport's own position.
  if (view.has_viewport) return {0, 0, float(view.viewport.w), float(view.viewport.h)};
  // Pixels are divided by both scales: 1280 pixels with a logical scale of 2 and a render scale of
  // 2 are 320 units.
  return {0, 0, view.presented_w / (view.logical_x * view.scale_x), view.presented_h / (view.logical_y * view.scale_y)};
}

// Software cuts a stretched picture at the clip rectangle by cutting its source to whole pixels, which stretches the
// rest by another measure. So an opaque picture is stretched first, and cut then.
bool bent_by_clip(SDL_Renderer* renderer, SDL_Texture* texture, const SDL_FRect& from, const SDL_FRect& to) {
  const View& view = view_of(renderer);
  // A picture drawn at its own size has no measure to bend, and one under a unit in size is left
  // to the usual path.
  if (!renderer->software || !view.has_clip || (from.w == to.w && from.h == to.h) || to.w < 1 || to.h < 1) return false;
  sdl2::SDL_BlendMode blend{};
  sdl2::SDL_GetTextureBlendMode(old(texture)->texture, &blend);
  const SDL_Rect& clip = view.clip;
  // Only a picture that crosses an edge of the clip is cut. With a clip from 10 to 110, one that
  // starts at 50 and is 80 wide reaches 130 and counts.
  return blend == sdl2::SDL_BLENDMODE_NONE &&
         (to.x < float(clip.x) || to.y < float(clip.y) || to.x + to.w > float(clip.x + clip.w) ||
          to.y + to.h > float(clip.y + clip.h));
}

// Stretches the picture into a temporary texture as large as its final size in pixels, then copies
// that to its place, where the clip can cut it without changing the stretch.
bool stretch_then_cut(SDL_Renderer* renderer, SDL_Texture* texture, const sdl2::SDL_Rect& area,
                      const sdl2::SDL_FRect& place) {
  const View& view = view_of(renderer);
  // A place 100 wide with scales of 2 and 1.5 needs 300 pixels. At least 1 is asked for, since SDL
  // 2 refuses an empty texture.
  sdl2::SDL_Texture* stretched =
      sdl2::SDL_CreateTexture(renderer->r, SDL_PIXELFORMAT_ARGB8888, sdl2::SDL_TEXTUREACCESS_TARGET,
                              std::max(int(place.w * view.logical_x * view.scale_x), 1),
                              std::max(int(place.h * view.logical_y * view.scale_y), 1));
  if (!stretched) return layer::ok(-1);
  sdl2::SDL_Texture* target = sdl2::SDL_GetRenderTarget(renderer->r);
  int result = sdl2::SDL_SetRenderTarget(renderer->r, stretched);
  if (!result) result = sdl2::SDL_RenderCopy(renderer->r, old(texture)->texture, &area, nullptr);
  // The former target is put back even when the copy failed. Changing targets disturbs SDL 2's
  // viewport, clip and scale, so apply must follow before the picture is drawn.
  sdl2::SDL_SetRenderTarget(renderer->r, target);
  apply(renderer);
  if (!result) result = sdl2::SDL_RenderCopyF(renderer->r, stretched, nullptr, &place);
  sdl2::SDL_DestroyTexture(stretched);
  return layer::ok(result);
}

}  // namespace

// A null source means the whole texture and a null target the whole view. The picture then goes
// out as two triangles, by way of a stretched copy, or as a plain copy.
bool SDL_RenderTexture(SDL_Renderer* renderer, SDL_Texture* texture, const SDL_FRect* source, const SDL_FRect* target) {
  refresh(renderer);
  const SDL_FRect from = source ? *source : SDL_FRect{0, 0, float(texture->w), float(texture->h)};
  const SDL_FRect to = target ? *target : whole_view(renderer);
  // SDL 2 cuts a source to whole pixels; as a quad it keeps its fractions. Software cuts it there too.
  if (!renderer->software && !(whole(from.x) && whole(from.y) && whole(from.w) && whole(from.h))) {
    // SDL 2 ignores a texture's alpha modulation when it draws geometry, so it is carried by the
    // colour of the corners.
    float alpha = 1;
    SDL_GetTextureAlphaModFloat(texture, &alpha);
    const float xy[8] = {to.x, to.y, to.x + to.w, to.y, to.x + to.w, to.y + to.h, to.x, to.y + to.h};
    // Texture places run from 0 to 1: in a texture 64 wide, a source at 8.5 that is 16 wide runs
    // from 8.5 / 64 = 0.1328 to 24.5 / 64 = 0.3828.
    const float u0 = from.x / float(texture->w), u1 = (from.x + from.w) / float(texture->w);
    const float v0 = from.y / float(texture->h), v1 = (from.y + from.h) / float(texture->h);
    const float uv[8] = {u0, v0, u1, v0, u1, v1, u0, v1};
    const SDL_FColor colour{1, 1, 1, alpha};
    // The corners go round from the top left, and the two triangles share the diagonal from 0 to
    // 2.
    const Uint8 corners[6] = {0, 1, 2, 0, 2, 3};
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
  // The buffers keep their memory from call to call, one set for each thread. Their contents last
  // only until the next call on that thread.
  static thread_local std::vector<sdl2::SDL_Color> colours;
  static thread_local std::vector<float> places;
  static thread_local std::vector<Uint32> numbers;
  // Callers hand the same long array to many calls. Only the part of it that this one draws is converted.
  if (indices && index_count > 0 && index_bytes == 4) {
    const auto* given = static_cast<const Uint32*>(indices);
    const auto [lowest, highest] = std::minmax_element(given, given + index_count);
    // Checked before the indices are moved down, while they can still be compared with the
    // caller's own vertex count.
    if (vertices <= 0 || *highest >= Uint32(vertices)) return layer::failed("Values of 'indices' out of bounds");
    // Indices from 100 to 103 make first 100: they become 0 to 3, the arrays start at vertex 100,
    // and 4 vertices are converted.
    const Uint32 first = *lowest;
    numbers.resize(std::size_t(index_count));
    std::transform(given, given + index_count, numbers.begin(), [first](Uint32 index) { return index - first; });
    xy = vertex_at(xy, xy_stride, first);
    colour = vertex_at(colour, colour_stride, first);
    if (uv) uv = vertex_at(uv, uv_stride, first);
    vertices = int(*highest - first + 1);
    indices = numbers.data();
  }
  // A negative count becomes 0 here; cast directly, it would ask for an enormous buffer.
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
  // Draws a run of vertices that starts at first. All three arrays must move together: xy by the
  // caller's stride, colours by one entry and places by two floats for each vertex.
  const auto draw = [&](int first, int count, const void* drawn, int drawn_count, int bytes) {
    const std::size_t at = std::size_t(first);
    return layer::ok(sdl2::SDL_RenderGeometryRaw(renderer->r, texture ? old(texture)->texture : nullptr,
                                                 vertex_at(xy, xy_stride, at), xy_stride, colours.data() + at,
                                                 sizeof(sdl2::SDL_Color), texture ? places.data() + 2 * at : nullptr,
                                                 2 * sizeof(float), count, drawn, drawn_count, bytes));
  };
  if (!loses_blend_mode(renderer, texture, places)) return draw(0, vertices, indices, index_count, index_bytes);
  // Each triangle goes to SDL 2 alone, so it cannot be paired with its neighbour. Leftover corners
  // are not drawn: 8 indices make two triangles.
  for (int first = 0; first + 3 <= (indices ? index_count : vertices); first += 3) {
    Uint32 corners[3];
    for (int i = 0; i < 3; ++i) corners[i] = index_at(indices, index_bytes, first + i);
    // Given a list in braces, minmax returns copies, so lowest stays the same while the corners
    // are lowered below.
    const auto [lowest, highest] = std::minmax({corners[0], corners[1], corners[2]});
    // Indices of one or two bytes have not been checked before this point.
    if (highest >= Uint32(vertices)) return layer::failed("Values of 'indices' out of bounds");
    // Corners 7, 5, 6 become 2, 0, 1, drawn from vertex 5 with a count of 3.
    for (Uint32& corner : corners) corner -= lowest;
    if (!draw(int(lowest), int(highest - lowest + 1), corners, 3, 4)) return false;
  }
  return true;
}
// The three fields lie interleaved in SDL_Vertex, so each array starts at its own field and steps
// by the size of the whole vertex.
bool SDL_RenderGeometry(SDL_Renderer* renderer, SDL_Texture* texture, const SDL_Vertex* vertices, int vertex_count,
                        const int* indices, int index_count) {
  constexpr int stride = sizeof(SDL_Vertex);
  return SDL_RenderGeometryRaw(renderer, texture, &vertices->position.x, stride, &vertices->color, stride,
                               &vertices->tex_coord.x, stride, vertex_count, indices, index_count, sizeof(int));
}

SDL_Surface* SDL_RenderReadPixels(SDL_Renderer* renderer, const SDL_Rect* area) {
  refresh(renderer);
  const View& view = view_of(renderer);
  const int left = int(view.offset_x), top = int(view.offset_y);
  const int right = left + int(view.presented_w), bottom = top + int(view.presented_h);
  // The area is relative to the view's corner, so the offset is added, and the result is cut to
  // both the view and the output. With an offset of 10, an area at 5 that is 20 wide covers 15 to
  // 35.
  const int x0 = std::max(area ? area->x + left : left, std::max(left, 0));
  const int y0 = std::max(area ? area->y + top : top, std::max(top, 0));
  const int x1 = std::min(area ? area->x + left + area->w : right, std::min(right, view.output_w));
  const int y1 = std::min(area ? area->y + top + area->h : bottom, std::min(bottom, view.output_h));
  if (x1 <= x0 || y1 <= y0) {
    layer::failed("Can't read outside the current viewport");
    return nullptr;
  }
  // The surface has the size of the cut area, which may be smaller than the one asked for. On
  // success it belongs to the caller.
  SDL_Surface* surface = SDL_CreateSurface(x1 - x0, y1 - y0, SDL_PIXELFORMAT_ARGB8888);
  if (!surface) return nullptr;
  // SDL 2 reads relative to its viewport's corner on some renderers: read with the whole output as viewport.
  sdl2::SDL_RenderSetScale(renderer->r, 1, 1);
  sdl2::SDL_RenderSetViewport(renderer->r, nullptr);
  const sdl2::SDL_Rect place{x0, y0, x1 - x0, y1 - y0};
  const bool read =
      sdl2::SDL_RenderReadPixels(renderer->r, &place, SDL_PIXELFORMAT_ARGB8888, surface->pixels, surface->pitch) == 0;
  // Sets the view again after the plain scale and viewport above, whether or not the reading
  // worked.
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
  // Target, scale, viewport and clip are all cleared first, so that the frame, if there is one,
  // covers the whole window and is not cut.
  sdl2::SDL_SetRenderTarget(renderer->r, nullptr);
  sdl2::SDL_RenderSetScale(renderer->r, 1, 1);
  sdl2::SDL_RenderSetViewport(renderer->r, nullptr);
  sdl2::SDL_RenderSetClipRect(renderer->r, nullptr);
  if (renderer->frame) sdl2::SDL_RenderCopy(renderer->r, renderer->frame, nullptr, nullptr);
  sdl2::SDL_RenderPresent(renderer->r);
  // These come after the present, because the steps above left SDL 2 drawing to the window with a
  // plain view.
  bind_window(renderer);
  apply(renderer);
  return true;
}
