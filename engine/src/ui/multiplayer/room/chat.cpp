/*
 * Keeps the room's chat in a ring inside the session record and turns what the local player types
 * into commands or speech. Typed text is first tried as a setup command and then spoken, which
 * sends it to everybody, stores it in the local ring and hands it to the recorder. The answers to
 * commands go to the local ring alone.
 */
#include "ui/multiplayer/room/chat.h"

#include <algorithm>
#include <numeric>

#include "base/ascii.h"
#include "data/match-rules.h"
#include "netgame/machine-groups.h"
#include "ui/multiplayer/room/messages.h"
#include "ui/multiplayer/room/recorder-lines.h"
#include "ui/multiplayer/room/teams.h"

namespace zq::ui::frontend_multiplayer {
namespace {

u16 next_line(u16 line) { return static_cast<u16>((line + 1) % ChatRing::line_count); }

void deal_random_teams(Lobby& lobby, const std::string& command, std::string_view argument, const char* notice) {
  if (local_player(lobby).link.machine_group != netgame::host_machine_group) {
    return lobby_post_chat(lobby, command + " can only be used by host");
  }
  lobby_post_chat(lobby, notice);
  // Seat numbers start in order and are then shuffled, so each appears exactly once in the deal.
  team_rules::SeatNumbers order;
  std::iota(order.begin(), order.end(), 0);
  team_rules::shuffle_slots(order, lobby.services.random_below);
  lobby_apply_team_steps(
      lobby, deal_teams(team_rules::team_slots(*lobby.game), order, team_rules::dealt_team_count(argument)));
}

}  // namespace

void lobby_post_chat(Lobby& lobby, std::string_view line) {
  ChatRing& chat = lobby.session.chat;
  set_text(chat.lines[chat.head % ChatRing::line_count], netgame::cut_chat(line, ChatRing::line_bytes - 1));
  chat.head = next_line(chat.head);
  // Equal head and tail mean an empty ring, so a full one gives up its oldest line here. It
  // therefore holds at most line_count - 1 lines.
  if (chat.head == chat.tail) chat.tail = next_line(chat.tail);
}

void lobby_say(Lobby& lobby, const Player& player, std::string_view text) {
  const std::string line = "<" + std::string{text_of(player.name)} + "> " + std::string{text};
  lobby_send(lobby, id_of(player), everybody, netgame::record_bytes(netgame::chat_record(line)));
  lobby_flush(lobby);
  lobby_post_chat(lobby, line);
  recorder_chat_line(lobby, seat_of(lobby, player), line);
}

void lobby_say_alliance(Lobby& lobby, const Player& other, bool allied) {
  const std::string deed = lobby_translate(lobby, allied ? "allied with" : "broke alliance with");
  lobby_say(lobby, local_player(lobby), " " + deed + " " + std::string{text_of(other.name)});
}

std::vector<std::string> lobby_chat_lines(const Lobby& lobby, std::size_t most) {
  const ChatRing& chat = lobby.session.chat;
  std::vector<std::string> lines;
  for (u16 line = chat.tail; line != chat.head; line = next_line(line)) lines.emplace_back(text_of(chat.lines[line]));
  // With 20 lines and a limit of 8, the first 12 go and the newest 8 stay in order.
  if (lines.size() > most) lines.erase(lines.begin(), lines.end() - static_cast<std::ptrdiff_t>(most));
  return lines;
}

bool lobby_run_setup_command(Lobby& lobby, std::string_view text) {
  // Without a blank, find gives npos, which min turns into the text's length. "+autoteam 3" splits
  // at 9 into the word and " 3", while a bare "+autoteam" leaves an empty argument.
  const std::size_t blank = std::min(text.find(' '), text.size());
  const std::string word = base::lower(text.substr(0, blank));
  const auto& rules = lobby_rules(lobby);
  if (rules.teams_team_number_alliances.on && (word == "+autoteam" || word == "+randomteam")) {
    deal_random_teams(lobby, word, text.substr(blank),
                      word == "+autoteam" ? "Autobalance not available. Setting random teams" : "Setting random teams");
    return true;
  }
  if (rules.setup_map_scripted_units.on && (word == "+spawnon" || word == "+spawnoff")) {
    lobby.extra_spawn = word == "+spawnon";
    lobby_post_chat(lobby, lobby.extra_spawn ? "Unit spawn is enabled ..." : "Unit spawn is disabled ...");
    return true;
  }
  return false;
}

void lobby_enter_chat_line(Lobby& lobby, const std::string& text) {
  const std::string small = base::lower(text), word = small.substr(0, small.find(' '));
  if (text.empty() || word == "+page" || word == "+p") return;  // meant for one person, who can't be reached from here
  // The whole line must match, so "+syncerr" with anything after it is spoken like other chat. The
  // diagnostic stays on this machine.
  if (small == "+syncerr") {
    if (const auto diagnostic = unit_sync_diagnostic(lobby)) lobby_post_chat(lobby, *diagnostic);
    return;
  }
  // The result is ignored on purpose of the flow below: a command is spoken as well, after its own
  // answer has been posted.
  lobby_run_setup_command(lobby, text);
  lobby_say(lobby, local_player(lobby), text);
}

}  // namespace zq::ui::frontend_multiplayer
