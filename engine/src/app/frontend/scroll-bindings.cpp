/*
 * Answers as for lists without scroll bars: no first row, no row at a height and no pointer event
 * taken. The calls without a result leave the runtime as it was.
 */
#include "app/frontend/scroll-bindings.h"

namespace zq::app {

void bind_frontend_scrolls(Runtime&, std::string_view, std::string_view) {}
void fill_frontend_list(Runtime&, std::string_view, std::size_t) {}
void select_frontend_list_row(Runtime&, std::string_view, std::size_t) {}
std::optional<std::size_t> frontend_list_first(Runtime&, std::string_view) { return std::nullopt; }
std::optional<std::size_t> frontend_list_row_at(Runtime&, std::string_view, f32) { return std::nullopt; }
bool route_scroll_pointer(Runtime&, const SDL_Event&, f32, f32) { return false; }
void tick_scroll_bars(Runtime&) {}

}  // namespace zq::app
