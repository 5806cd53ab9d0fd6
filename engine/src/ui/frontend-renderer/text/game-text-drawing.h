// Game text drawing: lines in the game's own fonts, with outline fonts for the characters that these lack.
#pragma once

#include <optional>
#include <span>
#include <string_view>
#include <utility>
#include <vector>

#include "base/geometry.h"
#include "formats/fnt.h"
#include "present/text/modern-text.h"
#include "present/world/viewport.h"

namespace zq::ui::frontend_renderer {

// `prefer_modern`: the whole line in outline fonts, where the settings have them.
bool needs_text_runs(std::string_view text, bool prefer_modern);
std::vector<present::TextRun> split_game_text(std::string_view text, const present::FontCharacters& characters,
                                              bool prefer_modern);

present::FontCharacters fnt_font_characters(const formats::fnt::Font& font);
i32 fnt_font_baseline(const formats::fnt::Font& font);  // rows below the pen
present::TextFace fnt_font_face(const formats::fnt::Font& font);
Rgb fnt_font_colour(const formats::fnt::Font& font, std::span<const u8> palette);  // what most of a letter is drawn in

struct GameTextLine {
  const formats::fnt::Font& font;
  std::string_view text;
  bool prefer_modern = false;
};
// What doesn't fit before the clip's right edge is left out. Answers where the pen stands.
i32 draw_fnt_game_text(present::world_renderer::Surface& surface, const GameTextLine& line, i32 x, i32 y, Rgb colour,
                       std::span<const u8> palette, const Rect32& clip);
i32 measure_fnt_game_text(const GameTextLine& line);
// From where to where the character at that byte goes; none within a character, and for what takes no room.
std::optional<std::pair<i32, i32>> fnt_game_text_character_span(const GameTextLine& line, std::size_t byte);

}  // namespace zq::ui::frontend_renderer
