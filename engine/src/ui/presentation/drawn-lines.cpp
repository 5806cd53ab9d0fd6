/*
 * Keeps drawn texts by weight, size and words, failures included, so that repeated frames needn't
 * ask the fonts again.
 */
#include "ui/presentation/drawn-lines.h"

#include <algorithm>

namespace zq::ui::frontend_renderer {

const platform::text_font::Coverage* DrawnLines::line(std::string_view text, i32 size, Weight weight) {
  constexpr std::size_t most_lines = 512;
  size = std::clamp(size, 1, platform::text_font::max_pixel_size);
  std::string key{static_cast<char>(weight)};
  // The zero byte ends the size. Without it, size 1 with "12" and size 11 with "2" would share a
  // key.
  key.append(std::to_string(size)).append(1, '\0').append(text);
  auto found = lines_.find(key);
  if (found == lines_.end()) {
    if (lines_.size() >= most_lines) lines_.clear();
    found = lines_.emplace(std::move(key), fonts_->draw(text, {.pixel_size = size, .weight = weight})).first;
  }
  return found->second ? &*found->second : nullptr;
}

i32 DrawnLines::fitted_size(std::string_view text, i32 size, Weight weight, i32 width, i32 height) {
  // Each size tried goes through the store, so a later call with the same text finds them there.
  // Size 1 is returned unmeasured.
  for (; size > 1; --size) {
    const auto* drawn = line(text, size, weight);
    if (drawn && drawn->height <= height && drawn->advance <= width) return size;
  }
  return 1;
}

void DrawnLines::draw(Surface& surface, const PresentationText& text) {
  if (const auto* drawn = line(text.text, text.size, text.weight)) draw_presentation_coverage(surface, *drawn, text);
}

}  // namespace zq::ui::frontend_renderer
