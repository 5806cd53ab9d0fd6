/*
 * Writes and reads the small JSON files through which running games are found. `discovery_text`
 * gives the content for one game and `discovery_path_of` the place beside its socket. `discover`
 * goes through a folder, reads each such file back and keeps those that match their own place and
 * a running process. Files that fail a test are passed over without an error.
 */
#include "control/discovery.h"

#include <functional>
#include <limits>
#include <map>

#include "base/text-paths.h"
#include "content/files/owner-only.h"
#include "control/envelope.h"
#include "control/transport.h"

namespace zq::app::local_control {
namespace {

namespace fs = std::filesystem;

constexpr u64 max_discovery_bytes = 64 << 10;
constexpr std::size_t instance_id_bytes = 32;

std::optional<Discovery> read_discovery(const Descriptor& file) {
  const auto text = read_whole(file, max_discovery_bytes);
  const auto document = text ? read_json(*text) : std::nullopt;
  if (!document || integer_value(find(*document, "v")) != protocol_version) return std::nullopt;
  // A missing pid becomes 0 and is refused with the others below 1. The upper bound keeps it
  // within 32 bits.
  const i64 pid = integer_value(find(*document, "pid")).value_or(0);
  const auto instance_id = string_value(find(*document, "instance_id"));
  const auto socket_path = string_value(find(*document, "socket_path"));
  const auto executable_path = string_value(find(*document, "executable_path"));
  if (pid < 1 || pid > std::numeric_limits<u32>::max() || !instance_id || instance_id->size() != instance_id_bytes ||
      !socket_path || !executable_path) {
    return std::nullopt;
  }
  return Discovery{static_cast<u64>(pid), std::string{*instance_id}, base::path_from_utf8(*socket_path),
                   base::path_from_utf8(*executable_path), bool_value(find(*document, "workbench")).value_or(false)};
}

}  // namespace

fs::path default_control_directory() {
  std::error_code error;
  const fs::path temporary = fs::temp_directory_path(error);
  // Without a folder for temporary files the result is an empty path, not an exception.
  return error ? fs::path{} : temporary / ("kry-control-" + std::to_string(user_number()));
}

// Appends to the whole name, so "a.sock" becomes "a.sock.json". Replacing the extension would lose
// the ".sock" that `discover` looks for.
fs::path discovery_path_of(const fs::path& socket_path) { return fs::path{socket_path} += ".json"; }

std::string discovery_text(const Discovery& game) {
  Node document = object({{"v", integer(protocol_version)},
                          {"protocol", integer(protocol_version)},
                          {"pid", integer(static_cast<i64>(game.pid))},
                          {"instance_id", string(game.instance_id)},
                          {"socket_path", string(base::path_to_utf8(game.socket_path))},
                          {"executable_path", string(base::path_to_utf8(game.executable_path))}});
  // Written only when true, and `read_discovery` takes a missing key as false.
  if (game.workbench) put(document, "workbench", boolean(true));
  return compact_json(document) + '\n';
}

std::vector<Discovery> discover(const fs::path& directory) {
  const auto folder = PrivateFolder::open(directory, false);
  if (!folder) return {};
  // Sorted by time with the newest first. A multimap keeps both games when two files have the same
  // time.
  std::multimap<i64, Discovery, std::greater<>> by_time;
  for (const std::string& name : folder->names()) {
    if (!name.ends_with(".sock.json")) continue;
    const Descriptor file = folder->open_file(name);
    const auto game = read_discovery(file);
    // The file must name the socket it lies beside. One that was copied or renamed is skipped.
    if (!game || discovery_path_of(game->socket_path) != directory / name) continue;
    // A file can outlast its game, and its pid may since belong to another program, so the
    // executable is compared as well.
    if (!same_user_process(game->pid, game->executable_path)) continue;
    // The time is taken from the file already open, so it belongs to the content just read even if
    // the name is replaced meanwhile.
    if (const auto written = last_write_nanoseconds(file)) by_time.emplace(*written, *game);
  }
  std::vector<Discovery> games;
  for (auto& [written, game] : by_time) games.push_back(std::move(game));
  return games;
}

}  // namespace zq::app::local_control
