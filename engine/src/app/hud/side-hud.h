// Side HUD: what the column and the bars of a match take from the side that is watched.
#pragma once

#include <array>
#include <optional>
#include <string>

#include "data/definitions/sides.h"
#include "formats/fnt.h"
#include "ui/hud/side-layout.h"

namespace zq::app {

class Runtime;

struct HudLook {
  u32 side = 0;
  std::array<u8, 1024> palette{};    // of the game: red, green, blue and a byte that is not used
  std::array<u8, 256> interface {};  // the interface's colours in it
  ui::hud::SideLayout layout;
  std::optional<formats::fnt::Font> font;  // none: the column's own

  // Amounts on the top bar, on their way to the real ones.
  struct Readout {
    u8 player = 255;
    i64 energy = 0, metal = 0;
    f32 energy_produced = 0, energy_used = 0, metal_produced = 0, metal_used = 0;
    i32 next_rates = 0;  // the tick at which the rates change
  } readout;
};

HudLook& hud_look(Runtime&);

void load_side_hud(Runtime&);  // when a match is entered; says on the error stream what is missing

u32 match_view_side(Runtime&);
std::string match_side_prefix(Runtime&);                           // "arm" or "cor", of pictures
std::string match_side_name_prefix(Runtime&);                      // of panels and their gadgets
std::string match_side_file(Runtime&, data::defs::SideFile kind);  // empty when the side has none

}  // namespace zq::app
