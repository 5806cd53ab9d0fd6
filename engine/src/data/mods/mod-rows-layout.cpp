// The settings of a mod for its folders and limits.
#include "data/mods/mod-registry-rows.h"

namespace zq::data::mod_profile::registry {
namespace {

// A row with a single nameless parameter that takes any text, which the resolver reads as the
// entry's plain value. The baseline is a literal in the manifest's notation, so inner quotes as in
// '*.VMX' belong to the notation and not to the value.
EntryRow only(const char* name, const char* summary, const char* baseline) {
  return {name, summary, {{"", text(), baseline}}};
}

}  // namespace

// Rows for entries that hold one value each. The part before the first full stop is the section in
// which a manifest writes the entry, and it must be one that the resolver reads. Renaming a row
// turns the old key in existing mods into an unknown one, which is only warned about and then has
// no effect.
std::vector<EntryRow> layout_rows() {
  // Shared by the two network versions, whose baseline [3, 1] has two whole numbers; the bounds
  // are those of a signed number of 32 bits.
  const SpecRow version = list_of(whole("-2147483648", "2147483647"), SpecType::integer_list, 2);
  // For pairs such as the side names, where the place in the list tells which one is meant.
  const SpecRow two_texts = list_of(text("29"), SpecType::string_list, 2);
  // Used for the elimination messages, whose baseline holds three texts parted by commas; a text
  // with a comma of its own would need quotes there.
  const SpecRow three_texts = list_of(text(), SpecType::string_list, 3);
  // Changing a baseline changes the digests of profiles that leave the entry alone. For data-keys
  // and identity.network-version this includes the simulation digest; for the others here it is
  // the full digest only. add_digests finds identity.network-version by its name, so that row has
  // to keep it.
  return {
      only("identity.settings-file", "The settings file that the mod's game reads.", "brunma.ini"),
      only("identity.registry-root", "Where the mod's game keeps its settings.", "Software\\Thornel Entertainment"),
      {"identity.network-version",
       "Players may join games whose first number is not lower than theirs.",
       {{"", version, "[3, 1]"}}},
      idle({"identity.replay-network-version", "The same, for recorded games.", {{"", version, "[3, 1]"}}}),
      only("identity.display-version", "The version that the main menu shows, unless that is in high resolution.",
           "v3.1"),
      {"identity.side-names", "The names of the two sides.", {{"", two_texts, "[Arm, Core]"}}},

      only("layout.revision-archive", "The archive that wins over all others.", "rev31.gp3"),
      only("layout.map-units-section", "The section of a map that lists its units.", "units"),
      only("layout.directories.gamedata", "The folder of the game's tables.", "gamedata"),
      only("layout.directories.guis", "The folder of the panels.", "guis"),
      only("layout.directories.unitpics", "The folder of the unit pictures.", "unitpics"),
      only("layout.directories.weapons", "The folder of the weapons.", "Weapons"),
      only("layout.directories.download", "The folder of the added build buttons.", "download"),
      only("layout.directories.units", "The folder of the units.", "units"),
      only("layout.directories.ai", "The folder of the computer players' profiles.", "ai"),
      only("layout.archive-patterns.vmx", "Archives that are found second.", "'*.VMX'"),
      only("layout.archive-patterns.ufo", "Archives that are found third.", "'*.UFO'"),
      only("layout.archive-patterns.hpi", "Archives that are found fourth. What else ends in .hpi follows them.",
           "'*.HPI'"),
      only("layout.file-extensions.unit-definition", "How the names of unit files end.", "FBI"),

      only("data-keys.weapons.not-to-air", "A key of weapons; 1 keeps them from shooting at aircraft.", "''"),
      only("data-keys.weapons.surface-fire", "A key of weapons; 1 lets torpedoes hit what stands on land.", "''"),
      only("data-keys.weapons.not-to-underwater",
           "A key of weapons; 1 keeps them from shooting at what is under water.", "''"),
      only("data-keys.weapons.no-map-alert",
           "A key of weapons; 1 keeps shots that nobody fired and that do no damage off the radar.", "''"),
      only("data-keys.veterancy.thresholds", "A key of units: the kills for each level, as 3 6 12.", "''"),
      only("data-keys.veterancy.accuracy-rate", "A key of units: so many kills make their aim better by a step.", "''"),
      only("data-keys.units.build-facings", "A key of units: the sides that a building may face, as letters of SENW.",
           "''"),
      only("data-keys.ui.preview-pieces",
           "A key of units: the pieces that the building's preview shows, with commas between them.", "''"),
      only("data-keys.ui.preview-pieces-by-facing",
           "The same for one side: the key's name with S, E, N or W behind it.", "''"),
      only("data-keys.ui.preview-object", "A key of units: the model that the building's preview shows instead.", "''"),
      only("data-keys.ui.preview-face-opponent", "A key of units; 1 turns the building's preview towards the opponent.",
           "''"),

      only("strings.status.nanolathing", "What a building unit does.", "Nanolathing"),
      only("strings.status.paralyzed", "What a paralyzed unit does.", "Paralyzed"),
      only("strings.message.exit-confirm", "Asked before the player leaves a match.",
           "Surrender this battle and exit to Windows?"),
      only("strings.message.kill-lead", "Tells who leads: a name, then a number.",
           "'%s has taken the lead with %d kills'"),
      {"strings.message.elimination",
       "What became of a player's units.",
       {{"", three_texts,
         "[forces have been obliterated, vermin have been exterminated, forces have gone to a better place]"}}},
      only("strings.gadget.credits", "The name of the gadget in the main menu that shows the credits.", "Credits"),
      {"strings.cheat.sing-sounds", "The sounds of units that sing.", {{"", two_texts, "[honk, sing]"}}},

      only("media.movies.logo", "Shown first of all.", "1.zrb"),
      only("media.movies.intro", "Shown before the main menu.", "2.zrb"),
      only("media.movies.ending-a", "Shown when the first side has won its campaign.", "3.zrb"),
      only("media.movies.ending-b", "Shown when the second side has won its campaign.", "4.zrb"),
      only("media.movies.credits", "Shown with the credits.", "5.zrb"),
  };
}

// Rows for entries with named parameters, which a manifest writes as a map. A mod may name just
// some of them, and the others keep the value in force. The whole limits section goes into the
// simulation digest, so a new baseline, parameter or name here changes that digest even for the
// game without a mod.
std::vector<EntryRow> limit_rows() {
  // Bounds for one parameter at a time; how the parameters relate is left to the constraints. Both
  // ends are allowed.
  const SpecRow units = whole("1", "6553");
  // Shared by bitset-bits and category-mask-types. Their summaries say that the larger one counts,
  // so 1024 in one and 512 in the other means 1024.
  const SpecRow types = whole("1", "65536");
  // The constraints of units-per-player are tested on the merged values: 20, 250 and 500 keep min,
  // default and max in order. "{default: 600}" alone is refused because max is still 500, while
  // "{default: 600, max: 600}" passes. limits-screen-fallback is in no constraint, so it may lie
  // outside min and max. A baseline has to keep its own row's constraints, or a mod that changes a
  // single parameter would be refused for values that it never wrote.
  return {
      {"limits.units-per-player",
       "How many units a player may have.",
       {{"default", units, "250"},
        {"min", units, "20"},
        {"max", units, "500"},
        {"limits-screen-fallback", units, "101"}},
       {{"min", Comparison::at_most, "default"}, {"default", Comparison::at_most, "max"}}},
      {"limits.unit-types",
       "Up to how many kinds of units belong to categories. More may play.",
       {{"bitset-bits", types, "512"}, {"partial-widening", flag(), "false"}}},
      {"limits.category-mask-types", "The same; the larger of the two counts.", {{"types", types, "512"}}},
      {"limits.effects",
       "How many effects there may be at once.",
       {{"queue", whole("1", "1000000"), "400"}, {"reserve", whole("1", "1000000"), "1000"}}},
      {"limits.path-search-budget", "How far units look for a way.", {{"nodes", whole("1", "1000000"), "1333"}}},
      {"limits.build-list-entries",
       "How many entries of a build list are kept, and what becomes of the others.",
       {{"copy", whole("1", "1024"), "30"}, {"overflow", one_of({"cut", "kept"}), "cut"}}},
      {"limits.model-composite",
       "The largest picture that is made of a model, where clamp-oversize is on.",
       {{"width", whole("1", "16384"), "600"},
        {"height", whole("1", "16384"), "600"},
        {"clamp-oversize", flag(), "false"}}},
  };
}

}  // namespace zq::data::mod_profile::registry
