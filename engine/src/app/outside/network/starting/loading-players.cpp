/*
 * Paints the loading screen of a network match from the status that the match reports: for each
 * row a bar in the empty colour, the done part over it and the player's name on top, then one
 * status line above the bars. It keeps nothing between calls, and draws nothing when no network
 * match is loading.
 */
#include "app/outside/network/starting/loading-players.h"

#include "app/core/runtime/runtime.h"
#include "app/match/hud/active-palette.h"
#include "app/outside/network/network-play.h"
#include "present/rectangles.h"
#include "ui/frontend-renderer/text/gadget-text.h"
#include "ui/hud/players/team-panels.h"

namespace zq::app {

void draw_loading_players(const NetworkPlay& play, Surface& surface, const present::GafSprites* font) {
  namespace renderer = ui::frontend_renderer;
  constexpr i32 bar_top = 420, bar_bottom = 435, status_x = 10, status_y = 400;
  constexpr u8 empty_colour = 4, full_colour = 10;
  const auto* match = loading_net_match(play);
  if (!match) return;
  const auto status = net_match_loading_screen_status(*match);
  const GameColours colours = load_game_colours(play.runtime.assets);
  for (const auto& row : status.rows) {
    present::fill_clipped_rect(&surface, {row.start, bar_top, row.end, bar_bottom}, colours.interface[empty_colour]);
    // Goes over the empty bar from the same left edge; in the other order it would be hidden.
    present::fill_clipped_rect(&surface, {row.start, bar_top, row.progress, bar_bottom},
                               colours.interface[full_colour]);
    renderer::draw_gadget_text(&surface, {font, ui::hud::player_name(*row.player)}, row.start, bar_top,
                               row.end - row.start, 0);
  }
  renderer::draw_gadget_text(&surface, {font, status.text}, status_x, status_y, renderer::any_width, 0);
}

}  // namespace zq::app
