/*
 * Hands out the PNG that the assembler places in the program, decodes such a picture into pixels,
 * and cuts the transparent border off a decoded one. Decoding takes only 8-bit RGBA of 256 by 256
 * pixels; on refusal the icon is empty and `error` says why.
 */
#include "app/core/window/window-icon.h"

#include <algorithm>

#include "formats/pictures/png.h"

// The bytes of the file, as they are.
asm(".section .rodata\n"
    "window_icon_first:\n"
    ".incbin \"" ZQ_WINDOW_ICON
    "\"\n"
    "window_icon_end:\n"
    ".previous\n");
// These are the assembler's labels around the bytes. Declared as arrays, their names give
// addresses, and the distance between the two is the length of the file.
extern "C" const unsigned char window_icon_first[] __attribute__((visibility("hidden")));
extern "C" const unsigned char window_icon_end[] __attribute__((visibility("hidden")));

namespace zq::app {
namespace {

constexpr u32 icon_side = 256;

void keep_first_error(void* user, const char* text) {
  std::string& error = *static_cast<std::string*>(user);
  // Later errors often follow from the first, so that one is kept. An empty text is replaced,
  // because decode_window_icon tells failure by a filled `error`.
  if (error.empty()) error = text && *text ? text : "unreadable PNG";
}

}  // namespace

std::span<const u8> window_icon_png() { return {window_icon_first, window_icon_end}; }

bool decode_window_icon(std::span<const u8> png, WindowIcon& icon, std::string& error) {
  icon = {};
  error.clear();
  const auto refuse = [&error](const char* reason) {
    error = reason;
    return false;
  };
  if (!formats::png::has_signature(png)) return refuse("not a PNG file");
  const formats::png::Messages messages{.user = &error, .error = keep_first_error};
  formats::png::Info info;
  if (!formats::png::read_info(png, messages, info)) return error.empty() ? refuse("unreadable PNG") : false;
  if (info.bit_depth != 8 || info.color_type != formats::png::ColorType::rgba) return refuse("not an 8-bit RGBA image");
  if (info.width != icon_side || info.height != icon_side) return refuse("not 256 by 256 pixels");

  std::vector<u8> pixels(std::size_t{icon_side} * icon_side * 4);
  const auto read = formats::png::read_image(png, info, {}, messages, pixels);
  // Any reported error refuses the picture, whatever the reader returned.
  if (!error.empty()) return false;
  if (read == formats::png::ReadResult::failed) return refuse("the image data ends early");
  icon = {icon_side, icon_side, std::move(pixels)};
  return true;
}

WindowIcon visible_part(const WindowIcon& icon) {
  // Too few pixels for the stated size would make the loops below read past the end.
  if (icon.pixels.size() < std::size_t{icon.width} * icon.height * 4) return {};
  // The edges start crossed, so the first visible pixel sets all four; if there is none, they stay
  // crossed. Right and bottom are exclusive: a single pixel at 5, 7 gives 5 to 6 and 7 to 8, a
  // part of 1 by 1.
  u32 left = icon.width, top = icon.height, right = 0, bottom = 0;
  for (u32 y = 0; y < icon.height; ++y) {
    for (u32 x = 0; x < icon.width; ++x) {
      if (!icon.pixels[(std::size_t{y} * icon.width + x) * 4 + 3]) continue;
      left = std::min(left, x);
      top = std::min(top, y);
      right = std::max(right, x + 1);
      bottom = y + 1;
    }
  }
  if (right <= left) return {};
  WindowIcon part{right - left, bottom - top, {}};
  for (u32 y = top; y < bottom; ++y) {
    const auto row = icon.pixels.begin() + static_cast<std::ptrdiff_t>((std::size_t{y} * icon.width + left) * 4);
    part.pixels.insert(part.pixels.end(), row, row + static_cast<std::ptrdiff_t>(part.width) * 4);
  }
  return part;
}

}  // namespace zq::app
