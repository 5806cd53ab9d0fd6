/*
 * Shows message boxes and the folder dialog through SDL when the caller can't count on a game
 * window. NativeDialogs starts SDL's video at the first need, remembers how that went, and undoes
 * it in its destructor. The folder dialog answers through a callback that fills a DialogWait,
 * while pick_folder pumps events and polls for it.
 */
#include "app/files/game-folder/chooser/native-dialogs.h"

#include <SDL3/SDL.h>

#include <atomic>
#include <cstdio>

#include "app/core/text/text-paths.h"
#include "app/files/user-folder/opened-files.h"
#include "base/threads.h"
#include "platform/environment.h"
#include "platform/forms/dialogs.h"

namespace zq::app {
namespace {

constexpr const char* title = "Halvek's Brunmark";
constexpr u32 poll_milliseconds = 50;

// Boxes come to the front, and Ctrl+C still ends the program.
constexpr const char* hints[][2] = {{SDL_HINT_MAC_BACKGROUND_APP, "0"}, {SDL_HINT_NO_SIGNAL_HANDLERS, "1"}};

SDL_MessageBoxFlags box_kind(Notice notice) {
  // Indexed by the enumerator's value, so the order must follow that of Notice, and a new
  // enumerator needs an entry here.
  constexpr SDL_MessageBoxFlags kinds[] = {SDL_MESSAGEBOX_INFORMATION, SDL_MESSAGEBOX_WARNING, SDL_MESSAGEBOX_ERROR};
  return kinds[static_cast<int>(notice)];
}

bool shown(bool done) {
  if (!done) std::fprintf(stderr, "zaqmire: message box: %s\n", SDL_GetError());
  return done;
}

// What the dialog answers, possibly from another thread: `done` is set last.
struct DialogWait {
  std::atomic<bool> done = false;
  bool failed = false;
  std::string folder, error;
};

// A null list means failure, an empty one that the player cancelled, which leaves folder empty.
// The path is copied because SDL's strings last only for the callback.
void folder_chosen(void* user, const char* const* folders, int) {
  DialogWait& wait = *static_cast<DialogWait*>(user);
  if (!folders) {
    wait.failed = true;
    // Must be read here: SDL keeps its error text per thread, and the waiting thread may be
    // another one.
    wait.error = SDL_GetError();
  } else if (*folders) {
    wait.folder = *folders;
  }
  // The atomic store makes the plain fields written above visible to the thread that sees done as
  // true.
  wait.done = true;
}

}  // namespace

// SDL's own box needs fonts of the X server or a helper program, and many desktops have neither.
bool show_message(Notice notice, const std::string& message) {
  namespace forms = platform::forms;
  const char* drivers = SDL_GetHint(SDL_HINT_VIDEO_DRIVER);
  const bool watched = !unattended_environment(platform::environment_value("CI").value_or(""), drivers ? drivers : "");
  // The platform's own box is tried first, and only where somebody is likely to watch. When it
  // doesn't come back with ok, SDL's box is the fallback, and its result is the one returned.
  return (watched &&
          forms::message_box(nullptr, title, message, forms::Ask::ok, notice != Notice::info) == forms::Answer::ok) ||
         shown(SDL_ShowSimpleMessageBox(box_kind(notice), title, message.c_str(), nullptr));
}

NativeDialogs::~NativeDialogs() {
  // SDL counts the starts of a subsystem, so this gives back only our own and leaves video running
  // for a window that already uses it.
  if (video_started_) SDL_QuitSubSystem(SDL_INIT_VIDEO);
  // start_video sets the hints before it knows whether video starts, so they are reset after a
  // failure too.
  if (!video_started_ && !video_failed_) return;
  for (const auto& hint : hints) SDL_ResetHint(hint[0]);
}

bool NativeDialogs::start_video() {
  // Runs once per object. Later calls repeat the first result, so a failed start isn't tried
  // again.
  if (video_started_ || video_failed_) return video_started_;
  // SDL reads these hints while it starts, so they have to be set before the call below.
  for (const auto& hint : hints) SDL_SetHint(hint[0], hint[1]);
  if (!SDL_InitSubSystem(SDL_INIT_VIDEO)) {
    video_failed_ = true;
    error_ = SDL_GetError();
    return false;
  }
  video_started_ = true;
  watch_opened_files();
  SDL_PumpEvents();
  return true;
}

void NativeDialogs::tell(Notice notice, const std::string& message) {
  std::fprintf(stderr, "%s\n", message.c_str());
  // The result doesn't matter here: the box is tried even when video didn't start.
  start_video();
  show_message(notice, message);
}

bool NativeDialogs::ask(Notice notice, const std::string& message, const std::string& button) {
  std::fprintf(stderr, "%s\n", message.c_str());
  start_video();
  // The only button answers to both Return and Escape. Which one was pressed tells nothing, so
  // only the success of the call is returned.
  const SDL_MessageBoxButtonData only{SDL_MESSAGEBOX_BUTTON_RETURNKEY_DEFAULT | SDL_MESSAGEBOX_BUTTON_ESCAPEKEY_DEFAULT,
                                      0, button.c_str()};
  const SDL_MessageBoxData box{box_kind(notice), nullptr, title, message.c_str(), 1, &only, nullptr};
  int pressed = 0;
  return shown(SDL_ShowMessageBox(&box, &pressed));
}

FolderPick NativeDialogs::pick_folder(const std::filesystem::path& start, std::filesystem::path& picked,
                                      std::string& error) {
  if (!start_video()) {
    error = error_;
    return FolderPick::failed;
  }
  // Without a display nobody could answer the dialog, and the wait below has no time limit.
  if (const char* driver = SDL_GetCurrentVideoDriver(); driver && unattended_environment("", driver)) {
    error = std::string{"the "} + driver + " video driver has no display";
    return FolderPick::failed;
  }
  const SDL_PropertiesID properties = SDL_CreateProperties();
  if (!properties) {
    error = SDL_GetError();
    return FolderPick::failed;
  }
  SDL_SetStringProperty(properties, SDL_PROP_FILE_DIALOG_TITLE_STRING, "Choose your Brunmark folder");
  const std::string location = dialog_location(start);
  if (!location.empty()) SDL_SetStringProperty(properties, SDL_PROP_FILE_DIALOG_LOCATION_STRING, location.c_str());
  SDL_SetBooleanProperty(properties, SDL_PROP_FILE_DIALOG_MANY_BOOLEAN, false);
  // Lives on this stack while SDL holds a pointer to it, so the function may not return before the
  // callback has set done.
  DialogWait wait;
  SDL_ShowFileDialogWithProperties(SDL_FILEDIALOG_OPENFOLDER, folder_chosen, &wait, properties);
  SDL_DestroyProperties(properties);
  while (!wait.done) {
    // Some systems deliver the dialog's answer only while events are pumped, so sleeping alone
    // could wait for ever.
    SDL_PumpEvents();
    base::threads::sleep_ms(poll_milliseconds);
  }
  if (wait.failed) {
    error = wait.error;
    return FolderPick::failed;
  }
  if (wait.folder.empty()) return FolderPick::cancelled;
  picked = path_from_utf8(wait.folder);
  return FolderPick::picked;
}

FolderPick pick_game_folder_with_dialog(const std::filesystem::path& start, std::filesystem::path& picked,
                                        std::string& error) {
  // One object serves both tries, so video starts once. If it was video that failed, the second
  // try returns the stored error.
  NativeDialogs dialogs;
  const FolderPick first = dialogs.pick_folder(start, picked, error);
  if (first != FolderPick::failed) return first;
  error.clear();
  return dialogs.pick_folder(start, picked, error);
}

}  // namespace zq::app
