/*
 * Finds the pictures of a mission's planet in a table that is fixed at compile time, with the
 * table's first row for names it doesn't hold.
 */
#include "ui/campaign/planet-art.h"

#include <algorithm>

namespace zq::ui::campaign {
namespace {

// The first row doubles as the answer for unknown planets, so it has to stay first.
constexpr PlanetArt planets[] = {{"Green planet", "Greenbrief", "GreenPan", "GreenRotate"},
                                 {"Archipelago", "Archibrief", "ArchiPan", "ArchiRotate"},
                                 {"Wet Desert", "WDesertbrief", "WDesPan", "WDesertRotate"},
                                 {"Desert", "Desertbrief", "DDesPan", "DDesRotate"},
                                 {"Lava", "Lavabrief", "LavaPan", "LavaRotate"},
                                 {"Red Planet", "Marsbrief", "MarsPan", "MarsRotate"},
                                 {"Lunar", "Lunarbrief", "LunarPan", "LunarRotate"},
                                 {"Metal", "Metalbrief", "MetalPan", "MetalRotate"},
                                 {"Lunar2", "Lunar2brief", "Lunar2Pan", "Lunar2Rotate"},
                                 {"Ice", "Icebrief", "IcePan", "IceRotate"},
                                 {"Lush", "Lushbrief", "LushPan", "LushRotate"},
                                 {"Slate", "Slatebrief", "SlatePan", "SlateRotate"},
                                 {"Water World", "Waterbrief", "WaterPan", "WaterRotate"},
                                 {"Acid", "Acidbrief", "AcidPan", "AcidRotate"},
                                 {"Crystal", "Crystalbrief", "CrystPan", "CrystalRotate"}};

}  // namespace

const PlanetArt& planet_art(std::string_view planet, i32 side) {
  // This comes before the search, so "Lunar" with side 1 ends at Lunar2brief, while side 0 gets
  // Lunarbrief.
  if (side && planet == "Lunar") planet = "Lunar2";
  // Compares whole names, letter case included: "lunar" finds nothing and gets the green row.
  const auto found = std::ranges::find_if(planets, [&](const PlanetArt& art) { return art.planet == planet; });
  // Either way the reference is to the static table, so callers may keep it.
  return found == std::end(planets) ? planets[0] : *found;
}

}  // namespace zq::ui::campaign
