/*
 * Resolves small mod profiles written as text and checks the records, the warnings and the errors
 * that come out. The helpers put a fixed head before each text, resolve it and turn the
 * diagnostics into lines, so a test only states what differs. A profile is built in layers: the
 * game's own values, the rules that come with the game, the mod, and then the overrides. An error
 * leaves no profile at all, while a warning lets it through. Digests sum up a profile in short
 * texts, and many tests compare these instead of single fields.
 */
#include "data/mods/mod-resolver.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "support/text-bytes.h"

namespace zq::data::mod_profile {
namespace {

using ::testing::ElementsAre;
using ::testing::ElementsAreArray;
using ::testing::IsEmpty;

std::string profile_text(const std::string& more) {
  return "zqmod: 1\nid: example-mod\nname: Example Mod\nversion: 1.0\nrequires: {base: bm-3.1c, catalogue: 1}\n" + more;
}

ResolveResult resolve(const std::string& more, const ResolveOptions& options = {}) {
  return resolve_profile(test::bytes_of(profile_text(more)), "zqmod.yaml", options);
}

std::vector<std::string> lines(const std::vector<Diagnostic>& diagnostics) {
  std::vector<std::string> result;
  for (const Diagnostic& diagnostic : diagnostics) result.push_back(format_diagnostic(diagnostic));
  return result;
}

// For texts that must resolve without an error. If one doesn't, the check fails with the messages
// and an empty profile is returned, so the caller's own checks still run.
ModProfile profile_of(const std::string& more, const ResolveOptions& options = {}) {
  const ResolveResult result = resolve(more, options);
  EXPECT_THAT(lines(result.errors), IsEmpty()) << more;
  return result.resolution ? result.resolution->profile : ModProfile{};
}

// Everything that a match or the program reads of a profile, in one text.
std::string digests(const ModProfile& profile) {
  // The digest of the simulation comes first and is 64 characters long;
  // EveryRuleCanBeSwitchedAlone cuts it off by that length.
  return digest_text(profile.simulation_digest) + " " + digest_text(profile.full_digest);
}

}  // namespace

// Guards against the two descriptions of the game drifting apart: the profile text of the base
// game and the default values in the code have to give the same record.
TEST(ModResolver, TheBaseGameChangesNothing) {
  const ResolveResult result = resolve_profile(base_game_profile_text(), base_game_id, {});
  ASSERT_TRUE(result.resolution);
  EXPECT_THAT(result.warnings, IsEmpty());
  const ModProfile& profile = result.resolution->profile;
  const ModProfile plain;
  EXPECT_EQ(profile.id, "bm-3.1c");
  EXPECT_EQ(profile.ui, plain.ui);
  EXPECT_EQ(profile.limits, plain.limits);
  EXPECT_EQ(profile.identity.side_names[1], plain.identity.side_names[1]);
  EXPECT_EQ(profile.strings.message.elimination[2], plain.strings.message.elimination[2]);
  const match_rules::MatchRules &rules = profile.match_rules, &base = match_rules::baseline_match_rules;
  EXPECT_THAT(rules.veterancy_model.default_thresholds, ElementsAreArray(base.veterancy_model.default_thresholds));
  EXPECT_EQ(rules.veterancy_model.threshold_count, base.veterancy_model.threshold_count);
  EXPECT_THAT(rules.ai_income_multipliers.production, ElementsAreArray(base.ai_income_multipliers.production));
  EXPECT_THAT(rules.ai_difficulty_names.names, ElementsAreArray(base.ai_difficulty_names.names));
  EXPECT_THAT(rules.orders_con_patrol_guard_options.guard,
              ElementsAreArray(base.orders_con_patrol_guard_options.guard));
  EXPECT_STREQ(rules.setup_ai_player_name_format.format, base.setup_ai_player_name_format.format);
  EXPECT_EQ(rules.orders_build_site_kickout.retry_limit, base.orders_build_site_kickout.retry_limit);
  EXPECT_EQ(rules.console_atm_amount.amount, base.console_atm_amount.amount);
}

TEST(ModResolver, TheGamesOwnRulesHoldWhereAModSaysNothing) {
  const std::string game =
      "zqmod: 1\nid: game\nname: Game\nversion: \"1\"\n"
      "hacks: {weapons.retarget-out-of-range: true, ai.attack-wave-size: {units: 9}}\n"
      "limits: {path-search-budget: {nodes: 13330}, effects: {queue: 3000, reserve: 6000}}\n";
  // The game's rules lie beneath those of the mod. Both are joined key by key and not section by
  // section, so a mod that sets one value of effects doesn't lose the others.
  ResolveOptions options;
  options.game_rules.assign(game.begin(), game.end());
  const ResolveResult result =
      resolve("hacks: {ai.attack-wave-size: false}\nlimits: {effects: {queue: 500}}\n", options);
  ASSERT_TRUE(result.resolution);
  const ModProfile& profile = result.resolution->profile;
  EXPECT_EQ(profile.id, "example-mod");
  EXPECT_EQ(find_member(result.resolution->values, "id")->string, "example-mod");
  EXPECT_TRUE(profile.match_rules.weapons_retarget_out_of_range.on);
  // The game switches this rule on with 9 units, and a plain false in the mod is enough to switch
  // it off again.
  EXPECT_FALSE(profile.match_rules.ai_attack_wave_size.on);
  EXPECT_EQ(profile.limits.path_search_nodes, 13330);
  EXPECT_EQ(profile.limits.effects.queue, 500);
  EXPECT_EQ(profile.limits.effects.reserve, 6000) << "of which the mod says nothing";
}

TEST(ModResolver, AMistakeInTheGamesOwnRulesIsToldAsOne) {
  const std::string game = "zqmod: 1\nid: game\nname: Game\nhacks: {no-such-rule: true}\n";
  ResolveOptions options;
  options.game_rules.assign(game.begin(), game.end());
  const ResolveResult result = resolve("limits: {effects: {queue: 500}}\n", options);
  // The message names the file with the game's rules and the place in it, although the mod is the
  // one being resolved. The mod's own text has no mistake here.
  EXPECT_THAT(lines(result.errors),
              ElementsAre("gamedata/rules.yaml:4:9: hacks.no-such-rule: is not a rule that this program knows"));
}

TEST(ModResolver, SectionsWithoutLinesSayNothing) {
  // A key with nothing behind it is treated as if it weren't there, not as a value of the wrong
  // kind.
  EXPECT_EQ(digests(profile_of("hacks:\nlimits:\nidentity:\nsettings:\n")), digests(profile_of("")));
}

TEST(ModResolver, ChoicesMayBeGivenByTheirPlace) {
  // A choice can be written as its name or its number, and false and true count as 0 and 1. So
  // true means "both" for one parameter and false means "stay" for the other.
  const auto rules = [](const char* roam, const char* guard, const char* mode) {
    return std::string("hacks:\n  orders.con-patrol-guard-options: {patrol-roam: ") + roam + ", guard-roam: " + guard +
           "}\n  repair.rate: {mode: " + mode + "}\n";
  };
  EXPECT_EQ(digests(profile_of(rules("true", "false", "1"))),
            digests(profile_of(rules("both", "stay", "at-least-one"))));
  // There is no choice with the number 3, and this gives a single error.
  EXPECT_EQ(resolve(rules("true", "false", "3")).errors.size(), 1u);
}

TEST(ModResolver, TakesTheRulesOfTheInterfaceThatAreBuilt) {
  // These rules are taken without accept_unimplemented_hacks, so profile_of would report an error
  // if one of them were not carried out.
  const ModProfile profile =
      profile_of("hacks: {ui.veterancy-label: true, ui.map-features-ignore-los: true, console.game-speed-range: true}");
  EXPECT_TRUE(profile.ui.veterancy_label.on && profile.ui.map_features_ignore_los.on);
}

TEST(ModResolver, EveryRuleCanBeSwitchedAlone) {
  const std::string plain = digests(profile_of(""));
  ResolveOptions options;
  // Without this, rules that the program doesn't carry out yet would be errors and leave no
  // profile to compare.
  options.accept_unimplemented_hacks = true;
  // Begins with the digests of the profile without rules, so a rule that leaves no trace in them
  // fails like one that looks the same as another.
  std::vector<std::string> seen{plain};
  std::string told;  // the rules that change nothing when they are only switched on
  for (const registry::Entry* entry : standard_hacks()) {
    const ResolveResult result = resolve("hacks: {" + std::string(entry->name) + ": true}", options);
    ASSERT_TRUE(result.resolution) << entry->name;
    if (!result.warnings.empty()) told.append(entry->name).append(" ");
    const std::vector<HackState> states = hack_states(result.resolution->values);
    for (std::size_t i = 0; i < states.size(); ++i) {
      // Both lists have the same order, so the place of the entry is the only one that may be on.
      EXPECT_EQ(states[i].on, standard_hacks()[i] == entry) << entry->name;
    }
    const std::string now = digests(result.resolution->profile);
    EXPECT_THAT(seen, ::testing::Not(::testing::Contains(now))) << entry->name;
    seen.push_back(now);
    // How a match goes depends on the rules of the match alone.
    const bool of_match = entry->area_key != "ui" && entry->area_key != "network" && entry->area_key != "recorder";
    // The first 64 characters must change for a rule of the match and must not change for the
    // others. Otherwise players who differ only in their interface would seem to play by different
    // rules.
    EXPECT_EQ(now.substr(0, 64) != plain.substr(0, 64), of_match) << entry->name;
  }
  // The names come in the order of the table of rules. A new rule that gives a warning when only
  // switched on has to be added here.
  EXPECT_EQ(told,
            "ai.income-multipliers ai.difficulty-names ai.builder-withhold-threshold ai.attack-wave-size "
            "ai.patrol-group-size setup.ai-player-name-format "
            "sharing.recorder-take-give units.ignore-null-death-record "
            "console.atm-amount console.game-speed-range network.lag-guard "
            "network.commander-start-sync "
            "network.session-desc-clear recorder.ten-player-replay ui.map-features-ignore-los ui.external-exports ");
}

// Sets at least one value in each section of a profile and follows it into the record. Most values
// differ from those of the game, so a field that isn't filled shows.
TEST(ModResolver, ProfilesFillTheirRecord) {
  const ModProfile profile = profile_of(
      "author: {name: Someone}\n"
      "packaging: {revision: 3, date: 2026-10-04}\n"
      "identity:\n  network-version: [7, 2]\n  side-names: [North, South]\n"
      "layout:\n  file-extensions: {unit-definition: HLW}\n  directories.units: unitsE\n"
      "limits:\n  units-per-player: {max: 1500, default: 1000}\n  build-list-entries: {overflow: kept}\n"
      "hacks:\n"
      "  ai.attack-wave-size: {units: 8}\n"
      "  ai.income-multipliers: full\n"
      "  orders.weapons-free-while-busy: {states: [repair, nanolathe]}\n"
      "  orders.build-site-kickout: {kickout: true}\n"
      "  veterancy.model: {default-thresholds: [3, 9], damage-dealt-cap: none, level-source: thresholds}\n"
      "  air.no-repair-retreat-flag: true\n"
      "  ui.audio: {music: numbered-mp3}\n"
      "  ui.megamap: false\n"
      "script-extensions:\n  get: {75: unit.max-id, 32: unit.kills-x100}\n"
      "fidelity: safe\n"
      "data-keys: {weapons: {surface-fire: surfacefire}, veterancy.thresholds: Kills}\n"
      "strings: {message: {kill-lead: '%s leads'}}\n"
      "media: {movies: {intro: hello.zrb}}\n"
      "settings:\n  registry-seeds: {fxvol: 027, mode: 12, name: a b}\n");
  // The version is written without quotes and still stays text; as a number it might lose its
  // ".0".
  EXPECT_EQ(profile.version, "1.0");
  EXPECT_EQ(profile.packaging.revision, 3);
  EXPECT_EQ(profile.identity.network_version[0], 7);
  EXPECT_EQ(profile.identity.side_names[1], "South");
  EXPECT_EQ(profile.layout.unit_extension, "HLW");
  EXPECT_EQ(profile.layout.directories.units, "unitsE");
  // Only max and default are in the text; the 20 and the 101 are the game's values and stay.
  EXPECT_EQ(profile.limits.units_per_player, (limits::UnitsPerPlayer{1000, 20, 1500, 101}));
  const match_rules::MatchRules& rules = profile.match_rules;
  EXPECT_EQ(rules.build_list_entries.overflow, 1);
  EXPECT_TRUE(rules.ai_attack_wave_size.on);
  EXPECT_EQ(rules.ai_attack_wave_size.units, 8);
  // The single word "full" stands for a whole set of parameters.
  EXPECT_EQ(rules.ai_income_multipliers.reclaim[0], 1.0);
  // A list of names becomes one flag for each possible state, at the fixed place of that state, so
  // the order in the text is lost.
  EXPECT_THAT(rules.orders_weapons_free_while_busy.states, ElementsAre(true, false, false, false, true));
  EXPECT_TRUE(rules.orders_build_site_kickout.kickout);
  EXPECT_FALSE(rules.orders_build_site_kickout.place_over_own_units) << "what isn't named stays as in the game";
  EXPECT_EQ(rules.veterancy_model.threshold_count, 2);
  EXPECT_EQ(rules.veterancy_model.default_thresholds[1], 9);
  // "none" has no number to stand for it, so the record tells by a flag that there is no cap.
  EXPECT_FALSE(rules.veterancy_model.damage_dealt_capped);
  EXPECT_EQ(rules.veterancy_model.level_source, 1);
  EXPECT_EQ(rules.air_no_repair_retreat_flag.flag, 1);
  EXPECT_EQ(profile.ui.audio.music, MusicSource::numbered_mp3);
  EXPECT_FALSE(profile.ui.megamap.on);
  ASSERT_EQ(rules.get_count, 2);
  // Sorted by code: 32 comes before 75, though the text has them the other way round.
  EXPECT_EQ(rules.get[0].code, 32);
  EXPECT_EQ(rules.get[1].kind, match_rules::ScriptExtensionKind::max_id);
  EXPECT_TRUE(rules.safe_fidelity);
  EXPECT_EQ(profile.data_keys.weapon_surface_fire, "surfacefire");
  EXPECT_EQ(profile.data_keys.veterancy_thresholds, "Kills");
  EXPECT_EQ(profile.strings.message.kill_lead, "%s leads");
  EXPECT_EQ(profile.movies.intro, "hello.zrb");
  ASSERT_EQ(profile.registry_seeds.size(), 3u);
  EXPECT_EQ(profile.registry_seeds[0].value, "027");
  // A leading zero makes 027 a text, since as a number it would lose the zero. The plain 12 below
  // is taken as a number.
  EXPECT_FALSE(profile.registry_seeds[0].is_number);
  EXPECT_EQ(profile.registry_seeds[1].value, "12");
  EXPECT_TRUE(profile.registry_seeds[1].is_number);
}

// A match draws them as it draws the game's own texts.
TEST(ModResolver, WordsAreInTheCodePageOfTheGameUnlessTheModSaysUtf8) {
  // The profile itself is in UTF-8, where the accented letters take two bytes each.
  const std::string words = "strings: {message: {exit-confirm: \"J\u00FCrgen?\", elimination: [a, \u00F6, c]}}\n";
  const Strings plain = profile_of(words).strings;
  // In the game's code page the letter is the single byte FC. The escape ends before the r,
  // because r is no hexadecimal digit.
  EXPECT_EQ(plain.message.exit_confirm, "J\xFCrgen?");
  EXPECT_EQ(plain.message.elimination[1], "\xF6");
  const Strings kept = profile_of(words + "hacks: {ui.text-rendering: {unicode: true}}\n").strings;
  EXPECT_EQ(kept.message.exit_confirm, "J\u00FCrgen?");
}

// A wrong value is reported at the place of the value and an unknown name at the place of the
// name: in the second case below, column 32 is the 0 and column 35 is the word "size". Several
// mistakes in one text are all told at once, in the order of the text.
TEST(ModResolver, MistakesAreNamedWithTheirPlace) {
  const struct {
    const char* text;
    std::vector<std::string> errors;
  } cases[] = {
      {"hacks:\n  example.no-such-hack: true\n",
       {"zqmod.yaml:7:3: hacks.example.no-such-hack: is not a rule that this program knows"}},
      {"hacks:\n  ai.attack-wave-size: {units: 0, size: 3}\n",
       {"zqmod.yaml:7:32: hacks.ai.attack-wave-size.units: must be from 1 to 500",
        "zqmod.yaml:7:35: hacks.ai.attack-wave-size.size: is not a parameter of this rule"}},
      {"hacks:\n  ai.attack-wave-size: {units: 2.5}\n  ui.whiteboard: 3\n",
       {"zqmod.yaml:7:32: hacks.ai.attack-wave-size.units: must be a whole number",
        "zqmod.yaml:8:18: hacks.ui.whiteboard: must be true, false or the rule's parameters"}},
      {"hacks: {ai.income-multipliers: none}\n",
       {"zqmod.yaml:6:32: hacks.ai.income-multipliers: must be true, false or the rule's parameters, or full"}},
      {"hacks: {ui.audio: {music: radio}, repair.healtime-self-heal: {cadence: 2}}\n",
       {"zqmod.yaml:6:27: hacks.ui.audio.music: must be one of cd, numbered-mp3, folder-scan",
        "zqmod.yaml:6:72: hacks.repair.healtime-self-heal.cadence: must be one of every-8-ticks, healtime-mask"}},
      {"hacks: {veterancy.model: {default-thresholds: [5, 5]}, ui.interface-fixes: {fixes: [radius-0, radius-0]}}\n",
       {"zqmod.yaml:6:47: hacks.veterancy.model.default-thresholds[1]: must be larger than the value before it",
        "zqmod.yaml:6:84: hacks.ui.interface-fixes.fixes[1]: stands there twice"}},
      {"hacks: {sharing.recorder-take-give: true}\n",
       {"zqmod.yaml:6:9: hacks.sharing.recorder-take-give: is a rule that this program does not carry out yet"}},
      {"limits: {units-per-player: {min: 300}}\n",
       {"zqmod.yaml:6:28: limits.units-per-player: does not keep min <= default"}},
      {"identity: {side-names: [One]}\nlayout: 5\n",
       {"zqmod.yaml:6:24: identity.side-names: must hold 2 values",
        "zqmod.yaml:7:9: layout: must hold keys and values"}},
      {"script-extensions: {get: {40000: unit.my-id}}\n",
       {"zqmod.yaml:6:27: script-extensions.get.40000: must be a number from -32768 to 32767 and the name of a value"}},
      {"a: [\n", {"zqmod.yaml:7:1: the text ends inside a value"}},
      {"a: [1\n  2]\n", {"zqmod.yaml:7:3: a character is not allowed here"}},
  };
  for (const auto& c : cases) {
    const ResolveResult result = resolve(c.text);
    // One mistake is enough to leave no profile, even if all other lines are right.
    EXPECT_FALSE(result.resolution) << c.text;
    EXPECT_THAT(lines(result.errors), ElementsAreArray(c.errors)) << c.text;
    EXPECT_THAT(lines(result.warnings), IsEmpty()) << c.text;
  }
  // Takes a whole text without the usual head, to reach mistakes in the head itself. The name of
  // the file is empty, so the messages begin with the colon.
  const auto head = [](std::string_view text) { return lines(resolve_profile(test::bytes_of(text), "", {}).errors); };
  EXPECT_THAT(head("zqmod: 2\nid: ../up\nname: X\nrequires: {base: other, catalogue: 9}"),
              ElementsAre(":1:8: zqmod: must be 1: this file was made for another program",
                          ":2:5: id: must be a name of 1 to 64 letters, digits, hyphens, underscores and full stops",
                          ":4:18: requires.base: asks for other, but this game is bm-3.1c",
                          ":4:36: requires.catalogue: asks for rules of a newer version of this program"));
}

// A rule with {} is switched on but keeps the game's values, while true also takes the values
// meant for switching it on. Where those equal the game's values, true changes nothing either, and
// the advice is to give values of one's own.
TEST(ModResolver, WhatChangesNothingIsTold) {
  const std::string own = "is on, but with the game's own values, so it changes nothing: ";
  const std::string idle = "is known, but nothing in this program asks for it, so it changes nothing";
  const struct {
    const char* text;
    std::string warning;
  } cases[] = {
      {"hacks: {units.id-reuse-delay: {}}\n",
       "zqmod.yaml:6:9: hacks.units.id-reuse-delay: " + own + "write true, or values of your own"},
      {"hacks: {ai.squad-assignment: {rules: baseline}}\n",
       "zqmod.yaml:6:9: hacks.ai.squad-assignment: " + own + "write true, or values of your own"},
      {"hacks: {ai.attack-wave-size: true}\n",
       "zqmod.yaml:6:9: hacks.ai.attack-wave-size: " + own + "give it values of your own"},
      {"hacks: {units.ignore-null-death-record: true}\n",
       "zqmod.yaml:6:9: hacks.units.ignore-null-death-record: " + idle},
      {"hacks: {ui.display-modes: {min-height-768: true, dx-warning: false}}\n",
       "zqmod.yaml:6:50: hacks.ui.display-modes.dx-warning: " + idle},
      {"identity: {replay-network-version: [4, 4]}\n", "zqmod.yaml:6:12: identity.replay-network-version: " + idle},
      {"hacks: {ui.megamap: {}, intel.allied-los-sharing: {}, units.id-reuse-delay: {ticks: 3}}\n", ""},
      {"hacks: {units.id-reuse-delay: false}\n", ""},
  };
  for (const auto& c : cases) {
    const ResolveResult result = resolve(c.text);
    ASSERT_TRUE(result.resolution) << c.text;
    // Either no line or exactly one, so that a second, unexpected warning fails as well.
    const std::vector<std::string> expected(c.warning.empty() ? 0 : 1, c.warning);
    EXPECT_EQ(lines(result.warnings), expected) << c.text;
  }
}

// Unlike an unknown rule under hacks, which is an error, an unknown key elsewhere only gives a
// warning, and the profile still resolves.
TEST(ModResolver, UnknownKeysAreToldAndPassedOver) {
  const ResolveResult result = resolve("colour: red\nlayout: {directory: x, directories: {unit: y}}\n");
  ASSERT_TRUE(result.resolution);
  EXPECT_THAT(lines(result.warnings),
              ElementsAre("zqmod.yaml:6:1: colour: is not a known key, so it changes nothing",
                          "zqmod.yaml:7:10: layout.directory: is not a known key, so it changes nothing",
                          "zqmod.yaml:7:38: layout.directories.unit: is not a known key, so it changes nothing"));
}

// Two players whose files say the same in another order must get the same digests. That covers the
// rules, the codes, the members of a list of states, and 8 written as 8.0.
TEST(ModResolver, DigestsDontDependOnTheOrder) {
  const std::string first = digests(
      profile_of("hacks: {ui.whiteboard: true, ai.attack-wave-size: {units: 8}, orders.weapons-free-while-busy: "
                 "{states: [repair, capture]}}\nscript-extensions: {get: {2: unit.my-id, 1: unit.min-id}}"));
  const std::string second = digests(
      profile_of("script-extensions: {get: {1: unit.min-id, 2: unit.my-id}}\nhacks: {orders.weapons-free-while-busy: "
                 "{states: [capture, repair]}, ai.attack-wave-size: {units: 8.0}, ui.whiteboard: true}"));
  EXPECT_EQ(first, second);
}

TEST(ModResolver, ParametersFollowSettings) {
  const std::string text =
      "hacks: {ai.attack-wave-size: {units: {setting: Rules/WaveSize, default: 9}}, setup.ai-player-name-format: "
      "{format: {registry: AiName}}, ui.build-preview: {fill: {registry: Fill}}}\n";
  ResolveOptions options;
  // No setting is given yet, so the default in the profile holds.
  EXPECT_EQ(profile_of(text).match_rules.ai_attack_wave_size.units, 9);
  // The first list has values from the settings file, the second those from the registry. Names
  // match in any case of letters.
  options.settings = {{{"rules/wavesize", "012"}}, {{"AiName", "007"}, {"Fill", "1"}}};
  const ModProfile profile = profile_of(text, options);
  // "012" is read as the decimal number 12, not as octal, which would give 10. The parameter
  // decides: the same kind of text stays "007" for a name below, and "1" becomes true for a
  // switch.
  EXPECT_EQ(profile.match_rules.ai_attack_wave_size.units, 12);
  EXPECT_STREQ(profile.match_rules.setup_ai_player_name_format.format, "007");
  EXPECT_TRUE(profile.ui.build_preview.fill);
  options.settings.file_values[0].value = "many";
  const ResolveResult result = resolve(text, options);
  ASSERT_TRUE(result.resolution);
  // A setting that doesn't fit is only a warning, since the mod itself isn't wrong, and the
  // default is used. The message points to the name of the setting in the profile.
  EXPECT_EQ(result.resolution->profile.match_rules.ai_attack_wave_size.units, 9);
  EXPECT_THAT(lines(result.warnings),
              ElementsAre("zqmod.yaml:6:48: hacks.ai.attack-wave-size.units: does not take \"many\" from the setting "
                          "Rules/WaveSize: it must be a whole number"));
}

// Overrides are the player's own choices on top of a mod. They are stored as one line of text, and
// reading that line must give back the same list.
TEST(ModHacks, OverridesAreWrittenAndReadBack) {
  const std::vector<HackOverride> overrides = {
      {"ai.attack-wave-size", true, {{"units", make_integer(20)}}},
      {"ui.whiteboard", false, {}},
      {"ui.interface-fixes", true, {{"fixes", parse_value("[radius-0, bar-clamp]")}}},
      {"units.build-rotation", true, {}}};
  const std::string text = overrides_text(overrides);
  // An override without parameters becomes plain true or false, one with parameters a group of
  // keys and values.
  EXPECT_EQ(
      text,
      "{\"ai.attack-wave-size\":{\"units\":20},\"ui.whiteboard\":false,\"ui.interface-fixes\":{\"fixes\":[\"radius-"
      "0\",\"bar-clamp\"]},\"units.build-rotation\":true}");
  EXPECT_EQ(read_overrides(text), overrides);
  // A text of another form or one that breaks off gives no overrides at all, not a part of them.
  EXPECT_THAT(read_overrides("[1]"), IsEmpty());
  EXPECT_THAT(read_overrides("{\"a\":"), IsEmpty());
  EXPECT_EQ(find_override(overrides, "none"), nullptr);

  ResolveOptions options;
  options.overrides = overrides;
  // 0 units is below the smallest value allowed, and the next entry names a rule that doesn't
  // exist. Both are left out without harm to the others.
  options.overrides.push_back({"ai.patrol-group-size", true, {{"units", make_integer(0)}}});
  options.overrides.push_back({"ai.of-long-ago", true, {}});
  const std::string hacks = "hacks: {ui.whiteboard: true, ai.patrol-group-size: {units: 4}}";
  const ModProfile profile = profile_of(hacks, options);
  EXPECT_EQ(profile.match_rules.ai_attack_wave_size.units, 20);
  // The mod switches the whiteboard on, and the override wins.
  EXPECT_FALSE(profile.ui.whiteboard.on);
  EXPECT_TRUE(profile.ui.interface_fixes.fixes[fix_bar_clamp]);
  EXPECT_EQ(profile.match_rules.ai_patrol_group_size.units, 4) << "an override that doesn't fit is passed over";
  const std::string why = "fits no rule of this program; the override is left out";
  // The messages have no line or column, as an override has no place in the file. They don't come
  // in the order in which the two were added.
  EXPECT_THAT(lines(resolve(hacks, options).warnings), ElementsAre("zqmod.yaml: hacks.ai.of-long-ago: " + why,
                                                                   "zqmod.yaml: hacks.ai.patrol-group-size: " + why));
}

// Walks through the table of rules and checks it against itself, so a mistake in an entry shows
// here and not first in a mod that uses it.
TEST(ModRegistry, EveryEntryIsWhole) {
  std::vector<std::string> areas;
  for (const registry::Entry& entry : registry::table().entries) {
    EXPECT_FALSE(entry.summary.empty()) << entry.name;
    const std::span<const registry::Parameter> parameters = registry::parameters_of(entry);
    std::vector<Value> baseline, on;
    for (const registry::Parameter& parameter : parameters) {
      for (const u16 literal : {parameter.baseline, parameter.on}) {
        Value checked;
        // Both the value of the game and the one for switching on must pass the same check as a
        // value from a mod, or a rule could not be written with its own defaults.
        const auto problem = registry::check_value(parameter.spec, registry::literal_value(literal), "", checked);
        EXPECT_FALSE(problem) << entry.name << " " << parameter.name << ": " << problem->message;
      }
      // The values are kept in the order of the parameters, which is how a constraint finds those
      // it compares.
      baseline.push_back(registry::literal_value(parameter.baseline));
      on.push_back(registry::literal_value(parameter.on));
    }
    for (const registry::Constraint& constraint : registry::constraints_of(entry)) {
      EXPECT_TRUE(registry::holds(constraint, baseline)) << entry.name << ": " << constraint.text;
      EXPECT_TRUE(registry::holds(constraint, on)) << entry.name << ": " << constraint.text;
    }
    if (entry.kind == registry::EntryKind::hack) {
      // An area without a title gets its key back, so equality means that the title is missing.
      EXPECT_NE(registry::area_title(entry.area_key), entry.area_key) << entry.name;
    }
  }
  EXPECT_EQ(registry::find_entry("ai.attack-wave-size")->title, "Attack Wave Size");
  EXPECT_EQ(registry::find_entry("ui.whiteboard")->title, "Whiteboard");
  EXPECT_EQ(registry::find_parameter(*registry::find_entry("ui.whiteboard"), "size"), -1);
  // The argument is a place in the table of values, and this one lies past its end.
  EXPECT_THROW(registry::literal_value(0xFFFF), std::out_of_range);
}

}  // namespace zq::data::mod_profile
