// The check of the front end's controls on the main menu: pointing, holding, and quick keys.
#include <SDL3/SDL.h>

#include <cstdio>
#include <utility>

#include "app/core/runtime/runtime.h"
#include "app/program/frame.h"
#include "app/screens/campaign/glamour.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/pictures/presentation-screens.h"
#include "app/screens/frontend/screen-packages.h"
#include "app/screens/notices/start-notices.h"
#include "base/ascii.h"
#include "checks/front-end/controls-check.h"
#include "checks/front-end/screen-driver.h"
#include "ui/dialogs/dialog-input.h"
#include "ui/presentation/presentation-style.h"
#include "ui/screens/screen-registry.h"

namespace zq::app {
namespace {

namespace front = ui::frontend_state;
using ui::frontend_dialogs::dialog_click;
using ui::frontend_dialogs::dialog_count;

// Keeps the layout's order, so the first name is the menu's first usable button, which is the one
// that hold_button later takes.
std::vector<std::string> usable_buttons(Runtime& runtime) {
  std::vector<std::string> names;
  for (const auto& gadget : frontend_view(runtime).resources.layout) {
    const auto* button = std::get_if<ui::gui_layout::ButtonFields>(&gadget.fields);
    if (button && gadget.common.active && !button->grayedout) names.push_back(gadget.common.name);
  }
  return names;
}

void expect_lit_card(ScreenDriver& driver, const std::string& name, const Surface& resting, const Surface& hovered) {
  driver.require(same_shape(resting, hovered), "hover changed the replacement menu's frame size");
  const auto place = driver.area(name);
  // The gadget's place is in layout coordinates and the replacement menu is drawn at the frame's
  // size, so the rectangle is converted before pixels are counted in it.
  const auto card = ui::frontend_renderer::presentation_rectangle({place.x, place.y, place.width, place.height},
                                                                  {hovered.width, hovered.height});
  const u64 inside = differing_pixels(resting, hovered, {card.x, card.y, card.width, card.height});
  // More than half of the card has to change: for one of 200 by 100 pixels that is at least 10001.
  driver.expect(inside > static_cast<u64>(card.width * card.height / 2),
                name + " does not highlight its replacement card under the pointer");
  // The count over the whole frame equals the count inside the card only if nothing outside it
  // changed.
  driver.expect(differing_pixels(resting, hovered) == inside,
                name + " replacement hover changes pixels outside its bound rectangle");
}

void hover_buttons(ScreenDriver& driver, const std::vector<std::string>& names, const Surface& resting) {
  // The two menus have opposite rules: a replacement card must light up under the pointer, while a
  // button of the plain menu must not change.
  const bool replaced = presentation_menu_shown(driver.runtime);
  for (const std::string& name : names) {
    driver.hover(name);
    const Surface hovered = driver.frame();
    const u64 redrawn = driver.changed(name, resting, hovered);
    driver.tell(joined("over ", name, ", ", redrawn, " pixels of it redrawn"));
    if (replaced) {
      expect_lit_card(driver, name, resting, hovered);
    } else {
      driver.expect(!redrawn, name + " changes under the pointer");
    }
    if (name == names.front()) driver.checkpoint("menu-hover");
  }
  if (!replaced) return;
  std::puts(
      "replacement menu hover check: every hovered card highlights within its bound rectangle and changes no pixels "
      "outside it");
}

// Presses a button, drags off it, back onto it and off again, and lets go outside. It must look
// pressed only while the pointer is on it, and must not be chosen at the end.
void hold_button(ScreenDriver& driver, const std::string& name, const Surface& resting) {
  Runtime& runtime = driver.runtime;
  const MapPoint on = driver.centre(name), away{0, 0};
  // Answers how far the button then differs from its resting picture; 0 means that it is drawn at
  // rest.
  const auto move_to = [&](MapPoint to) {
    send_check_pointer(runtime, SDL_EVENT_MOUSE_MOTION, to);
    return driver.changed(name, resting, driver.frame());
  };
  move_to(on);
  send_check_pointer(runtime, SDL_EVENT_MOUSE_BUTTON_DOWN, on, SDL_BUTTON_LEFT);
  const u64 held = driver.changed(name, resting, driver.frame());
  driver.checkpoint("menu-held");
  const u64 off = move_to(away);
  driver.checkpoint("menu-held-off");
  const u64 back = move_to(on);
  // Off the button again before the release, since a release on it would choose it and leave the
  // menu.
  move_to(away);
  send_check_pointer(runtime, SDL_EVENT_MOUSE_BUTTON_UP, away, SDL_BUTTON_LEFT);
  // Gives a wrongly taken press its chance to act before the screen is looked at.
  idle_tick(runtime);
  driver.tell(joined(name, " held ", held, " pixels redrawn, off it ", off, ", back on it ", back));
  driver.expect(held, name + " held under the pointer is not drawn pressed");
  driver.expect(!off, name + " stays pressed with the pointer off it");
  driver.expect(back, name + " is not drawn pressed when the pointer comes back");
  driver.require_screen(Screen::main_menu, name + " released away from it was chosen");
  driver.expect(!driver.changed(name, resting, driver.parked_frame()), name + " stays pressed after the release");
}

u32 quick_key(ScreenDriver& driver, const std::string& name) {
  const auto* button = std::get_if<ui::gui_layout::ButtonFields>(&driver.gadget(name).fields);
  driver.require(button && button->quickkey, name + " has no quick key");
  // SDL's key codes for letters are the small ones, so the key is lowered first. Going through u8
  // keeps a byte above 127 from being sign-extended to a huge u32.
  return static_cast<u8>(base::lower(static_cast<char>(button->quickkey)));
}

// The screen alone is not enough: a notice can lie over the menu, and the session's own state must
// have come back as well.
bool on_main_menu(Runtime& runtime) {
  return runtime.state.screen == Screen::main_menu && frontend_session(runtime).state.state == front::at::main_menu &&
         !dialog_count();
}

// The caller runs this twice with the modifiers swapped, so each of the two keys is tried both
// with Shift and without.
void key_single_player(ScreenDriver& driver, u16 going, u16 returning) {
  const u32 key = quick_key(driver, "SINGLE");
  driver.press({key, going});
  driver.require_screen(Screen::single_player, "SINGLE's quick key did not open SINGLE.GUI");
  // The same key again as a repeat, as when it is held down while the screen changes. It must not
  // press a button of the screen that has just opened.
  driver.press({key, going, true});
  driver.require_screen(Screen::single_player, "SINGLE's held quick key pressed SINGLE.GUI's");
  driver.press({quick_key(driver, "PrevMenu"), returning});
  driver.require(on_main_menu(driver.runtime), "PrevMenu's quick key did not return to the main menu");
}

void key_multiplayer(ScreenDriver& driver) {
  Runtime& runtime = driver.runtime;
  driver.press({quick_key(driver, "MULTI")});
  // Two outcomes count as opening something: another screen, or a notice over the main menu. A
  // notice is closed by its OK and its pending return carried out, a screen is left by Escape.
  driver.require(runtime.state.screen != Screen::main_menu || dialog_count(), "MULTI's quick key opened nothing");
  if (dialog_count()) {
    driver.require(dialog_click(screen_context(runtime), "OK"), "MULTI's notice has no OK");
    run_pending_notice_return(runtime);
  } else {
    driver.press({SDLK_ESCAPE});
  }
  driver.require(on_main_menu(runtime), "Escape did not leave what MULTI's quick key opened");
}

// Where movies aren't allowed the button says so, which shows that it was pressed and takes no time.
void key_intro(ScreenDriver& driver) {
  Runtime& runtime = driver.runtime;
  u8& flags = frontend_session(runtime).state.application_flags;
  // Clears only the bit that allows movies and keeps the old flags.
  const u8 before = std::exchange(flags, static_cast<u8>(flags & ~front::movies_allowed));
  driver.press({quick_key(driver, "INTRO"), SDL_KMOD_LSHIFT});
  // Put back before anything is required, so that a failure does not leave movies turned off.
  flags = before;
  const bool answered = dialog_count() != 0;
  if (answered) driver.require(dialog_click(screen_context(runtime), "OK"), "INTRO's message has no OK");
  driver.require(on_main_menu(runtime), "INTRO's quick key left the main menu");
  // A message is expected exactly when this build offers movies; without them the key must bring
  // up nothing.
  driver.require(answered == offers_movies(), "INTRO's quick key did not press INTRO");
}

void key_exit(ScreenDriver& driver) {
  Runtime& runtime = driver.runtime;
  // The whole session state is kept, because the key starts a real exit and the sections after
  // this one still need the menu.
  const front::State before = frontend_session(runtime).state;
  driver.press({quick_key(driver, "EXIT")});
  // Reads the request to quit and clears it in one step. Together with driver.running it has to be
  // undone, or the run would end here; the verdict comes only after everything is restored.
  const bool quit = std::exchange(runtime.state.quit, false);
  driver.running = true;
  frontend_session(runtime).state = before;
  driver.require(quit, "EXIT's quick key did not end the run");
}

}  // namespace

void controls_check::main_menu(ScreenDriver& driver) {
  // The picture with no button touched, against which both hovering and holding are measured.
  const Surface resting = driver.parked_frame();
  const std::vector<std::string> names = usable_buttons(driver.runtime);
  driver.require(!names.empty(), "MAINMENU.GUI has no buttons");
  hover_buttons(driver, names, resting);
  hold_button(driver, names.front(), resting);

  // SINGLE with and without Shift, and PrevMenu the other way round.
  key_single_player(driver, SDL_KMOD_NONE, SDL_KMOD_LSHIFT);
  key_single_player(driver, SDL_KMOD_LSHIFT, SDL_KMOD_NONE);
  key_multiplayer(driver);
  key_intro(driver);
  key_exit(driver);
  driver.tell("MAINMENU.GUI's quick keys press SINGLE, MULTI, INTRO and EXIT, and SINGLE.GUI's PrevMenu");

  exercise_click(driver.runtime, "SINGLE");
  driver.require_screen(Screen::single_player, "did not reach SINGLE.GUI");
  // Ends on the skirmish screen, where skirmish_set_up takes over.
  driver.click("Skirmish");
  driver.require_screen(Screen::skirmish, "Skirmish did not open SKIRMISH.GUI");
}

}  // namespace zq::app
