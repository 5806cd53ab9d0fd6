// Game-files hooks: ways of a device to bring the game's files in. A desktop fills none, and looks for a folder
// instead.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "base/numbers.h"

namespace zq::ui::game_files {
enum class PlatformWord : u8;
}

namespace zq::app {

struct FileCopy;
struct SourceEntry;
enum class CopyOutcome : u8;

enum class PickKind : u8 { game_folder, demo_installer, additions_folder, archives };
using GameFilesText = ui::game_files::PlatformWord;

namespace capability {
inline constexpr u8 pick_folders = 1, pick_archives = 2, copy_by_hand = 4;
}

struct PickerAnswer {
  std::vector<std::string> paths{};  // none: the player gave up
  bool move_files = false;           // they need not stay where they are
  std::string error{};
};

// Texts and paths are in UTF-8. Each hook may be missing: the file system then does its work, or nobody.
// `list_folder`, `copy_file`, `free_space` and `keep_running` are called on other threads too.
struct GameFilesHooks {
  std::function<u8()> capabilities;
  std::function<std::string(GameFilesText which)> platform_text;  // empty for the usual words
  // Where the imported files are, or are to be.
  std::function<std::optional<std::string>()> game_folder;
  // `answer` is called once, at any time and on any thread.
  std::function<void(PickKind kind, std::function<void(PickerAnswer)> answer)> show_picker;
  std::function<void(const std::string& path)> release_source;  // what the picker gave is not read any more
  std::function<bool(const std::string& folder, u32 depth_limit, const std::function<void(const SourceEntry&)>& take,
                     std::string& error)>
      list_folder;
  std::function<CopyOutcome(const FileCopy& file, std::string& error)> copy_file;
  std::function<std::optional<u64>(const std::string& path)> free_space;  // bytes
  // Asks for time while the player is away, or gives it back. The device calls `expire` when it has run out.
  std::function<void(bool on, std::function<void()> expire)> keep_running;
  std::function<bool(const std::string& folder, bool backed_up)> set_backed_up;
};

const GameFilesHooks& game_files_hooks();
void set_game_files_hooks(GameFilesHooks hooks);
bool game_files_import_offered(const GameFilesHooks& hooks);

}  // namespace zq::app
