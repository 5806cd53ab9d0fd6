// Driver publishing: what is chosen in the battle room is told to the online room too, up to the start.
#include <cstring>
#include <utility>

#include "netgame/lobby-records.h"
#include "network/relay/driver-state.h"
#include "network/rooms/active-relay.h"

namespace kry::network {
namespace {

using json::Node;
using json::number;
using json::object;
using json::string;
namespace option = zq::setup_option;

namespace lobby_kind = zq::netgame::lobby_kind;

// Turns the engine's lobby messages and the online room's news into commands for the room: player,
// settings, ready and start. Here observe records players' setups and on_room the room's view of
// its participants, and both lead to publish_setup and then to start_when_all_are_ready. What was
// last sent is kept in the published_ fields, so that an unchanged choice is not repeated. Order
// matters: a new player or settings command drops the remembered ready flag, so ready is told
// after them and start last.
constexpr u8 side_count = 2, team_limit = 10;
constexpr u16 max_unit_limit = 5000;
constexpr u64 resource_unit = 100;

// A side other than 0 or 1, or a colour out of range, keeps a setup out of the room. player_of
// relies on this, since it calls every side but 0 core.
bool is_chosen(const Driver::Setup& setup) {
  return setup.record.side < side_count && setup.record.colour < zq::netgame::colour_count;
}

// Teams 0 to 9 are told as 1 to 10 and anything higher as 0: team 3 becomes 4, team 10 becomes 0.
Node player_of(const Driver::Setup& setup) {
  return object({{"faction", string(setup.record.side == 0 ? "arm" : "core")},
                 {"color", number(setup.record.colour)},
                 {"team", number(setup.team < team_limit ? setup.team + 1 : 0)}});
}

// The name may fill its array without a closing zero, hence strnlen. A Latin-1 byte from 0x80 up
// becomes two UTF-8 bytes: 0xE9 gives 0xC3 and 0xA9.
std::string map_name_in_utf8(const zq::PlayerSetupInfo& record) {
  std::string name;
  for (const u8 latin1 : std::string_view{record.map_name, strnlen(record.map_name, sizeof record.map_name)}) {
    if (latin1 >= 0x80) name += static_cast<char>(0xC0 | latin1 >> 6);
    name += static_cast<char>(latin1 >= 0x80 ? latin1 & ~0x40 : latin1);
  }
  return name;
}

// The setups are walked in order of player id, so equal choices give equal text, which the
// comparison in publish_when_changed depends on.
Node settings_of(const Driver& driver, const zq::PlayerSetupInfo& own) {
  constexpr const char* victories[] = {"annihilation", "commander", "deathmatch", "annihilation"};
  std::vector<Node> computers;
  for (const auto& [id, setup] : driver.setups) {
    if (id == driver.own_player_id || setup.record.state != zq::controller::computer || !is_chosen(setup)) continue;
    json::set(computers.emplace_back(player_of(setup)), "difficulty", string("medium"));
  }
  return object({{"map", string(map_name_in_utf8(own))},
                 {"mapFingerprint", string(driver.config.content_fingerprint)},
                 {"unitLimit", number(own.max_units)},
                 {"startingMetal", number(own.metal * resource_unit)},
                 {"startingEnergy", number(own.energy * resource_unit)},
                 {"victory", string(victories[(own.options & option::commander_mask) >> option::commander_shift])},
                 {"computerPlayers", json::list(std::move(computers))}});
}

// The room forgets who was ready when something changes.
void publish_when_changed(Driver& driver, const char* type, Node content, std::string& published) {
  std::string text = json::write(object({{"type", string(type)}, {type, std::move(content)}}));
  // A failed send leaves the remembered text as it was, so the next call tries again. The client
  // must exist here; publish_setup checks that first.
  if (text == published || !driver.client->control(text)) return;
  published = std::move(text);
  driver.published_ready.reset();
}

void publish_ready(Driver& driver) {
  // An empty published_ready differs from both true and false, so resetting it forces a send.
  if (driver.published_ready != driver.ready &&
      driver.send_control(object({{"type", string("ready")}, {"ready", json::boolean(driver.ready)}})))
    driver.published_ready = driver.ready;
}

void start_when_all_are_ready(Driver& driver) {
  // When the send fails, start_sent stays false and the next lobby message or room news tries
  // again.
  if (driver.owns_room() && driver.start_requested && driver.everyone_ready && !driver.start_sent)
    driver.start_sent = driver.send_control(object({{"type", string("start")}}));
}

}  // namespace

bool Driver::send_control(const Node& command) { return client && client->control(json::write(command)); }

void Driver::publish_setup() {
  const auto found = setups.find(own_player_id);
  if (!client || publishing_suspended || own_player_id == 0 || found == setups.end() || !is_chosen(found->second))
    return;
  const zq::PlayerSetupInfo& own = found->second.record;
  // A watcher's side and colour are not told, but his ready flag is, and so are the settings if he
  // owns the room.
  if (!(own.options & option::watching))
    publish_when_changed(*this, "player", player_of(found->second), published_player);
  if (owns_room() && own.map_name[0] != '\0' && own.max_units >= 1 && own.max_units <= max_unit_limit)
    publish_when_changed(*this, "settings", settings_of(*this, own), published_settings);
  // This comes last because either command above may have reset published_ready.
  publish_ready(*this);
}

void Driver::observe(u32 player, bool local, u8 team, std::span<const u8> message) {
  if (message.empty() || publishing_suspended) return;
  if (message[0] == lobby_kind::launch && local && owns_room()) {
    start_requested = true;
  } else if (message[0] == lobby_kind::launch && !local) {
    ready = true;  // he plays, though he may just have changed his mind
    const dplay::EnginePlayer* host = engine_find_player(engine, player);
    start_requested |= host && participant(host->stream) == owner_participant;  // for when he owns the room next
    publish_ready(*this);
  } else if (zq::netgame::PlayerInfoRecord told; message[0] == lobby_kind::player_info && read_record(message, told)) {
    if (local && own_player_id != 0 && player != own_player_id) setups.clear();  // of an earlier session
    Setup& setup = setups[player];
    setup.record = told.setup;
    setup.team = team;
    if (local) {
      own_player_id = player;
      ready = setup.record.options & (option::ready | option::started);
      start_requested |= (setup.record.options & option::started) != 0;
    }
    // Another player's record matters too, since computer players are part of the owner's
    // settings.
    publish_setup();
  } else {
    return;
  }
  start_when_all_are_ready(*this);
}

void Driver::on_room(std::string_view text) {
  const Node room = json::parse(text, max_frame_text_bytes);
  owner_participant = participant_id_of(room, "host");
  publishing_suspended = json::text(room, "state") != "lobby";
  everyone_ready = true;
  admitted = false;
  for (const Node& entry : json::items(room, "participants")) {
    // One participant who is not ready, not admitted or not connected is enough to hold back the
    // start.
    everyone_ready &=
        json::is_true(entry, "ready") && json::is_true(entry, "admitted") && json::is_true(entry, "connected");
    if (participant_id_of(entry, "id") != config.participant_id) continue;
    admitted = json::is_true(entry, "admitted");
    // The room holds another value than ours, so ready must be told again even if this very value
    // was sent before.
    if (json::is_true(entry, "ready") != ready) published_ready.reset();
  }
  if (!publishing_suspended && admitted && own_player_id != 0) {
    publish_setup();
    // publish_setup returns early while no side or colour is chosen; ready is told even then.
    publish_ready(*this);
    start_when_all_are_ready(*this);
  }
  update_online_room(text);
}

// A start is the last command. When it is refused, what was said before it stands: said again, it would only make the
// room forget once more who is ready.
void Driver::on_notice() {
  // A notice that follows a start just clears start_sent, so that the start can be tried again.
  // Any other notice makes the driver forget what it has published.
  if (!std::exchange(start_sent, false)) publish_anew();
}

// Nothing is sent here. The emptied texts match no command, so the next publish_setup takes its
// commands for new ones.
void Driver::publish_anew() {
  published_settings.clear();
  published_player.clear();
  published_ready.reset();
  start_sent = false;
}

}  // namespace kry::network
