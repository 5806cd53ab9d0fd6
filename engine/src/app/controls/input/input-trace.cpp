/*
 * Writes what happens to input as lines of name=value fields to standard error, when the option
 * trace_input is set. Each public function tests that option first and returns, so the calls can
 * stay in the input path. The same event may appear several times on its way, and `stage` tells
 * the lines apart: raw, mapped and resolved for keys, raw and converted for the mouse. The helpers
 * only add fields to a line that their caller has begun and will end.
 */
#include "app/controls/input/input-trace.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <iostream>
#include <string>
#include <utility>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/match/battle-panels/unit-info.h"
#include "app/match/console/chat-line.h"
#include "app/match/hud/side-column/hud-pages.h"
#include "app/match/megamap/megamap.h"
#include "app/match/menus/outcome.h"
#include "app/match/menus/pause-menu.h"
#include "app/match/view/camera-and-modifiers.h"
#include "app/match/view/key-bindings.h"
#include "app/match/view/pointer/armed-commands.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/selection/selected-units.h"
#include "app/match/view/whiteboard.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/units/carry.h"
#include "ui/controls/keyboard-profile.h"

namespace zq::app {
namespace {

// SDL gives no window the ID 0, so 0 in the trace means none.
SDL_WindowID id_of(SDL_Window* window) { return window ? SDL_GetWindowID(window) : 0; }

void trace_pointer_state(Runtime& runtime) {
  f32 x = 0, y = 0;
  // The local state is as of SDL's last pump, while the global one is asked of the desktop now;
  // the two can differ when events are still on their way. Both calls fill the same x and y, so
  // the first pair is printed before the second call.
  const SDL_MouseButtonFlags local = SDL_GetMouseState(&x, &y);
  std::cerr << " observed_ns=" << SDL_GetTicksNS() << " local=" << x << ',' << y << " local_buttons=" << local;
  const SDL_MouseButtonFlags global = SDL_GetGlobalMouseState(&x, &y);
  std::cerr << " global=" << x << ',' << y << " global_buttons=" << global
            << " game_window=" << id_of(runtime.sdl.window) << " mouse_focus=" << id_of(SDL_GetMouseFocus())
            << " keyboard_focus=" << id_of(SDL_GetKeyboardFocus());
}

void trace_window(SDL_Window* window) {
  int x = 0, y = 0, w = 0, h = 0, pixel_w = 0, pixel_h = 0;
  // Without a window the && keeps SDL from being called, and the values stay 0. The valid fields
  // tell such a 0 from a real one, as for a window at 0,0. On a display of density 2 a window of
  // 800,600 has a pixel size of 1600,1200.
  const bool position = window && SDL_GetWindowPosition(window, &x, &y);
  const bool size = window && SDL_GetWindowSize(window, &w, &h);
  const bool pixels = window && SDL_GetWindowSizeInPixels(window, &pixel_w, &pixel_h);
  std::cerr << " window_pos=" << x << ',' << y << " position_valid=" << position << " window_size=" << w << ',' << h
            << " size_valid=" << size << " pixel_size=" << pixel_w << ',' << pixel_h << " pixel_size_valid=" << pixels
            << " density=" << (window ? SDL_GetWindowPixelDensity(window) : 0)
            << " flags=" << (window ? SDL_GetWindowFlags(window) : 0);
}

void trace_renderer(SDL_Renderer* renderer) {
  SDL_Rect viewport{};
  SDL_FRect logical{};
  f32 scale_x = 0, scale_y = 0;
  int w = 0, h = 0;
  SDL_RendererLogicalPresentation mode = SDL_LOGICAL_PRESENTATION_DISABLED;
  // SDL keeps viewport, scale and logical presentation for each render target, so these are the
  // values of the current one; render_target=1 says that it is a texture and not the window. As
  // with the window, a failed question leaves the starting value and a valid field of 0.
  const bool has_viewport = renderer && SDL_GetRenderViewport(renderer, &viewport);
  const bool has_scale = renderer && SDL_GetRenderScale(renderer, &scale_x, &scale_y);
  const bool has_size = renderer && SDL_GetRenderLogicalPresentation(renderer, &w, &h, &mode);
  const bool has_rect = renderer && SDL_GetRenderLogicalPresentationRect(renderer, &logical);
  std::cerr << " viewport=" << viewport.x << ',' << viewport.y << ',' << viewport.w << ',' << viewport.h
            << " viewport_valid=" << has_viewport << " render_scale=" << scale_x << ',' << scale_y
            << " scale_valid=" << has_scale << " logical_size=" << w << ',' << h << " logical_mode=" << mode
            << " logical_valid=" << has_size << " logical_rect=" << logical.x << ',' << logical.y << ',' << logical.w
            << ',' << logical.h << " logical_rect_valid=" << has_rect
            << " render_target=" << (renderer && SDL_GetRenderTarget(renderer));
}

// Commands are numbered by their places here.
i32 traced_command(Runtime& runtime) {
  using enum OrderCommand;
  // The order is the meaning of the number: click is 0, move is 1, defend is 11. A command that is
  // not listed gives 12, as the search then ends behind the last place. A new command belongs at
  // the end, or the numbers in older traces would mean something else.
  constexpr OrderCommand commands[] = {click,  move,    attack,  blast, build_site, patrol,
                                       repair, reclaim, capture, load,  unload,     defend};
  return static_cast<i32>(std::ranges::find(commands, armed_command(runtime)) - commands);
}

// What may keep a key from doing its work.
void trace_state(Runtime& runtime) {
  // May be null, and then annotation is 0.
  const WhiteboardState* whiteboard = runtime.whiteboard.get();
  std::cerr << " paused=" << match_menu_shown(runtime) << " finished=" << outcome_title_shown(runtime)
            << " chat=" << chat_open(runtime) << " annotation=" << (whiteboard && whiteboard->typing)
            << " megamap=" << megamap_shown(runtime) << " unit_info=" << unit_info_open(runtime)
            << " question=" << match_question_open(runtime) << " input_enabled=" << frontend_view(runtime).input_enabled
            << " command=" << traced_command(runtime) << " pending_build=" << command_state(runtime).build_type;
}

// Reads the match without a check, so the caller has to make sure that there is one.
void trace_own_units(Runtime& runtime) {
  const World& world = runtime.match->world;
  // Together with selected_local this shows whether a key had no effect because nothing could be
  // selected or because nothing was. A type_index of 0 is ruled out before selectable is asked.
  const auto eligible = std::ranges::count_if(player_units(world, world.players[world.local_player]), [&](auto& unit) {
    return unit.type_index != 0 && selectable(*runtime.match, unit.index);
  });
  const std::vector<u16> selected = selected_local_ids(runtime);
  std::cerr << " tick=" << world.game_tick << " eligible_local=" << eligible << " selected_local=" << selected.size()
            << " selected_ids=";
  // The separator is empty for the first unit and a comma from then on: 4, 9 and 12 become
  // "4,9,12", and no selection leaves the field empty.
  for (const char* between = ""; const u16 unit : selected) std::cerr << std::exchange(between, ",") << unit;
}

}  // namespace

// `route` is the taker's name only at the resolved stage; before that it is the place in the code
// that called.
void trace_keyboard_input(Runtime& runtime, const SDL_Event& event, const char* stage, const char* route) {
  if (!runtime.options.trace_input) return;
  if (event.type != SDL_EVENT_KEY_DOWN && event.type != SDL_EVENT_KEY_UP) return;
  const SDL_KeyboardEvent& key = event.key;
  const auto command = assigned_to(kry::controls::current_profile(), kry::controls::named_key(key.scancode, key.key));
  // Three sets of modifiers, because they can disagree: those the event carries, those SDL knows
  // now, and those that input_modifiers gives the game. If Shift was let go before a slow frame
  // got to the key, event_mod still has it and current_mod does not.
  std::cerr << "input keyboard stage=" << stage << " route=" << route << " type=" << event.type
            << " timestamp_ns=" << key.timestamp << " window=" << key.windowID << " key=" << key.key
            << " scancode=" << key.scancode << " event_mod=" << key.mod << " current_mod=" << SDL_GetModState()
            << " effective_mod=" << input_modifiers(runtime) << " down=" << key.down << " repeat=" << key.repeat
            << " keyboard_focus=" << id_of(SDL_GetKeyboardFocus())
            << " screen=" << static_cast<unsigned>(runtime.state.screen);
  trace_state(runtime);
  std::cerr << " binding=" << (command ? kry::controls::commands()[*command].id : "none")
            << " remap_eligible=" << keys_remapped(runtime);
  // Outside a match these fields are missing, so a reader should go by names and not by position.
  if (runtime.match) trace_own_units(runtime);
  std::cerr << '\n';
}

void trace_mouse_input(Runtime& runtime, const SDL_Event& event, const char* stage) {
  if (!runtime.options.trace_input) return;
  // Returns the stream, so that each kind of event can add its own fields to the common start.
  // SDL's motion, button and wheel events have the window ID at the same place, which is why
  // event.motion serves for all three.
  const auto begin = [&](SDL_MouseID device, f32 x, f32 y) -> std::ostream& {
    return std::cerr << "input mouse stage=" << stage << " type=" << event.type
                     << " timestamp_ns=" << event.common.timestamp << " window=" << event.motion.windowID
                     << " device=" << device << " x=" << x << " y=" << y;
  };
  if (event.type == SDL_EVENT_MOUSE_MOTION) {
    begin(event.motion.which, event.motion.x, event.motion.y);
  } else if (event.type == SDL_EVENT_MOUSE_BUTTON_DOWN || event.type == SDL_EVENT_MOUSE_BUTTON_UP) {
    const SDL_MouseButtonEvent& button = event.button;
    begin(button.which, button.x, button.y)
        << " button=" << unsigned{button.button} << " clicks=" << unsigned{button.clicks};
  } else if (event.type == SDL_EVENT_MOUSE_WHEEL) {
    const SDL_MouseWheelEvent& wheel = event.wheel;
    // A wheel event's x and y are the turn, so the position comes from mouse_x and mouse_y.
    begin(wheel.which, wheel.mouse_x, wheel.mouse_y)
        << " wheel=" << wheel.x << ',' << wheel.y << " direction=" << wheel.direction;
  } else {
    // Leaves before anything is written, so other events do not cause empty lines.
    return;
  }
  // Compared as text, since == on two char pointers would compare addresses. The surroundings are
  // written once, with the raw line; the converted line needs only its new coordinates.
  if (std::string_view{stage} == "raw") {
    trace_pointer_state(runtime);
    trace_window(runtime.sdl.window);
    trace_renderer(runtime.sdl.renderer);
  }
  std::cerr << '\n';
}

void trace_match_hover(Runtime& runtime, f32 x, f32 y) {
  if (!runtime.options.trace_input) return;
  // An index into the side column's page, or empty when the pointer is over none of its gadgets.
  const auto hovered = hud_page(runtime).hovered;
  std::cerr << "input match pointer x=" << x << " y=" << y << " hud=" << (hovered ? std::to_string(*hovered) : "none")
            << '\n';
}

void trace_match_press(Runtime& runtime, u8 button) {
  if (!runtime.options.trace_input) return;
  const auto pressed = hud_page(runtime).pressed;
  // Worded like the press line of the front end's pointer, so both can be searched for in the same
  // way; -1 stands for no gadget.
  std::cerr << "input down button=" << unsigned{button} << " selected=" << (pressed ? std::to_string(*pressed) : "-1")
            << '\n';
}

void trace_match_release(Runtime& runtime, f32 x, f32 y, bool click) {
  if (!runtime.options.trace_input) return;
  std::cerr << "input match " << (click ? "left click" : "drag") << " release x=" << x << " y=" << y;
  // A click is placed by the match's game tick and needs a match; a drag is measured in frontend
  // ticks since the left press. Pressed at 100 and released at 130, it gives held_ticks=30. The
  // press tick must still be that of this drag.
  if (click) {
    std::cerr << " tick=" << runtime.match->world.game_tick << '\n';
  } else {
    std::cerr << " held_ticks=" << frontend_tick(runtime) - pointer_state(runtime).left.press_tick << '\n';
  }
}

// Prints the state as it is at the call, so it belongs after the click has been worked on. The
// command is numbered as in traced_command.
void trace_match_click(Runtime& runtime) {
  if (!runtime.options.trace_input || !runtime.match) return;
  const PointerState& state = pointer_state(runtime);
  std::cerr << "input match click result hovered=" << state.cursor_unit << " selected=" << state.primary_unit
            << " command=" << traced_command(runtime) << '\n';
}

}  // namespace zq::app
