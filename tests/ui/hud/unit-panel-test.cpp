// What the bottom bar tells of units: everything of one's own, and less of others.
#include "ui/hud/unit-panel.h"

#include <gtest/gtest.h>

#include <cstring>

#include "ui/hud/readouts.h"

using namespace zq;
using namespace zq::ui::hud;

namespace {

// Stands in for the translation, so that the tests can compare with the English texts.
std::string as_it_is(const std::string& text) { return text; }

// A small world that owns its units and definitions. The world and the host point into this very
// object, so it must stay where it was made: a copy would still refer to the arrays of the first.
struct PanelWorld {
  World world;
  Unit units[4];
  UnitDef definitions[3];
  bool visible = true;
  UnitPanelHost host;

  PanelWorld() {
    world.units = units;
    world.unit_count = 4;
    world.unit_defs = definitions;
    // The third definition exists but isn't counted yet; the test that uses it raises the count to
    // 3.
    world.unit_def_count = 2;
    std::strcpy(definitions[1].unit_name, "ARMFLEA");
    std::strcpy(definitions[1].name, "Flea");
    definitions[1].max_damage = 100;
    for (u16 i = 1; i < 4; ++i) {
      units[i].index = i;
      units[i].type_index = 1;
      units[i].def_index = 2;
      // Unit 1 belongs to player 0, unit 2 to player 1 and unit 3 to player 2. Slot 0 stays
      // unused, as index 0 means no unit.
      units[i].player_id = static_cast<u8>(i - 1);
      units[i].state_flags = unit_state::in_play | unit_state::armed;
      units[i].kill_count = 6;
    }
    host.user = this;
    // Asks the object at each call, so a test can change visible after the host is set up.
    host.visible = [](void* user, const Unit&) { return static_cast<PanelWorld*>(user)->visible; };
    // Every unit has an order aimed at unit 2, which is what the panel should show as the target.
    host.order = [](void*, const Unit&) { return UnitPanelOrder{0, {2}, 0}; };
    host.translate = as_it_is;
  }
};

}  // namespace

TEST(UnitPanel, TellsAllOfOnesOwnUnitsAndLittleOfOthers) {
  PanelWorld w;
  const auto own = unit_panel_snapshot(w.world, 1, w.host);
  EXPECT_EQ(own.name, "Flea");
  EXPECT_TRUE(own.details && own.shows_damage);
  EXPECT_EQ(own.kills, "6 kills - Veteran");
  EXPECT_EQ(own.target, &w.units[2]);

  const auto stranger = unit_panel_snapshot(w.world, 2, w.host);
  EXPECT_EQ(stranger.name, "Flea");
  EXPECT_FALSE(stranger.details);
  EXPECT_TRUE(stranger.shows_damage);
  // The flag belongs to the kind and not to one unit, so it is set in the definition that all
  // three units share.
  w.definitions[1].unit_flags = unit_flag_hide_damage;
  EXPECT_FALSE(unit_panel_snapshot(w.world, 2, w.host).shows_damage);

  w.host.shows_allies = true;
  // Unit 3 belongs to player 2, who is now allied with player 0. Unit 2 belongs to player 1 and
  // keeps its secrets, though showing allies is switched on.
  w.world.players[2].allies[0] = 1;
  EXPECT_TRUE(unit_panel_snapshot(w.world, 3, w.host).details) << "allies hide nothing";
  EXPECT_FALSE(unit_panel_snapshot(w.world, 2, w.host).details);
}

TEST(UnitPanel, DoesNotNameWhatOnlyRadarSees) {
  PanelWorld w;
  w.visible = false;
  EXPECT_EQ(unit_panel_snapshot(w.world, 2, w.host).name, "R: Unidentified object");
  // The same unseen unit changes its letter from R to S once sonar has it, but still gets no name.
  w.units[2].state_flags |= unit_state::on_sonar;
  EXPECT_EQ(unit_panel_snapshot(w.world, 2, w.host).name, "S: Unidentified object");
  // Neither index 0 nor one past the four units gives a unit, so the caller must look at unit
  // before using the rest.
  EXPECT_FALSE(unit_panel_snapshot(w.world, 0, w.host).unit);
  EXPECT_FALSE(unit_panel_snapshot(w.world, 9, w.host).unit);
}

