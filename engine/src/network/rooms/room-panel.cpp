/*
 * Runs the window from which a player lists, creates or joins rooms. A button press reads the
 * fields and starts the blocking request on another thread, while a timer on the form collects its
 * result, so worker code never touches the form. The same timer pumps an active relay and draws
 * its room state into the output field that request results also use. The three request buttons
 * are disabled from the start of a request until its result is collected, which keeps it to one at
 * a time.
 */
#include "network/rooms/room-panel.h"

#include <charconv>

#include "content/installed-content.h"
#include "network/relay/relay-client.h"
#include "network/rooms/active-relay.h"
#include "network/rooms/game-launch.h"
#include "network/rooms/online-json.h"
#include "network/rooms/refusal.h"

namespace kry::network {
namespace {

namespace forms = zq::platform::forms;
using forms::Kind;

// Labels get identifiers from 300 up, clear of the `Id` values: the seven rows use 300 to 306, and
// the participant label is 300 + 206 = 506.
constexpr int refresh_ms = 100, first_label = 300;
constexpr std::size_t max_field_bytes = 32767, max_room_bytes = 96 << 10;

// Read once, while a panel is being built. Setting it later does not change the folder field of a
// panel that exists.
std::filesystem::path current_game_directory;

// Runs on the request's own thread and works only from the options it was given. The returned text
// reaches the form through `collect_request`.
std::string enter_room(const windows::RoomOptions& options) {
  const windows::JoinedRoom joined = join_room(options);
  launch_room_game(options, joined);
  return "Room " + joined.room_id + " is ready. The new game session uses its owner-private configuration." +
         (joined.join_code.empty() ? "" : "\nPrivate join code: " + joined.join_code);
}

// Tolerates gaps: a missing text shows as nothing, a missing identifier as 0 and a missing switch
// as false.
std::string room_text(const json::Node& room) {
  std::string text = "Room: ";
  text.append(json::text(room, "id")).append("\nState: ").append(json::text(room, "state")).append("\n\n");
  for (const json::Node& member : json::items(room, "participants")) {
    zq::u64 id = 0;
    json::integer(member, "id", id);
    text.append(std::to_string(id)).append("  ").append(json::text(member, "name"));
    text += json::is_true(member, "admitted") ? "  admitted" : "  awaiting admission";
    if (json::is_true(member, "ready")) text += ", ready";
    if (json::is_true(member, "spectator")) text += ", spectator";
    text += '\n';
  }
  return text;
}

}  // namespace

void set_online_game_directory(std::filesystem::path folder) { current_game_directory = std::move(folder); }

namespace windows {

RoomPanel::RoomPanel() {
  fields();
  // The callbacks hold `this`, so the panel must stay at its address for as long as the form can
  // call them.
  form_.on_command = [this](int id, forms::Notice) { command(id); };
  form_.on_error = [this](const std::string& text) { message(text); };
  // The finished request is collected first, so when both have something to show in one tick, the
  // room state is what remains in the output field.
  form_.every(refresh_ms, [this] { return collect_request(), show_room(), true; });
}

void RoomPanel::show(std::uintptr_t owner) {
  require(form_.show(owner, owner == 0), "Cannot create online-room panel");
}

void RoomPanel::fields() {
  const auto folder = initial_content_directory(current_executable().parent_path(), content::default_destination(),
                                                current_game_directory);
  // The order must match `Id` from `server` to `game_executable`, because row i becomes the field
  // `server + i`. Row 5, for example, is 101 + 5 = 106, the join code, which is shown as a
  // password.
  const std::pair<const char*, std::string> rows[] = {
      {"HTTPS server", "https://localhost:4433"},
      {"Certificate bundle", default_ca().string()},
      {"Game folder", folder.string()},
      {"Player name", "Player"},
      {"Room identifier / new name", ""},
      {"Private join code", ""},
      {"Game executable", configured_game().string()},
  };
  // Rows are 34 units apart. The seventh edit field spans 217 to 243, just above the check boxes
  // at 254; an eighth row would start at 251 and run into them.
  for (int i = 0; i < std::ssize(rows); ++i) {
    form_.add(first_label + i, Kind::label, {16, 16 + 34 * i, 178, 24}, rows[i].first);
    form_.add(server + i, Kind::edit, {198, 13 + 34 * i, 540, 26}, rows[i].second,
              server + i == join_code ? forms::password : 0u);
  }
  form_.add(spectator, Kind::check, {198, 254, 220, 24}, "Join as spectator");
  form_.add(private_room, Kind::check, {438, 254, 240, 24}, "Create private room");
  form_.add(create_room, Kind::button, {16, 290, 174, 30}, "Create room");
  form_.add(join, Kind::button, {200, 290, 174, 30}, "Join room");
  form_.add(list, Kind::button, {384, 290, 174, 30}, "List rooms");
  form_.add(close, Kind::button, {568, 290, 174, 30}, "Close");
  form_.add(output, Kind::text, {16, 336, 722, 170},
            "Create or join a self-hosted room. Content is verified before connecting. Use the game battle room for "
            "gameplay settings and match start.",
            forms::read_only);
  form_.add(first_label + participant, Kind::label, {16, 523, 160, 24}, "Participant identifier");
  form_.add(participant, Kind::edit, {180, 520, 140, 26}, "", forms::digits);
  form_.add(admit, Kind::button, {334, 520, 100, 27}, "Admit");
  form_.add(refuse, Kind::button, {446, 520, 100, 27}, "Refuse");
  form_.add(status, Kind::label, {16, 562, 722, 48});
}

RoomOptions RoomPanel::options() const {
  const auto text = [this](int id) {
    require(form_.text(id).size() <= max_field_bytes, "Online field exceeds its text limit");
    return form_.text(id);
  };
  // Filled by position, so the order follows the members of `RoomOptions` and not that of the
  // fields on the form. The empty last value selects the default session folder.
  RoomOptions chosen{text(server),      text(player_name),     text(room), text(join_code), text(bundle),
                     text(game_folder), text(game_executable), {}};
  chosen.spectator = form_.at(spectator).checked;
  chosen.private_room = form_.at(private_room).checked;
  return chosen;
}

void RoomPanel::command(int id) {
  if (id == close) form_.hide();
  if (id == admit || id == refuse) decide_on_participant(id == admit);
  if (id == create_room || id == join || id == list) start_request(id);
}

void RoomPanel::start_request(int id) {
  // The fields are read here, on the form's thread, and the worker receives a copy. Edits made
  // during the request do not affect it.
  RoomOptions chosen = options();
  chosen.create = id == create_room;
  // Assigning over a `std::async` future that is still running would block the form until it
  // ended; the disabled buttons prevent that. They are disabled only after the start, so a failure
  // to start leaves them usable.
  pending_ = std::async(std::launch::async, id == list ? list_rooms : enter_room, chosen);
  enabled(false);
  message("Verifying content and contacting the room server...");
}

void RoomPanel::decide_on_participant(bool admitted) {
  RelayClient* client = active_relay();
  if (!client) return message("No active online session.");
  const std::string& text = form_.text(participant);
  zq::u16 target = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), target);
  // The whole field must be one number from 1 to 65535. An empty field, `12x`, `65536` and `0` are
  // each refused, the third because it does not fit `target`.
  if (error != std::errc{} || end != text.data() + text.size() || target == 0) {
    return message("Enter a valid participant identifier.");
  }
  const json::Node order = json::object(
      {{"type", json::string("admit")}, {"target", json::number(target)}, {"admit", json::boolean(admitted)}});
  message(client->control(json::write(order)) ? "Room command sent."
                                              : "The command is unavailable in the current connection state.");
}

