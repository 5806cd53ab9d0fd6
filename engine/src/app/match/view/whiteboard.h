// Whiteboard of the match: the player draws on the map while its key is held, and allies see it.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "ui/hud/players/whiteboard.h"

struct SDL_KeyboardEvent;
union SDL_Event;
namespace zq {
struct World;
}
namespace zq::present::world_renderer {
struct BattlefieldViewport;
}

namespace zq::app {

class Runtime;

struct WhiteboardState {
  ui::hud::Whiteboard board;

  bool drawing = false, erasing = false;
  ui::hud::WhiteboardPoint last;  // to which the line goes that is being drawn
  i32 dragged = -1;               // marker
  ui::hud::WhiteboardPoint drag_start;

  bool typing = false, editing = false;  // the text of a marker, of one that stands already
  ui::hud::WhiteboardPoint target;
  std::string text;  // UTF-8
  // The whiteboard's key is still down when a text begins, and what it repeats is none of it.
  enum class Repeats : u8 { written, possible, dropped } repeats = Repeats::written;
};

// The map pixel under a point of the canvas, as the map is drawn: the height of the ground plays no part.
ui::hud::WhiteboardPoint battlefield_map_point(Runtime&, f32 x, f32 y);

// Each answers true when it took the event.
bool whiteboard_pointer(Runtime&, const SDL_Event& event, f32 x, f32 y);
bool whiteboard_key(Runtime&, const SDL_KeyboardEvent& key);
bool whiteboard_text(Runtime&, const SDL_Event& event);
void drop_whiteboard_press(WhiteboardState*);  // the button that draws comes up elsewhere

void draw_whiteboard(Runtime&, const present::world_renderer::BattlefieldViewport& view);

// For the network: what the player drew, and what others did.
std::vector<u8> take_whiteboard_batch(Runtime&);
void receive_whiteboard_batch(Runtime&, std::span<const u8> batch);

// Empty when no player has the colour.
std::string whiteboard_echo_line(const World& world, u8 colour, const std::string& text);

}  // namespace zq::app
