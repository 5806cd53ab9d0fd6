// The editor's document: its texts, brushes, history and findings.
#include "editor/document/map-import.h"
#include "editor/editor-test.h"
#include "editor/terrain-preview.h"

namespace kry::editor {
namespace {

using native::Controller;
using testing::ElementsAre;
using testing::HasSubstr;

TEST(SectionTree, WritesWhatItReadsAndRefusesWhatCouldNotBeRead) {
  Node root = Node::parse("[GlobalHeader]{Zed=1;alpha=[a]=b;[Schema 0]{Type=Easy;}}");
  root.child("globalheader").set("ZED", "12ab");
  EXPECT_EQ(root.serialize(),
            "[GlobalHeader]\n{\n  alpha=[a]=b;\n  Zed=12ab;\n  [Schema 0]\n  {\n    Type=Easy;\n  }\n}\n");
  EXPECT_EQ(root.children[0].number("zed", -1), 12);
  for (const auto& [value, named] : {std::pair{"a;b", ";"}, {"a//b", "//"}, {"a/*b", "/*"}}) {
    EXPECT_THAT(refusal_of([&] { root.set("k", value); }), testing::EndsWith(std::string{"delimiter: "} + named));
    EXPECT_EQ(refusal_of([&] { root.set("k", without_delimiters(value, ',')); }), "");
  }
  for (const char* key : {"", "a=b", "a\n"}) EXPECT_EQ(refusal_of([&] { root.set(key, ""); }), "Invalid property name");
  root.child("a]");
  EXPECT_EQ(refusal_of([&] { root.serialize(); }), "Invalid section name");
}

TEST(EditorBrushes, TouchEachCellOnceAndSmoothFromTheHeightsBefore) {
  Document document = Document::create(16, 16);
  const auto height = [&](int x, int z) { return document.map.attributes[z * 16 + x].height; };
  document.apply_brush(Brush::raise, 7, 0, 1, 40, 0, true, true);  // the discs overlap at the middle
  for (const auto& [x, z] : {std::pair{6, 0}, {7, 0}, {8, 1}, {9, 15}, {7, 14}})
    EXPECT_EQ(height(x, z), 72) << x << ' ' << z;
  EXPECT_EQ(height(6, 1), 32);
  document.apply_brush(Brush::flatten, 0, 0, 0, 1, 1000, false, false);
  document.apply_brush(Brush::smooth, 0, 0, 1, 1, 0, false, false);
  EXPECT_EQ(height(0, 0), (255 + 3 * 32) / 4);
  EXPECT_EQ(height(1, 0), (255 + 5 * 32) / 6);
}

TEST(EditorBrushes, MetalChangesTheLayoutOrNothing) {
  Document document = Document::create(16, 16);
  EXPECT_EQ(document.terrain_bytes().size(), 18632u);
  const auto dab = [&] { document.apply_brush(Brush::metal, 1, 0, 0, 1, 90, false, false); };
  document.schema(2).set("SurfaceMetal", "4");
  EXPECT_THAT(refusal_of(dab), HasSubstr("equal SurfaceMetal"));
  EXPECT_EQ(document.terrain_bytes().size(), 18632u);
  document.schema(2).set("SurfaceMetal", "1");
  dab();
  EXPECT_EQ(document.terrain_bytes().size(), 19656u);
  const auto map = parse_terrain(document.terrain_bytes());
  EXPECT_EQ(map.attributes[0].metal, 1);
  EXPECT_EQ(map.attributes[1].metal, 90);
  EXPECT_EQ(map.attributes[1].feature, 255);
  EXPECT_EQ(map.minimap->width, 128u);
}

TEST(EditorBrushes, ATerrainFeatureJoinsTheMapByItsName) {
  Controller controller{Document::create(16, 16)};
  const auto paint = [&](native::Stroke stroke) {
    stroke.tool = native::paint_terrain_feature;
    return refusal_of([&] { controller.stroke(3, 2, stroke); });
  };
  EXPECT_THAT(paint({.value = 0}), HasSubstr("no terrain feature 0"));
  for (const char* name : {"Tree1", "rock", "tree1"}) EXPECT_EQ(paint({.feature = name}), "");
  const auto& map = controller.document.map;
  EXPECT_EQ(map.features.size(), 2u);
  EXPECT_EQ(map.attributes[2 * 16 + 3].feature, 0);
  EXPECT_EQ(parse_terrain(controller.document.terrain_bytes()).features.at(1).name, "rock");

  const auto preview = native::build_preview(controller.document, 0, native::grayscale_palette(), nullptr);
  const render::Vec3 tip = preview.scene.instances.back().mesh->vertices[4].position;
  EXPECT_EQ(std::pair(tip.x, tip.z), std::pair(3.0f * cell_size, 2.0f * cell_size)) << "where a click means its cell";
}

TEST(EditorPlacements, FeaturesAreStoredInCellsAndFoundInWorldUnits) {
  Controller controller{Document::create(128, 128)};
  const auto count = [&](const char* kind) { return controller.document.schema(0).child(kind).children.size(); };
  controller.stroke(10, 20, {.tool = native::place_unit, .mirror_x = true, .mirror_z = true, .unit = "ARMPW"});
  controller.stroke(10, 20, {.tool = native::place_unit, .unit = "ARMPW"});
  controller.stroke(10, 20, {.tool = native::place_feature, .feature = "rock"});
  EXPECT_EQ(count("units"), 2u + 4);
  EXPECT_EQ(controller.document.schema(0).child("features").children.at(0).get("ZPos"), "20");
  const auto preview = native::build_preview(controller.document, 0, native::grayscale_palette(), nullptr);
  EXPECT_EQ(preview.scene.instances.at(6).model, render::translation({160, 32, 320}));
  EXPECT_EQ(controller.validate().at(1).message, "Schema 0: overlapping placement at 160, 320");

  controller.stroke(13, 24, {.tool = native::erase_placements, .radius = 5});
  EXPECT_EQ(count("units"), 2u + 3);
  EXPECT_EQ(count("features"), 0u);
  controller.stroke(64, 64, {.tool = native::scatter_features, .radius = 20, .feature = "tree"});
  const std::size_t scattered = count("features");
  EXPECT_NEAR(scattered, 1257 / 13, 30);
  controller.stroke(64, 64, {.tool = native::scatter_features, .radius = 20, .feature = "tree"});
  EXPECT_EQ(count("features"), scattered);
}

TEST(EditorHistory, KnowsTheSavedStateAndKeepsToItsLimits) {
  Document document = Document::create(16, 16);
  const auto edit = [&](std::string briefing) {
    document.checkpoint("to " + briefing.substr(0, 2));
    document.briefing = std::move(briefing);
    document.finish_edit();
  };
  edit("a");
  document.saved_revision = document.revision;
  edit("b");
  EXPECT_TRUE(document.undo() && !document.dirty() && document.briefing == "a");
  EXPECT_EQ(document.redo_name(), "to b");
  EXPECT_TRUE(document.redo() && document.dirty() && document.briefing == "b");
  for (int i = 0; i < 200; ++i) edit(std::to_string(i));
  EXPECT_EQ(document.undo_stack.size(), 32u);
  for (int i = 0; i < 4; ++i) edit(std::string(50u << 20, 'x'));
  EXPECT_EQ(document.undo_stack.size(), 2u);
}

TEST(EditorValidation, FindsWhatIsWrongInEverySchema) {
  const auto raise_start = [](Document& d) { d.apply_brush(Brush::flatten, 8, 8, 0, 1, 99, false, false); };
  const struct {
    std::function<void(Document&)> spoil;
    const char* message;
    int severity;
  } cases[] = {
      {[](Document& d) { d.map_id = "a b"; }, "Map identifier is invalid", 1},
      {[](Document& d) { d.map.tile_map[3] = 1; }, "Terrain tile index is out of range", 1},
      {[](Document& d) { d.mission = {}; }, "GlobalHeader is missing", 1},
      {[](Document& d) { d.following = {"nowhere"}; }, "Missing linked mission: nowhere", 0},
      {[](Document& d) { d.header().set("BuildUnitType", "nowhere"); }, "Missing objective unit: nowhere", 1},
      {[](Document& d) { d.place_unit(2, "nowhere", 1, 0, 0); }, "Missing reference: nowhere", 1},
      {[](Document& d) { d.place_unit(1, "A", 12, 0, 0); }, "Unit player must be from 0 through 11", 1},
      {[](Document& d) { d.place_unit(1, "A", 11, 0, 0); }, "Schema 1: the game leaves out the units of player 11", 0},
      {[](Document& d) { d.place_unit(3, "A", 2, 0, 0); }, "Schema 3: units of a skirmish map appear only with", 0},
      {[](Document& d) { d.place_unit(3, "A", 3, 0, 0); }, "Schema 3: the game leaves out the units of player 3", 0},
      {[](Document& d) { d.header().set("MissionName", "\u0141\xF3\u0141"); },
       "Mission name: the game cannot show \u0141", 0},
      {[](Document& d) { d.place_feature(1, "A", 512, 0); }, "Schema 1: placement outside map in feature0", 1},
      {[](Document& d) { d.delete_placement(3, 128, 128, 0); }, "Schema 3: multiplayer needs at least two", 1},
      {[](Document& d) { d.header().set("KillUnitType", "ARMPW,2"), d.place_unit(1, "armpw", 2, 0, 0); },
       "Schema 0 (Easy): player 2 has no ARMPW for KillUnitType", 0},
      {[](Document& d) { d.header().set("BuildUnitType", "ARMPW"), d.delete_placement(1, 128, 128, 0); },
       "Schema 1 (Medium): player 1 has no builder of ARMPW for BuildUnitType", 0},
      {[](Document& d) { d.header().set("UnitTypePassesX", "ARMPW,99"), d.delete_placement(1, 128, 128, 0); },
       "Schema 1 (Medium): player 1 has no ARMPW for UnitTypePassesX", 0},
      {[](Document& d) {
         d.header().set("MoveUnitToRadius", "ANYTYPE,9,9,9"), d.delete_placement(1, 128, 128, 0);
         d.place_unit(1, "tower", 1, 0, 0);
       },
       "Schema 1 (Medium): player 1 has no mobile units for MoveUnitToRadius", 0},
      {[](Document& d) { d.header().set("MoveUnitToRadius", "ANYTYPE,64,512,99"); },
       "MoveUnitToRadius: the place is off the map", 0},
      {[](Document& d) { d.header().set("UnitTypePassesZ", "ANYTYPE,-16"); },
       "UnitTypePassesZ: the place is off the map", 0},
      {[](Document& d) { d.header().set("AnyUnitPassesX", "512"); }, "AnyUnitPassesX: the place is off the map", 0},
      {[](Document& d) { d.delete_placement(2, 384, 384, 0); },
       "Schema 2 (Hard): player 2 has no CORCOM for KillEnemyCommander", 0},
      {[](Document& d) { d.faction = "CORE"; },
       "Schema 0 (Easy): player 2 has no ARMCOM for KillEnemyCommander when player 1 is CORE", 0},
      {[](Document& d) {
         d.header().set("KillAllMobileUnits", "1"), d.delete_placement(2, 384, 384, 0);
         d.place_unit(2, "tower", 2, 0, 0);
       },
       "Schema 2 (Hard): player 2 has no mobile units for KillAllMobileUnits", 0},
      {[](Document& d) {
         d.header().set("CaptureUnitType", "CORCOM"), d.delete_placement(0, 128, 128, 0);
         d.place_unit(0, "tower", 1, 0, 0);
       },
       "Schema 0 (Easy): player 1 has no unit that captures for CaptureUnitType", 0},
      {[](Document& d) { d.delete_placement(1, 128, 128, 0); }, "Schema 1 (Medium): player 1 has no units", 0},
      {raise_start, "Schema 0: start has fewer than nine", 0},
      {raise_start, "Schema 0: start may be isolated", 0},
      {raise_start, "Schema 3: starts lie in separate ground regions", 0},
  };
  const Lookup lookup = [](std::string_view kind, std::string_view name) {
    return name != "nowhere" && (kind == "unit" || name != "tower");
  };
  EXPECT_TRUE(Document::create(32, 32).validate(lookup).empty());
  for (const auto& c : cases) {
    Document document = Document::create(32, 32);
    c.spoil(document);
    EXPECT_TRUE(std::ranges::any_of(document.validate(lookup), [&](const Issue& issue) {
      return issue.message.starts_with(c.message) && issue.severity == c.severity;
    })) << c.message;
  }
}

TEST(EditorController, AStrokeThatTheGameCouldNotPlayIsRefusedWithWhatItCan) {
  Controller controller{Document::create(16, 16)};
  const struct {
    native::Stroke stroke;
    const char* advice;
  } cases[] = {
      {{.tool = native::place_unit, .unit = "armflsh"}, "The game has no unit armflsh. It has armflash"},
      {{.tool = native::place_unit}, "Enter a unit definition name. It has "},
      {{.tool = native::scatter_features, .feature = "nothing"}, "The game has no feature nothing. It has "},
      {{.tool = native::paint_terrain_feature, .feature = "nothing"}, "The game has no feature nothing. It has "},
      {{.tool = native::place_unit, .player = 12, .unit = "armflash"}, "The player slot is 1 to 10."},
      {{.tool = native::set_player_start, .player = 11}, "The player slot is 1 to 10."},
      {{.tool = native::paint_tile, .value = 7}, "This map has no tile 7. Its tiles are 0 to 0"},
  };
  controller.catalog = fixture_catalog();
  for (const auto& c : cases) {
    controller.begin_stroke();
    EXPECT_THAT(refusal_of([&] { controller.stroke(3, 3, c.stroke); }), testing::StartsWith(c.advice));
    controller.end_stroke();
    EXPECT_FALSE(controller.document.can_undo()) << c.advice;
  }
  controller.stroke(3, 3, {.tool = native::place_unit, .player = 11, .unit = "ARMFLASH"});
  EXPECT_EQ(controller.document.schema(0).child("units").children.back().get("Player"), "11");
}

TEST(EditorController, AFaultyFileOfTheGameIsNamed) {
  const test::TemporaryFolder mod;
  fs::create_directory(mod / "features");
  put(mod / "features/trees.tdf", "[Tree12] {");
  EXPECT_THAT(refusal_of([&] { native::load_catalog(test::program_folder() / "Content", nullptr, mod.path()); }),
              testing::StartsWith("features/trees.tdf: a section has no closing brace"));
}

TEST(EditorController, UnitsThatTheListOfAMissionLacksAreTold) {
  Controller controller{Document::create(32, 32)};
  controller.catalog = fixture_catalog();
  ASSERT_TRUE(controller.validate().empty());
  controller.document.header().set("UseOnlyUnits", "fxall");
  controller.document.place_unit(1, "ARMWIN", 1, 64, 64);
  const auto issues = controller.validate();
  ASSERT_EQ(issues.size(), 1u);
  EXPECT_THAT(issues[0].message, testing::StartsWith("The game leaves out ARMWIN, since UseOnlyUnits"));
}

TEST(EditorController, WhatAMissionWantsBuiltHasABuilder) {
  Controller controller{Document::create(32, 32)};
  controller.catalog = fixture_catalog();
  const struct {
    const char *unit, *how, *warning;
  } cases[] = {
      {"ARMLAB", "by the commander", ""},
      {"armpw", "in a works of his", ""},
      {"ARMFLEA", "in a works to which it came later", ""},
      {"CORMEX", "by the enemy", "Schema 0 (Easy): player 1 has no builder of CORMEX for BuildUnitType"},
  };
  for (const auto& c : cases) {
    controller.document.header().set("BuildUnitType", c.unit);
    const auto issues = controller.validate();
    EXPECT_EQ(issues.empty() ? "" : issues[0].message, c.warning) << c.how;
  }
}

TEST(EditorController, ACommanderGoesWithHisStart) {
  Controller controller{Document::create(128, 128)};
  controller.stroke(10, 20, {.tool = native::set_player_start, .player = 2});
  const auto& units = controller.document.schema(0).child("units").children;
  EXPECT_EQ(units[0].get("XPos") + ' ' + units[0].get("ZPos"), "512 512");
  EXPECT_EQ(units[1].get("XPos") + ' ' + units[1].get("ZPos"), "160 320");
}

TEST(EditorController, ARefusedEditChangesNothing) {
  Controller controller{Document::create(16, 16)};
  const std::string source = controller.document.mission.serialize();
  auto settings = controller.settings();
  EXPECT_EQ(refusal_of([&] { controller.apply_text("[Other]{}", "x", settings, false); }),
            "Mission source requires a GlobalHeader section");
  EXPECT_NE(refusal_of([&] { controller.condition("KillUnitType", "ARMCOM"); }), "");
  EXPECT_FALSE(controller.document.dirty());
  EXPECT_EQ(controller.document.mission.serialize(), source);
  settings.following = " A ,, B ,", settings.water = 300, settings.map_id = "a b";
  const auto unusable = controller.apply_text(source, "x", settings, true);
  ASSERT_EQ(unusable.size(), 1u);
  EXPECT_EQ(unusable[0].advice, "Invalid map ID. Use 1 to 48 of A-Z, a-z, 0-9, _ and -");
  EXPECT_THAT(controller.document.following, ElementsAre("A", "B"));
  EXPECT_EQ(controller.document.map.sea_level, 255u);
}

TEST(EditorController, AFieldOverrulesTheSourceOnlyWhereItWasChanged) {
  Controller controller{Document::create(16, 16)};
  Node source = controller.document.mission;
  source.child("GlobalHeader").set("MissionDescription", "From the source");
  source.child("GlobalHeader").child("Schema 0").set("HumanMetal", "7");
  auto settings = controller.settings();
  settings.name = "From the field";
  controller.apply_text(source.serialize(), "", settings, true);
  EXPECT_EQ(controller.settings().name, "From the field");
  EXPECT_EQ(controller.settings().description, "From the source");
  EXPECT_EQ(controller.settings().human_metal, 7);
}

}  // namespace
}  // namespace kry::editor
