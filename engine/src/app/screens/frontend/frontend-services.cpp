/*
 * Carries out what the front end's states and screens ask for. A request reaches an override of
 * FrontendHosts, which changes the session or the view of the runtime, or calls one of the free
 * functions that other screens use as well. Button questions meet in one check against the gadget
 * selected in the view, and that selection stays until it is cleared. Backgrounds pass through a
 * resource cache that calls back to load, show and release pictures by handle. Steps and queries
 * go to callbacks bound in the screen registry, and messages fall back on a system box when the
 * game's own can't open.
 */
#include "app/screens/frontend/frontend-services.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <cstdio>
#include <exception>
#include <stdexcept>

#include "app/controls/pad/pad-devices.h"
#include "app/controls/touch/touch-state.h"
#include "app/core/options/options.h"
#include "app/core/runtime/runtime-of.h"
#include "app/core/runtime/runtime.h"
#include "app/core/window/host-window.h"
#include "app/core/window/quitting.h"
#include "app/drawing/output/window/renderer-faults.h"
#include "app/match/view/pointer/game-cursors.h"
#include "app/screens/campaign/endgame.h"
#include "app/screens/frontend/frontend-hosts.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/maps/multiplayer-content.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/pictures/panel-placement.h"
#include "app/screens/frontend/screen-loading.h"
#include "app/screens/frontend/screen-packages.h"
#include "app/screens/saves/save-dialogs.h"
#include "app/screens/settings/menu-host.h"
#include "assets/store/asset-store.h"
#include "base/ascii.h"
#include "base/enum-rows.h"
#include "data/campaigns/campaign-files.h"
#include "data/languages.h"
#include "data/mods/mod-profile.h"
#include "formats/decoded.h"
#include "present/text/game-text.h"
#include "ui/dialogs/dialog-input.h"
#include "ui/dialogs/dialog-kinds.h"
#include "ui/gadgets/layout-input.h"
#include "ui/screens/screen-registry.h"

