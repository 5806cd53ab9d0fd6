/*
 * Installs, updates and rolls back mods while the game runs. tell_mod_installs() drives the work
 * from frame to frame: it takes a waiting file, opens and plans it, unpacks it in slices and puts
 * it in place, while the overlay's callbacks show the prompt and pass on the player's answers. All
 * of them share one ModInstallState, whose stage says who may act next. A mod that is being played
 * isn't touched: its change is left pending until the run ends, and the outcome is told
 * afterwards.
 */
#include "app/screens/mods/running-installs.h"

#include <SDL3/SDL.h>

#include <chrono>

#include "app/core/options/names.h"
#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/core/services/platform-hooks.h"
#include "app/core/text/text-paths.h"
#include "app/files/game-folder/mods/mod-choice.h"
#include "app/files/mod-packages/pending-change.h"
#include "app/files/mods/hand-over.h"
#include "app/files/mods/install-queue.h"
#include "app/files/mods/mod-switch.h"
#include "app/files/user-folder/player-folder.h"
#include "app/screens/frontend/preferences/preference-host.h"
#include "app/screens/mods/start-gaps.h"
#include "app/screens/notices/notice-overlay.h"
#include "app/screens/notices/player-notices.h"
#include "app/screens/settings/apply-settings.h"
#include "app/screens/settings/dialog-actions.h"
#include "app/screens/settings/profile-layers.h"
#include "app/sound/sounds.h"
#include "ui/game-files/texts.h"

namespace zq::app {
namespace {

namespace fs = std::filesystem;
using namespace mod_install;
using Stage = ModInstallState::Stage;

// The hand-over folder is looked into at most once in this time, not in each frame.
constexpr u64 poll_milliseconds = 1000;
constexpr i32 overlay_order = 102;  // above the player's notices
// Time for unpacking in one frame. It is checked between steps, so the last step can run past it.
constexpr std::chrono::milliseconds unpacking_per_frame{15};

void raise_window(SDL_Window* window) {
  if (SDL_GetWindowFlags(window) & SDL_WINDOW_MINIMIZED) SDL_RestoreWindow(window);
  SDL_RaiseWindow(window);
}

ModInstallState& installs(Runtime& runtime) {
  // Discards left from before are taken over once, when the state is first made; later calls find
  // it made.
  if (!runtime.mod_install) runtime.mod_install.make().discarder.add(take_discards());
  return runtime.mod_install.make();
}

fs::path mods_folder(const Runtime& runtime) { return user_folder(runtime) / "Mods"; }

bool is_played(const Runtime& runtime, const fs::path& folder) {
  if (!plays_mod(runtime.options)) return false;
  std::error_code error;
  // Compares what the paths lead to, not their spelling. On an error, as with a folder that
  // doesn't exist, the answer is false.
  return fs::equivalent(folder, played_mod_folder(runtime.options), error);
}

bool can_play_now(const Runtime& runtime) { return runtime.options.mod_dir.empty() && !runtime.options.base_game; }

// The player has to know which folder or disk to look after.
void name_folder(Problem& problem, const fs::path& mods_folder) {
  if (problem.kind == Refusal::disk_full || problem.kind == Refusal::no_rights)
    problem.name = path_to_utf8(mods_folder);
}

std::string shown_title(const InstalledMod& installed, const std::string& folder) {
  // Falls back to the folder's name, so that a prompt has something to call a mod without a title.
  return installed.mod.title.empty() ? folder : installed.mod.title;
}

// Made anew for each call and holds references only. Whatever has to last until the next frame
// must be kept in `state`.
struct Installer {
  Runtime& runtime;
  ModInstallState& state;

  // Means something only after unpack() has set the folder.
  fs::path target() const { return mods_folder(runtime) / path_from_utf8(state.folder); }
  void log(const std::string& text) const { log_line(path_to_utf8(state.file.filename()) + ": " + text); }

