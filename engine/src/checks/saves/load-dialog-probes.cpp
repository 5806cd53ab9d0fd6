/*
 * Drives the load dialog through pointer and keys, and compares what it draws with the saved games
 * and the picture files. The dialog comes in two forms, a screen of its own (Screen::load_game)
 * and a panel on the stack of dialogs, so the probes often branch on the current screen. Rows are
 * looked up in a freshly built list of saves, then clicked and checked for their highlight and
 * preview. Leaving is tried by button and by key, with saves and without. What does not hold is
 * reported through the driver's require or thrown.
 */
#include "checks/saves/load-dialog-probes.h"

#include <algorithm>
#include <map>
#include <optional>

#include "app/core/options/options.h"
#include "app/files/user-folder/player-folder.h"
#include "app/match/setup/seats/side-table.h"
#include "app/screens/frontend/match-dialogs.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/pictures/presentation-screens.h"
#include "app/screens/frontend/screen-packages.h"
#include "app/screens/frontend/widgets/scroll-bindings.h"
#include "app/screens/saves/save-dialogs.h"
#include "assets/store/asset-store.h"
#include "checks/front-end/check-scrolling.h"
#include "data/data-layout.h"
#include "formats/pictures/pcx.h"
#include "present/model/textures/textured-quads.h"
#include "ui/dialogs/dialog-input.h"
#include "ui/dialogs/dialog-panel.h"
#include "ui/frontend-renderer/picture-drawing.h"
#include "ui/gadgets/gadget-state.h"
#include "ui/screens/screen-registry.h"

