/*
 * Carries out dotted chat commands and exchanges the recorder messages that go with them. A line
 * is parsed, checked against the wire and match rules, and then run either for any seat or for the
 * host's seat alone. Host commands that alter session settings are applied on each machine that
 * handles the line, while just the machine running that seat announces the result. A newcomer gets
 * the current settings as a host options record once its setup block shows a high enough protocol,
 * and recorder_lobby_record takes them in at the other end.
 */
#include "ui/multiplayer/room/recorder-lines.h"

#include "data/match-rules.h"
#include "netgame/recorder-commands.h"
#include "ui/multiplayer/room/chat.h"
#include "ui/multiplayer/room/messages.h"

namespace zq::ui::frontend_multiplayer {
namespace {

using netgame::RecorderCommand, netgame::RecorderCommandLine;

constexpr std::size_t longest_announcement = 63, longest_recording_name = 31, largest_base_file = 65536;
constexpr u8 first_protocol_with_options = 5;

// Picks by the clock: with 10 maps and 12345 milliseconds, the index is 5. The empty test must
// come before the remainder, which would otherwise divide by zero. The room is told only after the
// selection succeeded.
void recorder_random_map(Lobby& lobby) {
  if (!lobby.maps.list || !lobby.maps.select) return;
  const std::vector<std::string> names = lobby.maps.list();
  if (names.empty() || !lobby.maps.select(names[milliseconds(lobby) % names.size()])) return;
  take_selected_map(lobby);
  lobby_send_player_info(lobby);
  lobby_publish_session(lobby);
}

// Answers what is to be said about it.
std::string recorder_offer_base(Lobby& lobby, const RecorderCommandLine& command) {
  // Both failures below return before the quick base flags are touched, so a bad file leaves an
  // earlier offer's flags as they were.
  std::string answer = "Standard base initiated";
  if (command.arguments.empty()) {
    recorder_standard_base(lobby.base);
  } else {
    const std::string& name = command.arguments[0];
    const auto text = lobby.services.read_file ? lobby.services.read_file(name, largest_base_file) : std::nullopt;
    if (!text) return "Unable to open file " + name;
    if (const int status = recorder_read_base(*text, lobby.base)) return netgame::recorder_base_read_text(status);
    answer = "Fast base initiated from " + name;
  }
  // Marks the seats occupied now and clears the rest, so a player who sits down later is not
  // covered by this offer.
  for (i32 seat = 0; seat < seat_count; ++seat) seat_notes(lobby, seat).quick_base = slot_player(lobby, seat).active;
  lobby.quick_base = true;
  return answer + " .baseoff to disable";
}

std::string session_announcement(const netgame::RecorderSession& session, RecorderCommand kind) {
  // Reads the session after the command has been applied, so the text tells the new state. An
  // empty answer means that nothing is announced.
  switch (kind) {
    case RecorderCommand::syncon:
    case RecorderCommand::syncoff:
      return speed_lock_announcement(session);
    case RecorderCommand::autopause:
      return "Autopause enabled - At the start only the host can unpause";
    case RecorderCommand::cmdwarp:
      return session.command_warp ? "Cmd warping enabled" : "Cmd warping disabled";
    default:
      return "";
  }
}

bool allowed(const Lobby& lobby, RecorderCommand kind) {
  const netgame::WireRules& wire = lobby.wire_rules;
  const auto& warp = lobby_rules(lobby).setup_commander_warp;
  const auto& base = lobby_rules(lobby).setup_recorder_prebuilt_base;
  // Without a recorder protocol no command is taken, and the chat line is left to the caller. An
  // unparsed line arrives as none and ends here too.
  if (!wire.recorder_protocol || kind == RecorderCommand::none) return false;
  // Session and speed commands are settled by their own wire switches, so these two tests come
  // before the rules for single commands. Warp and base need their rule both on and available.
  // What remains is allowed.
  if (recorder_session_command(kind)) return wire.recorder_session_commands == 1;
  if (recorder_speed_command(kind)) return wire.recorder_speed_commands == 1;
  if (kind == RecorderCommand::cmdwarp) return warp.on && warp.available;
  if (kind == RecorderCommand::base || kind == RecorderCommand::baseoff) return base.on && base.available;
  return true;
}

// The answer is for the host's machine to say.
std::string run_host_command(Lobby& lobby, const RecorderCommandLine& command) {
  switch (command.kind) {
    case RecorderCommand::base:
      // Only the host's machine reads the base file and marks the seats; elsewhere the command is
      // taken without effect. Switching the base off, below, needs no file and runs wherever the
      // line is handled.
      return local_seat_hosts(lobby) ? recorder_offer_base(lobby, command) : "";
    case RecorderCommand::baseoff:
      lobby.quick_base = false;
      for (SeatNotes& notes : lobby.notes) notes.quick_base = false;
      return "Quick base disabled";
    case RecorderCommand::randmap:
    case RecorderCommand::randmapex:
      if (local_seat_hosts(lobby)) recorder_random_map(lobby);
      return "";
    default:
      // The condition applies the command before the announcement is built from the same session.
      // A command that fails to apply stays silent.
      return recorder_apply_host_command(lobby.recorder_session, command)
                 ? session_announcement(lobby.recorder_session, command.kind)
                 : "";
  }
}

}  // namespace

bool recorder_chat_line(Lobby& lobby, i32 seat, std::string_view line) {
  const RecorderCommandLine command = netgame::parse_recorder_command(line);
  // The seat range is tested before the seat is looked up. False means the line was not taken as a
  // command.
  if (seat < 0 || seat >= seat_count || !allowed(lobby, command.kind)) return false;
  const bool local = runs_here(slot_player(lobby, seat));
  std::string announcement;
  switch (command.kind) {
    case RecorderCommand::report:
    case RecorderCommand::reportmod:
      // Each machine answers for itself with its own player's name, whoever asked. One without a
      // banner stays silent.
      if (!lobby.banner.empty())
        announcement = "*** " + std::string{text_of(local_player(lobby).name)} + " uses " + lobby.banner;
      break;
    case RecorderCommand::votego:
    case RecorderCommand::forcego:
      // Any seat may set this, and nothing here clears it. From then on recorder_note_block marks
      // watchers as ready.
      lobby.go_vote = true;
      break;
    case RecorderCommand::record:
      // Recording concerns the machine where the line was typed. Elsewhere, or without a usable
      // file name, the name stays empty: the command still counts as taken but changes nothing.
      if (const std::string name =
              local && !command.arguments.empty() ? netgame::plain_file_name(command.arguments[0]) : "";
          !name.empty()) {
        lobby.recording_name = netgame::cut_chat(name, longest_recording_name);
        announcement = "Recording to " + lobby.recording_name;
      }
      break;
    default:
      // A host command from another seat is refused before it can touch the session.
      if (seat != lobby_host_slot(lobby) || !recorder_command_host_only(command.kind)) return false;
      announcement = run_host_command(lobby, command);
      // The state has changed here as well, but the announcement is left to the machine that runs
      // the host's seat; otherwise the room would read it once per machine.
      if (!local) return true;
  }
  if (!announcement.empty()) recorder_say(lobby, announcement);
  return true;
}

// Flushes at once, so the line does not wait for a later send.
void recorder_tell(Lobby& lobby, u32 player, std::string_view text) {
  lobby_send(lobby, id_of(local_player(lobby)), player,
             netgame::record_bytes(netgame::chat_record(netgame::cut_chat(text, longest_announcement))));
  lobby_flush(lobby);
}

void recorder_say(Lobby& lobby, std::string_view text) {
  recorder_tell(lobby, everybody, text);
  // The broadcast is for the other machines, so this one has to post its own copy. The cut to 63
  // characters applies to the sent text, not to the text passed here.
  lobby_post_chat(lobby, text);
}

void recorder_note_block(Lobby& lobby, i32 seat) {
  if (!lobby.wire_rules.recorder_protocol) return;
  PlayerSetupInfo& setup = slot_info(lobby, seat);
  SeatNotes& notes = seat_notes(lobby, seat);
  notes.recorder_version = setup.recorder_protocol;
  // After a go vote, a watcher's fresh setup block can't take its readiness back, since the option
  // is set again each time a block arrives.
  if (lobby.go_vote && has_option(setup, setup_option::watching)) set_option(setup, setup_option::ready, true);
  // The exchange stands last on purpose: it marks the options as sent only when the other tests
  // pass. A seat noted with version 4 stays unmarked, and gets them if a later block says 5. After
  // that it is not sent them again.
  if (!local_seat_hosts(lobby) || notes.recorder_version < first_protocol_with_options ||
      std::exchange(notes.options_sent, true))
    return;
  u8 options[6], message[netgame::recorder_head_bytes + sizeof options];
  std::size_t length = 0;
  encode_recorder_host_options(lobby.recorder_session, options);
  netgame::encode_recorder_message(netgame::recorder_kind::host_options, options, sizeof options, message,
                                   sizeof message, &length);
  // Queued for this seat alone and not flushed here, so it leaves with the next flush.
  lobby_send(lobby, id_of(local_player(lobby)), id_of(slot_player(lobby, seat)), {message, length}, true);
}

bool recorder_lobby_record(Lobby& lobby, i32 seat, std::span<const u8> record) {
  netgame::RecorderMessage message;
  if (decode_recorder_message(record.data(), record.size(), &message) != 0) return false;
  // The assignment is also the result: a hello sets the note and reports the record as taken.
  if (message.kind == netgame::recorder_kind::hello) return seat_notes(lobby, seat).recorder_hello = true;
  netgame::RecorderHostOptions options;
  // Options count only from the host's seat, so no other player can change the session's settings.
  if (message.kind != netgame::recorder_kind::host_options || seat != lobby_host_slot(lobby) ||
      decode_recorder_host_options(message.body, message.length, &options) != 0) {
    return false;
  }
  // The bounds matter only under a speed lock. They must be in order and within -10 to 10: -3 to 3
  // passes, 3 to -3 does not. A refused record leaves the old session whole.
  if (options.speed_lock && (options.lower < -10 || options.lower > options.upper || options.upper > 10)) return false;
  // Where speed commands are off, the lock is dropped but the other options are still adopted.
  if (!lobby.wire_rules.recorder_speed_commands) options.speed_lock = 0;
  lobby.recorder_session = options;
  return true;
}

}  // namespace zq::ui::frontend_multiplayer
