/*
 * Reads the network switches of the command line into a LaunchSwitches. The handler returned at
 * the end carries that object as an untyped pointer, which take_switch and reset_switches cast
 * back. A switch's text is found first, then turned into a number and checked for its letter, and
 * the setters apply the limits of the launch block.
 */
#include "app/outside/network/starting/launch-switches.h"

#include <algorithm>

namespace zq::app::netgame::launch {
namespace {

namespace launch_kind = ui::frontend_multiplayer::launch_kind;

constexpr std::size_t longest_text = 63;
constexpr i32 default_timeout = 30, longest_timeout = 300;
constexpr unsigned network_start = 1;

// The number at the start of the text; it wraps.
i32 leading_integer(std::string_view text) {
  // For blank text the search answers npos, which the minimum turns into the whole length.
  text.remove_prefix(std::min(text.find_first_not_of(" \t\n\v\f\r"), text.size()));
  const bool negative = text.starts_with('-');
  if (negative || text.starts_with('+')) text.remove_prefix(1);
  // Unsigned, so that too many digits wrap with a defined result: 4294967297 gives 1.
  u32 value = 0;
  for (; !text.empty() && text[0] >= '0' && text[0] <= '9'; text.remove_prefix(1))
    value = value * 10 + static_cast<u32>(text[0] - '0');
  return static_cast<i32>(negative ? 0 - value : value);
}

void take_value(LaunchSwitches& switches, char letter, const char* text) {
  const std::string_view value = text;
  const bool dashed = value.starts_with('-');
  const i32 number = leading_integer(value);
  // A number out of range falls to the least value, not to the nearest: 500 for 't' gives 30, and
  // 150 for 'e' gives 0.
  const auto within = [&](i32 least, i32 most) {
    return !dashed && number >= least && number <= most ? number : least;
  };
  if (letter == 'e') switches.send_error = within(0, 100);
  if (letter == 't') switches.player_timeout = within(default_timeout, longest_timeout);
  // Any text with a leading dash gives -1, whatever number follows. The flag tells a chosen rate
  // from the default 0.
  if (letter == 'p') switches.packet_rate = dashed ? -1 : number, switches.rate_given = true;
  if (letter == 'h' && !dashed) set_host_game(switches, true, text);
  if (letter != 'n' || dashed) return;
  set_connection_type(switches, number);
  // The text after the first colon is taken as the address only when the number before it is the
  // TCP/IP kind.
  if (const std::size_t colon = value.find(':'); colon != value.npos && number == launch_kind::tcpip)
    set_connection_address(switches, value.substr(colon + 1));
}

// Answers 0 for a letter that isn't its own. One of its own counts as taken even without a value,
// and 'n' sets the network flag even then.
int take_switch(void* switches, char letter, const command_line::SwitchArguments* arguments, unsigned* flags) {
  if (std::string_view{"ehnpt"}.find(letter) == std::string_view::npos) return 0;
  if (letter == 'n') *flags |= network_start;
  // The value may be joined to the letter or stand as the next token, which is fetched only if
  // nothing is joined.
  const char* text =
      *arguments->rest || !arguments->next_token ? arguments->rest : arguments->next_token(arguments->state);
  if (text && *text) take_value(*static_cast<LaunchSwitches*>(switches), letter, text);
  return 1;
}

void reset_switches(void* switches) {
  static_cast<LaunchSwitches*>(switches)->player_timeout = default_timeout;
  static_cast<LaunchSwitches*>(switches)->send_error = 0;
}

}  // namespace

command_line::SwitchHandler launch_switch_handler(LaunchSwitches* switches) {
  return {switches, take_switch, reset_switches};
}

// A null name changes only whether this machine hosts and keeps the earlier name. A longer name is
// cut to 63 characters.
void set_host_game(LaunchSwitches& switches, bool hosts, const char* name) {
  switches.block.hosts = hosts;
  if (name) switches.block.game_name = std::string_view{name}.substr(0, longest_text);
}

void set_connection_address(LaunchSwitches& switches, std::string_view address) {
  switches.block.address = address.substr(0, longest_text);
}

void set_connection_type(LaunchSwitches& switches, i32 kind) {
  // A kind out of range leaves the earlier one as it was.
  if (kind >= launch_kind::tcpip && kind <= launch_kind::serial) switches.block.kind = kind;
}

}  // namespace zq::app::netgame::launch
