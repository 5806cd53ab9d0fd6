// The last picture of a match, which the end screen darkens before it shows anything else.
#pragma once

#include <optional>
#include <vector>

#include "app/match/view/camera/match-camera.h"
#include "present/surface.h"

namespace zq::app {

class Runtime;
struct EndgameState;
struct RunState;

struct KeptBattlefield {
  MapSize size;
  std::vector<u8> pixels;  // indices into `palette`; empty when nothing is kept
  Palette palette{};
  std::vector<u8> shades;  // the match's shade table, which goes with the match
  bool sets_size = false;  // the end screen is still shown at the size of the match
};

void keep_battlefield_frame(Runtime&);             // with the title of the outcome; while the match is still on screen
void shade_battlefield(EndgameState&, i32 level);  // -1 to -32, on top of the shades before
void finish_battlefield_shade(Runtime&);           // back to the size of the menus
std::optional<MapSize> end_screen_battlefield_size(const EndgameState*, const RunState&);
// Into the front end's frame. False once the end screen has a background of its own.
bool draw_end_screen_battlefield(Runtime&);

}  // namespace zq::app
