/*
 * Counts and measures the pixels in which two frames differ inside an area, with a second area
 * left out and, if wanted, a mask that splits the result in two. The public comparisons go through
 * tally(), which clips the area to the frame and feeds one Tally for each side of the mask. The
 * rest finds the bounds of a change, enlarges frames and writes them as PNG.
 */
#include "checks/frames/frame-comparison.h"

#include <algorithm>
#include <cstdlib>
#include <fstream>
#include <stdexcept>

#include "app/core/text/text-paths.h"
#include "formats/pictures/png.h"

namespace zq::app {
namespace {

// Here `most` alone tells of the mismatch: pixels and differing stay 0, so a caller that reads
// just `differing` must compare the sizes itself.
constexpr FrameComparison other_size{.most = 255};

// The sum stays whole until result() divides it by three channels a pixel. Two pixels, one equal
// and one apart by 10, 0 and 2, give most 10, differing 1 and mean 12 / 6 = 2.
struct Tally {
  FrameComparison found;
  u64 sum = 0;

  void add(const u8* a, const u8* b) {
    ++found.pixels;
    if (a[0] == b[0] && a[1] == b[1] && a[2] == b[2]) return;
    ++found.differing;
    for (std::size_t channel = 0; channel < 3; ++channel) {
      const auto difference = static_cast<u32>(std::abs(a[channel] - b[channel]));
      found.most = std::max(found.most, difference);
      sum += difference;
    }
  }
  FrameComparison result() {
    // With no pixels the mean stays 0 and nothing is divided by zero.
    if (found.pixels) found.mean = static_cast<f64>(sum) / (3 * static_cast<f64>(found.pixels));
    return found;
  }
};

// An empty mask has all pixels beside it.
MaskedFrameComparison tally(const FramePicture& a, const FramePicture& b, const Area& area, const Area& left_out,
                            std::span<const u8> mask) {
  if (a.width != b.width || a.height != b.height) return {other_size, {}};
  // Clipping keeps the indices below inside both frames, which have the same size by now.
  const Area inside = area.within(a.width, a.height);
  Tally beside, under;
  for (i32 y = inside.y; y < inside.y + inside.height; ++y) {
    for (i32 x = inside.x; x < inside.x + inside.width; ++x) {
      if (left_out.contains(x, y)) continue;
      // The mask has one byte for each pixel of the whole frame, not of the area, so it shares
      // this index.
      const std::size_t at = static_cast<std::size_t>(y) * a.width + static_cast<std::size_t>(x);
      (!mask.empty() && mask[at] ? under : beside).add(&a.pixels[at * 3], &b.pixels[at * 3]);
    }
  }
  return {beside.result(), under.result()};
}

}  // namespace

// The right and bottom edges are taken from the unclipped position. x -10 with width 30 becomes 0
// with width 20; x 700 with width 30 in a frame 640 wide gets -60, which is raised to 0.
Area Area::within(u32 frame_width, u32 frame_height) const {
  const i32 left = std::max(x, 0), top = std::max(y, 0);
  return {left, top, std::max(std::min(x + width, static_cast<i32>(frame_width)) - left, 0),
          std::max(std::min(y + height, static_cast<i32>(frame_height)) - top, 0)};
}

void FrameComparison::add(const FrameComparison& other) {
  // Weighted by pixels, so it must be worked out before `pixels` grows. A mean of 2 over 100
  // pixels and one of 5 over 50 give 450 / 150 = 3.
  const f64 sum = mean * static_cast<f64>(pixels) + other.mean * static_cast<f64>(other.pixels);
  most = std::max(most, other.most);
  pixels += other.pixels;
  differing += other.differing;
  if (pixels) mean = sum / static_cast<f64>(pixels);
}

FrameComparison compare(const FramePicture& presented, const FramePicture& reference, const Area& area,
                        const Area& left_out) {
  return tally(presented, reference, area, left_out, {}).beside;
}

MaskedFrameComparison compare_masked(const FramePicture& presented, const FramePicture& reference, const Area& area,
                                     const Area& left_out, std::span<const u8> mask) {
  // An empty mask is refused here as well, unless the picture is empty; tally() takes one as no
  // mask.
  if (mask.size() != std::size_t{presented.width} * presented.height) return {other_size, {}};
  return tally(presented, reference, area, left_out, mask);
}

Area changed_area(const FramePicture& a, const FramePicture& b, const Area& within) {
  // Clipped to `a` alone, so `b` must cover the same area.
  const Area area = within.within(a.width, a.height);
  // The bounds start inside out, and the first differing pixel sets all four. A `right` still at
  // -1 means that none was found.
  i32 left = area.x + area.width, top = area.y + area.height, right = -1, bottom = -1;
  for (i32 y = area.y; y < area.y + area.height; ++y) {
    for (i32 x = area.x; x < area.x + area.width; ++x) {
      if (colour_at(a, x, y) == colour_at(b, x, y)) continue;
      left = std::min(left, x), right = std::max(right, x);
      top = std::min(top, y), bottom = y;
    }
  }
  return right < 0 ? Area{} : Area{left, top, right - left + 1, bottom - top + 1};
}

FramePicture enlarged(const FramePicture& frame, u32 factor) {
  FramePicture large{frame.width * factor, frame.height * factor,
                     std::vector<u8>(frame.pixels.size() * factor * factor)};
  u8* to = large.pixels.data();
  // Written in row order, with whole division choosing the source: at factor 2, columns 0 and 1
  // both read column 0, and 2 and 3 read column 1.
  for (std::size_t y = 0; y < large.height; ++y)
    for (std::size_t x = 0; x < large.width; ++x)
      to = std::copy_n(&frame.pixels[(y / factor * frame.width + x / factor) * 3], 3, to);
  return large;
}

void write_png(const std::filesystem::path& path, const FramePicture& frame) {
  formats::png::Image image;
  image.width = frame.width;
  image.height = frame.height;
  image.pixels = frame.pixels;
  std::vector<u8> bytes;
  if (!formats::png::write(image, bytes)) throw std::runtime_error("cannot encode " + path_to_utf8(path));
  std::ofstream file{path, std::ios::binary};
  file.write(reinterpret_cast<const char*>(bytes.data()), static_cast<std::streamsize>(bytes.size()));
  // Closing flushes what is still buffered, so a late write error shows in the test below.
  file.close();
  if (!file) throw std::runtime_error("cannot write " + path_to_utf8(path));
}

// std::to_string gives six decimals: "2.500000" becomes "2.5", and "4.000000" becomes "4." and
// then "4". The point stops the search, so 10 keeps its own zero.
std::string zoom_text(f32 zoom) {
  std::string text = std::to_string(zoom);
  text.erase(text.find_last_not_of('0') + 1);
  if (text.ends_with('.')) text.pop_back();
  return text;
}

}  // namespace zq::app
