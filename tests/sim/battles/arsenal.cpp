// Arsenal: a battle with the guns of a mod, by a sea that eats metal.
#include "data/legacy-defs.h"
#include "data/match-rules.h"
#include "sim/battles/fights.h"
#include "sim/match-runtime/combat/targeting.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/rules/combat/combat-state.h"

namespace zq::test {
namespace {

// The numbers of the small game's weapons, with other ways to fly and to burst.
constexpr const char* odd_guns = R"(
[EMG] { ID=1; name=Hopper; rendertype=4; ballistic=1; groundbounce=1; turret=1; range=260; reloadtime=1; weaponvelocity=210; weapontimer=2.5;
  areaofeffect=24; tolerance=8000; burst=2; burstrate=0.3; soundstart=fxgun; soundhit=fxhit; [DAMAGE] { default=25; } }
[FXLASER] { ID=2; name=Fixed laser; rendertype=0; beamweapon=1; lineofsight=1; turret=0; range=260; reloadtime=1; weaponvelocity=700;
  duration=0.1; tolerance=1500; soundstart=fxlaser; soundhit=fxhit; [DAMAGE] { default=40; ARMPW=90; } }
[FXROCKET] { ID=4; name=Short fuse; rendertype=1; selfprop=1; tracks=1; guidance=1; burnblow=1; turret=1; lineofsight=1; range=400; reloadtime=2;
  startvelocity=100; weaponacceleration=60; weaponvelocity=300; turnrate=9000; weapontimer=1.2; noautorange=1; areaofeffect=60; tolerance=9000;
  soundstart=fxrocket; soundhit=fxboom; [DAMAGE] { default=70; } }
[FXSHELL] { ID=5; name=Steep mortar; rendertype=4; ballistic=1; burnblow=1; weapontimer=4; turret=1; range=330; reloadtime=2; weaponvelocity=280;
  minbarrelangle=40; areaofeffect=64; edgeeffectiveness=0.4; tolerance=9000; soundstart=fxcannon; soundhit=fxboom; [DAMAGE] { default=80; } }
[FXBOLT] { ID=7; name=Dear bolt; rendertype=7; lineofsight=1; turret=1; range=220; reloadtime=1; weaponvelocity=900; duration=0.2;
  energypershot=6000; tolerance=8000; soundstart=fxbolt; soundhit=fxhit; [DAMAGE] { default=45; } }
[FXTORP] { ID=10; name=Leaping torpedo; rendertype=1; waterweapon=1; selfprop=1; guidance=1; tracks=1; range=400; reloadtime=2; startvelocity=90;
  weaponacceleration=40; weaponvelocity=240; turnrate=9000; weapontimer=5; areaofeffect=24; tolerance=16000; soundstart=fxdrop; soundhit=fxsplash;
  [DAMAGE] { default=180; } }
)";

}  // namespace

// The registry is held by a shared pointer, so it is copied before the odd guns go in. Written
// into directly, they would also reach whoever else holds the same registry.
void change_guns(MatchSetup& setup) {
  setup.registry = std::make_shared<sim::combat_state::WeaponRegistry>(*setup.registry);
  sim::combat_state::install_weapon_text(*setup.registry, odd_guns, false);
  setup.rules.weapons_high_arc_ballistic.on = true;
  setup.rules.weapons_timed_shell_detonation = {.on = true, .rule = 1};
  setup.rules.units_water_state_rules = {.on = true, .rules = 1, .start_submerged = true};
  auto& veterans = setup.rules.veterancy_model;
  veterans = {.on = true, .level_source = 1, .default_thresholds = {2, 4, 9}, .threshold_count = 3};
  // These two come after the assignment above, which replaces the whole rule and would reset them.
  veterans.lead_after = veterans.capture_level = 1;
}

// Sets up six duels and a few lone scenes at tick 0, lets one more veteran in at tick 250 and
// otherwise only fills the stores.
void fire_odd_guns(Field& f, u32 tick) {
  auto& match = f.match;
  if (tick == 0) {
    const struct {
      const char *ours, *theirs;
    } pairs[] = {{"ARMPW", "FXCTANK"}, {"ARMFLASH", "CORAK"},  {"ARMSAM", "CORFAV"},
                 {"ARMWAR", "CORCK"},  {"CORMIST", "FXCHOVR"}, {"CORFAV", "CORAK"}};
    for (i32 i = 0; i < 6; ++i) {
      // The two shifts of x have different periods, so the distances vary: round 0 has 200 units
      // between the partners, round 2 has 260 (720 to 980) and round 3 has 160 (760 to 920).
      const u16 one = f.add(0, pairs[i].ours, 720 + 40 * (i % 2), 340 + 50 * i);
      const u16 other = f.add(1, pairs[i].theirs, 920 + 30 * (i % 3), 340 + 50 * i);
      // Gives 0, 3, 6, 9, 12 and 15 kills against the thresholds 2, 4 and 9: none reached, one,
      // two, then all three, the fourth unit landing exactly on the last.
      f.fixture->unit(one).kill_count = static_cast<u16>(3 * i);
      issue_attack_command(match, one, other, false);
      // The target keeps moving while it is shot at, as it patrols towards x 880, nearer to our
      // side.
      issue_patrol(match, other, f.at(880, 380 + 40 * i), false);
      if (i == 3) issue_attack_ground(match, one, f.at(960, 560), true);
    }
    // A tower that cannot turn, and a veteran who takes what he is after sooner.
    issue_attack_ground(match, f.add(0, "FXATOWR", 660, 440), f.at(700, 520), false);
    const u16 regent = f.add(1, "CORCOM", 1000, 600), prize = f.add(0, "ARMSOLAR", 1060, 560);
    // Far over the highest threshold of 9. The prize is 60 and 40 units away along the axes, so
    // little time goes into the walk.
    f.fixture->unit(regent).kill_count = 30;
    issue_capture(match, regent, prize, false);

    issue_attack_command(match, f.add(0, "FXASUB", 1100, 900), f.add(1, "FXCHOVR", 1250, 860), false);
    issue_ground_move(match, f.add(0, "ARMCOM", 1120, 640), f.at(1120, 760), false);  // wades
    // This is state of the running world and not a rule of the setup, so it is set here once the
    // match exists. Nothing later in the battle turns it off.
    match.world.water_damage_on = 1;
    match.world.water_damage = 20;
  }
  // The kills are written in the same step that adds the unit, before the tick runs, so it is a
  // veteran from its first tick, with 12 kills over the last threshold of 9.
  if (tick == 250) f.fixture->unit(f.add(1, "FXCFIGH", 800, 300)).kill_count = 12;
  // FXBOLT asks 6000 energy for a shot, so the stores are filled again and again while the battle
  // runs.
  if (tick % 100 == 0) f.pay();
}

}  // namespace zq::test
