// The check of the front end's controls over its screens: the settings dialog, and Alt+Enter.
#include <SDL3/SDL.h>

#include <algorithm>

#include "app/core/runtime/runtime.h"
#include "app/drawing/output/frame-painter.h"
#include "app/drawing/output/output-layers.h"
#include "app/drawing/output/render.h"
#include "app/match/console/chat-line.h"
#include "app/match/view/camera/match-camera.h"
#include "app/program/frame.h"
#include "app/screens/frontend/frontend-services.h"
#include "app/screens/settings/apply-settings.h"
#include "app/screens/settings/dialog-actions.h"
#include "app/screens/settings/menu-host.h"
#include "checks/front-end/controls-check.h"
#include "checks/front-end/screen-driver.h"
#include "ui/dialogs/dialog-input.h"
#include "ui/engine-settings/dialog/dialog.h"
#include "ui/engine-settings/drawing/dialog-layout.h"

namespace zq::app {
namespace {

namespace settings = ui::engine_settings;
using ui::frontend_dialogs::dialog_count;

// Finds the control in the dialog's current layout and clicks its centre. The layout is worked out
// on each call, since an earlier click may have changed the page and moved the parts.
void click_overlay_control(ScreenDriver& driver, i32 control) {
  const settings::Dialog* dialog = engine_settings_dialog(driver.runtime);
  driver.require(dialog, "the settings overlay closed before a control click");
  const auto parts = dialog_layout(*dialog, nullptr);
  const auto part = std::ranges::find(parts, control, &settings::LayoutPart::control);
  driver.require(part != parts.end(), "the settings overlay does not show its requested control");
  // The rectangles are relative to the dialog, so its corner is added. A part at x 20 with width
  // 101 is clicked at menu_dialog_x + 70, as the half is rounded down.
  driver.click_at(
      {menu_dialog_x + part->rect.x + part->rect.width / 2, menu_dialog_y + part->rect.y + part->rect.height / 2});
}

// Switches the window's mode on different screens and checks size, pointer and input after each
// switch. The window is looked up once, so it has to remain the same one for the object's
// lifetime. Whether the pointer was ever kept is gathered over all the runs.
class WindowSwitching {
 public:
  explicit WindowSwitching(ScreenDriver& driver)
      : driver_(driver), runtime_(driver.runtime), window_(runtime_.sdl.window) {}

  void there_and_back(const std::string& where, const std::string& picture);
  void over_message_box();
  void over_chat_line();
  bool pointer_was_kept() const { return pointer_kept_; }

 private:
  bool full_screen() const { return SDL_GetWindowFlags(window_) & SDL_WINDOW_FULLSCREEN; }

  // Measured in pixels and not in window coordinates, so that it can be compared with the
  // renderer's output on displays that scale.
  std::string geometry() const {
    int width = 0, height = 0;
    SDL_GetWindowSizeInPixels(window_, &width, &height);
    return joined(width, 'x', height);
  }

  // Uses window coordinates throughout, to match the display's usable bounds. Touching an edge is
  // allowed: with a usable width of 1920 from 0, a window at 100 may be 1820 wide but not 1821. If
  // any SDL query fails, the window counts as outside.
  bool within_display() const {
    SDL_Rect place{}, usable{};
    return SDL_GetWindowPosition(window_, &place.x, &place.y) && SDL_GetWindowSize(window_, &place.w, &place.h) &&
           SDL_GetDisplayUsableBounds(SDL_GetDisplayForWindow(window_), &usable) && place.x >= usable.x &&
           place.y >= usable.y && place.x + place.w <= usable.x + usable.w && place.y + place.h <= usable.y + usable.h;
  }

  // On a menu the renderer's output size is enough. In a match the canvas and the battlefield's
  // layer have to fit too, and the layer is looked at last because that test draws a frame.
  bool screen_follows() const {
    int width = 0, height = 0;
    SDL_GetRenderOutputSize(runtime_.sdl.renderer, &width, &height);
    const auto& canvas = runtime_.layout;
    return joined(width, 'x', height) == geometry() &&
           (runtime_.state.screen != Screen::match ||
            (canvas.canvas_width == width && canvas.canvas_height == height && layers_follow()));
  }

  // Of the next frame. Only where the processor draws it does the battlefield have a layer of its own.
  bool layers_follow() const {
    // Drawn first so that the layer read below belongs to the present layout and not to the size
    // before the switch.
    render(runtime_);
    if (flat_painter(runtime_) != FramePainter::processor) return true;
    const auto& layer = output_layers(runtime_).battlefield.grid;
    const auto [width, height] = battlefield_size(runtime_.layout);
    return layer.width == static_cast<u32>(width) && layer.height == static_cast<u32>(height);
  }

