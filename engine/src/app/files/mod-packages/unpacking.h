// Unpacking: copies a package's files into a folder beside the installed mods, a little at a time.
#pragma once

#include <future>

#include "app/files/mod-packages/folder-moves.h"
#include "app/files/mod-packages/installed-mod.h"
#include "app/files/mod-packages/mods-folder.h"
#include "app/files/mod-packages/package.h"

namespace zq::app::mod_install {

// No other copy of the game can change the Mods folder meanwhile.
class Unpacking {
 public:
  // Null, with the reason, when the files can't go there. The package must outlive it. `expected`: what the mod's
  // folder held when the player was asked.
  static std::unique_ptr<Unpacking> start(const Package& package, const std::filesystem::path& mods_folder,
                                          const std::string& name, const InstalledMod& expected, Problem& problem);
  ~Unpacking() { abandon(); }
  Unpacking(const Unpacking&) = delete;
  Unpacking& operator=(const Unpacking&) = delete;

  enum class Status : u8 { working, finished, failed };
  Status step(Problem& problem);  // a few milliseconds

  u64 done_bytes() const { return written_; }
  u64 total_bytes() const { return package_.unpacked_size; }
  std::filesystem::path staging() const { return moves_.role(staging_prefix); }

  ModsFolderHold release();                      // the finished files stay, to be put in place
  std::vector<std::filesystem::path> abandon();  // they don't; answers what is to be deleted

 private:
  Unpacking(const Package& package, const std::filesystem::path& mods_folder, const std::string& name,
            ModsFolderHold hold);
  bool prepare(Problem& problem);
  bool work(Problem& problem);
  bool make_folder(Problem& problem);
  bool open_file(Problem& problem);
  bool copy_some(Problem& problem);
  bool refuse(Problem& problem, Refusal kind, std::string name, std::string detail) const;

  const Package& package_;
  MoveOptions options_{.longest_wait = 0};  // no frame waits for another program
  FolderMoves moves_;
  ModsFolderHold hold_;
  PackageFile source_;
  std::size_t folders_made_ = 0, files_done_ = 0;
  bool file_open_ = false, finished_ = false;
  std::ofstream file_;
  formats::zip::EntryStream stream_;
  u64 written_ = 0;
  std::future<void> flushing_;  // to the disk, which may take longer than a frame has
};

}  // namespace zq::app::mod_install
