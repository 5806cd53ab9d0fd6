// Commands that give a player an advantage, so that everyone hears of them.
#include <algorithm>

#include "base/ascii.h"
#include "base/measures.h"
#include "ui/console/commands.h"
#include "view/world-view.h"

namespace zq::ui::console {
namespace {

void add_atm_resources(TokenLine&) {
  // Nobody may be viewed, and the number is an index into the players. The amount goes to the
  // viewed player, who need not be the local one.
  if (world().viewing_player >= player_count) return;
  Player& player = world().players[world().viewing_player];
  player.energy += here().atm_amount;
  player.metal += here().atm_amount;
}

void set_viewpoint(TokenLine& line) {
  // Without a word the number is 0, so the view goes to player 0 if that one is live.
  const Player* player = live_player(world(), number(line, 1));
  if (!player) return;
  world().viewing_player = number_of(*player);
  ask(&ConsoleHost::reset_sight, false);
}

template <u8 rule>
void flip_sight(TokenLine&) {
  world().sight_rules ^= rule;
  save_options();
  // Sight is rebuilt after the rule has changed, and the mapping is cleared just when that rule
  // was flipped.
  ask(&ConsoleHost::reset_sight, rule == sight_flag::mapping);
}

void reveal_map(TokenLine&) {
  // Clears the bits instead of flipping them, so a second call doesn't hide the ground again.
  world().sight_rules &= static_cast<u8>(~sight_flag::hides_ground);
  ask(&ConsoleHost::reset_sight, true);
}

void meteor_command(TokenLine& line) {
  // The count includes the command word. "Meteor" alone asks for a strike, while "Meteor 0" and
  // "Meteor 1" switch meteors off and on.
  line.count < 2 ? ask(&ConsoleHost::meteor_strike) : ask(&ConsoleHost::set_meteors, number(line, 1) != 0);
}

// Around the middle of the view, at least as large as that, and inside the map.
void make_poster(TokenLine& line) {
  const World& match = world();
  const bool all = base::same_letters(text(line, 1), "all");
  const auto fit = [all](i32 wanted, i32 view_start, i32 view_plots, i32 map) {
    // The map's size is applied last, which keeps the upper bound of the clamp from going
    // negative. On a map of 2000, a wanted 3200 becomes 2000 and starts at 0.
    const i32 size = std::min(std::max(all ? map : wanted, view_plots * plot_size), map);
    return std::pair{std::clamp(view_start + view_plots * 8 - size / 2, 0, map - size), size};
  };
  const auto [x, width] = fit(number(line, 1, 3200), view().camera_x, view().camera.columns, match.scroll_width);
  const auto [y, height] = fit(number(line, 2, 2400), view().camera_z, view().camera.rows, match.scroll_height);
  const std::string folder = output_directory(here()) + "\\screenshots";
  // Asked for before the poster, which is to go into this folder.
  ask(&ConsoleHost::create_folder, folder);
  ask(&ConsoleHost::poster, folder, "BIGSHOT", PosterArea{x, y, width, height});
}

// The group matters beyond permission: console_submit_chat_line sends a line to everyone when a
// command of cheat_group ran.
constexpr CommandRegistration cheats[] = {
    {"Radar", flip_option<full_radar>, cheat_group},
    {"ATM", add_atm_resources, cheat_group},
    {"View", set_viewpoint, cheat_group},
    {"LOS", flip_sight<sight_flag::line_of_sight>, cheat_group},
    {"Mapping", flip_sight<sight_flag::mapping>, cheat_group},
    {"DoubleShot", flip_option<double_shot>, cheat_group},
    {"HalfShot", flip_option<half_shot>, cheat_group},
    {"NowISee", reveal_map, cheat_group},
    {"Meteor", meteor_command, cheat_group},
    {"MakePoster", make_poster, cheat_group},
};

}  // namespace

std::span<const CommandRegistration> cheat_commands() { return cheats; }

}  // namespace zq::ui::console
