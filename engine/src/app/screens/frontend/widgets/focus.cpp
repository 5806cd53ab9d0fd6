#include "app/screens/frontend/widgets/focus.h"

#include <SDL3/SDL.h>

#include <algorithm>

#include "app/controls/pad/pad-devices.h"
#include "app/core/runtime/runtime.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/widgets/menu-widget-host.h"
#include "app/screens/settings/menu-host.h"
#include "base/ascii.h"
#include "ui/dialogs/dialog-stack.h"

namespace zq::app {
namespace {

// Their layouts change under the player's hands, so their focus has a name.
bool focus_has_name(Screen screen) { return screen == Screen::new_campaign || screen == Screen::any_mission; }

i32 find_gadget(const ui::gui_layout::Layout& layout, std::string_view name) {
  for (std::size_t i = 1; i < layout.size(); ++i) {
    if (base::same_letters(layout[i].common.name, name)) return static_cast<i32>(i);
  }
  return FrontendView::none;
}

// What the layout itself wants to have the focus.
i32 default_focus(const ui::gui_layout::Layout& layout) {
  const auto* panel = std::get_if<ui::gui_layout::PanelFields>(&layout.front().fields);
  return panel && !panel->defaultfocus.empty() ? find_gadget(layout, panel->defaultfocus) : 0;
}

// On a mere surface, such as a briefing's planet, keys could do nothing and the frame would be lost; only the
// skirmish's setup has some to choose from. The button of the settings is none of the layout, but the keys reach it as
// one after the last.
ui::gui_layout::Layout layout_for_keys(Runtime& runtime, bool from_a_gadget) {
  ui::gui_layout::Layout layout = frontend_view(runtime).resources.layout;
  for (auto& gadget : layout) {
    if (gadget.common.id == ui::gui_layout::kinds::hot_surface && runtime.state.screen != Screen::skirmish)
      gadget.common.active = 0;
  }
  if (!from_a_gadget) return layout;
  const auto place = settings_menu_button(runtime);
  if (place.width <= 0) return layout;
  ui::gui_layout::Gadget& button = layout.emplace_back();
  button.common.id = ui::gui_layout::kinds::button;
  button.common.active = 1;
  button.common.xpos = static_cast<i16>(place.x);
  button.common.ypos = static_cast<i16>(place.y);
  button.fields = ui::gui_layout::ButtonFields{};
  return layout;
}

// Who steps down past the last row means to take it: the way back comes after what does that.
i32 below_list(const ui::gui_layout::Layout& layout, i32 from, i32 found) {
  const auto leads_back = [&](i32 gadget) {
    const std::string_view name = layout[static_cast<std::size_t>(gadget)].common.name;
    return base::same_letters(name, "PrevMenu") || base::same_letters(name, "CANCEL");
  };
  if (from <= 0 || from >= std::ssize(layout) || found <= 0 || found >= std::ssize(layout) || !leads_back(found) ||
      layout[static_cast<std::size_t>(from)].common.id != ui::gui_layout::kinds::list_box)
    return found;
  for (const char* name : {"LOAD", "Start"}) {
    const i32 takes = find_gadget(layout, name);
    if (takes > 0 && layout[static_cast<std::size_t>(takes)].common.active) return takes;
  }
  return found;
}

}  // namespace

bool frame_owned_by_package(Runtime& runtime) {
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
  if (focus_has_name(runtime.state.screen) && !view.focused_list.empty()) return find_gadget(layout, view.focused_list);
  const auto index = static_cast<std::size_t>(view.focus_index);
  const bool valid = view.focus_index >= 1 && index < layout.size() && layout[index].common.active;
  return valid ? view.focus_index : FrontendView::none;
}

std::optional<std::size_t> explained_gadget(Runtime& runtime) {
  const i32 framed = pad_left_pointer(runtime) ? frontend_focus(runtime) : FrontendView::none;
  return framed > 0 ? static_cast<std::size_t>(framed) : frontend_view(runtime).hovered_gadget;
}

bool settings_button_focused(Runtime& runtime) {
  const FrontendView& view = frontend_view(runtime);
  return view.focus_index == std::ssize(view.resources.layout) && settings_menu_button(runtime).width > 0;
}

void move_frontend_focus(Runtime& runtime, ui::gui_input::FocusDirection direction) {
  FrontendView& view = frontend_view(runtime);
  const auto& layout = view.resources.layout;
  const i32 from = settings_button_focused(runtime) ? view.focus_index : std::max(frontend_focus(runtime), 0);
  view.focus_index = frontend_panel_focus(layout_for_keys(runtime, from > 0), from, direction);
  if (direction == ui::gui_input::FocusDirection::down) view.focus_index = below_list(layout, from, view.focus_index);
  view.focus_moved = true;
  if (focus_has_name(runtime.state.screen) && view.focus_index >= 1) {
    view.focused_list = layout[static_cast<std::size_t>(view.focus_index)].common.name;
  }
  refresh_help_text(runtime);
}

std::string keep_focus_for_return(Runtime& runtime, Screen next) {
  FrontendView& view = frontend_view(runtime);
  const auto& layout = view.resources.layout;
  const i32 used = view.selected_gadget > 0 ? view.selected_gadget : frontend_focus(runtime);
  const std::string focus =
      used > 0 && used < std::ssize(layout) ? layout[static_cast<std::size_t>(used)].common.name : "";
  if (next == runtime.state.screen) return focus;
  const auto passed = std::ranges::find(view.way, next, &FrontendView::Passed::screen);
  if (passed == view.way.end()) {
    view.way.push_back({runtime.state.screen, focus});
    return {};
  }
  const std::string then = passed->focus;
  view.way.erase(passed, view.way.end());
  return then;
}

void focus_on_entering(Runtime& runtime, std::string_view gadget) {
  FrontendView& view = frontend_view(runtime);
  const auto& layout = view.resources.layout;
  // Keys begin where the layout says.
  view.focus_index = gadget.empty() || !pad_used(runtime) ? FrontendView::none : find_gadget(layout, gadget);
  if (frontend_focus(runtime) < 0)
    view.focus_index =
        frontend_panel_focus(layout_for_keys(runtime, false), FrontendView::none, ui::gui_input::FocusDirection::next);
}

i32 frontend_panel_focus(const ui::gui_layout::Layout& layout, i32 start, ui::gui_input::FocusDirection direction) {
  if (layout.empty()) return FrontendView::none;
  if (start < 0) {
    start = default_focus(layout);
    if (start > 0) return start;
    start = 0;
  }
  const i32 focus = ui::gui_input::nearest_focus(layout, start, direction);
  return focus >= 1 ? focus : FrontendView::none;
}

}  // namespace zq::app
