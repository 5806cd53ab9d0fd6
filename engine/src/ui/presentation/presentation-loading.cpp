/*
 * Makes the picture shown while a match loads: a plate from the presentation pack with six
 * labelled bars over it. The plate and its empty boxes are kept for one output size, and the
 * finished frame is kept until the size or the progress changes. What the front end draws on top
 * is laid over the small copy of the last frame, so a frame must have been drawn before an overlay
 * is asked for.
 */
#include "ui/presentation/presentation-loading.h"

#include <algorithm>
#include <stdexcept>

#include "present/text/game-text.h"

namespace zq::ui::frontend_renderer {
namespace {

constexpr std::size_t categories = 6;

// Three bars in each of two columns.
struct Row {
  SourceRect label, bar, percent;
  i32 baseline;
};
// The first three bars go down the left column, the rest down the right. Index 4 gives column 330
// and 24 down, so its bar starts at 422, 350 and its text stands on 360.
Row presentation_loading_progress_place(std::size_t index) {
  const i32 column = index < 3 ? 48 : 330, down = 24 * static_cast<i32>(index % 3);
  return {
      {column, 322 + down, 84, 20}, {column + 92, 326 + down, 136, 12}, {column + 234, 322 + down, 28, 20}, 336 + down};
}

}  // namespace

std::unique_ptr<PresentationLoading> PresentationLoading::open(const std::filesystem::path& folder,
                                                               std::string& message) {
  const auto pack = PresentationPack::open(folder, message);
  // `picture` clears the message first, so a pack that binds no loading picture ends in null with
  // an empty message, while a failure leaves its reason.
  auto plate = pack ? pack->picture(PresentationAsset::loading, message) : std::nullopt;
  if (!plate) return nullptr;
  auto loading = std::make_unique<PresentationLoading>();
  loading->plate_ = std::move(*plate);
  loading->fonts_ = FontStack::open(platform::text_font::bundled_font_directory());
  if (!loading->fonts_) message = "presentation fonts are unavailable";
  return loading->fonts_ ? std::move(loading) : nullptr;
}

// Holds what doesn't depend on progress, so it is made again only for another size.
void PresentationLoading::draw_background(OutputSize output) {
  background_ = presentation_plate(plate_, output);
  const auto box = [&](const SourceRect& rect, const Colour& face, u32 alpha, const Colour& edge) {
    const SourceRect r = presentation_rectangle(rect, output);
    blend_source_rect(background_, as_it_is, r, face, alpha);
    draw_outline(background_, as_it_is, r, edge);
  };
  box({32, 314, 576, 136}, {9, 15, 20}, 198, {103, 112, 112});
  for (std::size_t i = 0; i < categories; ++i)
    box(presentation_loading_progress_place(i).bar, {15, 22, 25}, 224, {86, 98, 102});
}

const Surface& PresentationLoading::draw(OutputSize output, std::span<const LoadingProgress> progress) {
  if (!progress.empty() && progress.size() != categories) {
    throw std::runtime_error("loading progress requires all six source categories");
  }
  // Sums up what the bars show, to tell whether the last frame still holds. The null byte parts
  // the label from the two bytes after it, and the cap matches the drawing: 100 and 130 look the
  // same and give the same key.
  std::string key;
  for (const LoadingProgress& entry : progress) {
    key.append(entry.label).append(1, '\0');
    key += static_cast<char>(std::min<u8>(entry.percent, 100));
    key += static_cast<char>(entry.recent);
  }
  if (frame_.size() == output && key == control_key_) return frame_.logical();
  if (size_of(background_) != output) draw_background(output);

  // Works on a copy, as the bars of this frame must not stay in the background of the next.
  Surface surface = background_;
  for (std::size_t i = 0; i < progress.size(); ++i) {
    const Row row = presentation_loading_progress_place(i);
    const i32 percent = std::min<i32>(progress[i].percent, 100);
    const SourceRect bar = presentation_rectangle(row.bar, output), label = presentation_rectangle(row.label, output),
                     number = presentation_rectangle(row.percent, output);
    // Only the height is wanted, so a rectangle without area is scaled along with the others.
    const i32 baseline = presentation_rectangle({0, row.baseline, 0, 0}, output).y;
    // Multiplies before dividing, since percent / 100 alone would be 0 until the end. A bar 138
    // pixels wide at 50 percent fills 68 of its inner 136. A finished bar changes colour.
    fill_source_rect(surface, as_it_is, {bar.x + 1, bar.y + 1, (bar.width - 2) * percent / 100, bar.height - 2},
                     percent < 100 ? Colour{183, 163, 125} : Colour{176, 196, 179});
    const std::string name = present::sentence_case_caption(progress[i].label), value = std::to_string(percent) + "%";
    draw_presentation_line(
        surface, *fonts_,
        {name, label.x, baseline, presentation_pixel_size(12, output),
         progress[i].recent ? Colour{243, 243, 232} : Colour{218, 224, 219}, Weight::regular, label});
    draw_presentation_line(
        surface, *fonts_,
        {value, number.x, baseline, presentation_pixel_size(10, output), {174, 187, 182}, Weight::regular, number});
  }
  frame_.reset(std::move(surface));
  // Set only after `reset`, which throws for sizes out of bounds; the old key then still belongs
  // to the old frame.
  control_key_ = std::move(key);
  return frame_.logical();
}

const Surface& PresentationLoading::overlay(const zq::Surface& drawn, const Palette& palette, u8 transparent) {
  constexpr i32 width = 640, height = 480;
  if (drawn.width != width || drawn.height != height || drawn.pitch < width || !drawn.pixels ||
      frame_.logical().pixels.size() != std::size_t{width} * height * 3) {
    throw std::runtime_error("loading overlay requires a complete logical surface and baseline");
  }
  // Starts from the bare frame each time, so nothing of an earlier overlay remains. Transparent
  // pixels stay equal to the frame's small copy, which is how PresentationFrame::compose knows
  // them as untouched.
  overlay_picture_ = frame_.logical();
  u8* pixel = overlay_picture_.pixels.data();
  for (i32 y = 0; y < height; ++y) {
    // Rows are `pitch` bytes apart, which may be more than the width.
    const u8* row = drawn.pixels + std::ptrdiff_t{y} * drawn.pitch;
    for (i32 x = 0; x < width; ++x, pixel += 3) {
      // Copies three bytes from `red` on, so a palette entry must hold its green and blue right
      // behind it.
      if (row[x] != transparent) std::copy_n(&palette[row[x]].red, 3, pixel);
    }
  }
  return overlay_picture_;
}

}  // namespace zq::ui::frontend_renderer
