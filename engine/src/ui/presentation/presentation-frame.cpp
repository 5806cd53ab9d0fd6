/*
 * Lets a front end that draws at 640 x 480 change a picture of the window's size. `reset` keeps
 * the large picture and makes a small copy of it; `compose` compares an overlay with that copy and
 * enlarges only the pixels that differ, so untouched places keep their full detail. `reset` must
 * come first, and the surface that `compose` returns is a member which a later call may overwrite.
 */
#include "ui/presentation/presentation-frame.h"

#include <algorithm>
#include <stdexcept>
#include <utility>

namespace zq::ui::frontend_renderer {
namespace {

constexpr u32 frame_width = 640, frame_height = 480;
constexpr std::size_t logical_bytes = std::size_t{frame_width} * frame_height * 3;

std::vector<u8> with_opacity(const Surface& picture) {
  const std::size_t pixels = std::size_t{picture.width} * picture.height;
  std::vector<u8> rgba(pixels * 4, 255);
  for (std::size_t i = 0; i < pixels; ++i) std::copy_n(&picture.pixels[i * 3], 3, &rgba[i * 4]);
  return rgba;
}

}  // namespace

void PresentationFrame::reset(Surface native) {
  if (native.width < frame_width || native.width > 4096 || native.height < frame_height || native.height > 4096 ||
      native.pixels.size() != std::size_t{native.width} * native.height * 3) {
    throw std::runtime_error("presentation baseline requires a bounded, complete native surface");
  }
  native_ = std::move(native);
  logical_ = {frame_width, frame_height, std::vector<u8>(logical_bytes)};
  const std::vector<u8> pixels = with_opacity(native_);
  draw_picture(logical_, {}, {0, 0, frame_width, frame_height}, {native_.width, native_.height, pixels});
  // Without this, an overlay equal to the last one would bring back the output made from the
  // previous picture.
  last_overlay_.clear();
}

const Surface& PresentationFrame::compose(const Surface& overlay) {
  if (native_.pixels.empty() || overlay.width != frame_width || overlay.height != frame_height ||
      overlay.pixels.size() != logical_bytes) {
    throw std::runtime_error("presentation overlays require a complete 640x480 logical surface");
  }
  if (last_overlay_ == overlay.pixels) return output_;
  output_ = native_;
  for (u32 y = 0; y < frame_height; ++y) {
    // Neighbouring blocks share their edges, so no gap is left: at a height of 1080, row 0 covers
    // rows 0 and 1, and row 1 covers 2 and 3. As the large picture is never smaller than 640 x
    // 480, no block is empty.
    const u32 top = y * native_.height / frame_height, bottom = (y + 1) * native_.height / frame_height;
    for (u32 x = 0; x < frame_width; ++x) {
      const std::size_t at = (std::size_t{y} * frame_width + x) * 3;
      const u8* colour = &overlay.pixels[at];
      // A pixel drawn in the very colour it had before counts as untouched and stays in full
      // detail.
      if (std::equal(colour, colour + 3, &logical_.pixels[at])) continue;
      const u32 left = x * native_.width / frame_width, right = (x + 1) * native_.width / frame_width;
      for (u32 row = top; row < bottom; ++row) {
        u8* pixel = &output_.pixels[(std::size_t{row} * native_.width + left) * 3];
        for (u32 column = left; column < right; ++column, pixel += 3) std::copy_n(colour, 3, pixel);
      }
    }
  }
  last_overlay_ = overlay.pixels;
  return output_;
}

}  // namespace zq::ui::frontend_renderer
