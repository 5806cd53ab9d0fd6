// Art of menus in and around a match: team signs, titles of its end, and the emblems of campaigns.
#include "game-files.h"
#include "paint/kit.h"
#include "paint/titles.h"

namespace fixture {
namespace {

// Who has declared an alliance: nobody, the player, the other one, both.
std::vector<Canvas> alliance_lights() {
  // Each state is read as two bits: bit 0 lights the player's disc on the left, bit 1 the other
  // one's on the right. State 2 therefore leaves the left disc dark and lights only the right.
  std::vector<Canvas> out;
  for (int state = 0; state < 4; ++state) {
    // Only state 3, with both bits set, gets the pressed face, and further down the stroke that
    // joins both discs.
    Canvas face = button(40, 20, state == 3 ? ButtonFace::pressed : ButtonFace::normal);
    const Colour off = rgb(0x14191F), mine = rgb(0x39D353), theirs = rgb(0x7FB6F5);
    paint(face, Disc{13, 10, 4}, state & 1 ? mine : off);
    paint(face, Disc{27, 10, 4}, state & 2 ? theirs : off);
    if (state == 3) paint(face, Stroke{16, 10, 24, 10, 1}, rgb(0xFFF3B0));
    out.push_back(std::move(face));
  }
  return out;
}

// A pair for each of five teams, closed and open, and one for nobody.
std::vector<Canvas> team_signs() {
  std::vector<Canvas> out;
  // Number / 2 gives the team and number % 2 tells closed from open, so 7 is the open sign of team
  // 3. Number 10 is tested first, because 10 / 2 would otherwise fetch the colour of a sixth team.
  for (int number = 0; number < 11; ++number) {
    Canvas face = button(40, 20, ButtonFace::normal);
    if (number == 10) {
      paint(face, Box{15, 9, 25, 11}, rgb(0x14191F));
    } else {
      const Colour colour = player_colour(number / 2);
      if (number % 2 == 0) paint(face, Disc{20, 10, 7}, colour);
      // Drawn after the disc, so that a closed sign keeps a dark ring on top of its filling, while
      // an open one consists of the coloured ring alone.
      paint(face, Ring{20, 10, 6, 1.4f}, number % 2 ? colour : rgb(0x14191F));
    }
    out.push_back(std::move(face));
  }
  return out;
}

std::vector<Canvas> colour_fields() {
  std::vector<Canvas> out;
  // The position in the list is the player's number, so the order of these frames has to follow
  // that of player_colour.
  for (int player = 0; player < 10; ++player) {
    Canvas face(20, 20, rgb(0x14191F));
    paint(face, Box{2, 2, 18, 18, 2}, player_colour(player));
    out.push_back(std::move(face));
  }
  return out;
}

// The two sides, and an eye for one who only watches.
std::vector<Canvas> room_sides() {
  // All three begin as copies of one button face, and the drawing below goes by index: 0 and 1 are
  // the sides, 2 the watcher.
  std::vector<Canvas> out(3, button(40, 20, ButtonFace::normal));
  draw_emblem(out[0], false, 20, 10, 7, rgb(0x8FC4FF));
  draw_emblem(out[1], true, 20, 10, 7, rgb(0xFF8A5A));
  paint(out[2], Polygon{{{9, 10}, {15, 5.5f}, {25, 5.5f}, {31, 10}, {25, 14.5f}, {15, 14.5f}}}, rgb(0xE0EAF2));
  paint(out[2], Disc{20, 10, 3.6f}, rgb(0x14191F));
  return out;
}

// Nothing, until all are ready: then eight lamps light one after the other.
std::vector<Canvas> start_lamps() {
  // The blank frame comes first, which makes a frame's index equal to the number of lit lamps,
  // from 0 to 8.
  std::vector<Canvas> out = {Canvas(96, 20)};
  for (int lit = 1; lit <= 8; ++lit) {
    Canvas face = trough(96, 20);
    for (int lamp = 0; lamp < 8; ++lamp) {
      // Lamps are 8 wide and 11 apart. The last starts at 5.5 + 77 = 82.5 and ends at 90.5, which
      // leaves the same 5.5 on the right of the 96 pixels as on the left.
      const float left = 5.5f + 11 * static_cast<float>(lamp);
      // Unlit lamps are sorted out first. With three lit, lamps 0 to 2 glow and 3 to 7 stay grey;
      // with eight, none is left over and the whole row turns green instead of using the theme's
      // glow.
      paint(face, Box{left, 5, left + 8, 15, 1.5f},
            lamp >= lit ? rgb(0x39424D)
            : lit == 8  ? rgb(0x39D353)
                        : common_theme().glow);
    }
    out.push_back(std::move(face));
  }
  return out;
}

// The caption is drawn twice: first all in near-black, 2 to the right and 3 further down as a
// shadow, then in its colours on top. The origin is the middle of the top edge, 160 being half of
// the canvas's 320, so the title is placed by its centre.
GafSequence end_title(const Game& game, const std::string& name, const std::string& text, Colour top, Colour bottom) {
  Canvas canvas(320, 44);
  centred_caption(game, canvas, {34, 5.4f, 5, rgb(0x08090C), rgb(0x08090C), rgb(0x08090C)}, text, 162, 7);
  centred_caption(game, canvas, {34, 5.4f, 5, top, bottom, rgb(0x14181E)}, text, 160, 4);
  Sprite sprite = to_palette(canvas, 0);
  sprite.origin_x = 160, sprite.origin_y = 0;
  return sequence(name, {std::move(sprite)}, 1);
}

// A side's choice: resting, pointed at, chosen, and without campaigns.
std::vector<Canvas> side_faces(bool core) {
  std::vector<Canvas> out;
  const Theme& theme = theme_of(core);
  const Colour colour = core ? rgb(0xFF8A5A) : rgb(0x8FC4FF);
  for (int state = 0; state < 4; ++state) {
    // The chosen face is a sunken trough rather than a button, and it alone gets the pale disc
    // behind the emblem and the glowing bar below.
    Canvas face = state == 2 ? trough(160, 130, theme)
                             : button(160, 130, state == 3 ? ButtonFace::greyed : ButtonFace::normal, theme);
    if (state == 2) {
      paint(face, Disc{80, 64, 56}, faded(colour, 0.3f));
      paint(face, Box{6, 120, 154, 124}, theme.glow);
    }
    // The emblem stands out more with each state up to the chosen one: 0.45 of the theme's deep
    // tone is mixed in at rest, 0.2 when pointed at, and white when chosen. Without campaigns the
    // side's colour is left out altogether.
    const Colour sign = state == 0   ? mix(colour, theme.deep, 0.45f)
                        : state == 1 ? mix(colour, theme.deep, 0.2f)
                        : state == 2 ? mix(colour, rgb(0xFFFFFF), 0.3f)
                                     : mix(theme.deep, theme.dark, 0.5f);
    // The same emblem 4 lower and nearly black serves as a shadow, so it has to be drawn before
    // the coloured one.
    draw_emblem(face, core, 80, 68, 46, rgb(0x0A0D12));
    draw_emblem(face, core, 80, 64, 46, sign);
    out.push_back(std::move(face));
  }
  return out;
}

}  // namespace

// Builds each set of frames and files it under the names of its sequences. The first two sequences
// of the team list are used again by index for the lounge, so ALLYx and TEAMICONSx have to stay in
// front of the logos.
void add_match_art(Game& game) {
  std::vector<GafSequence> team = {pictures("ALLYx", alliance_lights()), pictures("TEAMICONSx", team_signs())};
  // LOGO0 to LOGO9 all carry the same ten colour fields; only their names differ.
  for (int i = 0; i < 10; ++i) team.push_back(pictures("LOGO" + std::to_string(i), colour_fields()));
  game.sprites("anims/allies.gaf", team), game.sprites("anims/control.gaf", team);
  game.sprites("anims/lounge2.gaf", {team[0], team[1], pictures("LOGOx", colour_fields()),
                                     pictures("SIDEx", room_sides()), pictures("battlestart", start_lamps())});
  game.sprites("anims/igtitles.gaf", {end_title(game, "igvictory", "VICTORY", rgb(0xFFF7DC), rgb(0xF0A030)),
                                      end_title(game, "igdefeat", "DEFEAT", rgb(0xFFC8A0), rgb(0xB02A1C)),
                                      end_title(game, "igpaused", "PAUSED", rgb(0xF0F8FF), rgb(0x5F93C0))});
  game.sprites("anims/newgame.gaf", {pictures("Side0", side_faces(false)), pictures("Side1", side_faces(true))});
  game.sprites("anims/endmsn.gaf",
               {pictures("Start", {button(96, 20, ButtonFace::normal), button(96, 20, ButtonFace::pressed),
                                   button(96, 20, ButtonFace::greyed)})});
  game.sprites("anims/selprov.gaf",
               {pictures("SERVICEx", {button(120, 20, ButtonFace::normal), button(120, 20, ButtonFace::pressed),
                                      button(120, 20, ButtonFace::greyed)})});
}

}  // namespace fixture
