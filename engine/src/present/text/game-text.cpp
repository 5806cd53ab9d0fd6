/*
 * Turns texts into what the game's fonts and the outline fonts can show: it changes the case of
 * captions, finds the font byte for a character, splits texts into runs for either kind of font,
 * and works out sizes. Settings are asked from the installed hooks at each call, with defaults
 * when there are none. A character table has to go through sort_first_wins before byte_for or
 * split_text use it.
 */
#include "present/text/game-text.h"

#include <algorithm>
#include <utility>

#include "base/utf8.h"
#include "present/sprites/sprite-drawing.h"

namespace zq::present {
namespace {

// The characters of the bytes 0x80 to 0xAF in the game's own interface fonts, which follow the code page of DOS.
// One place has a capital letter that it lacks, and 0xAD is never text.
constexpr char32_t dos_characters[48] = {0xC7, 0xFC, 0xE9, 0xE2, 0xE4, 0xE0,   0xE5,   0xE7,  0xEA, 0xEB, 0xE8, 0xEF,
                                         0xEE, 0xEC, 0xC4, 0xC5, 0xC9, 0xE6,   0xC6,   0xF4,  0xF6, 0xF2, 0xFB, 0xF9,
                                         0xFF, 0xD6, 0xDC, 0xA2, 0xA3, 0xA5,   0x20A7, 0x192, 0xE1, 0xED, 0xF3, 0xFA,
                                         0xF1, 0xD1, 0xC1, 0xBA, 0xBF, 0x2310, 0xAC,   0xBD,  0xBC, 0,    0xAB, 0xBB};

// One copy for the whole process and without a lock, so hooks belong in place before other threads
// ask for settings.
GameTextHooks installed;

bool is_ascii(char32_t character) { return character < 0x80; }

// One character of a text that may be in either encoding.
struct Character {
  // `bytes` points into the text it was read from. `from_utf8` tells sentence_case in which
  // encoding to write a changed character back.
  char32_t code_point;
  std::string_view bytes;
  bool from_utf8;
};
// The text must not be empty. ASCII and anything that isn't valid UTF-8 is taken as one byte of
// the code page, so callers' loops move on by at least one byte.
Character first_character(std::string_view text, bool utf8) {
  if (utf8)
    if (const auto sequence = utf8_sequence(text))
      return {sequence->code_point, text.substr(0, sequence->length), true};
  return {code_page_character(static_cast<u8>(text[0])), text.substr(0, 1), false};
}

struct Cases {
  char32_t upper, lower;
};
std::optional<Cases> cases_of(char32_t c) {
  const auto within = [c](char32_t first, char32_t last) { return c >= first && c <= last; };
  // Capital and small letter are 32 apart here. The gaps at 0xD7 and 0xF7 are the multiplication
  // and division signs, which have no case.
  if (within('A', 'Z') || within(0xC0, 0xD6) || within(0xD8, 0xDE)) return Cases{c, c + 32};
  if (within('a', 'z') || within(0xE0, 0xF6) || within(0xF8, 0xFE)) return Cases{c - 32, c};
  // In these ranges capitals are even and small letters odd: 0x100 and 0x101.
  if (within(0x100, 0x12F) || within(0x132, 0x137) || within(0x14A, 0x177)) return Cases{c & ~1u, c | 1};
  if (within(0x139, 0x148) || within(0x179, 0x17E)) {
    // Here capitals are odd: 0x139 and 0x13A both give 0x139.
    const char32_t upper = (c - 1) | 1;
    return Cases{upper, upper + 1};
  }
  if (c == 0xFF || c == 0x178) return Cases{0x178, 0xFF};
  // This and the next two lines go one way only: 0x130 becomes 'i', but 'i' becomes the plain 'I'.
  if (c == 0x130) return Cases{c, 'i'};
  if (c == 0x131) return Cases{'I', c};
  if (c == 0x17F) return Cases{'S', c};
  return {};
}

// Looks at ASCII letters only. Captions use it to tell mixed case, which may be worth keeping,
// from text all in capitals.
bool has_small_letters(std::string_view text) {
  return std::ranges::any_of(text, [](char letter) { return letter >= 'a' && letter <= 'z'; });
}

// The first character that has a case becomes a capital and later ones small. Digits and signs
// don't use up the capital: "3 TANKS" becomes "3 Tanks".
std::string sentence_case(std::string_view text, bool utf8) {
  std::string result;
  bool first = true;
  while (!text.empty()) {
    const Character character = first_character(text, utf8);
    text.remove_prefix(character.bytes.size());
    const std::optional<Cases> cases = cases_of(character.code_point);
    const char32_t wanted = cases ? (first ? cases->upper : cases->lower) : character.code_point;
    if (cases) first = false;
    // Unchanged characters keep their very bytes, whatever encoding they came in.
    if (wanted == character.code_point) {
      result += character.bytes;
      continue;
    }
    // A changed character from the code page stays one byte if the code page has it; otherwise it
    // is written as UTF-8.
    const std::optional<u8> byte = character.from_utf8 ? std::nullopt : code_page_byte(wanted);
    if (byte)
      result += static_cast<char>(*byte);
    else
      append_utf8(result, wanted);
  }
  return result;
}

i32 clamp_percent(i32 percent) { return std::clamp(percent, 50, 300); }

}  // namespace

std::optional<Utf8Sequence> utf8_sequence(std::string_view text) {
  // ASCII gives nothing as well, so a result always stands for a character of several bytes.
  if (text.empty() || is_ascii(static_cast<u8>(text[0]))) return {};
  std::string_view rest = text;
  const std::optional<char32_t> character = base::take_utf8(rest);
  if (!character) return {};
  return Utf8Sequence{text.size() - rest.size(), *character};
}

void append_utf8(std::string& text, char32_t code_point) {
  // Surrogates and values above 0x10FFFF are dropped without a sign to the caller.
  const bool surrogate = code_point >= 0xD800 && code_point <= 0xDFFF;
  if (code_point <= 0x10FFFF && !surrogate) base::append_utf8(text, code_point);
}

// Tries the last 2, 3 and 4 bytes, and a sequence counts only if it fills them all. In C3 A9 61
// the last three bytes do start with a valid sequence, but it is 2 long, so the answer is the lone
// 61 at index 2.
std::size_t last_character_start(std::string_view text) {
  if (text.empty()) return 0;
  for (std::size_t length = 2; length <= std::min<std::size_t>(4, text.size()); ++length) {
    const auto sequence = utf8_sequence(text.substr(text.size() - length));
    if (sequence && sequence->length == length) return text.size() - length;
  }
  return text.size() - 1;
}

// The order matters: 0xC7 is listed first as byte 0xC7 and later as byte 0x80, and sort_first_wins
// keeps the earlier pair.
std::span<const FontCharacters::Pair> FontCharacters::gui_candidates() {
  static const std::vector<Pair> candidates = [] {
    std::vector<Pair> pairs{{0xB0, 0xB0}};
    for (u32 byte = 0xBF; byte <= 0xFC; ++byte) pairs.push_back({byte, static_cast<u8>(byte)});
    for (u32 byte = 0x80; byte <= 0xAF; ++byte)
      if (const char32_t character = dos_characters[byte - 0x80]) pairs.push_back({character, static_cast<u8>(byte)});
    return pairs;
  }();
  return candidates;
}

std::span<const FontCharacters::Pair> FontCharacters::fnt_candidates() {
  static const std::vector<Pair> candidates = [] {
    std::vector<Pair> pairs;
    // In this range byte and code point are the same number; the bytes listed below need the code
    // page to find theirs.
    for (u32 byte = 0xA1; byte <= 0xFE; ++byte) pairs.push_back({byte, static_cast<u8>(byte)});
    for (const u8 byte : {0x86, 0x89, 0x8B, 0x91, 0x92, 0x98, 0x9B, 0x9C, 0x9F})
      pairs.push_back({code_page_character(byte), byte});
    return pairs;
  }();
  return candidates;
}

void FontCharacters::sort_first_wins() {
  const auto before = [](const Pair& a, const Pair& b) { return a.code_point < b.code_point; };
  const auto same = [](const Pair& a, const Pair& b) { return a.code_point == b.code_point; };
  // Has to be stable, because std::unique keeps the first of equal neighbours and that must be the
  // one added first.
  std::stable_sort(pairs.begin(), pairs.end(), before);
  pairs.erase(std::unique(pairs.begin(), pairs.end(), same), pairs.end());
}

// Codes 32 to 127 stand for themselves without a look at the table. The rest is a binary search,
// which needs the pairs sorted.
std::optional<u8> FontCharacters::byte_for(char32_t code_point) const {
  if (code_point >= 32 && code_point <= 127) return static_cast<u8>(code_point);
  const auto found = std::lower_bound(pairs.begin(), pairs.end(), code_point,
                                      [](const Pair& pair, char32_t wanted) { return pair.code_point < wanted; });
  if (found == pairs.end() || found->code_point != code_point) return {};
  return found->byte;
}

// Compares what is drawn, not the stored bytes, so sprites with different keys or coding can still
// be equal. A missing sprite equals nothing, not even another missing one.
bool same_glyph(const Sprite* a, const Sprite* b) {
  if (!a || !b) return false;
  if (a->width != b->width || a->height != b->height || a->origin_x != b->origin_x || a->origin_y != b->origin_y)
    return false;
  // On a second ground, since transparent pixels look like the first one's colour.
  const auto drawn = [](const Sprite& sprite, u8 ground) {
    SurfaceBuffer picture = create_surface(sprite.width, sprite.height);
    std::fill(picture.storage.begin(), picture.storage.end(), ground);
    // Drawing at the sprite's own origin puts its top left pixel at (0, 0), so the picture holds
    // all of it.
    draw_sprite(&picture.surface, &sprite, sprite.origin_x, sprite.origin_y);
    return std::move(picture.storage);
  };
  // A pixel of colour 0 and a transparent one look alike on ground 0 but differ on 255.
  return drawn(*a, 0) == drawn(*b, 0) && drawn(*a, 255) == drawn(*b, 255);
}

// Reads UTF-8 whatever the settings say. Runs for the game's font hold that font's bytes, modern
// runs the original bytes of the text.
std::vector<TextRun> split_text(std::string_view text, const FontCharacters& characters) {
  std::vector<TextRun> runs;
  while (!text.empty()) {
    const Character character = first_character(text, true);
    const std::optional<u8> byte = characters.byte_for(character.code_point);
    // A new run starts when the kind changes: a character the font lacks between two that it has
    // makes three runs.
    if (runs.empty() || runs.back().modern != !byte) runs.push_back({!byte, {}, 100});
    if (byte)
      runs.back().text += static_cast<char>(*byte);
    else
      runs.back().text += character.bytes;
    text.remove_prefix(character.bytes.size());
  }
  return runs;
}

// File names are always read as UTF-8, then written in the encoding that the settings ask for.
std::string file_name_text(std::string_view name) {
  return encode_game_text(decode_game_text(name, true), game_text_settings().utf8);
}

void set_game_text_hooks(const GameTextHooks& hooks) { installed = hooks; }
const GameTextHooks& game_text_hooks() { return installed; }

GameTextSettings game_text_settings() {
  return installed.settings ? installed.settings(installed.context) : GameTextSettings{};
}

// Always reads UTF-8, while interface_caption follows the setting. Both leave a caption alone when
// noun capitals are on and it has small letters.
std::string sentence_case_caption(std::string_view text) {
  return game_text_settings().noun_capitals && has_small_letters(text) ? std::string{text} : sentence_case(text, true);
}

std::string interface_caption(std::string_view text) {
  const GameTextSettings settings = game_text_settings();
  const bool changes = settings.modern_interface && !(settings.noun_capitals && has_small_letters(text));
  return changes ? sentence_case(text, settings.utf8) : std::string{text};
}

i32 game_text_size() {
  const TextStyle style = game_text_settings().style;
  return style.modern ? clamp_percent(style.size_percent) : 100;
}

i32 face_pixel_size(i32 size, i32 scale, i32 percent) {
  // Rounded before scaling, so scale 2 is exactly twice scale 1 above the minimum: size 12 at 150
  // percent is 18, at scale 2 it is 36. The result is at least 7.
  return std::max((std::max(size, 0) * clamp_percent(percent) + 50) / 100 * std::max(scale, 1), 7);
}

i32 text_border(i32 scale, i32 percent) {
  const i32 size = std::max(scale, 1) * clamp_percent(percent);
  // Rounds to the nearest whole number with halves down: 150 gives 1, 151 gives 2. The test keeps
  // 50, which would give 0, at 1.
  return size < 51 ? 1 : (size + 49) / 100;
}

}  // namespace zq::present