  // The prompt stays until the player closes it or leaves the main menu; until then the stage
  // keeps further files from being opened.
  void tell(ModPrompt prompt) {
    state.stage = Stage::telling;
    state.shown = std::move(prompt);
  }
  // Ends the work on the package, whether it succeeded, failed or was cancelled. The unpacking
  // uses the package and so has to go first. Stage and prompt are left as they are, for the caller
  // to set.
  void finish_file() {
    if (state.unpacking) state.discarder.add(state.unpacking->abandon());
    state.unpacking.reset();
    state.placing = false;
    state.package.reset();
    release_copy();
    finish_mod_file();
  }
  void release_copy() {
    // The path is emptied as it is read, so a second call releases nothing.
    const fs::path copy = std::exchange(state.opened_copy, {});
    if (!copy.empty() && platform_hooks().release_package) platform_hooks().release_package(path_to_utf8(copy));
  }
  // Logs the reason with its details, shows it and lets go of the file. Callers return right after
  // it, as the package is gone by then.
  void refuse(Problem problem) {
    name_folder(problem, mods_folder(runtime));
    log(refusal_text(problem) + (problem.detail.empty() ? "" : " (" + problem.detail + ")"));
    for (const std::string& line : problem.lines) log(line);
    tell_refusal(std::move(problem), false);
  }
  // `nothing_changed` goes into the prompt: true tells the player that the installed mod is as it
  // was.
  void tell_refusal(const Problem& problem, bool nothing_changed) {
    tell(refused_prompt(path_to_utf8(state.file.filename()), problem, nothing_changed));
    finish_file();
  }
  void go_idle() {
    state.shown.reset();
    state.stage = Stage::idle;
  }

  // --- A package that waits ---

  // Some devices let nobody read a file where it lies.
  bool open_copy(std::string& error) {
    const std::string name = path_to_utf8(state.file);
    std::string copy;
    if (platform_hooks().open_package && !platform_hooks().open_package(name, copy, error)) return false;
    // A hook that answers with the same name has made no copy. Nothing is noted then, so that
    // release_copy() doesn't release the player's own file. Without a hook the path becomes empty,
    // which means the same.
    if (copy != name) state.opened_copy = path_from_utf8(copy);
    return true;
  }

  // Leads from a waiting file to one of three ends: a refusal, an unpacking that starts at once,
  // or a question to the player.
  void open(fs::path file) {
    state.file = std::move(file);
    log_line("opening " + path_to_utf8(state.file));
    Problem problem;
    if (!open_copy(problem.detail)) {
      problem.kind = Refusal::unreadable;
      return refuse(problem);
    }
    // Reads the copy where there is one, but takes names for the player and the log from the
    // original file.
    state.package = open_package(state.opened_copy.empty() ? state.file : state.opened_copy,
                                 {.accept_unimplemented_hacks = runtime.options.accept_unimplemented_hacks,
                                  .preferences = &runtime.preferences.make().values,
                                  .game_folder = runtime.options.game_dir},
                                 problem);
    if (!state.package) return refuse(problem);
    state.package->file_name = path_to_utf8(state.file.filename());
    for (const std::string& warning : state.package->warnings) log(warning);
    if (state.package->kept_version_left_out) log("its own .backup folder is left out");
    state.incoming = mod_version(*state.package->profile);
    state.plan = plan_install(state.incoming, mods_folder(runtime));
    if (state.plan.kind == InstallPlan::Kind::no_free_name)
      return tell_refusal({.kind = Refusal::no_folder_name}, false);
    // A mod that isn't installed yet replaces nothing, so there is nothing to ask.
    if (state.plan.kind == InstallPlan::Kind::install) return unpack(state.plan.folder, Change::install, {});
    // Tells the question whether replacing would touch the mod being played, which costs a restart
    // of the run.
    const bool reloads =
        !state.plan.folder.empty() && is_played(runtime, mods_folder(runtime) / path_from_utf8(state.plan.folder));
    state.stage = Stage::asking;
    state.shown = question_prompt(state.plan, state.incoming, state.package->file_name, mods_folder(runtime), reloads);
  }

