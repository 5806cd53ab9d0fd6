/*
 * Shows a window in which the player picks the Brunmark folder, and hands back the chosen
 * directory or nothing on quit. The constructor fills the model with the candidate installs and
 * the notice; run then waits for input, steps held directions, and repaints while dirty_ is set.
 * Input that names a target ends in act, which browses, picks a folder or calls finish. Drawing
 * goes from model and ui through the layout to canvas_, then to texture_ and the window, so a
 * change to the model shows after the next paint.
 */
#include "app/game-folder/chooser-screen.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <stdexcept>

#include "app/game-files/sheet-painter.h"
#include "app/game-folder/chooser-state.h"
#include "app/game-folder/folder-browsing.h"
#include "app/options/program-version.h"
#include "app/startup/game-folder-search.h"
#include "app/startup/host-display.h"
#include "app/startup/native-dialogs.h"
#include "app/startup/text-paths.h"
#include "app/text/start-language.h"
#include "ui/folder-chooser/chooser-layout.h"

namespace zq::app {
namespace {

namespace fs = std::filesystem;
using ui::folder_chooser::Target;
using ui::folder_chooser::TargetKind;

// Both causes can hold at once; a blank line parts them then. The result is empty when neither
// applies.
std::string notice_of(const GameFilesNeeded& needed) {
  std::string notice;
  if (needed.earlier_folder) {
    notice = "The Brunmark folder chosen earlier can no longer be used:\n" +
             path_to_utf8(needed.earlier_folder->folder) + "\n" + needed.earlier_folder->problem;
  }
  if (!needed.dialog_failure.empty()) {
    notice += (notice.empty() ? "" : "\n\n") + ("The system's folder dialog did not open: " + needed.dialog_failure);
  }
  return notice;
}

// A failure is logged and gives null instead of ending the chooser, so the screen still runs
// without text. When open throws, both messages are printed.
std::unique_ptr<touch_paint::FontStack> open_fonts() {
  std::unique_ptr<touch_paint::FontStack> fonts;
  try {
    fonts = touch_paint::FontStack::open(platform::text_font::bundled_font_directory());
  } catch (const std::exception& error) {
    std::fprintf(stderr, "zaqmire: the folder chooser's fonts could not be opened: %s\n", error.what());
  }
  if (!fonts) std::fprintf(stderr, "zaqmire: the folder chooser shows no text: the bundled fonts are missing\n");
  return fonts;
}

// The error_code overload makes an unreadable or missing path count as no folder instead of
// throwing.
bool is_folder(const fs::path& path) {
  std::error_code error;
  return fs::is_directory(path, error);
}

}  // namespace

// A failed initialize is only logged here; the check of window and renderer below decides whether
// the run can go on. The language object is a local, so it outlasts the temporary screen that runs
// after it.
std::optional<GameDirectory> choose_game_directory(const Options& options, HostDisplay& display,
                                                   const GameFilesNeeded& needed) {
  try {
    if (!display.initialized) display.initialize(options);
  } catch (const std::exception& error) {
    std::fprintf(stderr, "zaqmire: the window cannot open: %s\n", error.what());
  }
  if (!display.window || !display.renderer_host.renderer) {
    throw std::runtime_error(
        "the game's window cannot open to choose the Brunmark folder; name it with --game-dir PATH");
  }
  const StartLanguage language{options};
  return ChooserScreen{options, display.window, display.renderer_host, needed}.run();
}

// Rows are pushed in the order of needed.candidates, and act uses a row's index to look up the
// candidate, so no candidate may be skipped or sorted here. row.detail is handed to
// take_chosen_folder first and replaced by the verdict when the folder can be played.
ChooserScreen::ChooserScreen(const Options& options, SDL_Window* window, RendererHost& host,
                             const GameFilesNeeded& needed)
    : options_(options),
      window_(window),
      host_(host),
      needed_(needed),
      scope_(host.renderer.get()),
      fonts_(open_fonts()),
      home_(platform::game_installs::home_folder()) {
  // Opens the gamepads that are already attached. SDL hands over the id array, so it must be freed
  // here.
  int count = 0;
  if (SDL_JoystickID* ids = SDL_GetGamepads(&count)) {
    for (int i = 0; i < count; ++i) open_pad(ids[i]);
    SDL_free(ids);
  }
  model.version_text = std::string{"v"} + program_version;
  model.offer_system_dialog = needed.dialog_offered;
  model.notice = notice_of(needed);
  for (const auto& candidate : needed.candidates) {
    ui::folder_chooser::InstallRow row;
    row.path = path_to_utf8(candidate.folder);
    row.source = platform::game_installs::source_words(candidate.source, candidate.on_sd_card);
    const auto directory = take_chosen_folder(options, candidate.folder, row.detail);
    row.usable = directory.has_value();
    if (directory) row.detail = verdict_of(*directory);
    model.installs.push_back(std::move(row));
  }
  refresh_viewport();
}

ChooserScreen::~ChooserScreen() {
  for (SDL_Gamepad* pad : pad_.pads) SDL_CloseGamepad(pad);
  if (texture_) SDL_DestroyTexture(texture_);
}

// One pass handles input, moves what is held, then paints and presents. The result is empty when
// the player quits.
std::optional<GameDirectory> ChooserScreen::run() {
  // Milliseconds for SDL_WaitEventTimeout: with a repaint due it doesn't wait, while something
  // moves it wakes about 60 times a second, and otherwise it sleeps until an event comes.
  constexpr Sint32 at_once = 0, next_frame = 16, for_ever = -1;
  while (!done_) {
    const bool moving = pad_.held != Direction::none || std::abs(pad_.right_y) > stick_rest || host_.start_stage_open();
    SDL_Event event;
    if (SDL_WaitEventTimeout(&event, dirty_ ? at_once : moving ? next_frame : for_ever)) {
      handle_event(event);
      while (!done_ && SDL_PollEvent(&event)) handle_event(event);
    }
    if (done_) break;
    step_held(pad_.repeat.advance(SDL_GetTicks()));
    scroll_by_stick();
    refresh_viewport();
    // Kept before paint clears dirty_, so the new picture is presented below. While the start
    // stage is open, the old canvas is presented again even without a repaint.
    const bool painted = dirty_;
    if (dirty_) paint();
    if (painted || host_.start_stage_open()) present();
  }
  return std::move(chosen_);
}

// Doesn't leave the loop itself: run sees done_ once the current handler returns. An empty value
// means quit.
void ChooserScreen::finish(std::optional<GameDirectory> chosen) {
  chosen_ = std::move(chosen);
  done_ = true;
}

void ChooserScreen::refresh_viewport() {
  int points_wide = 0, points_high = 0;
  ui::game_files::Viewport now;
  // A window without a size, or a failed query, keeps the last good viewport.
  if (!SDL_GetWindowSize(window_, &points_wide, &points_high) || points_wide <= 0 || points_high <= 0 ||
      !SDL_GetRenderOutputSize(host_.renderer.get(), &now.width, &now.height) || now.width <= 0 || now.height <= 0) {
    return;
  }
  // Pixels per window point: an output 2560 pixels wide in a window of 1280 points gives 2.
  now.scale = static_cast<f32>(now.width) / static_cast<f32>(points_wide);
  SDL_Rect safe;
  if (SDL_GetWindowSafeArea(window_, &safe) && safe.w > 0 && safe.h > 0) {
    const auto pixels = [&now](int points) {
      return static_cast<i32>(std::lround(static_cast<f32>(points) * now.scale));
    };
    now.inset_left = pixels(safe.x);
    now.inset_top = pixels(safe.y);
    // SDL gives the safe area as a rectangle, while the viewport wants distances from the edges.
    // With 1280 points, x 40 and w 1200, 40 points remain on the right, which is 80 pixels at
    // scale 2.
    now.inset_right = pixels(points_wide - safe.x - safe.w);
    now.inset_bottom = pixels(points_high - safe.y - safe.h);
  }
  // run calls this on every pass, so an unchanged viewport must not ask for a repaint.
  if (now == viewport_) return;
  viewport_ = now;
  change();
}

void ChooserScreen::lay_out_now() {
  layout = lay_out(model, ui, viewport_, sheet_measure(fonts_.get()));
  // Has to follow lay_out, since it fits ui to the extent of the new layout.
  keep_in_range(layout, ui);
  relayout_ = false;
}

// Brings the layout up to date without painting. dirty_ stays set, so the repaint still takes
// place.
void ChooserScreen::lay_out_if_due() {
  if (dirty_ || relayout_) lay_out_now();
}

// Lays out even if lay_out_if_due did so before, because the model may have changed since. The
// canvas is made anew only when the window's pixel size changes.
void ChooserScreen::paint() {
  if (viewport_.width < 1 || viewport_.height < 1) return;
  lay_out_now();
  if (canvas_.width != viewport_.width || canvas_.height != viewport_.height) {
    canvas_ = touch_paint::make_canvas(viewport_.width, viewport_.height);
  }
  paint_sheet(canvas_, layout.sheet, fonts_.get());
  dirty_ = false;
}

void ChooserScreen::present() {
  if (canvas_.pixels.empty()) return;
  SDL_Renderer* renderer = host_.renderer.get();
  f32 width = 0, height = 0;
  if (texture_) SDL_GetTextureSize(texture_, &width, &height);
  // Without a texture both sizes are still 0, so the first call also lands here. After a failed
  // creation texture_ is null and the next call tries again.
  if (static_cast<i32>(width) != canvas_.width || static_cast<i32>(height) != canvas_.height) {
    if (texture_) SDL_DestroyTexture(texture_);
    texture_ = SDL_CreateTexture(renderer, SDL_PIXELFORMAT_ABGR8888, SDL_TEXTUREACCESS_STREAMING, canvas_.width,
                                 canvas_.height);
    if (!texture_) {
      std::fprintf(stderr, "zaqmire: the folder chooser cannot make its texture: %s\n", SDL_GetError());
      return;
    }
    // The canvas has the size of the output, so its pixels replace what is there, without blending
    // or smoothing.
    SDL_SetTextureBlendMode(texture_, SDL_BLENDMODE_NONE);
    SDL_SetTextureScaleMode(texture_, SDL_SCALEMODE_NEAREST);
  }
  // The pitch is in bytes: four for each pixel of a row.
  SDL_UpdateTexture(texture_, nullptr, canvas_.pixels.data(), canvas_.width * 4);
  scope_.use_window_pixels();
  SDL_SetRenderDrawColor(renderer, 27, 30, 25, 255);
  SDL_RenderClear(renderer);
  SDL_RenderTexture(renderer, texture_, nullptr, nullptr);
  if (SDL_RenderPresent(renderer)) host_.note_presented_frame();
}

// Indices are checked against their lists and parent and play_folder against the model, so a
// target that no longer fits does nothing.
void ChooserScreen::act(const Target& target) {
  const std::size_t index = target.index;
  switch (target.kind) {
    case TargetKind::none:
      return;
    case TargetKind::install:
      if (index < needed_.candidates.size()) pick(needed_.candidates[index].folder, target.index);
      return;
    case TargetKind::browse:
      model.hint.clear();
      return browse_to(current_folder_.empty() ? start_folder() : current_folder_);
    case TargetKind::system_dialog:
      return browse_with_dialog();
    case TargetKind::demo: {
      model.hint = "Open the folder that holds the installer of the Brunmark demo (1997), then Play this folder.";
      const fs::path downloads = home_ / "Downloads";
      // With an empty home_, the joined path would be relative to the working directory, hence the
      // check for it.
      return browse_to(!home_.empty() && is_folder(downloads) ? downloads : start_folder());
    }
    case TargetKind::quit:
      return finish({});
    case TargetKind::place:
      // browse_to gets a path of its own, not a reference into the list.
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
      model.browsing = false;
      model.notice = kept_notice_;
      ui.focus = ui.scroll = 0;
      return change();
  }
}

// Cancelling leaves the model as it was. When the dialog fails to open, it is no longer offered,
// and the message also goes to kept_notice_ so that back can restore it.
void ChooserScreen::browse_with_dialog() {
  fs::path picked;
  std::string error;
  const FolderPick answer =
      pick_game_folder_with_dialog(model.browsing ? current_folder_ : start_folder(), picked, error);
  change();
  if (answer == FolderPick::picked) return pick(picked);
  if (answer == FolderPick::cancelled) return;
  model.notice = kept_notice_ = "The system's folder dialog did not open: " + error;
  model.offer_system_dialog = false;
}

}  // namespace zq::app
