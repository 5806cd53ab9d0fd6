/*
 * Fills the front end's list of multiplayer maps and turns clicks, steps and row numbers into a
 * previewed map. The ways to choose a row all end in `try_row`, which stores the row in the
 * session, runs the preview and puts the old row back if the map can't be read. The
 * `FrontendHosts` methods further down are the calls by which the front end's own logic picks a
 * map list, makes sure that a usable map is selected and keeps its list handles. Both halves share
 * the `FrontendSession` and the runtime's selected map.
 */
#include "app/screens/frontend/maps/map-list-host.h"

#include <algorithm>
#include <stdexcept>
#include <utility>

#include "app/core/runtime/runtime.h"
#include "app/match/view/pointer/game-cursors.h"
#include "app/screens/frontend/frontend-hosts.h"
#include "app/screens/frontend/frontend-services.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/maps/selected-map.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/pictures/screen-composition.h"
#include "app/screens/frontend/screen-loading.h"
#include "app/screens/frontend/widgets/menu-widget-host.h"
#include "app/screens/frontend/widgets/scroll-bindings.h"
#include "assets/store/asset-store.h"
#include "data/campaigns/map-list.h"

namespace zq::app {
namespace {

using front::initialization::MapListHandle;

constexpr char map_names[] = "MAPNAMES";
constexpr i32 canvas_height = 480, message_width = 480;

// An item height given by the gadget wins if it is positive; otherwise a row is one pixel higher
// than a line of the font, so 14 becomes 15. The hit test and the count of visible rows both
// divide by this.
i32 row_height(const FrontendView& view, const ui::gui_layout::Gadget& list) {
  const auto* fields = std::get_if<ui::gui_layout::ListBoxFields>(&list.fields);
  if (fields && fields->itemheight > 0) return fields->itemheight;
  return formats::fnt::line_height(view.resources.font) + 1;
}

// One damaged map must not keep the program from starting.
bool can_select(FrontendHosts& hosts, const std::string& map) {
  // Gives false both for a map that is refused and for one that throws, so a search can simply go
  // on to the next.
  try {
    return hosts.select_map(map);
  } catch (const std::runtime_error&) {
    return false;
  }
}

// Shows one of the rows. What is wrong with its map is answered, and the row before stays selected.
std::string try_row(Runtime& runtime, i64 row) {
  FrontendSession& session = frontend_session(runtime);
  // A row outside the list gives the empty answer, which callers take for success, so no message
  // appears.
  if (row < 0 || static_cast<std::size_t>(row) >= session.modal_maps.size()) return {};
  // The new row is stored before the preview, because `selected_map_index` answers the map
  // selection from this field.
  const i16 before = std::exchange(session.modal_row, static_cast<i16>(row));
  select_frontend_list_row(runtime, map_names, static_cast<std::size_t>(row));
  std::string problem;
  try {
    preview_selection(session.map_modal, frontend_hosts(runtime));
  } catch (const std::runtime_error& error) {  // one damaged map among many
    problem = session.modal_rows[static_cast<std::size_t>(row)] + ": " + error.what();
    session.modal_row = before;
    // Without an earlier row `before` is negative. The session keeps that value, while the list
    // highlights row 0.
    select_frontend_list_row(runtime, map_names, static_cast<std::size_t>(std::max<i32>(before, 0)));
  }
  rebuild_surface(runtime);
  return problem;
}

}  // namespace

// Appends to the session's list, so whoever wants a new list must clear the old one first, as
// `select_map_index` does. Only the name of the first map is set here; its files are read by a
// later `select_map`. If nothing is found, the selected name stays as it was.
void discover_first_map(Runtime& runtime) {
  data::campaign::MapList list;
  data::campaign::MapScanHost host;
  host.user = &runtime;
  host.progress = [](void* user, i32 cursor) { select_game_cursor(*static_cast<Runtime*>(user), cursor); };
  FrontendSession& session = frontend_session(runtime);
  const auto files = data::campaign::campaign_asset_files(runtime.assets);
  auto found = data::campaign::map_build_multiplayer_list(list, files, host, false);
  session.skirmish_maps.insert(session.skirmish_maps.end(), found.begin(), found.end());
  if (!session.skirmish_maps.empty()) selected_map(runtime).name = session.skirmish_maps.front();
}

// The sizes themselves are dropped: what counts is whether asking for one throws. The first error
// ends the loop and its text is the answer.
std::string unreadable_map(AssetStore& assets) {
  try {
    for (const std::string& file : assets.list_effective("maps", ".ota")) assets.file_size(file);
  } catch (const std::exception& error) {
    return error.what();
  }
  return {};
}

// A list with a scroll position of its own gives the answer. Otherwise the rows are placed so that
// the selected one is the last in view: with 10 visible rows, row 9 gives 0 and row 12 gives 3.
std::size_t map_first_visible(Runtime& runtime) {
  if (const auto first = frontend_list_first(runtime, map_names)) return *first;
  const i32 row = std::max<i32>(frontend_session(runtime).modal_row, 0);
  const ui::gui_layout::Gadget* list = widget(runtime, map_names);
  // At least one row counts as visible, also when the gadget is missing or lower than a single
  // row.
  const i32 visible = list ? std::max(list->common.height / row_height(frontend_view(runtime), *list), 1) : 1;
  return static_cast<std::size_t>(row < visible ? 0 : row + 1 - visible);
}

void preview_map_index(Runtime& runtime, i64 row) {
  if (const std::string problem = try_row(runtime, row); !problem.empty()) {
    show_frontend_message(runtime, problem, message_width);
  }
}

void step_map_row(Runtime& runtime, i32 step) {
  const FrontendSession& session = frontend_session(runtime);
  const i32 end = static_cast<i32>(session.modal_maps.size());
  std::string first_problem;
  // The loop counts with its own `row`, since `try_row` sets `modal_row` back after each damaged
  // map. From row 4 with step 1, a damaged row 5 leads on to row 6, and the message about row 5 is
  // still shown at the end.
  for (i32 row = session.modal_row + step; row >= 0 && row < end; row += step) {
    const std::string problem = try_row(runtime, row);
    if (first_problem.empty()) first_problem = problem;
    // A step of 0 tries the current row once; without this test a damaged map would be tried
    // forever.
    if (problem.empty() || !step) break;
  }
  if (!first_problem.empty()) show_frontend_message(runtime, first_problem, message_width);
}

void select_map_row_at(Runtime& runtime, f32 y) {
  const ui::gui_layout::Gadget* list = widget(runtime, map_names);
  if (!list) return;
  // A list that is bound to a scroll bar finds the row itself. Where it finds none, the click does
  // nothing.
  if (frontend_list_first(runtime, map_names)) {
    if (const auto row = frontend_list_row_at(runtime, map_names, y))
      preview_map_index(runtime, static_cast<i64>(*row));
    return;
  }
  const FrontendView& view = frontend_view(runtime);
  // The panel stands in the middle of the 480 rows of the frame, so one that is 400 high begins at
  // 40.
  const i32 panel_top = (canvas_height - view.resources.layout.front().common.height) / 2;
  const i32 below = trunc_i32(y) - panel_top - list->common.ypos;
  // The first row begins two pixels below the list's upper edge. With the panel at 40, the list at
  // 60 in it and rows of 15, y = 135 gives 35, and (35 - 2) / 15 is the third visible row. Rows
  // past the end are left to `try_row`.
  if (below < 2) return;
  preview_map_index(runtime, static_cast<i64>(map_first_visible(runtime)) + (below - 2) / row_height(view, *list));
}

void close_map_modal(Runtime& runtime) {
  FrontendSession& session = frontend_session(runtime);
  if (!session.map_modal.active) return;
  FrontendHosts& hosts = frontend_hosts(runtime);
  // Leaves the map selection by sending it the event of its left button, under the handle that
  // `load_modal` gave out. Only then is the skirmish screen set up again.
  handle_event(session.map_modal, session.skirmish, {front::MenuHandle{1}, front::main_menu::menu_left}, hosts);
  setup(session.state, session.skirmish, session.preferences, session.skirmish_ui, hosts);
}

void FrontendHosts::select_map_list(front::State&, i32 list) { select_map_list(list); }
void FrontendHosts::select_map_list(i32 list) {
  front::initialization::select_map_list(frontend_session(runtime).map_list, list, *this);
}

void FrontendHosts::select_map_index(i32 index) {
  FrontendSession& session = frontend_session(runtime);
  // Coming back to list 0 from another one forgets both the maps and the selected name, so that
  // the maps are searched for anew below.
  if (index == 0 && session.map_index != 0) {
    session.skirmish_maps.clear();
    selected_map(runtime).name.clear();
  }
  if (session.skirmish_maps.empty()) discover_first_map(runtime);
  session.map_index = index;
  // A copy, because a successful `select_map` writes to the selected map's name while the search
  // still compares with it.
  const std::string name = selected_map(runtime).name;
  // If no map was found at all, the name is empty and this returns without an error.
  if (name.empty() || can_select(*this, name)) return;
  // The search also does the selecting: it stops at the first map that can be read, and that one
  // stays selected. The name that has just failed is left out.
  const bool found = std::ranges::any_of(
      session.skirmish_maps, [&](const std::string& other) { return other != name && can_select(*this, other); });
  if (!found) throw std::runtime_error("first eligible skirmish map cannot be selected");
}
std::string FrontendHosts::selected_map_name() { return selected_map(runtime).name; }

// An unknown or released handle gives -1.
i32 FrontendHosts::selector(MapListHandle handle) {
  const auto& selectors = frontend_session(runtime).map_list_selectors;
  const auto found = selectors.find(handle);
  return found == selectors.end() ? -1 : found->second;
}
// Nothing to do here, as the handle's entry goes in `release`.
void FrontendHosts::destroy(MapListHandle) {}
void FrontendHosts::release(MapListHandle handle) { frontend_session(runtime).map_list_selectors.erase(handle); }
// Handles count upwards and aren't used again within a session. The handle has no entry until
// `construct` stores its selector.
MapListHandle FrontendHosts::allocate() { return MapListHandle{++frontend_session(runtime).last_map_list}; }
MapListHandle FrontendHosts::construct(MapListHandle handle, i32 selector) {
  frontend_session(runtime).map_list_selectors[handle] = selector;
  return handle;
}

}  // namespace zq::app