  // Alt may be let go before the key, which repeats as long as it is held.
  void hold_alt(u32 key, i32 repeats, u16 while_repeating = SDL_KMOD_LALT) {
    driver_.key_down({key, SDL_KMOD_LALT});
    // The repeats must not switch again. Three of them make four presses in all, so a window that
    // switched on each would end in its old mode and be caught. With two repeats, three switches
    // would look like one.
    for (i32 i = 0; i < repeats; ++i) driver_.key_down({key, while_repeating, true});
    driver_.key_up({key, while_repeating});
    // A window system may carry out a change of mode later than asked, so size and flags are read
    // only after this.
    driver_.settle_window();
  }

  void tap_enter() {
    driver_.key_down({SDLK_RETURN});
    driver_.key_up({SDLK_RETURN});
  }

  // The pointer has to be held exactly when the window is full screen and has the input focus.
  // Full screen without the focus must leave it free.
  void expect_pointer(const std::string& where) {
    const bool grabbed = SDL_GetWindowMouseGrab(window_);
    if (full_screen() && (SDL_GetWindowFlags(window_) & SDL_WINDOW_INPUT_FOCUS)) {
      driver_.expect(grabbed, "full screen does not keep the pointer on the window " + where);
    } else {
      driver_.expect(!grabbed, "the pointer is held in a window or without the focus " + where);
    }
    // Once true it stays true, so a single success in any run is enough for pointer_was_kept.
    pointer_kept_ |= grabbed && full_screen();
  }

