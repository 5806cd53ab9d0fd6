// The wild game: the fixture game with all that is odd in data which players have, and yet must play.
//
// Whoever finds a game that the program can't play adds what is odd about it here.
#include <algorithm>
#include <stdexcept>

#include "game-files.h"
#include "units/model.h"
#include "units/unit-models.h"
#include "units/unit-script.h"

namespace fixture {
namespace {

std::string text_in(const Game& game, const std::string& path) {
  const Bytes& data = game.packed.at(path);
  return {data.begin(), data.end()};
}

Bytes bytes(std::string_view text) { return {text.begin(), text.end()}; }

// The text with the first `from` changed; there must be one.
std::string changed(std::string text, std::string_view from, std::string_view to) {
  const std::size_t at = text.find(from);
  if (at == std::string::npos) throw std::logic_error("the wild game looks in vain for " + std::string(from));
  return text.replace(at, from.size(), to);
}

// Without the line of a key.
std::string without(std::string text, std::string_view key) {
  const std::size_t at = text.find("\t" + std::string(key) + "=");
  if (at == std::string::npos) throw std::logic_error("the wild game has no key " + std::string(key));
  return text.erase(at, text.find('\n', at) + 1 - at);
}

std::string numbered(const std::string& word, int number) {
  const std::string digits = std::to_string(number);
  return word + std::string(3 - digits.size(), '0') + digits;
}

// --- Names in two cases ---

// On Linux a second pack of maps or units may bring its own folders beside those that are there.
void scatter_names(Game& game) {
  const auto unpack = [&](const std::string& from, const std::string& to) {
    game.loose[to] = std::move(game.packed.at(from));
    game.packed.erase(from);
  };
  unpack("maps/Knoll.ota", "Maps/Knoll.ota"), unpack("maps/Mesa.ota", "maps/Mesa.ota");
  unpack("units/armflash.fbi", "Units/ARMFLASH.FBI"), unpack("units/armfav.fbi", "units/armfav.fbi");
  unpack("anims/fxflora.gaf", "Anims/FXFlora.gaf"), unpack("anims/vismasks.gaf", "anims/vismasks.gaf");
  game.loose["Weapons/one.tdf"] = game.loose["weapons/two.tdf"] = {};
  // Nobody can say which of these two is meant, so that map is left out.
  game.loose["Maps/Twin.ota"] = game.loose["maps/TWIN.ota"] = game.loose.at("maps/Mesa.ota");
  game.packed["maps/Twin.tnt"] = game.packed.at("maps/Mesa.tnt");

  Files first, second;
  first["maps/First Pack.ota"] = second["maps/Second Pack.ota"] = game.loose.at("Maps/Knoll.ota");
  first["maps/First Pack.tnt"] = second["maps/Second Pack.tnt"] = game.packed.at("maps/Knoll.tnt");
  game.loose["Packs.hpi"] = archive_file(first, 0), game.loose["packs.hpi"] = archive_file(second, 0);
}

// --- Units ---

constexpr int many_units = 260;  // more than 300 together with the others

struct Oddity {
  const char *name, *like, *called;
};

// A unit with the looks, the script and the numbers of another.
std::string twin_unit(Game& game, const Oddity& odd, int number) {
  const std::string like = lower(odd.like), name = lower(odd.name);
  std::string text = text_in(game, "units/" + like + ".fbi");
  text = changed(text, "UnitName=" + std::string(odd.like), "UnitName=" + std::string(odd.name));
  text = changed(without(without(text, "name"), "UnitNumber"),
                 "\tside=", "\tUnitNumber=" + std::to_string(number) + ";\r\n\tname=" + odd.called + ";\r\n\tside=");
  game.packed["scripts/" + name + ".cob"] = game.packed.at("scripts/" + like + ".cob");
  return text;
}

void add_unit_file(Game& game, const std::string& name, const std::string& text) {
  game.packed["units/" + lower(name) + ".fbi"] = bytes(text);
}

Model enlarged(Model model, float by) {
  for (Piece& piece : model.pieces) {
    piece.offset = piece.offset * by;
    for (Point& point : piece.points) point = point * by;
  }
  model.half_width *= by, model.half_depth *= by;
  return model;
}

void add_odd_units(Game& game) {
  int number = 1000;
  for (int i = 1; i <= many_units; ++i) {
    const std::string name = numbered("WILD", i), called = "Wild " + std::to_string(i);
    add_unit_file(game, name, twin_unit(game, {name.c_str(), "ARMPW", called.c_str()}, ++number));
  }

  std::string giant = twin_unit(game, {"WGIANT", "ARMSAM", "A machine whose name has no end"}, ++number);
  giant = changed(giant, "maxdamage=600", "maxdamage=40000");
  add_unit_file(game, "WGIANT", changed(giant, "Objectname=armsam", "Objectname=wgiant"));
  const auto original = std::ranges::find(game.units, std::string("ARMSAM"), &Block::name);
  game.packed["objects3d/wgiant.3do"] = model_file(enlarged(unit_model(game, *original), 6));

  add_unit_file(game, "WMUTE", twin_unit(game, {"WMUTE", "ARMSAM", "Armed without a script"}, ++number));
  game.packed.erase("scripts/wmute.cob");
  add_unit_file(game, "WSPIN", twin_unit(game, {"WSPIN", "ARMPW", "Never rests"}, ++number));
  game.packed["scripts/wspin.cob"] = unit_script(game.sources / "scripts/endless.txt", {"base"});
}

// A builder with as many lines as fit, more pages than eight, and a button whose picture is missing.
void fill_builder(Game& game) {
  constexpr int most_lines = 30, pages = 12;
  std::string list = "[FXAVEHW]\r\n\t\t{\r\n";
  for (int i = 1; i <= most_lines; ++i) {
    list += "\t\tcanbuild" + std::to_string(i) + "=" + numbered("WILD", i) + ";\r\n";
  }
  std::string sides = text_in(game, "gamedata/sidedata.tdf");
  const std::size_t at = sides.find("[FXAVEHW]"), end = sides.find('}', at);
  if (at == std::string::npos) throw std::logic_error("FXAVEHW builds nothing");
  game.packed["gamedata/sidedata.tdf"] = bytes(sides.replace(at, end - at, list + "\t\t"));

  const std::string page = text_in(game, "guis/fxavehw1.gui");
  const std::size_t button = page.find("name=ARM", page.find("name=ARMNEXT") + 1);
  if (button == std::string::npos) throw std::logic_error("the page of FXAVEHW has no unit");
  const std::size_t length = page.find(';', button) - button;
  for (int i = 1; i <= pages; ++i) {
    std::string own = page;
    game.packed["guis/fxavehw" + std::to_string(i) + ".gui"] =
        bytes(own.replace(button, length, "name=" + numbered("WILD", i)));
  }
  game.text("download/wild.tdf", "[MENUENTRY1] { UNITMENU=FXAVEHW; MENU=2; BUTTON=1; UNITNAME=WGIANT; }\n");
}

// --- Maps and missions ---

// Starts 1, 2 and 4, and nothing said that can be left out.
void add_odd_maps(Game& game) {
  std::string gap = text_in(game, "maps/Gravel.ota");
  const std::size_t third = gap.find("[special2]"), fourth = gap.find("[special3]", third);
  if (fourth == std::string::npos) throw std::logic_error("Gravel has fewer than four starts");
  gap.erase(third, fourth - third);
  game.packed["maps/Gap.ota"] = bytes(gap), game.packed["maps/Gap.tnt"] = game.packed.at("maps/Gravel.tnt");

  std::string terse = text_in(game, "maps/Mesa.ota");
  for (const char* key : {"missionname", "missiondescription", "planet", "missionhint", "brief", "narration", "glamour",
                          "numplayers", "memory", "size", "killmul", "timemul"}) {
    terse = without(terse, key);
  }
  game.packed["maps/terse.ota"] = bytes(terse), game.packed["maps/terse.tnt"] = game.packed.at("maps/Mesa.tnt");
}

// A third campaign, which has no pictures of its own, and whose missions say little.
void add_odd_campaign(Game& game) {
  const std::string mission = text_in(game, "maps/AC01.ota");
  std::string campaign = "[HEADER] { campaignside=ARM; }\n";
  int number = 0;
  const auto add = [&](const std::string& text, const std::string& title) {
    const std::string name = "WC" + std::to_string(number), section = "[MISSION" + std::to_string(number++) + "]";
    game.packed["maps/" + name + ".ota"] = bytes(text);
    game.packed["maps/" + name + ".tnt"] = game.packed.at("maps/AC01.tnt");
    campaign += section + " { missionfile=" + name + ".ota; " + title + " }\n";
  };
  const auto with_unit = [&](int player) {
    std::string text = mission;
    const std::string_view first = "[unit0]";
    for (std::size_t at = 0; (at = text.find(first, at)) != std::string::npos; at += 100) {
      text.insert(at,
                  "[guest] { Unitname=ARMPW; XPos=900; ZPos=900; Player=" + std::to_string(player) + "; }\r\n\t\t\t");
    }
    return text;
  };

  std::string terse = mission;
  for (const char* key : {"missionname", "missiondescription", "narration", "glamour", "UseOnlyUnits", "glamoursound",
                          "maxunits", "missionhint"}) {
    terse = without(terse, key);
  }
  add(terse, "");
  add(mission, "missionname=Wild;");
  add(without(mission, "brief"), "missionname=Without a briefing;");
  add(with_unit(3), "missionname=A third player;");
  add(with_unit(11), "missionname=Units of nobody;");
  add(changed(mission, "KillEnemyCommander=1", "KillUnitType=WILD001,2"), "missionname=A digit in a name;");
  add(changed(mission, "maxunits=200", "maxunits=0"), "missionname=No limit;");
  add(terse, "missionname=Wild;");
  add(terse, "");
  game.text("camps/Wild Campaign.tdf", campaign);
  game.text("camps/Torn Campaign.tdf",
            "[HEADER] { campaignside=CORE; }\n"
            "[MISSION0] { missionfile=CC01.ota; missionname=Here; }\n"
            "[MISSION1] { missionname=Nowhere; }\n"
            "[MISSION2] { missionfile=CC03.ota; missionname=There; }\n");
}

// --- The rest ---

// A player's own songs, fewer than the game's disc had.
void change_music(Game& game) {
  std::erase_if(game.loose, [](const auto& file) {
    return file.first.starts_with("music/") && file.first > "music/05" && file.first != "music/replacement-kinds.txt";
  });
  game.loose.erase("music/replacement-kinds.txt");
}

std::size_t number_at(const Bytes& file, std::size_t at) {
  return file[at] | file[at + 1] << 8 | file[at + 2] << 16 | static_cast<std::size_t>(file[at + 3]) << 24;
}

// Buttons that look the same whether they are pressed or not.
void keep_first_frames(Bytes& sprites) {
  for (std::size_t i = 0; i < number_at(sprites, 4); ++i) sprites[number_at(sprites, 12 + 4 * i)] = 1;
}

// Lets all frames of a file's first sequence be the first one.
void share_frames(Bytes& sprites) {
  const std::size_t sequence = number_at(sprites, 12), first = sequence + 40;
  const std::size_t frames = number_at(sprites, sequence) & 0xFFFF;
  for (std::size_t i = 1; i < frames; ++i) std::copy_n(&sprites[first], 4, &sprites[first + 8 * i]);
}

}  // namespace

void make_wild(Game& game) {
  add_odd_units(game);
  fill_builder(game);
  add_odd_maps(game);
  add_odd_campaign(game);
  change_music(game);
  share_frames(game.packed.at("anims/fx.gaf"));
  keep_first_frames(game.packed.at("anims/mainmenu.gaf"));
  Bytes& wrecks = game.packed.at("features/corpses/fxwrecks.tdf");
  wrecks = bytes(changed({wrecks.begin(), wrecks.end()}, "featuredead=FXHeap;", "featuredead=;"));
  scatter_names(game);  // last: the others change packed files
}

}  // namespace fixture