void RoomPanel::collect_request() {
  // The zero wait only asks whether the result is there, so the form never stalls. `pending_` is
  // not valid before the first request nor after `get`, which makes each result show once.
  if (!pending_.valid() || pending_.wait_for(std::chrono::seconds{0}) != std::future_status::ready) return;
  // Comes before `get`, which rethrows what the worker threw; the buttons come back after a
  // failure too.
  enabled(true);
  try {
    form_.set_text(output, pending_.get());
    message("Room request finished.");
  } catch (const std::exception& failure) {
    message(failure.what());
  }
}

void RoomPanel::show_room() {
  if (!active_relay()) return;
  try {
    active_relay()->pump(0);
    // The relay is asked for again because pumping may have changed what is active. Without any
    // state yet, the output field keeps its text, such as the result of joining.
    const RelayClient* client = active_relay();
    if (!client || online_room_state().empty()) return;
    // An error takes precedence over a notice, and only one of them is appended.
    const std::string& last_word = client->error().empty() ? client->notice() : client->error();
    form_.set_text(output, room_text(json::parse(online_room_state(), max_room_bytes)) +
                               (last_word.empty() ? "" : '\n' + last_word));
  } catch (const std::exception&) {
    message("The active room state is unavailable.");
  }
}

// Close, admit and refuse are left out, so they work while a request runs.
void RoomPanel::enabled(bool idle) {
  for (const int id : {create_room, join, list}) form_.enable(id, idle);
}

}  // namespace windows
}  // namespace kry::network