  ScreenDriver& driver_;
  Runtime& runtime_;
  SDL_Window* window_;
  bool pointer_kept_ = false;
};

// Goes to the other mode with Enter and back with the keypad's Enter, so both keys are tried. It
// works from either mode and expects the screen, the mode and, where possible, the size to be as
// before.
void WindowSwitching::there_and_back(const std::string& where, const std::string& picture) {
  const Screen screen = runtime_.state.screen;
  // Full screen counts as placed without looking at the bounds. A window that already hangs over
  // its display's edge may be moved or resized on return, so it is only asked to come back inside;
  // the others must regain their exact size.
  const bool was_full = full_screen(), placed = was_full || within_display();
  const std::string before = geometry();

  hold_alt(SDLK_RETURN, 3);
  const std::string switched = geometry();
  driver_.expect(full_screen() != was_full, "Alt+Enter did not switch the window's mode " + where);
  driver_.expect(screen_follows(), "the screen does not follow the window's size " + where);
  expect_pointer(where);
  driver_.presented_checkpoint(picture + "-switched");

  hold_alt(SDLK_KP_ENTER, 3);
  driver_.expect(full_screen() == was_full, "Alt+keypad Enter did not switch the window back " + where);
  if (placed) {
    driver_.expect(geometry() == before, joined("the window came back at ", geometry(), ", not ", before, ' ', where));
  } else {
    driver_.expect(within_display(), joined("the window came back off its display at ", geometry(), ' ', where));
  }
  driver_.expect(screen_follows(),
                 joined("the screen does not follow the window's size ", geometry(), " back ", where));
  driver_.expect(runtime_.state.screen == screen, "Alt+Enter left the screen it was pressed on " + where);
  expect_pointer(where + " back");
  driver_.presented_checkpoint(picture + "-back");
  driver_.tell(joined("Alt+Enter ", where, " switched to ", was_full ? "a window" : "full screen", " (", before, " to ",
                      switched, ") and back at ", geometry()));
}

// Needs SINGLE.GUI with no other dialog open. The box is closed by Enter, which makes it a good
// test of whether a held Alt+Enter leaks through as a plain Enter.
void WindowSwitching::over_message_box() {
  show_frontend_message(runtime_, "Alt+Enter", 300, true, false);
  driver_.require(dialog_count() == 1, "the message box did not open");
  const bool was_full = full_screen();
  hold_alt(SDLK_RETURN, 3);
  driver_.expect(full_screen() != was_full, "Alt+Enter did not switch over a message box");
  driver_.expect(dialog_count() == 1, "a held Alt+Enter pressed the message box's OK");
  driver_.presented_checkpoint("alt-enter-box");
  // Here Alt is gone before the repeats arrive, so they look like plain Enter and could press OK.
  hold_alt(SDLK_RETURN, 3, SDL_KMOD_NONE);
  driver_.expect(full_screen() == was_full, "a second Alt+Enter over a message box did not switch back");
  driver_.expect(dialog_count() == 1, "Enter held on after Alt was let go pressed the message box's OK");
  // A fresh Enter has to close the box. This also shows that it does listen to the key, so the
  // checks above did not pass merely because it was deaf.
  tap_enter();
  driver_.expect(!dialog_count(), "Enter did not close the message box");
  driver_.require_screen(Screen::single_player, "the message box left SINGLE.GUI");
}

// Has to follow there_and_back in a match: the first check looks at what the Alt+Enter presses
// made there have left behind.
void WindowSwitching::over_chat_line() {
  driver_.expect(!chat_open(runtime_), "a held Alt+Enter opened the chat line in a match");
  tap_enter();
  driver_.require(chat_open(runtime_), "Enter did not open the chat line");
  const bool was_full = full_screen();
  hold_alt(SDLK_RETURN, 3);
  driver_.expect(full_screen() != was_full, "Alt+Enter did not switch over the chat line");
  // The line has to be both open and empty: submitting would close it, and a key taken as input
  // could leave text in it.
  driver_.expect(chat_open(runtime_) && runtime_.chat.get()->text.empty(),
                 "Alt+Enter submitted or changed the open chat line");
  // A single press without repeats switches back, since holding the key was already tried above.
  hold_alt(SDLK_RETURN, 0);
  driver_.expect(full_screen() == was_full, "a second Alt+Enter over the chat line did not switch back");
  driver_.key_down({SDLK_ESCAPE});
  driver_.expect(!chat_open(runtime_), "Escape did not close the chat line");
}

}  // namespace

void controls_check::settings_overlay(ScreenDriver& driver) {
  using settings::Page;
  // The name goes into the messages and the picture's name, while the page gives both the control
  // to click and the page expected afterwards.
  constexpr struct {
    const char* name;
    Page page;
  } sections[] = {{"mods", Page::mods},         {"controls", Page::controls},  {"common-tweaks", Page::common_tweaks},
                  {"language", Page::language}, {"graphics", Page::graphics},  {"audio", Page::audio},
                  {"gameplay", Page::gameplay}, {"developer", Page::developer}};
  Runtime& runtime = driver.runtime;
  // Opening the dialog must not change the screen, so both conditions are tested together after
  // each step.
  const auto open_over_menu = [&] {
    return runtime.state.screen == Screen::single_player && engine_settings_dialog(runtime);
  };
  // A copy, so that the comparison after Cancel is with the values from before the dialog opened.
  const settings::EngineSettings before = engine_settings(runtime);
  driver.click("Options");
  driver.require(open_over_menu(), "Options did not open the settings overlay over its parent menu");
  driver.require(engine_settings_dialog(runtime)->kind == settings::DialogKind::engine,
                 "Options did not open the engine settings dialog");
  for (const auto& [name, page] : sections) {
    click_overlay_control(driver, page_control(page));
    driver.require(open_over_menu(), "a settings section click closed the overlay or left its parent menu");
    const settings::Dialog& dialog = *engine_settings_dialog(runtime);
    driver.require(dialog.page == page, joined("a settings section click did not show ", name));
    driver.key_down({SDLK_END});  // so that there is a way back
    driver.key_down({SDLK_HOME});
    // The scroll position is read only after a tick, so that what the keys set going has a chance
    // to take effect. A page too short to scroll passes as well, being at 0 throughout.
    idle_tick(runtime);
    driver.require(dialog.page_scroll[static_cast<std::size_t>(page)] == 0,
                   "Home did not return the settings section to its first rows");
    driver.checkpoint(joined("options-", name));
  }
  click_overlay_control(driver, settings::control::cancel);
  driver.require(!engine_settings_dialog(runtime) && runtime.state.screen == Screen::single_player,
                 "Cancel did not close the settings overlay and return to SINGLE.GUI");
  driver.expect(engine_settings(runtime) == before, "Cancel changed the parent menu's settings");
  driver.checkpoint("options-cancelled");
}

// Starts on SINGLE.GUI and ends in a match. The order matters: the message box is tried before
// leaving the menu, and the chat line after the switches in the match.
void controls_check::window_switching(ScreenDriver& driver) {
  Runtime& runtime = driver.runtime;
  WindowSwitching switching{driver};
  switching.there_and_back("on a menu", "alt-enter-menu");
  switching.over_message_box();
  driver.click("Skirmish");
  driver.require_screen(Screen::skirmish, "Skirmish did not open SKIRMISH.GUI");
  exercise_click(runtime, "Start");
  driver.require(runtime.state.screen == Screen::match && runtime.match, "Start did not enter a match");
  apply_output_mode(runtime);
  switching.there_and_back("in a match", "alt-enter-match");
  switching.over_chat_line();
  // The pointer check depends on the focus, which a real desktop may withhold, so never having
  // held the pointer is a failure only under SDL's dummy driver. The string_view makes this a
  // comparison of the names and not of two pointers.
  driver.expect(switching.pointer_was_kept() || SDL_GetCurrentVideoDriver() != std::string_view{"dummy"},
                "full screen never kept the pointer on the window");
}

}  // namespace zq::app
