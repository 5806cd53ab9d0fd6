// Whiteboard: what allies draw on the map, and the records in which they tell each other of it.
#pragma once

#include <functional>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "base/numbers.h"

namespace zq::ui::hud {

// Points are map pixels, colours those of the players.
struct WhiteboardPoint {
  i32 x = 0, y = 0;
  bool operator==(const WhiteboardPoint&) const = default;
};
struct WhiteboardLine {
  WhiteboardPoint from, to;
  u8 colour = 0;
};
struct WhiteboardMarker {
  WhiteboardPoint at;
  u8 colour = 0;
  std::string text;
};

struct Whiteboard {
  std::vector<WhiteboardLine> lines;
  std::vector<WhiteboardMarker> markers;
  std::vector<std::vector<u8>> pending;   // records that the others haven't heard of yet
  std::optional<WhiteboardPoint> newest;  // marker of another player
};

// Each is told to the others.
void whiteboard_draw_line(Whiteboard& board, WhiteboardPoint from, WhiteboardPoint to, u8 colour);
void whiteboard_place_marker(Whiteboard& board, WhiteboardPoint at, u8 colour, const std::string& text);
void whiteboard_spot_erase(Whiteboard& board, WhiteboardPoint at);
void whiteboard_area_erase(Whiteboard& board, WhiteboardPoint at);
// The oldest marker at exactly that point; false when there is none.
bool whiteboard_edit_marker(Whiteboard& board, WhiteboardPoint at, const std::string& text);
bool whiteboard_move_marker(Whiteboard& board, WhiteboardPoint at, WhiteboardPoint to);

i32 whiteboard_marker_at(const Whiteboard& board, WhiteboardPoint point);  // the newest nearby, -1 for none

std::vector<u8> whiteboard_take_batch(Whiteboard& board);  // empty when all is told
// Calls `heard` for each new marker. Stops at the first damaged record; answers how many were good.
using MarkerHeard = std::function<void(u8 colour, const std::string& text)>;
u32 whiteboard_apply_batch(Whiteboard& board, std::span<const u8> batch, const MarkerHeard& heard);

}  // namespace zq::ui::hud
