// Pictures for the screens of high resolution.
#include <algorithm>

#include "files/picture-files.h"
#include "game-files.h"
#include "paint/kit.h"
#include "paint/titles.h"
#include "screens/scene.h"

namespace fixture {
namespace {

// Paints pictures of 1280 by 720 into game.visuals as PNG files and writes presentation.tdf, which
// tells which picture belongs to which screen. add_visuals first stores the menu, side and card
// pictures, then add_briefing_pictures adds one entry for each campaign mission and paints a
// planet only when its file is not there yet.
constexpr Extent wide{1280, 720};

void add_large_title(const Game& game, Canvas& canvas, const std::string& text, int top, int capital) {
  // A capital of 120 gives a weight of 18.6. The dark copy is drawn first, 3 to the right and 5
  // down, so that the bright title covers all but its edge.
  const float weight = static_cast<float>(capital) * 0.155f;
  const Colour shade = rgb(0x0A0F16);
  centred_caption(game, canvas, {capital, weight, capital / 8, shade, shade, shade}, text, wide.width / 2 + 3, top + 5);
  centred_caption(game, canvas, {capital, weight, capital / 8, rgb(0xFFF7DC), rgb(0xF0A030), rgb(0x2B120C)}, text,
                  wide.width / 2, top);
}

Canvas side_card(const Game& game, bool core) {
  Canvas out = core ? ember_scene(game, wide) : dusk_scene(game, wide);
  const float x = wide.width / 2.0f, y = wide.height * 0.44f;
  // The same emblem in near black, 8 lower, must come first to show as a shadow under the coloured
  // one.
  draw_emblem(out, core, x, y + 8, 200, rgb(0x08090C));
  draw_emblem(out, core, x, y, 200, core ? rgb(0xFF8A5A) : rgb(0x8FC4FF));
  return out;
}

// Each mission is told over the land of its planet.
void add_briefing_pictures(Game& game, Block& pack) {
  std::string side;
  int mission = 0;
  for (const Line& line : read_lines(game.sources / "campaigns.txt")) {
    // Everything from the first drill onwards gets no briefing picture.
    if (line.word(0) == "drill") return;
    if (line.word(0) == "campaign") {
      side = lower(line.word(1)), mission = 0;
      continue;
    }
    const std::string& planet = line.word(1);
    // "Red planet" becomes red-planet.png. On the Green planet the file is arm.png or core.png,
    // which add_visuals must have stored before, or a planet scene would take its place.
    std::string file = (planet == "Green planet" ? side : lower(planet)) + ".png";  // the menus lie there, too
    std::ranges::replace(file, ' ', '-');
    if (!game.visuals.contains(file)) game.visuals[file] = png_file(planet_scene(game, planet, wide));
    ++mission;
    // Missions count from 1 within their campaign and have two digits: briefing-arm-01, later
    // briefing-arm-10.
    pack.set("briefing-" + side + (mission < 10 ? "-0" : "-") + std::to_string(mission), file);
  }
}

}  // namespace

void add_visuals(Game& game) {
  Canvas menu = battle_scene(game, true, wide);
  add_large_title(game, menu, "ZAQMIRE", 96, 120);
  game.visuals["main-menu.png"] = png_file(menu);
  game.visuals["arm.png"] = png_file(dusk_scene(game, wide));
  game.visuals["core.png"] = png_file(ember_scene(game, wide));
  game.visuals["arm-card.png"] = png_file(side_card(game, false));
  game.visuals["core-card.png"] = png_file(side_card(game, true));

  Block pack{"presentation", {}, {}};
  pack.set("version", 1), pack.set("main-menu", "main-menu.png");
  pack.set("campaign-arm-card", "arm-card.png"), pack.set("campaign-core-card", "core-card.png");
  add_briefing_pictures(game, pack);
  for (const char* screen : {"single-player", "load-game", "skirmish", "any-mission", "loading"})
    pack.set(screen, "arm.png");
  const std::string text = text_of(pack);
  game.visuals["presentation.tdf"].assign(text.begin(), text.end());
}

}  // namespace fixture