  // Used for new installs and for the player's choices alike. `installed` describes the mod to be
  // replaced and is empty for a new folder.
  void unpack(const std::string& folder, Change change, const InstalledMod& installed) {
    state.folder = folder;
    state.change = change;
    state.installed = installed;
    Problem problem;
    state.unpacking = Unpacking::start(*state.package, mods_folder(runtime), folder, installed, problem);
    if (!state.unpacking) {
      // No Unpacking was made that could be abandoned, so leftovers of the failed start are
      // collected here instead.
      state.discarder.add(take_discards());
      return refuse(problem);
    }
    log("unpacking into " + path_to_utf8(state.unpacking->staging()));
    state.stage = Stage::unpacking;
    state.shown.reset();  // the question's buttons lay elsewhere
    show_progress();
  }

  // --- While it is unpacked ---

  void show_progress() {
    // The former prompt is handed on to the new one; it is null at the first call, since unpack()
    // has just cleared it.
    state.shown = unpacking_prompt(state.incoming, state.unpacking->done_bytes(), state.unpacking->total_bytes(),
                                   state.shown ? &state.shown->prompt : nullptr);
  }

  // One frame's share of the work. A finished unpacking goes on in one of two ways: put in place a
  // frame later, or left for the end of the run when the mod is being played.
  void go_on_unpacking() {
    if (state.placing) return put_in_place();
    const auto start = std::chrono::steady_clock::now();
    Problem problem;
    Unpacking::Status status;
    // At least one step is done in each frame, however slow it is. With steps of 4 ms the loop
    // ends after the fourth, at 16 ms.
    do {
      status = state.unpacking->step(problem);
    } while (status == Unpacking::Status::working && std::chrono::steady_clock::now() - start < unpacking_per_frame);
    if (status == Unpacking::Status::failed) {
      problem.detail.clear();  // the unpacking has logged it
      return refuse(problem);
    }
    if (status == Unpacking::Status::working) return show_progress();
    if (is_played(runtime, target())) {
      // On another screen the stage stays as it is, so later frames come back here until the main
      // menu is open.
      if (runtime.state.screen == Screen::main_menu) change_after_the_run();  // else when the player is back there
      return;
    }
    // From now on answer() ignores a cancel, as the next call commits the change.
    state.placing = true;  // in the next frame, when the player has seen it
    state.shown = placing_prompt();
  }

  void put_in_place() {
    // Held until the function returns, and so during the whole commit.
    const ModsFolderHold hold = state.unpacking->release();  // nobody else comes between
    ChangeResult result =
        commit_change(mods_folder(runtime), state.folder, state.change, state.installed, waiting_moves());
    // Discards are taken over before the result is looked at, since a failed change can leave
    // some, too.
    state.discarder.add(result.discards);
    state.shown_folder = target();
    if (!result.done) {
      Problem problem = result.problem();
      name_folder(problem, mods_folder(runtime));
      log("not put in place: " + result.text);
      // With nothing left behind by the failed change, the prompt may say that nothing has
      // changed.
      return tell_refusal(problem, result.left.empty());
    }
    log("installed in " + path_to_utf8(target()));
    const bool play = can_play_now(runtime);
    // A new install and an update have different prompts; both offer to play at once only if
    // can_play_now() allows it.
    tell(state.change == Change::install
             ? installed_prompt(state.incoming, target(), play)
             : updated_prompt(state.change, state.incoming, state.installed.mod, target(), result, play));
    list_offered_mods(runtime);
    finish_file();
  }

  // The files of a mod that is being played can't change under it.
  void change_after_the_run() {
    // Checks the files while they still lie in the staging folder, so that a faulty profile is
    // refused before the played mod is replaced.
    const PickedFolderCheck check = check_mod_folder(runtime, state.unpacking->staging());
    if (!check.problem.empty()) {
      for (const std::string& line : check.details) log(line);
      return tell_refusal({.kind = Refusal::profile_errors, .lines = check.details}, false);
    }
    // Has to come before finish_file(), which drops the package and the unpacking that are read
    // here. The hold moves into the pending change and so outlives both.
    set_pending_change({.mods_folder = mods_folder(runtime),
                        .name = state.folder,
                        .change = state.change,
                        .incoming = state.incoming,
                        .installed = state.installed,
                        .shown_name = state.package->file_name,
                        .hold = state.unpacking->release()});
    log("put in place as the run ends");
    go_idle();
    finish_file();
    request_soft_restart(runtime.state);
  }

