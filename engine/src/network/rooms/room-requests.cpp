/*
 * Carries out the requests to the room service and turns a successful join into a session file.
 * Joining and creating share one path: check the names, verify the local game content, send the
 * request, check the answer, add the local settings, write the file and read it back. Each step
 * throws on failure, so nothing is sent for content that failed verification and nothing is
 * written for an answer that failed its checks. Listing skips all of this and hands back the
 * service's text.
 */
#include "network/rooms/room-requests.h"

#include "content/installed-content.h"
#include "network/relay/frames.h"
#include "network/rooms/http-response.h"
#include "network/rooms/https-origin.h"
#include "network/rooms/https-request.h"
#include "network/rooms/online-json.h"
#include "network/rooms/refusal.h"
#include "network/rooms/session-file.h"
#include "platform/storage/application-folders.h"

namespace kry::network::windows {
namespace {

namespace fs = std::filesystem;

constexpr const char* rooms_path = "/v1/rooms";
constexpr std::size_t max_name_bytes = 128;

// Makes a path independent of the working directory and drops a trailing slash: `/games/kry/` has
// no file name, so its parent `/games/kry` is returned. The work is on the text alone, and links
// are not resolved.
fs::path plain(const fs::path& path) {
  const fs::path normal = fs::absolute(path).lexically_normal();
  return normal.has_filename() ? normal : normal.parent_path();
}

std::string verified_fingerprint(const fs::path& folder) {
  const content::Inventory found = content::inspect_installed(plain(folder));
  // Either the base or the demo content is enough, but one reported error rejects the folder even
  // if both are present.
  require(found.errors.empty() && (found.base_present || found.demo_present) &&
              valid_hex(found.fingerprint, fingerprint_bytes),
          "Selected game content is incomplete or failed verification");
  return found.fingerprint;
}

// The service gets different members for each case: a new room has a name and a privacy switch, a
// join has a code and a spectator switch. An empty name becomes `Battle room`.
json::Node body_of(const RoomOptions& options, std::string_view fingerprint) {
  json::Node body = json::object({{"playerName", json::string(options.player_name)},
                                  {"protocolVersion", json::number(online_protocol_version)},
                                  {"contentFingerprint", json::string(fingerprint)}});
  if (options.create) {
    json::set(body, "name", json::string(options.room.empty() ? "Battle room" : options.room));
    json::set(body, "private", json::boolean(options.private_room));
  } else {
    json::set(body, "joinCode", json::string(options.join_code));
    json::set(body, "spectator", json::boolean(options.spectator));
  }
  return body;
}

bool sound_credentials(const json::Node& answer) {
  zq::u64 version = 0;
  // `joinCode` may be absent, but must be a string if present. It is looked up directly because
  // `json::text` would answer empty for a wrong kind as well as for a missing member.
  const json::Node* code = zq::formats::zqscript::find_entry(answer, "joinCode");
  return valid_hex(json::text(answer, "roomId"), room_id_bytes) &&
         valid_hex(json::text(answer, "token"), token_bytes) && participant_id_of(answer, "participantId") != 0 &&
         json::integer(answer, "protocolVersion", version) && version == online_protocol_version &&
         (!code || code->kind == zq::formats::zqscript::NodeKind::string);
}

}  // namespace

std::string list_rooms(const RoomOptions& options) {
  return https_request(options.server, rooms_path, "", options.certificate_bundle);
}

JoinedRoom join_room(const RoomOptions& options) {
  const std::string& name = options.player_name;
  // Lengths count bytes, not characters. A room to join has its form checked because it becomes
  // part of the request path; the name of a new room travels only in the JSON body.
  require(!name.empty() && name.size() <= max_name_bytes && name.find('\0') == name.npos &&
              options.join_code.size() <= max_name_bytes && (options.create || valid_hex(options.room, room_id_bytes)),
          "Invalid room or player identity");
  const std::string fingerprint = verified_fingerprint(options.content_directory);
  // The parentheses matter: `'/' + options.room` makes a string first, whereas `rooms_path + '/'`
  // would be pointer arithmetic. Joining gives `/v1/rooms/`, the room identifier and `/join`.
  const std::string target = options.create ? rooms_path : rooms_path + ('/' + options.room) + "/join";
  const std::string answer =
      https_request(options.server, target, json::write(body_of(options, fingerprint)), options.certificate_bundle);
  return save_room_credentials(answer, options, fingerprint);
}

JoinedRoom save_room_credentials(std::string_view answer, const RoomOptions& options, std::string_view fingerprint) {
  json::Node session = json::parse(answer, max_answer_bytes);
  require(sound_credentials(session) && valid_hex(fingerprint, fingerprint_bytes), "Invalid room credentials");
  const HttpsOrigin origin = parse_https_origin(options.server);
  // These members are set after the answer was checked and replace any of the same name in it, so
  // the host, port, certificates and folders come from the player's options and never from the
  // service.
  json::set(session, "host", json::string(origin.host));
  json::set(session, "port", json::number(origin.port));
  json::set(session, "certificateBundle", json::string(plain(options.certificate_bundle).string()));
  json::set(session, "contentFingerprint", json::string(fingerprint));
  json::set(session, "gameDirectory", json::string(plain(options.content_directory).string()));

  // Some systems reach the home folder through a link of their own, and `write_private` follows none.
  const fs::path folder = options.session_directory.empty()
                              ? fs::weakly_canonical(zq::platform::preferences::data_directory()) / "Online Sessions"
                              : plain(options.session_directory);
  // Only the folders above `folder` are made here. This relies on `plain` having dropped a
  // trailing slash, as the parent of `/a/b/` would be `/a/b` itself.
  fs::create_directories(folder.parent_path());
  const std::string room{json::text(session, "roomId")};
  // Participant 7 gets a file named after the room and ending in `-7.json`, so two players of one
  // room on the same machine do not share a file.
  const fs::path file = folder / (room + '-' + std::to_string(participant_id_of(session, "participantId")) + ".json");
  write_private(file, json::write(session));
  // The result is dropped. The call is there so that a file its reader rejects ends the join here,
  // before the caller is given its path.
  read_relay_config(file);
  return {file, room, std::string{json::text(session, "joinCode")}};
}

}  // namespace kry::network::windows
