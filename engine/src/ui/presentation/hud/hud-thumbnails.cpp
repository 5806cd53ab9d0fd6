/*
 * Keeps examined pictures and one resampled copy of each, so that a build button costs little in
 * later frames. Both available and draw find or make the entry through retained, which marks it
 * with the current frame; next_frame must therefore be called once a frame for the ages to mean
 * anything. Entries and resampled bytes have separate limits, and in both cases the longest unused
 * goes first. An entry can lose its resampled pixels and still keep the result of its examination.
 */
#include "ui/presentation/hud/hud-thumbnails.h"

#include <algorithm>
#include <cstring>

namespace zq::ui::frontend_renderer {
namespace {

constexpr std::size_t most_thumbnails = 200;
constexpr u64 most_bytes = 32u << 20;

bool usable_picture(const RgbaPicture* picture) {
  if (!picture || picture->width != picture->height || (picture->width != 256 && picture->width != 512)) return false;
  if (picture->pixels.size() != std::size_t{picture->width} * picture->height * 4) return false;
  // Looks at each fourth byte, the alpha, as one pixel that isn't opaque rules the picture out.
  for (std::size_t i = 3; i < picture->pixels.size(); i += 4) {
    if (picture->pixels[i] != 255) return false;
  }
  return true;
}

// Compares where the pixels lie and not their values, so a change made in place goes unnoticed
// unless the key changes too.
bool same(const RgbaPicture& a, const RgbaPicture& b) {
  return a.pixels.data() == b.pixels.data() && a.pixels.size() == b.pixels.size() && a.width == b.width &&
         a.height == b.height;
}

}  // namespace

HudThumbnails::Retained* HudThumbnails::retained(const HudPictureOverride& wanted) {
  if (!wanted.picture || !wanted.key) return nullptr;
  for (Retained& thumbnail : thumbnails_) {
    if (thumbnail.picture != wanted.picture || thumbnail.key != wanted.key) continue;
    if (!same(thumbnail.examined, *wanted.picture)) continue;
    thumbnail.last_used = frame_;
    return &thumbnail;
  }
  if (thumbnails_.size() >= most_thumbnails) {
    const auto oldest = std::ranges::min_element(thumbnails_, {}, &Retained::last_used);
    // Must come before erase, which would leave the entry's bytes in the count.
    drop(*oldest);
    thumbnails_.erase(oldest);
  }
  ++statistics_.examined;
  // Unusable pictures are kept as well, so they aren't scanned again in each frame.
  thumbnails_.push_back(
      {wanted.picture, wanted.key, *wanted.picture, frame_, usable_picture(wanted.picture), PresentationPicture{}});
  return &thumbnails_.back();
}

void HudThumbnails::drop(Retained& thumbnail) {
  statistics_.retained_bytes -= thumbnail.resampled.pixels.size();
  thumbnail.resampled = {};
}

bool HudThumbnails::available(const HudPictureOverride& wanted) {
  if (wanted.key) {
    const Retained* thumbnail = retained(wanted);
    return thumbnail && thumbnail->usable;
  }
  ++statistics_.examined;
  return usable_picture(wanted.picture);
}

bool HudThumbnails::resample(Retained& thumbnail, u32 width, u32 height) {
  if (thumbnail.resampled.width == width && thumbnail.resampled.height == height) {
    ++statistics_.reused;
    return true;
  }
  // The old size goes first, so its bytes don't count against the new one and the loop below can't
  // pick this entry.
  drop(thumbnail);
  const u64 bytes = u64{width} * height * 4;
  while (statistics_.retained_bytes + bytes > most_bytes) {
    Retained* oldest = nullptr;
    for (Retained& other : thumbnails_) {
      if (other.resampled.width && (!oldest || other.last_used < oldest->last_used)) oldest = &other;
    }
    // Nothing is left to drop. The largest size draw lets through, 8388608 pixels of 4 bytes, is
    // just the limit of 33554432.
    if (!oldest) break;
    drop(*oldest);
  }
  const std::vector<u32> pixels = resample_picture(*thumbnail.picture, width, height);
  if (pixels.empty()) return false;
  ++statistics_.resampled;
  thumbnail.resampled = {width, height, std::vector<u8>(bytes)};
  std::memcpy(thumbnail.resampled.pixels.data(), pixels.data(), bytes);
  statistics_.retained_bytes += bytes;
  return true;
}

void HudThumbnails::draw(Surface& surface, const SourceRect& rect, const HudPictureOverride& wanted) {
  constexpr i32 longest = 4096;
  constexpr i64 most_pixels = 8'388'608;
  if (rect.empty() || !wanted.picture) return;
  Retained* thumbnail = retained(wanted);
  const bool bounded = rect.width <= longest && rect.height <= longest && i64{rect.width} * rect.height <= most_pixels;
  const bool sized = thumbnail && thumbnail->usable && bounded &&
                     resample(*thumbnail, static_cast<u32>(rect.width), static_cast<u32>(rect.height));
  // Without a thumbnail, be it for key 0, an unusable picture or a size out of bounds, the full
  // picture is drawn straight to the rect.
  draw_picture(surface, as_it_is, rect, sized ? thumbnail->resampled.view() : *wanted.picture);
}

HudThumbnails::Statistics HudThumbnails::statistics() const {
  Statistics now = statistics_;
  now.entries = thumbnails_.size();
  return now;
}

}  // namespace zq::ui::frontend_renderer
