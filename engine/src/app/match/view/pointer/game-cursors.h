// The game's own pointer: its pictures, which one shows, and its place over the composed screen.
#pragma once

#include <array>

#include "data/order-command.h"
#include "formats/pictures/gaf.h"

namespace zq::app {

class Runtime;
struct FrontendView;
struct RunState;

// Numbers of pointers go on after those of orders: 20 is the hourglass.
inline constexpr i32 normal_cursor = static_cast<i32>(sim::gameplay_input::OrderCursor::normal);

struct GameCursors {
  static constexpr i32 none_chosen = 255;

  formats::gaf::Archive archive;
  std::array<u8, 1024> palette{};
  bool available = false;  // else the system's own pointer shows
  bool shown = true;
  i32 current = none_chosen;
  const formats::gaf::Sequence* sequence = nullptr;  // of the current one
  u32 started = 0;                                   // the tick at which its animation began
  bool over_panel = false;                           // where the normal pointer shows, whatever is current
};

GameCursors& game_cursors(Runtime&);

void load_game_cursors(Runtime&);
// 1 to 22.
void select_game_cursor(Runtime&, i32 number);
const formats::gaf::Sequence* cursor_sequence(Runtime&, i32 number);  // null when there is none
// The picture that shows now; null when there is none or the system's own pointer shows.
const formats::gaf::Frame* shown_cursor_frame(Runtime&);
bool pointer_over_top_panel(const FrontendView&, const RunState&);
void tick_and_draw_cursor(Runtime&);

}  // namespace zq::app
