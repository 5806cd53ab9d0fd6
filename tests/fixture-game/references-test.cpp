// Follows every name that the fixture game's files give each other. A fault names both.
#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <map>
#include <set>

#include "formats/cob.h"
#include "formats/objects3d.h"
#include "formats/ota.h"
#include "formats/pictures/gaf.h"
#include "formats/tnt.h"
#include "game.h"

namespace zq::test {
namespace {

using formats::tdf::Block;
using testing::IsEmpty;

// Names of the blocks in all files of a folder.
std::set<std::string> blocks_in(Game& game, std::string_view folder) {
  std::set<std::string> out;
  for (const std::string& path : game.list(folder, ".tdf")) {
    const auto document = game.document(path);
    // The names go in lowercase because check_name lowers a reference before it looks it up. A
    // name that stands in two files leaves one entry.
    for (u32 i = 0; i < document.root.child_count; ++i) out.insert(lower(document.root.children[i]->name));
  }
  return out;
}

// Calls visit once for each top block of each file in the folder. The block belongs to the
// document of the current round of the loop, so a visitor may copy values out of it but must not
// keep the pointer. The string who reads like "path [block name]", so a fault tells which block of
// a file is meant.
void each_block(Game& game, std::string_view folder, std::string_view ending,
                const std::function<void(const std::string& who, const Block* block)>& visit) {
  for (const std::string& path : game.list(folder, ending)) {
    const auto document = game.document(path);
    for (u32 i = 0; i < document.root.child_count; ++i)
      visit(path + " [" + document.root.children[i]->name + "]", document.root.children[i]);
  }
}

std::set<std::string> sequences_of(Game& game, const std::string& path) {
  std::set<std::string> out;
  const auto archive = formats::gaf::parse(game.bytes(path), formats::gaf::PixelData::decode, 65535);
  if (!archive) {
    // An archive that cannot be read gives a fault and an empty set. Names that check_art then
    // looks up in that set are reported too, so one broken archive can cause several faults.
    game.fault(path, archive.error.message);
    return out;
  }
  for (const auto& sequence : archive.value->sequences) out.insert(lower(sequence.name));
  return out;
}

// What the references may point to. All five sets hold lowercase names, and a lookup has to lower
// its name first or it misses.
struct Known {
  std::set<std::string> weapons, features, units, textures, classes;
};

// Gathers the sets once for each test. A unit is known by the stem of its .fbi file, while
// weapons, features and movement classes are known by the names of their blocks. Texture names are
// the sequences of all texture archives together, so which archive holds a texture makes no
// difference. The first two initialisers fill weapons and features by position, so the order of
// the members in Known matters.
Known known_names(Game& game) {
  Known out{blocks_in(game, "weapons"), blocks_in(game, "features"), {}, {}, {}};
  for (const std::string& path : game.list("units", ".fbi"))
    out.units.insert(lower(std::filesystem::path(path).stem().string()));
  for (const std::string& path : game.list("textures", ".gaf")) out.textures.merge(sequences_of(game, path));
  const auto classes = game.document("gamedata/moveinfo.tdf");
  for (u32 i = 0; i < classes.root.child_count; ++i) out.classes.insert(lower(classes.root.children[i]->name));
  return out;
}

// An empty value means that the block refers to nothing, and it passes. A check that the key is
// there at all has to be made elsewhere. A miss is recorded and the run goes on, so the test can
// show all faults at its end.
void check_name(Game& game, const std::string& who, const Block* block, const char* key,
                const std::set<std::string>& names) {
  const std::string name = lower(value(block, key));
  if (!name.empty() && !names.contains(name))
    game.fault(who, std::string(key) + " names " + name + ", which is not there");
}

// Returns the names of the model's pieces, which check_script compares with those that the script
// moves. If the model is missing or cannot be read, the set is empty, and the script's pieces are
// then reported as well.
std::set<std::string> check_model(Game& game, const std::string& who, const std::string& name, const Known& known) {
  std::set<std::string> pieces;
  const std::string path = "objects3d/" + lower(name) + ".3do";
  if (!game.require(who, path)) return pieces;
  const auto model = formats::objects3d::load_3do(game.bytes(path));
  if (!model) {
    game.fault(path, model.error.message);
    return pieces;
  }
  // Object 0 is taken as the root, and a negative index means that it has no primitive for
  // selection.
  if (model.value->objects[0].selection_primitive < 0) game.fault(path, "the root has no ground to select");
  for (const auto& object : model.value->objects) {
    pieces.insert(object.name);
    // A face without a texture name is allowed; a name that is given must be among the known
    // textures.
    for (const auto& face : object.primitives)
      if (!face.texture.empty() && !known.textures.contains(lower(face.texture)))
        game.fault(path, "there is no texture " + face.texture);
  }
  return pieces;
}

// Checks both directions of what a script relies on: each piece that it lists must be in the
// model, and four scripts must be there by name. Both comparisons are exact, without lowering, so
// a difference in case counts as missing.
void check_script(Game& game, const std::string& who, const std::string& name, const std::set<std::string>& pieces) {
  const std::string path = "scripts/" + lower(name) + ".cob";
  if (!game.require(who, path)) return;
  const auto program = formats::cob::parse_cob(game.bytes(path));
  if (!program) return game.fault(path, program.error.message);
  for (const std::string& piece : program.value->pieces)
    if (!pieces.contains(piece)) game.fault(path, "the model has no piece " + piece);
  for (const char* needed : {"Create", "Killed", "SweetSpot", "HitByWeapon"})
    if (std::none_of(program.value->scripts.begin(), program.value->scripts.end(),
                     [&](const auto& script) { return script.name == needed; }))
      game.fault(path, std::string("the script ") + needed + " is missing");
}

// The key in file names an archive, and the keys name sequences inside it. With "fx" as the
// archive, "anims/fx.gaf" is read, and a value of "explode2" must be one of its sequences. When
// the block names no archive, the sequence keys are not looked at.
void check_art(Game& game, const std::string& who, const Block* block, const char* file,
               std::initializer_list<const char*> keys) {
  const std::string name = lower(value(block, file));
  if (name.empty()) return;
  const std::string path = "anims/" + name + ".gaf";
  if (!game.require(who, path)) return;
  const std::set<std::string> sequences = sequences_of(game, path);
  for (const char* key : keys) check_name(game, who, block, key, sequences);
}

// Counts the cells with ore nearer to the start than reach. The distance runs to the corner of the
// cell where its coordinates begin, and a cell at exactly reach does not count.
int ore_around(const formats::tnt::Map& map, const formats::ota::StartPosition& start, double reach) {
  int fields = 0;
  for (std::size_t cell = 0; cell < map.attributes.size(); ++cell) {
    const std::size_t feature = map.attributes[cell].feature;
    // A cell's feature is an index into the map's list. An index past the end of the list stands
    // for no feature, so the size must be tested before the name is read.
    if (feature >= map.features.size() || map.features[feature].name != "FXOre") continue;
    // Cells lie row by row, 16 units apart. With a width of 128, cell 300 is column 44 of row 2,
    // so x is 704 and z is 32. The factor is a double so that the differences below can be
    // negative.
    const double x = 16.0 * (cell % map.width), z = 16.0 * (cell / map.width);
    fields += std::hypot(x - start.x, z - start.z) < reach;
  }
  return fields;
}

}  // namespace

TEST(FixtureGame, UnitsFindAllThatTheyName) {
  Game game;
  const Known known = known_names(game);
  each_block(game, "units", ".fbi", [&](const std::string& who, const Block* unit) {
    // The model is found by objectname and the script by unitname. check_model runs first, as an
    // argument, and hands its pieces to check_script.
    check_script(game, who, value(unit, "unitname"), check_model(game, who, value(unit, "objectname"), known));
    for (const char* key : {"weapon1", "weapon2", "weapon3", "explodeas", "selfdestructas"})
      check_name(game, who, unit, key, known.weapons);
    check_name(game, who, unit, "corpse", known.features);
    check_name(game, who, unit, "movementclass", known.classes);
  });
  // Without a lower bound, an empty units folder would pass, since no block would be visited.
  EXPECT_GE(known.units.size(), 40u);
  EXPECT_THAT(game.faults, IsEmpty());
}

TEST(FixtureGame, WeaponsAndFeaturesFindAllThatTheyName) {
  Game game;
  const Known known = known_names(game);
  // Stands outside the visitor so that a number is compared across all weapon files, not just
  // within one.
  std::set<i32> numbers;
  each_block(game, "weapons", ".tdf", [&](const std::string& who, const Block* weapon) {
    // A model is optional here. An empty name must not reach check_model, which would ask for
    // "objects3d/.3do".
    if (const std::string model = value(weapon, "model"); !model.empty()) check_model(game, who, model, known);
    check_art(game, who, weapon, "explosiongaf", {"explosionart"});
    check_art(game, who, weapon, "waterexplosiongaf", {"waterexplosionart"});
    check_art(game, who, weapon, "lavaexplosiongaf", {"lavaexplosionart"});
    // A missing id reads as 0 and so fails the range of 1 to 255. The insert comes last in the
    // condition, and its second member is false if an earlier weapon already took the number.
    const i32 number = formats::tdf::get_int(weapon, "id", 0);
    if (number < 1 || number > 255 || !numbers.insert(number).second) game.fault(who, "its number is not its own");
  });
  each_block(game, "features", ".tdf", [&](const std::string& who, const Block* feature) {
    if (const std::string model = value(feature, "object"); !model.empty()) check_model(game, who, model, known);
    check_art(game, who, feature, "filename",
              {"seqname", "seqnameshad", "seqnameburn", "seqnameburnshad", "seqnamedie", "seqnamedieshad",
               "seqnamereclamate", "seqnamereclamateshad"});
    for (const char* key : {"featuredead", "featureburnt", "featurereclamate"})
      check_name(game, who, feature, key, known.features);
    check_name(game, who, feature, "burnweapon", known.weapons);
  });
  EXPECT_THAT(game.faults, IsEmpty());
}

TEST(FixtureGame, MapsHoldKnownFeaturesAndDryStarts) {
  Game game;
  const Known known = known_names(game);
  for (const std::string& path : game.list("maps", ".ota")) {
    const auto description = formats::ota::parse(game.text(path));
    // Cuts off the four characters of ".ota", so the terrain must have the same path and stem as
    // the description.
    const std::string terrain = path.substr(0, path.size() - 4) + ".tnt";
    if (!description) {
      game.fault(path, description.error.message);
      continue;
    }
    if (!game.require(path, terrain)) continue;
    const auto map = formats::tnt::parse(game.bytes(terrain));
    if (!map) {
      game.fault(terrain, map.error.message);
      continue;
    }
    if (!map.value->minimap) game.fault(terrain, "there is no small picture");
    if (map.value->features.empty() || map.value->features[0].name != "FXRock")
      game.fault(terrain, "FXRock is not the first feature");
    for (const auto& feature : map.value->features)
      if (!known.features.contains(lower(feature.name))) game.fault(terrain, "there is no feature " + feature.name);
    for (const auto& schema : description.value->schemas)
      for (const auto& start : schema.starts) {
        // Turns a position into a cell index, the reverse of the sum in ore_around. With x 520, z
        // 100 and a width of 64, the column is 32 and the row is 6, which gives 6 * 64 + 32 = 416.
        const auto cell =
            static_cast<std::size_t>(start.z / 16) * map.value->width + static_cast<std::size_t>(start.x / 16);
        // Ground level with the sea counts as water, so a start must lie strictly above it. A cell
        // index past the end of the map gets the same fault.
        if (cell >= map.value->attributes.size() || map.value->attributes[cell].height <= map.value->sea_level)
          game.fault(path, "a start of " + schema.type + " lies in the water");
      }
  }
  EXPECT_THAT(game.faults, IsEmpty());
}

TEST(FixtureGame, EveryStartHasOreInSight) {
  constexpr double sight = 420;  // of a commander
  Game game;
  for (const std::string& path : game.list("maps", ".ota")) {
    const auto description = formats::ota::parse(game.text(path));
    const auto map = formats::tnt::parse(game.bytes(path.substr(0, path.size() - 4) + ".tnt"));
    // Both values are read right below, so a file that does not parse ends the whole test here and
    // later maps are not looked at.
    ASSERT_TRUE(description && map) << path;
    for (const auto& schema : description.value->schemas)
      for (const auto& start : schema.starts)
        EXPECT_GE(ore_around(*map.value, start, sight), 2) << path << " at " << start.x << ", " << start.z;
  }
}

// The first three missions of a campaign are laid out by hand.
TEST(FixtureGame, PlayersOfMissionsHaveAsMuchOreAsTheirEnemies) {
  constexpr double camp = 700;
  Game game;
  for (const char* campaign : {"ac", "cc"}) {
    for (int mission = 4; mission <= 25; ++mission) {
      // Numbers below ten get a zero in front, as in "maps/ac04" and "maps/cc25".
      const std::string path = "maps/" + std::string(campaign) + (mission < 10 ? "0" : "") + std::to_string(mission);
      const auto description = formats::ota::parse(game.text(path + ".ota"));
      const auto map = formats::tnt::parse(game.bytes(path + ".tnt"));
      ASSERT_TRUE(description && map) << path;
      // Start 0 of the first schema is the player's and start 1 the enemy's. With at(), a missing
      // start throws and fails the test instead of reading past the end.
      const auto& starts = description.value->schemas.at(0).starts;
      const int own = ore_around(*map.value, starts.at(0), camp), enemy = ore_around(*map.value, starts.at(1), camp);
      // The player needs at least four fifths of the enemy's ore, written in whole numbers to
      // avoid a division. Against 10 fields, 8 pass with 40 to 40, and 7 fail with 35 to 40.
      EXPECT_GE(5 * own, 4 * enemy) << path << ": " << own << " and " << enemy;
    }
  }
}

TEST(FixtureGame, EveryUnitButTheCommandersCanBeBuilt) {
  Game game;
  // Starts from all units and strikes out those that some builder offers. What is left must be
  // exactly the two commanders, so a commander that becomes buildable fails the test too.
  auto unbuilt = known_names(game).units;
  const auto sides = game.document("gamedata/sidedata.tdf"), late = game.document("download/fxlab.tdf");
  const Block* builders = formats::tdf::find_child(&sides.root, "CANBUILD");
  for (u32 i = 0; i < formats::tdf::child_count(builders); ++i) {
    const Block* builder = builders->children[i];
    // The values of a builder's properties are the units that it offers; the keys serve only to
    // reach them.
    for (u32 k = 0; k < builder->property_count; ++k) unbuilt.erase(lower(value(builder, builder->properties[k].key)));
  }
  // Here the units come from blocks that each name one in unitname, unlike the lists under
  // CANBUILD.
  for (u32 i = 0; i < late.root.child_count; ++i) unbuilt.erase(lower(value(late.root.children[i], "unitname")));
  EXPECT_THAT(unbuilt, testing::UnorderedElementsAre("armcom", "corcom"));
}

TEST(FixtureGame, MissionsFindTheirMapsWordsAndUnits) {
  Game game;
  const Known known = known_names(game);
  std::map<std::string, u32> missions;
  for (const std::string& path : game.list("camps", ".tdf")) {
    // The files under useonly list units for a mission and are no campaigns.
    if (path.starts_with("camps/useonly")) continue;
    const auto campaign = game.document(path);
    // Missions are numbered from 0 without a gap. The first missing number ends the campaign, so
    // later ones would go unread and the counts at the end would fall short.
    for (u32 i = 0;
         const Block* mission = formats::tdf::find_child(&campaign.root, ("MISSION" + std::to_string(i)).c_str());
         ++i) {
      // Noted before the map is looked for, so a mission without its map still counts. After the
      // loop the value is the number of missions.
      missions[path] = i + 1;
      const std::string map = "maps/" + lower(value(mission, "missionfile"));
      if (!game.require(path, map)) continue;
      const auto description = game.document(map);
      const Block* header = formats::tdf::find_child(&description.root, "GlobalHeader");
      game.require(map, "camps/briefs/" + lower(value(header, "brief")) + ".txt");
      game.require(map, "camps/briefs/" + lower(value(header, "narration")) + ".wav");
      const std::string glamour = lower(value(header, "glamour"));
      // The picture may be named with or without its ending, so ".pcx" is added only where it is
      // absent.
      game.require(map, "bitmaps/glamour/" + glamour + (glamour.ends_with(".pcx") ? "" : ".pcx"));
      if (const std::string only = value(header, "useonlyunits"); !only.empty())
        game.require(map, "camps/useonly/" + lower(only) + ".tdf");
      // Each mission's map is expected to have three schemas, "Schema 0" to "Schema 2", with eight
      // units or more in each.
      for (u32 k = 0; k < 3; ++k) {
        const Block* schema = formats::tdf::find_child(header, ("Schema " + std::to_string(k)).c_str());
        const Block* units = formats::tdf::find_child(schema, "units");
        if (formats::tdf::child_count(units) < 8) game.fault(map, "there are few units in " + value(schema, "type"));
        for (u32 u = 0; u < formats::tdf::child_count(units); ++u)
          check_name(game, map, units->children[u], "unitname", known.units);
      }
    }
  }
  EXPECT_EQ(missions["camps/arm campaign.tdf"], 25u);
  EXPECT_EQ(missions["camps/core campaign.tdf"], 25u);
  // A file gets an entry only once a mission is found in it, so this counts the campaigns that
  // have at least one.
  EXPECT_EQ(missions.size(), 4u);
  EXPECT_THAT(game.faults, IsEmpty());
}

TEST(FixtureGame, SidesAndBuildersNameKnownUnits) {
  Game game;
  const Known known = known_names(game);
  const auto sides = game.document("gamedata/sidedata.tdf");
  for (const char* name : {"SIDE0", "SIDE1"})
    check_name(game, name, formats::tdf::find_child(&sides.root, name), "commander", known.units);
  const Block* builders = formats::tdf::find_child(&sides.root, "CANBUILD");
  // Stops the test if nothing is listed, because the loop reads through builders and would
  // otherwise have nothing to check.
  ASSERT_GT(formats::tdf::child_count(builders), 0u);
  for (u32 i = 0; i < builders->child_count; ++i) {
    const Block* builder = builders->children[i];
    // A builder's block is named after the unit itself, so the name must be known just like the
    // values inside the block.
    if (!known.units.contains(lower(builder->name)))
      game.fault("CANBUILD", std::string("there is no unit ") + builder->name);
    for (u32 k = 0; k < builder->property_count; ++k)
      check_name(game, builder->name, builder, builder->properties[k].key, known.units);
  }
  EXPECT_THAT(game.faults, IsEmpty());
}

}  // namespace zq::test
