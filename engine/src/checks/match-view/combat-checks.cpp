// Checks of fighting: orders to shoot, the turret that follows them, and the commander that comes back.
#include <SDL3/SDL.h>

#include "app/drawing/metal/metal-view.h"
#include "app/drawing/output/captures/ppm.h"
#include "app/match/menus/outcome.h"
#include "checks/headless/headless-match.h"
#include "checks/match-view/match-view-checks.h"
#include "checks/match-view/view-check.h"
#include "sim/match-runtime/combat/targeting.h"
#include "sim/rules/scenario/player-setups.h"

namespace zq::app {
namespace {

// Granted twice for one order: once until the shot flies, and again until it does damage.
constexpr i32 ticks_to_hit = 600;

// What one order must show along its way: the button to press, the command that it arms, the kind
// of order that the click leaves, and the weapon slot, counted from 0, that has to fire.
struct ShotOrder {
  const char* button;
  OrderCommand command;
  u8 kind;
  std::size_t weapon;
};

// The commander holds its fire, so that every shot is the order's. Answers the energy that the first one took.
f32 order_a_shot(const ViewCheck& check, const ShotOrder& order) {
  const u16 shooter = check.commander();
  check.hold_fire(shooter);
  const u16 target = check.add_enemy("CORMSTOR", check.open_ground(150, 0));
  // Kept from before the order, since any loss below it counts as the hit.
  const i16 health = check.unit(target).health;
  check.select_alone(shooter);
  check.arm(order.button, order.command);
  check.click(check.bring_into_view(target));
  check.require_order_on(shooter, order.kind, target, order.button);

  const World& world = check.world();
  // Searches the flying projectiles at each call instead of keeping a pointer, because every tick
  // may change the array. It answers null while none of them comes from the shooter.
  const auto shot = [&]() -> const Projectile* {
    for (const Projectile& flying : std::span{world.projectiles, static_cast<std::size_t>(world.projectile_count)})
      if (flying.source_unit.index == shooter) return &flying;
    return nullptr;
  };
  check.require(check.ticks_until(ticks_to_hit, [&] { return shot() != nullptr; }), "no shot was fired");
  check.require(static_cast<u32>(shot()->weapon) == check.unit(shooter).weapons[order.weapon].weapon_type,
                "another weapon fired");
  // Read right after the tick that showed the shot, before the wait for the hit, in which income
  // would refill the stores. With a storage of 1000 and 600 left, the shot took 400.
  const Player& player = world.players[world.local_player];
  const f32 spent = player.energy_storage - player.energy;  // the stores were full when the tick began
  check.require(check.ticks_until(ticks_to_hit, [&] { return check.unit(target).health < health; }),
                "the shot did no damage");
  return spent;
}

// Aims at the ground beside the tank, to the east for a positive distance and to the west for a
// negative one, and answers the frame after the turret has had 90 ticks to turn.
FramePicture aim_turret(const ViewCheck& check, u16 tank, i32 across) {
  constexpr i32 ticks_to_turn = 90;
  constexpr u16 never_loaded = 1'000;  // shots would be in the picture
  const FixedVec3 place = check.position(tank);
  issue_attack_ground(check.match(), tank, check.on_ground((place.x >> 16) + across, place.z >> 16), false);
  for (i32 tick = 0; tick < ticks_to_turn; ++tick) {
    // Set again before every tick, so the count can never run down to a shot during the turn.
    check.unit(tank).weapons[0].reload_left = never_loaded;
    check.tick();
  }
  return check.frame();
}

}  // namespace

void check_dgun_order(Runtime& runtime) {
  constexpr std::size_t third = 2;
  const ViewCheck check{runtime, "D-gun order check"};
  check.start_from_skirmish_menu();
  const f32 spent = order_a_shot(check, {"BLAST", OrderCommand::blast, kinds::attack_special, third});
  // Weapon types count from 1 while the definitions count from 0, so type 5 is found at index 4.
  const f32 price =
      check.world().weapon_defs[check.unit(check.commander()).weapons[third].weapon_type - 1].energy_per_shot;
  // The exact comparison works because the stores were full before the shot. A price of 0 is
  // turned down, as a shot that took nothing would then pass.
  check.require(price > 0 && spent == price, joined("the shot took ", spent, " energy, not ", price));
  check.say(joined("the button and a click fired the third weapon for ", spent, " energy, and it hit"));
  return_to_skirmish_menu(runtime);
}

void check_attack_command(Runtime& runtime) {
  const ViewCheck check{runtime, "attack command check"};
  check.start_from_skirmish_menu();
  // The energy is of no interest here: what order_a_shot requires on the way is the whole check.
  order_a_shot(check, {"ATTACK", OrderCommand::attack, kinds::attack_chase, 0});
  check.say("the button and a click fired the first weapon, and it hit");
  return_to_skirmish_menu(runtime);
}

// Compares three frames of one spot: the bare ground, the tank aiming east, and the tank aiming
// west. The first against the second gives the whole tank, the second against the third gives what
// turns.
void check_turret_draws(Runtime& runtime, const std::filesystem::path& reports) {
  constexpr i32 range = 100, reach = 48;  // world units to the aim, pixels around the tank
  const FlatDrawing flat{runtime};
  const ViewCheck check{runtime, "turret draw check"};
  check.start_from_skirmish_menu();
  check.select_alone(0);
  const FixedVec3 place = check.open_ground(0, 140);
  const MapPoint at = check.look_at(place);
  const Area around = Area{at.x, at.y}.grown(reach);
  // The view and the pointer are settled before the first frame, since anything else that moved
  // between the frames would be counted as tank or turret.
  park_pointer(runtime);
  const FramePicture ground = check.frame();
  const u16 tank = check.add_own("ARMFLASH", place);
  const FramePicture east = aim_turret(check, tank, range), west = aim_turret(check, tank, -range);
  write_ppm(reports / "native-turret-east.ppm", east);
  write_ppm(reports / "native-turret-west.ppm", west);

  // The hull points south: its two ends lie above and below all that the turret sweeps.
  const Area whole = changed_area(ground, east, around), turret = changed_area(east, west, around);
  // The turning part must lie strictly inside the tank's rows, such as 210 to 228 within 200 to
  // 240, and make up less than half of its pixels: 300 of 700 pass, 350 do not.
  const u64 tank_pixels = compare(ground, east, around, {}).differing;
  const u64 turned_pixels = compare(east, west, around, {}).differing;
  check.require(turned_pixels > 0, "the turret looks the same to both sides");
  check.require(
      turret.y > whole.y && turret.y + turret.height < whole.y + whole.height && 2 * turned_pixels < tank_pixels,
      "the hull changed with the turret");
  check.say(joined(turned_pixels, " of the tank's ", tank_pixels, " pixels follow its aim"));
  return_to_skirmish_menu(runtime);
}

void check_deathmatch_respawn(Runtime& runtime) {
  constexpr i32 ticks_to_return = 600, ticks_afterwards = 300;
  const ViewCheck check{runtime, "deathmatch respawn check"};
  check.start_from_skirmish_menu();
  check.world().commander_rule = commander_death::deathmatch;
  // Read while the commander still lives. The one that returns is recognised by this type, not by
  // the old index.
  const u16 type = check.unit(check.commander()).type_index;
  check.kill(check.commander(), 0);
  check.require(check.ticks_until(ticks_to_return, [&] { return !check.own_units(type).empty(); }),
                "the commander did not return");
  // The commander is looked up again here, so this asks about the new one.
  check.require(check.selected(check.commander()), "the new commander is not selected");
  // A match that is wrongly over gets time to show it. The outcome is then presented before its
  // title is asked for, or the missing title would prove nothing.
  check.run_ticks(ticks_afterwards);
  present_match_outcome(runtime);
  check.require(!outcome_title_shown(runtime), "the match ended");
  check.say("the killed commander returned, and the match went on");
  return_to_skirmish_menu(runtime);
}

}  // namespace zq::app
