// The settings of a mod that change the program around the match.
#include "data/mods/mod-registry-rows.h"

namespace zq::data::mod_profile::registry {

// Builds a new vector at each call, in the order written: first the network, then the recorder,
// then the interface. It has the same shape as match_rows, and each row is made by rule or written
// out where it needs comparisons between its settings. The specs above the list are there because
// several settings share them or because they would be long inside a row.
std::vector<EntryRow> program_rows() {
  // For the two times of network.vote-reject, which begin with 60 and 90. The range starts at 1,
  // so a vote can't be given no time at all, and ends at 3600, an hour. Other times in this list
  // have their own ranges and units: gap-ms counts milliseconds, so its upper bound of 600000 is
  // ten minutes.
  const SpecRow seconds = whole("1", "3600");
  // Shared by the four distances of ui.click-snap. The range has to include 0, which is the first
  // value of all four. It doesn't relate a default to its maximum; the comparisons at the end of
  // that row do so.
  const SpecRow cells = whole("0", "100");
  // Exactly five whole numbers, as in [0, 0, 0, 0, 512]. Unlike the thresholds of veterancy, they
  // needn't increase, so zeros may repeat. Whoever changes the 5 has to change the length of the
  // list in ui.megamap with it.
  const SpecRow rings = list_of(whole("0", "65535"), SpecType::integer_list, 5);
  // In ui.click-snap the comparisons keep each default at or below its maximum: 12 with a maximum
  // of 10 is refused though both are within 0 to 100, while the first values 0 and 0 pass, as
  // equal numbers are allowed. The row is written out because the calls of rule here take no
  // comparisons. In ui.interface-fixes and the lobby buttons, the first value [] picks nothing and
  // the second names every choice, nine and four of them, so a new word has to go into the spec
  // and into that text.
  return {
      rule("network.chat-extension-channel", "Players' programs talk through the chat.",
           {{"framing", revised(), "baseline", "revised"}}),
      rule("network.vercheck", "Players may only join games whose network version is theirs.",
           {{"revision", revised(), "baseline", "revised"}}),
      acts_alone(rule("network.vote-reject", "Players may vote others out.",
                      {{"vote-timeout-s", seconds, "60", nullptr, "seconds"},
                       {"timeout-vote-s", seconds, "90", nullptr, "seconds"}})),
      rule("network.lag-guard", "How long a player may be silent.",
           {{"gap-ms", whole("0", "600000"), "0", nullptr, "ms"}}),
      rule("network.commander-start-sync", "Until when commanders take no orders.",
           {{"tick", whole("0", "1000000"), "0", nullptr, "ticks"}}),
      rule("network.preserve-remote-player-colour",
           "Players keep the colours of the battle room, also when another machine tells of a new one during the "
           "match."),
      idle(rule("network.session-desc-clear", "The description of a session ends with it, as always.")),
      rule("network.host-stays-as-watcher", "A defeated host goes on watching."),
      rule("network.recorder-session-commands", "The recorder takes commands in the battle room.",
           {{"available", flag(), "false", "true"}}),
      acts_alone(rule("recorder.bm-demo-recorder", "Every match between machines is recorded.",
                      {{"header-version", whole("0", "255"), "5"},
                       {"manual-extension", text("16"), ".bmd"},
                       {"auto-extension", text("16"), ".bmd"},
                       {"registry-root", text(), "''"},
                       {"compress-files", flag(), "true"},
                       {"cheat-notices", flag(), "true"},
                       {"weapon-id-patch", flag(), "false"}})),
      idle(rule("recorder.ten-player-replay", "Recorded games hold ten players, as always.",
                {{"form", revised(), "baseline", "revised"}})),

      acts_alone(rule(
          "ui.megamap",
          "Tab and the mouse wheel open a map of the whole battlefield, while the setting \"Mouse wheel zoom\" is off.",
          {{"enhanced-minimap", flag(), "false", "true"},
           {"dither", flag(), "false"},
           {"feature-blobs", flag(), "false", "true"},
           {"ring-minimums", rings, "[0, 0, 0, 0, 512]"},
           {"icon-categories", whole("0", "1000"), "0", "100"}})),
      rule("ui.whiteboard", "Allies draw and write on the battlefield."),
      rule("ui.resource-panel",
           "A panel shows the time, the wind and the tide, and what those players have whom one may see."),
      rule("ui.camera-sharing", "The radar shows where allies on other machines look."),
      rule("ui.allied-unit-display", "The radar shows the units of allies as friends."),
      acts_alone(rule(
          "ui.selection-shortcuts",
          "More keys and clicks that select units: Ctrl+B takes the next idle builder, Ctrl+F the next idle factory.",
          {{"same-type-bitset-fix", flag(), "false", "true"}})),
      rule("ui.build-tools",
           "Rows and rings of buildings: hold X and click where a row begins and ends, or once on a building for a "
           "ring around it."),
      {"ui.click-snap",
       "Clicks find the metal or the wreck beside them.",
       {{"mex-default", cells, "0", "3", "cells"},
        {"mex-max", cells, "0", "10", "cells"},
        {"wreck-default", cells, "0", "3", "cells"},
        {"wreck-max", cells, "0", "10", "cells"}},
       {{"mex-default", Comparison::at_most, "mex-max"}, {"wreck-default", Comparison::at_most, "wreck-max"}}},
      acts_alone(rule("ui.build-preview", "The building shows before it is placed, and can be turned.",
                      {{"fill", flag(), "false", "true"}})),
      rule("ui.options-dialog", "Ctrl+F2 opens the settings of these additions in a match."),
      acts_alone(rule("ui.share-dialog-and-lobby-buttons",
                      "More buttons where players share and meet. CRCREPORT only asks the recorders of other programs.",
                      {{"lobby-buttons", some_of({"autoteam", "autopause", "randomteam", "crcreport"}), "[]",
                        "[autoteam, autopause, randomteam, crcreport]"}})),
      rule("ui.text-rendering", "How texts are written.",
           {{"unicode", flag(), "false", "true"}, {"chat-backdrop", flag(), "false", "true"}}),
      rule("ui.veterancy-label", "Units show their level."),
      rule("ui.map-features-ignore-los",
           "What the fog hides of the map, walls and features with nodrawundergray=1, always shows to this player, or "
           "with 11 to all.",
           {{"feature-owner", whole("0", "255"), "10"}}),
      rule("ui.unit-voice-fixes", "When units say something.",
           {{"reclaim-voice-once", flag(), "false", "true"},
            {"vtol-reclaim-voice-at-start", flag(), "false", "true"},
            {"landing-fail-voice", whole("0", "22"), "7"}}),
      rule("ui.effects-tweaks", "Whether weapons with endsmoke=1 also explode, and whether explosions smoke.",
           {{"endsmoke-explosion", flag(), "false", "true"}, {"explosion-smoke-puff", flag(), "true"}}),
      rule("ui.interface-fixes",
           "Mends small faults of the panels. build-toggle and downloadmenu-zero have nothing to mend here.",
           {{"fixes",
             some_of({"range-ring-3", "radius-0", "nanoframe-raster", "bar-clamp", "pad-cursor", "cursor-reset",
                      "build-toggle", "downloadmenu-zero", "resurrect-spelling"}),
             "[]",
             "[range-ring-3, radius-0, nanoframe-raster, bar-clamp, pad-cursor, cursor-reset, build-toggle, "
             "downloadmenu-zero, resurrect-spelling]"}}),
      rule("ui.endgame-stats", "A voice tells of a victory."),
      rule("ui.audio", "Where the music comes from.",
           {{"music", one_of({"cd", "numbered-mp3", "folder-scan"}), "cd", "folder-scan"}}),
      rule("ui.display-modes",
           "Print Screen and Ctrl+F9 name their pictures after the map and its players. With min-height-768 no screen "
           "below 1024x768 is offered.",
           {{"min-height-768", flag(), "false", "true"}, {"dx-warning", flag(), "true"}}),
      unwritten(rule("ui.external-exports", "Other programs can follow the match.",
                     {{"live-export", flag(), "false", "true"}, {"lobby-state-export", flag(), "false", "true"}})),
  };
}

}  // namespace zq::data::mod_profile::registry
