// The recorded battles go as they went when they were recorded.
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <fstream>
#include <iostream>
#include <sstream>

#include "data/mission-types.h"
#include "data/persist/bank.h"
#include "sim/battles/battles.h"
#include "sim/battles/bodies.h"
#include "sim/battles/fights.h"
#include "sim/battles/recording.h"
#include "sim/match-runtime/contest.h"
#include "sim/match-runtime/land/land.h"
#include "sim/saved-scene.h"
#include "sim/small-game.h"
#include "support/places.h"

namespace zq::test {
namespace {

std::filesystem::path file_of(const Battle& battle) {
  return source_folder() / "tests/sim/battles/recorded" / (std::string(battle.name) + ".txt");
}

// A file that cannot be opened reads as empty text, so a battle without a recording shows up as a
// difference and not as an error.
std::string read(const std::filesystem::path& file) {
  std::ostringstream text;
  text << std::ifstream(file).rdbuf();
  return text.str();
}

// Plays a battle from start to end in a fresh field. The fight acts first, then the match takes
// its step, then the outcome is sampled; recordings hold only for this order.
std::string play(const Battle& battle) {
  Field field(battle);
  Recording recording;
  for (u32 tick = 0; tick < battle.ticks; ++tick) {
    battle.fight(field, tick);
    // Noted between the fight and the step, so that what the fight has just brought in counts even
    // if the step does away with it.
    recording.note_use(field.match);
    field.tick();
    recording.sample(field.match, field.view, field.told);
  }
  return recording.text();
}

struct RecordedBattles : testing::TestWithParam<Battle> {};

TEST_P(RecordedBattles, GoAsTheyWent) {
  const Battle& battle = GetParam();
  const std::string played = play(battle);
  const std::string recorded = read(file_of(battle)), difference = first_difference(recorded, played);
  // With the variable set the test checks nothing and writes the recording instead.
  if (!std::getenv("ZQ_RECORD_BATTLES")) {
    EXPECT_EQ(difference, "") << "The match has changed. If that is meant, ./test --record-battles keeps it.";
  } else if (played != recorded) {
    // Written only when the text differs, so unchanged recordings are left alone. The difference
    // may be empty all the same, when only the lists of what was used have changed.
    std::ofstream(file_of(battle)) << played;
    std::cout << battle.name << " has changed: " << (difference.empty() ? "what it uses" : difference) << "\n";
  }
}

// What the program tells a match before it loads.
void set_up_as(const sim::match_runtime::Match& from, sim::match_runtime::Match& to) {
  // Copies settings that load_into is not relied on to bring back, so it has to run before
  // loading. A new setting of this sort must be added here, or the loaded battle goes on under
  // other rules.
  const World& before = from.world;
  World& now = to.world;
  std::ranges::copy(before.setups, now.setups);
  std::ranges::copy(before.sides, now.sides);
  now.side_count = before.side_count;
  now.commander_rule = before.commander_rule;
  now.sight_rules = before.sight_rules;
  now.water_damage_on = before.water_damage_on;
  now.water_damage = before.water_damage;
  to.land->lava_world = from.land->lava_world;
  to.contest->outcome_settings = from.contest->outcome_settings;
}

// A field of its own that goes on where the other stands.
std::unique_ptr<Field> saved_and_loaded(const Battle& battle, const Field& from) {
  data::persist::Bank bank;
  EXPECT_EQ(data::persist::save_write_match(from.match, bank), 0u);
  data::persist::save_write_meteor(bank, from.meteors);
  data::persist::save_write_rule_states(bank, from.match);
  // Saving and loading the goals must name the same kind of game, so it is worked out once and
  // used for both.
  const auto kind = from.match.contest->outcome_settings.campaign ? sim::scenario::GameKind::campaign
                                                                  : sim::scenario::GameKind::skirmish;
  EXPECT_TRUE(save_conditions(from.match.contest->scenario, bank, kind));
  auto to = std::make_unique<Field>(battle, true);
  set_up_as(from.match, to->match);
  EXPECT_EQ(load_into(to->match, bank, from.match.world), 0u);
  // Copied whole first, then the saved part is read over it; the other way round the copy would
  // cover up what was loaded.
  to->meteors = from.meteors;  // what the map says of them is not saved
  data::persist::save_read_meteor(bank, to->meteors);
  data::persist::save_read_rule_states(bank, to->match);
  EXPECT_TRUE(load_conditions(to->match.contest->scenario, bank, kind));
  // The fight finds its units by these numbers, so loading has to leave each unit at its old
  // number.
  to->named = from.named;
  return to;
}

// In the short form every now and then from beginning to end, else at every tick.
TEST_P(RecordedBattles, GoOnAfterSavingAndLoading) {
  // Swaps the field for a saved and loaded one again and again while the battle goes on, then
  // compares it with the recording of the unbroken battle. An outdated recording therefore fails
  // here as well.
  const Battle& battle = GetParam();
  if (has_bodies(battle)) GTEST_SKIP() << "Bodies with mass are not saved.";
  if (battle.fight == fight_from_afar) GTEST_SKIP() << "Where mirrors go is told anew by their machine.";
  constexpr u32 times = 20;
  // About twenty swaps in the short form: 1000 ticks give a pause of 50. Battles shorter than
  // twenty ticks would give 0, by which the loop could not divide, hence at least 1.
  const u32 pause = std::getenv("ZQ_FULL_LENGTH") ? 1 : std::max(battle.ticks / times, 1u);
  auto field = std::make_unique<Field>(battle);
  Recording played;
  for (u32 tick = 0; tick < battle.ticks; ++tick) {
    // With a pause of 50 the swap comes at ticks 49, 99 and so on, before the fight acts. The new
    // field is complete before the assignment lets go of the old one that it was made from.
    if (tick % pause == pause - 1) field = saved_and_loaded(battle, *field);
    battle.fight(*field, tick);
    field->tick();
    // Takes only the parts that a saved game keeps, as the others may rightly differ after
    // loading.
    played.sample_saved_parts(field->match);
  }
  EXPECT_EQ(played.first_difference_of_parts(read(file_of(battle))), "");
}

// Reads the recordings and plays nothing, so it speaks for the battles as last recorded. Each
// unit, weapon and order of the small game has to turn up in at least one of them.
TEST(RecordedBattle, TogetherTheyUseTheWholeGame) {
  std::set<std::string> units, weapons, orders;
  for (const Battle& battle : battles()) {
    const std::string recorded = read(file_of(battle));
    units.merge(used_in(recorded, "units"));
    weapons.merge(used_in(recorded, "weapons"));
    orders.merge(used_in(recorded, "orders"));
  }
  const AllDefinitions& all = small_game().definitions;
  // Place 0 holds no unit, just as the first registered order name is left out below.
  for (u32 i = 1; i < all.units.count; ++i) {
    const UnitDef& unit = all.units.records[i];
    EXPECT_TRUE(units.contains(unit.unit_name)) << unit.unit_name;
    for (const u32 weapon : unit.weapon) {
      if (weapon <= 1) continue;  // none
      // A unit's weapon number is one higher than its slot: weapon 5 is found in slot 4.
      const char* const fired = all.weapons.slots[weapon - 1].def.name;
      EXPECT_TRUE(weapons.contains(fired)) << fired;
    }
  }
  for (const std::string_view order : data::mission_types::registered_names().subspan(1))
    EXPECT_TRUE(orders.contains(std::string(order))) << order;
}

// Asks battles() twice, so both calls must give the same container. Each battle's name becomes
// part of a test name and so has to be unique and made of letters, digits and underscores.
INSTANTIATE_TEST_SUITE_P(All, RecordedBattles, testing::ValuesIn(battles().begin(), battles().end()),
                         [](const auto& info) { return std::string(info.param.name); });

}  // namespace
}  // namespace zq::test
