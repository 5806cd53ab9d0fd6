/*
 * Checks the options as a set once they have been read, and fills in what they imply.
 * `apply_option_rules` runs the steps of `Rules` in a fixed order over one shared `Options`, and
 * the first broken rule throws. Steps also write to the options, for instance `headless_check`,
 * `skip_intro` or `seed`, and later steps read those values as if they had been typed. Moving a
 * step can therefore change which combinations are refused and whether a run counts as unattended.
 */
#include "app/core/options/option-rules.h"

#include <cstring>
#include <span>
#include <stdexcept>
#include <string>

#include "app/core/extensions/extension.h"
#include "app/core/options/options.h"
#include "app/core/options/value-parsers.h"
#include "platform/environment.h"
#include "ui/engine-settings/hardware-acceleration.h"

namespace zq::app {
namespace {

// What can't stand beside the check of the game-files screen. A refusal names the first in this order.
constexpr const char* beside_game_files_check[] = {"--game-dir",
                                                   "--choose-game-dir",
                                                   "--archive",
                                                   "--no-game-files-screen",
                                                   "--generate-script",
                                                   "--render-script",
                                                   "--check-director-view",
                                                   "--check-ground-view",
                                                   "--check-director-render",
                                                   "--check-interpolation",
                                                   "--check-continuous-motion",
                                                   "--check-unit-playout",
                                                   "--headless-check",
                                                   "--capture-video",
                                                   "--showcase",
                                                   "--benchmark",
                                                   "--check-navigation",
                                                   "--check-terminal-session",
                                                   "--check-match-dialogs",
                                                   "--check-load-save",
                                                   "--check-frontend-controls",
                                                   "--check-movie-routes",
                                                   "--check-scroll-bars",
                                                   "--check-options-volumes",
                                                   "--check-saved-volumes",
                                                   "--check-engine-settings",
                                                   "--check-user-folder",
                                                   "--check-mod-switch",
                                                   "--check-mod-warning",
                                                   "--check-mod-install",
                                                   "--install-mod",
                                                   "--check-renderer-ladder",
                                                   "--check-briefing-narration",
                                                   "--check-audio-routing",
                                                   "--check-match-layers",
                                                   "--check-render-tiers",
                                                   "--check-match-orders",
                                                   "--check-factory-orders",
                                                   "--check-unit-speech",
                                                   "--check-download-builds",
                                                   "--check-stockpile-builds",
                                                   "--check-unit-page-memory",
                                                   "--check-side-column",
                                                   "--check-match-bars",
                                                   "--check-unit-pages",
                                                   "--check-kill-board",
                                                   "--check-paused-save",
                                                   "--check-unit-language",
                                                   "--check-patrol-reclaim",
                                                   "--check-reclaim-cursor",
                                                   "--check-pointer-interfaces",
                                                   "--check-touch-controls",
                                                   "--check-pad-controls",
                                                   "--check-multiplayer-menu"};

// Holds references only, so it must not outlive the call that builds it. `exclusive` is the one
// result kept here rather than in the options: `derive_clock_and_audience` sets it and
// `check_local_control` reads it.
struct Rules {
  Options& options;
  const ArgumentWalk& command_line;
  const OptionRequests& requests;
  const Extension& extension;
  bool exclusive = false;  // a check or a benchmark, not the game

  // Asks the option's row in the table, which looks at the current value in `options` and not at
  // the typed words. An option that an earlier step has implied can so count as given. The name
  // must be one that the table holds.
  bool given(const char* name) const { return option_given(options, name); }
  const char* first_given(u8 trait) const { return app::first_given(options, trait); }
  // Follows the order of `names`, while the overload for a trait follows the order of the table.
  const char* first_given(std::span<const char* const> names) const {
    for (const char* name : names) {
      if (given(name)) return name;
    }
    return nullptr;
  }
  // `line` is built before the call even when the rule holds. A message that appends a name which
  // may be null must therefore stand behind an `if`, as in `check_director_scripts` and
  // `check_game_files`.
  static void refuse_if(bool broken, const std::string& line) {
    if (broken) throw std::runtime_error(line);
  }

