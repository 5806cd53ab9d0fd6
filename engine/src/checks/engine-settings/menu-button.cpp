// The button on the main menu, and the ways into the dialog and out of it.
#include <algorithm>

#include "app/screens/frontend/frontend-services.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/screen-packages.h"
#include "app/screens/frontend/widgets/menu-widget-host.h"
#include "app/screens/settings/menu-host.h"
#include "checks/engine-settings/settings-check.h"
#include "checks/engine-settings/settings-driver.h"
#include "ui/dialogs/dialog-input.h"
#include "ui/dialogs/dialog-stack.h"
#include "ui/engine-settings/drawing/draw-dialog.h"
#include "ui/engine-settings/drawing/zq-button.h"

namespace zq::app {
namespace {

using settings::ButtonLook;
using settings::EngineSettings;
using settings::SourceRect;

// Both frames this check keeps, the bare menu and the menu under the dialog, go out under this one
// checkpoint name.
constexpr std::string_view checkpoint = "runtime_engine_settings_check-checkpoint-1";
// On the 640 by 480 menu both squares end 12 pixels short of the right edge, since 596 + 32 = 628.
// The lower one ends at 468, 12 above the bottom, and the upper one starts 12 below the top.
constexpr SourceRect lower_corner{596, 436, 32, 32}, upper_corner{596, 12, 32, 32};

// Integer division: the 32-pixel square at 596,436 gives 612,452, and the one at 596,12 gives
// 612,28.
MapPoint middle(const SourceRect& rect) { return {rect.x + rect.width / 2, rect.y + rect.height / 2}; }
// Asks for the button's rectangle afresh on every call, because the place depends on whether an
// overlay stands over the menu at that moment.
bool button_at(Runtime& runtime, const SourceRect& place) {
  const SourceRect rect = settings_menu_button(runtime);
  return rect.x == place.x && rect.y == place.y && rect.width == place.width && rect.height == place.height;
}
// Flipping, rather than setting a fixed value, makes a change whatever the draft held before, and
// a second flip undoes the first. closing_keys relies on both.
void flip_wheel_zoom(EngineSettings& draft) { draft.wheel_zoom = !draft.wheel_zoom; }

// The release is sent after the dialog has gone, so it arrives at the main menu. The run has to
// survive it there as well as the press that did the closing.
void escape_closes(SettingsDriver& driver) {
  driver.key_down({SDLK_ESCAPE});
  driver.require(driver.running, "Escape in the dialog ended the run");
  driver.require(!driver.is_open(), "Escape did not close the dialog");
  driver.key_up({SDLK_ESCAPE});
  driver.require(driver.running, "Escape's release ended the run");
}

// The checks run in the order declared here and hand state on. dialog_covers_menu ends with the
// dialog open and wheel zoom changed, and closing_keys starts from exactly that. The others open
// the dialog for themselves and leave it closed.
class MenuButtonCheck {
 public:
  explicit MenuButtonCheck(SettingsDriver& driver) : driver_(driver) {}

  void looks();
  void opens();
  void dialog_covers_menu();
  void closing_keys();
  void refusals();

 private:
  // The main menu as it would look with no ZQ button, the ground on which require_look paints its
  // own.
  Surface without_button() const;
  void require_look(ButtonLook look, const SourceRect& place, const std::string& text) const;
  // Sends a single event, so that a press and its release can be checked apart. click_check_point
  // is used where a whole click is wanted.
  void point(u32 type, MapPoint at) { send_check_pointer(runtime_, type, at, SDL_BUTTON_LEFT); }
  void change_wheel_zoom() const { driver_.change_draft(flip_wheel_zoom); }

