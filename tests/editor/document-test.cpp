// The editor's document: its texts, brushes, history and findings.
#include "editor/document/map-import.h"
#include "editor/editor-test.h"
#include "editor/terrain-preview.h"

namespace kry::editor {
namespace {

using native::Controller;
using testing::ElementsAre;
using testing::HasSubstr;

// Names are found without regard to case but keep the spelling they were first given, so setting
// ZED changes the value of Zed. On writing, the properties are sorted the same way, alpha before
// Zed, and come before the subsections.
TEST(SectionTree, WritesWhatItReadsAndRefusesWhatCouldNotBeRead) {
  Node root = Node::parse("[GlobalHeader]{Zed=1;alpha=[a]=b;[Schema 0]{Type=Easy;}}");
  root.child("globalheader").set("ZED", "12ab");
  EXPECT_EQ(root.serialize(),
            "[GlobalHeader]\n{\n  alpha=[a]=b;\n  Zed=12ab;\n  [Schema 0]\n  {\n    Type=Easy;\n  }\n}\n");
  // The text is 12ab at this point. Reading takes the leading digits and does not fall back on -1.
  EXPECT_EQ(root.children[0].number("zed", -1), 12);
  // A semicolon would end the value early when the text is read again, and the other two would
  // begin a comment.
  for (const char* value : {"a;b", "a//b", "a/*b"}) {
    EXPECT_EQ(refusal_of([&] { root.set("k", value); }), "A text field contains a reserved TDF delimiter");
    // The same three values go through both calls, so whatever set refuses here must be gone after
    // without_delimiters.
    EXPECT_EQ(refusal_of([&] { root.set("k", without_delimiters(value)); }), "");
  }
  for (const char* key : {"", "a=b", "a\n"}) EXPECT_EQ(refusal_of([&] { root.set(key, ""); }), "Invalid property name");
  // The section is made without complaint; its name is checked only when the tree is written.
  root.child("a]");
  EXPECT_EQ(refusal_of([&] { root.serialize(); }), "Invalid section name");
}

// The expected numbers rest on the height of 32 that a new map has in all its cells.
TEST(EditorBrushes, TouchEachCellOnceAndSmoothFromTheHeightsBefore) {
  Document document = Document::create(16, 16);
  // Cells lie row by row, so x = 1, z = 2 is index 33 on this map of 16 columns. The lambda reads
  // the document anew at each call.
  const auto height = [&](int x, int z) { return document.map.attributes[z * 16 + x].height; };
  document.apply_brush(Brush::raise, 7, 0, 1, 40, 0, true, true);  // the discs overlap at the middle
  // Mirrored both ways, the centre 7, 0 also gives 8, 0 and 7, 15 and 8, 15. Cell 7, 0 lies in two
  // of these discs: touched once it is 32 + 40 = 72, touched twice it would be 112.
  for (const auto& [x, z] : {std::pair{6, 0}, {7, 0}, {8, 1}, {9, 15}, {7, 14}})
    EXPECT_EQ(height(x, z), 72) << x << ' ' << z;
  // Cell 6, 1 is diagonal to the centre. Its squared distance of 2 is more than the squared radius
  // of 1, so it stays as it was.
  EXPECT_EQ(height(6, 1), 32);
  // Radius 0 touches a single cell, and the height asked for, 1000, is cut to 255, the most a cell
  // can hold. This leaves one peak on flat ground.
  document.apply_brush(Brush::flatten, 0, 0, 0, 1, 1000, false, false);
  document.apply_brush(Brush::smooth, 0, 0, 1, 1, 0, false, false);
  // The mean is taken over the cell and its neighbours, as far as they are on the map. In the
  // corner these are four cells: (255 + 96) / 4 = 87.
  EXPECT_EQ(height(0, 0), (255 + 3 * 32) / 4);
  // Six cells count here, and the corner counts with its old height: (255 + 160) / 6 = 69. Had the
  // smoothed 87 been used, the result would be 41.
  EXPECT_EQ(height(1, 0), (255 + 5 * 32) / 6);
}

// A cell's own metal needs more room in the terrain file. The size goes from 18632 to 19656 bytes,
// which is 1024 more, or 4 for each of the 256 cells.
TEST(EditorBrushes, MetalChangesTheLayoutOrNothing) {
  Document document = Document::create(16, 16);
  EXPECT_EQ(document.terrain_bytes().size(), 18632u);
  // Radius 0 again, so only cell 1, 0 is to get the metal value 90.
  const auto dab = [&] { document.apply_brush(Brush::metal, 1, 0, 0, 1, 90, false, false); };
  // Cells that the brush leaves alone take the value of SurfaceMetal, as cell 0 does below. With 4
  // in one schema and 1 in the others there would be no single value for them, so the brush must
  // refuse.
  document.schema(2).set("SurfaceMetal", "4");
  EXPECT_THAT(refusal_of(dab), HasSubstr("equal SurfaceMetal"));
  // The refusal has to come before the layout is changed, or the file would have grown already.
  EXPECT_EQ(document.terrain_bytes().size(), 18632u);
  document.schema(2).set("SurfaceMetal", "1");
  dab();
  EXPECT_EQ(document.terrain_bytes().size(), 19656u);
  // The bytes are parsed again, so the larger layout is checked from the reader's side too: the
  // cells as well as the minimap must still be found in it.
  const auto map = parse_terrain(document.terrain_bytes());
  EXPECT_EQ(map.attributes[0].metal, 1);
  EXPECT_EQ(map.attributes[1].metal, 90);
  EXPECT_EQ(map.attributes[1].feature, 255);
  EXPECT_EQ(map.minimap->width, 128u);
}

// Strokes are given in cells. A unit is stored in world units, 16 to a cell, while a feature keeps
// the cell itself, so the two must be brought to one scale before they are drawn or compared.
TEST(EditorPlacements, FeaturesAreStoredInCellsAndFoundInWorldUnits) {
  Controller controller{Document::create(128, 128)};
  const auto count = [&](const char* kind) { return controller.document.schema(0).child(kind).children.size(); };
  // Mirrored both ways, one stroke sets four units. The next stroke asks for one of these four
  // again and adds nothing, so with the two commanders of a new map there are six.
  controller.stroke(10, 20, {.tool = native::place_unit, .mirror_x = true, .mirror_z = true, .unit = "ARMPW"});
  controller.stroke(10, 20, {.tool = native::place_unit, .unit = "ARMPW"});
  controller.stroke(10, 20, {.tool = native::place_feature, .feature = "rock"});
  EXPECT_EQ(count("units"), 2u + 4);
  EXPECT_EQ(controller.document.schema(0).child("features").children.at(0).get("ZPos"), "20");
  const auto preview = native::build_preview(controller.document, 0, native::grayscale_palette(), nullptr);
  // The six units come first in the scene, so the feature is instance 6. Its cell 10, 20 becomes
  // 160, 320 in world units, and 32 is the height of the ground.
  EXPECT_EQ(preview.scene.instances.at(6).model, render::translation({160, 32, 320}));
  // The feature and the unit share a place only once the cell has been turned into world units.
  EXPECT_EQ(controller.validate().at(1).message, "Schema 0: overlapping placement at 160, 320");

  // From 13, 24 to 10, 20 it is 3 and 4 cells, so exactly 5: a placement on the rim of the disc is
  // erased as well. The feature and one of the four units go, and the three mirrored ones are too
  // far away.
  controller.stroke(13, 24, {.tool = native::erase_placements, .radius = 5});
  EXPECT_EQ(count("units"), 2u + 3);
  EXPECT_EQ(count("features"), 0u);
  controller.stroke(64, 64, {.tool = native::scatter_features, .radius = 20, .feature = "tree"});
  const std::size_t scattered = count("features");
  // A disc of radius 20 has about 1257 cells, and about one in 13 is to get a feature, which makes
  // 96. The wide margin leaves the choice of cells free.
  EXPECT_NEAR(scattered, 1257 / 13, 30);
  // The same stroke must choose the same cells again and find them taken. A fresh choice at each
  // stroke would make the wood denser here.
  controller.stroke(64, 64, {.tool = native::scatter_features, .radius = 20, .feature = "tree"});
  EXPECT_EQ(count("features"), scattered);
}

// Covers the link between undo and the unsaved mark, then the two limits of the undo stack: the
// number of steps and the memory they take.
TEST(EditorHistory, KnowsTheSavedStateAndKeepsToItsLimits) {
  Document document = Document::create(16, 16);
  // The order matters: checkpoint keeps the state before the change, and finish_edit closes the
  // step after it. The name is made from the text before the text is moved away.
  const auto edit = [&](std::string briefing) {
    document.checkpoint("to " + briefing.substr(0, 2));
    document.briefing = std::move(briefing);
    document.finish_edit();
  };
  edit("a");
  document.saved_revision = document.revision;
  edit("b");
  // Undo brings back the revision along with the text. Since that is the revision noted as saved,
  // the document counts as unchanged again; a revision that only counted up would leave it dirty.
  EXPECT_TRUE(document.undo() && !document.dirty() && document.briefing == "a");
  EXPECT_EQ(document.redo_name(), "to b");
  EXPECT_TRUE(document.redo() && document.dirty() && document.briefing == "b");
  for (int i = 0; i < 200; ++i) edit(std::to_string(i));
  // More than 200 edits were made, but only 32 steps are kept.
  EXPECT_EQ(document.undo_stack.size(), 32u);
  for (int i = 0; i < 4; ++i) edit(std::string(50u << 20, 'x'));
  // Each text has 50 MiB, so the steps are now limited by their size, long before there are 32 of
  // them.
  EXPECT_EQ(document.undo_stack.size(), 2u);
}

// Each case spoils a new document in one way and looks for the finding that must follow. Several
// values are the first beyond a limit: player 12 after 11, and 512 on a map of 32 cells with 16
// world units each.
TEST(EditorValidation, FindsWhatIsWrongInEverySchema) {
  // Cell 8, 8 holds the start at 128, 128. Raising it alone from 32 to 99 puts the start on a peak
  // without level ground around it, which is why this one change appears in three cases.
  const auto raise_start = [](Document& d) { d.apply_brush(Brush::flatten, 8, 8, 0, 1, 99, false, false); };
  // The message is only the beginning of the text that is expected, and the severity must match as
  // well.
  const struct {
    std::function<void(Document&)> spoil;
    const char* message;
    int severity;
  } cases[] = {
      {[](Document& d) { d.map_id = "a b"; }, "Map identifier is invalid", 1},
      {[](Document& d) { d.map.tile_map[3] = 1; }, "Terrain tile index is out of range", 1},
      {[](Document& d) { d.mission = {}; }, "GlobalHeader is missing", 1},
      {[](Document& d) { d.following = {"nowhere"}; }, "Missing linked mission: nowhere", 1},
      {[](Document& d) { d.header().set("BuildUnitType", "nowhere"); }, "Missing objective unit: nowhere", 1},
      {[](Document& d) { d.place_unit(2, "nowhere", 1, 0, 0); }, "Missing reference: nowhere", 1},
      {[](Document& d) { d.place_unit(1, "A", 12, 0, 0); }, "Unit player must be from 0 through 11", 1},
      {[](Document& d) { d.place_feature(1, "A", 512, 0); }, "Schema 1: placement outside map in feature0", 1},
      {[](Document& d) { d.delete_placement(3, 128, 128, 0); }, "Schema 3: multiplayer needs at least two", 1},
      {raise_start, "Schema 0: start has fewer than nine", 0},
      {raise_start, "Schema 0: start may be isolated", 0},
      {raise_start, "Schema 3: starts lie in separate ground regions", 0},
  };
  // Every name exists but "nowhere", whatever kind of thing is asked for, so a case can spoil a
  // single reference.
  const Lookup lookup = [](std::string_view, std::string_view name) { return name != "nowhere"; };
  // An unspoiled document must have no findings, or a case could pass by one that was there
  // anyway.
  EXPECT_TRUE(Document::create(32, 32).validate(lookup).empty());
  for (const auto& c : cases) {
    Document document = Document::create(32, 32);
    c.spoil(document);
    // One fault may bring several findings, so it is enough that the expected one is among them.
    EXPECT_TRUE(std::ranges::any_of(document.validate(lookup), [&](const Issue& issue) {
      return issue.message.starts_with(c.message) && issue.severity == c.severity;
    })) << c.message;
  }
}

// Values beyond what the map offers do not stop a stroke, but a unit without a name does.
TEST(EditorController, AStrokeKeepsToThePlayersAndTilesThatThereAre) {
  Controller controller{Document::create(16, 16)};
  controller.stroke(3, 3, {.tool = native::paint_tile, .value = 7});
  // A tile covers two by two cells, so the map is 8 tiles wide and cell 3, 3 belongs to tile 1, 1,
  // which is index 9. A new map has no tile 7, so 0 must still stand there.
  EXPECT_EQ(controller.document.map.tile_map[9], 0);
  controller.stroke(3, 3, {.tool = native::place_unit, .player = 12, .unit = "ANY"});
  controller.stroke(5, 5, {.tool = native::set_player_start, .player = 2});
  const Node& schema = controller.document.schema(0);
  // The start goes to cell 5, which is 5 * 16 = 80. The commander of player 2 is a unit of its own
  // and stays at 192, cell 12.
  EXPECT_EQ(start_of(schema, 2)->get("XPos"), "80");
  EXPECT_EQ(schema.find("units")->children.at(1).get("XPos"), "192") << "the commander stays";
  // The unit from the first placing stroke follows the two commanders. Its player 12 was brought
  // into range as 10.
  EXPECT_EQ(schema.find("units")->children.at(2).get("Player"), "10");
  EXPECT_EQ(refusal_of([&] { controller.stroke(3, 3, {.tool = native::place_unit}); }), "Enter a unit definition name");
}

// Three refusals in a row must leave no trace; only then are the last settings applied, with the
// final argument that lets unusable fields pass.
TEST(EditorController, ARefusedEditChangesNothing) {
  Controller controller{Document::create(16, 16)};
  const std::string source = controller.document.mission.serialize();
  auto settings = controller.settings();
  EXPECT_EQ(refusal_of([&] { controller.apply_text("[Other]{}", "x", settings, false); }),
            "Mission source requires a GlobalHeader section");
  EXPECT_NE(refusal_of([&] { controller.condition("KillUnitType", "ARMCOM"); }), "");
  // Three fields at once: a list with blanks and gaps, a water level that is too high and an
  // identifier with a blank. Only the identifier leads to the refusal below.
  settings.following = " A ,, B ,", settings.water = 300, settings.map_id = "a b";
  EXPECT_EQ(refusal_of([&] { controller.apply_text(source, "x", settings, true); }), "Invalid map ID");
  EXPECT_FALSE(controller.document.dirty());
  EXPECT_EQ(controller.document.mission.serialize(), source);
  // The same settings are accepted this time. The bad identifier is passed over and the old one
  // stays, the list loses its blanks and empty entries, and the water level of 300 is cut to 255.
  controller.apply_text(source, "x", settings, true, true);
  EXPECT_EQ(controller.document.map_id, "untitled");
  EXPECT_THAT(controller.document.following, ElementsAre("A", "B"));
  EXPECT_EQ(controller.document.map.sea_level, 255u);
}

// Source and fields are applied together and may disagree. A field counts only if it differs from
// what the document held before; otherwise the source wins.
TEST(EditorController, AFieldOverrulesTheSourceOnlyWhereItWasChanged) {
  Controller controller{Document::create(16, 16)};
  Node source = controller.document.mission;
  source.child("GlobalHeader").set("MissionDescription", "From the source");
  source.child("GlobalHeader").child("Schema 0").set("HumanMetal", "7");
  // Taken before the source is applied, so the fields for description and metal still hold the old
  // values. If all fields were written back, they would undo what the source says.
  auto settings = controller.settings();
  settings.name = "From the field";
  controller.apply_text(source.serialize(), "", settings, true);
  EXPECT_EQ(controller.settings().name, "From the field");
  EXPECT_EQ(controller.settings().description, "From the source");
  EXPECT_EQ(controller.settings().human_metal, 7);
}

// One of the other side would not count as the player's own, and its end would not end the mission.
TEST(EditorController, AnotherSideBringsItsCommanders) {
  // The document starts on the side of ARM. The two extra units test a second commander of the
  // player's own in a mission, and one in a skirmish schema.
  Controller controller{Document::create(16, 16)};
  controller.document.place_unit(0, "CORCOM", 1, 0, 0);
  controller.document.place_unit(3, "ARMCOM", 1, 0, 0);
  // Gives name and player of each unit in order, such as "ARMCOM1 CORCOM2 " for the two commanders
  // of a new map.
  const auto units = [&](int schema) {
    std::string names;
    for (const Node& unit : controller.document.schema(schema).child("units").children) {
      names += unit.get("UnitName") + unit.get("Player") + " ";
    }
    return names;
  };
  const auto choose = [&](const char* faction) {
    auto settings = controller.settings();
    settings.faction = faction;
    controller.apply_text(controller.document.mission.serialize(), "", settings, true);
  };
  // Looked up again at each use, because applying a source replaces the mission and a kept
  // reference would point into the old one. The return type is spelled out, as the lambda would
  // otherwise return a copy.
  const auto second_unit = [&]() -> Node& { return controller.document.schema(1).child("units").children[1]; };
  // Written in small letters on purpose: the commander in a goal must be recognised without regard
  // to case.
  controller.document.header().set("MoveUnitToRadius", "armcom,100,100,50");
  // An order to attack the commander has to follow him too, or its target would be gone.
  second_unit().set("InitialMission", "w 5, a ARMCOM");
  choose("CORE");
  EXPECT_EQ(controller.document.header().get("MoveUnitToRadius"), "CORCOM,100,100,50");
  EXPECT_EQ(second_unit().get("InitialMission"), "w 5, a CORCOM");
  EXPECT_EQ(units(2), "CORCOM1 ARMCOM2 ");
  // The commanders are exchanged and not just overwritten: player 1 loses both of his old ones,
  // and player 2 gets the one that player 1 gave up.
  EXPECT_EQ(units(0), "CORCOM1 ARMCOM2 ARMCOM1 ");
  EXPECT_EQ(units(3), "ARMCOM1 ") << "in a skirmish each player chooses his side";
  // For ALL the player has the commander of ARM again, so the exchange runs backwards and ends
  // with the units as they were at the start.
  choose("ALL");
  EXPECT_EQ(units(2), "ARMCOM1 CORCOM2 ");
  EXPECT_EQ(units(0), "ARMCOM1 CORCOM2 CORCOM1 ");
}

// The commanders in a goal and in the units once a mission of `before` has become CORE's and been given the source
// `typed`.
std::string commanders_of_core(const std::string& before, const std::string& typed) {
  Controller controller{Document::create(16, 16)};
  // Put in directly, so this is what the document held before. The typed source then arrives in
  // the same step as the new side, and the two can be told apart.
  controller.document.mission = native::parse_mission(before);
  auto settings = controller.settings();
  settings.faction = "CORE";
  controller.apply_text(typed, "", settings, true);
  const Node& header = controller.document.header();
  // The names of both commanders have six letters, so this cuts off the rest of the goal. The
  // result reads like "CORCOM CORCOM ARMCOM": the goal, then the units in order.
  std::string names = header.get("MoveUnitToRadius").substr(0, 6);
  // Both lookups are followed directly, so the typed source must have a Schema 0 with units.
  for (const Node& unit : header.find("Schema 0")->find("units")->children) names += ' ' + unit.get("UnitName");
  return names;
}

// The goals stand directly in the header, before its only schema, and must end with their own
// semicolons.
std::string mission_source(const std::string& goals, const char* type, const std::string& units) {
  return "[GlobalHeader]{" + goals + "[Schema 0]{Type=" + type + ";[units]{" + units + "}}}";
}

TEST(EditorController, WhatWasWrittenForTheOtherSideStays) {
  // The goals are in the mission before and after, while `typed` is added only to the source that
  // comes with the change of side.
  const auto after = [](const std::string& units, const std::string& goals, const std::string& typed) {
    return commanders_of_core(mission_source(goals, "Network 1", units),
                              mission_source(goals + typed, "Network 1", units));
  };
  const std::string arm = "[a]{Player=1;UnitName=ARMCOM;}[b]{Player=2;UnitName=CORCOM;}";
  const std::string core = "[a]{Player=1;UnitName=CORCOM;}[b]{Player=2;UnitName=ARMCOM;}";
  const std::string goal = "MoveUnitToRadius=CORCOM,9,9,9;";
  // The goal named the enemy's commander. He changes sides as well, so the goal has to go with him
  // and becomes ARMCOM.
  EXPECT_EQ(after(arm, goal, ""), "ARMCOM CORCOM ARMCOM") << "also on a map for skirmishes alone";
  EXPECT_EQ(after(arm, "", goal), "CORCOM CORCOM ARMCOM") << "typed in the same step";
  // Player 1 had CORCOM already, so there is nothing to exchange, and the goal stays too.
  EXPECT_EQ(after(core, goal, ""), "CORCOM CORCOM ARMCOM") << "he had that commander before";
}

// The enemy's commander must be of the other side, or his end is no victory.
TEST(EditorController, WhoChangesOneSideByHandGetsTheOtherToo) {
  // Here the goal is the same before and after; only the units are typed anew.
  const auto after = [](const std::string& before, const std::string& typed) {
    const std::string goal = "MoveUnitToRadius=ARMCOM,9,9,9;";
    return commanders_of_core(mission_source(goal, "Easy", before), mission_source(goal, "Easy", typed));
  };
  const std::string arm = "[a]{Player=1;UnitName=ARMCOM;}[b]{Player=2;UnitName=CORCOM;}";
  // The four sources from here on are what might be typed over `arm`: only the player's unit
  // changed, only the enemy's, or both, and one with two sections of the same name.
  const std::string own = "[a]{Player=1;UnitName=CORCOM;}[b]{Player=2;UnitName=CORCOM;}";
  const std::string enemy = "[a]{Player=1;UnitName=ARMCOM;}[b]{Player=2;UnitName=ARMCOM;}";
  const std::string both = "[a]{Player=1;UnitName=CORCOM;}[b]{Player=2;UnitName=ARMCOM;}";
  const std::string copied = "[a]{Player=1;UnitName=ARMCOM;}[a]{Player=2;UnitName=CORCOM;}";
  // Section a belonged to player 1 and now belongs to player 2. Whoever compared units by section
  // name alone would take one for the other.
  const std::string renamed = "[c]{Player=1;UnitName=ARMCOM;}[a]{Player=2;UnitName=CORCOM;}";
  for (const std::string& typed : {own, enemy, both, copied, renamed}) {
    EXPECT_EQ(after(arm, typed), "CORCOM CORCOM ARMCOM") << typed;
  }
  // Nothing was typed in these last cases; the mission had the odd commanders before. Here only
  // the units are compared, as the first seven letters are the goal and a blank.
  EXPECT_EQ(after(own, own).substr(7), "CORCOM ARMCOM");
  EXPECT_EQ(after(enemy, enemy), "CORCOM CORCOM ARMCOM");
  EXPECT_EQ(after(copied, copied), "CORCOM CORCOM ARMCOM");
}

}  // namespace
}  // namespace kry::editor