namespace zq::app {

using ui::frontend_dialogs::open_message_box;

namespace {

// Has to equal the path that resolve_resource puts together, since load_document compares the two
// as plain text.
constexpr std::string_view multiplayer_maps = "maps/multiplay.tdf";

// Loads a picture for the cache and returns its handle, which is the slot plus one so that 0 can
// mean no picture. With slots 0 and 2 taken and slot 1 free, the picture goes to slot 1 and the
// handle is 2.
u32 keep_picture(void* user, const char* path, ui::frontend::PaletteBytes& palette) {
  Runtime& runtime = runtime_of(user);
  // Reading and decoding come before the choice of a slot, so an exception here leaves the kept
  // pictures as they were.
  auto image = std::make_unique<Image>(ui::decoded::require(decode_pcx(runtime.assets.read(path).bytes), path));
  // A picture without a palette leaves the caller's palette untouched.
  if (image->palette) palette = *image->palette;
  auto& pictures = frontend_view(runtime).backgrounds;
  // Takes the first free slot, and the list grows only when there is none. Pictures in use never
  // move to another slot, so their handles stay valid.
  std::size_t slot = 0;
  while (slot < pictures.size() && pictures[slot]) ++slot;
  if (slot == pictures.size()) pictures.emplace_back();
  pictures[slot] = std::move(image);
  return static_cast<u32>(slot + 1);
}

// Empties the slot but does not erase it, because erasing would shift the later pictures and make
// their handles wrong. After handle 2 of three is released, handle 3 still finds index 2. Handle 0
// and handles past the end are ignored.
void release_picture(void* user, u32 handle) {
  auto& pictures = frontend_view(runtime_of(user)).backgrounds;
  if (handle && handle <= pictures.size()) pictures[handle - 1].reset();
}

// Copies the picture into the view, so releasing the handle later does not take away what is
// shown. Handle 0, an emptied slot or a handle past the end gives an empty image, which clears the
// background.
void show_picture(void* user, u32 handle) {
  FrontendView& view = frontend_view(runtime_of(user));
  const Image* image = handle && handle <= view.backgrounds.size() ? view.backgrounds[handle - 1].get() : nullptr;
  view.resources.background = image ? *image : Image{};
}

// Is it the gadget that the player pressed?
bool pressed(Runtime& runtime, std::string_view gadget) {
  // Only reads the selection, so one press can be tested against several gadget names in turn
  // until clear_selection ends it.
  const FrontendView& view = frontend_view(runtime);
  return ui::gui_input::button_result(view.resources.layout, view.selected_gadget, gadget);
}

void clear_selection(Runtime& runtime) { frontend_view(runtime).selected_gadget = FrontendView::none; }

}  // namespace

std::string translate_ui(const std::string& text) { return data::languages::translated(text); }

void show_frontend_message(Runtime& runtime, const std::string& text, i32 wrap_width, bool with_button,
                           bool fit_width) {
  // A box that reports failure and one that throws are treated alike: both reach the system's box
  // below, so the text is not lost.
  try {
    if (open_message_box(screen_context(runtime), text, wrap_width, with_button, fit_width)) return;
  } catch (const std::exception& error) {
    std::fprintf(stderr, "message box unavailable: %s\n", error.what());
  }
  show_unsupported(runtime.state, runtime.options, runtime.sdl.window, text);
}

// Works like the message box above, but when the help can't open it only leaves a note in the
// status text and no other box appears.
void open_help(Runtime& runtime) {
  try {
    if (ui::frontend_dialogs::open_help(screen_context(runtime))) return;
  } catch (const std::exception& error) {
    std::fprintf(stderr, "help unavailable: %s\n", error.what());
  }
  runtime.state.status_text = "HELP.GUI is unavailable";
}

bool help_shown() {
  namespace dialogs = ui::frontend_dialogs;
  // The count is tested first, so the kind is only asked for while a dialog is open.
  return dialogs::dialog_count() != 0 && dialogs::dialog_kind() == dialogs::DialogKind::help;
}

void show_unsupported(RunState& state, const Options& options, SDL_Window* window, const std::string& text) {
  // The status text and the error stream are written before the early return, so runs without a
  // window or a player report the problem too.
  state.status_text = text;
  std::fprintf(stderr, "unsupported operation: %s\n", text.c_str());
  if (!window || options.unattended || options.frames) return;  // nobody is there to close the box
  // The system's box holds up the program until it is closed, so the pointer is let go first for
  // the player to reach it, and is taken back afterwards.
  release_pointer(window);
  SDL_ShowSimpleMessageBox(SDL_MESSAGEBOX_INFORMATION, "Zaqmire", text.c_str(), window);
  keep_pointer_on_screen(window);
}

// Builds the table of callbacks anew for each call, while the cache and the current background
// live on in the session. The callbacks capture nothing and find the runtime through the user
// pointer.
bool load_named_background(Runtime& runtime, const char* name, ui::frontend::PaletteLoad what) {
  // The host gets the address of this local, so it has to stay alive until load_resource_palette
  // returns.
  const auto files = data::campaign::campaign_asset_files(runtime.assets);
  ui::frontend::ResourceHost host;
  host.user = &runtime;
  host.load = keep_picture;
  host.release = release_picture;
  // A missing picture ends the load with an exception that names the path, so callers must expect
  // one besides the returned result.
  host.report_missing = [](void*, const char* path) {
    throw std::runtime_error(std::string{"Unable to load "} + path);
  };
  // A panel counts as shown when the view's layout has at least one gadget.
  host.panel_shown = [](void* user) { return !frontend_view(runtime_of(user)).resources.layout.empty(); };
  host.use = show_picture;
  // Keeps the palette in the view beside the picture, apart from any palette inside the copied
  // image.
  host.apply_palette = [](void* user, const ui::frontend::PaletteBytes& palette) {
    frontend_view(runtime_of(user)).background_palette = palette;
  };
  host.campaign_files = &files;
  FrontendSession& session = frontend_session(runtime);
  return load_resource_palette(session.background_cache, session.background, host, name, what);
}

// Runs the callback bound to the step. An unbound step is no error: its number goes into the
// status text and the front end carries on.
void run_frontend_step(Runtime& runtime, ui::frontend_state::Step step) {
  if (const StepBinding* binding = step_find(runtime.screens, step)) {
    return binding->callback(screen_context(runtime), binding->user);
  }
  runtime.state.status_text = "dispatcher reached unimplemented service " + std::to_string(static_cast<u32>(step));
}

void set_app_mode(Runtime& runtime, i32 mode) {
  // Stored before the hook runs, so an extension that looks up the mode from there finds the new
  // one.
  frontend_session(runtime).background.app_mode = mode;
  call_hook_or_report(runtime.extension, &Extension::app_mode_set, hook_error_report(runtime), runtime, mode);
}

// --- The states ---

void FrontendHosts::step(front::Step step, front::State&) { run_frontend_step(runtime, step); }
// An unbound query answers 0 and, unlike an unbound step, leaves no note in the status text.
u32 FrontendHosts::query(front::Query query, front::State&) {
  const QueryBinding* binding = query_find(runtime.screens, query);
  return binding ? binding->callback(screen_context(runtime), binding->user) : 0;
}
void FrontendHosts::set_cursor_visible(front::State&, bool visible) { game_cursors(runtime).shown = visible; }
void FrontendHosts::open_new_game_panel(front::State& state, i32 kind) {
  // Stored before the screen is loaded, so the kind is already in the session while the new panel
  // is being set up.
  frontend_session(runtime).new_game_kind = kind;
  // The signal may still be pending or may already be the current one, and either is enough to
  // choose the screen with any mission.
  const bool any_mission =
      state.pending_signal == front::signal::any_mission || state.signal == front::signal::any_mission;
  load(runtime, any_mission ? Screen::any_mission : Screen::new_campaign);
}
// The app:: is needed: without it the name would mean this member, which takes a state and not a
// runtime.
void FrontendHosts::set_app_mode(front::State&, i32 mode) { app::set_app_mode(runtime, mode); }
void FrontendHosts::set_cursor(front::State&, i32 cursor) { select_game_cursor(runtime, cursor); }
void FrontendHosts::set_endgame_state(front::State&, i32 value) { app::set_endgame_state(runtime, value); }
void FrontendHosts::shut_down(front::State&) { quit_application(runtime.state, runtime.sdl.window, ""); }

// --- The main menu ---

front::main_menu::Environment FrontendHosts::environment() { return {1, &runtime}; }
bool FrontendHosts::button_result(front::MenuHandle, front::main_menu::Button button) {
  using front::main_menu::Button;
  constexpr base::EnumRow<Button, const char*> gadgets[] = {{Button::single_player, "SINGLE"},
                                                            {Button::multiplayer, "MULTI"},
                                                            {Button::intro, "INTRO"},
                                                            {Button::exit, "EXIT"}};
  // Stops the build when the rows leave the order of the enum, so a new button needs its row in
  // the matching place.
  static_assert(base::rows_in_order(gadgets));
  // Credits has no row in the table, because a mod can rename that gadget. It must be dealt with
  // apart, and every other button goes through the lookup.
  if (button != Button::credits) return pressed(runtime, base::said_of(gadgets, button));
  const auto* profile = runtime.options.mod_profile.get();
  return pressed(runtime, profile ? profile->strings.credits : "Credits");
}
void FrontendHosts::select_cursor_animation(i32 cursor) { select_game_cursor(runtime, cursor); }
void FrontendHosts::prepare_multiplayer() { runtime.state.status_text = "Preparing multiplayer."; }
std::string FrontendHosts::resolve_resource(const front::main_menu::ResourceRequest& request) {
  return std::string{request.folder}.append("/").append(request.name).append(".").append(request.extension);
}
front::DocumentHandle FrontendHosts::construct_document() {
  // Counts up before use, so with the counter starting at 0 the first handle is 1.
  return front::DocumentHandle{++frontend_session(runtime).last_document};
}
bool FrontendHosts::load_document(front::DocumentHandle document, const std::string& path) {
  const auto latest = front::DocumentHandle{frontend_session(runtime).last_document};
  // Only the newest document may be loaded. After handles 1 and 2 have been made, loading into 1
  // fails.
  if (document == front::DocumentHandle::none || document != latest) return false;
  // An ordinary document only has to be readable and not empty. The list of multiplayer maps gets
  // a closer inspection below.
  if (path != multiplayer_maps) return !runtime.assets.read(path).bytes.empty();
  const std::string problem = inspect_multiplayer_content(runtime.assets, path);
  // An empty text means that nothing was wrong. Otherwise the reason is left in the status text,
  // where show_message picks it up.
  if (!problem.empty()) runtime.state.status_text = problem;
  return problem.empty();
}
// Handles are mere counter values and load_document keeps no contents, so there is nothing to give
// back.
void FrontendHosts::destroy_document(front::DocumentHandle) {}
void FrontendHosts::reset_after_multiplayer_selection() { clear_selection(runtime); }
u8 FrontendHosts::application_flags() { return frontend_session(runtime).state.application_flags; }
void FrontendHosts::check_frontend_integrity() {}
void FrontendHosts::show_message(front::main_menu::MessageTarget, front::main_menu::Message message) {
  const bool no_movies = message == front::main_menu::Message::no_movies;
  // Passes a copy of the status text, since showing a message may itself write the status text.
  // The text wraps at 200 pixels, and the defaults add a button and fit the width.
  app::show_frontend_message(
      runtime,
      no_movies ? "Debug:  You must be in full-screen mode to play a movie" : std::string{runtime.state.status_text},
      200);
}
void FrontendHosts::release_sparks() { frontend_view(runtime).sparks = {}; }
void FrontendHosts::drain_input() {
  // Has to come before the flush, which drops every event still in SDL's queue.
  take_queued_render_events(runtime);
  SDL_FlushEvents(SDL_EVENT_FIRST, SDL_EVENT_LAST);
  keep_pointer_on_screen(runtime.sdl.window);  // the focus may have come or gone among them
  // The flush may have dropped the end of a touch or of a button press, so touch and pad are both
  // told that the screen has changed.
  touch_screen_changed(runtime);
  pad_screen_changed(runtime);
}
void FrontendHosts::default_event(front::MenuHandle) { clear_selection(runtime); }

// --- Single player ---

std::string FrontendHosts::translate(front::game_entry::Message message) {
  using front::game_entry::Message;
  // There is no default case, so a compiler that checks switches can point out a new message
  // without a text. A value outside the enum gives an empty string.
  switch (message) {
    case Message::no_terrain:
      return app::translate_ui("The terrain for the selected map does not exist.");
    case Message::no_opponents:
      return app::translate_ui("Enable a player and a computer opponent, or at least two computers to watch.");
    case Message::too_many_players:
      return app::translate_ui("There are too many players enabled for this map");
    case Message::all_allied:
      return app::translate_ui("All players may not be in the same allied group.");
  }
  return {};
}
void FrontendHosts::show_frontend_message(const std::string& text, i32 wrap_width, i32 first, i32 second) {
  // The integers are compared with 0 because the free function takes booleans: 2 counts as true
  // just as 1 does.
  app::show_frontend_message(runtime, text, wrap_width, first != 0, second != 0);
}
void FrontendHosts::clear_event_selection(front::MenuHandle) { clear_selection(runtime); }
void FrontendHosts::clear_frontend_selection() { clear_selection(runtime); }
bool FrontendHosts::button_result(front::MenuHandle, front::game_entry::Button button) {
  using front::game_entry::Button;
  constexpr base::EnumRow<Button, const char*> gadgets[] = {
      {Button::new_campaign, "NewCamp"}, {Button::skirmish, "Skirmish"},      {Button::load_game, "LoadGame"},
      {Button::options, "Options"},      {Button::previous_menu, "PrevMenu"}, {Button::any_mission, "AnyMsn"}};
  // The lookup relies on this order, as it does for the main menu's buttons. Here all names are
  // fixed, so no button needs a case of its own.
  static_assert(base::rows_in_order(gadgets));
  return pressed(runtime, base::said_of(gadgets, button));
}
void FrontendHosts::open_load_game() { open_load_dialog(runtime); }
void FrontendHosts::open_options() { request_engine_settings(runtime); }

// The rules of a skirmish are buttons here as well as Start and PrevMenu, so a press on one of
// them is found by the same check.
bool FrontendHosts::button_result(front::MenuHandle, front::skirmish_ui::Button button) {
  using front::skirmish_ui::Button;
  constexpr base::EnumRow<Button, const char*> gadgets[] = {{Button::start, "Start"},
                                                            {Button::previous_menu, "PrevMenu"},
                                                            {Button::commander_death, "CommanderDeath"},
                                                            {Button::start_location, "StartLocation"},
                                                            {Button::mapping, "Mapping"},
                                                            {Button::line_of_sight, "LineOfSight"},
                                                            {Button::select_map, "SelectMap"},
                                                            {Button::difficulty, "Difficulty"}};
  static_assert(base::rows_in_order(gadgets));
  return pressed(runtime, base::said_of(gadgets, button));
}
// The names are those of the map selection's own panel. The check works on whatever layout the
// view holds, so that panel has to be the loaded one.
bool FrontendHosts::button_result(front::MenuHandle, front::map_selection::Button button) {
  using front::map_selection::Button;
  constexpr base::EnumRow<Button, const char*> gadgets[] = {
      {Button::map_names, "MAPNAMES"}, {Button::load, "LOAD"}, {Button::previous_menu, "PREVMENU"}};
  static_assert(base::rows_in_order(gadgets));
  return pressed(runtime, base::said_of(gadgets, button));
}

}  // namespace zq::app