TEST(UnitTexts, CountKills) {
  const struct {
    u16 kills;
    const char* text;
  } cases[] = {{1, "1 kill"}, {4, "4 kills"}, {5, "5 kills - Veteran"}};
  for (const auto& c : cases) EXPECT_EQ(kill_count_text(c.kills, as_it_is), c.text);
  // This form, with a level given, keeps the plural even for one kill.
  EXPECT_EQ(kill_count_text(1, 2u, as_it_is), "1 kills - Vet2");
  // The level is the number of thresholds reached: 4 reaches none, 10 reaches 5 and 10 itself, and
  // 25 reaches all three.
  const i32 thresholds[] = {5, 10, 20};
  for (const auto& [kills, level] : {std::pair{4, 0u}, {10, 2u}, {25, 3u}})
    EXPECT_EQ(veterancy_label_level(thresholds, static_cast<u16>(kills)), level) << kills;
}

TEST(UnitTexts, MeasureMovement) {
  UnitDef unit;
  unit.max_velocity = 65'536;
  EXPECT_EQ(unit_properties(unit, 30, as_it_is)[5].value, "N/A") << "a building";
  unit.bmcode = 1;
  // A full turn is 65536, so this is about one degree per tick, or 30 in a second of 30 ticks. The
  // division leaves 182, slightly less than a degree, and the text must round to 30 and not cut to
  // 29.
  unit.turn_rate = 65'536 / 360;
  const auto properties = unit_properties(unit, 30, as_it_is);
  EXPECT_EQ(properties[5].value, "12.0 m/s");
  EXPECT_EQ(properties[7].value, "30 deg/s");
}

TEST(Readouts, CountASelectionByKinds) {
  PanelWorld w;
  w.world.unit_def_count = 3;
  std::strcpy(w.definitions[2].name, "Tower");
  w.units[1].type_index = 2;
  const struct {
    std::vector<u16> units;
    // Unit 1 is a Tower and is selected first, yet the Fleas are named first. In the last case 99
    // is no unit and is passed over, which leaves one Flea and so no count before its name.
    const char *name, *description;
  } cases[] = {{{1, 2, 3}, "3 units selected", "2 x Flea, 1 x Tower"}, {{2, 3}, "2 x Flea", ""}, {{2, 99}, "Flea", ""}};
  for (const auto& c : cases) {
    const auto readout = selection_readout(w.world, c.units, as_it_is);
    ASSERT_TRUE(readout) << c.name;
    EXPECT_EQ(readout->name, c.name);
    EXPECT_EQ(readout->description, c.description);
  }
  EXPECT_FALSE(selection_readout(w.world, {}, as_it_is));
}

TEST(Readouts, TellCostsOfButtonsAndWorthOfFeatures) {
  PanelWorld w;
  w.definitions[1].build_cost_metal = 14.9f;
  w.definitions[1].build_cost_energy = 250;
  // The button's name is found whatever its case, and 14.9 metal is cut to 14.
  EXPECT_EQ(build_button_readout(w.world, "armflea").value().name, "Flea  M:14 E:250");
  std::strcpy(w.definitions[1].unit_name, "CORBUILD");
  EXPECT_FALSE(build_button_readout(w.world, "CORBUILD")) << "that is a tab";

  FeatureDef tree;
  std::strcpy(tree.name, "tree01");
  std::strcpy(tree.description, "Tree");
  tree.energy = 50;
  EXPECT_EQ(feature_readout(tree, false, as_it_is).value().name, "Tree  E:50");
  tree.flags = feature_flag_no_display_info | feature_flag_indestructible;
  EXPECT_FALSE(feature_readout(tree, false, as_it_is));
  // With true as the second argument even a feature that hides itself is told, by its internal
  // name and without any worth.
  EXPECT_EQ(feature_readout(tree, true, as_it_is).value().name, "tree01");
}
