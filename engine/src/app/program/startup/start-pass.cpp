/*
 * Carries one pass from the search for the game to the end of play. The search settles a folder
 * and copies it into the options, then the display is opened, the archives are mounted, and the
 * runtime is built and run. The options are handed on by value, while StartPassHost carries what
 * lasts between passes. The exit code travels back the same way, with start_again asking the
 * caller for another pass.
 */
#include "app/program/startup/start-pass.h"

#include <array>
#include <cstdio>
#include <stdexcept>

#include "app/core/clocks/loading-phase.h"
#include "app/core/options/options.h"
#include "app/core/runtime/run-modes.h"
#include "app/core/runtime/runtime.h"
#include "app/core/text/text-paths.h"
#include "app/drawing/output/captures/video-capture.h"
#include "app/drawing/output/output-layers.h"
#include "app/drawing/output/window/host-display.h"
#include "app/files/game-files/game-files-start.h"
#include "app/files/game-folder/chooser/chooser-screen.h"
#include "app/files/game-folder/game-folder-search.h"
#include "app/files/game-folder/mods/data-layout.h"
#include "app/files/game-folder/mods/profile-report.h"
#include "app/program/startup/intro-movies.h"
#include "app/program/startup/lookup-log.h"
#include "app/program/startup/mod-switch-memory.h"
#include "assets/store/asset-store.h"
#include "base/float-precision.h"
#include "ui/frontend-renderer/text/gadget-text.h"