  // The driver has to stay the first member: members are initialized in the order declared, and
  // the ones below are built from it.
  SettingsDriver& driver_;
  Runtime& runtime_ = driver_.runtime;
  const base::ScopedValue<std::string> keys_{driver_.keys, "the shortcut"};
  const StillMenu menu_{driver_};
  // A reference into the host's state, not a copy, so reading it after an input shows what that
  // input did.
  const EngineSettingsMenuState& host_ = runtime_.settings_menu_host.make();
};

// Takes the button's draw function away for the length of one frame. The overlay stays in the
// table, so its neighbours keep their places.
Surface MenuButtonCheck::without_button() const {
  const std::span overlays{runtime_.screens.overlays.data(), runtime_.screens.overlay_count};
  const auto is_button = [](const OverlayDesc& overlay) {
    return overlay.name == std::string_view{"engine_settings_button"};
  };
  const auto count = std::ranges::count_if(overlays, is_button);
  // Exactly one entry is needed. With two, a button would remain in the picture, since just the
  // first is hidden, and with none the search below would give the end of the span, which must not
  // be dereferenced.
  driver_.require(count <= 1, "the ZQ button overlay is registered more than once");
  driver_.require(count == 1, "the ZQ button overlay is not registered");
  // The return value is made before the locals are destroyed, so the frame is taken while the draw
  // function is still null.
  const base::ScopedValue hidden{std::ranges::find_if(overlays, is_button)->draw, nullptr};
  return menu_.frame();
}

// Paints the button in the given look onto the menu without it and compares the result with the
// real frame. The whole frame counts, so a stray mark elsewhere fails as surely as a wrong button.
// The fonts are dereferenced here, which is why looks asks for them first.
void MenuButtonCheck::require_look(ButtonLook look, const SourceRect& place, const std::string& text) const {
  Surface expected = without_button();
  const ui::frontend_renderer::Placement placement{place.x, place.y, 1, {}};
  draw_zq_button({expected, placement, *engine_settings_fonts(runtime_)}, place.width, look,
                 engine_settings_icon(runtime_));
  driver_.require(!differing_pixels(menu_.frame(), expected), text);
}

// Follows the button through rest, hover, press and a release elsewhere, comparing the picture at
// each stage. It ends with nothing pressed and the dialog closed.
void MenuButtonCheck::looks() {
  driver_.require(engine_settings_fonts(runtime_), "the dialog's fonts did not load");
  driver_.require(picture_drawable(engine_settings_icon(runtime_)),
                  "the ZQ button and the dialog have no icon to show");
  // The lower corner is the button's place just while this flag is off, so the checks below would
  // look in the wrong place if it were already set.
  driver_.require(!runtime_.state.main_menu_overlay, "an extension's overlay stands over the main menu");
  driver_.rest_pointer();
  driver_.require(button_at(runtime_, lower_corner), "the ZQ button is not the 32-pixel square at 596,436");
  require_look(ButtonLook::rest, lower_corner, "the ZQ button is not drawn at rest at 596,436");
  menu_.keep("engine-settings-menu", checkpoint);
  {
    // The flag holds to the end of this block, and the pointer checks after it are back at the
    // lower corner.
    const base::ScopedValue overlay{runtime_.state.main_menu_overlay, true};
    driver_.require(button_at(runtime_, upper_corner), "under an extension's overlay the ZQ button is not at 596,12");
    require_look(ButtonLook::rest, upper_corner, "under an extension's overlay the ZQ button is not drawn at 596,12");
  }
  point(SDL_EVENT_MOUSE_MOTION, middle(lower_corner));
  driver_.require(host_.hovered && !host_.pressed, "the pointer over the ZQ button");
  require_look(ButtonLook::hovered, lower_corner, "the ZQ button does not look hovered");
  point(SDL_EVENT_MOUSE_BUTTON_DOWN, middle(lower_corner));
  driver_.require(host_.pressed, "a press on the ZQ button is not held");
  require_look(ButtonLook::pressed, lower_corner, "the ZQ button does not look pressed");
  // The pointer leaves with the mouse button still down, since no release has been sent. The
  // pressed look has to go with the pointer.
  driver_.rest_pointer();
  require_look(ButtonLook::rest, lower_corner, "the ZQ button held off the pointer looks pressed");
  // A click needs its release on the button too. Let go at the resting place, the press must be
  // forgotten and open nothing.
  point(SDL_EVENT_MOUSE_BUTTON_UP, pointer_rest);
  driver_.require(!driver_.is_open() && !host_.pressed, "a press let go off the ZQ button opened the dialog");
}

// The dialog stands over the main menu and is no screen of its own, so the screen has to read
// main_menu while it is open.
void MenuButtonCheck::opens() {
  click_check_point(runtime_, middle(lower_corner));
  driver_.require(driver_.is_open() && host_.dialog_open && runtime_.state.screen == Screen::main_menu,
                  "a click on the ZQ button did not open the dialog");
  driver_.key_up({SDLK_ESCAPE});
  escape_closes(driver_);
}

// Builds the expected picture by hand, then tries to reach the menu through the dialog. It returns
// with the dialog still open and a change made in it, for closing_keys to take back.
void MenuButtonCheck::dialog_covers_menu() {
  driver_.rest_pointer();
  // Taken before the shortcut, as this has to be the menu without the dialog.
  Surface expected = menu_.frame();
  driver_.open_by_shortcut();
  // The darkening covers the full 640 by 480 and comes before the dialog is drawn, so that the
  // dialog itself is not darkened.
  ui::frontend_renderer::blend_source_rect(expected, {}, {0, 0, 640, 480}, {5, 6, 4}, 159);
  draw_dialog(expected, {80, 78, 1, {}}, driver_.dialog(), *engine_settings_fonts(runtime_),
              engine_settings_icon(runtime_));
  menu_.keep("engine-settings-menu-dialog", checkpoint);
  driver_.require(!differing_pixels(menu_.frame(), expected), "the dialog is not drawn over the darkened main menu");

  // Without the widget there would be no centre to click, and the attempt on Exit below would
  // prove nothing.
  driver_.require(widget(runtime_, "EXIT"), "the main menu has no Exit button");
  const EngineSettings opened_with = driver_.dialog().initial;
  // Four attempts in a row: Exit, the ZQ button, the shortcut and a direct request. They are
  // judged together afterwards, so a failure does not tell which one got through.
  click_check_point(runtime_, driver_.centre("EXIT"));
  click_check_point(runtime_, middle(lower_corner));
  driver_.tap(settings_shortcut);
  request_engine_settings(runtime_);
  driver_.require(driver_.is_open() && driver_.dialog().initial == opened_with && !runtime_.state.quit &&
                      !ui::frontend_dialogs::dialog_top() && runtime_.state.screen == Screen::main_menu,
                  "input reached the main menu under the dialog");
  change_wheel_zoom();
  driver_.require(driver_.live().wheel_zoom != opened_with.wheel_zoom,
                  "a change in the dialog did not take effect at once");
}

// Expects the dialog open with wheel zoom already changed. Escape is tried first, then Enter, each
// with the key kept down past the closing, since what follows would otherwise land on the main
// menu.
void MenuButtonCheck::closing_keys() {
  // The held strokes differ from the plain ones in the last field and stand for a key that is
  // still down.
  constexpr KeyStroke escape{SDLK_ESCAPE}, escape_held{SDLK_ESCAPE, 0, true}, enter{SDLK_RETURN},
      enter_held{SDLK_RETURN, 0, true};
  // What the dialog opened with, not what is live now: wheel zoom differs between the two. That
  // difference is what lets the check after Escape show that the change was taken back.
  const EngineSettings opened_with = driver_.dialog().initial;
  const auto goes_on = [this](const char* otherwise) { driver_.require(driver_.running, otherwise); };

  driver_.key_down(escape);
  goes_on("Escape in the dialog ended the run");
  driver_.require(!driver_.is_open() && !host_.dialog_open && driver_.live() == opened_with,
                  "Escape did not close the dialog with the settings it opened with");
  // No release has come yet, so both a held stroke and a second plain press must be swallowed.
  driver_.key_down(escape_held);
  driver_.key_down(escape);
  goes_on("Escape held after the dialog closed ended the run");
  driver_.key_up(escape);
  driver_.require(driver_.running && !host_.held_key, "Escape's release did not count");
  // With the key released and forgotten, this is a fresh Escape that goes to the main menu itself,
  // which must stay where it is.
  driver_.key_down(escape);
  driver_.key_up(escape);
  driver_.require(
      driver_.running && !runtime_.state.quit && runtime_.state.screen == Screen::main_menu && !driver_.is_open(),
      "Escape on the main menu ended the run or left the menu");

  driver_.open_by_shortcut("again");
  change_wheel_zoom();
  const EngineSettings chosen = driver_.dialog().draft;
  driver_.key_down(enter);
  goes_on("Enter in the dialog ended the run");
  driver_.require(!driver_.is_open() && driver_.live() == chosen,
                  "Enter did not close the dialog with the settings chosen");
  // Read before the held stroke goes out, so that it tells what the closing press alone left
  // behind.
  const bool held = host_.held_key == SDLK_RETURN;
  driver_.key_down(enter_held);
  driver_.require(held && driver_.running && !driver_.is_open() && runtime_.state.screen == Screen::main_menu,
                  "Enter held after the dialog closed reached the main menu");
  driver_.key_up(enter);
  driver_.require(driver_.running && !host_.held_key, "Enter's release did not count");

  driver_.open_by_shortcut("a third time");
  // The second flip undoes the one kept with Enter above: on, off, then on again. It has to be
  // kept with Enter too, as Escape would go back to the settings chosen there.
  change_wheel_zoom();
  driver_.key_down(enter);
  driver_.key_up(enter);
  goes_on("Enter in the dialog ended the run");
  driver_.require(driver_.live() == opened_with, "the settings did not go back as they were");
}

// Goes through the states in which the dialog may or may not open: an overlay, a message box, a
// frame a package owns, and another screen. The click on EXIT comes last because it asks the run
// to end.
void MenuButtonCheck::refusals() {
  {
    const base::ScopedValue overlay{runtime_.state.main_menu_overlay, true};
    click_check_point(runtime_, middle(upper_corner));
    driver_.require(driver_.is_open(), "under an extension's overlay the ZQ button did not open the dialog");
    escape_closes(driver_);
  }
  show_frontend_message(runtime_, "Settings check", 300);
  driver_.require(ui::frontend_dialogs::dialog_top(), "no message box opened");
  // The shortcut and the direct request are both tried, and neither may open the dialog while the
  // box is up.
  driver_.tap(settings_shortcut);
  request_engine_settings(runtime_);
  driver_.require(!driver_.is_open(), "the dialog opened over a message box");
  // The box has to go before the next cases, or it would still be there to refuse the dialog.
  ui::frontend_dialogs::dialog_click(screen_context(runtime_), "OK");

  auto& state = frontend_session(runtime_).state;
  {
    // Holds for this block. While a package owns the frame the button has an empty rectangle and a
    // request is refused.
    const base::ScopedValue owned{state.state, ui::frontend_state::at::package};
    request_engine_settings(runtime_);
    driver_.require(settings_menu_button(runtime_).empty() && !driver_.is_open(),
                    "the ZQ button or the dialog showed over a frame a package owns");
  }

  driver_.open_by_shortcut("over the main menu");
  const EngineSettings opened_with = driver_.dialog().initial;
  change_wheel_zoom();
  // The screen changes under an open dialog with a change in it. After the tick the dialog must be
  // closed and the change taken back, as Escape would do.
  load(runtime_, Screen::single_player);
  tick_screen_packages(runtime_);
  driver_.require(!driver_.is_open() && !host_.dialog_open && driver_.live() == opened_with,
                  "the dialog stayed open off the main menu");
  load(runtime_, Screen::main_menu);
  // Back on the main menu the same request that was refused above has to work again.
  request_engine_settings(runtime_);
  driver_.require(driver_.is_open(), "the request did not open the dialog");
  escape_closes(driver_);

  // Holds a copy of the whole frontend state, so that what the click on EXIT does to it does not
  // outlast this function.
  const base::ScopedValue kept{state, state};
  exercise_click(runtime_, "EXIT");
  // Reads the flag and clears it in one step. Left set, it would end the run before the checks
  // that follow.
  driver_.require(std::exchange(runtime_.state.quit, false), "EXIT did not end the run");
}

}  // namespace

// Sets no overlay flag itself, unlike looks and refusals, so the caller must already have an
// overlay over the main menu. It leaves the dialog closed and the pointer at rest.
void settings_check::button_under_overlay(SettingsDriver& driver) {
  driver.tell("the main menu under an extension's overlay");
  const StillMenu menu{driver};
  driver.require(!settings_menu_button(driver.runtime).empty(),
                 "the ZQ button does not show under an extension's overlay");
  driver.require(button_at(driver.runtime, upper_corner),
                 "under an extension's overlay the ZQ button is not at 596,12");
  click_check_point(driver.runtime, middle(upper_corner));
  driver.require(driver.is_open() && driver.runtime.state.screen == Screen::main_menu,
                 "under an extension's overlay a click on the ZQ button did not open the dialog");
  escape_closes(driver);
  driver.rest_pointer();
  driver.tell("under an extension's overlay the ZQ button at 596,12 opens the dialog");
}

// The order matters: closing_keys needs the dialog that dialog_covers_menu leaves open.
void settings_check::button_on_menu(SettingsDriver& driver) {
  driver.tell("the main menu");
  MenuButtonCheck check{driver};
  check.looks();
  check.opens();
  check.dialog_covers_menu();
  check.closing_keys();
  check.refusals();
  driver.tell("the ZQ button at 596,436 (596,12 under an overlay), the dialog at 80,78 over the darkened main menu");
}

}  // namespace zq::app
