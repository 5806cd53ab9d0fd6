// Session file: one participant's way into a room, handed from the room client to the game.
#include "network/rooms/session-file.h"

#include "content/files/owner-only.h"
#include "network/relay/frames.h"
#include "network/rooms/online-json.h"

namespace kry::network {
namespace {

using namespace content::files;

constexpr std::size_t max_file_bytes = 16384, max_host_bytes = 253;

// Opens the folder that holds `file` or throws. An unsafe way to it has its own message; other
// refusals are worded by whether the folder was to be made.
PrivateFolder folder_of(const std::filesystem::path& file, bool create) {
  FolderRefusal refusal{};
  auto folder = PrivateFolder::open(file.parent_path(), create, &refusal);
  if (folder) return std::move(*folder);
  if (refusal == FolderRefusal::unsafe_way)
    throw std::runtime_error{"Online-session path contains an unsafe directory"};
  throw std::runtime_error{create ? "Cannot create owner-private online-session directory"
                                  : "Online-session directory must be owner-private"};
}

bool valid_identity(const RelayConfig& config) {
  using namespace std::string_view_literals;
  // The `sv` suffix keeps the zero byte at the end of the set; as a plain C string the set would
  // stop before it, and a host with a zero inside would pass.
  return !config.host.empty() && config.host.size() <= max_host_bytes &&
         config.host.find_first_of("\t\n\r /\\\0"sv) == std::string::npos && !config.certificate_bundle.empty() &&
         config.certificate_bundle.find('\0') == std::string::npos && valid_hex(config.room_id, room_id_bytes) &&
         valid_hex(config.token, token_bytes) && valid_hex(config.content_fingerprint, fingerprint_bytes);
}

}  // namespace

// The size limits are those of read_private, so a text accepted here is not refused for its length
// there.
void windows::write_private(const std::filesystem::path& path, std::string_view text) {
  if (text.empty() || text.size() > max_file_bytes)
    throw std::runtime_error{"Online-session configuration exceeds its byte limit"};
  const std::filesystem::path normal = normal_path(path);
  // The file is named relative to the opened folder, so `normal` is split once into the folder to
  // check and the bare name.
  const Descriptor file = folder_of(normal, true).create_file(normal.filename().string());
  if (!file) throw std::runtime_error{"Cannot create private online-session file"};
  if (!write_whole(file, text)) throw std::runtime_error{"Cannot save private online-session file"};
}

std::string windows::read_private(const std::filesystem::path& path) {
  const std::filesystem::path normal = normal_path(path);
  const Descriptor file = folder_of(normal, false).open_file(normal.filename().string());
  // A file that could not be opened counts as size 0 and is refused together with an empty one.
  const zq::u64 size = file ? checked_size(file) : 0;
  if (size == 0 || size > max_file_bytes)
    throw std::runtime_error{"Online-session configuration must be an owner-private regular file"};
  // The limit is passed again because the size was taken before the reading began.
  auto text = read_whole(file, max_file_bytes);
  if (!text) throw std::runtime_error{"Cannot read online-session configuration"};
  return std::move(*text);
}

RelayConfig read_relay_config(const std::filesystem::path& path) {
  const json::Node file = json::parse(windows::read_private(path), max_file_bytes);
  // Zero fails the check below for all of these numbers, so one that was never filled in cannot
  // pass.
  zq::u64 port = 0, version = 0;
  json::integer(file, "port", port);
  json::integer(file, "protocolVersion", version);
  const zq::u32 participant = participant_id_of(file, "participantId");
  // The port is compared at 64 bits, before it is narrowed: 65616 would otherwise become port 80.
  if (port == 0 || port > UINT16_MAX || participant == 0 || version != online_protocol_version)
    throw std::runtime_error{"Invalid online-session configuration"};
  const auto text = [&](const char* key) { return std::string{json::text(file, key)}; };
  RelayConfig config{text("host"),  static_cast<zq::u16>(port), text("certificateBundle"), text("roomId"), participant,
                     text("token"), text("contentFingerprint"), text("gameDirectory")};
  // The game directory is the one text that valid_identity does not look at.
  if (!valid_identity(config)) throw std::runtime_error{"Invalid online-session identity or trust configuration"};
  return config;
}

}  // namespace kry::network
