// What `--help` prints.
#include "app/core/options/usage-text.h"

#include <cstdio>

#include "app/core/extensions/extension.h"

namespace zq::app {
namespace {

// The usage is cut into pieces so that an extension's text can go between them. Neighbouring
// literals are joined with nothing added, so each must carry its own space at the end, even where
// a line breaks inside a bracket, as between `[--mod ` and `FILE]`. The last space separates this
// piece from whatever is printed next.
constexpr const char* before_checks_of_extensions =
    "usage: zaqmire [--game-dir PATH | --choose-game-dir] [--remember-game-dir PATH] [--archive PATH]... [--mod "
    "FILE] [--mod-dir PATH | --content-overlay PATH | --base-game] [--print-profile] [--visuals-dir PATH] "
    "[--accept-unimplemented-hacks] [--skip-intro] [--frames N] [--headless-check] [--snapshot PATH.ppm] "
    "[--preferences-file PATH] [--data-dir PATH] [--user-folder PATH] [--local-control | --windowless-control | "
    "--control-socket PATH] [--workbench] [--mute] [--check-navigation] [--check-terminal-session] "
    "[--check-match-dialogs] [--check-match-layers] [--check-render-tiers [--force-capable]] [--check-match-orders] "
    "[--check-factory-orders] [--check-unit-speech] [--check-download-builds] [--check-stockpile-builds] "
    "[--check-unit-page-memory] [--check-side-column] [--check-match-bars] [--check-unit-pages "
    "whole|scaled:TYPE,...] [--check-kill-board] [--check-unit-language TAG] [--check-patrol-reclaim] "
    "[--check-reclaim-cursor] [--check-pointer-interfaces] [--check-pad-controls] [--check-touch-controls] "
    "[--check-game-files] [--check-multiplayer-menu] [--check-load-save] [--check-frontend-controls] "
    "[--check-scroll-bars] [--check-engine-settings [--force-capable]] [--check-user-folder] [--check-mod-switch] "
    "[--check-mod-warning] [--check-mod-install] [--check-renderer-ladder [--render-fault POINT[@FRAME]]] "
    "[--check-briefing-narration] [--check-director-view] [--check-ground-view] [--check-director-render] "
    "[--check-interpolation] [--check-unit-playout] [--check-continuous-motion FIXTURE --continuous-motion-output "
    "DIR --continuous-motion-phase calibrate|verify] [--trace-input] [--reverse-wheel-zoom] ";
// Follows the extension's first text, or directly the piece above when there is none:
// `[--reverse-wheel-zoom] ` then runs on into `[--debug-order-lines]` with a single space between
// them.
constexpr const char* before_play_of_extensions =
    "[--debug-order-lines] [--max-fps N] [--hardware-acceleration[=off|basic|full] | --no-hardware-acceleration] "
    "[--native-density] [--full-screen] [--benchmark FRAMES] [--match-ticks N [--frame-rate FPS [--frame-log FILE] "
    "[--scroll-camera] [--march] [--follow] [--frame-clock MS]]] [--campaign NAME --mission N [--past-outcome] "
    "[--restart-at TICK]] [--resolution WxH] [--touch-controls] [--game-files-route "
    "folder|demo|copy-yourself|manage] [--game-files-expect "
    "main-menu|stopped-kept|resumed|not-a-game|short-space|next-start] [--game-files-source PATH] "
    "[--game-files-free-bytes N] [--game-files-copy-rate BYTES] [--game-files-stop-after BYTES] "
    "[--no-game-files-screen] [--zoom FACTOR] [--combat UNITS [--busy-combat]] [--stage FILE] [--reclaim-check] "
    "[--camera X,Z] ";
// Ends inside an open bracket, after "such as ", so that an extension can put its own switches
// ahead of the common ones. The bracket is closed by `last_lines`, and the two must be changed
// together.
constexpr const char* before_switches_of_extensions =
    "[--save-after TICK] [--save-file PATH.sav] [--load PATH.sav] [--give-orders] [--seed N] [--trace-digest FILE] "
    "[--trace-units FILE] [--trace-lookups FILE] [--trace-resources FILE] [--draw-threads N] [--capture-video "
    "PATH.mp4] [--showcase arm-first-mission|skirmish-battle] [--showcase-seconds SECONDS] [--install-mod "
    "FILE.zqmod]... [--generate-script RECORDING [--output PATH.zqscript|PATH.zqmovie] [--resolution WxH]] "
    "[--render-script PATH.zqscript|PATH.zqmovie [--output DIR] [--chunks A-B] [--stills F,F...]] [game switches "
    "such as ";
// Closes the bracket left open above and holds the first line break of the built-in text;
// everything before it is one long line that the terminal wraps.
constexpr const char* last_lines =
    "-d -s] [LANGUAGE]\n"
    "--generate-script plans a director script from a recording an extension of this build replays;\n"
    "--render-script renders a director script, or a bundle of one and its recording, to video (docs/director.md).\n";

}  // namespace

// Writes to standard output, since the help was asked for and is not an error. The order of the
// calls is the order of the text, and each extension text is fetched only when its turn comes,
// after the pieces before it have been written.
void print_usage(const Extension& extension) {
  const auto print = [](const char* text) {
    // An extension with nothing to add at a place may return null, and fputs must not be given a
    // null pointer. Nothing is printed then, and the pieces on both sides still join properly.
    // fputs also adds no line break of its own, which lets the pieces form one line.
    if (text) std::fputs(text, stdout);
  };
  const auto added = [&](ExtensionText kind) { return call_hook_or_raise(extension, &Extension::text, kind); };
  print(before_checks_of_extensions);
  print(added(ExtensionText::usage_first));
  print(before_play_of_extensions);
  print(added(ExtensionText::usage_second));
  print(before_switches_of_extensions);
  print(added(ExtensionText::usage_third));
  print(last_lines);
  // Starts on a fresh line, because `last_lines` ends with a line break. An extension that wants
  // its text to end with one must include it.
  print(added(ExtensionText::after_usage));
}

}  // namespace zq::app
