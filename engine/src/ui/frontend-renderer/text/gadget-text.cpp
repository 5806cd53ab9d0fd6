/*
 * Draws and measures gadget captions, with the pictures of a bitmap font where it has the
 * characters and with modern letters for the runs marked so. Drawing and measuring prepare the
 * text, split it and fall back in the same way, and a change to one needs the same change in the
 * other, or captions will be misplaced. What characters a font has is worked out once and kept
 * under a mutex by the address of its frames. That store has to be cleared before another font can
 * come to lie at the same address.
 */
#include "ui/frontend-renderer/text/gadget-text.h"

#include <algorithm>
#include <map>
#include <mutex>
#include <string>
#include <utility>

#include "present/display-context.h"
#include "present/sprites/sprite-drawing.h"
#include "present/text/bitmap-text.h"
#include "ui/frontend-renderer/text/game-text-drawing.h"

namespace zq::ui::frontend_renderer {
namespace {

using present::GafSprites;
using present::TextLayers;
using present::TextRun;

// 73 is the code of the capital I, whose height serves as the baseline. Codes below 32 are neither
// drawn nor measured.
constexpr i32 capital_i = 73, first_printed = 32, small_capitals = 12;
constexpr Rgb text_colour{195, 195, 155};
constexpr i32 text_scale = 1;

// A font is the first sequence of its file, with the character code as the frame number.
const Sprite* glyph(const GafSprites& font, i32 character) {
  return font.sequences.empty() ? nullptr : present::gaf_frame(&font.sequences.front(), character);
}

struct KeptCharacters {
  std::mutex mutex;
  std::map<const present::GafFrameSlot*, present::FontCharacters> fonts;
};
KeptCharacters& kept_characters() {
  static KeptCharacters kept;
  return kept;
}

// The caption's case is changed only for the bitmap letters; a caption that prefers modern text
// keeps its own.
std::string shown(const GadgetCaption& caption) {
  return caption.caption_case && !caption.prefer_modern ? present::interface_caption(caption.text)
                                                        : std::string{caption.text};
}

// Skips the same characters as CaptionPen::glyphs, and counts a space by the width of its picture.
i32 measure_gadget_glyphs(const GafSprites& font, std::string_view text) {
  i32 width = 0;
  for (const char character : text) {
    const Sprite* picture =
        static_cast<u8>(character) >= first_printed ? glyph(font, static_cast<u8>(character)) : nullptr;
    if (picture) width += picture->width;
  }
  return width;
}

// Moves along one line and takes each width from the room that is left, so several runs share one
// limit.
class CaptionPen {
 public:
  CaptionPen(const zq::Surface* surface, const GafSprites& font, i32 x, i32 y, i32 max_width, i32 light)
      : surface_(surface), font_(font), x_(x), y_(y), room_(max_width), light_(light) {}

  // Each answers false where the caption ends.
  bool glyphs(std::string_view text) {
    for (const char character : text) {
      const auto byte = static_cast<u8>(character);
      const Sprite* picture = byte >= first_printed ? glyph(font_, byte) : nullptr;
      if (!picture) continue;
      // The caption ends at the first letter that doesn't fit, even if a narrower one follows.
      // With room for 20 and letters 8 wide, two are drawn, 4 is left and the third ends it.
      if (!fits(picture->width)) return false;
      if (byte != ' ') {
        light_ ? present::draw_sprite_lit(surface_, picture, x_, y_, light_)
               : present::draw_sprite(surface_, picture, x_, y_);
      }
      advance(picture->width);
    }
    return true;
  }

  bool run(const TextRun& run) {
    if (!run.modern) return glyphs(run.text);
    const present::TextFace face = gui_font_face(font_);
    const i32 percent = screen_text_size(run);
    if (const auto layers = present::modern_text(run.text, face, text_scale, percent, true)) {
      if (fits(layers->advance)) {
        lay(*layers);
        advance(layers->advance);
        return true;
      }
      // A run too wide as a whole is cut to the bytes that fit the remaining room, and false keeps
      // later runs from being drawn after the gap.
      const std::size_t bytes = present::modern_text_fit(run.text, face, text_scale, percent, room_);
      const auto start = present::modern_text(run.text.substr(0, bytes), face, text_scale, percent, true);
      if (start) lay(*start);
      return false;
    }
    // When no modern letters can be made, the run is encoded for the game's font and drawn with
    // its pictures.
    return glyphs(present::encode_game_text(run.text, false));
  }

 private:
  bool fits(i32 width) const { return room_ == any_width || width <= room_; }
  void advance(i32 width) {
    x_ += width;
    // any_width is a mark and not a length, so subtracting from it would turn it into a real
    // limit.
    if (room_ != any_width) room_ -= width;
  }

