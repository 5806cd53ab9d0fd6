// Side HUD: what the column and the bars of a match take from the side that is watched.
#pragma once

#include <optional>
#include <string>

#include "app/match/hud/active-palette.h"
#include "data/definitions/sides.h"
#include "formats/fnt.h"
#include "formats/gui-layout.h"
#include "formats/pictures/gaf.h"
#include "ui/battle-panels/status-panel.h"
#include "ui/hud/resource-readout.h"
#include "ui/hud/side-layout.h"

namespace zq::sim::match_runtime {
class Match;
}

namespace zq::app {

class Runtime;

struct TalkPanel {
  ui::gui_layout::Layout layout;  // empty when the game has none
  formats::gaf::Archive sprites;
};

struct HudLook : GameColours {
  u32 side = 0;
  ui::hud::SideLayout layout;
  std::optional<formats::fnt::Font> font;          // of labels; none: the column's own
  std::optional<formats::fnt::Font> message_font;  // gives the log the height of its rows
  bool side_font = true;                           // the side names one; without it, labels start where they are put

  std::optional<TalkPanel> talk;  // read when it is first needed
  ui::hud::ResourceReadout readout;
  ui::hud::StatusStrip status_strip;
};

HudLook& hud_look(Runtime&);

void load_side_hud(Runtime&);   // when a match is entered; says on the error stream what is missing
void load_hud_fonts(Runtime&);  // anew when the language changes, as the game may have a font for each

const formats::fnt::Font& message_font(Runtime&);  // without letters when the game has none
std::optional<formats::gaf::RenderedFrame> player_logo_frame(Runtime&, u32 player);  // in the player's colour

u32 match_view_side(const sim::match_runtime::Match*);
std::string match_side_prefix(const sim::match_runtime::Match*,
                              const data::defs::SideTable&);  // "arm" or "cor", of pictures
std::string match_side_name_prefix(const sim::match_runtime::Match*,
                                   const data::defs::SideTable&);  // of panels and their gadgets
std::string match_side_file(Runtime&, data::defs::SideFile kind);  // empty when the side has none

}  // namespace zq::app
