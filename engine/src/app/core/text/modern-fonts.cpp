/*
 * Turns a text into a coverage mask through the platform's font stack and keeps the result, so
 * that the same text in the same face, size and smoothing is found again instead of drawn. One
 * object serves the whole process; its mutex guards the fonts and the kept masks alike. The fonts
 * are opened at the first request, and a failure to open them is final. Masks are shared, so one
 * that a caller still holds outlives its removal from the cache.
 */
#include "app/core/text/modern-fonts.h"

#include <algorithm>
#include <mutex>
#include <string>
#include <unordered_map>

#include "platform/graphics/text-font.h"

namespace zq::app {
namespace {

using platform::text_font::FontStack;
using platform::text_font::Style;
using platform::text_font::Weight;
using present::TextFace;
using present::TextMask;
using Mask = std::shared_ptr<const TextMask>;

constexpr std::size_t most_masks = 512, most_bytes = 32u << 20;

// Where the pen stands after each character; invisible ones leave it where it is.
std::vector<i32> character_ends(std::string_view text, const std::vector<platform::text_font::LaidGlyph>& glyphs) {
  std::vector<i32> ends;
  std::size_t next = 0;
  for (const char32_t character : platform::text_font::decode_utf8(text).value_or(std::vector<char32_t>{})) {
    // Only a visible character uses up a glyph. For a visible, an invisible and a visible one, the
    // middle one repeats the first one's end and the last takes glyph 1.
    const bool visible = !platform::text_font::is_invisible(character) && next < glyphs.size();
    const i32 last = ends.empty() ? 0 : ends.back();
    ends.push_back(visible ? glyphs[next].x + glyphs[next].width : last);
    next += visible;
  }
  return ends;
}

class ModernFonts {
 public:
  bool open() {
    const std::lock_guard lock{mutex_};
    return fonts() != nullptr;
  }

  Mask mask(std::string_view text, TextFace face, i32 pixel_size, bool smooth) {
    const std::lock_guard lock{mutex_};
    std::string key{static_cast<char>(face), static_cast<char>(smooth)};
    // The zero byte ends the digits of the size. Without it, size 1 with the text "2a" and size 12
    // with "a" would share a key.
    key.append(std::to_string(pixel_size)).append(1, '\0').append(text);
    if (const auto kept = masks_.find(key); kept != masks_.end()) return kept->second;
    Mask made = draw(text, {pixel_size, face == TextFace::small_regular ? Weight::regular : Weight::bold, smooth});
    if (made) keep(std::move(key), made);
    return made;
  }

 private:
  // The caller holds the mutex. A null stack with `tried_` set means that opening has failed.
  FontStack* fonts() {
    if (!tried_) stack_ = FontStack::open(platform::text_font::bundled_font_directory());
    tried_ = true;
    return stack_.get();
  }

  Mask draw(std::string_view text, const Style& style) {
    if (!fonts()) return nullptr;
    auto coverage = stack_->draw(text, style);
    const auto glyphs = stack_->layout(text, style);
    if (!coverage || !glyphs) return nullptr;
    return std::make_shared<const TextMask>(TextMask{.width = coverage->width,
                                                     .height = coverage->height,
                                                     .ascent = coverage->ascent,
                                                     .origin_x = coverage->origin,
                                                     .advance = coverage->advance,
                                                     .coverage = std::move(coverage->pixels),
                                                     .character_ends = character_ends(text, *glyphs)});
  }

  void keep(std::string key, const Mask& mask) {
    const std::size_t bytes = key.size() + mask->coverage.size() + mask->character_ends.size() * sizeof(i32);
    // A mask larger than the whole budget is still handed out, but it doesn't drive out the
    // others.
    if (bytes > most_bytes) return;
    // `bytes_` stays within `most_bytes`, so the subtraction can't wrap. When either limit is
    // reached, the whole cache is emptied, with no order of age to keep.
    if (masks_.size() >= most_masks || bytes > most_bytes - bytes_) {
      masks_.clear();
      bytes_ = 0;
    }
    bytes_ += bytes;
    masks_.emplace(std::move(key), mask);
  }

  std::mutex mutex_;
  bool tried_ = false;
  std::unique_ptr<FontStack> stack_;
  std::unordered_map<std::string, Mask> masks_;
  std::size_t bytes_ = 0;
};

ModernFonts& modern_fonts() {
  static ModernFonts fonts;
  return fonts;
}

}  // namespace

bool modern_fonts_open() { return modern_fonts().open(); }

i32 face_base_size(TextFace face) { return face == TextFace::large_bold ? 14 : 11; }

Mask modern_text_mask(std::string_view text, TextFace face, i32 pixel_size, bool smooth) {
  constexpr std::size_t longest_text = 4096;
  if (text.empty() || text.size() > longest_text) return nullptr;
  return modern_fonts().mask(text, face, std::clamp(pixel_size, 1, platform::text_font::max_pixel_size), smooth);
}

}  // namespace zq::app
