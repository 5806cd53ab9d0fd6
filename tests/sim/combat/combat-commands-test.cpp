/*
 * Feeds hand-filled descriptions of a unit and its target to the rules that turn an attack or move
 * command into the name of an order. No match runs: tank and enemy give the base case, with
 * derives variants by changing a few fields, and tables pair them with the expected name. A name
 * that comes back is also looked up through combat_order_kind, since it is useless without an
 * order behind it. The last two tests call the checks for repair and loading directly and probe
 * their limits from both sides.
 */
#include "sim/rules/combat/combat-commands.h"

#include <gtest/gtest.h>

#include "data/legacy-defs.h"
#include "sim/match-runtime/legacy-records.h"

namespace zq::sim::match_runtime {
namespace {

constexpr u8 sea = 50;
constexpr u32 flyer = unit_flag_can_fly, armed = unit_state::armed | unit_state::in_play;

CommandSource tank() {
  return {.can_move = true,
          .can_attack = true,
          .has_movement = true,
          .state_flags = armed,
          .abilities = unit_ability_guard};
}
// Works on a copy, so the base case stays as it was for the next variant. As change is a bare
// function pointer, a lambda given here cannot capture, and its parameter type has to fit the
// overload.
CommandSource with(CommandSource source, void (*change)(CommandSource&)) {
  change(source);
  return source;
}
// Foot and model height are given twice, in whole units and with 16 fraction bits. A variant that
// changes height alone leaves y at 60 units, so a test of a rule that reads y has to change that
// too.
CommandTarget enemy() {
  return {.state_flags = unit_state::in_play | unit_state::on_ground,
          .height = 60,
          .model_height = 20,
          .has_movement = true,
          .health = 100,
          .full_health = 100,
          .lift_size = 2,
          .lift_class = -10000,
          .y = 60 * 65536,
          .model_height_fixed = 20 * 65536};
}
CommandTarget with(CommandTarget target, void (*change)(CommandTarget&)) {
  change(target);
  return target;
}
void in_the_air(CommandTarget& target) {
  // Assigned and not added, because in_air has to replace on_ground.
  target.state_flags = unit_state::in_play | unit_state::in_air;
  target.unit_flags = flyer;
}
void builder(CommandSource& source) { source.abilities |= unit_ability_reclaim | unit_ability_repair; }
void flying_builder(CommandSource& source) { builder(source), source.unit_flags = flyer; }

// Stands for an empty answer in the tables, so that a refusal can be compared and printed like a
// name.
constexpr std::string_view refused = "refused";

TEST(CombatCommands, AttacksSuitUnitAndTarget) {
  const CommandSource fighter = with(tank(), [](CommandSource& s) { s.unit_flags = flyer; });
  const CommandSource bomber = with(fighter, [](CommandSource& s) { s.weapon0_flags = weapon_flag_dropped; });
  const CommandSource gunship = with(fighter, [](CommandSource& s) { s.unit_flags |= unit_flag_hover_attack; });
  const CommandSource flak = with(tank(), [](CommandSource& s) { s.weapon0_flags = weapon_flag_to_air_weapon; });
  const CommandSource tower = with(tank(), [](CommandSource& s) {
    s.has_movement = false;
    s.state_flags |= unit_state::structure;
  });
  const CommandSource bomb = with(tank(), [](CommandSource& s) {
    // The armed bit is missing here, yet the unit may attack: the kamikaze flag makes up for it.
    s.state_flags = unit_state::in_play;
    s.unit_flags = unit_flag_kamikaze;
  });
  const CommandSource ship = with(tank(), [](CommandSource& s) {
    // The torpedo sits in the second weapon, and it alone lets the ship attack the submarine that
    // the plain tank must refuse.
    s.weapon1_flags = weapon_flag_water_weapon;
    s.weapon1_slot_flags = 2;
  });
  const CommandSource hovering = with(tank(), [](CommandSource& s) {
    s.unit_flags = unit_flag_can_hover;
    s.weapon0_flags = weapon_flag_water_weapon;
  });
  const CommandSource surfacing = with(hovering, [](CommandSource& s) { s.surface_fire = true; });
  const CommandTarget land = enemy(), air = with(enemy(), in_the_air);
  const CommandTarget submarine = with(enemy(), [](CommandTarget& t) { t.height = 20; });
  // The top of the target decides. 30 + 20 reaches the sea level of 50 and counts as showing,
  // while 29 + 20 = 49 counts as under water. Torpedoes use the same line from the other side: the
  // hovercraft attacks at 29 and is refused at 30.
  const CommandTarget awash = with(enemy(), [](CommandTarget& t) { t.height = 30; });  // as high as the sea
  const CommandTarget sunk = with(enemy(), [](CommandTarget& t) { t.height = 29; });
  const CommandTarget friendly = with(enemy(), [](CommandTarget& t) { t.allied = true; });
  // A target that is no longer in play is refused. That differs from a null target, which means
  // the ground and gives Suppress.
  const CommandTarget gone = with(enemy(), [](CommandTarget& t) { t.state_flags = 0; });

  const struct {
    const char* what;
    // Temporaries such as tank() that are bound to this reference live as long as the table,
    // because its rows are initialised with braces. The pointer below extends nothing, so the
    // targets have to be named variables.
    const CommandSource& source;
    const CommandTarget* target;
    std::string_view name;
  } cases[] = {
      {"tank", tank(), &land, "Attack_Chase"},
      {"tower", tower, &land, "Attack_NoMove"},
      {"tank on ground", tank(), nullptr, "Suppress"},
      {"tank on friend", tank(), &friendly, "Suppress"},
      {"tank on nothing left", tank(), &gone, refused},
      {"tank on submarine", tank(), &submarine, refused},
      {"tank on what just shows above the water", tank(), &awash, "Attack_Chase"},
      {"tank on what just does not", tank(), &sunk, refused},
      {"ship on submarine", ship, &submarine, "Attack_Chase"},
      {"hovercraft with torpedoes on tank", hovering, &land, refused},
      {"the same on what just shows above the water", hovering, &awash, refused},
      {"the same on what just does not", hovering, &sunk, "Attack_Chase"},
      {"the same where torpedoes fire at the surface", surfacing, &land, "Attack_Chase"},
      {"flak on tank", flak, &land, refused},
      {"flak on aircraft", flak, &air, "Attack_Chase"},
      {"fighter on tank", fighter, &land, "AirToGround"},
      {"fighter on aircraft", fighter, &air, "AirToAir"},
      {"gunship on tank", gunship, &land, "AirToGroundHover"},
      {"bomber on tank", bomber, &land, "AirStrike"},
      {"bomber on aircraft", bomber, &air, refused},
      {"bomber on ground", bomber, nullptr, "AirStrike"},
      {"crawling bomb", bomb, &land, "Attack_Kamikaze"},
      {"unarmed", CommandSource{}, &land, refused},
  };
  for (const auto& c : cases) {
    const auto name = resolve_combat_command(OrderCommand::attack, c.source, c.target, sea);
    EXPECT_EQ(name.value_or(refused), c.name) << c.what;
    EXPECT_TRUE(!name || combat_order_kind(*name) != 0) << c.what;
  }
}

TEST(CombatCommands, MovesSuitUnitAndTarget) {
  // The two differ just in the flyer flag, which turns the names for the same work into their
  // VTOL_ forms.
  const CommandSource engineer = with(tank(), builder), crane = with(tank(), flying_builder);
  const CommandSource fighter = with(tank(), [](CommandSource& s) { s.unit_flags = flyer; });
  // can_move stays true. It is the missing movement that turns the command into QMove.
  const CommandSource factory = with(tank(), [](CommandSource& s) { s.has_movement = false; });
  const CommandSource transport = with(tank(), [](CommandSource& s) {
    s.abilities |= unit_ability_load;
    // The friend has lift_size 2 and just fits. The ship differs from it in lift_class alone, 12
    // against -10000, and is followed instead of picked up.
    s.transport_capacity = s.transport_size = 2;
  });
  const CommandTarget friendly = with(enemy(), [](CommandTarget& t) { t.allied = true; });
  // The frame has the same 5 health as the damaged unit, but what remains to be built decides, and
  // the engineer gets HelpBuild instead of RepairUnit.
  const CommandTarget frame = with(friendly, [](CommandTarget& t) { t.health = 5, t.build_remaining = 0.9f; });
  const CommandTarget damaged = with(friendly, [](CommandTarget& t) { t.health = 5; });
  // An air base means a landing for aircraft only. To a tank it is a friend to follow like others.
  const CommandTarget pad = with(friendly, [](CommandTarget& t) { t.unit_flags = unit_flag_air_base; });
  const CommandTarget foe = enemy(), ship = with(friendly, [](CommandTarget&t) { t.lift_class = 12; });

  const struct {
    const char* what;
    const CommandSource& source;
    const CommandTarget* target;
    std::string_view name;
  } cases[] = {
      {"tank", tank(), nullptr, "Move_Ground"},
      {"aircraft", fighter, nullptr, "VTOL_Move"},
      {"factory", factory, nullptr, "QMove"},
      {"tank to friend", tank(), &friendly, "Follow_Ground"},
      {"tank to enemy", tank(), &foe, "Move_Ground"},
      {"engineer to frame", engineer, &frame, "HelpBuild"},
      {"engineer to damaged", engineer, &damaged, "RepairUnit"},
      {"engineer to enemy", engineer, &foe, "ReclaimUnit"},
      {"crane to frame", crane, &frame, "VTOL_HelpBuild"},
      {"crane to enemy", crane, &foe, "VTOL_ReclaimUnit"},
      {"aircraft to pad", fighter, &pad, "VTOL_Landing"},
      {"tank to pad", tank(), &pad, "Follow_Ground"},
      {"transport to friend", transport, &friendly, "Ground_Pickup"},
      {"transport to ship", transport, &ship, "Follow_Ground"},
  };
  for (const auto& c : cases) {
    const auto name = resolve_combat_command(OrderCommand::move, c.source, c.target, sea);
    EXPECT_EQ(name.value_or(refused), c.name) << c.what;
    EXPECT_TRUE(!name || combat_order_kind(*name) != 0) << c.what;
  }
}

TEST(CombatCommands, BuildersReachAsDeepAsTheyWade) {
  // A builder on the ground reaches as far below the surface as its waterline of 10. The target's
  // top must be at 50 - 10 = 40 or higher, so a foot at 20 passes and 19 fails. A flyer gets no
  // such allowance and needs the top at 50, thus a foot at 30, unless it is amphibious as well:
  // then even a foot at 0 will do.
  const struct {
    const char* what;
    u32 flags;
    i16 height;  // of the foot of a unit 20 high
    bool repairs;
  } cases[] = {{"wading", 0, 20, true},
               {"too deep to wade", 0, 19, false},
               {"flying", flyer, 30, true},
               {"flying above a submarine", flyer, 29, false},
               {"diving", flyer | unit_flag_amphibious, 0, true}};
  for (const auto& c : cases) {
    const RepairEligibility repair{.unit_flags = c.flags,
                                   .abilities = unit_ability_reclaim,
                                   .waterline = 10,
                                   .health = 5,
                                   .full_health = 100,
                                   .layer = unit_state::on_ground,
                                   .height = c.height,
                                   .model_height = 20,
                                   .sea_level = sea};
    EXPECT_EQ(can_repair_target(repair), c.repairs) << c.what;
  }
}

TEST(CombatCommands, TransportsTakeWhatFits) {
  // Several values sit right at their limits: one of two places is taken, the size of 3 meets a
  // unit of 3, and the top lies at 30 + 20 units plus the smallest fraction, barely above the sea
  // at 50.
  const LoadEligibility fits{.abilities = unit_ability_load,
                             .transport_capacity = 2,
                             .transport_size = 3,
                             .loaded = 1,
                             .has_movement = true,
                             .layer = unit_state::on_ground,
                             .lift_size = 3,
                             .lift_class = -1,
                             .y = 30 * 65536 + 1,
                             .model_height_fixed = 20 * 65536,
                             .sea_level = sea};
  EXPECT_TRUE(can_load_target(fits));
  // Each row pushes one field of a fresh copy past its limit, so a refusal has a single cause.
  // Taking 1 from y leaves the top exactly level with the sea, which is not enough here, and a
  // lift_class of 0 already counts as a ship.
  const struct {
    const char* what;
    void (*change)(LoadEligibility&);
  } cases[] = {{"full", [](auto& l) { l.loaded = 2; }},
               {"too large", [](auto& l) { l.lift_size = 4; }},
               {"a ship", [](auto& l) { l.lift_class = 0; }},
               {"not above the water", [](auto& l) { --l.y; }},
               {"a building site", [](auto& l) { l.build_remaining = 0.1f; }}};
  for (const auto& c : cases) {
    LoadEligibility load = fits;
    c.change(load);
    EXPECT_FALSE(can_load_target(load)) << c.what;
  }
}

}  // namespace
}  // namespace zq::sim::match_runtime
