// File types on Linux desktops: a desktop entry, a MIME package and an icon in the user's data home.
#ifndef _WIN32
#include <fcntl.h>
#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>
#include <exception>

#include "platform/storage/application-folders.h"
#include "platform/storage/atomic-write.h"
#include "platform/storage/file-types.h"
#include "platform/storage/files.h"

// POSIX leaves it to the program to declare this variable.
extern char** environ;

namespace zq::platform::file_types {
namespace {

namespace fs = std::filesystem;

struct WantedFile {
  fs::path path;
  std::string contents;
};

// A PNG picture tells its width in its first bytes; 0 when this is none.
u32 png_width(std::span<const u8> png) {
  // The signature takes 8 bytes, the first chunk's length and type 4 each; then comes the width,
  // highest byte first, so 0, 0, 1, 0 gives 256.
  constexpr std::size_t offset = 16;
  if (png.size() < offset + 4) return 0;
  u32 width = 0;
  for (const u8 byte : png.subspan(offset, 4)) width = width << 8 | byte;
  return width;
}

std::vector<WantedFile> wanted_files(const fs::path& data_home, const fs::path& program, std::span<const u8> icon) {
  const std::string id = preferences::application_identifier;
  std::vector<WantedFile> files{{data_home / "mime/packages" / (id + ".xml"), mime_package()},
                                {data_home / "applications" / (id + ".desktop"), desktop_entry(program)}};
  // The icon folder is named after the size, such as "256x256". The width serves for both sides,
  // so the picture has to be square; without a width no icon is written.
  if (const u32 side = png_width(icon)) {
    const std::string size = std::to_string(side) + "x" + std::to_string(side);
    files.push_back({data_home / "icons/hicolor" / size / "apps" / (id + ".png"), {icon.begin(), icon.end()}});
  }
  return files;
}

bool holds(const WantedFile& file) {
  std::error_code error;
  // The sizes are compared first, so a file of another length is not read at all.
  return fs::file_size(file.path, error) == file.contents.size() && !error &&
         file_start(file.path, file.contents.size() + 1) == file.contents;
}

void write_files(const std::vector<WantedFile>& files, Registration& result) {
  for (const auto& file : files) {
    // Files that are already right stay untouched, so a repeated registration leaves `changed`
    // false.
    if (holds(file)) continue;
    std::error_code error;
    fs::create_directories(file.path.parent_path(), error);
    // Cleared so that no older failure gets into the message. The write can refuse a link or a
    // folder without setting errno, and EINVAL then stands in. A failure to make the folder takes
    // precedence in the text.
    errno = 0;
    if (!write_file_atomically(file.path, file.contents.data(), file.contents.size())) {
      result.error = "cannot write " + file.path.string() + ": " +
                     (error ? error.message() : std::strerror(errno ? errno : EINVAL));
      // Stops at the first failure; files written before it stay, and `changed` still tells of
      // them.
      return;
    }
    result.changed = true;
    result.lines.push_back("wrote " + file.path.string());
  }
}

// Runs a program of the desktop silently. False when it is not installed, fails or takes longer than `limit_ms`.
bool run_briefly(const char* program, const fs::path& argument, u32 limit_ms) {
  posix_spawn_file_actions_t actions;
  posix_spawn_file_actions_init(&actions);
  for (const int stream : {STDIN_FILENO, STDOUT_FILENO, STDERR_FILENO}) {
    posix_spawn_file_actions_addopen(&actions, stream, "/dev/null", O_RDWR, 0);
  }
  // The argument list wants writable characters, so both texts are copied into strings that
  // outlive the spawn.
  std::string name = program, folder = argument.string();
  char* arguments[] = {name.data(), folder.data(), nullptr};
  pid_t child = 0;
  const bool started = posix_spawnp(&child, program, &actions, nullptr, arguments, environ) == 0;
  posix_spawn_file_actions_destroy(&actions);
  if (!started) return false;

  constexpr u32 pause_ms = 5;
  int status = 0;
  // WNOHANG answers 0 while the child runs. With a limit of 12 the checks fall at 0, 5, 10 and 15,
  // and the last one kills it; the time counted is that of the pauses alone.
  for (u32 waited = 0; waitpid(child, &status, WNOHANG) == 0; waited += pause_ms) {
    if (waited >= limit_ms) {
      kill(child, SIGKILL);
      // Collects the killed child, which would otherwise remain as a zombie.
      waitpid(child, nullptr, 0);
      return false;
    }
    usleep(pause_ms * 1000);
  }
  return WIFEXITED(status) && WEXITSTATUS(status) == 0;
}

// Below `folder`, but for it to be the program's home the rest of the path must not climb out again.
bool lies_in(const fs::path& program, const fs::path& folder) {
  // Compares text only and follows no links. For the folder /tmp, /tmp/a/game gives "a/game" and
  // lies in it, /opt/game gives "../opt/game" and does not, and /tmp itself gives ".".
  const fs::path relative = program.lexically_normal().lexically_relative(folder.lexically_normal());
  return !relative.empty() && *relative.begin() != ".." && relative != ".";
}

Registration attempt(const fs::path& program, std::span<const u8> icon, const Places& places) {
  Registration result{.attempted = true};
  // The desktop entry outlasts this run and its working folder, so a relative path would lead
  // nowhere.
  if (!program.is_absolute()) {
    result.error = "the program's path " + program.string() + " is not absolute";
    return result;
  }
  std::error_code error;
  const fs::path temporary = fs::temp_directory_path(error);
  // A program there may soon be gone and leave a dead entry behind. This counts as skipped, not as
  // an error; when the system names no temporary folder, registration goes on.
  if (!error && lies_in(program, temporary)) {
    result.lines.push_back("skipped: " + program.string() + " lies in the temporary folder " + temporary.string());
    return result;
  }
  // Asked before anything is written, so no empty entry reaches the disk.
  if (desktop_entry(program).empty()) {
    result.error = "the program's path " + program.string() + " cannot stand in a desktop entry";
    return result;
  }

  const fs::path data_home = places.extra_folder.empty() ? preferences::data_home() : places.extra_folder;
  write_files(wanted_files(data_home, program, icon), result);
  // The desktop's databases are refreshed only after a file has changed, so most repeated calls
  // start no other program.
  if (result.changed && places.notify_shell && places.extra_flag) {
    // Two separate statements, so the second program runs even when the first succeeds. Each has
    // the full limit, and a failure only leaves out the line below.
    const bool types = run_briefly("update-mime-database", data_home / "mime", places.extra_limit);
    const bool programs = run_briefly("update-desktop-database", data_home / "applications", places.extra_limit);
    if (types || programs) result.lines.push_back("told the shell the file types changed");
  }
  return result;
}

}  // namespace

Registration register_freedesktop(const fs::path& program, std::span<const u8> icon, const Places& places) {
  try {
    // A missing data folder arrives here as an exception and becomes the error text of the result.
    return attempt(program, icon, places);
  } catch (const std::exception& e) {
    return {.attempted = true, .error = std::string("the file types could not be registered: ") + e.what()};
  }
}

Registration register_mod_file_type(const fs::path& program, std::span<const u8> icon, const Places& places) {
  return register_freedesktop(program, icon, places);
}

}  // namespace zq::platform::file_types
#endif
