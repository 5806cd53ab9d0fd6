/*
 * Shows the saved games as a screen of their own and turns clicks on it into loading or leaving.
 * The list comes from the games that find_saved_games has already put into the save_load state, so
 * that has to run before open_load_screen. The row kept there as `chosen` links the parts: the
 * labels, the map and the load click each look up their game by it. Whether the player came from
 * the end of a campaign is remembered on opening and decides where CANCEL leads.
 */
#include "app/screens/saves/load-screen.h"

#include <exception>

#include "app/core/runtime/runtime.h"
#include "app/match/view/pointer/game-cursors.h"
#include "app/screens/campaign/endgame.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/pictures/panel-placement.h"
#include "app/screens/frontend/pictures/presentation-screens.h"
#include "app/screens/frontend/pictures/screen-composition.h"
#include "app/screens/frontend/screen-loading.h"
#include "app/screens/frontend/widgets/menu-widget-host.h"
#include "app/screens/frontend/widgets/scroll-bindings.h"
#include "app/screens/saves/offered-games.h"
#include "app/screens/saves/save-load-state.h"
#include "app/sound/sounds.h"
#include "present/model/textures/textured-quads.h"
#include "ui/frontend-renderer/colours/panel-shading.h"
#include "ui/frontend-renderer/picture-drawing.h"
#include "ui/screens/screen-registry.h"

