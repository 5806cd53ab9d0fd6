/*
 * Paints the kill board as a panel that slides out from the right edge of the battlefield. Each
 * call to draw_match_kill_board first advances the board's state in the runtime, then paints from
 * it unless the slide is 0. BoardPainter places everything relative to the panel's left edge, so
 * the contents move along with it. kill_board_on_picture derives its rectangle from the same
 * state, which lets the message log break its lines beside the board.
 */
#include "app/match/battle-panels/kill-board.h"

#include <algorithm>
#include <string>

#include "app/core/clocks/match-time.h"
#include "app/core/runtime/runtime.h"
#include "app/match/battle-panels/board-paint.h"
#include "app/match/hud/hud-paint.h"
#include "app/match/hud/side-column/side-hud.h"
#include "app/match/view/key-bindings.h"
#include "app/screens/frontend/frontend-services.h"
#include "app/sound/sounds.h"
#include "base/game-loop.h"
#include "sim/match-runtime/contest.h"
#include "sim/match-runtime/match.h"
#include "ui/battle-panels/kill-board.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

using ui::hud::KillBoardRow;

// A row's y is its foot: the logo reaches from y - 36 to y - 1, so that of the first row covers 48
// to 83.
constexpr i32 board_edge = 640, top = 32, heading_room = 46, first_row = 84;
constexpr i32 dark = -24;

struct BoardPainter {
  Runtime& runtime;
  const ui::hud::KillBoard& board;
  i32 left;

  void number(u32 value, i32 y, u8 flash, bool on_the_right) const {
    constexpr i32 width = 119;
    const std::string text = std::to_string(value);
    // Losses end at a fixed place on the right, so their start depends on the measured width;
    // kills start at a fixed place on the left.
    const i32 x = on_the_right ? left + 117 - board_text_width(runtime, text) : left + 9;
    draw_board_text(runtime, text, x, y, width, flash);
  }
  void headings() const {
    const std::string losses = translate_ui("Losses");
    draw_board_text(runtime, translate_ui("Kills"), left + 2, top, 119);
    draw_board_text(runtime, losses, left + 123 - board_text_width(runtime, losses), top, 119);
  }
  // The player's colour fills the row. The picture's edge of one pixel is left out.
  void logo(u8 player, i32 y) const {
    if (const auto picture = player_logo_frame(runtime, player)) {
      draw_board_picture(runtime, *picture, {1, 1, picture->width - 2, picture->height - 2},
                         {left + 7, y - 36, left + 118, y - 1});
    }
  }
  void row(const KillBoardRow& row, i32 y) const {
    const World& world = runtime.match->world;
    // The local player's row is lit twice, the second pass working on what the first has made.
    // This comes before the logo and texts, which would otherwise be lit as well.
    if (row.player == world.local_player)
      for (const i32 bright : {31, 20}) shade_board_rect(runtime, {left + 4, y - 38, left + 121, y + 1}, bright);
    logo(row.player, y);
    const auto& name = world.players[row.player].name;
    // A name that fills its array has no terminator; the search then stops at the array's end.
    draw_board_text(runtime, {name, std::find(std::begin(name), std::end(name), '\0')}, left + 9, y - 31, 119);
    number(row.kills, y - 16, board.kill_flash[row.player], false);
    number(row.losses, y - 16, board.loss_flash[row.player], true);
  }
};

Rect32 board_area(const ui::hud::KillBoard& board, std::size_t rows) {
  // The foot is a position on the screen and not a height: without rows it is 46, which is 14
  // units below the top at 32.
  const i32 left = board_edge - board.slide, foot = ui::hud::kill_board_row * static_cast<i32>(rows) + heading_room;
  return {left, top, left + ui::hud::kill_board_width, foot};
}

}  // namespace

void draw_match_kill_board(Runtime& runtime) {
  if (!runtime.match || runtime.match->contest->outcome_settings.campaign) return;
  const World& world = runtime.match->world;
  ui::hud::KillBoard& board = runtime.kill_board.make();
  const bool wanted = (runtime.view->display_flags & display_option::kill_board_pinned) || boards_key_down(runtime);
  const u32 tick = base::game_loop::scaled_clock(clock_milliseconds(runtime), match_clock_scale);
  // The step has to come before the slide is tested, since a hidden board can only begin to open
  // here. It gives a sound's name when one is due, otherwise null.
  if (const char* sound = step_kill_board(board, tick, wanted)) play_interface_sound(runtime, sound);
  if (board.slide == 0) return;

  const auto rows = ui::hud::kill_board_rows(world);
  const BoardPainter painter{runtime, board, board_edge - board.slide};
  // The background is darkened first; done later, it would darken headings and rows too.
  shade_board_rect(runtime, board_area(board, rows.size()), dark);
  painter.headings();
  i32 y = first_row;
  for (const KillBoardRow& row : rows) {
    painter.row(row, y);
    y += ui::hud::kill_board_row;
  }
}

// The match must exist while the slide isn't 0, because the height depends on the number of rows
// in its world.
Rect32 kill_board_on_picture(Runtime& runtime) {
  const ui::hud::KillBoard& board = runtime.kill_board.make();
  if (board.slide == 0) return {};
  const Rect32 area = board_area(board, ui::hud::kill_board_rows(runtime.match->world).size());
  const CanvasPoint from = board_canvas(runtime, area.left, area.top),
                    to = board_canvas(runtime, area.right, area.bottom);
  return {from.x, from.y, to.x, to.y};
}

// Only the flag flips here; the board starts to move at the next draw, which reads it.
void toggle_kill_board_pin(WorldView* view) {
  if (view) view->display_flags ^= display_option::kill_board_pinned;
}

}  // namespace zq::app
