// Commands that every player may use: how the match looks and sounds, and what is shared with allies.
#include <algorithm>
#include <array>

#include "base/ascii.h"
#include "ui/console/commands.h"
#include "view/world-view.h"

namespace zq::ui::console {
namespace {

// --- How the match looks ---

using display_option::anti_aliasing, display_option::dithered_fog, display_option::shadows, display_option::shading,
    display_option::vehicle_shadows, display_option::feature_shadows;

// Changes the flag without asking for the options to be saved; the variants below build on it.
template <u16 bit>
void flip_display(TokenLine&) {
  view().display_flags ^= bit;
}

template <u16 bit>
void flip_and_save_display(TokenLine& line) {
  flip_display<bit>(line);
  save_options();
}

// Model images are kept after drawing, so those with the old look must be dropped or the change
// wouldn't show on them.
template <u16 bit>
void flip_model_look(TokenLine& line) {
  flip_and_save_display<bit>(line);
  ask(&ConsoleHost::drop_model_images);
}

void switch_alt(TokenLine& line) {
  // Without a number the bit is flipped and saved. With one it is set outright and not saved.
  if (line.count < 2) return flip_and_save_display<display_option::switch_alt>(line);
  u16& flags = view().display_flags;
  // The bit is cleared and then set from the lowest bit of the number, which leaves the other
  // flags alone: 1 and 3 switch it on, 0 and 2 off.
  flags =
      static_cast<u16>((flags & ~display_option::switch_alt) | (number(line, 1) & 1 ? display_option::switch_alt : 0));
}

void set_scroll_speed(TokenLine& line) {
  // Clamped before the cast, since a byte would turn 300 into 44 and 0 would stop the scrolling:
  // 300 becomes 255, and 0 becomes 1.
  ask(&ConsoleHost::set_scroll_speed, static_cast<u8>(std::clamp(number(line, 1), 1, 255)));
  save_options();
}

void set_interface_mode(TokenLine& line) {
  view().interface_mode = number(line, 1);
  save_options();
}

void set_lighting(TokenLine& line) {
  ask(&ConsoleHost::set_model_light, number(line, 1), number(line, 2), number(line, 3));
  // Images drawn under the old light have to be made anew.
  ask(&ConsoleHost::drop_model_images);
}

void set_gamma(TokenLine& line) {
  if (line.count < 2) return;  // 0 would leave a black screen
  ask(&ConsoleHost::set_gamma, number(line, 1));
  save_options();
}

void toggle_clock(TokenLine& line) {
  flip_option<clock_shown>(line);
  save_options();
}

void toggle_screen_chat(TokenLine&) {
  // Only the lowest bit flips; other bits keep their value.
  view().screen_chat ^= 1;
  save_options();
}

void toggle_los_type(TokenLine&) {
  world().sight_rules ^= sight_flag::altitude;
  // What is in sight was worked out under the old rule, so it is reset after the flip.
  ask(&ConsoleHost::reset_sight, false);
}

// The logo comes first in the line and the player second.
void set_player_logo(TokenLine& line) {
  const i32 logo = number(line, 1);
  const Player* player = live_player(world(), number(line, 2));
  // Logos count from 0, so the count itself is already too high: with 10 logos, 9 is the last.
  if (!player || logo < 0 || logo >= ask(&ConsoleHost::logo_count)) return reply("Invalid logo setting");
  if (PlayerSetupInfo* setup = setup_of(*player)) setup->colour = static_cast<u8>(logo);
  // Images that carry the old colour must go.
  ask(&ConsoleHost::drop_model_images);
}

// The view goes from unit to unit by itself, from the next tick on.
void toggle_observer_camera(TokenLine&) {
  // The test sees the value after the flip, so this branch is the one that switches the camera on.
  if ((world().view_mode ^= observer_camera) & observer_camera) {
    world().viewpoint_countdown = 1;
  } else {
    // Switching off lets go of the unit and the projectile and clears the hold time, so nothing
    // stays followed.
    world().followed_unit = no_unit;
    world().followed_projectile = world().followed_hold_ticks = 0;
  }
}

void toggle_show_ranges(TokenLine&) { view().show_ranges = !view().show_ranges; }
void toggle_sfx_flag(TokenLine&) { here().sfx_flag = !here().sfx_flag; }
void compact_render_cache(TokenLine&) { ask(&ConsoleHost::drop_model_images); }

// --- How it sounds ---

void play_cd_track(TokenLine& line) { ask(&ConsoleHost::play_track, number(line, 1)); }
void stop_cd(TokenLine&) { ask(&ConsoleHost::stop_track); }
void set_music_mode(TokenLine& line) { ask(&ConsoleHost::change_music_mode, number(line, 1)); }
void toggle_novelty_voice(TokenLine&) { ask(&ConsoleHost::flip_novelty_voice); }
void toggle_sound_3d(TokenLine&) {
  ask(&ConsoleHost::flip_sound_3d);
  save_options();
}

// --- Resources ---

template <f32 Player::*resource>
void set_resource(TokenLine& line) {
  // Between machines whoever likes could fill his stores.
  if ((world().tick_flags & game_flag::network) && !(console_chat_mask(here()) & cheat_group)) return;
  // Sets the store to the given amount, whatever the command's name suggests: "+NoMetal 0 500"
  // leaves player 0 with 500 metal. The amount isn't held to the storage.
  if (Player* player = live_player(world(), number(line, 1, world().local_player)))
    player->*resource = static_cast<f32>(number(line, 2));
}

void give_resource(TokenLine& line) {
  const Player* to = live_player(world(), number(line, 1));
  const bool metal = base::same_letters(text(line, 3), "metal");
  const i32 amount = number(line, 2);
  // The amount must be above 0, or a gift could take from the other player. The resource has to be
  // spelled out, so a line without it gives nothing rather than energy by default.
  if (!to || amount <= 0 || !(metal || base::same_letters(text(line, 3), "energy"))) return;
  ask(&ConsoleHost::give, world().local_player, number_of(*to), static_cast<f32>(amount), metal);
}

// Answers null outside a network match, and also when the local player has no slot, as the number
// would then point past the players. Callers must test for it.
Player* sharing_player() {
  const bool shares = (world().tick_flags & game_flag::network) && world().local_player < player_count;
  return shares ? &world().players[world().local_player] : nullptr;
}

void toggle_share(const char* command, u8 bit) {
  const Player* player = sharing_player();
  PlayerSetupInfo* setup = player ? setup_of(*player) : nullptr;
  if (!setup) return;
  // The flag is flipped first, so that both the reply and the host's notice speak of the new
  // state.
  setup->flags ^= bit;
  reply(std::string{"Toggled "} + command + " to: " + (setup->flags & bit ? "ON" : "OFF"));
  ask(&ConsoleHost::player_status_changed);
}
void toggle_share_metal(TokenLine&) { toggle_share("ShareMetal", setup_flag::shares_metal); }
void toggle_share_energy(TokenLine&) { toggle_share("ShareEnergy", setup_flag::shares_energy); }
void toggle_share_mapping(TokenLine&) { toggle_share("ShareMapping", setup_flag::shares_mapping); }
void toggle_share_radar(TokenLine&) { toggle_share("ShareRadar", setup_flag::shares_radar); }
void toggle_share_all(TokenLine& line) {
  // Flips each share by itself and doesn't bring them into line: with metal shared and the rest
  // not, the result is metal off and the other three on. Each one replies and notifies on its own.
  for (const auto toggle : {toggle_share_metal, toggle_share_energy, toggle_share_mapping, toggle_share_radar}) {
    toggle(line);
  }
}

// The members are passed as pointers so that metal and energy share one body; threshold and
// storage must belong to the same resource.
void set_share_threshold(const char* name, f32 Player::*threshold, f32 Player::*storage, TokenLine& line) {
  Player* player = sharing_player();
  if (!player) return;
  const i32 amount = number(line, 1);
  // Never above the storage: with room for 1000, a threshold of 5000 is kept as 1000.
  player->*threshold = std::min(player->*storage, static_cast<f32>(amount));
  reply(std::string{"OK.  Will share "} + name + " if above " + std::to_string(amount));
}
void set_metal_share_threshold(TokenLine& line) {
  set_share_threshold("metal", &Player::metal_share_threshold, &Player::metal_storage, line);
}
void set_energy_share_threshold(TokenLine& line) {
  set_share_threshold("energy", &Player::energy_share_threshold, &Player::energy_storage, line);
}

// --- Rights ---

void make_all_selectable(TokenLine&) {
  // Starts at 1, so slot 0 is passed over. The owner isn't looked at: units of every player in
  // play become selectable.
  for (u32 i = 1; i < world().unit_count; ++i) {
    Unit& unit = world().units[i];
    if (unit.state_flags & unit_state::in_play) unit.state_flags |= unit_state::selectable;
  }
}

void check_passphrase(TokenLine& line) {
  static constexpr std::array<std::string_view, 5> phrase{"Mule", "Vixen", "Daybook", "Tumbly", "Pergid"};
  // Six words are the command and five more. The count is tested first, so words that the line
  // doesn't have are not compared. The comparison is a plain one and not `base::same_letters`,
  // which other commands use to ignore case.
  const bool right = line.count == 6 && std::equal(phrase.begin(), phrase.end(), line.tokens.begin() + 1);
  u16& options = world().game_options;
  // The right is cleared and then granted anew, so a wrong or empty attempt also takes away one
  // that was given before.
  options = static_cast<u16>((options & ~passphrase_given) | (right ? passphrase_given : 0));
}

// The display group lets a player use these without the passphrase, and the echo bit keeps the
// typed line from the other players.
constexpr u32 group = display_group | local_echo;
constexpr CommandRegistration options[] = {
    {"NoShake", flip_option<no_shake>, group},
    {"ScrollSpeed", set_scroll_speed, group},
    {"IFace", set_interface_mode, group},
    {"Give", give_resource, group},
    {"CDPlay", play_cd_track, group},
    {"CDStop", stop_cd, group},
    {"Sound3D", toggle_sound_3d, group},
    {"Shading", flip_model_look<shading>, group},
    {"AntiAlias", flip_model_look<anti_aliasing>, group},
    {"Shadow", flip_model_look<shadows>, group},
    {"Dither", flip_and_save_display<dithered_fog>, group},
    {"SwitchAlt", switch_alt, group},
    {"TShadow", flip_display<vehicle_shadows>, group},
    {"FShadow", flip_display<feature_shadows>, group},
    {"LOSType", toggle_los_type, group},
    {"Light", set_lighting, group},
    {"RCache", compact_render_cache, group},
    {"Selectable", make_all_selectable, group},
    {"MusicMode", set_music_mode, group},
    {"Logo", set_player_logo, group},
    {"ScreenChat", toggle_screen_chat, group},
    {"Gamma", set_gamma, group},
    {"Clock", toggle_clock, group},
    {"Sing", toggle_novelty_voice, group},
    {"NoMetal", set_resource<&Player::metal>, group},
    {"NoEnergy", set_resource<&Player::energy>, group},
    {"BigBrother", toggle_observer_camera, group},
    {"Gap", check_passphrase, group},
    {"ShootAll", flip_option<shoot_all>, group},
    {"ShareMetal", toggle_share_metal, group},
    {"ShareEnergy", toggle_share_energy, group},
    {"ShareMapping", toggle_share_mapping, group},
    {"ShareRadar", toggle_share_radar, group},
    {"ShareAll", toggle_share_all, group},
    {"ShowRanges", toggle_show_ranges, group},
    {"SetShareMetal", set_metal_share_threshold, group},
    {"SetShareEnergy", set_energy_share_threshold, group},
    {"SFX", toggle_sfx_flag, group},
};

}  // namespace

// The table is constant and outlives each console, so the span stays valid.
std::span<const CommandRegistration> option_commands() { return options; }

}  // namespace zq::ui::console
