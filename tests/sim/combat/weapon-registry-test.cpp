/*
 * Checks that weapons are found by name, that damage can differ by target and that a unit's three
 * slots are bound and set up. Definitions are installed by id and looked up by name or id. Binding
 * comes first and tells whether there is a weapon; initializing the bound slots then fills in
 * flags and muzzle offsets.
 */
#include <gtest/gtest.h>

#include <cstring>

#include "data/definitions/weapons.h"
#include "data/legacy-defs.h"
#include "sim/rules/combat/combat-state.h"

namespace zq::sim::combat_state {
namespace {

// The name together with its terminating null has to fit the array in the record, as strcpy does
// not check the length.
WeaponDef weapon(const char* name, u8 id, u16 damage, u16 reload) {
  WeaponDef result;
  std::strcpy(result.name, name);
  result.weapon_id = id;
  result.default_damage = damage;
  result.reload_ticks = reload;
  return result;
}

WeaponRegistry registry() {
  WeaponRegistry result;
  result.install(weapon("CANNON", 4, 50, 45), {});
  result.install(weapon("Laser", 9, 20, 10), {});
  return result;
}

TEST(WeaponRegistry, FindsNamesInEitherCase) {
  const WeaponRegistry weapons = registry();
  ASSERT_TRUE(weapons.find("cannon"));
  EXPECT_EQ(weapons.find("cannon")->id, 4);
  EXPECT_EQ(weapons.find("LASER")->id, 9);
  EXPECT_FALSE(weapons.find("LASER2"));
  EXPECT_FALSE(weapons.find(""));
}

TEST(WeaponRegistry, FindsNamesThatAreLongerThanARecordHolds) {
  WeaponRegistry weapons;
  // These are 31 characters, and the longer name sought below still has to find them.
  weapons.install(weapon("HAMMERHEAD_SECONDARY_PLASMA_CAN", 4, 50, 45), {});
  EXPECT_TRUE(weapons.find("HAMMERHEAD_SECONDARY_PLASMA_CANNON"));
}

TEST(WeaponRegistry, DamageDependsOnTheTarget) {
  WeaponRegistry weapons = registry();
  weapons.install_damage_override(4, "ArmPW", 7);
  weapons.install_damage_override(4, "CORAK", 8);
  weapons.install_damage_override(4, "ARMPW", 9);  // replaces the first
  const WeaponDefinition& cannon = weapons.definition(4);
  EXPECT_EQ(cannon.damage_overrides.size(), 2u);
  EXPECT_EQ(damage_against(cannon, "armpw"), 9);
  EXPECT_EQ(damage_against(cannon, "CORAK"), 8);
  // Names are compared whole: CORAK is only the beginning of this one, so the default damage of 50
  // applies.
  EXPECT_EQ(damage_against(cannon, "CORAKX"), 50);
}

TEST(WeaponRegistry, DefinitionsStayWhereSlotsPointAtThem) {
  WeaponRegistry weapons = registry();
  const WeaponDefinition* before = weapons.find("CANNON");
  WeaponRegistry other;
  other.install(weapon("CANNON", 4, 99, 1), {});
  // Assignment has to write into the definitions already there, since a pointer taken before must
  // then show the new damage of 99.
  weapons = other;
  EXPECT_EQ(weapons.find("CANNON"), before);
  EXPECT_EQ(before->default_damage, 99);
  EXPECT_FALSE(weapons.find("Laser"));
}

TEST(WeaponRegistry, SlotsTakeTheirWeapons) {
  const WeaponRegistry weapons = registry();
  BoundWeapons unarmed = bind_unit_weapons(weapons, {"", "NOSUCH", ""});
  EXPECT_FALSE(unarmed.has_weapon);
  initialize_weapon_slots(unarmed.weapons, {});
  EXPECT_EQ(unarmed.weapons.slots[0].flags, 16);
  EXPECT_EQ(unarmed.weapons.slots[1].flags, 20);
  EXPECT_EQ(unarmed.weapons.slots[2].flags, 24);

  BoundWeapons armed = bind_unit_weapons(weapons, {"Laser", "", "CANNON"});
  EXPECT_TRUE(armed.has_weapon);
  armed.weapons.slots[0].flags = 0xFF;
  // The answer follows the CANNON's 45 ticks, not the Laser's 10 nor their sum of 55; at 30 ticks
  // a second that is 1500 milliseconds.
  EXPECT_EQ(initialize_weapon_slots(armed.weapons, {{{8, 0}, {0, 0}, {0, 8}}}), 1500);  // 45 ticks
  // The upper three bits survive from 0xFF and the lower five are written anew: 16 for the first
  // slot, as in the unarmed unit, and 2, which appears here with a weapon.
  EXPECT_EQ(armed.weapons.slots[0].flags, 0xE0 | 16 | 2);
  EXPECT_EQ(armed.weapons.slots[0].muzzle_offset, 10);
  EXPECT_EQ(armed.weapons.slots[2].muzzle_offset, -10);
}

}  // namespace
}  // namespace zq::sim::combat_state
