// Art of the screens before a match that is not shared: menu buttons, the rows of the skirmish and the sides' emblems.
#include <cmath>

#include "game-files.h"
#include "paint/kit.h"
#include "paint/letters.h"

namespace fixture {
namespace {

GafSequence plain_button(const std::string& name, int width) {
  return pictures(name, {button(width, 20, ButtonFace::normal), button(width, 20, ButtonFace::pressed),
                         button(width, 20, ButtonFace::greyed)});
}

// What allies wear: for each of five groups its sign, and the same in grey for who has no ally in it yet. The last is
// for nobody's ally.
constexpr int ally_groups = 5, ally_signs = 2 * ally_groups + 1;

Canvas ally_sign(int number) {
  Canvas out = trough(40, 20);
  const Colour grey = rgb(0x39424D);
  const int group = number / 2;
  if (group == ally_groups) {
    paint(out, Box{15, 9, 25, 11}, grey);
    return out;
  }
  Polygon shape;
  const int corners = 3 + group;
  for (int i = 0; i < 2 * corners; ++i) {
    const float angle = 3.1415927f * static_cast<float>(i) / static_cast<float>(corners) - 1.5707963f;
    const float reach = i % 2 ? 4.0f : 7.6f;
    shape.points.emplace_back(20 + reach * std::cos(angle), 10 + reach * std::sin(angle));
  }
  const Colour colour = mix(player_colour(group), rgb(0xFFFFFF), 0.15f);
  paint(out, shape, number % 2 ? mix(colour, grey, 0.7f) : colour);
  return out;
}

}  // namespace

void add_front_end_art(Game& game) {
  std::vector<GafSequence> menu;
  for (const char* name : {"SINGLE", "MULTI", "INTRO", "EXIT"}) menu.push_back(plain_button(name, 120));
  menu.push_back(plain_button("Credits", 96));
  game.sprites("anims/mainmenu.gaf", menu);
  game.sprites("anims/single.gaf", {plain_button("unused", 120)});

  std::vector<Canvas> sides, signs;
  // The last two are for sides that mods bring along.
  for (const unsigned colour : {0x8FC4FFu, 0xFF8A5Au, 0x9BE57Au, 0xE8C84Au}) {
    Canvas face = button(45, 20, ButtonFace::normal);
    draw_emblem(face, sides.size() % 2 == 1, 22.5f, 10, 7, rgb(colour));
    sides.push_back(std::move(face));
  }
  for (int number = 0; number < ally_signs; ++number) signs.push_back(ally_sign(number));
  game.sprites("anims/skirmish.gaf", {plain_button("skirmname", 112), plain_button("skirmmet", 45),
                                      pictures("SIDEx", sides), pictures("ally icons", signs)});
}

}  // namespace fixture
