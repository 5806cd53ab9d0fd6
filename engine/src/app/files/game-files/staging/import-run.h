// Import run: copies the files of a plan into the staging folder and checks that the game can be played from them, on
// a thread of its own. It keeps what an earlier run has copied, and changes nothing but that folder and the state file.
#pragma once

#include <memory>

#include "app/files/game-files/source/import-plan.h"
#include "app/files/game-folder/game-install.h"
#include "base/threads.h"

namespace zq::app::game_files {

struct RunRequest {
  ImportMode mode = ImportMode::replace;
  ModChoice mod{};  // for the check. When a mod is added and this has no folder, it is the staged one
  bool check = true;
};

enum class RunPhase : u8 { starting, copying, checking, checked, stopped, failed };
enum class RunFailure : u8 {
  none,
  disk_full,
  copy_failed,
  source_gone,
  download_failed,
  access_denied,
  source_changed,
  staging_failed,
  cannot_play  // comes with `checked`
};
enum class CopyState : u8 { not_begun, copying, complete };

struct RunSnapshot {
  RunPhase phase = RunPhase::starting;
  RunFailure failure = RunFailure::none;
  u64 copied_bytes = 0, total_bytes = 0;
  u32 copied_files = 0, total_files = 0;
  u32 kept_files = 0;  // that didn't have to be copied
  std::string current_file;
  bool waiting = false;  // for its download
  std::array<CopyState, part_count> part_states{};
  std::vector<CopyState> mod_states;
  std::string failing_file, message;
  std::optional<GameInstall> install;  // after the check
  bool expired = false;                // it stopped because the device gave no more time
};

class ImportRun {
 public:
  ImportRun();
  ~ImportRun();  // stops, and waits for the end

  bool start(const GameFilesHooks& hooks, const ImportPaths& paths, std::shared_ptr<const ImportPlan> plan,
             const Switches& switches, const RunRequest& request, std::string& error);
  void stop();  // soon: before the next file or chunk
  void expire();
  void join();

  bool busy() const;
  RunSnapshot snapshot() const;

 private:
  struct Shared;
  std::shared_ptr<Shared> shared_;
  base::threads::Thread worker_;
};

}  // namespace zq::app::game_files