namespace zq::app {
namespace {

namespace dialogs = ui::frontend_dialogs;
using ui::frontend::SavedGame;

// Needs an open dialog: the top of the stack and its live part are used without a test.
ui::gui_input::GadgetPanel& live_panel(Runtime& runtime) {
  open_panel_rect(runtime);
  return dialogs::dialog_top()->live->panel;
}

// Its outermost pixels are left out.
present::SurfaceBuffer stretched_radar(const ui::frontend::SavedRadar& radar, const Area& place) {
  present::SurfaceBuffer picture = present::create_surface(place.width, place.height);
  Sprite texture;
  texture.width = radar.width;
  texture.height = radar.height;
  texture.pixels = const_cast<u8*>(radar.pixels.data());  // which is only read
  // Corners name the last pixel, not the one after it. A radar 64 wide is sampled from 1 to 63,
  // and a place 100 wide is spanned from 0 to 99.
  const i32 right = radar.width - 1, bottom = radar.height - 1;
  const present::PolygonVertex corners[] = {
      {0, 0}, {place.width - 1, 0}, {place.width - 1, place.height - 1}, {0, place.height - 1}};
  const present::model::TexturePoint points[] = {{1, 1}, {right, 1}, {right, bottom}, {1, bottom}};
  present::model::texture_quad(&picture.surface, &texture, corners, points);
  return picture;
}

// As its panel's file has it.
Area radar_area(DialogDriver& driver) {
  if (driver.runtime.state.screen == Screen::load_game) {
    const auto own = driver.area("RADAR");
    return {own.x, own.y, own.width, own.height};
  }
  // The panel's position comes from the live gadget but its size from the layout file. A gadget
  // without width keeps its empty area, which lets check_saved_preview report it as hidden.
  Area place = own_gadget_area("RADAR");
  const auto file = ui::gui_layout::parse(driver.runtime.assets.read(data::defs::gui_path("loadgame.gui")).bytes);
  driver.require(file.value.has_value(), "LOADGAME.GUI does not parse");
  for (const auto& gadget : *file.value) {
    if (gadget.common.name == "RADAR" && place.width)
      place = {place.x, place.y, gadget.common.width, gadget.common.height};
  }
  return place;
}

// The same as `check_press_released_away`, where a pack of pictures makes it a screen of its own.
void press_and_release_away(DialogDriver& driver, const std::string& label, const char* button) {
  Runtime& runtime = driver.runtime;
  // Two references are needed: held is compared with hovered, so that the highlight alone does not
  // pass for a press, and left is compared with idle.
  const Surface idle = driver.parked_frame();
  driver.hover(button);
  const Surface hovered = driver.frame();
  const auto require = [&](bool fulfilled, const char* text) {
    if (!fulfilled) throw std::runtime_error(joined(button, " ", text, " ", label));
  };
  send_check_pointer(runtime, SDL_EVENT_MOUSE_BUTTON_DOWN, driver.centre(button), SDL_BUTTON_LEFT);
  // Several ticks with the button held, so that a button acting on its press has time to close the
  // dialog.
  for (i32 frame = 0; frame < 3; ++frame) tick_screen_packages(runtime);
  require(load_dialog_open(runtime), "acted on its press");
  require(driver.changed(button, hovered, driver.frame()), "is not drawn pressed while held");
  require(!driver.changed(button, idle, driver.parked_frame()), "stays drawn pressed once the pointer leaves it");
  send_check_pointer(runtime, SDL_EVENT_MOUSE_BUTTON_UP, {0, 0}, SDL_BUTTON_LEFT);
  tick_screen_packages(runtime);
  require(load_dialog_open(runtime), "acted on a release away from it");
}

}  // namespace

// Expects the message to lie over the load dialog, which must still be open once OK has closed the
// message.
void close_no_saves_message(DialogDriver& driver, const std::string& where) {
  driver.require(dialogs::dialog_kind() == dialogs::DialogKind::message_box,
                 "no message says there is no save to load" + where);
  driver.require(panel_gadget("OK"), "the no-saves message has no OK");
  driver.activate({"OK"});
  driver.require(load_dialog_open(driver.runtime),
                 "OK did not close the no-saves message" + (where.empty() ? where : " over the dialog" + where));
}

// By key, Escape alone is tapped and the buttons are ignored. Otherwise each button is pressed and
// released elsewhere, which must do nothing, before CANCEL is really used.
void leave_load_dialog(DialogDriver& driver, bool by_key, std::initializer_list<const char*> buttons,
                       const std::string& where) {
  Runtime& runtime = driver.runtime;
  // Read once at the start, as leaving may change the screen.
  const bool own_screen = runtime.state.screen == Screen::load_game;
  const std::string label = "in the load dialog" + where;
  if (by_key) {
    driver.tap(SDLK_ESCAPE);
  } else {
    for (const char* button : buttons) {
      own_screen ? press_and_release_away(driver, label, button)
                 : check_press_released_away(driver, label, button, [&] { return load_dialog_open(runtime); });
    }
    own_screen ? driver.click("CANCEL") : driver.activate({"CANCEL"});
  }
  tick_screen_packages(runtime);
}

std::vector<SavedGame> listed_games(Runtime& runtime) { return ui::frontend::savegame_build_list(save_roots(runtime)); }

// The row is the game's index in a list built anew from the save folders, so it fits the dialog
// only while that shows the same saves in the same order. The first game is row 0.
i32 row_of_game(DialogDriver& driver, const std::string& file, const std::string& otherwise) {
  const auto games = listed_games(driver.runtime);
  const auto game = std::ranges::find(games, file, [](const SavedGame& one) { return one.file.name; });
  driver.require(game != games.end(), otherwise);
  return static_cast<i32>(game - games.begin());
}

Area games_row(DialogDriver& driver, i32 row) {
  Runtime& runtime = driver.runtime;
  const Area list = driver.gadget_area("GAMES");
  // Only a dialog over a match is scaled; elsewhere one layout unit is one pixel.
  const f64 scale = runtime.state.screen == Screen::match ? match_dialog_scale(runtime) : 1.0;
  const i32 height = ui::gui_layout::find_gadget_record(live_panel(runtime).owner->records, "GAMES")->list.item_height;
  // Scaled as a sum before truncation, so that lost fractions do not add up from row to row. With
  // rows 15 high and scale 1.5, row 2 begins (2 + 30) * 1.5 = 48 below the list's top, where
  // rounding the parts would give 3 + 44 = 47.
  return {list.x + trunc_i32(2 * scale), list.y + trunc_i32((2 + row * height) * scale),
          list.width - trunc_i32(4 * scale), trunc_i32(height * scale)};
}

void click_games_row(DialogDriver& driver, i32 row) {
  Runtime& runtime = driver.runtime;
  if (runtime.state.screen == Screen::load_game) {
    click_check_point(runtime, list_row_point(runtime, "GAMES", row));
  } else {
    const Area line = games_row(driver, row);
    click_check_point(runtime, {line.x + 8, line.y + line.height / 2});
  }
  tick_screen_packages(runtime);
}

// Learns from the empty part of the row which lit colour each unlit colour turns into, then holds
// the rest of the row to it. Colours never seen beside the text, such as those of the letters, are
// passed over.
void verify_lit_row(DialogDriver& driver, const Surface& unlit, const Surface& lit, const Area& row) {
  const Area inner = row.grown(-row.height / 8);
  // With inner starting at 0 and 120 wide, columns 80 to 99 teach the colours and 0 to 79 are
  // judged by them.
  const i32 beside_text = inner.x + inner.width * 2 / 3, end = inner.x + inner.width * 5 / 6;
  std::map<std::array<u8, 3>, std::array<u8, 3>> ground;
  u64 wrong = 0, between = 0;
  // From right to left, so that all the teaching columns are done before the first judged one.
  for (i32 x = end - 1; x >= inner.x; --x) {
    for (i32 y = inner.y; y < inner.y + inner.height; ++y) {
      const auto before = colour_at(unlit, x, y), after = colour_at(lit, x, y);
      // Keeps the first pairing, so a ground colour that is lit in two different ways is counted
      // as wrong too.
      if (x >= beside_text) ground.try_emplace(before, after);
      const auto known = ground.find(before);
      if (known == ground.end()) continue;
      between += x < beside_text;
      wrong += known->second != after;
    }
  }
  // At least one judged pixel must have had a known colour, or the check would pass without
  // comparing anything beside the text.
  driver.require(between > 0 && !wrong, joined("the chosen row has ", wrong, " ragged pixels"));
}

void verify_saves_backdrop(DialogDriver& driver, const std::string& label) {
  // Serves both dialogs: whatever is not the save dialog is held to the load dialog's picture.
  const std::string file = save_dialog_open(driver.runtime) ? "bitmaps/dsavegame2.pcx" : "bitmaps/dloadgame2.pcx";
  const auto backdrop = decode_pcx(driver.runtime.assets.read(file).bytes);
  driver.require(backdrop.value.has_value(), file + " does not decode");
  open_panel_rect(driver.runtime);
  verify_backdrop(driver, label, *backdrop.value);
}

void check_saved_preview(DialogDriver& driver, const SavedGame& game, const std::string& label) {
  Runtime& runtime = driver.runtime;
  const bool own_screen = runtime.state.screen == Screen::load_game;
  const std::string side =
      own_screen ? driver.text("SIDE") : std::string{gadget_text_by_name(live_panel(runtime), "SIDE").value_or("")};
  const std::vector<std::string> sides = saved_game_side_names(runtime);
  // The range is tested before the name is looked up, so a save with a side outside the list fails
  // here instead of reading past its end.
  driver.require(game.side >= 0 && game.side < std::ssize(sides) && side == sides[static_cast<std::size_t>(game.side)],
                 joined(label, " shows side \"", side, "\" for saved side ", game.side));
  driver.require(!game.radar.pixels.empty(), label + " save holds no radar image");

  const Area place = radar_area(driver);
  // The comparison below leaves out the last row and column, so a place one pixel wide or high
  // would have nothing to compare.
  driver.require(place.width > 1 && place.height > 1, label + " hides RADAR");
  const present::SurfaceBuffer expected = stretched_radar(game.radar, place);
  const Surface shown = own_screen ? driver.frame() : shown_dialogs(runtime);
  const auto& palette = own_screen ? screen_palette(frontend_view(runtime).resources) : dialogs::dialog_top()->palette;
  u64 wrong = 0;
  for (i32 y = 0; y < place.height - 1; ++y) {
    for (i32 x = 0; x < place.width - 1; ++x) {
      // Palette entries are four bytes apart, of which three are compared: pixel value 5 starts at
      // byte 20. The frame shown has three bytes to a pixel and no padding between rows.
      const u8* colour = &palette[expected.surface.pixels[y * expected.surface.pitch + x] * 4u];
      const auto at = static_cast<std::size_t>(place.y + y) * shown.width + static_cast<std::size_t>(place.x + x);
      wrong += !std::equal(colour, colour + 3, &shown.pixels[at * 3]);
    }
  }
  driver.require(!wrong, joined(label, " RADAR does not show the saved radar image (", wrong, " pixels differ)"));
}

// Paints a reference with the replacement pictures, then copies the active gadgets' areas into it
// from the frame shown. Those areas then agree by construction, and the differences left are in
// the backdrop and the list's frame.
void verify_load_screen(DialogDriver& driver, const std::string& label) {
  namespace renderer = ui::frontend_renderer;
  Runtime& runtime = driver.runtime;
  const Surface shown = driver.parked_frame();
  const FrontendView& view = frontend_view(runtime);
  std::string problem;
  const auto painter = renderer::PresentationPanel::open(runtime.options.visuals_dir,
                                                         renderer::PresentationPanelKind::load_game, problem);
  driver.require(painter != nullptr, "replacement reference unavailable: " + problem);
  constexpr const char* list = "GAMES";  // which has the focus: who comes here wants to choose
  std::vector<renderer::ButtonPresentation> focused(1);
  focused[0].gadget = list;
  focused[0].focused = true;
  Surface expected = painter->draw({.screen = view.resources,
                                    .buttons = focused,
                                    .lists = {},
                                    .scrolls = frontend_scrolls(runtime),
                                    .backdrop = &view.backdrop},
                                   presentation_output_size(runtime));
  driver.require(same_shape(shown, expected), label + " replacement reference has a different frame size");
  i64 compared = i64{shown.width} * shown.height;
  // The first record is skipped, so its area stays in the comparison; the layout must hold at
  // least that one.
  for (const auto& gadget : std::span{view.resources.layout}.subspan(1)) {
    if (!gadget.common.active) continue;
    auto own = driver.area(gadget.common.name);
    // Only the inside is copied, so the frame is still compared. A list 100 wide gives up columns
    // 2 to 98 and keeps 0, 1 and 99.
    if (gadget.common.name == list) own = {own.x + 2, own.y + 2, own.width - 3, own.height - 3};  // its rows
    renderer::stretch(expected, own, shown, own);
    // Overlapping areas are subtracted more than once, which can only make the count too low and
    // the demand below stricter.
    compared -= own.width * own.height;
  }
  const u64 wrong = differing_pixels(shown, expected);
  // More than half the frame must remain: of 640 by 480 pixels, over 153600. Otherwise large
  // gadgets could hide a wrong backdrop.
  driver.require(!wrong && compared > i64{shown.width} * shown.height / 2,
                 joined(label, " backdrop differs from its replacement at ", wrong, " of ", compared, " pixels"));
}

void check_load_dialog_leave(DialogDriver& driver, const LoadDialogPlace& place, bool saves) {
  Runtime& runtime = driver.runtime;
  // Lives until the function returns, so both ways of leaving see the same folder without saves.
  // With saves it stays unset and the current folder is used.
  std::optional<ScratchUserFolder> empty;
  if (!saves) empty.emplace(runtime, "no-saves");
  const std::string where = joined(" ", place.label, saves ? " with saves" : " with no save");
  for (const bool by_key : {false, true}) {
    place.open();
    tick_screen_packages(runtime);
    // With no save, any open dialog will do at this point, since close_no_saves_message then
    // checks which one it is.
    driver.require(load_dialog_open(runtime) || (!saves && dialogs::dialog_count()),
                   "the load dialog did not open" + where);
    if (!saves) close_no_saves_message(driver, where);
    // LOAD is tried only where there is a game it could load.
    if (saves) {
      leave_load_dialog(driver, by_key, {"CANCEL", "LOAD"}, where);
    } else {
      leave_load_dialog(driver, by_key, {"CANCEL"}, where);
    }
    driver.require(!load_dialog_open(runtime) && place.back(),
                   joined(by_key ? "Escape" : "CANCEL", " did not leave the load dialog", where));
  }
}

}  // namespace zq::app
