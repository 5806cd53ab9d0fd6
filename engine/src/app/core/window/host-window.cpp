/*
 * Keeps the window in step with what the player asks for and what SDL later confirms. A switch of
 * full screen is asynchronous: switch_full_screen notes the request in FullScreenSwitch, the enter
 * and leave events settle it, and the window events that follow give restore_window further
 * chances to bring the window back onto its display. The caller therefore has to pass its events
 * through take_full_screen_event with the same FullScreenSwitch. The rest finds sizes for the
 * window and applies them.
 */
#include "app/core/window/host-window.h"

#include <algorithm>
#include <cstdio>
#include <limits>

#include "platform/forms/loop.h"

namespace zq::app {
namespace {

// Serves two waits: how long an unconfirmed switch counts for more than the window's flag, and how
// long after leaving full screen the window may still be moved.
constexpr u64 switch_believed_ms = 2000;

bool has_flag(SDL_Window* window, SDL_WindowFlags flag) { return (SDL_GetWindowFlags(window) & flag) != 0; }

// What fits is left alone, even without a margin. Otherwise a margin of a twentieth is kept: with
// start 0 and room 1000, a length of 300 at 900 moves to 650, and at -20 to 50. A length of 950
// that doesn't fit goes to 50 and shrinks to 900 if it may.
void fit_axis(int& position, int& length, i64 start, i64 room, bool resizable) {
  if (position >= start && i64{position} + length <= start + room) return;
  const i64 margin = room / 20, span = room - 2 * margin;
  const bool off_far_end = position >= start;
  if (length > span) {
    position = static_cast<int>(start + margin);
    if (resizable) length = static_cast<int>(std::max<i64>(span, 1));
  } else {
    position = static_cast<int>(off_far_end ? start + room - margin - length : start + margin);
  }
}

bool usable_bounds(SDL_Window* window, SDL_DisplayID display, SDL_Rect& bounds) {
  // Display 0 stands for none noted yet; then, or when that display can't be asked, the window's
  // present one serves.
  return (display && SDL_GetDisplayUsableBounds(display, &bounds)) ||
         SDL_GetDisplayUsableBounds(SDL_GetDisplayForWindow(window), &bounds);
}

// In full screen this only notes the display, which is needed once the window has left it.
// Afterwards each call tries again until the window is in place or the time has run out, so a
// window that the player moves later is not pulled back.
void restore_window(SDL_Window* window, FullScreenSwitch& full_screen) {
  if (has_flag(window, SDL_WINDOW_FULLSCREEN)) {
    full_screen.display = SDL_GetDisplayForWindow(window);
  } else if (full_screen.restore && SDL_GetTicks() - full_screen.restore_since < switch_believed_ms) {
    full_screen.restore = !bring_window_on_display(window, full_screen.display);
  }
}

bool is_window_event(u32 type) { return type >= SDL_EVENT_WINDOW_SHOWN && type <= SDL_EVENT_WINDOW_HDR_STATE_CHANGED; }

bool moves_pointer_bounds(u32 type) {
  switch (type) {
    case SDL_EVENT_WINDOW_SHOWN:
    case SDL_EVENT_WINDOW_HIDDEN:
    case SDL_EVENT_WINDOW_RESIZED:
    case SDL_EVENT_WINDOW_PIXEL_SIZE_CHANGED:
    case SDL_EVENT_WINDOW_MINIMIZED:
    case SDL_EVENT_WINDOW_RESTORED:
    case SDL_EVENT_WINDOW_FOCUS_GAINED:
    case SDL_EVENT_WINDOW_FOCUS_LOST:
    case SDL_EVENT_WINDOW_DISPLAY_CHANGED:
    case SDL_EVENT_WINDOW_ENTER_FULLSCREEN:
    case SDL_EVENT_WINDOW_LEAVE_FULLSCREEN:
      return true;
    default:
      return false;
  }
}

void note_confirmation(FullScreenSwitch& full_screen, bool entered) {
  // A confirmation of an older request leaves the newer one pending. If the player has already
  // asked for full screen again when the leaving is confirmed, the window isn't moved either.
  if (full_screen.target == entered) full_screen.pending = false;
  full_screen.restore = !entered && !(full_screen.pending && full_screen.target);
  if (!entered) full_screen.restore_since = SDL_GetTicks();
}

bool take_key(SDL_Window* window, FullScreenSwitch& full_screen, const SDL_KeyboardEvent& key) {
  const bool down = key.type == SDL_EVENT_KEY_DOWN;
  // The key stays taken until it is released, even if Alt was let go first. Otherwise the game
  // would see repetitions or a release of an Enter whose press it never got.
  if (full_screen.held_key != SDL_SCANCODE_UNKNOWN && full_screen.held_key == key.scancode && (!down || key.repeat)) {
    if (!down) full_screen.held_key = SDL_SCANCODE_UNKNOWN;
    return true;
  }
  if (!down) return false;
  const bool enter = key.key == SDLK_RETURN || key.key == SDLK_KP_ENTER;
  if (!enter || !(key.mod & SDL_KMOD_ALT)) {
    // A fresh press of the noted key means that its release never arrived. Forgetting it lets this
    // press and its release through as a pair.
    if (full_screen.held_key == key.scancode) full_screen.held_key = SDL_SCANCODE_UNKNOWN;
    return false;
  }
  // Reached when Alt joins an Enter that was already down: the event is taken, but nothing
  // switches.
  if (key.repeat) return true;
  full_screen.held_key = key.scancode;
  if (!window) return true;
  // Before the switch, this notes the display while the window is still in full screen. The call
  // after it starts the move at once if the window has already left.
  restore_window(window, full_screen);
  if (switch_full_screen(window, full_screen)) {
    restore_window(window, full_screen);
  } else {
    std::fprintf(stderr, "zaqmire: switching full screen failed: %s\n", SDL_GetError());
  }
  return true;
}

u16 side(int length) { return static_cast<u16>(std::min<int>(length, std::numeric_limits<u16>::max())); }

}  // namespace

bool take_full_screen_event(SDL_Window* window, FullScreenSwitch& full_screen, const SDL_Event& event) {
  const bool key = event.type == SDL_EVENT_KEY_DOWN || event.type == SDL_EVENT_KEY_UP;
  const bool of_window = is_window_event(event.type);
  const SDL_WindowID id = of_window ? event.window.windowID : key ? event.key.windowID : 0;
  // An event of another window is refused here. Without a window, or with an event that names
  // none, the check is passed over.
  if (window && id && id != SDL_GetWindowID(window)) return false;
  if (key) return take_key(window, full_screen, event.key);
  if (!of_window) return false;

  if (window && moves_pointer_bounds(event.type)) keep_pointer_on_screen(window);
  if (event.type == SDL_EVENT_WINDOW_ENTER_FULLSCREEN) note_confirmation(full_screen, true);
  if (event.type == SDL_EVENT_WINDOW_LEAVE_FULLSCREEN) note_confirmation(full_screen, false);
  if (window) restore_window(window, full_screen);
  return false;
}

bool switch_full_screen(SDL_Window* window, FullScreenSwitch& full_screen) {
  // The window's flag lags behind the request. If full screen was asked for 100 ms ago and the
  // flag still says windowed, a second press goes by the target and asks for the window again.
  const bool waiting = full_screen.pending && SDL_GetTicks() - full_screen.requested_at < switch_believed_ms;
  const bool now_full = waiting ? full_screen.target : has_flag(window, SDL_WINDOW_FULLSCREEN);
  if (!SDL_SetWindowFullscreen(window, !now_full)) return false;
  full_screen.target = !now_full;
  full_screen.pending = true;
  // Only leaving full screen calls for a move; entering it cancels one that is still due.
  full_screen.restore = now_full;
  full_screen.requested_at = full_screen.restore_since = SDL_GetTicks();
  return true;
}

void keep_pointer_on_screen(SDL_Window* window) {
  if (window)
    // A grab would also raise the game over the window menu and what that has opened.
    SDL_SetWindowMouseGrab(window, has_flag(window, SDL_WINDOW_FULLSCREEN) &&
                                       has_flag(window, SDL_WINDOW_INPUT_FOCUS) && !platform::forms::any_shown());
}

void release_pointer(SDL_Window* window) {
  if (window) SDL_SetWindowMouseGrab(window, false);
}

SDL_Rect window_on_display(SDL_Rect window, const SDL_Rect& bounds, bool resizable) {
  fit_axis(window.x, window.w, bounds.x, bounds.w, resizable);
  fit_axis(window.y, window.h, bounds.y, bounds.h, resizable);
  return window;
}

bool bring_window_on_display(SDL_Window* window, SDL_DisplayID display) {
  // False makes restore_window try again at a later event, as the window has no ordinary place
  // yet.
  if (has_flag(window, SDL_WINDOW_FULLSCREEN | SDL_WINDOW_HIDDEN | SDL_WINDOW_MINIMIZED)) return false;
  if (has_flag(window, SDL_WINDOW_MAXIMIZED)) return true;
  int top = 0, left = 0, bottom = 0, right = 0;
  const bool known = SDL_GetWindowBordersSize(window, &top, &left, &bottom, &right);
  // Borders of zero on a window that should have a frame are taken as not yet known. Placing it
  // now could leave the title bar outside the display.
  if (known && !has_flag(window, SDL_WINDOW_BORDERLESS) && !top && !left && !bottom && !right) return false;
  SDL_Rect bounds{}, place{};
  if (!usable_bounds(window, display, bounds) || !SDL_GetWindowPosition(window, &place.x, &place.y) ||
      !SDL_GetWindowSize(window, &place.w, &place.h)) {
    // Without these measures there is nothing to work with, so true ends the attempts.
    return true;
  }
  // SDL's position and size leave out the frame, while the whole window has to fit. With a top
  // border of 30, content at 0 puts the frame at -30; on a usable height of 1000 starting at 0, a
  // window that fits is moved to 50 and its content to 80.
  const SDL_Rect outer{place.x - left, place.y - top, place.w + left + right, place.h + top + bottom};
  const SDL_Rect fitted = window_on_display(outer, bounds, has_flag(window, SDL_WINDOW_RESIZABLE));
  const int x = left + fitted.x, y = top + fitted.y;
  if ((x != place.x || y != place.y) && !SDL_SetWindowPosition(window, x, y)) return true;
  const int width = std::max(fitted.w - left - right, 1), height = std::max(fitted.h - top - bottom, 1);
  if (width != place.w || height != place.h) SDL_SetWindowSize(window, width, height);
  return true;
}

ScreenSize desktop_size() {
  const SDL_DisplayMode* mode = SDL_GetDesktopDisplayMode(SDL_GetPrimaryDisplay());
  return mode && mode->w > 0 && mode->h > 0 ? ScreenSize{side(mode->w), side(mode->h)} : ScreenSize{};
}

ScreenSize usable_window_area() {
  SDL_Rect area{};
  const bool known = SDL_GetDisplayUsableBounds(SDL_GetPrimaryDisplay(), &area) && area.w > 0 && area.h > 0;
  return known ? ScreenSize{side(area.w), side(area.h)} : ScreenSize{};
}

// A side of 0 means unknown and gets the largest value. A usable 1280 by 800 stays as it is, and
// 2560 by 1400 becomes 1920 by 1080.
ScreenSize default_window_size(ScreenSize usable) {
  constexpr ScreenSize largest{1920, 1080};
  return {usable.width ? std::min(usable.width, largest.width) : largest.width,
          usable.height ? std::min(usable.height, largest.height) : largest.height};
}

void report_window_size(SDL_Window* window, ScreenSize desktop, bool in_game_mode) {
  int width = 0, height = 0;
  if (!SDL_GetWindowSize(window, &width, &height)) return;
  std::printf("zaqmire: window: %dx%d", width, height);
  if (desktop) {
    std::printf(" on a %dx%d desktop", desktop.width, desktop.height);
  } else {
    std::printf(" on a desktop of unknown size");
  }
  std::printf(", %s Steam's Game Mode\n", in_game_mode ? "in" : "outside");
}

void take_screen_size(SDL_Window* window, ScreenSize size, bool full_screen) {
  SDL_DisplayMode mode{};
  // The mode is set before full screen is entered, so that the switch can use it. When no mode is
  // found or it is refused, full screen is still attempted.
  const bool found =
      SDL_GetClosestFullscreenDisplayMode(SDL_GetDisplayForWindow(window), size.width, size.height, 0, false, &mode);
  if (found && !SDL_SetWindowFullscreenMode(window, &mode)) {
    std::fprintf(stderr, "zaqmire: the %dx%d display mode was refused: %s\n", size.width, size.height, SDL_GetError());
  }
  if (full_screen && !SDL_SetWindowFullscreen(window, true))
    std::fprintf(stderr, "zaqmire: full screen was refused: %s\n", SDL_GetError());
}

}  // namespace zq::app