  // Tells how a change went that was left for the end of a run. It reads the outcome alone, not
  // the package fields of `state`, which needn't know of that change.
  void tell_outcome(const ChangeOutcome& outcome) {
    const PendingChange& change = outcome.change;
    state.shown_folder = change.mods_folder / path_from_utf8(change.name);
    if (outcome.result.done) {
      tell(updated_prompt(change.change, change.incoming, change.installed.mod, state.shown_folder, outcome.result,
                          false));
    } else {
      Problem problem = outcome.result.problem();
      name_folder(problem, change.mods_folder);
      // A failed roll-back is named by the mod's title, a failed install by the package's file
      // name.
      tell(change.change == Change::roll_back
               ? not_rolled_back_prompt(shown_title(change.installed, change.name), problem)
               : refused_prompt(change.shown_name, problem, outcome.result.left.empty()));
    }
  }

  // --- What the player answers ---

  void answer(Answer answer) {
    // The first three answers start the unpacking, the next two act on the folder last shown, and
    // the others close the prompt.
    switch (answer) {
      case Answer::replace:
        return unpack(state.plan.folder, Change::update, state.plan.installed);
      case Answer::reinstall:
        return unpack(state.plan.folder, Change::reinstall, state.plan.installed);
      case Answer::install_alongside:
        // The alongside folder is a new one, so this is an install with no mod to replace.
        return unpack(state.plan.alongside, Change::install, {});
      case Answer::open_folder:
        state.shown->prompt.note =
            ui::game_files::tr(open_player_folder(runtime.user_folder.make(), state.shown_folder).message);
        return;
      case Answer::play_now:
        state.shown->prompt.note = switch_to_mod(runtime, state.shown_folder);
        // An empty note means that the switch worked; otherwise the prompt stays open and shows
        // why it didn't.
        if (state.shown->prompt.note.empty()) go_idle();
        return;
      case Answer::cancel:
      case Answer::ok:
        break;
    }
    if (state.placing) return;  // too late
    play_interface_sound(runtime, "Options");
    // In the telling stage there is no file at hand any more, and only the prompt has to go.
    if (state.stage != Stage::telling) {
      log(state.stage == Stage::unpacking ? "unpacking cancelled" : "cancelled");
      finish_file();
    }
    go_idle();
  }
};

i32 take_input(const ScreenContext& context, void*) {
  Runtime& runtime = *context.runtime;
  ModInstallState& state = installs(runtime);
  const bool visible = state.shown && context.screen == Screen::main_menu;
  // Called without a visible prompt as well, with null, so that the held key is still kept up to
  // date.
  const BoxInput input = take_box_input(context, visible ? &state.shown->prompt : nullptr, state.held_key);
  if (input.button >= 0) {
    // Buttons and answers lie in the same order, so the button's index picks the answer.
    Installer{runtime, state}.answer(state.shown->answers[static_cast<std::size_t>(input.button)]);
  }
  return input.taken;
}

// A question that nobody answered is asked again when the player comes back to the main menu.
void tick(const ScreenContext& context, void*) {
  ModInstallState& state = installs(*context.runtime);
  // Unpacking goes on behind other screens; a question or a message is taken away there.
  if (context.screen == Screen::main_menu || state.stage == Stage::unpacking) return;
  if (state.stage == Stage::asking) {
    state.package.reset();
    // Puts the file back into the queue instead of finishing it, so that open() gets it again
    // later.
    return_mod_file(state.file);
  }
  state.shown.reset();
  state.stage = Stage::idle;
}

void draw(const ScreenContext& context, void*) {
  const ModInstallState& state = installs(*context.runtime);
  if (state.shown && context.screen == Screen::main_menu) draw_box(context, state.shown->prompt);
}

}  // namespace

void register_mod_install_overlay(ScreenRegistry& registry) {
  overlay_register(
      registry,
      {.name = "mod_install_prompt", .order = overlay_order, .input = take_input, .tick = tick, .draw = draw});
}

bool mod_install_shown(const ModInstallState* state) { return state && state->shown; }

void tell_mod_installs(Runtime& runtime) {
  ModInstallState& state = installs(runtime);
  Installer installer{runtime, state};
  // Comes before the checks below, so that a started unpacking goes on in any screen.
  if (state.stage == Stage::unpacking) return installer.go_on_unpacking();
  if (!main_menu_is_calm(runtime, state.frames_waited) || !engine_settings_fonts(runtime)) return;
  if (!state.for_nobody && unwatched_run(runtime.options)) return;
  // Old files are cleared away bit by bit, and only while the main menu is calm.
  state.discarder.step();
  if (state.stage != Stage::idle) return;
  // The outcome of the last run is told before a new package is opened; its prompt leaves the idle
  // stage, so the files wait until it is closed.
  if (const auto outcome = take_change_outcome()) return installer.tell_outcome(*outcome);
  if (const u64 now = SDL_GetTicks(); now >= state.next_handoff_poll) {
    state.next_handoff_poll = now + poll_milliseconds;
    take_handed_mod_files(runtime.sdl.window);
  }
  // One file at a time: open() normally leaves the idle stage, and the rest stay in the queue
  // until it is idle again.
  if (auto file = take_mod_file()) installer.open(std::move(*file));
}

void take_handed_mod_files(SDL_Window* window) {
  const auto folder = handoff_folder();
  if (!folder) return;
  const auto packages = take_handed_files(*folder);
  for (const auto& package : packages) {
    log_line("handed over by another start: " + path_to_utf8(package));
    post_mod_file(package);
  }
  // The window comes to the front only when something has arrived; it may be null.
  if (!packages.empty() && window) raise_window(window);
}

// Checks the kept version first, then swaps it in at once, or leaves that for the end of the run
// when the mod is being played. The files aren't touched before the checks are passed.
RollBack roll_back_mod(Runtime& runtime, const fs::path& folder) {
  ModInstallState& state = installs(runtime);
  const InstalledMod mod = read_installed_mod(folder);
  const std::string name = path_to_utf8(folder.filename()), title = shown_title(mod, name);
  const auto refuse = [&](ModPrompt prompt, const std::string& reason) {
    log_line(path_to_utf8(folder) + ": not rolled back: " + reason);
    // A prompt that is already open isn't replaced by this one; the log gets the reason in either
    // case.
    if (state.stage == Stage::idle) Installer{runtime, state}.tell(std::move(prompt));
    return RollBack::refused;
  };
  const auto kept = read_kept_version(folder);
  if (!kept || !kept->readable()) return refuse(not_rolled_back_prompt(title), "it keeps no version that can be read");
  const fs::path kept_files = *kept_folder(folder);
  const PickedFolderCheck check = check_mod_folder(runtime, kept_files);
  for (const std::string& line : check.details) log_line(path_to_utf8(kept_files) + ": " + line);
  if (!check.problem.empty()) {
    // The flag is true when the kept and the installed version have the same number, as with 1.2
    // and 1.2, which the number alone couldn't tell apart.
    const std::string version = version_label(kept->mod, kept->mod.version == mod.mod.version);
    return refuse(kept_version_refused_prompt(title, version, ui::game_files::tr(check.problem)),
                  "the version it keeps cannot be played");
  }
  if (is_played(runtime, folder)) {
    // Nothing is unpacked here, so unlike an update this change carries no hold. The caller has to
    // end the run.
    set_pending_change({.mods_folder = folder.parent_path(),
                        .name = name,
                        .change = Change::roll_back,
                        .incoming = kept->mod,
                        .installed = mod});
    return RollBack::when_the_run_ended;
  }
  const ChangeResult result = commit_change(folder.parent_path(), name, Change::roll_back, mod, waiting_moves());
  state.discarder.add(result.discards);
  if (!result.done) {
    Problem problem = result.problem();
    name_folder(problem, folder.parent_path());
    return refuse(not_rolled_back_prompt(title, problem), result.text);
  }
  log_line(path_to_utf8(folder) + ": rolled back to " + kept->mod.version);
  list_offered_mods(runtime);
  return RollBack::done;
}

}  // namespace zq::app
