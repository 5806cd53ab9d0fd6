// Art that all screens and dialogs share, and the fonts.
#include <utility>

#include "game-files.h"
#include "paint/kit.h"
#include "paint/letters.h"

namespace fixture {
namespace {

constexpr std::pair<int, int> button_sizes[] = {{120, 20}, {320, 20}, {200, 20}, {96, 20},
                                                {80, 20},  {60, 20},  {40, 20},  {112, 18}};

// For each size: normal, pressed, greyed and a spare.
GafSequence buttons() {
  std::vector<Canvas> out;
  for (const auto& [w, h] : button_sizes)
    for (const ButtonFace face : {ButtonFace::normal, ButtonFace::pressed, ButtonFace::greyed, ButtonFace::normal})
      out.push_back(button(w, h, face));
  return pictures("BUTTONS0", out);
}

// Their captions tell what they are set to, so that all faces are alike; marks on the right tell how many there are.
// Captions are on the left in a match.
GafSequence stage_buttons(int stages) {
  std::vector<Canvas> out;
  for (const auto& [w, h] : button_sizes) {
    Canvas face = button(w, h, ButtonFace::normal);
    for (int i = 0; w >= 120 && i < stages; ++i) {
      const auto x = static_cast<float>(w - 6 * (stages - i) - 3), y = static_cast<float>(h) / 2;
      paint(face, Box{x, y - 2, x + 4, y + 2}, common_theme().face);
    }
    out.insert(out.end(), 4, face);
  }
  return pictures("stagebuttn" + std::to_string(stages), out);
}

GafSequence check_box() {
  std::vector<Canvas> out;
  for (int i = 0; i < 4; ++i) {
    Canvas box(16, 16);
    box.lay(trough(16, 16), 0, 0);
    for (const Box& edge : {Box{0, 0, 16, 1}, Box{0, 1, 1, 16}})  // or it is lost on a dark table
      paint(box, edge, faded(rgb(0x62717F), 0.7f));
    if (i == 1) {
      paint(box, Stroke{4, 8, 7, 11.5f, 1.1f}, common_theme().glow);
      paint(box, Stroke{7, 11.5f, 12, 4, 1.1f}, common_theme().glow);
    }
    if (i == 2) paint(box, Box{2, 2, 14, 14}, faded(rgb(0x62717F), 0.5f));
    out.push_back(std::move(box));
  }
  return pictures("CHECKBOX", out);
}

Canvas arrow(bool level, bool back, bool pressed) {
  constexpr float across = 16, along = 9;
  Canvas out = button(level ? 9 : 16, level ? 16 : 9, pressed ? ButtonFace::pressed : ButtonFace::normal);
  const float tip = back ? 2.6f : along - 2.6f, foot = back ? along - 3 : 3;
  Polygon shape;
  for (const auto& [a, b] :
       {std::pair{tip, across / 2}, std::pair{foot, across / 2 - 3.4f}, std::pair{foot, across / 2 + 3.4f}})
    shape.points.push_back(level ? std::pair{a, b} : std::pair{b, a});
  paint(out, shape, pressed ? common_theme().glow : rgb(0xE0EAF2));
  return out;
}

// Ten frames for upright bars, ten for level ones: the track's ends and middle, the knob's, and both arrows.
GafSequence sliders() {
  std::vector<Canvas> out;
  for (const bool level : {false, true}) {
    const Canvas track = level ? trough(30, 16) : trough(16, 30);
    const Canvas knob = level ? button(10, 12, ButtonFace::normal) : button(12, 18, ButtonFace::normal);
    for (int part = 0; part < 3; ++part)
      out.push_back(level ? track.cut(10 * part, 0, 10, 16) : track.cut(0, 10 * part, 16, 10));
    if (level) {
      Canvas grip = knob;
      for (const float x : {4.0f, 6.0f}) paint(grip, Box{x - 0.5f, 3, x + 0.5f, 9}, common_theme().light);
      out.insert(out.end(), 3, grip);
    } else {
      for (int part = 0; part < 3; ++part) out.push_back(knob.cut(0, 6 * part, 12, 6));
    }
    for (const bool back : {true, false})
      for (const bool pressed : {false, true}) out.push_back(arrow(level, back, pressed));
  }
  return pictures("SLIDERS", out);
}

GafSequence light_bars() {
  // A grille: the program fills the bar behind it.
  Canvas loading(351, 21);
  for (int y = 0; y < loading.height; ++y)
    for (int x = 0; x < loading.width; ++x) {
      const bool rim = y < 3 || y > 17 || x % 14 < 2 || x % 14 > 12;
      if (rim) loading.at(x, y) = y == 20 ? common_theme().light : common_theme().dark;
    }
  Canvas strip = plain(512, 32);
  for (int x = 0; x < 512; ++x)
    strip.at(x, 0) = common_theme().dark, strip.at(x, 1) = common_theme().light, strip.at(x, 31) = common_theme().dark;
  return pictures("LIGHTBAR", {loading, strip});
}

}  // namespace

const std::vector<Letter>& letters_of(const Game& game) {
  static const std::vector<Letter> letters = read_letters(game.sources / "letters.txt");
  return letters;
}

void add_fonts(Game& game) {
  const std::vector<Letter>& letters = letters_of(game);
  const Bytes pixels = pixel_font(letters);
  for (const char* name : {"smlfont", "fxafont", "fxcfont"})
    game.packed["fonts/" + std::string(name) + ".fnt"] = pixels;
  // Messages are written in the larger interface font, in rows of this one's height.
  game.packed["fonts/comix.fnt"] = pixel_font(letters, 4);
  // Narrow, as the side column has room for "Reparieren", and buttons for amounts for 10000.
  game.sprites("anims/hattfont12.gaf",
               {outline_font(letters, {12, 2, 1, rgb(0xFFFFFF), rgb(0xB4C8D8), rgb(0x27303A), true})});
  game.sprites("anims/hattfont11.gaf",
               {outline_font(letters, {10, 2, 1, rgb(0xF6F3EA), rgb(0xCCD4D6), rgb(0x27303A), true})});
}

void add_common_art(Game& game) {
  std::vector<GafSequence> out = {pictures("BackTile", nine(panel(48, 48))), buttons()};
  for (int stages = 1; stages <= 4; ++stages) out.push_back(stage_buttons(stages));
  out.push_back(check_box());
  out.push_back(pictures("LISTBOX", nine(trough(48, 48))));
  out.push_back(pictures("TEXTINPUT", nine(trough(48, 48))));
  out.push_back(sliders());
  out.push_back(light_bars());
  game.sprites("anims/commongui.gaf", out);
}

}  // namespace fixture
