/*
 * Cuts a written line to length and picks its audience: the host's filter chooses first, then a
 * prefix such as "a:" may override it. The choice stands in the view only while the host sends,
 * after which the usual mode and targets return.
 */
#include "ui/hud/players/chat.h"

#include <algorithm>
#include <cstring>
#include <optional>
#include <utility>

#include "view/messages.h"
#include "view/world-view.h"

namespace zq::ui::hud {
namespace {

constexpr u8 allies = 1, enemies = 2, chosen = 3;
constexpr std::size_t longest_line = 255;

bool names_recipients(const std::string& text) {
  // strchr also finds the end of its list, so a null as second character is ruled out.
  return text.size() >= 2 && std::strchr(",:;", text[1]) != nullptr && text[1] != '\0';
}

}  // namespace

void send_chat_line(WorldView& view, std::string text, const ChatHost& host) {
  World& world = view.world;
  text.resize(std::min(text.size(), longest_line));
  text.erase(0, std::min(text.find_first_not_of(' '), text.size()));
  // The filter is asked even about an empty line.
  u8 mode = host.filter ? host.filter(host.user, text, view.chat_mode) : view.chat_mode;
  if (text.empty()) return;

  std::optional<std::string> recipients;
  u16 targets = view.chat_targets;
  if (names_recipients(text)) {
    const char to = text[0];
    if (to >= '0' && to <= '9') {
      const Player& player = world.players[to - '0'];
      if (!player.active) return;
      mode = chosen;
      // "3:" gives bit 3, so targets is 8.
      targets = static_cast<u16>(1u << (to - '0'));
      recipients.emplace(player.name, strnlen(player.name, sizeof player.name));
    } else if (to == 'a' || to == 'A') {
      mode = allies;
      recipients = "Allies";
    } else if (to == 'e' || to == 'E') {
      mode = enemies;
      recipients = "Enemies";
    }
    // An unknown letter, as in "x:", keeps both its prefix and the filter's mode.
    if (recipients) text.erase(0, 2);
  }
  const u8 usual_mode = std::exchange(view.chat_mode, mode);
  const u16 usual_targets = std::exchange(view.chat_targets, targets);
  if (host.send) {
    host.send(host.user, world.players[world.local_player % player_count], text, sim::messages::chat,
              recipients ? recipients->c_str() : nullptr);
  }
  view.chat_mode = usual_mode;
  view.chat_targets = usual_targets;
}

}  // namespace zq::ui::hud
