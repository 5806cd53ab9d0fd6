// Scroll bars and lists of the front end and of the match's panels.
#pragma once

#include <cstddef>
#include <optional>
#include <string_view>

#include "base/numbers.h"

union SDL_Event;

namespace zq::ui::frontend_renderer {
struct LayoutScrolls;
}

namespace zq::app {

class Runtime;

// Null while the open screen's layout isn't bound as it is now.
ui::frontend_renderer::LayoutScrolls* frontend_scrolls(Runtime&);
// The bars and lists of the open screen's layout. Names are those of the files that it was loaded from.
void bind_frontend_scrolls(Runtime&, std::string_view layout, std::string_view sprites);

// Lists by their names. Nothing happens, and nothing is answered, when there is no such list.
void fill_frontend_list(Runtime&, std::string_view list, std::size_t rows);
void select_frontend_list_row(Runtime&, std::string_view list, std::size_t row);
std::optional<std::size_t> step_frontend_list_row(Runtime&, std::string_view list, bool down);  // selected then
std::optional<std::size_t> frontend_list_first(Runtime&, std::string_view list);                // first visible row
std::optional<std::size_t> frontend_list_row_at(Runtime&, std::string_view list, f32 y);

// True when a bar took the event. `x` and `y` are in the frame's coordinates.
bool route_scroll_pointer(Runtime&, const SDL_Event&, f32 x, f32 y);
bool on_scroll_bar(Runtime&, f32 x, f32 y);  // its arrows are none of the layout's gadgets
void tick_scroll_bars(Runtime&);             // a held arrow goes on

}  // namespace zq::app
