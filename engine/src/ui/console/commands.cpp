// The commands of the console. Word 0 of a line is the command itself.
#include <algorithm>
#include <array>
#include <cstdio>

#include "base/ascii.h"
#include "data/legacy-defs.h"
#include "ui/console/console.h"

namespace zq::ui::console {
namespace {

using services::token_line_get_double;
using services::token_line_get_int;
using services::TokenLine;

constexpr u8 reply_colour = 2;

// Valid just while a command runs, because the active console is null at other times. Handlers
// must not be called from elsewhere.
Console& here() { return *console_active(); }
World& world() { return *here().world; }

// Calls one of the host's functions when it is there.
template <class... Parameters, class... Arguments>
void ask(void (*ConsoleHost::*function)(void*, Parameters...), Arguments... arguments) {
  const ConsoleHost& host = here().host;
  if (host.*function) (host.*function)(host.user, arguments...);
}

void save_options() { ask(&ConsoleHost::options_changed); }

// None for a number that isn't of a player who takes part.
Player* player_of(const TokenLine& line, i32 word, i32 fallback) {
  // The fallback decides what a missing word means: callers pass the local player as a default, or
  // -1, which the range test turns into no player.
  const i32 number = token_line_get_int(line, word, fallback);
  if (number < 0 || number >= static_cast<i32>(player_count)) return nullptr;
  Player& player = world().players[number];
  return player.active && player.controller != 0 && player.player_id != no_player ? &player : nullptr;
}

// --- How the match looks ---

template <u16 bit>
void flip_picture(TokenLine&) {
  // The flag changes first, then the images drawn under the old setting are dropped, so that new
  // ones follow the new flag.
  world().view.display_flags ^= bit;
  ask(&ConsoleHost::drop_model_images);
  save_options();
}

template <u16 bit>
void flip_option(TokenLine&) {
  // Changes the match's record alone. Unlike toggle_clock, it doesn't ask the host to keep the
  // options.
  world().game_options ^= bit;
}

void switch_alt(TokenLine& line) {
  constexpr u16 bit = 0x100;
  u16& flags = world().view.display_flags;
  if (line.count > 1) {
    // Only the lowest bit of the number counts, so "SwitchAlt 3" sets the flag and "SwitchAlt 2"
    // clears it. Without a number the flag is flipped and saved.
    flags = static_cast<u16>((flags & ~bit) | ((token_line_get_int(line, 1, 0) & 1) ? bit : 0));
  } else {
    flags ^= bit;
    save_options();
  }
}

void set_interface_mode(TokenLine& line) {
  world().interface_mode = token_line_get_int(line, 1, 0);
  save_options();
}

void set_lighting(TokenLine& line) {
  // A missing word counts as 0, so all three parts of the light are replaced on each call.
  ask(&ConsoleHost::set_model_light, token_line_get_int(line, 1, 0), token_line_get_int(line, 2, 0),
      token_line_get_int(line, 3, 0));
  // Comes after the new light is set, since stored images still show the old one.
  ask(&ConsoleHost::drop_model_images);
}

void set_gamma(TokenLine& line) {
  // The word is in tenths: "Gamma 12" asks for 1.2.
  ask(&ConsoleHost::apply_gamma, static_cast<f32>(token_line_get_int(line, 1, 0)) * 0.1f);
}

void toggle_clock(TokenLine&) {
  world().game_options ^= clock_shown;
  save_options();
}

void toggle_screen_chat(TokenLine&) {
  world().screen_chat ^= 1;
  save_options();
}

void toggle_show_ranges(TokenLine&) { world().view.show_ranges = !world().view.show_ranges; }
void compact_render_cache(TokenLine&) { ask(&ConsoleHost::drop_model_images); }
void toggle_novelty_voice(TokenLine&) { ask(&ConsoleHost::flip_novelty_voice); }
void toggle_sound_3d(TokenLine&) {
  ask(&ConsoleHost::flip_sound_3d);
  save_options();
}

// --- Resources and rules ---

template <f32 Player::*resource>
void set_resource(TokenLine& line) {
  // "NoMetal" alone empties the local player's store, as the player falls back to the local one
  // and the amount to 0. "NoMetal 2 500" sets that of player 2 to 500.
  if (Player* player = player_of(line, 1, world().local_player)) {
    player->*resource = static_cast<f32>(token_line_get_int(line, 2, 0));
  }
}

void make_all_selectable(TokenLine&) {
  // Entry 0 is passed over. The selectable bit is only ever added here, and just to units in play.
  for (u32 i = 1; i < world().unit_count; ++i) {
    Unit& unit = world().units[i];
    if (unit.state_flags & unit_state::in_play) unit.state_flags |= unit_state::selectable;
  }
}

void check_passphrase(TokenLine& line) {
  static constexpr std::array<std::string_view, 5> phrase{"Mule", "Vixen", "Daybook", "Tumbly", "Pergid"};
  // Six tokens are the command and the five words, which must match in order and in case. The
  // count is tested first, so the comparison stays within the tokens given.
  const bool right = line.count == 6 && std::equal(phrase.begin(), phrase.end(), line.tokens.begin() + 1);
  u16& options = world().game_options;
  // The old bit is cleared before the result is put in, so a wrong or incomplete phrase withdraws
  // what an earlier right one gave. console_chat_mask reads this bit to open the cheat and
  // developer groups.
  options = static_cast<u16>((options & ~passphrase_given) | (right ? passphrase_given : 0));
}

void add_atm_resources(TokenLine&) {
  // Guards the index below, since the viewing number may lie outside the players.
  if (world().viewing_player >= player_count) return;
  Player& player = world().players[world().viewing_player];
  player.energy += here().atm_amount;
  player.metal += here().atm_amount;
}

// --- Sight ---

template <u8 bit, bool clear_mapping>
void flip_sight(TokenLine&) {
  // The bit must change before the host rebuilds sight from the rules. Of the commands in the
  // table, only "Mapping" also has the mapping cleared.
  world().sight_rules ^= bit;
  ask(&ConsoleHost::reset_sight, clear_mapping);
}

void reveal_map(TokenLine&) {
  // Clears the two bits that "Mapping" and "LOS" flip and keeps the one of "LOSType": rules of 7
  // become 4. Repeating the command changes nothing more.
  world().sight_rules &= static_cast<u8>(~3u);
  ask(&ConsoleHost::reset_sight, true);
}

void set_viewpoint(TokenLine& line) {
  // The fallback of -1 makes a missing number do nothing, rather than pick a player.
  if (const Player* player = player_of(line, 1, -1)) {
    // player_of returns a pointer into this array, so the difference is the player's index.
    world().viewing_player = static_cast<u8>(player - world().players);
    ask(&ConsoleHost::reset_sight, false);
  }
}

// --- For developers ---

void take_control(TokenLine& line) {
  if (const Player* player = player_of(line, 1, -1)) {
    // Both numbers move together, so that the one who gives orders is also the one whose view is
    // shown.
    world().local_player = world().viewing_player = static_cast<u8>(player - world().players);
  }
}

void toggle_computer_control(TokenLine& line) {
  Player* player = player_of(line, 1, world().local_player);
  // Any controller other than human becomes human, so two calls need not bring back the kind that
  // was there before.
  if (player) player->controller = player->controller == controller::human ? controller::computer : controller::human;
}

void kill_command(TokenLine& line) {
  const i32 only = token_line_get_int(line, 1, -1);
  for (u8 player = 0; player < player_count; ++player) {
    // Without a number the units of every player go. "Kill 3" takes those of player 3 alone, and
    // "Kill 12" matches nobody if there are fewer players.
    if (line.count < 2 || player == only) ask(&ConsoleHost::destroy_units_of_player, player);
  }
  // Asked whatever the number was, even when it matched no player.
  ask(&ConsoleHost::scenario_off);
}

void end_match(bool won) {
  const u8 own = world().local_player;
  for (u8 player = 0; player < player_count; ++player) {
    // For a win this picks every active player but the local one, for a loss the local one alone.
    // Alliances aren't looked at, so a win takes the units of allies too.
    if (world().players[player].active && (player == own) != won) ask(&ConsoleHost::destroy_units_of_player, player);
  }
}
void force_win(TokenLine&) { end_match(true); }
void force_loss(TokenLine&) { end_match(false); }

// The number is cut to 16 bits, so 70000 would become 4464.
void set_sea_level(TokenLine& line) { world().sea_level = static_cast<i16>(token_line_get_int(line, 1, 0)); }
void meteor_strike(TokenLine&) { ask(&ConsoleHost::meteor_strike); }
void burn_all_features(TokenLine&) { ask(&ConsoleHost::burn_features); }

// --- Sharing ---

void give_resource(TokenLine& line) {
  // The words are player, amount and resource, as in "Give 2 500 metal". The player must be named,
  // as there is no fallback to the local one.
  const Player* player = player_of(line, 1, -1);
  const std::string_view resource = token_line_get(line, 3, "");
  const bool metal = base::same_letters(resource, "metal");
  // Needed before the call, because the host is told just whether it is metal: an unknown word
  // would otherwise pass for energy.
  if (!player || (!metal && !base::same_letters(resource, "energy"))) return;
  ask(&ConsoleHost::give, player->player_id, static_cast<f32>(token_line_get_int(line, 2, 0)), metal);
}

// The range test also protects the callers, which use the local number as an index.
bool shares_with_others() { return (world().tick_flags & 1) && world().local_player < player_count; }

void toggle_sharing(const char* word, u8 bit) {
  if (!shares_with_others()) return;
  u8& flags = world().setups[world().local_player].flags;
  flags ^= bit;
  // Built after the flip, so the reply names the new state.
  console_post(here(), ("Toggled " + std::string{word} + " to: " + (flags & bit ? "ON" : "OFF")).c_str(), reply_colour);
  ask(&ConsoleHost::player_status_changed);
}
void toggle_share_metal(TokenLine&) { toggle_sharing("ShareMetal", 0x02); }
void toggle_share_energy(TokenLine&) { toggle_sharing("ShareEnergy", 0x04); }
void toggle_share_mapping(TokenLine&) { toggle_sharing("ShareMapping", 0x20); }
void toggle_share_radar(TokenLine&) { toggle_sharing("ShareRadar", 0x40); }
void toggle_share_all(TokenLine& line) {
  // Each one is flipped by itself and posts its own reply. With metal on and energy off, the
  // result is metal off and energy on, not both alike.
  for (const auto toggle : {toggle_share_metal, toggle_share_energy, toggle_share_mapping, toggle_share_radar})
    toggle(line);
}

template <bool metal>
void set_share_threshold(TokenLine& line) {
  if (!shares_with_others()) return;
  Player& own = world().players[world().local_player];
  // The threshold is held to the storage at this moment: with room for 1000, asking for 5000
  // stores 1000. More storage later doesn't raise it.
  const i32 amount = token_line_get_int(line, 1, 0);
  (metal ? own.metal_share_threshold : own.energy_share_threshold) =
      std::min(metal ? own.metal_storage : own.energy_storage, static_cast<f32>(amount));
  const std::string reply =
      std::string{"OK.  Will share "} + (metal ? "metal" : "energy") + " if above " + std::to_string(amount);
  console_post(here(), reply.c_str(), reply_colour);
}

// The echo bit makes console_submit_chat_line keep the typed line from the other players.
constexpr u32 display = display_group | local_echo;
// The group decides which masks let a command run. The same number may stand in two rows without a
// clash: flip_picture works on the view's display flags and flip_option on the match's options, so
// 0x10 means one thing for "FShadow" and another for "NoShake".
constexpr services::CommandRegistration commands[] = {
    {"NoShake", flip_option<0x10>, display},
    {"IFace", set_interface_mode, display},
    {"Sound3D", toggle_sound_3d, display},
    {"Shading", flip_picture<0x20>, display},
    {"AntiAlias", flip_picture<2>, display},
    {"Shadow", flip_picture<4>, display},
    {"TShadow", flip_picture<8>, display},
    {"FShadow", flip_picture<0x10>, display},
    {"Dither", flip_picture<0x40>, display},
    {"SwitchAlt", switch_alt, display},
    {"LOSType", flip_sight<4, false>, display},
    {"Light", set_lighting, display},
    {"RCache", compact_render_cache, display},
    {"Selectable", make_all_selectable, display},
    {"ScreenChat", toggle_screen_chat, display},
    {"Gamma", set_gamma, display},
    {"Clock", toggle_clock, display},
    {"Sing", toggle_novelty_voice, display},
    {"NoMetal", set_resource<&Player::metal>, display},
    {"NoEnergy", set_resource<&Player::energy>, display},
    {"Gap", check_passphrase, display},
    {"ShootAll", flip_option<0x400>, display},
    {"ShowRanges", toggle_show_ranges, display},
    {"Give", give_resource, display},
    {"ShareMetal", toggle_share_metal, display},
    {"ShareEnergy", toggle_share_energy, display},
    {"ShareMapping", toggle_share_mapping, display},
    {"ShareRadar", toggle_share_radar, display},
    {"ShareAll", toggle_share_all, display},
    {"SetShareMetal", set_share_threshold<true>, display},
    {"SetShareEnergy", set_share_threshold<false>, display},
    {"Radar", flip_option<0x200>, cheat_group},
    {"ATM", add_atm_resources, cheat_group},
    {"View", set_viewpoint, cheat_group},
    {"LOS", flip_sight<2, false>, cheat_group},
    {"Mapping", flip_sight<1, true>, cheat_group},
    {"DoubleShot", flip_option<0x80>, cheat_group},
    {"HalfShot", flip_option<0x100>, cheat_group},
    {"NowISee", reveal_map, cheat_group},
    {"Meteor", meteor_strike, cheat_group},
    {"AI", toggle_computer_control, developer_group},
    {"Control", take_control, developer_group},
    {"Kill", kill_command, developer_group},
    {"IWin", force_win, developer_group},
    {"ILose", force_loss, developer_group},
    {"BurnAll", burn_all_features, developer_group},
    {"SeaLevel", set_sea_level, developer_group},
    {"SelBoxes", flip_option<4>, developer_group},
    {"TreeDeath", flip_option<8>, developer_group},
};

}  // namespace

std::span<const services::CommandRegistration> console_commands() { return commands; }

void console_spawn_by_pattern(TokenLine& line) {
  // Positions are 16.16 fixed point, hence the factor of 65536.
  constexpr i32 half_plot = 8 * 65536, gap = 32 * 65536, row = 160 * 65536;
  FixedVec3 place = world().pointer_position;
  bool first = true;
  for (u32 type = 1; type < world().unit_def_count; ++type) {
    const UnitDef& def = world().unit_defs[type];
    // The command word itself is the pattern, so one line can place many types.
    if (!console_name_matches(def.unit_name, line.tokens[0])) continue;
    // Half a footprint is added before a unit and half after it, with the gap between. After a
    // footprint of 2, one of 4 stands 16 + 32 + 32 = 80 further on. The first unit stands right at
    // the pointer.
    if (!first) place.x += def.footprint_x * half_plot;
    first = false;
    ask(&ConsoleHost::spawn_unit, static_cast<u8>(token_line_get_int(line, 1, 0)), static_cast<u16>(type), place);
    place.x += def.footprint_x * half_plot + gap;
    // Past the right edge the line goes back to 160 and one row further down the map.
    if (place.x >> 16 < world().map_width) continue;
    place.x = row;
    place.z += row;
  }
}

}  // namespace zq::ui::console
