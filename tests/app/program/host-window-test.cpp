/*
 * Places window rectangles on a display, sends key events to a hidden window to toggle full
 * screen, and lets the play loop paint one frame for a window without focus. The first test is
 * plain arithmetic on rectangles. The second drives one switch state through a series of presses
 * and releases, so its lines depend on their order. The third reads its result from a picture that
 * the output layers fill.
 */
#include "app/core/window/host-window.h"

#include <gtest/gtest.h>

#include "../controls/windowed-game.h"
#include "app/core/options/options.h"
#include "app/drawing/output/output-layers.h"
#include "app/program/play.h"
#include "present/world/viewport.h"

using namespace zq;
using namespace zq::app;

TEST(HostWindow, ComesWhollyOntoTheDisplay) {
  // The margin is a twentieth of the display: 96 of 1920 across and 52 of 1040 down. A window past
  // the right or bottom edge moves back to it, so x 1500 becomes 1920 - 96 - 1000 = 824 and y 500
  // becomes 1040 - 52 - 800 = 188. A width of 2000 shrinks to 1920 - 2 * 96 = 1728 only if the
  // window is resizable. An axis that already fits keeps its place, even at 0.
  const SDL_Rect bounds{0, 0, 1920, 1040};
  const struct {
    SDL_Rect window;
    bool resizable;
    SDL_Rect place;
  } cases[] = {
      {{100, 100, 1000, 800}, true, {100, 100, 1000, 800}},  {{-50, 100, 1000, 800}, true, {96, 100, 1000, 800}},
      {{1500, 500, 1000, 800}, true, {824, 188, 1000, 800}}, {{0, 0, 2000, 800}, true, {96, 0, 1728, 800}},
      {{0, 0, 2000, 800}, false, {96, 0, 2000, 800}},
  };
  for (const auto& c : cases) {
    const SDL_Rect place = window_on_display(c.window, bounds, c.resizable);
    EXPECT_EQ(place.x, c.place.x);
    EXPECT_EQ(place.y, c.place.y);
    EXPECT_EQ(place.w, c.place.w);
    EXPECT_EQ(place.h, c.place.h);
  }
  // A side of zero is replaced by itself, so a known width of 1280 survives beside an unknown
  // height.
  EXPECT_EQ(default_window_size({}), (ScreenSize{1920, 1080}));
  EXPECT_EQ(default_window_size({1280, 0}), (ScreenSize{1280, 1080}));
}

TEST(HostWindow, AltAndEnterSwitchFullScreenOnce) {
  test::HiddenWindow hidden{640, 480};
  FullScreenSwitch full_screen;
  const auto press = [&](u32 type, bool repeat, SDL_Keymod modifiers, SDL_WindowID other = 0) {
    SDL_Event event{};
    event.key.type = static_cast<SDL_EventType>(type);
    event.key.windowID = SDL_GetWindowID(hidden.window) + other;
    event.key.scancode = SDL_SCANCODE_RETURN;
    event.key.key = SDLK_RETURN;
    event.key.mod = modifiers;
    event.key.repeat = repeat;
    return take_full_screen_event(hidden.window, full_screen, event);
  };
  const auto is_full = [&] { return (SDL_GetWindowFlags(hidden.window) & SDL_WINDOW_FULLSCREEN) != 0; };

  EXPECT_FALSE(press(SDL_EVENT_KEY_DOWN, false, SDL_KMOD_NONE));
  EXPECT_FALSE(press(SDL_EVENT_KEY_DOWN, false, SDL_KMOD_LALT, 7)) << "another window";
  EXPECT_FALSE(is_full());
  EXPECT_TRUE(press(SDL_EVENT_KEY_DOWN, false, SDL_KMOD_LALT));
  EXPECT_TRUE(is_full());
  EXPECT_TRUE(press(SDL_EVENT_KEY_DOWN, true, SDL_KMOD_LALT)) << "repeats";
  // The release belongs to the press that was taken, so it is taken too, though Alt is already up.
  // It ends that press: the next release finds nothing to end and is left to others.
  EXPECT_TRUE(press(SDL_EVENT_KEY_UP, false, SDL_KMOD_NONE));
  EXPECT_TRUE(is_full());
  EXPECT_FALSE(press(SDL_EVENT_KEY_UP, false, SDL_KMOD_NONE));
  EXPECT_TRUE(press(SDL_EVENT_KEY_DOWN, false, SDL_KMOD_RALT)) << "before the display has confirmed";
  EXPECT_FALSE(is_full());
}

// Without a compositor it would go on showing what lay over it.
TEST(HostWindow, IsPaintedAgainWhileAnotherHasTheFocus) {
  WindowedGame game;
  game.runtime->options.unattended = false;
  present::world_renderer::Surface picture;
  output_layers(*game.runtime).capture_target = &picture;
  SDL_HideWindow(game.window.window);  // has the focus as long as it shows, for want of others
  SDL_PumpEvents();
  SDL_FlushEvents(SDL_EVENT_FIRST, SDL_EVENT_LAST);
  ASSERT_FALSE(SDL_GetWindowFlags(game.window.window) & SDL_WINDOW_INPUT_FOCUS);
  SDL_Event event{};
  event.type = SDL_EVENT_WINDOW_EXPOSED;
  event.window.windowID = SDL_GetWindowID(game.window.window);
  ASSERT_TRUE(SDL_PushEvent(&event));
  int passes = 0;
  // The condition holds for the first pass only, so the picture can have pixels only if that
  // single pass painted.
  EXPECT_TRUE(play_while(*game.runtime, [&] { return passes++ == 0; }));
  EXPECT_FALSE(picture.pixels.empty());
}
