/*
 * Checks how a unit picks a target by itself, how sighted units are gathered, which orders an
 * attack turns into and how unit types are scored. The rule under test calls back into a scripted
 * host, which answers from plain fields and notes what it was asked. Random numbers come from a
 * prepared list, and the bounds asked for are recorded, so a test fixes both the choices and the
 * order of draws. The answers therefore have to stand in the order in which the rule draws them.
 */
#include <gtest/gtest.h>

#include "data/definitions/categories.h"
#include "data/definitions/unit-definitions.h"
#include "sim/combat-world.h"
#include "sim/rules/combat/combat-state.h"

namespace zq::sim::combat_state {
namespace {

using test::ScriptedRandom;

// Offers its targets whatever radius is asked for, so distance acts on scores here and not on who
// is gathered. The span handed out looks into targets, which must not grow while a search runs.
struct FieldHost final : TargetSearchHost {
  u32 search_radius(const TargetSource&, const TargetSearchRequest&) override { return 500; }
  std::span<const TargetUnit> gather_nearby(u8, const FixedVec3&, u32) override { return targets; }
  u32 random_bounded(u32 bound) override { return random.draw(bound); }
  bool weapon_can_reach(const TargetUnit&, const TargetUnit& target, u32) override {
    asked.push_back(target.index);
    return target.index != far;
  }
  bool global_target_override() override { return shoot_all; }