  void check_values_that_belong_together() const;
  void read_environment();
  void check_continuous_motion();
  void check_director_scripts();
  void check_scenes();
  void check_game_files();
  void derive_clock_and_audience();
  void check_local_control();
  void check_game_folders_and_mods();
};

void Rules::check_values_that_belong_together() const {
  // The two sides differ when just one of the options is there. "--campaign x" alone gives false
  // != true and is refused; with neither, true equals true. Mission 0 counts as a mission, since
  // presence is tested and not the number.
  refuse_if(options.campaign.empty() != !options.mission, "--campaign and --mission are used together");
  // Testing the mission is enough, because the rule before has tied it to the campaign.
  refuse_if(options.restart_at && !options.mission, "--restart-at needs --campaign and --mission");
  refuse_if(given("--trace-units") && !given("--trace-digest"), "--trace-units needs --trace-digest");
  if (options.frame_rate) {
    refuse_if(!options.match_ticks || options.mission || options.save_after || given("--load"),
              "--frame-rate draws a headless skirmish of --match-ticks ticks");
  } else {
    static constexpr const char* companions[] = {"--frame-log", "--scroll-camera", "--march", "--follow",
                                                 "--frame-clock"};
    refuse_if(first_given(companions),
              "--frame-log, --scroll-camera, --march, --follow and --frame-clock need --frame-rate");
  }
}

void Rules::read_environment() {
  // Any text that isn't empty turns the lines on, even "0". The variable can't turn them off
  // again.
  if (!platform::environment_value("ZQ_DEBUG_ORDER_LINES").value_or("").empty()) options.debug_order_lines = true;
  const std::string threads = platform::environment_value("ZQ_DRAW_THREADS").value_or("");
  // The command line wins over the environment, and the variable isn't even parsed when the option
  // was given.
  if (!threads.empty() && !options.draw_threads) options.draw_threads = parse_draw_threads(threads, "ZQ_DRAW_THREADS");
}

void Rules::check_continuous_motion() {
  if (!given("--check-continuous-motion")) {
    refuse_if(given("--continuous-motion-output") || given("--continuous-motion-phase"),
              "continuous motion options need --check-continuous-motion");
    return;
  }
  // This also catches runs that `apply_option_rules` has just made headless, such as
  // --check-director-view.
  refuse_if(options.headless_check, "continuous motion rendered calibration needs the native SDL and Metal route");
  options.skip_intro = true;
  // The typed words are searched because many checks, --check-navigation among them, lack the
  // trait tested at the end of this method. Index 0 is skipped as the program's own name.
  for (int i = 1; i < command_line.count; ++i) {
    const std::string_view argument = command_line.arguments[i];
    refuse_if(argument.starts_with("--check-") && argument != "--check-continuous-motion",
              "continuous motion cannot combine other diagnostic routes");
  }
  const std::string& phase = options.continuous_motion_phase;
  // The phase is stored as plain text by the table, so this is where its two accepted words are
  // enforced.
  refuse_if(!given("--continuous-motion-output") || (phase != "calibrate" && phase != "verify"),
            "--check-continuous-motion needs --continuous-motion-output and --continuous-motion-phase "
            "calibrate|verify");
  // Covers what doesn't begin with "--check-", such as --benchmark, --load or --local-control.
  refuse_if(first_given(run_trait::no_motion_check), "continuous motion requires an exclusive diagnostic run");
}

void Rules::check_director_scripts() {
  const bool generate = given("--generate-script"), render = given("--render-script");
  refuse_if(generate && render, "--generate-script and --render-script cannot be used together");
  refuse_if(!generate && !render && given("--output"), "--output needs --generate-script or --render-script");
  refuse_if(!render && given("--chunks"), "--chunks needs --render-script");
  refuse_if(!render && given("--stills"), "--stills needs --render-script");
  // With neither script option the remaining rules don't apply, and nothing may be implied.
  if (!generate && !render) return;
  refuse_if(render && options.resolution_given,
            "--render-script takes the frame size from the script, not from --resolution");
  // The refused options are marked by a trait in the table, so a new option that can't stand
  // beside a script needs only that mark.
  if (const char* other = first_given(run_trait::no_script)) {
    refuse_if(true, std::string(render ? "--render-script" : "--generate-script") + " cannot be used with " + other);
  }
  // This reaches further than the two members. --headless-check has the `fixed_clock` trait, so
  // `derive_clock_and_audience` finds it given and sets `fixed_clock` and `exclusive`;
  // `check_local_control` then marks the run unattended and leaves it out of full screen unless
  // that was requested.
  options.skip_intro = options.headless_check = true;
}

void Rules::check_scenes() {
  if (options.check_ground_view) {
    refuse_if(options.headless_check,
              "--check-ground-view uses the native window and cannot be used with --headless-check");
    options.skip_intro = true;
    // A seed from the command line is kept; without one the view is the same on each run as far as
    // the seed decides it.
    if (!options.seed) options.seed = 1;
  }
  refuse_if(options.busy_combat && options.combat_units == 0, "--busy-combat needs --combat");
  const bool staged = options.showcase == Showcase::skirmish_battle || options.match_ticks;
  // `staged` alone isn't enough: "--match-ticks 100" together with --load, a campaign or the
  // first-mission showcase would satisfy it, so these are refused by name.
  refuse_if(given("--stage") && (!staged || given("--load") || !options.campaign.empty() ||
                                 options.showcase == Showcase::arm_first_mission),
            "--stage needs --showcase skirmish-battle or --match-ticks, without --load or --campaign");
  refuse_if(options.headless_check && options.check_render_tiers,
            "--check-render-tiers draws in a window and cannot be used with --headless-check");
  refuse_if(options.force_capable && !options.check_render_tiers && !options.check_engine_settings &&
                !options.check_kill_board,
            "--force-capable is accepted only with --check-render-tiers, --check-engine-settings and "
            "--check-kill-board");
  refuse_if(options.render_fault && !options.check_renderer_ladder, "--render-fault needs --check-renderer-ladder");
}

void Rules::check_game_files() {
  if (options.check_game_files) {
    // The name must be known to exist before it is appended to the message, hence the `if` around
    // a refusal that is already certain.
    if (const char* other = first_given(beside_game_files_check))
      refuse_if(true, std::string("--check-game-files cannot be used with ") + other);
    // A typed --frames keeps its number. With the default of 30 set, later steps see --frames as
    // given too.
    if (!options.frames) options.frames = 30;
    return;
  }
  static constexpr const char* companions[] = {"--game-files-route",     "--game-files-expect",
                                               "--game-files-source",    "--game-files-free-bytes",
                                               "--game-files-copy-rate", "--game-files-stop-after"};
  // Reached only without the check, so one of its companions is enough for a refusal.
  if (const char* name = first_given(companions)) refuse_if(true, std::string(name) + " needs --check-game-files");
}

void Rules::derive_clock_and_audience() {
  // Full startup playback can't survive an option that skips, shortens or hides it. The test
  // stands after the steps that may have set `skip_intro` or `headless_check` on their own.
  refuse_if(options.check_movie_routes && (!options.mute || options.headless_check || options.windowless_control ||
                                           options.frames || options.skip_intro || options.switches.direct_launch != 0),
            "--check-movie-routes requires --mute, native complete startup playback");
  // Asks the options as they stand now, so it must follow the steps that imply `headless_check`.
  options.fixed_clock = first_given(run_trait::fixed_clock) != nullptr;
  // The `diagnostic` trait adds runs that are exclusive without a fixed clock, such as --benchmark
  // and --check-movie-routes.
  exclusive = options.fixed_clock || first_given(run_trait::diagnostic);
}

void Rules::check_local_control() {
  const bool showcase = options.showcase != Showcase::none;
  // --control-socket, --workbench and --windowless-control set `local_control` in the table, so
  // they fall under this rule as well.
  refuse_if(options.local_control && (exclusive || showcase),
            "--local-control needs the ordinary native application loop");
  refuse_if(options.windowless_control && options.workbench,
            "--workbench drives a visible game's camera and selection, not a windowless one");
  if (options.windowless_control) {
    // --capture-video carries the `shown` trait and is refused here, which is why its own rule
    // stands in the other branch.
    refuse_if(first_given(run_trait::shown) || requests.full_screen,
              "--windowless-control uses socket lifecycle requests, without visual captures or scripted scenes");
    options.skip_intro = options.mute = true;
    options.hardware_acceleration = ui::engine_settings::HardwareAcceleration::off;
  } else {
    refuse_if(given("--capture-video") && exclusive,
              "--capture-video captures the game or a --showcase, not a check or benchmark");
  }
  refuse_if(showcase && exclusive, "--showcase plays in a window; it is not a check or benchmark");
  if (showcase && !options.seed) options.seed = 1;
  // Must be settled before `check_game_folders_and_mods`, which refuses dialogs in unattended
  // runs.
  options.unattended = options.fixed_clock || first_given(run_trait::unattended) || requests.automated;
  const bool in_window = given("--capture-video") || options.unattended || options.switches.d_switch_flag != 0;
  // A request for full screen wins over every reason for a window. A plain start has neither and
  // fills the screen; "--frames 100" makes the run unattended and so keeps it in a window.
  options.full_screen = requests.full_screen || !in_window;
}

void Rules::check_game_folders_and_mods() {
  // The table lets --content-overlay fill the folder of --mod-dir, and --remember-game-dir that of
  // --game-dir, so these spellings count here too.
  const bool mod_or_game = given("--mod") || given("--mod-dir") || given("--game-dir");
  refuse_if(options.print_profile && !mod_or_game,
            "--print-profile needs --mod FILE, --mod-dir PATH or --game-dir PATH");
  refuse_if(options.accept_unimplemented_hacks && !mod_or_game && !options.print_profile,
            "--accept-unimplemented-hacks needs a mod: --mod, --mod-dir, --game-dir or --print-profile");
  refuse_if(options.base_game && given("--mod-dir"), "--base-game and --mod-dir cannot be used together");
  refuse_if(options.choose_game_dir && given("--game-dir"), "--choose-game-dir and --game-dir cannot be used together");
  if (given("--install-mod")) {
    refuse_if(options.headless_check,
              "a .zqmod file to install, after --install-mod or on its own, needs the game's window, which asks "
              "before it installs");
    // --check-mod-install is itself unattended because of its fixed clock, so it needs the
    // exception to reach the installation it tests.
    refuse_if(options.unattended && !options.check_mod_install,
              "a .zqmod file to install, after --install-mod or on its own, is asked about before it installs, which "
              "headless, check, benchmark, --frames and --snapshot runs never show");
    options.skip_intro = true;
  }
  refuse_if(options.choose_game_dir && options.unattended,
            "--choose-game-dir opens a dialog, which headless, check, benchmark, --frames and --snapshot runs never "
            "show");
  // A variable that isn't set differs from the expected text and is refused as well. The test
  // comes last so that it sees `mute` and `skip_intro` after the other steps have had their say.
  refuse_if(options.check_audio_routing &&
                (platform::environment_value("SDL_AUDIO_DRIVER") != "dummy" ||
                 platform::environment_value("ZQ_SOUND_OUTPUT") != "sdl" || options.headless_check || options.mute ||
                 options.switches.s_switch_flag != 0 || !options.skip_intro),
            "--check-audio-routing requires SDL_AUDIO_DRIVER=dummy, ZQ_SOUND_OUTPUT=sdl, --skip-intro and active "
            "runtime audio");
}

}  // namespace

void apply_option_rules(Options& options, const ArgumentWalk& command_line, const OptionRequests& requests,
                        const Extension& extension) {
  Rules rules{options, command_line, requests, extension};
  rules.check_values_that_belong_together();
  // The step before changes no option, so the extension's hook runs before anything has been
  // implied here.
  call_hook_or_raise(extension, &Extension::check_options);
  rules.read_environment();
  // Set before the steps below because they test `headless_check`: --check-director-view beside
  // --check-ground-view is refused in `check_scenes` for that reason.
  if (options.check_director_view || options.check_director_render || options.check_interpolation ||
      options.check_unit_playout) {
    options.skip_intro = options.headless_check = true;
  }
  rules.check_continuous_motion();
  rules.check_director_scripts();
  rules.check_scenes();
  rules.check_game_files();
  // The order of these last three is fixed: this one sets `exclusive` and `fixed_clock`, the next
  // uses both to set `unattended`, and the last reads `unattended`.
  rules.derive_clock_and_audience();
  rules.check_local_control();
  rules.check_game_folders_and_mods();
}

}  // namespace zq::app
