// Game text: the code page of the game's own texts, the characters its fonts have, and who draws the others.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "base/code-page.h"
#include "present/surface.h"

namespace zq::present {

struct TextCanvas;
struct TextLayers;
struct TextMask;
enum class TextFace : u8;

struct Utf8Sequence {
  std::size_t length = 0;  // 2 to 4
  char32_t code_point = 0;
};
// The character of several bytes that `text` begins with; none for ASCII and for what isn't UTF-8.
std::optional<Utf8Sequence> utf8_sequence(std::string_view text);

using base::code_page_byte;
using base::code_page_character;
using base::decode_game_text;
using base::encode_game_text;
void append_utf8(std::string& text, char32_t code_point);  // nothing for what UTF-8 can't hold
// A file's name as game text. Loose files have theirs in UTF-8, those in archives may be in the game's code page.
std::string file_name_text(std::string_view name);

std::size_t last_character_start(std::string_view text);

// Which characters a font of the game has, and at which byte.
struct FontCharacters {
  struct Pair {
    char32_t code_point = 0;
    u8 byte = 0;
  };
  std::vector<Pair> pairs;  // by code point; 32 to 127 are always there and not listed

  // `has_glyph(byte)` answers for the font.
  template <class HasGlyph>
  static FontCharacters gui_font(HasGlyph&& has_glyph) {
    return from_candidates(gui_candidates(), has_glyph);
  }
  template <class HasGlyph>
  static FontCharacters fnt_font(HasGlyph&& has_glyph) {
    return from_candidates(fnt_candidates(), has_glyph);
  }
  std::optional<u8> byte_for(char32_t code_point) const;

 private:
  static std::span<const Pair> gui_candidates();
  static std::span<const Pair> fnt_candidates();
  void sort_first_wins();

  template <class HasGlyph>
  static FontCharacters from_candidates(std::span<const Pair> candidates, HasGlyph& has_glyph) {
    FontCharacters characters;
    for (const Pair& pair : candidates)
      if (has_glyph(pair.byte)) characters.pairs.push_back(pair);
    characters.sort_first_wins();
    return characters;
  }
};

bool same_glyph(const Sprite* a, const Sprite* b);

struct TextRun {
  bool modern = false;  // drawn with outline fonts
  std::string text;     // bytes of the font, or UTF-8 when modern
  i32 size_percent = 100;
};
std::vector<TextRun> split_text(std::string_view text, const FontCharacters& characters);

struct TextStyle {
  bool modern = false;  // outline fonts are in use
  bool outline = true, shadow = true, background = false;
  i32 size_percent = 80;
};
struct GameTextSettings {
  TextStyle style;
  bool utf8 = false;              // the game's texts may hold UTF-8
  bool modern_interface = false;  // captions change their case, and the interface uses outline fonts
  bool noun_capitals = false;     // as German has them: only captions all in capitals change
};

// How the program takes part in drawing text. Every slot may be empty; every call gets `context` first.
struct GameTextHooks {
  using RecolourFunction = Rgb (*)(void* user, Rgb colour);

  void* context = nullptr;
  GameTextSettings (*settings)(void* context) = nullptr;
  std::shared_ptr<const TextMask> (*text_mask)(void* context, std::string_view text, TextFace face, i32 scale,
                                               i32 percent) = nullptr;
  std::span<const u8> (*palette)(void* context) = nullptr;  // 4 bytes a colour
  void (*observe_text)(void* context, const TextCanvas& canvas, const TextLayers& layers, i32 x, i32 y, Rgb colour,
                       bool before) = nullptr;
  std::size_t (*text_mark)(void* context) = nullptr;  // how many texts were recorded so far
  // Moves the texts recorded since the mark, or drops them when `keep` is false.
  void (*move_text)(void* context, std::size_t mark, i32 dx, i32 dy, bool keep) = nullptr;
  // Something lies over the texts recorded before the mark.
  void (*cover_text)(void* context, std::size_t mark, const Rect32& area) = nullptr;
  void (*transform_text)(void* context, const TextCanvas& canvas, Rect32& rect, void* user,
                         RecolourFunction recolour) = nullptr;
};
// One for the whole process; only the main thread sets it.
void set_game_text_hooks(const GameTextHooks& hooks);
const GameTextHooks& game_text_hooks();
GameTextSettings game_text_settings();

std::string sentence_case_caption(std::string_view text);  // "SAVE GAME" becomes "Save game"
std::string interface_caption(std::string_view text);      // the same while the settings ask for it

i32 game_text_size();                                   // percent
i32 face_pixel_size(i32 size, i32 scale, i32 percent);  // at least 7
i32 text_border(i32 scale, i32 percent);                // pixels

}  // namespace zq::present