  std::vector<TargetUnit> targets;
  ScriptedRandom random;
  std::vector<u32> asked;
  u32 far = 0;
  bool shoot_all = false;
};

// The index doubles as the type, so a category mask with bit 2 set means target 2. Indices start
// at 1, as 0 is the answer for no target.
TargetUnit target(u32 index, i32 x, u8 type_flags = 0x80) {
  return {.index = index,
          .x = x * whole,
          .state_flags = unit_state::in_play,
          .type_index = static_cast<u16>(index),
          .type_flags_high = type_flags};
}

// source points at the categories of the same object, so a Hunter has to stay where it was made: a
// copy would still read the masks of the first.
struct Hunter {
  Hunter() {
    source.categories = &categories;
    source.owner_present = true;
    source.owner_controller = 1;
  }
  data::unit_definitions::UnitTargetCategoryMasks categories;
  TargetSource source;
};

TEST(Targets, AreDrawnAndTheLowestScoreWins) {
  Hunter hunter;
  FieldHost field;
  field.targets = {target(1, 10), target(2, 20), target(3, 30)};
  // Picks the second of three, scores it 50; then the first of the two left, and so on.
  field.random.answers = {1, 50, 0, 60, 40};
  // The bounds show the steps: a place among 3, a score below 20 squared, a place among 2, a score
  // below 10 squared. The last one left needs no draw for its place and scores below 30 squared.
  // Scores of 50, 60 and 40 let target 3 win although it stands farthest away.
  EXPECT_EQ(select_automatic_target(hunter.source, {}, field), 3u);
  EXPECT_EQ(field.random.bounds, (std::vector<u32>{3, 400, 2, 100, 900}));
}

TEST(Targets, UnfitOnesAreLeftOut) {
  const struct {
    const char* what;
    void (*change)(Hunter&, FieldHost&);
    u32 chosen;
  } cases[] = {
      {"fit", [](Hunter&, FieldHost&) {}, 1},
      {"dying", [](Hunter&, FieldHost& f) { f.targets[0].state_flags |= unit_state::dying; }, 0},
      {"out of reach", [](Hunter&, FieldHost& f) { f.far = 1; }, 0},
      {"out of reach of a flying bomb",
       [](Hunter& h, FieldHost& f) { f.far = 1, h.source.unit_flags = unit_flag_kamikaze; }, 1},
      {"not to be shot at", [](Hunter&, FieldHost& f) { f.targets[0].type_flags_high = 0; }, 0},
      {"but by computers",
       [](Hunter& h, FieldHost& f) { f.targets[0].type_flags_high = 0, h.source.owner_controller = 2; }, 1},
      {"but by all", [](Hunter&, FieldHost& f) { f.targets[0].type_flags_high = 0, f.shoot_all = true; }, 1},
      {"paralysed for a paralyzer",
       [](Hunter& h, FieldHost& f) { f.targets[0].activation = 16, h.source.slot_flags[0] = 0x80; }, 0},
  };
  for (const auto& c : cases) {
    Hunter hunter;
    FieldHost field;
    field.targets = {target(1, 10)};
    c.change(hunter, field);
    EXPECT_EQ(select_automatic_target(hunter.source, {}, field), c.chosen) << c.what;
  }
}

TEST(Targets, BadOnesAreALastResort) {
  u32 type_2 = 1 << 2;
  const data::defs::CategoryMask second_type{{&type_2, 1}};
  Hunter hunter;
  hunter.categories.bad_targets[0] = data::unit_definitions::UnitCategoryMask(&second_type);
  FieldHost field;
  field.targets = {target(1, 50), target(2, 10)};
  // Target 1 scores 2000 and target 2 only 1, yet target 1 wins: being of a bad type outweighs the
  // lower score.
  field.random.answers = {0, 2000, 1};
  EXPECT_EQ(select_automatic_target(hunter.source, {}, field), 1u);
  field.targets = {target(2, 10)};
  EXPECT_EQ(select_automatic_target(hunter.source, {}, field), 2u);
  hunter.categories.no_chase = hunter.categories.bad_targets[0];
  EXPECT_EQ(select_automatic_target(hunter.source, {}, field), 0u);
  EXPECT_EQ(select_automatic_target(hunter.source, {.ignore_no_chase = true}, field), 2u);
}

TEST(Targets, FiftyAreLookedAt) {
  Hunter hunter;
  FieldHost field;
  // Target 1 is taken first and 80 moves into its place, then come 80, 79 and so on down to 32,
  // which makes fifty. Unfit targets use up looks too, so 60 is found and 21 is not.
  for (u32 i = 1; i <= 80; ++i) field.targets.push_back(target(i, 10, 0));
  field.targets[59].type_flags_high = 0x80;
  EXPECT_EQ(select_automatic_target(hunter.source, {}, field), 60u);  // draws of 0 take the first, then the last ones
  field.targets[59].type_flags_high = 0;
  field.targets[20].type_flags_high = 0x80;
  EXPECT_EQ(select_automatic_target(hunter.source, {}, field), 0u);
}

TEST(Targets, AreNeverDrawnTwice) {
  Hunter hunter;
  FieldHost field;
  std::vector<u32> left;
  for (u32 i = 1; i <= 60; ++i) {
    field.targets.push_back(target(i, 0));  // at no distance: scores draw nothing
    left.push_back(i);
  }
  u32 seed = 7;
  std::vector<u32> drawn;
  for (u32 round = 0; round < 50; ++round) {
    seed = seed * 1103515245 + 12345;
    const u32 place = (seed >> 16) % static_cast<u32>(left.size());
    field.random.answers.push_back(place);
    drawn.push_back(left[place]);
    // The last entry fills the gap, just as the search is expected to remove what it drew; another
    // way of removing would change the order in asked.
    left[place] = left.back();
    left.pop_back();
  }
  select_automatic_target(hunter.source, {}, field);
  EXPECT_EQ(field.asked, drawn);
}

// resolve hands out the address of the one found, which the next call overwrites, so a result has
// to be copied before another unit is resolved.
struct Contacts final : IntelligenceHost {
  bool unit_active(u32 unit) override { return unit != 2; }
  const TargetUnit* resolve(u32 unit) override { return &(found = target(unit, static_cast<i32>(unit) * 10)); }
  TargetUnit found;
};

TEST(Targets, ContactsCountWhenNothingIsSighted) {
  Contacts host;
  std::vector<TargetUnit> out;
  const u16 sighted[] = {1, 2, 5}, contacts[] = {4, 3};
  // Unit 2 is inactive and drops out, while unit 5 stands at exactly 50 and still counts. The
  // contacts are in range too but are left alone, since something was sighted.
  gather_sightings(sighted, contacts, true, {}, 50, host, out);
  ASSERT_EQ(out.size(), 2u);
  EXPECT_EQ(out[1].index, 5u);
  out.clear();
  gather_sightings({}, contacts, false, {}, 50, host, out);
  EXPECT_TRUE(out.empty());
  // An inactive sighting counts as none, so the contacts are used: unit 4 at 40 is beyond 39, unit
  // 3 at 30 remains.
  gather_sightings(std::span(sighted).subspan(1, 1), contacts, true, {}, 39, host, out);
  ASSERT_EQ(out.size(), 1u);
  EXPECT_EQ(out[0].index, 3u);
}

struct OrderBook final : AttackHost {
  u8 resolve_order(OrderCommand command, const AttackSource&, const TargetUnit*, const FixedVec3*) override {
    return static_cast<u8>(command);
  }
  bool commit_orders(const AttackSource&, std::span<const AttackOrderRequest> given) override {
    orders.assign(given.begin(), given.end());
    return true;
  }
  std::vector<AttackOrderRequest> orders;
};

TEST(Targets, AttacksRespectStandingOrders) {
  const struct {
    const char* what;
    u32 move, fire;
    bool forced;
    u32 orders;
  } cases[] = {
      {"hold position", 0, 2, false, 0}, {"hold fire", 2, 0, false, 0}, {"manoeuvre", 1, 2, false, 2},
      {"roam", 2, 2, false, 1},          {"forced", 1, 0, true, 1},
  };
  for (const auto& c : cases) {
    // Both standing orders are packed into state_flags, each at its own shift. Only the
    // manoeuvring unit gets two orders, and the last of them carries the leash.
    const AttackSource source{
        .unit = 5,
        .state_flags = c.move << unit_state::move_order_shift | c.fire << unit_state::fire_order_shift,
        .position = {1, 2, 3},
        .leash = 640,
        .anchor_x = 7};
    OrderBook book;
    EXPECT_EQ(issue_attack_order(source, target(9, 0), c.forced, book), c.orders != 0) << c.what;
    ASSERT_EQ(book.orders.size(), c.orders) << c.what;
    if (c.orders == 0) continue;
    EXPECT_EQ(book.orders.back().target.index, 9u) << c.what;
    EXPECT_EQ(book.orders.back().leash, c.orders == 2 ? 640 : 0) << c.what;
  }
  OrderBook book;
  // A unit is refused as its own target even when the attack is forced.
  EXPECT_FALSE(issue_attack_order({.unit = {9}}, target(9, 0), true, book));
}

TEST(Strategy, TypesAreWorthWhatTheyDo) {
  StrategicRefreshContext context{.reference_count = 100, .player_count = 10, .wind_limit = 3000, .wind_strength = 1};
  StrategicType tank{.abilities = unit_ability_attack,
                     .special = -10000,
                     .build_cost_energy = 500,
                     .build_cost_metal = 100,
                     .weapons = {{1, 80, 300}}};
  StrategicType mill{.special = -10000, .build_cost_energy = 1000, .build_cost_metal = 50, .wind_generator = 30};
  StrategicRefreshState state;
  state.counts = {0, 2, 3};
  // The array holds copies, so later changes to tank do not reach it; the loop below builds a new
  // array for each depth.
  const StrategicType types[] = {{}, tank, mill};
  strategic_refresh(state, types, context);
  EXPECT_EQ(state.classes[1], 11 + 10 + 3);  // threat 11 + 3 + 2 + 5, worth 1 + 1 + 1
  EXPECT_EQ(state.scores[1].attack, 21);     // 71 - 50
  EXPECT_EQ(state.scores[2].attack, 51);     // 51 + 50 - 50
  EXPECT_EQ(state.scores[2].cost, 100);      // makes 30 energy
  context.wind_limit = 2000;
  strategic_refresh(state, types, context);
  EXPECT_EQ(state.scores[2].attack, 0);
  // Ships count three times as much, from the shallowest on.
  for (const auto& [depth, attack] : {std::pair{-1, 21}, {0, 63}}) {
    tank.special = static_cast<i16>(depth);
    strategic_refresh(state, std::array{StrategicType{}, tank}, context);
    EXPECT_EQ(state.scores[1].attack, attack) << depth;
  }
}

}  // namespace
}  // namespace zq::sim::combat_state