namespace zq::app {
namespace {

namespace fs = std::filesystem;

// The named profile and its warnings take the place of the directory's. Errors throw before either
// is changed.
void take_named_profile(Options& options, GameDirectory& directory) {
  FolderProfile named =
      resolve_folder_profile(options.content_roots, {{}, options.mod_file, options.accept_unimplemented_hacks});
  if (!named.errors.empty()) {
    throw std::runtime_error("the mod profile cannot be used:" + list_profile_errors(named.errors));
  }
  options.mod_profile = std::move(named.profile);
  directory.profile_warnings = std::move(named.warnings);
}

// Fills the options from the directory that was found. Order counts: the content roots must be set
// before a named profile is resolved against them, and the profile before the data layout is
// chosen.
void take_directory(Options& options, GameDirectory& directory) {
  options.game_dir = directory.data_folder;
  if (directory.source == GameDirectorySource::picked || directory.source == GameDirectorySource::found) {
    options.remember_game_dir = directory.folder;
    if (directory.found) options.found_install_notice = found_install_notice(*directory.found);
  }
  std::error_code error;
  if (!fs::is_directory(options.game_dir, error)) {
    throw std::runtime_error("game directory does not exist: " + path_to_utf8(options.game_dir) +
                             " (name it with --game-dir PATH)");
  }
  options.content_roots = directory.search_folders;
  if (options.content_roots.empty()) options.content_roots = {options.game_dir};
  options.mod_profile = directory.profile;
  if (!options.archives.empty() && !options.mod_file.empty()) take_named_profile(options, directory);
  if (options.mod_profile) {
    report_mod_profile(*options.mod_profile, directory.profile_warnings, stdout);
  } else if (options.content_roots.size() > 1) {
    std::printf(
        "zaqmire: the mod folder %s holds no zqmod.yaml; its files are layered over the game folder, which plays by "
        "3.1c's own rules\n",
        path_to_utf8(options.content_roots.front()).c_str());
  }
  // Called without a profile too, with a null pointer, so that a pass without a mod doesn't keep
  // the layout of the mod before it.
  data::defs::use_data_layout(data_layout_of(options.mod_profile.get()));
}

// Archives named in the options replace the directory's list as a whole; the two are not merged.
void mount_archives(AssetStore& assets, const Options& options, const GameDirectory& directory, LookupLog* lookups) {
  const LoadingPhase phase{"startup.asset-store.mount"};
  static constexpr std::array<std::string_view, 9> replaced{"guis/*.gui",     "guis/*.fnt",     "fonts/*.fnt",
                                                            "anims/*.gaf",    "textures/*.gaf", "bitmaps/*.pcx",
                                                            "palettes/*.pal", "palettes/*.lht", "palettes/*.shd"};
  const fs::path interface = options.visuals_dir / "interface";
  std::error_code error;
  // The interface folder counts only when its list file is there, and then only for the patterns
  // above.
  if (!options.visuals_dir.empty() && fs::is_regular_file(interface / "interface-assets.txt", error)) {
    assets.prepend_loose_overlay(interface, replaced);
  }
  if (lookups) assets.observe_lookups(lookups->observer());
  const auto& archives = options.archives.empty() ? directory.archives : options.archives;
  if (archives.empty()) throw std::runtime_error("no game archives were selected");
  for (const fs::path& archive : archives) assets.mount(options.game_dir / archive);  // absolute ones as they are
}

StartAttempt begin_attempt(const Options& options, const GameDirectory& directory) {
  const auto& folders = directory.search_folders;
  StartAttempt attempt{{directory.folder, folders.size() > 1 ? folders.front() : fs::path{}}, false, true};
  // Without a mod the source of the game folder decides, with one the mod_dir option does. For
  // example, a game folder from the command line with a mod and an empty mod_dir still counts as
  // chosen in the game.
  attempt.chosen_in_game = attempt.choice.mod_folder.empty() ? directory.source != GameDirectorySource::command_line
                                                             : options.mod_dir.empty();
  return attempt;
}

int play(Options options, const StartPassHost& host, AssetStore& assets) {
  // Both values are read here because the options are moved into the runtime below.
  const u32 pass = options.start_pass;
  const bool check_mod_switch = options.check_mod_switch;
  HostDisplay& display = host.display;
  ui::frontend_renderer::forget_gui_font_characters();  // each mod brings its own
  std::optional<Runtime> runtime;
  {
    const LoadingPhase phase{"startup.runtime.construct"};
    runtime.emplace(std::move(options), assets, host.extension, display.window, display.renderer_host.renderer.get(),
                    &display.renderer_host);
  }
  if (check_mod_switch) sample_mod_switch_memory(host.mod_switches, pass);
  output_layers(*runtime).full_screen = display.full_screen;
  LoadingPhase phase{"startup.runtime.run"};
  // An exception before this line leaves under_way true, so the caller can tell a failed load from
  // a failure during play.
  host.attempt.under_way = false;
  forget_failed_starts();
  if (!runtime->options.capture_video.empty()) start_video_capture(*runtime, runtime->options.capture_video);
  const int exit_code = runtime->run();
  phase.finish();
  if (runtime->state.soft_restart) {
    // The display outlives the runtime, so it keeps the full-screen state for the next pass. The
    // textures are released while the runtime still exists.
    display.full_screen = output_layers(*runtime).full_screen;
    release_renderer_textures(*runtime);
    return start_again;
  }
  // A failing exit code goes out unchanged; the memory check has a say only after a 0.
  return exit_code == 0 && check_mod_switch ? judge_mod_switch_memory(host.mod_switches) : exit_code;
}

// Returns 0 when the player leaves a screen, 1 when no game folder results or managing the files
// fails, and otherwise what play returns.
int find_game_and_play(Options options, const StartPassHost& host) {
  GameFilesStart& files = host.game_files;
  if (options.start_pass != 0) read_game_files_settings(files, options);
  GameFilesNeeded needed;
  std::optional<GameDirectory> directory;
  {
    const LoadingPhase phase{"startup.game-directory.resolve"};
    directory =
        find_game_directory(options, files.screen_allowed || folder_chooser_offered(options) ? &needed : nullptr);
  }
  if (!directory && needed.chooser) {
    directory = choose_game_directory(options, host.display, needed);
    if (!directory) return 0;  // the player left
  }
  if (!run_game_files_until_resolved(options, host.display, files, needed, directory)) return 0;
  if (!directory) return 1;
  if (files.requested) apply_backup_setting(game_files_hooks(), files.import_paths, files.backed_up);
  take_directory(options, *directory);
  // The display lasts between passes, so a later pass may find it open already.
  if (!options.headless_check && !host.display.initialized) host.display.initialize(options);
  if (options.check_game_files && options.game_files_route == GameFilesRoute::manage &&
      !run_modes().game_files.manage(options, host.display.window, host.display.renderer_host.renderer.get())) {
    return 1;
  }

  const bool first_pass = options.start_pass == 0;
  if (first_pass && !options.skip_intro && options.switches.direct_launch != 1) {
    play_intro_movies(options, options.headless_check ? nullptr : &host.display);
  }
  base::float_precision::restore_program_float_control();  // the movies may have changed it

  // Set before mounting, so that a throw from there or from the runtime's construction leaves on
  // record which choice was being loaded.
  host.attempt = begin_attempt(options, *directory);
  // Belongs to this pass alone. It is destroyed after play has returned, when the runtime that was
  // built with it is gone.
  AssetStore assets{options.content_roots, remembered_loose_entries};
  mount_archives(assets, options, *directory, host.lookups);
  if (directory->demo.outcome == DemoSetup::Outcome::ready) {
    std::printf("zaqmire: %s\n", describe_ready(directory->demo).c_str());
  }
  return play(std::move(options), host, assets);
}

}  // namespace

Options options_of_pass(Options options, u32 pass) {
  options.start_pass = pass;
  options.native_density_forced = false;
  if (pass > 0) options.skip_intro = true;
  return options;
}

int run_once(Options options, const StartPassHost& host) {
  const LoadingPhase whole{"startup.run-once"};
  // Read before the options are moved. The check is finished only on a final result, not when
  // another pass follows.
  const bool check_game_files = options.check_game_files;
  const int result = find_game_and_play(std::move(options), host);
  return check_game_files && result != start_again ? run_modes().game_files.finish(result) : result;
}

}  // namespace zq::app
