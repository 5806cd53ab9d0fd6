// What `--help` prints.
#include "app/core/options/usage-text.h"

#include <cstdio>
#include <string>
#include <string_view>

#include "app/core/extensions/extension.h"

namespace zq::app {
namespace {

struct Section {
  const char *title, *options;
  ExtensionText added = ExtensionText::after_usage;  // that one has a place of its own
};
constexpr Section sections[] = {
    {"The game and its mods",
     "[--game-dir PATH | --choose-game-dir] [--remember-game-dir PATH] [--archive PATH]... [--mod FILE] "
     "[--mod-dir PATH | --content-overlay PATH | --base-game] [--install-mod FILE.zqmod]... [--print-profile] "
     "[--accept-unimplemented-hacks] [--visuals-dir PATH]"},
    {"The player's files", "[--preferences-file PATH] [--data-dir PATH] [--user-folder PATH]"},
    {"Window, sound and controls",
     "[--skip-intro] [--mute] [--full-screen] [--resolution WxH] [--native-density] [--max-fps N] "
     "[--hardware-acceleration[=off|basic|full] | --no-hardware-acceleration] [--reverse-wheel-zoom] "
     "[--touch-controls]"},
    {"What to play",
     "[--campaign NAME --mission N [--difficulty 0|1|2] [--past-outcome] [--restart-at TICK]] [--load PATH.sav] "
     "[--seed N]"},
    {"Between machines", "", ExtensionText::usage_second},
    {"Other programs that play (docs/local-control.md)",
     "[--local-control | --windowless-control | --control-socket PATH] [--workbench]"},
    {"Films (docs/director.md)",
     "[--generate-script RECORDING [--output PATH.zqscript|PATH.zqmovie] [--resolution WxH]] "
     "[--render-script PATH.zqscript|PATH.zqmovie [--output DIR] [--chunks A-B] [--stills F,F...]] "
     "[--capture-video PATH.mp4] [--showcase arm-first-mission|skirmish-battle] [--showcase-seconds SECONDS]"},
    {"For developers: runs that end by themselves (docs/developing.md)",
     "[--frames N] [--headless-check] [--snapshot PATH.ppm] [--benchmark FRAMES] [--match-ticks N [--frame-rate FPS "
     "[--frame-log FILE] [--scroll-camera] [--march] [--follow] [--frame-clock MS]]] [--combat UNITS [--busy-combat]] "
     "[--stage FILE] [--zoom FACTOR] [--camera X,Z] [--reclaim-check] [--save-after TICK] [--save-file PATH.sav] "
     "[--give-orders] [--trace-digest FILE] [--trace-units FILE] [--trace-lookups FILE] [--trace-resources FILE] "
     "[--draw-threads N] [--trace-input] [--debug-order-lines]"},
    {"For developers: self-checks",
     "[--check-navigation] [--check-terminal-session] [--check-match-dialogs] [--check-match-layers] "
     "[--check-render-tiers [--force-capable]] [--check-match-orders] [--check-factory-orders] [--check-unit-speech] "
     "[--check-download-builds] [--check-stockpile-builds] [--check-unit-page-memory] [--check-side-column] "
     "[--check-match-bars] [--check-unit-pages whole|scaled:TYPE,...] [--check-kill-board] "
     "[--check-unit-language TAG] [--check-patrol-reclaim] [--check-reclaim-cursor] [--check-pointer-interfaces] "
     "[--check-pad-controls] [--check-touch-controls] [--check-multiplayer-menu] [--check-load-save] "
     "[--check-frontend-controls] [--check-scroll-bars] [--check-engine-settings [--force-capable]] "
     "[--check-user-folder] [--check-mod-switch] [--check-mod-warning] [--check-mod-install] "
     "[--check-renderer-ladder [--render-fault POINT[@FRAME]]] [--check-briefing-narration] [--check-director-view] "
     "[--check-ground-view] [--check-director-render] [--check-interpolation] [--check-unit-playout] "
     "[--check-continuous-motion FIXTURE --continuous-motion-output DIR --continuous-motion-phase calibrate|verify]",
     ExtensionText::usage_first},
    {"For developers: the game files screen",
     "[--check-game-files] [--no-game-files-screen] [--game-files-route folder|demo|copy-yourself|manage] "
     "[--game-files-expect main-menu|stopped-kept|resumed|not-a-game|short-space|next-start] "
     "[--game-files-source PATH] [--game-files-free-bytes N] [--game-files-copy-rate BYTES] "
     "[--game-files-stop-after BYTES]"}};

// Lines break between options, never within one.
void print_options(std::string_view options) {
  constexpr std::size_t longest_line = 100;
  std::string line;
  const auto end_line = [&] {
    if (!line.empty()) std::printf(" %s\n", line.c_str());
    line.clear();
  };
  int depth = 0;
  for (std::size_t start = 0, i = 0; i <= options.size(); ++i) {
    const char c = i < options.size() ? options[i] : ' ';
    depth += (c == '[') - (c == ']');
    if (c != ' ' || depth != 0) continue;
    if (line.size() + i - start > longest_line) end_line();
    if (i > start) line.append(" ").append(options.substr(start, i - start));
    start = i + 1;
  }
  end_line();
}

}  // namespace

void print_usage(const Extension& extension) {
  const auto added = [&](ExtensionText kind) {
    const char* text = call_hook_or_raise(extension, &Extension::text, kind);
    return std::string{text ? text : ""};
  };
  std::puts("usage: zaqmire [OPTION]... [LANGUAGE]");
  for (const Section& section : sections) {
    const std::string more = section.added == ExtensionText::after_usage ? "" : added(section.added);
    if (!*section.options && more.empty()) continue;
    std::printf("\n%s\n", section.title);
    print_options(section.options);
    print_options(more);
  }
  std::puts("\nThe game's old switches");
  print_options(added(ExtensionText::usage_third) + "-d -s");
  std::puts("\nCtrl+Alt+M opens the menu of the game's window, with the keyboard controls.");
  std::fputs(added(ExtensionText::after_usage).c_str(), stdout);
}

}  // namespace zq::app
