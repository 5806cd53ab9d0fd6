/*
 * Lays a canvas over the sheets' background colour, encodes it as a PNG and writes it out. Each
 * step that can fail returns a message, and an empty message means success.
 */
#include "app/files/game-files/picture-file.h"

#include <fstream>

#include "app/core/text/text-paths.h"
#include "app/files/game-files/sheet-painter.h"
#include "formats/pictures/png.h"

namespace zq::app {
namespace {

// Turns four bytes per pixel into three. Adding 127 rounds to the nearest value: 200 at alpha 128
// over a background of 100 gives (25600 + 12700 + 127) / 255 = 150.
std::vector<u8> opaque_pixels(const touch_paint::Canvas& canvas) {
  constexpr u8 background[] = {sheet_background.r, sheet_background.g, sheet_background.b};
  std::vector<u8> pixels(canvas.pixels.size() / 4 * 3);
  u8* to = pixels.data();
  for (const u8 *from = canvas.pixels.data(), *end = from + canvas.pixels.size(); from != end; from += 4) {
    for (int i = 0; i < 3; ++i)
      *to++ = static_cast<u8>((from[i] * from[3] + background[i] * (255 - from[3]) + 127) / 255);
  }
  return pixels;
}

std::string write_picture(const std::filesystem::path& path, const touch_paint::Canvas& canvas) {
  const auto width = static_cast<u32>(canvas.width), height = static_cast<u32>(canvas.height);
  // opaque_pixels steps four bytes at a time until it meets the end exactly, so the size must
  // match. u64 keeps the product from overflowing.
  if (canvas.width < 1 || canvas.height < 1 || canvas.pixels.size() != u64{width} * height * 4) {
    return "the screen's canvas is empty";
  }
  const std::vector<u8> pixels = opaque_pixels(canvas);
  std::vector<u8> bytes;
  if (!formats::png::write({{width, height}, {}, pixels}, bytes)) return "the screen's picture could not be encoded";
  std::ofstream file{path, std::ios::binary};
  file.write(reinterpret_cast<const char*>(bytes.data()), static_cast<std::streamsize>(bytes.size()));
  // Closing before the test makes a failure to flush the last bytes count too.
  file.close();
  return file ? "" : "the picture " + path_to_utf8(path) + " could not be written";
}

}  // namespace

bool write_game_files_png(const std::filesystem::path& path, const touch_paint::Canvas& canvas, std::string& error) {
  error = write_picture(path, canvas);
  return error.empty();
}

}  // namespace zq::app
