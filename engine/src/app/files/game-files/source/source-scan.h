// Source scan: looks at what the player has chosen and plans its import, on a thread of its own.
#pragma once

#include <memory>

#include "app/files/game-files/source/import-plan.h"
#include "app/files/game-files/source/name-check.h"
#include "app/files/game-folder/game-install.h"
#include "base/threads.h"

namespace zq::app::game_files {

inline constexpr u64 largest_usual_source = 10'000'000'000;  // bytes; more is probably the wrong folder

struct ScanRequest {
  SourceKind kind = SourceKind::game_folder;
  std::vector<std::string> paths{};  // a folder, or files
  bool move_files = false;
  std::string label{};        // empty: the source's own name
  bool whole_source = false;  // it is asked at once whether the game can start from it
  ModChoice mod_choice{};
};

enum class ScanPhase : u8 { looking, nested_offer, already_there, planned, failed };

struct ScanSnapshot {
  enum class Failure : u8 {
    stopped,  // or none
    unreadable,
    not_a_game,
    not_demo_installer
  };
  ScanPhase phase = ScanPhase::looking;
  u32 files = 0;  // so far
  u64 bytes = 0;
  NameCheck names;
  std::shared_ptr<const ImportPlan> plan;
  std::optional<GameInstall> install;
  bool online_files = false;
  std::string message;
  Failure failure = Failure::stopped;
};

class SourceScan {
 public:
  SourceScan();
  ~SourceScan();  // cancels, and waits for the end

  bool start(const GameFilesHooks& hooks, const ImportPaths& paths, ScanRequest request, std::string& error);
  // Goes on in one of the folders that it has offered.
  bool use_nested(std::size_t index, std::string& error);
  void cancel();

  bool busy() const;
  ScanSnapshot snapshot() const;

 private:
  struct Shared;
  bool start_worker(std::string& error);

  std::unique_ptr<Shared> shared_;
  base::threads::Thread worker_;
};

}  // namespace zq::app::game_files
