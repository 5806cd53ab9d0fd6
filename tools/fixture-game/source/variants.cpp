// Variants: the game with something missing or too large, and folders to import it from, for checks of the program.
#include <functional>
#include <map>
#include <stdexcept>

#include "game-files.h"

namespace fixture {
namespace {

void remove(Game& game, std::string_view folder,
            const std::function<bool(const std::string& path, const Bytes& data)>& unwanted) {
  const auto removed = std::erase_if(game.packed, [&](const auto& file) {
    return file.first.starts_with(folder) && unwanted(file.first, file.second);
  });
  if (!removed) throw std::logic_error("the variant has nothing to remove from " + std::string{folder});
}

// Only the two long campaigns.
void few(Game& game) {
  remove(game, "camps/", [](const std::string& path, const auto&) { return path.ends_with(" Basics.tdf"); });
}

// A build page that ends far below the side column: its last button moves down.
void tall(Game& game) {
  constexpr std::string_view from = "\typos=24;", to = "\typos=560;";
  Bytes& page = game.packed.at("guis/armcom3.gui");
  std::string text(page.begin(), page.end());
  const std::size_t place = text.rfind(from);
  if (place == std::string::npos) throw std::logic_error("the last page of ARMCOM has another form");
  text.replace(place, from.size(), to);
  page.assign(text.begin(), text.end());
}

// Nothing to play a skirmish on, no saved games and no free choice of missions.
void bare(Game& game) {
  remove(game, "maps/", [](const std::string& path, const Bytes& data) {
    const std::string text(data.begin(), data.end());
    return path.ends_with(".ota") && text.find("Type=Network") != std::string::npos;
  });
  game.packed.erase("guis/loadgame.gui"), game.packed.erase("bitmaps/playanygame4.pcx");
}

Bytes part_of(const Game& game, const std::vector<const char*>& paths) {
  Files files;
  for (const char* path : paths) files[path] = game.packed.at(path);
  return archive_file(files, 0);
}

constexpr std::string_view mod_manifest = R"(zqmod: 1
id: fixture-mod
name: Fixture Mod
version: "1.0"
description: Larger waves of attackers.
requires: {base: bm-3.1c, catalogue: 1}
author: {name: unknown}
packaging: {revision: 1, date: 2026-01-01, packager: fixture-game}
hacks:
  ai.attack-wave-size: {units: 8}
)";

}  // namespace

// `disc` holds what a player's own copy does, with files around it that nobody wants; `game` is the same but too
// small to be played. `mod` holds a mod, `letters` none of them.
Files import_sources(const Game& game) {
  auto bytes = [](std::string_view text) { return Bytes(text.begin(), text.end()); };
  Files out, disc;
  out["game/brunma1.hpi"] = part_of(game, {"guis/mainmenu.gui", "gamedata/sidedata.tdf", "gamedata/moveinfo.tdf"});
  out["game/rev31.gp3"] = part_of(game, {"palettes/palette.pal", "gamedata/version.tdf"});
  out["game/sordane1.hpi"] = part_of(game, {"gamedata/sound.tdf", "gamedata/allsound.tdf"});
  out["game/music/02.wav"] = game.loose.at("music/02.wav");
  for (const char* other : {"setup.exe", "manual.pdf", "Thumbs.db", ".DS_Store", "unins000.dat"})
    out[std::string("game/") + other] = bytes("not a part of the game\n");
  for (const auto& [path, data] : out) {
    if (path != "game/brunma1.hpi" && path != "game/sordane1.hpi") disc["disc" + path.substr(path.find('/'))] = data;
  }
  disc["disc/brunma1.hpi"] = archive_file(game.packed, 0);
  for (const auto& [path, data] : game.loose) {
    if (path.starts_with("music/") && path.ends_with(".wav")) disc["disc/" + path] = data;
  }
  // What "game" would be if it could be played.
  Files installed;
  for (const auto& [path, data] : out) installed["installed" + path.substr(path.find('/'))] = data;
  installed["installed/brunma1.hpi"] = disc["disc/brunma1.hpi"];
  out.merge(installed);
  out.merge(disc);
  out["mod/fixture-mod/zqmod.yaml"] = bytes(mod_manifest);
  out["letters/letter.txt"] = bytes("Dear player, this is no game.\n");
  return out;
}

void make_variant(Game& game, const std::string& name) {
  static const std::map<std::string, void (*)(Game&)> variants = {
      {"few", few}, {"tall", tall}, {"bare", bare}, {"wild", make_wild}};
  const auto found = variants.find(name);
  if (found == variants.end())
    throw std::runtime_error("there is no variant " + name + "; there are few, tall, bare and wild");
  found->second(game);
  add_content_root(game);
}

}  // namespace fixture
