/*
 * Draws a small known frame through the executor, reads the target back and compares it with
 * colours worked out on the processor. `draw_and_judge` fills both levels of a page, runs
 * `test_frame` and hands the pixels to `judge`, which answers with the first mismatch. The places
 * and colours in `test_frame` and those expected in `judge` belong together, so a change to one
 * needs the same change in the other. `read_back` does the reading and can be used apart from the
 * test.
 */
#include "app/drawing/full-tier/card/card-test-picture.h"

#include <algorithm>
#include <cmath>

namespace zq::app {
namespace {

using namespace card;

constexpr i32 page_side = 8, half_side = 4, target_side = 64;

// `bytes` takes its size from `side`, so `side` must stay declared first. Pixels given on
// construction replace the zeroed ones.
struct Texels {
  i32 side;
  std::vector<u8> bytes = std::vector<u8>(static_cast<std::size_t>(side * side * 4));

  u8& at(i32 x, i32 y, i32 channel) { return bytes[static_cast<std::size_t>((y * side + x) * 4 + channel)]; }
};

// Calls `value` with column, row and channel for each byte in turn: on a side of 8, byte 37 is
// channel 1 of the texel at column 1, row 1.
template <class Value>
Texels texels_of(i32 side, Value&& value) {
  Texels texels{side};
  for (i32 i = 0; i < side * side * 4; ++i)
    texels.bytes[static_cast<std::size_t>(i)] = static_cast<u8>(value(i / 4 % side, i / 4 / side, i % 4));
  return texels;
}

CardFrame test_frame(PageHandle page, TargetHandle target) {
  CardFrame frame;
  frame.batches.push_back(clear_batch(target, {0.2f, 0.4f, 0.6f, 1}));
  const auto quad = [&](f32 x, f32 y, f32 alpha, const Batch& batch) {
    const u32 first = frame.index_count();
    append_quad(frame, x, y, 8, 8, 0, 0, 1, 1, {1, 1, 1, alpha});
    count_draw(frame, batch, first);
  };
  quad(0, 0, 1, draw_batch({target}, page, Blend::none));
  // White at alpha one half over the clear colour of 51, 102, 153 gives 153, 178.5, 204, which
  // `judge` writes as 153 + 25.5 * c.
  quad(8, 0, 0.5f, draw_batch({target}, 0, Blend::alpha));
  quad(0, 8, 1, draw_batch({target}, page, Blend::none, Sampling::linear, 1));

  // Indices count from the start of the frame's vertices, so the triangle's begin at `n`, 12 after
  // three quads, and not at 0.
  const u32 first = frame.index_count(), n = static_cast<u32>(frame.vertices.size());
  frame.vertices.insert(frame.vertices.end(), {{8, 8, {1, 0, 0, 1}}, {64, 8, {0, 1, 0, 1}}, {8, 64, {0, 0, 1, 1}}});
  frame.indices.insert(frame.indices.end(), {n, n + 1, n + 2});
  count_draw(frame, draw_batch({target}, 0, Blend::none), first);
  return frame;
}

// What linear sampling should give at twice the size. A pixel's centre x + 0.5 falls at 0.5 * x -
// 0.25 among the texel centres: x 3 gives 1.25, a quarter of the way from texel 1 to texel 2. At
// the edges the clamp repeats the outer texel.
f64 enlarged(Texels& half, i32 x, i32 y, i32 channel) {
  const f64 u = std::clamp(0.5 * x - 0.25, 0.0, 3.0), v = std::clamp(0.5 * y - 0.25, 0.0, 3.0);
  const i32 x0 = static_cast<i32>(u), y0 = static_cast<i32>(v);
  const auto row = [&](i32 line) {
    return std::lerp(half.at(x0, line, channel), half.at(std::min(x0 + 1, 3), line, channel), u - x0);
  };
  return std::round(std::lerp(row(y0), row(std::min(y0 + 1, 3)), v - y0));
}

// Checks three 8 by 8 areas and one pixel, and compares colour only, never alpha. The 1:1 copy
// must match exactly, while filtering and blending may be off by 2 for rounding.
std::string judge(Texels& seen, Texels& whole, Texels& half, bool software_renderer) {
  const auto shows = [&seen](i32 left, i32 top, f64 tolerance, auto&& expected) {
    for (i32 y = 0; y < page_side; ++y)
      for (i32 x = 0; x < page_side; ++x)
        for (i32 channel = 0; channel < 3; ++channel)
          if (std::abs(seen.at(left + x, top + y, channel) - expected(x, y, channel)) > tolerance) return false;
    return true;
  };
  if (!shows(0, 0, 0, [&](i32 x, i32 y, i32 c) { return whole.at(x, y, c); }))
    return "the page drawn 1:1 did not read back as its texels";
  // Only the software renderer may pass a second way, with each texel repeated over two by two
  // pixels.
  if (!shows(0, 8, 2, [&](i32 x, i32 y, i32 c) { return enlarged(half, x, y, c); }) &&
      !(software_renderer && shows(0, 8, 0, [&](i32 x, i32 y, i32 c) { return half.at(x / 2, y / 2, c); })))
    return "the page's level 1 drawn twice its size LINEAR did not read back as the enlargement";
  if (!shows(8, 0, 2, [](i32, i32, i32 c) { return 153 + 25.5 * c; }))
    return "the quad at alpha one half did not read back as the blend";
  // The corners (8, 8), (64, 8) and (8, 64) have their mean at about (26.7, 26.7), inside pixel
  // 26. Pure red, green and blue mix to 85 each there, with 4 allowed either way.
  const u8* middle = &seen.at(26, 26, 0);
  if (std::all_of(middle, middle + 3, [](u8 channel) { return channel >= 81 && channel <= 89; })) return {};
  return "the triangle's centroid pixel is not the mean of its corners' colours: it read back " +
         std::to_string(middle[0]) + ", " + std::to_string(middle[1]) + ", " + std::to_string(middle[2]);
}

std::string draw_and_judge(Executor& executor, SDL_Renderer* renderer, PageHandle page, TargetHandle target,
                           bool software_renderer) {
  // Red grows with the column and green with the row, so a mirrored, turned or shifted page can't
  // match. The largest value before alpha is 32 * 7 = 224, which fits a byte.
  Texels whole = texels_of(page_side, [](i32 x, i32 y, i32 channel) {
    return std::array{32 * x, 32 * y, (16 * y) ^ (16 * x + 8), 255}[static_cast<std::size_t>(channel)];
  });
  // Each texel is the mean of a two by two block, and the added 2 rounds to nearest instead of
  // down.
  Texels half = texels_of(half_side, [&whole](i32 x, i32 y, i32 c) {
    return (whole.at(2 * x, 2 * y, c) + whole.at(2 * x + 1, 2 * y, c) + whole.at(2 * x, 2 * y + 1, c) +
            whole.at(2 * x + 1, 2 * y + 1, c) + 2) /
           4;
  });
  if (!executor.update_page(page, 0, {}, whole.bytes.data(), 4 * page_side) ||
      !executor.update_page(page, 1, {}, half.bytes.data(), 4 * half_side))
    return "filling the test page: " + executor.error();
  if (!executor.execute(test_frame(page, target), nullptr)) return "the test frame: " + executor.error();

  ReadBack read = read_back(renderer, executor.target_texture(target), SDL_PIXELFORMAT_RGBA32);
  if (read.failure == ReadBack::not_bound)
    return std::string{"SDL_SetRenderTarget of the test target: "} + SDL_GetError();
  // A failed read comes back as 0 by 0, so the size test catches it as well.
  if (read.width != target_side || read.height != target_side)
    return std::string{"reading the test target back: "} + SDL_GetError();
  Texels seen{target_side, std::move(read.pixels)};
  return judge(seen, whole, half, software_renderer);
}

}  // namespace

std::string run_full_function_test(Executor& executor, SDL_Renderer* renderer, bool software_renderer) {
  const PageHandle page = executor.create_page({page_side, page_side, 2});
  if (!page) return "the test page: " + executor.error();
  const TargetHandle target = executor.create_target(target_side, target_side, 1, false);
  // The message is put together before anything is destroyed, so it keeps the executor's error as
  // it stood at the failure.
  const std::string message = target ? draw_and_judge(executor, renderer, page, target, software_renderer)
                                     : "the test target: " + executor.error();
  executor.destroy_target(target);
  executor.destroy_page(page);
  return message;
}

ReadBack card::read_back(SDL_Renderer* renderer, SDL_Texture* texture, SDL_PixelFormat format) {
  if (!texture || !SDL_SetRenderTarget(renderer, texture)) return {0, 0, {}, ReadBack::not_bound};
  const std::unique_ptr<SDL_Surface, void (*)(SDL_Surface*)> picture{SDL_RenderReadPixels(renderer, nullptr),
                                                                     SDL_DestroySurface};
  // The window is made the target again before the picture is looked at, so this happens even when
  // reading the pixels failed.
  if (SDL_SetRenderTarget(renderer, nullptr) && picture) {
    const int pitch = picture->w * SDL_BYTESPERPIXEL(format);
    std::vector<u8> pixels(static_cast<std::size_t>(pitch) * static_cast<std::size_t>(picture->h));
    if (SDL_ConvertPixels(picture->w, picture->h, picture->format, picture->pixels, picture->pitch, format,
                          pixels.data(), pitch))
      return {picture->w, picture->h, std::move(pixels)};
  }
  return {0, 0, {}, ReadBack::not_read};
}

}  // namespace zq::app
