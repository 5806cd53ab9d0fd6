/*
 * Lets the player draw lines, place, edit, move and erase markers on the map, and exchanges these
 * with other players in batches. Pointer events become map points and then gestures, whose
 * progress is held in the runtime's whiteboard state between press, motion and release. A double
 * click opens a text instead, and from then on key and text events go to it until it is ended.
 * Drawing reads the same state each frame, together with the text still being typed.
 */
#include "app/match/view/whiteboard.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <cstring>
#include <utility>

#include "app/core/runtime/runtime.h"
#include "app/core/window/text-input.h"
#include "app/drawing/metal/metal-view.h"
#include "app/drawing/output/frame-painter.h"
#include "app/drawing/scene/overlays/overlay-canvas.h"
#include "app/match/hud/hud-paint.h"
#include "app/match/hud/match-messages.h"
#include "app/match/hud/overlay-area.h"
#include "app/match/megamap/megamap.h"
#include "app/match/setup/seats/seating.h"
#include "app/match/view/camera-and-modifiers.h"
#include "app/match/view/key-bindings.h"
#include "app/match/view/match-pictures.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/screens/settings/profile-layers.h"
#include "app/screens/text/game-text.h"
#include "data/mods/mod-profile.h"
#include "present/text/game-text.h"
#include "sim/match-runtime/match.h"
#include "ui/battle-panels/shared-cameras.h"
#include "ui/controls/keyboard-profile.h"