  void lay(const TextLayers& layers) const {
    const present::GameTextHooks& hooks = present::game_text_hooks();
    zq::Surface display;
    // A null surface means the display, which is locked only in that case. Without a palette or a
    // surface nothing is laid, but the pen still moves on.
    if (!hooks.palette || (!surface_ && !present::lock_display_surface(display))) return;
    const std::span<const u8> palette = hooks.palette(hooks.context);
    present::lay_text(present::indexed_canvas(surface_ ? *surface_ : display, palette), layers, x_,
                      y_ + gui_font_baseline(font_), lit_text_color(text_colour, palette, light_));
  }

  const zq::Surface* surface_;
  const GafSprites& font_;
  i32 x_, y_, room_, light_;
};

}  // namespace

present::GafStatus load_gui_font(std::vector<u8>&& file, GafSprites& font, present::SharedHeaders shared) {
  const present::GafStatus status = present::relocate_gaf(std::move(file), font, shared);
  if (status != present::GafStatus::ok || font.sequences.empty()) return status;
  // The baseline is measured on the loaded frames, so the origins can be moved only after
  // relocation has succeeded.
  present::move_gaf_origins(font, font.sequences.front(), -gui_font_baseline(font));
  return status;
}

i32 gui_font_baseline(const GafSprites& font) {
  const Sprite* letter = glyph(font, capital_i);
  return letter ? letter->height : 0;
}

present::TextFace gui_font_face(const GafSprites& font) {
  // A capital 11 high gives the small face and one of 12 the large. A font without that letter has
  // baseline 0 and so gets the small one.
  return gui_font_baseline(font) < small_capitals ? present::TextFace::small_bold : present::TextFace::large_bold;
}

present::FontCharacters gui_font_characters(const GafSprites& font) {
  if (font.sequences.empty()) return {};
  KeptCharacters& kept = kept_characters();
  const std::lock_guard lock{kept.mutex};
  // The lock is held while a new entry is filled, so no other thread can see it half made. The
  // caller gets a copy, which clearing the store doesn't touch.
  const auto [found, is_new] = kept.fonts.try_emplace(font.sequences.front().frames);
  if (is_new) {
    found->second =
        present::FontCharacters::gui_font([&font](u8 byte) {  // characters that it lacks look like the first
          const Sprite* picture = glyph(font, byte);
          return picture && picture->width && !present::same_glyph(picture, glyph(font, 0));
        });
  }
  return found->second;
}

void forget_gui_font_characters() {
  KeptCharacters& kept = kept_characters();
  const std::lock_guard lock{kept.mutex};
  kept.fonts.clear();
}

void draw_gadget_text(const zq::Surface* surface, const GadgetCaption& caption, i32 x, i32 y, i32 max_width,
                      i32 light) {
  const std::string text = shown(caption);
  if (!caption.font) return present::draw_text(surface, text.c_str(), x, y, any_width);
  CaptionPen pen{surface, *caption.font, x, y, max_width, light};
  if (!needs_text_runs(text, caption.prefer_modern)) {
    pen.glyphs(text);
    return;
  }
  for (const TextRun& run : split_game_text(text, gui_font_characters(*caption.font), caption.prefer_modern)) {
    // Runs are drawn in order, and the first that doesn't fit ends the caption.
    if (!pen.run(run)) return;
  }
}

i32 measure_gadget_text(const GadgetCaption& caption) {
  if (!caption.font) return 0;
  const GafSprites& font = *caption.font;
  const std::string text = shown(caption);
  if (!needs_text_runs(text, caption.prefer_modern)) return measure_gadget_glyphs(font, text);
  i32 width = 0;
  for (const TextRun& run : split_game_text(text, gui_font_characters(font), caption.prefer_modern)) {
    const auto layers =
        run.modern ? present::modern_text(run.text, gui_font_face(font), text_scale, screen_text_size(run), true)
                   : std::nullopt;
    // Falls back as CaptionPen::run does, so the width is that of the letters really drawn.
    width += layers ? layers->advance
                    : measure_gadget_glyphs(font, run.modern ? present::encode_game_text(run.text, false) : run.text);
  }
  return width;
}

// Runs may be made smaller but not larger: 80 stays 80, and 120 becomes 100.
i32 screen_text_size(const TextRun& run) { return std::min(run.size_percent, 100); }

Rgb lit_text_color(Rgb colour, std::span<const u8> palette, i32 light) {
  const present::DisplayContext* display = present::display_context();
  // Only lights 1 to 31 have a row to look up here. For any other light, a short palette or no
  // light table, the colour comes back unchanged.
  if (light <= 0 || light > 31 || palette.size() < 1024 || !display || !display->light_table ||
      !(display->flags & present::light_table_present)) {
    return colour;
  }
  const std::size_t row = static_cast<std::size_t>(light) * 256;
  // Light 5 starts at entry 1280; if the nearest palette index is 40, entry 1320 holds the lit
  // index, and four times that is its byte offset in the palette.
  const u8* lit = palette.data() + 4 * display->light_table[row + present::nearest_palette_index(palette, 4, colour)];
  return {lit[0], lit[1], lit[2]};
}

}  // namespace zq::ui::frontend_renderer
