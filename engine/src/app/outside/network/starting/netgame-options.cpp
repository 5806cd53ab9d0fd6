/*
 * Takes what the command line says about network play into one context for the process, and hands
 * it on through the hooks of an extension. Options with two dashes are parsed here into the
 * context's options, while the launch switches go through a handler of their own into its
 * switches. The hooks for the front end and the match read those switches later, so the command
 * line has to be taken before they run.
 */
#include "app/outside/network/starting/netgame-options.h"

#include <charconv>
#include <stdexcept>

#include "app/core/extensions/extension.h"
#include "app/outside/network/network-play.h"
#include "sim/match-runtime/legacy-records.h"

namespace zq::app {
namespace {

NetgameContext& of(void* user) { return *static_cast<NetgameContext*>(user); }

// The whole text must be a number, with both bounds allowed: from_chars has to succeed and to stop
// at the very end. So an empty text, "-5", "12x" and a number too large for u32 all throw, as does
// 70000 for a port, which parses but is above 65535.
u32 number_value(std::string_view option, const OptionValues& values, u32 least, u32 most) {
  const std::string_view text = values.next(values.user_data);
  u32 value = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
  if (error == std::errc{} && end == text.data() + text.size() && value >= least && value <= most) return value;
  throw std::runtime_error(std::string{option} + " needs a number from " + std::to_string(least) + " to " +
                           std::to_string(most));
}

bool ignores_unit_table(const OptionValues& values) {
  const std::string_view word = values.next(values.user_data);
  if (word != "strict" && word != "ignore") throw std::runtime_error("--demo-unit-table needs strict or ignore");
  return word == "ignore";
}

// False means that the name is not one of these; options and flags are then as they were. Flags
// are only added, never cleared, so several options can be combined.
bool take_option(void* user, const char* argument, const OptionValues& values, unsigned& flags) {
  constexpr u32 most_check_ticks = 1'000'000;
  NetgameOptions& options = of(user).options;
  const std::string_view name = argument;
  if (name == "--dplay-port") {
    options.enumeration_port = static_cast<u16>(number_value(name, values, 1, 65535));
  } else if (name == "--net-record") {
    options.record_file = values.next(values.user_data);
  } else if (name == "--play-demo") {
    options.demo_file = values.next(values.user_data);
    flags |= option_skips_intro;
  } else if (name == "--replay-viewer") {
    // Seats count from zero, hence the last one is player_count - 1.
    options.replay_viewer = static_cast<u8>(number_value(name, values, 0, player_count - 1));
  } else if (name == "--demo-unit-table") {
    options.ignore_demo_unit_table = ignores_unit_table(values);
  } else if (name == "--net-loopback-check") {
    options.loopback_ticks = number_value(name, values, 1, most_check_ticks);
    flags |= option_headless | option_skips_intro | option_automated;
  } else if (name == "--net-loopback-watcher") {
    options.loopback_watcher = true;
  } else if (name == "--net-loopback-computer") {
    options.loopback_computer = true;
  } else if (name == "--check-host-not-found") {
    options.check_host_not_found = true;
    flags |= option_skips_intro | option_automated;
  } else if (name == "--check-recording-hook") {
    options.check_recording_hook = true;
    flags |= option_headless | option_skips_intro | option_automated;
  } else {
    return false;
  }
  return true;
}

const char* text(void*, ExtensionText kind) {
  switch (kind) {
    case ExtensionText::usage_first:
      return "[--check-host-not-found] [--check-recording-hook] [--net-loopback-check TICKS [--net-loopback-watcher] "
             "[--net-loopback-computer]] ";
    case ExtensionText::usage_second:
      return "[--dplay-port PORT] [--net-record FILE.bmd] [--play-demo FILE.bmd [--replay-viewer SEAT] "
             "[--demo-unit-table strict|ignore]] ";
    case ExtensionText::usage_third:
      return "-n1:ADDRESS -hNAME -e PERCENT -p RATE -t SECONDS ";
    default:
      return nullptr;
  }
}

}  // namespace

NetgameContext& netgame_context() {
  static NetgameContext context;
  return context;
}

// The extension keeps the address of the context and no copy, so the context must outlive it.
void fill_option_hooks(Extension& extension, NetgameContext& context) {
  extension.user_data = &context;
  extension.take_option = take_option;
  extension.text = text;
  // The handler is stored in the context because its address is returned; a local one would be
  // gone by then. Each call builds it anew in the same place.
  extension.switch_handler = [](void* user) -> const command_line::SwitchHandler* {
    return &(of(user).switch_handler = launch_switch_handler(&of(user).switches));
  };
  extension.frontend_entry = [](void* user, FrontendEntry& entry) {
    // These pointers lead into the strings of the switches, and hold only until those strings
    // change or go.
    entry.first = of(user).switches.block.game_name.c_str();
    entry.nickname = of(user).switches.block.nickname.c_str();
  };
  extension.frontend_states = [](void* user, ui::frontend_state::StateHandler& handler) {
    NetgameContext& own = of(user);
    own.frontend.launch = &own.switches.block;
    own.frontend.netsetup = own.switches.netsetup;
    handler = state_handler(own.frontend);
  };
  extension.match_game = [](void* user, World& world) {
    const auto& said = of(user).switches;
    // A match without network play has no link to set and is left alone.
    if (NetworkPlay* const play = NetworkPlay::of_match(world))
      play->link = {.player_timeout = said.player_timeout, .send_error = static_cast<u32>(said.send_error)};
  };
}

}  // namespace zq::app