namespace zq::app {
namespace {

using ui::hud::player_dot_color;

using ui::hud::WhiteboardPoint;

constexpr std::size_t longest_text = 64;  // bytes, as the game writes it

WhiteboardState& state_of(Runtime& runtime) { return runtime.whiteboard.make(); }

bool available(Runtime& runtime) {
  // Conditions for starting something new. A text already begun goes on without the last two,
  // since the key handler tests only the match and the rule while typing.
  return runtime.match && ui_rules(runtime).whiteboard.on && !megamap_shown(runtime) && !local_player_watches(runtime);
}

u8 own_colour(Runtime& runtime) {
  const World& world = runtime.match->world;
  return player_dot_color(world, world.local_player);
}

void begin_text(Runtime& runtime, WhiteboardState& state, WhiteboardPoint at, f32 x, f32 y) {
  // Looked up first, as it decides between changing the text of a standing marker and writing a
  // new one.
  const i32 marker = whiteboard_marker_at(state.board, at);
  state.drawing = false;
  state.typing = true;
  state.repeats = WhiteboardState::Repeats::possible;
  state.editing = marker >= 0;
  state.target = at;
  state.text.clear();
  if (state.editing) {
    const auto& known = state.board.markers[static_cast<std::size_t>(marker)];
    // The target becomes the marker's exact place, not the point clicked, because the edit and the
    // drawing both find the marker by that place.
    state.target = known.at;
    state.text = present::decode_game_text(known.text, game_text_settings(runtime).utf8);
  }
  // The text may run on to the edge of the battlefield.
  constexpr i32 around = 5, usual_line = 12;
  const auto area = overlay_area(runtime);
  const formats::fnt::Font* font = match_label_font(runtime);
  const i32 left = static_cast<i32>(x), top = static_cast<i32>(y),
            line = font ? formats::fnt::line_height(*font) : usual_line;
  // The area runs 5 pixels around the text's first line: with y at 50 and a line of 12, from 45 to
  // 66. The inner maximum keeps the right edge from falling left of the text when the click lies
  // near the battlefield's edge.
  start_text_input(runtime, Rect32{left - around, top - around, std::max(area.x + area.width, left + around) - 1,
                                   top + line + around - 1});
}

void end_text(Runtime& runtime, WhiteboardState& state) {
  stop_text_input(runtime);
  state.typing = false;
  // Takes the text out of the state and leaves it empty for the next one, while converting it to
  // the form in which the game stores it.
  const std::string text = typed_game_text(runtime, std::exchange(state.text, {}));
  if (state.editing) {
    whiteboard_edit_marker(state.board, state.target, text);
  } else {
    whiteboard_place_marker(state.board, state.target, own_colour(runtime), text);
  }
}

bool press(Runtime& runtime, WhiteboardState& state, const SDL_MouseButtonEvent& button, f32 x, f32 y) {
  const WhiteboardPoint at = battlefield_map_point(runtime, x, y);
  // SDL counts on through a quick series, so every second click ends a pair: clicks 2 and 4 are
  // double, 1 and 3 are single.
  const bool twice = button.clicks >= 2 && button.clicks % 2 == 0;
  switch (button.button) {
    case SDL_BUTTON_LEFT:
      if (twice) {
        begin_text(runtime, state, at, x, y);
      } else if (state.dragged = whiteboard_marker_at(state.board, at); state.dragged >= 0) {
        // The old place is kept because the move on release names the marker by it, not by its
        // index.
        state.drag_start = state.board.markers[static_cast<std::size_t>(state.dragged)].at;
      } else {
        state.drawing = true;
        // The line starts here, but nothing is drawn until the pointer reaches another map point.
        state.last = at;
      }
      return true;
    case SDL_BUTTON_RIGHT:
      // A single press goes on erasing as the pointer moves. The second press of a pair erases
      // once at its spot and does not follow.
      state.erasing = !twice;
      twice ? whiteboard_spot_erase(state.board, at) : whiteboard_area_erase(state.board, at);
      return true;
    case SDL_BUTTON_MIDDLE:
      // Taken so that the press goes no further; the marker is placed when the button comes up.
      return true;
    default:
      return false;
  }
}

bool release(Runtime& runtime, WhiteboardState& state, u8 button, WhiteboardPoint at) {
  switch (button) {
    case SDL_BUTTON_LEFT:
      // Clears the drag whether or not there was one. The marker is moved only now, so it stays at
      // its old place on the screen during the drag.
      if (std::exchange(state.dragged, -1) >= 0) whiteboard_move_marker(state.board, state.drag_start, at);
      state.drawing = false;
      return true;
    case SDL_BUTTON_RIGHT:
      state.erasing = false;
      return true;
    case SDL_BUTTON_MIDDLE:
      whiteboard_place_marker(state.board, at, own_colour(runtime), {});
      return true;
    default:
      return false;
  }
}

void follow(Runtime& runtime, WhiteboardState& state, WhiteboardPoint at) {
  if (state.drawing && at != state.last) {
    // Each piece starts where the one before ended. From (10,10) to (14,12) one line is added, and
    // (14,12) becomes the start of the next.
    whiteboard_draw_line(state.board, std::exchange(state.last, at), at, own_colour(runtime));
  } else if (state.erasing) {
    whiteboard_area_erase(state.board, at);
  }
}

void center_on_newest(Runtime& runtime) {
  const auto& newest = state_of(runtime).board.newest;
  if (!newest) return;
  const MapSize visible = visible_map_size(runtime);
  // Tracking has to end first, or it could pull the camera away from the marker again.
  stop_match_tracking(runtime);
  set_camera(runtime, {newest->x - visible.width / 2, newest->y - visible.height / 2});
}

}  // namespace

void drop_whiteboard_press(WhiteboardState* state) {
  // Ends the gesture without its result: a dragged marker stays where it was. A text being typed
  // is left alone.
  if (!state) return;
  state->drawing = state->erasing = false;
  state->dragged = -1;
}

WhiteboardPoint battlefield_map_point(Runtime& runtime, f32 x, f32 y) {
  // The point found is 16.16 fixed point, and its z is the map's y. Drawing does the reverse by
  // multiplying with 65536.
  if (const auto point = metal_floor_point(runtime, x, y)) return {point->x >> 16, point->z >> 16};
  const MapPoint corner = battlefield_corner(runtime.layout), view = view_camera(runtime);
  const MapSize size = battlefield_size(runtime.layout), visible = visible_map_size(runtime);
  const FinePoint offset = view_offset(runtime);
  const auto along = [](f64 shift, i32 shown, f32 pixel, i32 pixels) {
    // Scales canvas pixels to map pixels: with 640 map pixels shown on 1280, pixel 100 lies 50
    // from the camera. The minimum of 1 avoids a division by zero when the battlefield has no
    // size.
    return static_cast<i32>(shift + shown * f64{pixel} / std::max(pixels, 1));
  };
  return {view.x + along(offset.x, visible.width, x - static_cast<f32>(corner.x), size.width),
          view.y + along(offset.y, visible.height, y - static_cast<f32>(corner.y), size.height)};
}

bool whiteboard_pointer(Runtime& runtime, const SDL_Event& event, f32 x, f32 y) {
  if (!available(runtime)) return false;
  WhiteboardState& state = state_of(runtime);
  // A gesture under way goes on after the key is let go and outside the battlefield, so that its
  // release still arrives here and ends it.
  const bool busy = state.drawing || state.erasing || state.dragged >= 0;
  if (!busy && !match_key_down(runtime, SDL_SCANCODE_BACKSLASH)) return false;
  // Comes before the test of the area, so with the key held motion is taken everywhere, even when
  // there is nothing to follow.
  if (event.type == SDL_EVENT_MOUSE_MOTION) {
    follow(runtime, state, battlefield_map_point(runtime, x, y));
    return true;
  }
  if (!busy && !overlay_area_contains(runtime, x, y)) return false;
  if (event.type == SDL_EVENT_MOUSE_BUTTON_DOWN) return press(runtime, state, event.button, x, y);
  return event.type == SDL_EVENT_MOUSE_BUTTON_UP &&
         release(runtime, state, event.button.button, battlefield_map_point(runtime, x, y));
}

bool whiteboard_key(Runtime& runtime, const SDL_KeyboardEvent& key) {
  if (!runtime.match || !ui_rules(runtime).whiteboard.on) return false;
  WhiteboardState& state = state_of(runtime);
  if (state.typing) {
    using Repeats = WhiteboardState::Repeats;
    // The first key event after the text opens settles it: a repeat means that the whiteboard key
    // is still down, and its characters are dropped until an event that is no repeat.
    if (!key.repeat) {
      state.repeats = Repeats::written;
    } else if (state.repeats == Repeats::possible) {
      state.repeats = Repeats::dropped;
    }
    // Cuts at the start of the last character, since one character may take several bytes of
    // UTF-8.
    if (key.key == SDLK_BACKSPACE) state.text.resize(present::last_character_start(state.text));
    // Escape keeps the text just as Enter does; there is no way to cancel here.
    if (key.key == SDLK_RETURN || key.key == SDLK_KP_ENTER || key.key == SDLK_ESCAPE) end_text(runtime, state);
    return true;
  }
  // As the pointer asks for it: by its sign, which a Norwegian keyboard has where the English plus is. Where no key
  // writes it alone, as on a Swedish one, by its place.
  constexpr SDL_Scancode place = SDL_SCANCODE_BACKSLASH;
  const bool whiteboard =
      key.key == SDLK_BACKSLASH || (key.scancode == place && kry::controls::place_of(place) == place);
  if (!whiteboard || !available(runtime)) return false;
  if (input_modifiers(runtime) & SDL_KMOD_CTRL) center_on_newest(runtime);
  return true;
}

bool whiteboard_text(Runtime& runtime, const SDL_Event& event) {
  WhiteboardState* state = runtime.whiteboard.get();
  if (!state || !state->typing || event.type != SDL_EVENT_TEXT_INPUT) return false;
  if (state->repeats == WhiteboardState::Repeats::dropped) return true;
  const std::string longer = state->text + event.text.text;
  // The limit is measured in the game's own form, not in UTF-8. Input that would pass it is
  // refused whole, and the text before it stays.
  if (typed_game_text(runtime, longer).size() <= longest_text) state->text = longer;
  return true;
}

void draw_whiteboard(Runtime& runtime, const present::world_renderer::BattlefieldViewport& view) {
  const WhiteboardState* state = runtime.whiteboard.get();
  if (!state || !runtime.match || !ui_rules(runtime).whiteboard.on || megamap_shown(runtime)) return;
  constexpr i32 margin = 75, half_marker = 5, beside = 7;
  const MapPoint camera = view_camera(runtime);
  const MapSize visible = visible_map_size(runtime);
  const auto shows = [&](WhiteboardPoint point) {
    // The Metal view is asked itself, as the plain rectangle below describes only the flat
    // picture. With the camera at 100 and 640 shown, that rectangle takes x from 25 to 814.
    if (frame_painter(runtime) == FramePainter::metal_view)
      return metal_shows(runtime, {point.x * 65536, 0, point.y * 65536}, margin);
    return point.x >= camera.x - margin && point.x < camera.x + visible.width + margin &&
           point.y >= camera.y - margin && point.y < camera.y + visible.height + margin;
  };
  const auto on_screen = [&](WhiteboardPoint point) {
    return project_match_point(runtime, view, {point.x * 65536, 0, point.y * 65536});
  };
  auto& surface = match_pictures(runtime).battlefield;
  for (const auto& line : state->board.lines) {
    if (!shows(line.from) && !shows(line.to)) continue;
    const auto from = on_screen(line.from), to = on_screen(line.to);
    draw_match_line(surface, {from.x, from.y, to.x, to.y, palette_rgb(runtime, line.colour), 0});
  }
  for (const auto& marker : state->board.markers) {
    if (!shows(marker.at)) continue;
    const auto at = on_screen(marker.at);
    fill_match_rect(surface, {at.x - half_marker, at.y - half_marker, at.x + half_marker, at.y + half_marker,
                              palette_rgb(runtime, marker.colour)});
    // The marker being edited shows what is typed so far, though the board keeps its old text
    // until the end.
    const bool edited = state->typing && state->editing && marker.at == state->target;
    draw_battlefield_label(runtime, at.x + beside, at.y - half_marker,
                           edited ? typed_game_text(runtime, state->text) : marker.text, game_colour(marker.colour));
  }
  // A new marker is not on the board yet, so its text is drawn by itself, with a cursor behind it.
  if (state->typing && !state->editing) {
    const auto at = on_screen(state->target);
    draw_battlefield_label(runtime, at.x, at.y, typed_game_text(runtime, state->text) + "_",
                           game_colour(own_colour(runtime)));
  }
}

std::vector<u8> take_whiteboard_batch(Runtime& runtime) { return whiteboard_take_batch(state_of(runtime).board); }

void receive_whiteboard_batch(Runtime& runtime, std::span<const u8> batch) {
  if (!runtime.match || !ui_rules(runtime).whiteboard.on) return;
  constexpr u8 system = 10;
  whiteboard_apply_batch(state_of(runtime).board, batch, [&runtime](u8 colour, const std::string& text) {
    const std::string line = whiteboard_echo_line(runtime.match->world, colour, text);
    // The batch is applied to the board even when no line is posted for it.
    if (!line.empty()) post_match_message(runtime, line, sim::messages::aside, 0, system);
  });
}

std::string whiteboard_echo_line(const World& world, u8 colour, const std::string& text) {
  for (u32 i = 0; i < player_count; ++i) {
    const Player& player = world.players[i];
    if (!player.active || player_dot_color(world, i) != colour) continue;
    // The name may fill its array with no terminating zero, so the length is bounded by the array.
    const std::string author{player.name, strnlen(player.name, sizeof player.name)};
    // For a player Ann, an empty text gives "*Ann added a new marker" and "here" gives "*Ann:
    // here".
    return "*" + author + (text.empty() ? " added a new marker" : ": " + text);
  }
  return {};
}

}  // namespace zq::app
