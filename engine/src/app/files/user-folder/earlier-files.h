// Earlier files: saved games and recordings that an earlier release kept elsewhere move into the player's folder, once.
#pragma once

#include <filesystem>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "base/numbers.h"
#include "platform/storage/preferences.h"

namespace zq::app {

struct FilesMove {
  u64 moved = 0;
  u64 kept_as = 0;                 // of them, under a new name because theirs was taken
  u64 left = 0;                    // could not be moved
  u64 others_moved = 0;            // files of those folders that are no saved games
  std::vector<std::string> lines;  // for the log
};

// In place of the system's own ways, for tests.
struct FileMoveHooks {
  using Path = std::filesystem::path;
  std::function<void(const Path&from, const Path&to, std::error_code&error)> rename, copy;
};

// `earlier_root`: the folder of the preferences file.
FilesMove move_earlier_saves(const std::filesystem::path& earlier_root, const std::filesystem::path& user_folder,
                             const FileMoveHooks& hooks = {});
FilesMove move_loose_saves(const std::filesystem::path& user_folder, const FileMoveHooks& hooks = {});
FilesMove move_earlier_recordings(const std::filesystem::path& earlier_root, const std::filesystem::path& user_folder,
                                  const FileMoveHooks& hooks = {});

// What the preferences remember of a move. A move that is remembered isn't tried again.
struct MoveKeys {
  const char* counts;
  const char* notice;  // null: the player isn't told
};
inline constexpr MoveKeys saves_keys{"zaqmire.saves-moved", "zaqmire.saves-moved-notice"};
inline constexpr MoveKeys loose_saves_keys{"zaqmire.loose-saves-moved", "zaqmire.loose-saves-moved-notice"};
inline constexpr MoveKeys recordings_keys{"zaqmire.recordings-moved", nullptr};

struct MoveCounts {
  u64 moved = 0, left = 0;
  bool operator==(const MoveCounts&) const = default;
};
void record_move(platform::preferences::Map& preferences, const MoveKeys& keys, const FilesMove& move);
std::optional<MoveCounts> recorded_move(const platform::preferences::Map& preferences, const MoveKeys& keys);

// The moves that the player is still to be told of.
struct MovesTold {
  std::optional<MoveCounts> saves, loose_saves;
};
bool saves_notice_due_in(const platform::preferences::Map& preferences);
MovesTold moves_to_tell(const platform::preferences::Map& preferences);
void record_saves_notice_told(platform::preferences::Map& preferences);

}  // namespace zq::app
