/*
 * Writes a small PNG picture, damages it and reads each copy in two steps, first its measures and
 * then its pixels into a buffer made to fit.
 */
#include "formats/pictures/png.h"
#include "support/damaged-files.h"

namespace zq::test {
namespace {

using namespace formats::png;

constexpr u64 most_bytes = 64 << 20;  // of a picture that is worth reading here

std::vector<u8> sample() {
  std::vector<u8> pixels(16 * 16 * 3), file;
  for (u64 i = 0; i < pixels.size(); ++i) pixels[i] = static_cast<u8>(i * i);
  Image image;
  image.width = image.height = 16;
  image.pixels = pixels;
  write(image, file);
  return file;
}

std::string read(std::span<const u8> file) {
  std::string problem;
  // Each message replaces the one before, so the last one is kept.
  const Messages messages{.user = &problem,
                          .error = [](void* user, const char* text) { *static_cast<std::string*>(user) = text; }};
  Info info;
  if (!read_info(file, messages, info)) return problem.empty() ? "no picture" : problem;
  const u64 size = row_bytes(info, {}) * info.height;
  // Checked before the buffer is made, because a wild width or height would otherwise count as a
  // greedy allocation. Exactly 64 MiB passes both here and in the test.
  if (size > most_bytes) return "too large";
  std::vector<u8> picture(size);
  return read_image(file, info, {}, messages, picture) == ReadResult::complete ? "" : "damaged";
}

const FileFormat format{"PngPicture", sample, read, most_bytes};

}  // namespace
}  // namespace zq::test
