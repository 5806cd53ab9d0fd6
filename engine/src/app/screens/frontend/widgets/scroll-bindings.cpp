/*
 * Ties the scroll bars and lists of the open layout to the screen that shows them. The view's
 * `scrolls` and `bound_gadgets` are the shared state: binding fills both, and the functions below
 * reach them through frontend_scrolls(), which answers null until a binding fits the layout. Lists
 * are looked up by name again at each call, so no gadget index outlives a change of layout.
 * Pointer events are turned into panel coordinates, handed to the bars, and a bar that moved is
 * passed on to the options screens.
 */
#include "app/screens/frontend/widgets/scroll-bindings.h"

#include <SDL3/SDL.h>

#include <algorithm>

#include "app/core/runtime/runtime.h"
#include "app/screens/frontend/options-screens.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/pictures/panel-placement.h"
#include "ui/frontend-renderer/layout-scrolls.h"

namespace zq::app {
namespace {

using present::world_renderer::ScreenPoint;
using ui::frontend_renderer::LayoutScrolls;

// Keeps a row within what an i16 selection can hold: row 40000 is selected as 32767.
constexpr i32 most_rows = 32'767;

ScreenPoint panel_point(Runtime& runtime, f32 x, f32 y) {
  // Truncation would turn 339.99997 into 339, one pixel off; with 1/64 added it is 340.0156 and
  // becomes 340.
  constexpr f32 lost = 1.0f / 64;  // at most, on the way from the window: 340 arrives as 339.99997
  const ScreenPoint origin = panel_origin(runtime);
  return {trunc_i32(x - static_cast<f32>(origin.x) + lost), trunc_i32(y - static_cast<f32>(origin.y) + lost)};
}

// Lists follow their bars by themselves; the sliders of the options have values to change.
void scroll_bar_changed(Runtime& runtime, i32 gadget) {
  // A negative gadget means that no bar changed its value, so the cast below gets an index that
  // fits.
  if (gadget >= 0 && is_options_screen(runtime.state.screen))
    options_bar_moved(runtime, static_cast<std::size_t>(gadget));
}

// The list's gadget; 0 when there is no such list.
std::size_t find_list(Runtime& runtime, std::string_view name) {
  FrontendView& view = frontend_view(runtime);
  LayoutScrolls* scrolls = frontend_scrolls(runtime);
  const auto& layout = view.resources.layout;
  // Gadget 0 is left out, which frees 0 to mean "no such list".
  for (std::size_t i = 1; scrolls && i < layout.size(); ++i) {
    // The first gadget of that name decides: when it is no list, later ones of the same name
    // aren't tried.
    if (layout[i].common.name == name) return find_layout_list(*scrolls, i) ? i : 0;
  }
  return 0;
}

}  // namespace

LayoutScrolls* frontend_scrolls(Runtime& runtime) {
  FrontendView& view = frontend_view(runtime);
  const auto& layout = view.resources.layout;
  // A layout that was changed since may have other gadgets in the places that are bound.
  const bool valid = view.bound_gadgets && view.bound_gadgets == layout.size();
  // An empty layout binds 0 gadgets and so counts as unbound.
  return valid ? &view.scrolls : nullptr;
}

void bind_frontend_scrolls(Runtime& runtime, std::string_view layout, std::string_view sprites) {
  FrontendView& view = frontend_view(runtime);
  ui::frontend_renderer::ScreenResources& screen = view.resources;
  // Remembers whether the layout's own sprites hold the scroll art; if not, null is passed for
  // them and the shared sprites remain.
  view.own_scroll_art = ui::frontend_renderer::gaf_named_after(layout, sprites);
  const auto art =
      ui::frontend_renderer::scroll_art(view.own_scroll_art ? &screen.sprites : nullptr, screen.shared_sprites);
  view.scrolls =
      ui::frontend_renderer::bind_layout_scrolls(screen.layout, art, formats::fnt::line_height(screen.font), 1);
  // Belongs after every binding: without the new count, frontend_scrolls() would go on judging by
  // the former layout.
  view.bound_gadgets = screen.layout.size();
}

void fill_frontend_list(Runtime& runtime, std::string_view list, std::size_t rows) {
  // A gadget that isn't 0 also proves that the binding is valid, so the view's scrolls can be used
  // directly here and in the functions below.
  if (const std::size_t gadget = find_list(runtime, list)) {
    fill_layout_list(frontend_view(runtime).scrolls, frontend_view(runtime).resources.layout, gadget, rows);
  }
}

void select_frontend_list_row(Runtime& runtime, std::string_view list, std::size_t row) {
  if (const std::size_t gadget = find_list(runtime, list)) {
    select_layout_list_row(frontend_view(runtime).scrolls, frontend_view(runtime).resources.layout, gadget,
                           static_cast<i32>(std::min<std::size_t>(row, most_rows)));
  }
}

std::optional<std::size_t> step_frontend_list_row(Runtime& runtime, std::string_view list, bool down) {
  const std::size_t gadget = find_list(runtime, list);
  if (!gadget) return std::nullopt;
  FrontendView& view = frontend_view(runtime);
  step_layout_list_row(view.scrolls, view.resources.layout, gadget, down);
  // find_list() has already found this list, so the pointer isn't null. A negative selection means
  // that no row is selected.
  const i16 selected = find_layout_list(view.scrolls, gadget)->selected;
  return selected >= 0 ? std::optional<std::size_t>{selected} : std::nullopt;
}

std::optional<std::size_t> frontend_list_first(Runtime& runtime, std::string_view list) {
  const std::size_t gadget = find_list(runtime, list);
  if (!gadget) return std::nullopt;
  // A negative top is answered as row 0, as the cast to an unsigned type would make a huge row of
  // it.
  return static_cast<std::size_t>(std::max<i32>(find_layout_list(frontend_view(runtime).scrolls, gadget)->top, 0));
}

std::optional<std::size_t> frontend_list_row_at(Runtime& runtime, std::string_view list, f32 y) {
  const std::size_t gadget = find_list(runtime, list);
  if (!gadget) return std::nullopt;
  LayoutScrolls& scrolls = frontend_view(runtime).scrolls;
  // Only the height matters for a row, so x is passed as 0.
  const auto row = scroll_list_row_at(*find_layout_list(scrolls, gadget), scrolls.line, panel_point(runtime, 0, y).y);
  return row ? std::optional<std::size_t>{*row} : std::nullopt;
}

bool route_scroll_pointer(Runtime& runtime, const SDL_Event& event, f32 x, f32 y) {
  LayoutScrolls* scrolls = frontend_scrolls(runtime);
  if (!scrolls || scrolls->bars.empty()) return false;
  FrontendView& view = frontend_view(runtime);
  auto& layout = view.resources.layout;
  const ScreenPoint point = panel_point(runtime, x, y);
  if (event.type == SDL_EVENT_MOUSE_MOTION) {
    // A held bar follows the pointer even when it has left the bar; the hold decides that, not the
    // place.
    scroll_move(scrolls->hold, point.x, point.y);
    return false;  // others follow the pointer, too
  }
  // From here on the event is read as a button event, and whatever isn't a press counts as a
  // release. Callers must pass motion and button events only.
  if (event.button.button != SDL_BUTTON_LEFT && event.button.button != SDL_BUTTON_RIGHT) return false;
  // The layout may have changed since the last event, so the bars are brought up to date before
  // they are hit-tested.
  refresh_layout_scrolls(*scrolls, layout);
  const auto answer = event.type == SDL_EVENT_MOUSE_BUTTON_DOWN
                          ? press_layout_scrolls(*scrolls, layout, point.x, point.y, frontend_tick(runtime))
                          : release_layout_scrolls(*scrolls, layout, point.x, point.y);
  if (!answer.taken) return false;
  scroll_bar_changed(runtime, answer.changed);
  // The click belonged to a bar, so no gadget of the layout stays selected.
  view.selected_gadget = FrontendView::none;
  return true;
}

// Asks without changing anything: neither a hold nor a value is touched. False while nothing is
// bound.
bool on_scroll_bar(Runtime& runtime, f32 x, f32 y) {
  const LayoutScrolls* scrolls = frontend_scrolls(runtime);
  const ScreenPoint at = panel_point(runtime, x, y);
  return scrolls && std::ranges::any_of(scrolls->bars, [at](const LayoutScrolls::Bar& bar) {
           return scroll_bar_part(bar.bar, at.x, at.y) != ui::gui_input::ScrollPart::none;
         });
}

void tick_scroll_bars(Runtime& runtime) {
  LayoutScrolls* scrolls = frontend_scrolls(runtime);
  // A holder of -1 means that no bar is held, and then the frame costs nothing more.
  if (!scrolls || scrolls->hold.holder == -1) return;
  auto& layout = frontend_view(runtime).resources.layout;
  refresh_layout_scrolls(*scrolls, layout);
  scroll_bar_changed(runtime, tick_layout_scrolls(*scrolls, layout, frontend_tick(runtime)));
}

}  // namespace zq::app
