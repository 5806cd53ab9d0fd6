/*
 * Drives the scroll bars and lists of the open front-end screen with pointer events, as a player
 * would. Bars and lists are looked up by gadget name on each call, and their layout coordinates
 * pass through scroll_canvas_point before they are sent as events or compared with a frame. Drags
 * and arrow clicks aim where the bar says its parts are, so knob_drawn tests separately that the
 * pixels agree with it.
 */
#include "checks/front-end/check-scrolling.h"

#include <SDL3/SDL.h>

#include <algorithm>

#include "app/core/painting/sprite-files.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/pictures/panel-placement.h"
#include "app/screens/frontend/widgets/menu-widget-host.h"
#include "app/screens/frontend/widgets/scroll-bindings.h"

namespace zq::app {

using ui::gui_input::ScrollBar;

// Refreshes the bindings first, so that the bar matches the layout as it now stands. The result
// refers to the element in the scroll state, not to a copy, so it follows later movement.
const ScrollBar& check_scroll_bar(Runtime& runtime, const std::string& name) {
  const auto& layout = frontend_view(runtime).resources.layout;
  if (auto* scrolls = frontend_scrolls(runtime)) {
    refresh_layout_scrolls(*scrolls, layout);
    for (const auto& bound : scrolls->bars) {
      if (layout[bound.gadget].common.name == name) return bound.bar;
    }
  }
  throw std::runtime_error("scroll bar check: " + name + " is not a bound scroll bar");
}

MapPoint scroll_canvas_point(Runtime& runtime, i32 x, i32 y) {
  const auto origin = panel_origin(runtime);
  return {x + origin.x, y + origin.y};
}

void drag_check_knob(Runtime& runtime, const std::string& name, i32 distance) {
  const ScrollBar& bar = check_scroll_bar(runtime, name);
  const Rect32 knob = scroll_knob_rect(bar);
  const MapPoint from = scroll_canvas_point(runtime, (knob.left + knob.right) / 2, (knob.top + knob.bottom) / 2);
  const MapPoint to = bar.horizontal() ? MapPoint{from.x + distance, from.y} : MapPoint{from.x, from.y + distance};
  send_check_pointer(runtime, SDL_EVENT_MOUSE_MOTION, from);
  send_check_pointer(runtime, SDL_EVENT_MOUSE_BUTTON_DOWN, from, SDL_BUTTON_LEFT);
  send_check_pointer(runtime, SDL_EVENT_MOUSE_MOTION, to);
  // The bars tick while the button is still down, so that the drag is taken up before the release
  // ends it.
  tick_scroll_bars(runtime);
  send_check_pointer(runtime, SDL_EVENT_MOUSE_BUTTON_UP, to, SDL_BUTTON_LEFT);
}

void click_check_arrow(Runtime& runtime, const std::string& name, bool forward) {
  const ScrollBar& bar = check_scroll_bar(runtime, name);
  const auto arrow = forward ? bar.forward : bar.back;
  click_check_point(runtime, scroll_canvas_point(runtime, arrow.x + arrow.width / 2, arrow.y + arrow.height / 2));
}

const ui::gui_input::ScrollList* bound_list(Runtime& runtime, const std::string& name) {
  const auto* gadget = widget(runtime, name);
  auto* scrolls = frontend_scrolls(runtime);
  if (!gadget || !scrolls) return nullptr;
  // Lists are found by their gadget's index, which is the widget's distance from the start of the
  // layout. That needs widget() to point into this same layout.
  return find_layout_list(*scrolls, static_cast<std::size_t>(gadget - frontend_view(runtime).resources.layout.data()));
}

i32 list_line_height(Runtime& runtime) { return frontend_view(runtime).scrolls.line; }

MapPoint list_row_point(Runtime& runtime, const std::string& name, i32 row) {
  const auto* list = bound_list(runtime, name);
  if (!list) throw std::runtime_error("scroll bar check: " + name + " is not a bound list");
  const i32 pitch = scroll_list_pitch(*list, list_line_height(runtime));
  const auto& common = widget(runtime, name)->common;
  // Rows count from the start of the list: with top 2 and a pitch of 16, row 3 lies 16 + 8 + 2 =
  // 26 below ypos. Nothing here stops a row that is scrolled out of sight.
  return scroll_canvas_point(runtime, common.xpos + common.width / 2,
                             common.ypos + (row - list->top) * pitch + pitch / 2 + 2);
}

bool knob_drawn(Runtime& runtime, const present::world_renderer::Surface& frame, const ScrollBar& bar) {
  const auto& screen = frontend_view(runtime).resources;
  const auto* sliders = gaf_sequence(screen.shared_sprites, "SLIDERS");
  const auto *knob = formats::gaf::frame_at(sliders, bar.frame_base + 3),
             *end = formats::gaf::frame_at(sliders, bar.frame_base + 2);
  if (!knob || !end) return false;
  const auto picture = formats::gaf::render_normal(*knob);
  if (!picture) return false;
  const auto& track = bar.track;
  // A track narrower than it is high is upright. Across the track the knob is centred on the end
  // piece; along it, it starts 3 pixels past knob_pos, and a lying knob also keeps 3 pixels from
  // the right end.
  const MapPoint at =
      track.width < track.height
          ? scroll_canvas_point(runtime, track.x + end->width / 2 - knob->width / 2, track.y + bar.knob_pos + 3)
          : scroll_canvas_point(runtime, std::min(track.x + track.width - knob->width - 3, track.x + bar.knob_pos + 3),
                                track.y + end->height / 2 - knob->height / 2);
  bool seen = false;
  for (std::size_t i = 0; i < picture.value->pixels.size(); ++i) {
    if (!picture.value->mask[i]) continue;
    // A negative coordinate becomes a huge u32, so the one comparison with the frame's size
    // catches points off any edge.
    const auto x = static_cast<u32>(at.x + static_cast<i32>(i % knob->width)),
               y = static_cast<u32>(at.y + static_cast<i32>(i / knob->width));
    // Palette entries are four bytes apart and frame pixels three, so only the first three bytes
    // of an entry are compared.
    const u8* colour = &screen_palette(screen)[picture.value->pixels[i] * std::size_t{4}];
    if (x >= frame.width || y >= frame.height ||
        !std::equal(colour, colour + 3, &frame.pixels[(std::size_t{y} * frame.width + x) * 3]))
      return false;
    seen = true;
  }
  // A knob without one opaque pixel proves nothing and counts as not drawn.
  return seen;
}

}  // namespace zq::app
