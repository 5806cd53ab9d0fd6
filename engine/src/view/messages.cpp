// Messages: the log and what is written into it.
#include "view/messages.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <string>
#include <string_view>

#include "base/measures.h"
#include "base/utf8.h"
#include "sim/rules/scenario/player-setups.h"
#include "view/world-view.h"

namespace zq::sim::messages {

namespace {

// Lines that carry it arrive without a sound, since post_message plays one only for other values.
constexpr u8 system_line = 10;  // in place of a player
// 63 bytes of text, so the last byte of an entry stays free for the end mark.
constexpr std::size_t text_bytes = line_bytes - 1;

// Goes round the ring: 28 leads to 29, and 29 back to 0.
u16 after(u16 place) { return place + 1u < ring_size ? static_cast<u16>(place + 1) : u16{0}; }

// Where a text has to end so that it fits and no character is cut in two.
std::size_t fitting_bytes(std::string_view text) {
  if (text.size() <= text_bytes) return text.size();
  // Goes back from byte 62 and looks for a character that ends beyond the limit. One of three
  // bytes that begins at 62 ends at 65, so the text is cut to 62 bytes. When no character crosses
  // the limit, all 63 bytes stay.
  for (std::size_t place = text_bytes; --place;) {
    std::string_view rest = text.substr(place);
    if (base::take_utf8(rest) && text.size() - rest.size() > text_bytes) return place;
  }
  return text_bytes;
}

// Names are kept in arrays of fixed size, so the search for the end mark must stop at `most`.
std::string_view bounded(const char* text, std::size_t most) { return {text, strnlen(text, most)}; }

// The first "%s" becomes the name, the first "%d" the number; nothing else is replaced.
std::string expand(std::string_view format, std::string_view name, i32 number) {
  std::string text;
  bool named = false, numbered = false;
  for (std::size_t i = 0; i < format.size(); ++i) {
    // At the last place this holds a single character, so a lone '%' at the end matches no pair
    // and is copied.
    const std::string_view two = format.substr(i, 2);
    if (two == "%s" && !named) {
      text += name;
      named = true;
    } else if (two == "%d" && !numbered) {
      text += std::to_string(number);
      numbered = true;
    } else if (two == "%%") {
      text += '%';
    } else {
      // A plain character moves on by one place, the pairs above by two. What was put in for the
      // name is not looked through again, so a "%d" within a name stays as it is.
      text += format[i];
      continue;
    }
    ++i;
  }
  return text;
}

void post_system_line(WorldView& view, const std::string& text, u8 kind, const Hooks& hooks) {
  // The cut at 199 bytes loses nothing that would be shown, since post_message reads no more than
  // 68.
  post_message(view, text.substr(0, 199).c_str(), kind, 0, system_line, hooks);
}

}  // namespace

// --- Settings and reading ---

i32 line_capacity(const WorldView& view) { return view.line_capacity; }
i32 text_scroll(const WorldView& view) { return view.text_scroll; }

// Values are kept as given. A capacity of 0 makes post_message drop each new line, and others are
// brought into range there.
void set_log_options(WorldView& view, i32 capacity, i32 scroll, i32 style, u32 screen_chat) {
  view.line_capacity = capacity;
  view.text_scroll = scroll;
  view.log_style = style;
  view.screen_chat = screen_chat;
}

// The index is a place in the ring, not an age. Lines that have expired or been cleared can still
// be read here until their place is written again.
const char* message_line(const WorldView& view, u32 index) {
  return index < ring_size ? view.messages[index].text : nullptr;
}

// Falls back on the text itself when there is no function or it has no answer, so callers need not
// test the result.
const char* translate(const Hooks& hooks, const char* text) {
  const char* translated = hooks.translate ? hooks.translate(hooks.user, text) : nullptr;
  return translated ? translated : text;
}

// Equal ends mean an empty log. The entries themselves keep their text.
void clear_messages(WorldView& view) { view.message_head = view.message_tail = 0; }

// Drops one line at most, so a caller who wants all old ones gone has to repeat it until it
// returns false. Lines are added at the head, so the tail is the oldest.
bool expire_oldest_message(WorldView& view) {
  if (view.message_tail == view.message_head) return false;
  // A line stays for one second more than the setting: with a text_scroll of 5 it goes once more
  // than six seconds of game ticks have passed.
  if (view.messages[view.message_tail].tick + ticks_a_second * view.text_scroll + ticks_a_second >=
      view.world.game_tick)
    return false;
  view.message_tail = after(view.message_tail);
  return true;
}

// --- Units that messages report ---

bool track_next_reported_unit(WorldView& view, const Hooks& hooks) {
  const World& world = view.world;
  // Goes from the oldest line to the newest and takes the first that still has something to show,
  // so repeated calls walk through the log.
  for (u16 i = view.message_tail; i != view.message_head; i = after(i)) {
    MessageEntry& entry = view.messages[i];
    if (entry.unit == 0 || entry.unit >= world.unit_count || (entry.flags & entry_flag::visited)) continue;
    const Unit& unit = world.units[entry.unit];
    if (!(unit.state_flags & unit_state::in_play)) continue;  // it has fallen since
    // The marks are set even without a center_on function, and the result is true then too.
    entry.flags |= entry_flag::visited | entry_flag::current;
    // Positions are 16.16 fixed point; the shift leaves whole map pixels.
    if (hooks.center_on) hooks.center_on(hooks.user, unit.x >> 16, unit.z >> 16, true);
    return true;
  }
  return false;
}

void cycle_reported_units(WorldView& view, const Hooks& hooks) {
  // At most one line may be current, so the mark is first taken from the whole ring. If each
  // report has been visited, those marks go as well and the round begins again at the oldest line.
  for (MessageEntry& entry : view.messages) entry.flags &= ~entry_flag::current;
  if (track_next_reported_unit(view, hooks)) return;
  for (MessageEntry& entry : view.messages) entry.flags &= ~entry_flag::visited;
  track_next_reported_unit(view, hooks);
}

// --- Writing ---

void post_message(WorldView& view, const char* text, u8 kind, u16 unit, u8 player_byte, const Hooks& hooks) {
  // With a capacity of 0 there is no entry, no sound and no call of `changed`.
  if (!text || *text == 0 || view.line_capacity == 0) return;
  // One place always stays free, so that a full log differs from an empty one. Whatever the setting says, the log holds
  // at least a line and no more than its ring: else lines would be lost unread.
  const i32 most = std::clamp<i32>(view.line_capacity, 2, ring_size) - 1;
  // Adding the ring's size keeps the difference positive when the head has gone round: head 2 and
  // tail 28 make 4 lines.
  i32 lines = (view.message_head + static_cast<i32>(ring_size) - view.message_tail) % static_cast<i32>(ring_size);
  // Makes room before writing. A capacity of 10 lets 9 lines stand, so at 9 the oldest goes and
  // the new one takes its share. After the capacity was lowered, several go at once.
  for (; lines >= most; --lines) view.message_tail = after(view.message_tail);

  MessageEntry& entry = view.messages[view.message_head];
  // Reads a few bytes more than fit, so that fitting_bytes sees the whole of a character that
  // crosses the limit.
  const std::string_view line = bounded(text, line_bytes + 4);
  // Clearing the whole entry supplies the end mark and removes the rest of a longer line that
  // stood here.
  std::memset(entry.text, 0, sizeof entry.text);
  std::memcpy(entry.text, line.data(), fitting_bytes(line));
  entry.tick = view.world.game_tick;
  entry.flags = static_cast<u8>(kind & entry_flag::kind_mask);  // nobody has visited what is new
  entry.unit = unit;
  entry.player_byte = player_byte;
  view.message_head = after(view.message_head);
  // Both functions are called after the head has moved, so they find the new line in the log.
  if (player_byte != system_line && hooks.play_sound) hooks.play_sound(hooks.user, "MessageArrived");
  if (hooks.changed) hooks.changed(hooks.user);
}

void post_notice(WorldView& view, const char* text, const Hooks& hooks) {
  std::string_view rest = text ? text : "";
  // When only blanks are left, the search gives npos and the smaller value, the whole rest, is
  // removed.
  const auto skip_spaces = [&] { rest.remove_prefix(std::min(rest.find_first_not_of(' '), rest.size())); };
  skip_spaces();
  while (rest.size() > text_bytes) {
    // Lines break behind a blank near their end, or anywhere when there is none.
    std::size_t size = text_bytes;
    if (rest[text_bytes - 1] != ' ') {
      // A blank counts from place 51 on. With the last one at 57 the line takes 58 bytes; with the
      // last at 40 it takes 51 and breaks within a word. Either way each round removes at least 51
      // bytes, so the loop ends.
      const std::size_t blank = rest.substr(0, 62).rfind(' ');
      size = blank != rest.npos && blank >= 51 ? blank + 1 : 51;
    }
    post_system_line(view, std::string(rest.substr(0, size)), notice, hooks);
    rest.remove_prefix(size);
    skip_spaces();
  }
  if (!rest.empty()) post_system_line(view, std::string(rest), notice, hooks);
}

void post_elimination(WorldView& view, const Player& player, const Hooks& hooks) {
  constexpr const char* phrases[] = {"forces have been obliterated", "vermin have been exterminated",
                                     "forces have gone to a better place"};
  constexpr const char* names[] = {"Arm", "Core"};
  const PlayerSetupInfo* const setup = scenario::setup_of(view.world, player);
  // A player without a setup counts as side 1, as does any side but 0, which keeps the index
  // within `names`.
  const u32 side = setup && setup->side == 0 ? 0 : 1;
  const char* side_name = hooks.side_name ? hooks.side_name(hooks.user, side) : nullptr;
  const std::string name = side_name ? side_name : translate(hooks, names[side]);
  // The remainder must match the number of phrases. Without a random function the first one is
  // used.
  const u32 choice = hooks.random ? hooks.random(hooks.user) % 3 : 0;
  const char* phrase = hooks.elimination_phrase ? hooks.elimination_phrase(hooks.user, choice) : nullptr;
  const std::string text = name + " " + (phrase ? phrase : translate(hooks, phrases[choice]));
  // Carries the player's own id instead of system_line, so this line can be heard arriving.
  post_message(view, text.substr(0, 199).c_str(), elimination, 0, player.player_id, hooks);
}

void post_kill_lead(WorldView& view, const Player& player, i16 kills, const Hooks& hooks) {
  // A format from this function is used as it is; only the built-in one is translated. Both go
  // through expand and not printf, so a placeholder too many is copied and reads no argument.
  const char* format = hooks.kill_lead_format ? hooks.kill_lead_format(hooks.user, player, kills) : nullptr;
  if (!format) format = translate(hooks, "%s has taken the lead with %d kills");
  post_system_line(view, expand(format, bounded(player.name, sizeof player.name), kills), kill_lead, hooks);
}

// Not called by the engine.
void format_kill_lead(char* buffer, std::size_t size, const char* format, const char* name, i16 kills) {
  if (!buffer || size == 0) return;
  const std::string text = expand(format ? format : "", name ? name : "", kills);
  // copy returns how many bytes it wrote, at most size - 1, and the end mark goes right behind
  // them. A size of 1 gives an empty string.
  buffer[text.copy(buffer, size - 1)] = 0;
}

void post_chat(WorldView& view, const Player& player, const char* text, u8 kind, const char* recipient,
               const Hooks& hooks) {
  enum ChatMode : u8 { nobody = 4 };
  constexpr u8 network_session = 3;
  const std::string_view name = bounded(player.chat_name, sizeof player.chat_name);
  char line[200];
  // Gives "<Ann> hello", or "<Ann->Bob> hello" with a recipient. The name is passed with its
  // length because its array may be full, and longer lines are cut to 199 bytes.
  std::snprintf(line, sizeof line, "<%.*s%s%s> %s", static_cast<int>(name.size()), name.data(), recipient ? "->" : "",
                recipient ? recipient : "", text);
  if (view.chat_mode != nobody && hooks.chat_sink) hooks.chat_sink(hooks.user, line);
  const bool networked = hooks.session_kind && hooks.session_kind(hooks.user) == network_session;
  // The modes limit only the two functions: the sink is left out in mode 4, the echo in 1, 3 and 4
  // and outside network sessions. The log gets the line in any mode.
  const bool heard = view.chat_mode != 1 && view.chat_mode != 3 && view.chat_mode != nobody;
  if (networked && heard && hooks.chat_echo) hooks.chat_echo(hooks.user, line);
  // Posted as a system line, so the entry does not tell which player spoke, and no arrival sound
  // is played.
  post_message(view, line, kind, 0, system_line, hooks);
}

void post_departure(WorldView& view, u8 player, const Hooks& hooks) {
  World& world = view.world;
  if (player >= player_count) return;
  const std::string_view name = bounded(world.players[player].name, sizeof world.players[player].name);
  // Who has only lost his last unit may still be there, and watch.
  const char* const format = world.players[player].leave_reason ? "%s has left the game" : "%s has been defeated";
  // Neither format has a "%d", so the 0 is not used.
  post_system_line(view, expand(translate(hooks, format), name, 0), notice, hooks);
}

}  // namespace zq::sim::messages
