/*
 * Keeps a list of the game and mod folder pairs that could not start, with the reason for each.
 * Folders are brought to one comparable form when noted and again when looked up, so that two
 * spellings of a folder match. The list is shared by all functions here, has no lock and lasts
 * until it is cleared or the process ends.
 */
#include "app/files/game-folder/failed-starts.h"

#include <algorithm>
#include <vector>

#include "app/files/user-folder/user-paths.h"

namespace zq::app {
namespace {

namespace fs = std::filesystem;

struct FailedStart {
  StartChoice choice;
  std::string reason;
};

std::vector<FailedStart> failed;

fs::path comparable(const fs::path& folder) {
  std::error_code error;
  const fs::path absolute = fs::absolute(folder, error);
  // An empty path stays empty, since it stands for no mod.
  return folder.empty() ? folder : plain_folder(error ? folder : absolute);
}

}  // namespace

bool note_failed_start(const StartChoice& choice, const std::string& reason) {
  if (!failed_start_reason(choice).empty()) return false;
  failed.push_back({{comparable(choice.game_folder), comparable(choice.mod_folder)}, reason});
  return true;
}

std::string failed_start_reason(const StartChoice& choice) {
  const fs::path game = comparable(choice.game_folder), mod = comparable(choice.mod_folder);
  const auto found = std::ranges::find_if(failed, [&](const FailedStart& start) {
    return start.choice.game_folder == game && start.choice.mod_folder == mod;
  });
  return found == failed.end() ? std::string{} : found->reason;
}

std::optional<fs::path> failed_game_folder() {
  // Newest first; failures with a mod are passed over.
  for (auto start = failed.rbegin(); start != failed.rend(); ++start) {
    if (start->choice.mod_folder.empty()) return start->choice.game_folder;
  }
  return {};
}

void forget_failed_starts() { failed.clear(); }
void forget_failed_games() {
  std::erase_if(failed, [](const FailedStart& start) { return start.choice.mod_folder.empty(); });
}

}  // namespace zq::app
