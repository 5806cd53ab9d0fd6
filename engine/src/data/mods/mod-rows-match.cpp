// The settings of a mod that change the rules of a match.
#include "data/mods/mod-registry-rows.h"

namespace zq::data::mod_profile::registry {
namespace {

// Both settings take the same kind of list, one factor for each of easy, medium and hard, in that
// order. With the first values, a computer player whose income is 200 gets 100 on easy, 140 on
// medium and 200 on hard. The place in the list is all that ties a factor to its difficulty, so a
// changed order changes who gets what.
EntryRow income_multipliers() {
  // The bounds 0 and 100 come from whole, but the type of the list is number_list, which fractions
  // such as 0.5 and 0.7 need. The 3 stands for the three difficulties; every list in the row below
  // has that many items.
  SpecRow factors = list_of(whole("0", "100"), SpecType::number_list, 3);
  // The row is written out in place of a call of rule because it also fills the fifth member, the
  // values that go with "full". The empty braces before it hold the place of the comparisons
  // between settings, as console.game-speed-range has them; without them the "full" values would
  // land in the wrong member. Under "full" all factors are 1, so no income is held back.
  return {"ai.income-multipliers",
          "What share of their income computer players get: easy, medium and hard.",
          {{"production", factors, "[0.5, 0.7, 1.0]"}, {"reclaim", factors, "[0.5, 0.7, 1.0]"}},
          {},
          {{"full", {{"production", "[1, 1, 1]"}, {"reclaim", "[1, 1, 1]"}}}}};
}

// Builds the row from four specs that are prepared first, since several settings share a range and
// two need more than the helpers are given here. A change to percent or levels therefore reaches
// every setting that names it in the table below.
EntryRow veterancy() {
  // Shared by the three settings that count per level; all of them are whole percentages, so half
  // a percent can't be written.
  const SpecRow percent = whole("0", "100");
  // Shared by two of the caps and by accuracy-rate-default, which is no number of levels and
  // borrows just the range from 0 to 1000. To widen the range for the caps alone, give the
  // accuracy a spec of its own.
  const SpecRow levels = whole("0", "1000");
  // Begins as a single whole number and becomes a list in the next three steps. The bounds 1 and
  // 65535 then hold for the items, so a threshold of 0 kills is out of range.
  SpecRow thresholds = whole("1", "65535");
  thresholds.type = SpecType::integer_list;
  // The list has no fixed length, unlike the income factors: from 1 to 32 thresholds are allowed,
  // and an empty list is not. The five of the default fit well within that.
  thresholds.items = ItemCounts{1, 32};
  // Each threshold has to be above the one before it, as in [5, 10, 15, 20, 25]. A list such as
  // [10, 5] is refused by this even though both numbers are in range.
  thresholds.increasing = true;
  // A copy, so that the new type below doesn't touch levels. The range from 0 to 1000 comes along
  // with it, and "none" is allowed besides a number. Only damage-dealt-cap uses this; the other
  // two caps must be numbers.
  SpecRow cap = levels;
  cap.type = SpecType::integer_or_none;
  // Each setting gives its name, its spec and its first value, then a second value and a unit if
  // it has them. The nullptr keeps the place of the second value where there is none, so that
  // "kills", "%" or "levels" still lands in the fifth place as the unit. Rates and caps belong
  // together: 4 percent for each level and a cap of 5 levels make 20 percent for damage taken, and
  // 6 percent with the same cap make 30 for damage dealt and for reload.
  return rule("veterancy.model", "How units grow with what they destroy.",
              {{"level-source", one_of({"kills-div-5", "thresholds"}), "kills-div-5", "thresholds"},
               {"default-thresholds", thresholds, "[5, 10, 15, 20, 25]", nullptr, "kills"},
               {"damage-taken-per-level", percent, "4", nullptr, "%"},
               {"damage-dealt-per-level", percent, "6", nullptr, "%"},
               {"reload-per-level", percent, "6", nullptr, "%"},
               {"damage-taken-cap", levels, "5", nullptr, "levels"},
               {"damage-dealt-cap", cap, "5", nullptr, "levels"},
               {"reload-cap", levels, "5", nullptr, "levels"},
               {"lead-after", one_of({"kills-gt-5", "first-threshold"}), "kills-gt-5", "first-threshold"},
               {"accuracy-rate-default", levels, "12"},
               {"capture-level", one_of({"kills-div-5", "extended"}), "kills-div-5", "extended"}});
}

// Patrol and guard each have one setting for each of the three standing move orders, hold
// position, maneuver and roam, and guard-hook is a flag beside them. The two groups have different
// sets of words, so a value of one group is not valid in the other.
EntryRow patrol_and_guard() {
  const SpecRow patrol = one_of({"reclaim-only", "both", "assist-only"});
  const SpecRow guard = one_of({"stay", "base", "scatter"});
  // All patrol settings begin with "both" and all guard settings with "base". Second values are
  // given just where they differ from that: "stay" for hold position and "scatter" for roam, while
  // maneuver has none.
  return rule("orders.con-patrol-guard-options", "What builders do on patrol and guard, by their standing move order.",
              {{"patrol-hold-position", patrol, "both"},
               {"patrol-maneuver", patrol, "both"},
               {"patrol-roam", patrol, "both"},
               {"guard-hold-position", guard, "base", "stay"},
               {"guard-maneuver", guard, "base"},
               {"guard-roam", guard, "base", "scatter"},
               {"guard-hook", flag(), "false", "true"}});
}

}  // namespace

// The one function of this unit that others can call, as the three above are in the unnamed
// namespace. It builds a new vector at each call, with the rows in the order in which they are
// written. A row is known by its dotted name, so a new one needs a name that no other row has.
std::vector<EntryRow> match_rows() {
  // Three settings share this range: window-ticks, defer-ticks and the ticks of
  // units.id-reuse-delay. The lower bound has to stay 0, because the delay begins with 0.
  const SpecRow ticks = whole("0", "1000000");
  // The words allowed for each item of the list in ai.difficulty-names, spelled with a capital.
  // The list has three places, one for each difficulty, and its first value uses each word once.
  SpecRow difficulties = one_of({"Easy", "Medium", "Hard"});
  // A row without settings is a rule that is just there or not; the others list what can be tuned.
  // Wrappers such as acts_alone, idle and unwritten take a finished row and hand one back, so they
  // go around rule and not inside it. A range checks one setting alone: a lowest game speed of 30
  // and a highest of 20 are both within 1 to 100, and only the comparison at the end of the last
  // row, min at most max, rules them out. Where some_of is used, the second value repeats every
  // word, so a new word belongs in both places.
  return {
      income_multipliers(),
      rule("ai.difficulty-names",
           "What a match's settings and the plans of computer players call the three difficulties.",
           {{"names", list_of(difficulties, SpecType::enumeration_list, 3), "[Easy, Medium, Hard]"}}),
      rule("ai.squad5-factory-tick",
           "Computer players also switch off what is armed and makes metal while energy is short."),
      rule("ai.factory-tick-filter", "Which structures of computer players get new work.",
           {{"skip-busy-background-queue", flag(), "false", "true"},
            {"power-toggle", one_of({"makes-metal", "energy-use"}), "makes-metal", "energy-use"}}),
      rule("ai.builder-withhold-threshold", "Commanders of computer players stop building at so many builders.",
           {{"builders", whole("2", "1000"), "5"}}),  // the commander is one of them
      rule("ai.commander-keeps-orders-when-damaged", "Commanders of computer players go on when they are hit."),
      rule("ai.attack-wave-size", "Computer players attack with so many units.", {{"units", whole("1", "500"), "6"}}),
      rule("ai.patrol-group-size", "Computer players patrol with so many units.", {{"units", whole("1", "500"), "5"}}),
      rule("ai.patrol-null-enemy-skip",
           "Aircraft of computer players who have neither a building nor a builder left roam the edges of the map "
           "instead of "
           "seeking the enemy."),
      rule("ai.squad-assignment", "Which squads of a computer player new units join.",
           {{"rules", revised(), "baseline", "revised"}}),
      rule("ai.nearest-enemy-filter", "Computer players don't send land units after submerged ones.",
           {{"rules", revised(), "baseline", "revised"}}),

      rule("orders.selective-weapon-occupy", "An attack order leaves the other weapons free.",
           {{"attack", one_of({"slots-0-and-2", "ordered-slot-first-stage", "ordered-slot-both-stages"}),
             "slots-0-and-2", "ordered-slot-both-stages"},
            {"suppress", one_of({"all", "slot-2"}), "all", "slot-2"}}),
      rule("orders.weapons-free-while-busy", "Builders shoot at what they like while they work.",
           {{"states", some_of({"nanolathe", "help-build", "capture", "reclaim-unit", "repair"}), "[]",
             "[nanolathe, help-build, capture, reclaim-unit, repair]"}}),
      rule("orders.repairing-state-target-activity",
           "Repair pads begin a repair when they are switched on, not when the damaged unit is."),
      rule("orders.reclaim-command-any-unit", "The pointer offers to reclaim every unit, also those that cannot be."),
      rule("orders.resurrector-reclaims-features", "Units that resurrect also reclaim wrecks."),
      rule("orders.build-site-kickout",
           "The local player may place buildings over own units; a blocked builder orders own units off the footprint",
           {{"place-over-own-units", flag(), "false", "true"},
            {"kickout", flag(), "false", "true"},
            {"retry-limit", whole("0", "1000"), "10"}}),
      patrol_and_guard(),

      rule("air.no-repair-retreat-flag", "Damaged aircraft with cantbetransported=1 don't fly home for repair.",
           {{"flag", one_of({"none", "cantbetransported"}), "none", "cantbetransported"}}),
      rule("air.guard-respects-hold-position", "Guarding aircraft that hold position don't chase attackers."),
      rule("air.gunships-hover-to-strafe",
           "Gunships, which have hoverattack=1, hover while they attack the ground, and begin fights near what they "
           "guard.",
           {{"attack-ground", flag(), "false", "true"}, {"guard-engagements", flag(), "false", "true"}}),

      rule("weapons.retarget-out-of-range", "Units look for another target when theirs is out of reach."),
      rule("weapons.high-arc-ballistic",
           "Ballistic weapons whose minbarrelangle rules out the flat shot fire in a high arc."),
      rule("weapons.timed-shell-detonation",
           "Which ballistic shells explode when their weapontimer ends: those with burnblow=1, or all without "
           "noautorange=1.",
           {{"rule", one_of({"burnblow", "not-noautorange"}), "burnblow", "not-noautorange"}}),
      rule("weapons.vlaunch-before-turret",
           "Weapons with both vlaunch=1 and turret=1 launch upwards and don't wait for the turret."),
      rule("repair.rate", "How much a builder repairs at a time, and what it costs.",
           {{"mode", one_of({"at-most-one", "at-least-one", "exact"}), "at-most-one", "exact"}}),
      rule("repair.healtime-self-heal", "How units repair themselves.",
           {{"skip-under-construction", flag(), "false", "true"},
            {"cadence", one_of({"every-8-ticks", "healtime-mask"}), "every-8-ticks"},
            {"work-multiplier", whole("1", "1000"), "1"}}),
      veterancy(),
      rule("economy.deterministic-wind", "The wind is the same on all machines.",
           {{"rng", one_of({"local-random", "mt19937-host-id"}), "local-random", "mt19937-host-id"}}),
      rule("economy.stats-exclude-shared-income", "What allies give doesn't count as produced."),
      rule("intel.allied-los-sharing", "Allies see what each other's units see."),
      acts_alone(rule("intel.allied-jammers-ignored", "Jammers of allies don't blank the player's radar.",
                      {{"view-switch-branch", flag(), "false"}})),

      rule("setup.team-start-positions", "Where the members of a team start.",
           {{"mode", revised(), "baseline", "revised"}}),
      acts_alone(rule("setup.map-scripted-units", "Maps may bring units of their own.",
                      {{"timed-spawns", flag(), "false", "true"}, {"auto-neutral-ai", flag(), "false", "true"}})),
      rule("setup.allow-start-with-ai", "One player may start a network game against computers."),
      rule("setup.multiple-local-ai", "One machine may run several computer players."),
      rule(
          "setup.ai-player-name-format",
          "How computer players are called in a game between machines: %s is the name of the player who added them, %d "
          "the number of their seat, from 0. In a skirmish they have the names of the sides.",
          {{"format", text("128"), "'AI:%s'"}}),
      rule("setup.commander-warp", "Players may place their commanders before the match.",
           {{"available", flag(), "false", "true"}}),
      rule("setup.recorder-prebuilt-base", "Players may start with a base.", {{"available", flag(), "false", "true"}}),
      acts_alone(rule("teams.team-number-alliances", "Players with the same team number are allies.",
                      {{"bit7-keeps-alliances", flag(), "false", "true"},
                       {"lobby-rebroadcast", revised(), "baseline", "revised"}})),
      rule("teams.allied-victory-kept", "Players without a team keep their allied victory."),
      rule("teams.alliance-menu-all-game-types", "The alliance menu is there in every kind of game."),
      acts_alone({"sharing.structure-gift-rate-limit",
                  "Structures are given a few at a time.",
                  {{"window-ticks", ticks, "900", nullptr, "ticks"},
                   {"immediate-max", whole("0", "5000"), "10", nullptr, "structures"},
                   {"defer-ticks", ticks, "900", nullptr, "ticks"}}}),
      rule("sharing.take-requires-live-commander",
           "What others leave cannot be taken over once one of their commanders has fallen."),
      unwritten(rule("sharing.recorder-take-give", "Recorded games know what players take and give.",
                     {{"available", flag(), "false", "true"}})),
      rule("units.id-reuse-delay", "How long the place of a dead unit stays empty.",
           {{"ticks", ticks, "0", "900", "ticks"}}),
      idle(rule("units.ignore-null-death-record", "Deaths of units that aren't there are passed over, as always.")),
      rule("units.skip-empty-yardmap", "Structures without a yard map have none."),
      rule("units.water-state-rules", "When a unit counts as swimming and when as submerged.",
           {{"rules", revised(), "baseline", "revised"}, {"start-submerged", flag(), "false"}}),
      rule("units.placement-by-builder", "All that a mobile builder makes is placed on the map, units that move too."),
      rule("units.mobile-unit-yardmap",
           "Where a mobile builder places a unit that moves is up to the unit's yard map."),
      rule("units.build-rotation",
           "Buildings may face the sides that their definition names, with the key of data-keys.units.build-facings."),
      rule("units.init-cloaked-after-build", "Units with init_cloaked=1 cloak only when they are finished."),

      rule("console.ai-control-cheat-group", "The commands AI and Control count as cheats."),
      rule("console.lostype-cheat-group", "The command LOSType counts as a cheat."),
      rule("console.atm-amount", "How much the command ATM gives.",
           {{"amount", {SpecType::number, "0", "1000000000"}, "1000"}}),
      rule("console.key-remaps",
           "With the console's passphrase Insert repeats the last line in place of the backslash, and F10 does what "
           "F11 does."),
      {"console.game-speed-range",
       "How slow and how fast the game may run.",
       {{"min", whole("1", "100"), "1"}, {"max", whole("1", "100"), "20"}, {"syncon", flag(), "false"}},
       {{"min", Comparison::at_most, "max"}}},
  };
}

}  // namespace zq::data::mod_profile::registry
