/*
 * Works out where the game program, its certificates and its content lie, and starts the game as a
 * process of its own for a joined room. The default certificate and program paths start from the
 * running executable, so they follow the installation folder wherever it is. The launch checks the
 * program file first, then passes the content folder as an argument and the session file through
 * the environment.
 */
#include "network/rooms/game-launch.h"

#include "content/bundled-content.h"
#include "content/installed-content.h"
#include "network/rooms/refusal.h"
#include "platform/processes/detached-program.h"
#include "platform/processes/process.h"

namespace kry::network {

namespace fs = std::filesystem;

fs::path current_executable() {
  const auto file = zq::platform::program_file();
  windows::require(file.has_value(), "Cannot identify the online executable");
  return *file;
}

fs::path default_ca() { return current_executable().parent_path() / "certificates/cacert.pem"; }

fs::path configured_game() {
  fs::path program = current_executable();
  // From "/opt/kry/kry-room" this gives "/opt/kry/HalveksBrunmark", the neighbour in the same
  // folder. A program of any other name is taken to be the game itself.
  return program.filename() == "kry-room" ? program.replace_filename("HalveksBrunmark") : program;
}

namespace windows {
namespace {

bool holds_game(const fs::path& folder) {
  try {
    if (!fs::is_directory(folder)) return false;
    const auto store = content::open_store(folder);
    return store->file_size("units/armcom.fbi") && store->file_size("units/corcom.fbi") &&
           store->file_size("gamedata/sidedata.tdf");
  } catch (const std::exception&) {
    // A folder that cannot be opened as a store counts as holding no game, so the choice moves on
    // instead of failing.
    return false;
  }
}

}  // namespace

// `managed` is also the last resort, so the result may be a folder that holds no game yet.
fs::path initial_content_directory(const fs::path& program_folder, const fs::path& managed, const fs::path& current) {
  if (!current.empty()) return current;
  return holds_game(managed) ? managed : content::bundled_directory(program_folder).value_or(managed);
}

// The game starts in its own folder, where a relative path would mean another one.
void launch_room_game(const RoomOptions& options, const JoinedRoom& joined) {
  std::error_code ignored;
  // If this fails, the path comes back empty and the file check below refuses it, which is why the
  // error code can be ignored.
  const fs::path program = fs::absolute(options.game_executable, ignored).lexically_normal();
  require(fs::is_regular_file(program, ignored), "Select the installed game executable");
  int error = 0;
  require(zq::platform::start_detached(
              program, {"--game-dir", fs::absolute(options.content_directory).string(), "--skip-intro"},
              program.parent_path(), error, {"KRY_RELAY_CONFIG=" + joined.session_file.string()}),
          "Cannot launch the online game session");
}

}  // namespace windows
}  // namespace kry::network
