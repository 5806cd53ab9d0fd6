/*
 * Chat commands that change link switches, page a user, vote and deal teams. Registration puts
 * them in the console's table; when one runs, it finds its hooks through the active console's host
 * and acts on the link or calls a hook. The hooks and the link they point at must therefore stay
 * valid as long as the commands can run.
 */
#include "ui/console/network-commands.h"

#include "base/ascii.h"
#include "ui/console/commands.h"

namespace zq::netgame::console {
namespace {

using namespace ui::console;

// Works only while a command runs, since `here()` is the console of that command. The cast is
// unchecked: `ready_user` must point at this very type.
const ConsoleNetworkHooks& hooks() { return *static_cast<ConsoleNetworkHooks*>(here().host.ready_user); }

// The switch is stored the other way round: "+Drop 0" sets `no_drop`, and another number clears
// it.
void set_drop(TokenLine& line) { hooks().link->no_drop = number(line, 1) == 0; }

void set_send_error(TokenLine& line) {
  if (line.count != 2) return;
  const i32 percent = number(line, 1);
  // A percentage out of range switches errors off rather than being clamped: 150 gives 0, not 100.
  hooks().link->send_error = percent >= 0 && percent <= 100 ? static_cast<u32>(percent) : 0;
}

void toggle_compression(TokenLine&) {
  if (!(world().tick_flags & game_flag::network)) return;
  bool& off = hooks().link->compression_off;
  off = !off;
  reply(std::string{"Ok.  Outgoing packet compression turned "} + (off ? "OFF" : "ON"));
}

void toggle_show_bandwidth(TokenLine&) { hooks().link->show_bandwidth = !hooks().link->show_bandwidth; }

void page(TokenLine& line) {
  if (line.count < 3) return reply("Syntax: page <user> <text>");
  // A host that sets `page_available` must set `page_send` too, as only the first is tested.
  if (!hooks().page_available || !hooks().page_available()) {
    return reply("Page command requires game launch from the Quillmoor.");
  }
  std::string message{text(line, 2)};
  // The message was split into words, so it is joined again with single spaces.
  for (i32 word = 3; word < line.count; ++word) message.append(" ").append(text(line, word));
  hooks().page_send(std::string{text(line, 1)}, message);
}

void vote(TokenLine& line) {
  const bool yes = base::same_letters(text(line, 1), "yes");
  if (!yes && !base::same_letters(text(line, 1), "no")) return reply("Syntax: vote yes|no");
  // A missing hook and a refused vote get the same answer.
  if (!hooks().vote || !hooks().vote(yes)) reply("No vote is open");
}

// Needs no test of the hook, because the command is registered only when it is there.
void deal_teams(TokenLine& line) { reply(hooks().team_deal(text(line, 1))); }

constexpr u32 group = display_group | local_echo;
constexpr CommandRegistration commands[] = {{"Drop", set_drop, group},
                                            {"SendError", set_send_error, developer_group | local_echo},
                                            {"Compression", toggle_compression, group},
                                            {"Page", page, group},
                                            {"P", page, group},
                                            {"Vote", vote, group},
                                            {"BPS", toggle_show_bandwidth, group}};

}  // namespace

void register_console_commands(void* user, Console& console) {
  // Takes the hooks from the argument, as no command is running yet for `hooks()` to use.
  const auto& bound = *static_cast<ConsoleNetworkHooks*>(user);
  if (bound.reset_traffic) bound.reset_traffic();
  command_table_register(console.commands, commands);
  if (bound.team_deal) command_table_set(console.commands, {"AutoTeam", deal_teams, group});
}

}  // namespace zq::netgame::console
