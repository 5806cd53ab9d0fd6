/*
 * Tracks which gadget of the open layout the keys operate, as an index in which 0 is the root
 * panel and so never a focus. frontend_focus checks the stored index against the layout each time
 * it is asked, move_frontend_focus searches on from that answer and stores the result, and
 * frontend_panel_focus does the search without touching the runtime. On screens whose focus has a
 * name, the stored name goes before the index.
 */
#include "app/screens/frontend/widgets/focus.h"

#include <SDL3/SDL.h>

#include <algorithm>

#include "app/core/runtime/runtime.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "base/ascii.h"
#include "ui/dialogs/dialog-stack.h"

namespace zq::app {
namespace {

// Their layouts change under the player's hands, so their focus has a name.
bool focus_has_name(Screen screen) { return screen == Screen::new_campaign || screen == Screen::any_mission; }

// Starts at 1 to pass over the root panel.
i32 find_gadget(const ui::gui_layout::Layout& layout, std::string_view name) {
  for (std::size_t i = 1; i < layout.size(); ++i) {
    if (base::same_letters(layout[i].common.name, name)) return static_cast<i32>(i);
  }
  return FrontendView::none;
}

// What the layout itself wants to have the focus.
i32 default_focus(const ui::gui_layout::Layout& layout) {
  // Answers 0 when the layout names no default, but -1 when the name it gives is not found.
  const auto* panel = std::get_if<ui::gui_layout::PanelFields>(&layout.front().fields);
  return panel && !panel->defaultfocus.empty() ? find_gadget(layout, panel->defaultfocus) : 0;
}

}  // namespace

bool frame_owned_by_package(Runtime& runtime) {
  // Relies on the order of the enum: whatever comes after briefing counts as an extension's
  // screen, so a new built-in screen has to stand before it.
  if (runtime.state.screen > Screen::briefing) return true;  // an extension's screen draws all of itself
  return runtime.state.screen == Screen::main_menu &&
         frontend_session(runtime).state.state == ui::frontend_state::at::package;
}

bool frontend_has_keyboard(Runtime& runtime) {
  const Screen screen = runtime.state.screen;
  return !ui::frontend_dialogs::dialog_top() && screen != Screen::loading && screen != Screen::match &&
         !frame_owned_by_package(runtime) && !frontend_view(runtime).resources.layout.empty();
}

i32 frontend_focus(Runtime& runtime) {
  const FrontendView& view = frontend_view(runtime);
  const auto& layout = view.resources.layout;
  // Once a name is stored the index is not consulted; a gadget that has left the layout means no
  // focus.
  if (focus_has_name(runtime.state.screen) && !view.focused_list.empty()) return find_gadget(layout, view.focused_list);
  const auto index = static_cast<std::size_t>(view.focus_index);
  // The test for at least 1 comes first, because a negative index turns into a huge one in the
  // cast.
  const bool valid = view.focus_index >= 1 && index < layout.size() && layout[index].common.active;
  return valid ? view.focus_index : FrontendView::none;
}

void move_frontend_focus(Runtime& runtime, ui::gui_input::FocusDirection direction) {
  FrontendView& view = frontend_view(runtime);
  const auto& layout = view.resources.layout;
  // No focus is raised from -1 to 0, so the search runs from the root in the wanted direction; -1
  // would pick the layout's default instead.
  view.focus_index = frontend_panel_focus(layout, std::max(frontend_focus(runtime), 0), direction);
  if (focus_has_name(runtime.state.screen) && view.focus_index >= 1) {
    view.focused_list = layout[static_cast<std::size_t>(view.focus_index)].common.name;
  }
}

i32 frontend_panel_focus(const ui::gui_layout::Layout& layout, i32 start, ui::gui_input::FocusDirection direction) {
  if (layout.empty()) return FrontendView::none;
  if (start < 0) {
    start = std::max(default_focus(layout), 0);
    // The default is the answer if it can take the focus, otherwise merely the place where the
    // search begins.
    if (ui::gui_input::takes_focus(layout[static_cast<std::size_t>(start)])) return start;
  }
  const i32 focus = ui::gui_input::nearest_focus(layout, start, direction);
  return focus >= 1 ? focus : FrontendView::none;
}

}  // namespace zq::app
