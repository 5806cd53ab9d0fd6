/*
 * Runs the screen on which the player names the game's folder, from a start list of found
 * installs, a built-in folder browser or the system's dialog. choose_game_directory opens the
 * window if need be and hands over to ChooserScreen::run, which waits for events, paints and
 * presents until finish has stored an answer. act turns a target of the layout into browsing,
 * picking or quitting. Steps that alter what is shown call change(), and the loop then lays out
 * and paints once for all of them.
 */
#include "app/files/game-folder/chooser/chooser-screen.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <stdexcept>

#include "app/core/options/options.h"
#include "app/core/options/program-version.h"
#include "app/core/text/text-paths.h"
#include "app/drawing/output/window/host-display.h"
#include "app/files/game-files/sheet-painter.h"
#include "app/files/game-folder/chooser/chooser-state.h"
#include "app/files/game-folder/chooser/folder-browsing.h"
#include "app/files/game-folder/chooser/native-dialogs.h"
#include "app/files/game-folder/chooser/start-language.h"
#include "app/files/game-folder/failed-starts.h"
#include "app/files/game-folder/game-folder-search.h"
#include "platform/storage/what-is-there.h"
#include "ui/folder-chooser/chooser-layout.h"
#include "ui/game-files/texts.h"

namespace zq::app {
namespace {

namespace fs = std::filesystem;
using platform::is_folder;
using ui::folder_chooser::Target;
using ui::folder_chooser::TargetKind;
using ui::game_files::tr;

// Both problems can hold at once, and a blank line then parts them. With neither, the text is
// empty and the screen opens without a notice.
std::string notice_of(const GameFilesNeeded& needed) {
  std::string notice;
  if (needed.earlier_folder) {
    notice = tr("The Brunmark folder chosen earlier can no longer be used:") + "\n" +
             path_to_utf8(needed.earlier_folder->folder) + "\n" + needed.earlier_folder->problem;
  }
  if (!needed.dialog_failure.empty()) {
    notice +=
        (notice.empty() ? "" : "\n\n") + (tr("The system's folder dialog did not open: ") + needed.dialog_failure);
  }
  return notice;
}

}  // namespace

std::optional<GameDirectory> choose_game_directory(const Options& options, HostDisplay& display,
                                                   const GameFilesNeeded& needed) {
  try {
    if (!display.initialized) display.initialize(options);
  } catch (const std::exception& error) {
    // A failed start is only printed here. What counts is whether a window and a renderer exist
    // afterwards, so the check below decides, and its error tells the player about --game-dir.
    std::fprintf(stderr, "zaqmire: the window cannot open: %s\n", error.what());
  }
  if (!display.window || !display.renderer_host.renderer) {
    throw std::runtime_error(
        "the game's window cannot open to choose the Brunmark folder; name it with --game-dir PATH");
  }
  // Must stand before the screen is made, since the constructor already translates its notice, and
  // must outlive run(). The screen is a temporary of the return statement, so it's gone before the
  // language goes back to English.
  const StartLanguage language{options.preferences_file};
  return ChooserScreen{options, display.window, display.renderer_host, needed}.run();
}

ChooserScreen::ChooserScreen(const Options& options, SDL_Window* window, RendererHost& host,
                             const GameFilesNeeded& needed)
    : options_(options),
      host_(host),
      needed_(needed),
      window_(window, host.renderer.get(), "the folder chooser"),
      home_(platform::game_installs::home_folder()) {
  forget_failed_games();
  int count = 0;
  if (SDL_JoystickID* ids = SDL_GetGamepads(&count)) {
    for (int i = 0; i < count; ++i) open_pad(ids[i]);
    SDL_free(ids);
  }
  model.version_text = std::string{"v"} + program_version;
  model.offer_demo = known(demo_1997());
  model.offer_system_dialog = needed.dialog_offered;
  model.notice = notice_of(needed);
  // Candidates that fail stay in the list, with the problem that take_chosen_folder left in
  // row.detail. Skipping them would break the match between a row's index and needed_.candidates,
  // on which act relies.
  for (const auto& candidate : needed.candidates) {
    ui::folder_chooser::InstallRow row;
    row.path = path_to_utf8(candidate.folder);
    row.source = platform::game_installs::source_words(candidate.source, candidate.on_sd_card);
    const auto directory = take_chosen_folder(options, candidate.folder, row.detail);
    row.usable = directory.has_value();
    if (directory) row.detail = verdict_of(*directory);
    model.installs.push_back(std::move(row));
  }
}

ChooserScreen::~ChooserScreen() {
  for (SDL_Gamepad* pad : pad_.pads) SDL_CloseGamepad(pad);
}

std::optional<GameDirectory> ChooserScreen::run() {
  constexpr Sint32 at_once = 0, next_frame = 16, for_ever = -1;
  while (!done_) {
    // Picks how long the loop may sleep: not at all when a repaint is due, 16 ms while something
    // moves by itself, otherwise until the next event. A right stick at 0.1 is under stick_rest
    // (0.2), so it doesn't keep the loop awake.
    const bool moving = pad_.held != Direction::none || std::abs(pad_.right_y) > stick_rest || host_.start_stage_open();
    SDL_Event event;
    if (SDL_WaitEventTimeout(&event, dirty_ ? at_once : moving ? next_frame : for_ever)) {
      handle_event(event);
      while (!done_ && SDL_PollEvent(&event)) handle_event(event);
    }
    if (done_) break;
    step_held(pad_.repeat.advance(SDL_GetTicks()));
    scroll_by_stick();
    if (window_.refresh_viewport()) change();
    // Remembered because paint() clears dirty_. An open start stage is presented even when the
    // sheet wasn't repainted, and only a present that succeeds is noted as a frame.
    const bool painted = dirty_;
    if (dirty_) paint();
    if ((painted || host_.start_stage_open()) && window_.present()) host_.note_presented_frame();
  }
  // Moves the answer out, so run() is good for one call. An empty answer means that the player
  // quit.
  return std::move(chosen_);
}

void ChooserScreen::finish(std::optional<GameDirectory> chosen) {
  chosen_ = std::move(chosen);
  done_ = true;
}

void ChooserScreen::lay_out_now() {
  // The layout is made from the model and the present focus and scroll, and then those two are
  // brought back into what the new layout allows. dirty_ stays set, so a layout made between
  // events doesn't swallow the repaint.
  layout = lay_out(model, ui, window_.viewport(), game_files_measure(window_.fonts()));
  keep_in_range(layout, ui);
  relayout_ = false;
}

void ChooserScreen::lay_out_if_due() {
  if (dirty_ || relayout_) lay_out_now();
}

void ChooserScreen::paint() {
  lay_out_now();
  window_.paint(layout.sheet);
  dirty_ = false;
}

// Each index is checked against its list, so a target from an earlier layout whose row is gone
// does nothing.
void ChooserScreen::act(const Target& target) {
  const std::size_t index = target.index;
  switch (target.kind) {
    case TargetKind::none:
      return;
    case TargetKind::install:
      // The index goes along as the row too, so that pick can mark that row as unusable when the
      // folder fails.
      if (index < needed_.candidates.size()) pick(needed_.candidates[index].folder, target.index);
      return;
    case TargetKind::browse:
      model.hint.clear();
      return browse_to(current_folder_.empty() ? start_folder() : current_folder_);
    case TargetKind::system_dialog:
      return browse_with_dialog();
    case TargetKind::demo: {
      // Set before browse_to, which lays out at once and clears the notice but not the hint.
      model.hint = tr("Open the folder that holds the installer of the Brunmark demo (1997), then Play this folder.");
      const fs::path downloads = home_ / "Downloads";
      // An empty home_ would turn "Downloads" into a path relative to the working directory, hence
      // the first test.
      return browse_to(!home_.empty() && is_folder(downloads) ? downloads : start_folder());
    }
    case TargetKind::quit:
      return finish({});
    case TargetKind::place:
      // Hands over a copy, because browse_to empties and refills place_paths_ while it holds a
      // reference to its argument. The same goes for entry_paths_ below.
      if (index < place_paths_.size()) browse_to(fs::path{place_paths_[index]});
      return;
    case TargetKind::parent:
      if (model.has_parent) browse_to(current_folder_.parent_path());
      return;
    case TargetKind::entry:
      if (index < entry_paths_.size()) browse_to(fs::path{entry_paths_[index]});
      return;
    case TargetKind::play_folder:
      if (model.folder_playable) pick(current_folder_);
      return;
    case TargetKind::back:
      // Undoes what browse_to did to the notice. current_folder_ is left alone, so the browser
      // opens again where the player left it.
      model.browsing = false;
      model.notice = kept_notice_;
      ui.focus = ui.scroll = 0;
      return change();
  }
}

void ChooserScreen::browse_with_dialog() {
  fs::path picked;
  std::string error;
  const FolderPick answer =
      pick_game_folder_with_dialog(model.browsing ? current_folder_ : start_folder(), picked, error);
  // Comes before the answer is looked at, so that each outcome repaints, a cancelled dialog
  // included.
  change();
  if (answer == FolderPick::picked) return pick(picked);
  if (answer == FolderPick::cancelled) return;
  // Also stored as the kept notice, or going back from the browser would bring up an older one.
  // The dialog is then no longer offered on this screen.
  model.notice = kept_notice_ = tr("The system's folder dialog did not open: ") + error;
  model.offer_system_dialog = false;
}

}  // namespace zq::app
