/*
 * Hands out one shared lock for each Mods folder and looks at folders without following links; the
 * map of locks holds weak pointers, so it doesn't keep a lock alive once its last holder is gone.
 */
#include "app/files/mod-packages/mods-folder.h"

#include <map>

#include "app/files/user-folder/user-paths.h"
#include "base/threads.h"

namespace zq::app::mod_install {
namespace {

namespace fs = std::filesystem;

struct HeldFolders {
  base::threads::Mutex guard;
  std::map<fs::path, std::weak_ptr<const platform::FileLock>> locks;
};

}  // namespace

ModsFolderHold hold_mods_folder(const fs::path& folder, std::error_code& error) {
  static HeldFolders held;
  const fs::path absolute = fs::absolute(folder, error);
  // Made absolute, so that one folder given in different ways shares a key; otherwise this process
  // could lock itself out.
  const fs::path key = plain_folder(error ? folder : absolute);
  error.clear();
  const std::lock_guard guard{held.guard};
  auto& lock = held.locks[key];
  if (ModsFolderHold shared = lock.lock()) return shared;
  ModsFolderHold taken = platform::FileLock::take(key / ".zqmod-lock", error);
  lock = taken;
  return taken;
}

bool is_real_folder(const fs::path& path) {
  std::error_code error;
  return fs::is_directory(fs::symlink_status(path, error));
}

std::optional<fs::path> kept_folder(const fs::path& mod) { return entry_without_case(mod, kept_folder_name); }

}  // namespace zq::app::mod_install
