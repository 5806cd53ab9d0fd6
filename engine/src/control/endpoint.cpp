/*
 * Puts a listening socket into a private folder and publishes a discovery file that leads to it.
 * `open` settles the identity and the paths, opens the folder and hands over to `announce`, which
 * listens first and publishes afterwards, so the file appears only once the socket is there. Each
 * name is stored when its entry has been made, and the destructor removes the entries by these
 * stored names.
 */
#include "control/endpoint.h"

#include "base/hex-text.h"
#include "base/text-paths.h"
#include "base/utf8.h"
#include "control/discovery.h"
#include "platform/processes/process.h"

namespace zq::app::local_control {
namespace {

namespace fs = std::filesystem;
using kry::content::files::FolderRefusal;

constexpr const char* unsafe_path =
    "Control path must be absolute without dot components, links or folders that others may change";

// Without random bytes there is no identity, and `open` gives up before it touches the folder.
std::optional<std::string> new_instance_id() {
  u8 bytes[16];
  if (!random_bytes(bytes)) return std::nullopt;
  return base::hex_text(bytes);
}

std::optional<PrivateFolder> default_folder(const fs::path& directory, std::string& error) {
  FolderRefusal refusal{};
  auto folder = PrivateFolder::open(directory, true, &refusal);
  if (folder) return folder;
  error = refusal == FolderRefusal::unsafe_way
              ? "control directory must have a path without links or folders that others may change"
          : refusal == FolderRefusal::not_created ? "cannot create the private control directory"
                                                  : "control directory must be owner-only";
  return std::nullopt;
}

std::optional<PrivateFolder> folder_of(const fs::path& socket_path, std::string& error) {
  // Starts as a value other than `unsafe_way`, so that the test below doesn't depend on `open`
  // writing to it when it succeeds.
  FolderRefusal refusal = FolderRefusal::not_private;
  auto folder = PrivateFolder::open(socket_path.parent_path(), false, &refusal);
  const std::string name = socket_path.filename();
  // A path has to be in its normal form already: "/a/../b.sock" differs from "/b.sock" and is
  // refused. A system call would read a name with a zero byte only up to that byte.
  if (refusal == FolderRefusal::unsafe_way || socket_path.native() != socket_path.lexically_normal().native() ||
      name.find('\0') != name.npos) {
    error = unsafe_path;
  } else if (name.empty() || name.find(':') != name.npos || name.ends_with('.') || name.ends_with(' ')) {
    error = "Control filename is invalid";
  } else if (!folder) {
    error = "Control directory must be owner-only";
  }
  // The folder may have opened although the name was refused, so the error decides. It must be
  // empty on entry, which `Endpoint::open` sees to.
  return error.empty() ? std::move(folder) : std::nullopt;
}

fs::path executable_of(const Server::Config& config) {
  if (config.executable_path.empty()) return platform::program_file().value_or(fs::path{});
  std::error_code error;
  // On an error `absolute` gives an empty path, which `announce` reports as a missing executable
  // identity.
  return fs::absolute(config.executable_path, error).lexically_normal();
}

}  // namespace

std::unique_ptr<Endpoint> Endpoint::open(const Server::Config& config, Info& info, std::string& error) {
  error.clear();
  const auto instance_id = new_instance_id();
  if (!instance_id) {
    error = "Cannot create an instance identity";
    return nullptr;
  }
  const bool chosen = !config.socket_path.empty();
  const std::string own_name = std::to_string(platform::process_number()) + '-' + *instance_id + ".sock";
  info.instance_id = *instance_id;
  info.socket_path = chosen ? config.socket_path : default_control_directory() / own_name;
  info.discovery_path = discovery_path_of(info.socket_path);

  auto folder = chosen ? folder_of(info.socket_path, error) : default_folder(info.socket_path.parent_path(), error);
  if (!folder) return nullptr;
  auto endpoint = std::make_unique<Endpoint>(std::move(*folder));
  // When this fails, the endpoint is destroyed on return, and its destructor takes away a socket
  // that was already made.
  error = endpoint->announce(config, info);
  return error.empty() ? std::move(endpoint) : nullptr;
}

std::string Endpoint::announce(const Server::Config& config, const Info& info) {
  const std::string socket_name = info.socket_path.filename(), discovery_name = info.discovery_path.filename();
  if (ControlListener::deserted(folder_, socket_name)) folder_.remove(socket_name);  // its game was killed
  // Both names are tested before anything is created, so a taken discovery name leaves no socket
  // behind.
  if (!folder_.unused(socket_name) || !folder_.unused(discovery_name)) {
    return "Control or discovery path already exists or cannot be checked";
  }
  if (const int error = listener_.listen(folder_, socket_name)) {
    return "Cannot create a private local control pipe (error " + std::to_string(error) + ")";
  }
  // Not earlier: until `listen` succeeds, an entry of this name could belong to another process,
  // and the destructor would remove it.
  socket_name_ = socket_name;

  const Discovery game{platform::process_number(), info.instance_id, info.socket_path, executable_of(config),
                       config.workbench};
  if (game.executable_path.empty()) return "Executable identity is unavailable";
  const auto is_text = [](const fs::path& path) { return base::well_formed_utf8(base::path_to_utf8(path)); };
  // `publish` comes last in the condition, so nothing is written unless both paths are valid text.
  if (!is_text(game.socket_path) || !is_text(game.executable_path) ||
      !folder_.publish(discovery_name, discovery_text(game))) {
    return "Cannot publish a complete private discovery file";
  }
  discovery_name_ = discovery_name;
  return {};
}

Endpoint::~Endpoint() {
  // The discovery file goes first, so that it doesn't point to a socket that is already gone.
  folder_.remove(discovery_name_);
  folder_.remove(socket_name_);
}

}  // namespace zq::app::local_control
