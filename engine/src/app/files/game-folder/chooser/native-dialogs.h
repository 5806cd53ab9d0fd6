// Native dialogs: the system's boxes and folder dialog, for as long as the game has no window.
#pragma once

#include <string>

#include "app/files/game-folder/game-directory.h"

namespace zq::app {

// Waits until the player has read it. False where it can't be shown.
bool show_message(Notice notice, const std::string& message);

// SDL's video is started for the first box and ends with this object.
class NativeDialogs {
 public:
  NativeDialogs() = default;
  ~NativeDialogs();
  NativeDialogs(const NativeDialogs&) = delete;
  NativeDialogs& operator=(const NativeDialogs&) = delete;

  // Each text also goes to standard error.
  void tell(Notice notice, const std::string& message);
  bool ask(Notice notice, const std::string& message, const std::string& button);  // false: it can't be shown
  FolderPick pick_folder(const std::filesystem::path& start, std::filesystem::path& picked, std::string& error);

 private:
  bool start_video();

  bool video_started_ = false, video_failed_ = false;
  std::string error_;
};

// Tries a dialog that fails once more.
FolderPick pick_game_folder_with_dialog(const std::filesystem::path& start, std::filesystem::path& picked,
                                        std::string& error);

}  // namespace zq::app
