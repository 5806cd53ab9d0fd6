// Icon configuration: which kinds of unit have icons on the megamap, and how their pixels are coloured.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/numbers.h"

namespace zq::data::defs {
struct CategoryMask;
}

namespace zq::ui::hud {

// Colours of the game's palette that mean something else in the pictures of icons.
struct IconOptions {
  u8 fill = 0;         // takes the player's colour
  u8 transparent = 9;  // isn't drawn
  u8 selected = 89;    // the edge of selected units
  u8 hover = 84;       // of the edge or circle of the unit under the pointer
  bool circle_hover = false;
};

struct IconLine {
  std::string category;  // in lower case
  std::string file;
};
struct IconConfig : IconOptions {
  bool default_icons = true;  // the lines below don't count
  std::vector<IconLine> lines;
  std::string unknown, nothing, nuke;  // files
};
// What the text doesn't say, or says wrongly, stays as it is without it.
IconConfig parse_icon_config(std::string_view text, std::size_t most_lines);

enum class IconChoice : u8 { listed, unknown, nothing };
struct ChosenIcon {
  IconChoice choice = IconChoice::nothing;
  std::size_t index = 0;  // of a listed one
};
// The first mask that has the type; null masks have none.
ChosenIcon choose_icon(bool visible, u16 type, std::span<const data::defs::CategoryMask* const> masks);

std::optional<u8> icon_pixel(const IconOptions& options, u8 pixel, u8 player_colour, bool selected, bool hovered);

}  // namespace zq::ui::hud
