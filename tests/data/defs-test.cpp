/*
 * Loads a small invented game from files held in memory and checks what the definition loaders
 * make of it: records, tables, build lists, paths and the messages on standard error. LoadedGame
 * runs the loaders in the order in which they depend on each other: movement classes, weapons,
 * sounds and categories, then the unit headers, the sorted catalogue, and last the full unit
 * records, which look names up in the earlier tables. Tests read the result, or add files to the
 * same memory and load again. The expected numbers follow from the texts in small_game, so a
 * change there reaches several tests.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "data/definitions/definitions.h"
#include "data/definitions/unit-definitions.h"
#include "data/text-keys.h"
#include "formats/tdf.h"
#include "support/memory-files.h"
#include "support/weapon-lookup.h"

namespace zq::data::defs {
namespace {

using ::testing::ElementsAre;
using ::testing::IsEmpty;

// It ends with its own semicolon, so unit_text can put further keys directly behind it. A unit
// stays in the catalogue only with a line that begins like this one, or with
// ContentOrigin=Independent as the zeppelin has.
constexpr const char* makers_copyright = "Copyright=Copyright 2001 Somebody. All rights reserved.;";

std::string unit_text(const std::string& keys) { return std::string("[UNITINFO] { ") + makers_copyright + keys + " }"; }

// A small game: two units that move, a structure, their weapons and classes.
test::MemoryFiles small_game() {
  test::MemoryFiles game;
  // The first class is known by its Name key, TANK2, and not by its section. BOAT has no Name and
  // no FootPrintZ; it comes second and so lies at classes[1], where a later test expects a depth
  // of 1.
  game.add("gamedata/moveinfo.tdf",
           "[CLASS0] { Name=TANK2; FootPrintX=2; FootPrintZ=3; MaxWaterDepth=12; MaxSlope=90; MaxWaterSlope=40; }"
           "[BOAT] { FootPrintX=4; MinWaterDepth=6; BadSlope=200; MaxSlope=20; }");
  // CANNON tries the conversions of units, FARGUN has values above 32767, TOOBIG has an ID just
  // past the last slot, 255, and NONE has no ID at all. The last two make up the skipped count of
  // 2.
  game.add("Weapons/guns.tdf",
           "[CANNON] { ID=7; weaponvelocity=300; range=400; reloadtime=2.5; turret=1; interceptor=1; lineofsight=0;"
           " waterexplosiongaf=splash; lavaexplosiongaf=spit; minbarrelangle=-30; turnrate=900;"
           " [DAMAGE] { default=50; zeppelin=200; ArmTank=25; } }"
           "[FARGUN] { ID=8; range=50000; coverage=40000; } [TOOBIG] { ID=256; } [NONE] { }");
  // Several keys here have to be overruled: footprintx=9 gives way to the 2 of the movement class,
  // and maxdamage=-4 and buildtime=0 are both raised to 1. The description has spaces at both ends
  // that must go, and weapon2 names a weapon that doesn't exist.
  game.add("units/ArmTank.fbi",
           unit_text("unitname=ARMTANK; name=Tank; Germanname=Panzer; description= A tank ; side=ARM;"
                     "category=ARM TANK  NOTAIR; movementclass=tank2; footprintx=9; bmcode=1; maxvelocity=1.5;"
                     "turnrate=500; weapon1=cannon; weapon2=unknown; explodeas=CANNON; corpse=armtank_dead;"
                     "canmove=1; canattack=1; canreclamate=1; standingfireorder=2; defaultmissiontype=standby;"
                     "soundcategory=tank; wpri_badTargetCategory=VTOL; noChaseCategory=tank; cloakcost=3;"
                     "yardmap=ooo; ai_limit=limit ARMTANK 5; maxdamage=-4; buildtime=0;"));
  // The yard map has five letters for a footprint of 3 by 2, which is six plots, and the spaces
  // between them don't count. The model height of 50 is expected to be ignored for this unit.
  game.add("units/armlab.fbi",
           unit_text("unitname=ARMLAB; objectname=lab3; footprintx=3; footprintz=2; yardmap=yc G oo; builder=1;"
                     "maxslope=10; gameplaymodelheight=50;"));
  game.add("units/zeppelin.fbi",
           "[UNITINFO] { unitname=ZEPPELIN; ContentOrigin=Independent; canfly=1; bmcode=1;"
           "footprintx=70000; gameplaymodelheight=12.5; category=VTOL; }");
  game.add("units/stranger.fbi", "[UNITINFO] { unitname=STRANGER; Copyright=A made-up line; }");
  game.add("gamedata/sound.tdf", "[BOAT] {} [TANK] {}");
  // CANBUILD stands here twice, and only the second block is used: the armtank list of the first
  // has no effect. In the second, canbuild4 is left out, so canbuild5 lies behind a gap and isn't
  // read.
  game.add("gamedata/sidedata.tdf",
           "[CANBUILD] { [armtank] {canbuild1=ARMLAB;} }"
           "[CANBUILD] { [armlab] { canbuild1=armtank; canbuild2=STRANGER; canbuild3=zeppelin; canbuild5=armlab; } }");
  // Only MENUENTRY1 ends up in a menu. MENUENTRY2 is for a unit that doesn't exist, MENUENTRY3
  // asks for menu 9, which no builder has, and OTHER between them must not end the reading.
  game.add("download/new.tdf",
           "[MENUENTRY1] { UNITMENU=armlab; MENU=3; BUTTON=1; UNITNAME=armlab; }"
           "[OTHER] {} [MENUENTRY2] { UNITMENU=NOBODY; MENU=8; }"
           "[MENUENTRY3] { UNITMENU=armlab; MENU=9; BUTTON=1; UNITNAME=armtank; }");
  return game;
}

// Members are initialised in the order they are declared, so memory has to stand before files,
// which is made from it. Files added to memory later are seen through files as well; several tests
// rely on that. sources() hands out pointers to the members, so what it returns must not outlive
// this object.
struct LoadedGame {
  test::MemoryFiles memory = small_game();
  Files files = memory.files();
  MoveClassTable classes;
  WeaponTable weapons;
  SoundCategoryTable sounds;
  CategoryRegistry categories;
  UnitDefTables units;
  std::vector<std::string> corpses;

  LoadedGame() {
    EXPECT_TRUE(load_move_classes(files, classes));
    weapon_table_init(weapons);
    // The table must be initialised before weapons are loaded into it. The units need it filled,
    // because their weapon names become numbers while their records are read.
    EXPECT_TRUE(load_weapon_defs(files, weapons, {}));
    load_all_sounds(files, nullptr, {}, sounds);
    EXPECT_TRUE(category_registry_set_mask_types(categories, 512));

    const auto names = list_files(files, "units", "FBI");
    // One record more than there are files: with four files that is five, since record 0 is kept
    // for "None" and the units begin at 1.
    EXPECT_TRUE(unit_def_tables_allocate(units, static_cast<u32>(names.size()) + 1));
    for (std::size_t i = 0; i < names.size(); ++i) {
      // Only the header is read at first, as it is enough to decide which units stay and how they
      // are sorted. The order of the files therefore doesn't matter.
      EXPECT_TRUE(load_unit_header(files, data_path(DataDirectory::units, names[i]).c_str(), units.records[i + 1], {}));
    }
    // Drops the unavailable units, sorts the rest and gives back the new count, here 4: None and
    // three units. It has to run before the full records are read, since type ids are places in
    // the sorted table.
    units.count = unit_defs_finalize_catalog(units.records.data(), units.count);
    const UnitDefSources from = sources();
    for (u32 i = 1; i < units.count; ++i) {
      // The path is built from the unit name, so the name and the file name must agree. Case may
      // differ: ARMTANK finds units/ArmTank.fbi.
      const std::string path = std::string("units/") + units.records[i].unit_name + ".fbi";
      EXPECT_TRUE(load_unit_def(files, path.c_str(), units.records[i], from)) << path;
    }
  }

  UnitDefSources sources() {
    UnitDefSources from;
    from.move_classes = &classes;
    from.weapons = test::weapon_lookup(weapons);
    from.sound_categories = &sounds;
    from.categories = &categories;
    from.tables = &units;
    // Stands in for the table of map features: each corpse name is appended and its place, counted
    // from 0, is the answer. The captureless lambda reaches the list only through context, so the
    // two must be passed together.
    from.corpses = {&corpses, [](void* context, const char* feature) -> u16 {
                      auto& names = *static_cast<std::vector<std::string>*>(context);
                      names.emplace_back(feature);
                      return static_cast<u16>(names.size() - 1);
                    }};
    return from;
  }

  // The name must be in the catalogue, in any case of letters. The search gives null for an
  // unknown one, and the result is dereferenced here without a test.
  const UnitDef& unit(const char* name) { return *unit_defs_find(units.records.data(), units.count, name); }
};

}  // namespace

// STRANGER is the one unit that doesn't appear, and the others are in alphabetical order, not in
// the order in which small_game adds them.
TEST(Definitions, CatalogueHoldsWhatTheGameMayUseSortedByName) {
  LoadedGame game;
  std::vector<std::string> names;
  for (u32 i = 0; i < game.units.count; ++i) names.push_back(game.units.records[i].unit_name);
  EXPECT_THAT(names, ElementsAre("None", "ARMLAB", "ARMTANK", "ZEPPELIN"));
  const UnitDef* records = game.units.records.data();
  EXPECT_EQ(unit_defs_type_id(records, 4, "armtank"), 2);
  EXPECT_EQ(unit_defs_type_id(records, 4, "Zeppelin"), 3);
  // An empty name and "none" both give 0, the place of the record that stands for no unit, so 0
  // can be used as "not found".
  EXPECT_EQ(unit_defs_type_id(records, 4, "none"), 0);
  EXPECT_EQ(unit_defs_type_id(records, 4, ""), 0);
  // The second argument limits the search: ARMLAB at place 1 is found among 2 records, but not
  // when only record 0 may be looked at.
  EXPECT_EQ(unit_defs_type_id(records, 2, "ARMLAB"), 1);
  EXPECT_EQ(unit_defs_find(records, 1, "ARMLAB"), nullptr);
  UnitDefTables tables;
  // One more than 65,536, the number of values that 16 bits can tell apart.
  EXPECT_FALSE(unit_def_tables_allocate(tables, 65'537));
}

TEST(Definitions, UnitFilesBecomeRecords) {
  LoadedGame game;
  const UnitDef& tank = game.unit("ARMTANK");
  // The text has no objectname, so the unit name is used in its place.
  EXPECT_STREQ(tank.object_name, "ARMTANK");
  EXPECT_STREQ(tank.description, "A tank");
  // Stored as place plus one: TANK2 is class 0 and becomes 1, so that 0 can mean no class.
  EXPECT_EQ(tank.movement_class, 1u);
  EXPECT_EQ(tank.footprint_x, 2) << "of its movement class";
  EXPECT_EQ(tank.footprint_z, 3);
  // Fixed point with 16 bits after the point: 1.5 * 65536 = 0x18000.
  EXPECT_EQ(tank.max_velocity, 0x18000);
  EXPECT_EQ(tank.turn_rate, 500);
  EXPECT_EQ(tank.max_damage, 1u) << "it divides";
  EXPECT_EQ(tank.build_time, 1) << "others divide by it";
  // Weapons are stored as slot plus one. CANNON with ID 7 becomes 8, while the unknown weapon2 and
  // the absent weapon3 both become 1, which is slot 0.
  EXPECT_THAT(tank.weapon, ElementsAre(8, 1, 1));
  EXPECT_EQ(tank.explode_as, 8u);
  // Sound categories, unlike classes and weapons, are stored as the plain place: BOAT is 0 and
  // TANK is 1.
  EXPECT_EQ(tank.sound_category, 1);
  EXPECT_EQ(tank.default_mission, 41);
  EXPECT_EQ(tank.corpse, 0);
  // The lookup was asked once for all units, so a unit without a corpse key doesn't call it.
  EXPECT_THAT(game.corpses, ElementsAre("armtank_dead"));
  // The fire order lies from bit 2 upwards and the move order in the lowest bits:
  // standingfireorder=2 gives 2 << 2, and the 1 is the move order for which the text has no key.
  EXPECT_EQ(tank.unit_flags, 2u << 2 | 1u | unit_flag_has_weapons | unit_flag_available);
  // No key in the text names cloaking or repairing, yet both bits are set beside those for
  // canmove, canattack and canreclamate.
  EXPECT_EQ(tank.ability_flags, 5u << 20 | unit_ability_cloak | unit_ability_reclaim | unit_ability_repair |
                                    unit_ability_move | unit_ability_attack);
  // A plot is 16 units wide. The footprint of 2 by 3 gives (2 + 3) * 16 = 80, turned into fixed
  // point before the division by 3 so that the fraction isn't lost.
  EXPECT_EQ(tank.box_radius, (5 * 16 << 16) / 3);
  // Half the depth to each side of the middle: 3 plots * 16 / 2 = 24.
  EXPECT_EQ(tank.box_min_z, -24 << 16);

  EXPECT_EQ(game.unit("ARMLAB").model_height, 0) << "only independent content says how high it is";
  // 12.5 * 65536 = 0xC8000, so the top of the box is the model height that the text gives.
  EXPECT_EQ(game.unit("ZEPPELIN").box_max_y, 0xC8000);
  // 70000 in the text is cut to the largest footprint allowed.
  EXPECT_EQ(game.unit("ZEPPELIN").footprint_x, max_footprint);
}

// Goes the way back from the numbers in a record to the names in the tables. The record alone
// isn't enough for that, so the tables it was loaded with have to be passed along.
TEST(Definitions, UnitDefinitionNamesWhatTheRecordCounts) {
  LoadedGame game;
  const WeaponLookup weapons = test::weapon_lookup(game.weapons);
  const auto tank = unit_definitions::unit_definition_from(game.unit("armtank"),
                                                           {&game.classes, &weapons, &game.sounds, &game.units});
  EXPECT_EQ(tank.movement_class_name, "TANK2");
  // Slots without a real weapon give empty names, including weapon2, whose unknown name isn't
  // kept.
  EXPECT_THAT(tank.weapons, ElementsAre("CANNON", "", ""));
  // The two spaces before NOTAIR in the text don't produce an empty category.
  EXPECT_THAT(tank.categories, ElementsAre("ARM", "TANK", "NOTAIR"));
  EXPECT_EQ(tank.sound_category_name, "TANK");
  EXPECT_EQ(tank.ai_limit, "limit ARMTANK 5");
  EXPECT_TRUE(tank.can_attack());
  EXPECT_FALSE(tank.can_fly());
  // Only the standing orders are packed. The bits for having weapons and for being available,
  // which the loaded record does carry, are not part of it.
  EXPECT_EQ(unit_definitions::pack_unit_flags(tank), 2u << 2 | 1u);

  const auto masks = unit_definitions::target_category_masks(game.unit("armtank"), game.categories);
  // wpri_badTargetCategory=VTOL belongs to the first weapon alone: the zeppelin is a bad target
  // for weapon 0 and not for weapon 1.
  EXPECT_TRUE(masks.bad_targets[0].contains(game.unit("zeppelin").type_id));
  EXPECT_FALSE(masks.bad_targets[0].contains(game.unit("armtank").type_id));
  EXPECT_FALSE(masks.bad_targets[1].contains(game.unit("zeppelin").type_id));
  // noChaseCategory=tank is written in small letters and still meets the category TANK, to which
  // the tank itself belongs.
  EXPECT_TRUE(masks.no_chase.contains(game.unit("armtank").type_id));
}

TEST(Definitions, MetadataTellsWhereUnitsCanStand) {
  LoadedGame game;
  // Returns a copy of the metadata, so nothing refers to the temporary result after the call. The
  // unit must have metadata, since the optional is dereferenced without a test.
  const auto resolve = [&](const char* unit, YardMapRules rules = {}) {
    return *unit_definitions::resolve_runtime_metadata(game.unit(unit), game.classes, game.units, rules).metadata;
  };
  // The letters y, c, G, o, o fill five of the six plots, and the sixth gets the same value as an
  // o.
  EXPECT_THAT(resolve("armlab").yard_map, ElementsAre(0x29, 0x2D, 0x8F, 0x2F, 0x2F, 0x2F));
  EXPECT_EQ(resolve("armlab").max_slope, 10);
  EXPECT_EQ(resolve("armlab").min_water_depth, -10000);
  const auto tank = resolve("armtank");
  // Here the class is the plain place in the table again, 0 for TANK2, where the record holds 1.
  // Having no class is told by an empty optional instead.
  EXPECT_EQ(tank.movement_class, 0);
  // The class allows a slope of 90 on land and 40 in water, and the smaller one is taken. BadSlope
  // is left out, and the 20 on the next line is half of 40.
  EXPECT_EQ(tank.max_slope, 40) << "no steeper than in water";
  EXPECT_EQ(tank.bad_slope, 20);
  EXPECT_THAT(tank.yard_map, IsEmpty());
  // By default the yardmap key of a unit that moves is passed over. With the second rule on it is
  // read, and the map covers all 2 * 3 = 6 plots, although the text has only three letters.
  EXPECT_EQ(resolve("armtank", {false, true}).yard_map.size(), 6u);

  game.unit("armtank");
  // text_block counts from 1, hence the minus one. The class is changed both here as text and in
  // the record as a number, because unit() gives only a constant reference and the two must tell
  // the same story.
  game.units.texts[game.unit("armtank").text_block - 1].movement_class = "HOVER9";
  game.units.records[game.unit("armtank").type_id].movement_class = 0;
  const auto unknown = unit_definitions::resolve_runtime_metadata(game.unit("armtank"), game.classes, game.units, {});
  // An unknown class is no failure: there is metadata, only without a class.
  ASSERT_TRUE(unknown.metadata);
  EXPECT_FALSE(unknown.metadata->movement_class);
}

TEST(Definitions, KeysThatAreLeftOutMeanWhatAPlayerExpects) {
  LoadedGame game;
  const UnitDef& tank = game.unit("armtank");
  // The text gives cloakcost=3 alone, and the cost while moving takes over the same value.
  EXPECT_EQ(tank.cloak_cost_moving, tank.cloak_cost);
  // Even the smaller of the two rates lies above the top speed, so without the keys a unit never
  // reaches either of them.
  EXPECT_GT(std::min(tank.move_rate1, tank.move_rate2), tank.max_velocity);
  const UnitDef& zeppelin = game.unit("zeppelin");
  // 1 << 16 is 1.0 in fixed point.
  EXPECT_EQ(zeppelin.bankscale, 1 << 16);
  EXPECT_EQ(zeppelin.footprint_z, 1);
  EXPECT_EQ(game.classes.classes[1].limits.footprint_z, 1);
  // Without any key for standing orders the zeppelin gets fire order 2 and move order 1.
  EXPECT_EQ(zeppelin.unit_flags & (unit_flag_fire_order | unit_flag_move_order), 2u << 2 | 1u);
}

TEST(Definitions, TheMakersLineMayBeWrittenInManyWays) {
  const std::pair<std::string, bool> cases[] = {{"Copyright 1997-1998 Somebody", true},
                                                {"COPYRIGHT(c) Somebody Else, Inc.", true},
                                                {"copyright", true},
                                                {"Somebody's copyright", false},
                                                {"Copy", false},
                                                {"", false}};
  for (const auto& [line, kept] : cases) {
    test::MemoryFiles game;
    game.add("a.fbi", "[UNITINFO] { UnitName=A; Copyright=" + line + "; }");
    UnitDef record;
    ASSERT_TRUE(load_unit_header(game.files(), "a.fbi", record, {}));
    EXPECT_EQ(!unit_def_is_unavailable(record), kept) << line;
  }
}

// Loads a set of faulty files twice and compares what was written to standard error with the full
// list of expected messages. A new message anywhere in these loaders makes the count at the end
// fail, so it needs a line in the list.
TEST(Definitions, AllThatIsDroppedOrReplacedIsToldOnce) {
  LoadedGame game;
  // The torn text keeps LANCE out of the weapon table, which is why weapon1 of the unit ODD can't
  // be resolved further down.
  game.memory.add("weapons/torn.tdf", "[LANCE] { ID=9;");
  // The two long names differ only in case, so the second is a repetition and is dropped although
  // its ID 21 is free. With ID 0 the first section keeps the slot, too.
  game.memory.add("weapons/twins.tdf",
                  "[FIRST_OF_ALL_WITH_A_NAME_OF_38_LETTERS] { ID=20; range=1; } [NOTHING] { ID=0; range=5; }"
                  "[NOBODY] { ID=0; } [first_of_all_with_a_name_of_38_letters] { ID=21; }");
  // A missing semicolon is reported when another key follows on a later line. SLING lacks one
  // before a nested section; that gives no message, and its damage of 9 is still read.
  game.memory.add("weapons/semi.tdf",
                  "[BOW] { ID=30;\n range=5\n reloadtime=2;\r\n noise\r\n burst=3;\n }"
                  "[SLING] { ID=31\n [DAMAGE] { default=9; } }");
  game.memory.add("download/torn.tdf", "[MENUENTRY1");
  game.memory.add("units/odd.fbi",
                  "[UNITINFO] { unitname=ODD; Copyright=Mine; weapon1=LANCE; explodeas=BANG; soundcategory=OPERA;"
                  "defaultmissiontype=Dance; movementclass=HOVER9; footprintx=2; footprintz=2; yardmap=oQo; }");
  game.memory.add("units/cart.fbi", unit_text("unitname=WAGON;"));
  game.memory.add("units/giant.fbi", unit_text("unitname=GIANT; maxdamage=40000;"));
  // Capturing starts after the game is loaded, so whatever the files of small_game cause during
  // that first load isn't counted.
  testing::internal::CaptureStderr();
  for (int twice = 0; twice < 2; ++twice) {
    // Emptied on each pass, so that the second one doesn't meet the weapons of the first as
    // repetitions.
    weapon_table_init(game.weapons);
    load_weapon_defs(game.files, game.weapons, {});
    load_build_lists(game.files, game.units, {});
    load_download_menu(game.files, game.units, {});
    UnitDef record;
    load_unit_header(game.files, "units/cart.fbi", record, {});
    EXPECT_TRUE(unit_def_is_unavailable(record));
    load_unit_def(game.files, "units/giant.fbi", record, game.sources());
    EXPECT_EQ(record.max_damage, 32'767u);
    load_unit_header(game.files, "units/odd.fbi", record, {});
    load_unit_def(game.files, "units/odd.fbi", record, game.sources());
    // HOVER9 is unknown, so the footprint of the unit itself is used.
    EXPECT_EQ(unit_definitions::resolve_runtime_metadata(record, game.classes, game.units, {}).metadata->footprint_x,
              2);
  }
  const std::string told = testing::internal::GetCapturedStderr();
  EXPECT_EQ(game.weapons.slots[31].def.default_damage, 9);
  const char* lines[] = {"torn.tdf: a section has no closing brace",
                         "twins.tdf: NOBODY: ID 0 already belongs to NOTHING",
                         "twins.tdf: first_of_all_with_a_name_of_38_letters: a weapon of this name already has ID 20",
                         "semi.tdf: reloadtime: the value of 'range' before it has no semicolon",
                         "semi.tdf: burst: the text before it has no semicolon",
                         "sidedata.tdf: armlab: of its 4 lines only canbuild1 to canbuild3 are used",
                         "new.TDF: MENUENTRY2: there is no unit 'NOBODY'",
                         "new.TDF: MENUENTRY3: no builder has a menu 9",
                         "torn.TDF: a section name has no closing bracket",
                         "cart.fbi: UnitName: 'WAGON' is not the name of the file",
                         "odd.fbi: Copyright: 'Mine'",
                         "odd.fbi: maxdamage: the unit has no hit points",
                         "giant.fbi: maxdamage: a unit has at most 32767 hit points",
                         "odd.fbi: weapon1: 'LANCE'",
                         "odd.fbi: explodeas: 'BANG'",
                         "odd.fbi: soundcategory: 'OPERA'",
                         "odd.fbi: defaultmissiontype: 'Dance'",
                         "odd.fbi: movementclass: 'HOVER9'",
                         "ODD.FBI: yardmap: the letters 'Q' are unknown; it names 3 of 4 plots"};
  for (const char* line : lines) EXPECT_THAT(told, testing::HasSubstr(line));
  // One line break for each expected message proves both that nothing else was written and that
  // the second pass repeated nothing.
  EXPECT_EQ(std::ranges::count(told, '\n'), std::ssize(lines)) << told;
  // Slot 20 still has the range of the first long name, and slot 0 below has that of NOTHING, not
  // of NOBODY.
  EXPECT_EQ(game.weapons.slots[20].def.range, 1);
  EXPECT_EQ(game.weapons.slots[0].def.range, 5);
}

TEST(Definitions, WeaponsLieAtTheirNumber) {
  LoadedGame game;
  const WeaponSlot& cannon = game.weapons.slots[7];
  ASSERT_TRUE(cannon.valid);
  EXPECT_EQ(game.weapons.skipped, 2u);
  EXPECT_STREQ(cannon.def.name, "CANNON");
  // Times and speeds are turned from seconds into ticks, 30 to the second: 300 / 30 = 10 in fixed
  // point, 2.5 * 30 = 75 ticks to reload, and 900 / 30 = 30 for turning.
  EXPECT_EQ(cannon.def.velocity, 10 << 16);
  EXPECT_EQ(cannon.def.reload_ticks, 75);
  EXPECT_EQ(cannon.def.turn_rate, 30);
  // lineofsight=0 sets no bit: a key that is present but zero counts as off.
  EXPECT_EQ(cannon.def.flags, weapon_flag_turret | weapon_flag_interceptor);
  // Degrees become radians: -30 * pi / 180 = -0.5236.
  EXPECT_NEAR(cannon.def.min_barrel_angle, -0.5236, 0.0001);
  EXPECT_EQ(cannon.def.default_damage, 50);
  // The default damage isn't part of the list. The two units come in the order of their names,
  // ArmTank before zeppelin, though the text has them the other way round.
  ASSERT_EQ(cannon.damages.size(), 2u);
  EXPECT_EQ(cannon.damages[0].unit_name, "ArmTank");
  EXPECT_EQ(cannon.damages[1].damage, 200);
  EXPECT_EQ(cannon.assets.water_explosion_gaf, "splash");
  EXPECT_EQ(game.weapons.slots[8].def.range, 32767) << "no map is longer";
  EXPECT_EQ(game.weapons.slots[8].def.coverage, 32767);

  WeaponTable lava;
  weapon_table_init(lava);
  // The first option takes the explosion for lava instead of the one for water. The keys of
  // additional rules can be renamed; here surface_fire reads the existing key interceptor, which
  // is 1, while not_to_air has no key and stays 0.
  WeaponLoadOptions options{true, {}};
  options.keys.surface_fire = "interceptor";
  EXPECT_TRUE(load_weapon_defs(game.files, lava, options));
  EXPECT_EQ(lava.slots[7].assets.water_explosion_gaf, "spit");
  EXPECT_EQ(lava.slots[7].rules.surface_fire, 1);
  EXPECT_EQ(lava.slots[7].rules.not_to_air, 0);
  EXPECT_FALSE(load_weapon_text(lava, "[X] {", {}));
}

// Both texts claim IDs 7 and 255. The weapons loaded later get the numbers they ask for, and those
// that held them before move to other slots but can still be found by name.
TEST(Definitions, AddedWeaponsTakeNobodysNumber) {
  const std::string added = "[NEEDLE] { ID=7; range=1; } [SPIKE] { ID=255; } [THORN] { ID=7; }";
  const std::string own = "[CANNON] { ID=7; } [LASER] { ID=255; } [ARROW] { ID=254; } [needle] { ID=253; range=2; }";
  WeaponTable table;
  weapon_table_init(table);
  ASSERT_TRUE(load_weapon_text(table, added, {}));
  ASSERT_TRUE(load_weapon_text(table, own, {}));
  // Seven sections give six weapons, because needle in the second text repeats the name NEEDLE.
  EXPECT_EQ(std::ranges::count(table.slots, true, &WeaponSlot::valid), 6);
  const WeaponLookup weapons = test::weapon_lookup(table);
  for (const auto& [name, id] : {std::pair{"CANNON", 7}, {"LASER", 255}, {"ARROW", 254}}) {
    EXPECT_EQ(weapons.find(weapons.context, name), id + 1u) << name;
  }
  for (const char* name : {"NEEDLE", "SPIKE", "THORN"}) {
    // The lookup answers with slot plus one and 0 for an unknown name. In that case the
    // subtraction wraps round to a huge number, which the next line catches before it is used as
    // an index.
    const u32 id = weapons.find(weapons.context, name) - 1;
    ASSERT_LT(id, 256u) << name;
    EXPECT_STREQ(table.slots[id].def.name, name);
  }
  EXPECT_EQ(table.slots[weapons.find(weapons.context, "needle") - 1].def.range, 1) << "the first of a name holds";

  std::string many;
  for (int id = 1; id < 256; ++id) many += "[W" + std::to_string(id) + "] { ID=" + std::to_string(id) + "; }";
  ASSERT_TRUE(load_weapon_text(table, many, {}));
  // 255 new names join the 6 in the table, 261 in all, but only 255 are there afterwards. Loading
  // more weapons than fit still succeeds.
  EXPECT_EQ(std::ranges::count(table.slots, true, &WeaponSlot::valid), 255);
  EXPECT_NE(weapons.find(weapons.context, "CANNON"), 0u);
}

TEST(Definitions, BuildListsKeepTheirEmptyPlaces) {
  LoadedGame game;
  ASSERT_TRUE(load_build_lists(game.files, game.units, {}));
  const auto list = [&](const char* unit) { return unit_def_build_ids(game.units, game.unit(unit)); };
  // 2 is ARMTANK and 3 is ZEPPELIN. The 0 between them stands for the dropped STRANGER; closing
  // the gap would move later units to another button.
  EXPECT_THAT(list("armlab"), ElementsAre(2, 0, 3));
  EXPECT_THAT(list("armtank"), IsEmpty()) << "the last block counts";
  ASSERT_TRUE(load_download_menu(game.files, game.units, {}));
  // The unit of the download menu is appended behind the build list, so the build lists have to be
  // loaded first.
  EXPECT_THAT(list("armlab"), ElementsAre(2, 0, 3, 1));
  // MENUENTRY1 asks for menu 3, and that becomes the page count. The refused entries with 8 and 9
  // don't raise it.
  EXPECT_EQ(game.unit("armlab").gui_page_count, 3);
  ASSERT_EQ(game.units.download_menus.size(), 1u);
  EXPECT_EQ(game.units.download_menus[0].count, 1);
  EXPECT_STREQ(game.units.download_menus[0].entries[0].unit_name, "armlab");
  // Loading again replaces the list, along with what the menu had added, and cuts it to two
  // places. The empty place counts as one of them.
  ASSERT_TRUE(load_build_lists(game.files, game.units, {2, 0}));
  EXPECT_THAT(list("armlab"), ElementsAre(2, 0));
  ASSERT_TRUE(load_download_menu(game.files, game.units, {2, 0}));
  EXPECT_THAT(list("armlab"), ElementsAre(2, 0, 1)) << "what is added later finds room in a full list";
}

TEST(Definitions, ConsoleReadsOneUnitAgain) {
  LoadedGame game;
  const u32 id = game.unit("armtank").type_id;
  game.units.records[id].category_masks[0] = 9;
  // The path differs from that in small_game only in case, so it replaces the same file.
  game.memory.add("units/armtank.fbi", unit_text("unitname=RENAMED; maxdamage=800; maxvelocity=2;"));
  ASSERT_TRUE(update_unit_def(game.files, game.units, id, game.sources(), {}));
  const UnitDef& tank = game.units.records[id];
  EXPECT_EQ(tank.max_damage, 800u);
  // The new name in the file is ignored, since ids are places in a table sorted by name and
  // lookups depend on that order. The category masks are kept, too.
  EXPECT_STREQ(tank.unit_name, "ARMTANK") << "the table stays sorted";
  EXPECT_EQ(tank.category_masks[0], 9u);
  // The table has 4 records, so 4 is the first id past its end, and 0 is the record that stands
  // for no unit.
  EXPECT_FALSE(update_unit_def(game.files, game.units, 4, game.sources(), {}));
  EXPECT_FALSE(update_unit_def(game.files, game.units, 0, game.sources(), {}));
}

// Each of the three keys is judged by itself, so one faulty value doesn't hide the others. A key
// with a problem leaves its rule unset.
TEST(Definitions, KeysOfAModSayWhatIsWrongWithThem) {
  using Problem = RuleKeyProblem;
  const UnitDataKeys keys{"Thresholds", "Accuracy", "Rotations"};
  const UnitPreviewDataKeys preview_keys{"PreviewPieces", "PreviewPieces", "", "FaceOpponent"};
  const struct {
    const char* text;
    Problem thresholds, accuracy, facings;
  } cases[] = {
      {"Thresholds=3, 6 9; Accuracy=12; Rotations=sE;", Problem::none, Problem::none, Problem::none},
      {"Thresholds=3 3; Accuracy=70000; Rotations=SX;", Problem::not_ascending, Problem::out_of_range,
       Problem::unknown_facing},
      {"Thresholds=3x; Accuracy=1 2;", Problem::not_a_number, Problem::not_a_number, Problem::missing},
  };
  for (const auto& c : cases) {
    test::MemoryFiles memory;
    memory.add("units/a.fbi", std::string("[UNITINFO] { PreviewPiecesE=door;") + c.text + "}");
    match_rules::UnitTypeRules rules;
    UnitPreviewKeys previews;
    RuleKeyIssues issues;
    ASSERT_TRUE(load_unit_rule_keys(memory.files(), "units/a.fbi", keys, preview_keys, rules, previews, issues));
    EXPECT_THAT(issues.problems, ElementsAre(c.thresholds, c.accuracy, c.facings)) << c.text;
    EXPECT_EQ(rules.has_veterancy_thresholds, c.thresholds == Problem::none) << c.text;
    // Two facings give 3, which is two bits set; a letter that is unknown spoils the whole value
    // and leaves 0.
    EXPECT_EQ(rules.build_facings, c.facings == Problem::none ? 3 : 0) << c.text;
    // The facing is the last letter of the key: PreviewPiecesE fills place 1.
    EXPECT_EQ(previews.pieces_by_facing[1], "door");
  }
  EXPECT_EQ(rule_key_problem_text(static_cast<Problem>(6)), "unknown problem");
}

TEST(Definitions, SideDataNamesTheRectangleThatIsMissing) {
  test::MemoryFiles memory;
  // The order matters: the error names the first rectangle that a side lacks, and the test below
  // reads number 29, the last of the thirty.
  const std::string names[] = {"LOGO",          "ENERGYBAR",      "ENERGYNUM",      "METALBAR",       "METALNUM",
                               "TOTALUNITS",    "TOTALTIME",      "ENERGYMAX",      "METALMAX",       "ENERGY0",
                               "METAL0",        "ENERGYPRODUCED", "ENERGYCONSUMED", "METALPRODUCED",  "METALCONSUMED",
                               "LOGO2",         "UNITNAME",       "DAMAGEBAR",      "UNITENERGYMAKE", "UNITENERGYUSE",
                               "UNITMETALMAKE", "UNITMETALUSE",   "MISSIONTEXT",    "UNITNAME2",      "DAMAGEBAR2",
                               "NAME",          "DESCRIPTION",    "RELOAD1",        "RELOAD2",        "RELOAD3"};
  std::string side = "name=Arm; nameprefix=ARM; commander=ARMCOM; intgaf=armint; font=arm.fnt; energycolor=208;";
  for (const std::string& name : names) side += "[" + name + "] {x1=1; y1=2; x2=3; y2=4;}";
  // The second side has only LOGO, the first name in the list, so ENERGYBAR is the first one it
  // lacks. One incomplete side makes the whole load fail.
  memory.add("gamedata/sidedata.tdf", "[SIDE0] {" + side + "} [SIDE1] { name=Core; [LOGO] {} }");
  SideTable table;
  EXPECT_FALSE(load_side_data(memory.files(), table, nullptr));
  EXPECT_EQ(table.error, "Section [ENERGYBAR] is missing from GAMEDATA/SIDEDATA.TDF for the Core side");

  // Adding the same path replaces the file. SIDE1 is gone now, and the empty SIDE2 behind the gap
  // is neither counted nor an error.
  memory.add("gamedata/sidedata.tdf", "[SIDE0] {" + side + "} [SIDE2] {}");
  memory.add("fonts-German/arm.fnt", "");
  ASSERT_TRUE(load_side_data(memory.files(), table, nullptr));
  EXPECT_EQ(table.count, 1u);
  EXPECT_STREQ(table.sides[0].name_prefix, "ARM");
  EXPECT_EQ(table.sides[0].rectangles[29].y2, 4);
  SideMissingFile missing[1];
  // The result counts all missing files, here the picture and the font, even if the array has room
  // for only one.
  EXPECT_EQ(side_missing_files(memory.files(), table, nullptr, missing), 2u);
  EXPECT_EQ(missing[0].path, "anims/armint.GAF");
  EXPECT_EQ(side_missing_files(memory.files(), table, "German", missing), 1u) << "the German font is there";
}

TEST(Definitions, PathsFollowTheLayoutAndTheLanguage) {
  test::MemoryFiles memory;
  memory.add("camps-German/first.tdf", "");
  const auto path = [&](const char* word, std::size_t size) {
    char buffer[64];
    // The extension of the name is replaced, and the folder with the language word is taken only
    // if the file exists there. There is none for French, so the plain folder remains.
    build_variant_path(memory.files(), buffer, size, "camps", "first.old", "TDF", word);
    return std::string(buffer);
  };
  EXPECT_EQ(path("German", 64), "camps-German\\first.TDF");
  EXPECT_EQ(path("French", 64), "camps\\first.TDF");
  // A buffer of 6 holds five characters and the closing zero; longer paths are cut, not refused.
  EXPECT_EQ(path(nullptr, 6), "camps");
  char buffer[12];
  format_with_extension("a.b\\name", buffer, sizeof buffer, "GAF");
  // The dot in the folder name isn't taken for an extension. Eleven characters and the closing
  // zero fill the 12 bytes, so the last letter of GAF is cut off.
  EXPECT_STREQ(buffer, "a.b\\name.GA");

  DataLayout layout;
  layout.directories[static_cast<std::size_t>(DataDirectory::guis)].said = "panels";
  use_data_layout(layout);
  EXPECT_EQ(gui_path("YESORNO.GUI"), "panels/YESORNO.GUI");
  // The layout holds for the whole program, so it has to be put back or later tests would look in
  // "panels".
  use_data_layout({});
  EXPECT_EQ(gui_path("YESORNO.GUI"), "guis/YESORNO.GUI");
  EXPECT_EQ(side_name(1), "Core");
}

TEST(Definitions, GamedataFilesAreHandedOn) {
  test::MemoryFiles memory;
  // Without the file the revision counts as different.
  EXPECT_TRUE(revision_gpf_mismatch(memory.files()));
  memory.add("gamedata/version.tdf", "[Version] { Revision.GPF=V3.0; }");
  EXPECT_FALSE(revision_gpf_mismatch(memory.files()));
  EXPECT_TRUE(revision_gpf_mismatch(memory.files(), "v3.1"));

  // TABLE2 is left out to show that a gap doesn't end the reading. The line count 70000 doesn't
  // fit into 16 bits and arrives as 70000 - 65536 = 4464.
  memory.add("gamedata/los.tdf", "[TABLEINFO] {numtables=3;} [TABLE1] {numlines=2;} [TABLE3] {numlines=70000;}");
  std::string calls;
  GamedataTableSink sink{
      &calls, [](void* context, i16 count) { *static_cast<std::string*>(context) += std::to_string(count); },
      [](void* context, i16 index, const formats::tdf::Block*, i16 lines) {
        *static_cast<std::string*>(context) += " " + std::to_string(index) + ":" + std::to_string(lines);
        return true;
      }};
  EXPECT_TRUE(load_gamedata_tables(memory.files(), sink));
  // The count comes first, then each table that exists with its place counted from 0 and its
  // lines.
  EXPECT_EQ(calls, "3 0:2 2:4464");

  memory.add("gamedata/allsound.tdf", "[explode] {sound=boom1;} [silent] {}");
  calls.clear();
  SoundCategoryTable categories;
  const SoundCallbacks sounds{&calls, [](void* context) { *static_cast<std::string*>(context) += "clear "; },
                              [](void* context, const char* name, const char* file) {
                                *static_cast<std::string*>(context) += std::string(name) + "=" + file;
                              }};
  EXPECT_TRUE(load_all_sounds(memory.files(), nullptr, sounds, categories));
  // The old sounds are cleared before the first new one is handed on, and a section without a
  // sound key is left out.
  EXPECT_EQ(calls, "clear explode=boom1");

  memory.add("gamedata/translate.tdf", "[Hello] {German=Hallo; French=Salut;} [Bye] {French=Adieu;}");
  LocaleTable table;
  ASSERT_TRUE(load_locale_table(memory.files(), table, "gamedata/translate.tdf", "german"));
  EXPECT_STREQ(locale_translate(table, "Hello"), "Hallo");
  const char* bye = "Bye";
  // Compares the pointers, not the letters: without a translation the caller gets back the very
  // text it passed in.
  EXPECT_EQ(locale_translate(table, bye), bye);
}

}  // namespace zq::data::defs