namespace zq::app {
namespace {

constexpr char games_list[] = "GAMES";

void choose(Runtime& runtime, std::size_t row) {
  // Stored first, since draw_saved_map and click_load_screen find the game by this row later. With
  // an empty list, row 0 has no game: the labels are then emptied and the campaign and map gadgets
  // switched off.
  runtime.save_load.make().chosen = row;
  const auto* game = offered_game(runtime, static_cast<i64>(row));
  for (const auto& [label, shown] : saved_game_gadgets(game)) {
    if (auto* gadget = widget(runtime, label)) gadget->common.active = shown;
  }
  for (const auto& [label, text] : saved_game_texts(runtime, game)) {
    set_widget_text(runtime, label, text);
  }
}

void hide(Runtime& runtime, const char* name) {
  if (auto* gadget = widget(runtime, name)) gadget->common.active = 0;
}

}  // namespace

bool open_load_screen(Runtime& runtime) {
  const Screen from = runtime.state.screen;
  const bool at_end = from == Screen::campaign_end;
  if ((from != Screen::single_player && !at_end) || !shows_presentations(runtime)) return false;
  runtime.save_load.make().from_end_panel = at_end;
  // Set before either load below, so it holds for a later CANCEL as well as for an immediate
  // return to the end panel.
  if (at_end) runtime.endgame.make().reopen_panel = true;
  try {
    load(runtime, Screen::load_game);
    ui::frontend_renderer::darken_picture(frontend_view(runtime).backdrop);
    if (native_frontend_shown(runtime)) return true;
  } catch (const std::exception& error) {
    runtime.state.status_text = error.what();
  }
  // Reached after an exception and also when the screen loaded but is not shown natively. The
  // screen that the player came from is loaded again, and open_load_dialog takes the false as its
  // cue to open the dialog instead.
  load(runtime, from);
  return false;
}

void enter_load_game(const ScreenContext& context, void*) {
  Runtime& runtime = *context.runtime;
  for (const char* name : hidden_while_loading) hide(runtime, name);
  for (const char* heading : {"TITLE", "LoadGame", "TEXT1", "TEXT2", "TEXT3", "TEXT4", "TEXT5"}) {
    hide(runtime, heading);  // the picture has its own
  }
  select_game_cursor(runtime, normal_cursor);
  SaveLoadState& saves = runtime.save_load.make();
  saves.listed = true;
  saves.titles.clear();
  // Clicks are checked against the number of titles, so the titles must have the order and count
  // of `games`.
  for (const auto& game : saves.games) saves.titles.push_back(game.title);
  fill_frontend_list(runtime, games_list, saves.titles.size());
  select_frontend_list_row(runtime, games_list, 0);
  choose(runtime, 0);
}

// Once the titles are gone, click_saved_game_row ignores every row, while `games` and `chosen`
// stay as they are.
void leave_load_game(const ScreenContext& context, void*) {
  frontend_view(*context.runtime).backdrop = {};
  context.runtime->save_load.make().titles.clear();
}

void click_saved_game_row(Runtime& runtime, f32 y, bool loads) {
  const auto row = frontend_list_row_at(runtime, games_list, y);
  // A click below the last title can still give a row number, which must not become the chosen
  // one.
  if (!row || *row >= runtime.save_load.make().titles.size()) return;
  select_frontend_list_row(runtime, games_list, *row);
  choose(runtime, *row);
  rebuild_surface(runtime);
  // The list's own name stands for a double click, which savegame_on_load_click treats like LOAD.
  // The row has to be chosen before, because the game is looked up by it.
  if (loads) click_load_screen(runtime, games_list);
}

// Works in two steps: the map is stretched onto a surface of the gadget's size, then that surface
// without its last column and row is copied into a frame and drawn at the gadget's place on the
// panel.
void draw_saved_map(Runtime& runtime) {
  const auto* game = offered_game(runtime, static_cast<i64>(runtime.save_load.make().chosen));
  const auto* place = widget(runtime, "RADAR");
  if (!place || !game || game->radar.pixels.empty()) return;
  FrontendView& view = frontend_view(runtime);
  const auto& c = place->common;
  // One is taken off each size below, so a side of 1 would leave nothing to stretch or to draw.
  if (c.width < 2 || c.height < 2 || game->radar.width < 2 || game->radar.height < 2) return;
  Sprite saved;
  saved.width = game->radar.width;
  saved.height = game->radar.height;
  saved.pixels = const_cast<u8*>(game->radar.pixels.data());  // which is only drawn
  // These are last positions, not sizes: a gadget 100 wide gives corners from 0 to 99, and 99
  // columns are copied afterwards.
  const i32 width = c.width - 1, height = c.height - 1, right = saved.width - 1, bottom = saved.height - 1;
  present::SurfaceBuffer stretched = present::create_surface(c.width, c.height);
  const present::PolygonVertex corners[] = {{0, 0}, {width, 0}, {width, height}, {0, height}};
  const present::model::TexturePoint points[] = {{1, 1}, {right, 1}, {right, bottom}, {1, bottom}};
  present::model::texture_quad(&stretched.surface, &saved, corners, points);

  formats::gaf::RenderedFrame map;
  map.width = static_cast<u16>(width);
  map.height = static_cast<u16>(height);
  for (i32 y = 0; y < height; ++y) {
    // Copied row by row, because each row of the surface has at least one pixel more than is
    // wanted.
    const u8* row = stretched.surface.pixels + y * stretched.surface.pitch;
    map.pixels.insert(map.pixels.end(), row, row + width);
  }
  map.mask.assign(map.pixels.size(), 1);
  const auto panel = panel_origin(runtime);
  ui::frontend_renderer::blit_stretched(view.frame, map, panel.x + c.xpos, panel.y + c.ypos, width, height,
                                        screen_palette(view.resources));
}

void click_load_screen(Runtime& runtime, const std::string& gadget) {
  const SaveLoadState& saves = runtime.save_load.make();
  // Copied before the click is handled, so that the way back does not depend on what loading does
  // to the shared state.
  const bool from_end_panel = saves.from_end_panel;
  if (savegame_on_load_click(runtime, gadget, static_cast<i64>(saves.chosen))) {
    // Only CANCEL gets here. After a load the screen tells how it went: still load_game means that
    // the player stays, any other one that the end of the campaign is no longer needed.
    load(runtime, from_end_panel ? Screen::campaign_end : Screen::single_player);
  } else if (runtime.state.screen != Screen::load_game) {
    release_endgame(runtime);
  }
}

}  // namespace zq::app
