// Pads, fingers and keys that SDL 2 finds reach the program as those of SDL 3.
#include <SDL3/SDL.h>
#include <gtest/gtest.h>

#if __has_include(<dlfcn.h>)
#include <dlfcn.h>

#include <cstring>
#include <string>
#include <thread>

namespace {

// Empties the queue and tells the gamepad events in it as words, in order, so that a test can
// compare one string. A pad is opened as soon as it is added, because its buttons and axes are
// reported only then. Axis moves up to 30000 either way are left out, so the tests see full
// deflections and no small changes.
std::string gamepad_events() {
  std::string told;
  for (SDL_Event event; SDL_PollEvent(&event);) {
    if (event.type == SDL_EVENT_GAMEPAD_ADDED && SDL_OpenGamepad(event.gdevice.which)) told += "added ";
    if (event.type == SDL_EVENT_GAMEPAD_REMOVED) told += "removed ";
    if (event.type == SDL_EVENT_GAMEPAD_BUTTON_DOWN) told += "down " + std::to_string(event.gbutton.button) + " ";
    if (event.type == SDL_EVENT_GAMEPAD_BUTTON_UP) told += "up " + std::to_string(event.gbutton.button) + " ";
    if (event.type == SDL_EVENT_GAMEPAD_AXIS_MOTION && std::abs(event.gaxis.value) > 30'000) {
      told += "axis " + std::to_string(event.gaxis.axis) + (event.gaxis.value > 0 ? "+ " : "- ");
    }
  }
  return told;
}

}  // namespace

TEST(RealPads, AreAddedPlayedWithAndRemoved) {
  // The handle is had only if SDL 2 is already loaded beneath SDL 3's functions; otherwise there
  // is nothing to translate and the test is skipped.
  void* sdl2 = dlopen("libSDL2-2.0.so.0", RTLD_LAZY | RTLD_NOLOAD);
  if (!sdl2) GTEST_SKIP() << "this is SDL 3 itself";
  // SDL 2's own virtual joysticks stand in for hardware.
  const auto attach = reinterpret_cast<int (*)(int, int, int, int)>(dlsym(sdl2, "SDL_JoystickAttachVirtual"));
  const auto open = reinterpret_cast<void* (*)(int)>(dlsym(sdl2, "SDL_JoystickOpen"));
  const auto set_button = reinterpret_cast<int (*)(void*, int, Uint8)>(dlsym(sdl2, "SDL_JoystickSetVirtualButton"));
  const auto set_axis = reinterpret_cast<int (*)(void*, int, Sint16)>(dlsym(sdl2, "SDL_JoystickSetVirtualAxis"));
  const auto detach = reinterpret_cast<int (*)(int)>(dlsym(sdl2, "SDL_JoystickDetachVirtual"));
  ASSERT_TRUE(SDL_Init(SDL_INIT_GAMEPAD)) << SDL_GetError();
  // Takes away the events of pads that the machine itself may have.
  gamepad_events();

  // Six axes, fifteen buttons and no hats.
  const int device = attach(SDL_JOYSTICK_TYPE_GAMEPAD, 6, 15, 0);
  void* joystick = open(device);
  ASSERT_TRUE(joystick);
  // A raw trigger axis is released at its lowest value; left at 0 it would count as half pulled.
  set_axis(joystick, SDL_GAMEPAD_AXIS_RIGHT_TRIGGER, -32768);
  EXPECT_EQ(gamepad_events(), "added ");
  set_button(joystick, SDL_GAMEPAD_BUTTON_DPAD_UP, 1);
  // SDL_GAMEPAD_BUTTON_DPAD_UP is 11, so the number comes through unchanged.
  EXPECT_EQ(gamepad_events(), "down 11 ");
  set_button(joystick, SDL_GAMEPAD_BUTTON_DPAD_UP, 0);
  EXPECT_EQ(gamepad_events(), "up 11 ");
  // SDL 2 learns of this press while the program waits.
  std::jthread player{[&] {
    SDL_Delay(30);
    set_button(joystick, SDL_GAMEPAD_BUTTON_EAST, 1);
  }};
  SDL_Event woken{};
  // Other events may wake the wait first and are passed over; after 120 seconds without any the
  // loop gives up and the check below fails.
  while (SDL_WaitEventTimeout(&woken, 120'000) && woken.type != SDL_EVENT_GAMEPAD_BUTTON_DOWN) {
  }
  EXPECT_EQ(woken.type, SDL_EVENT_GAMEPAD_BUTTON_DOWN);
  // The thread has to be done with the joystick before this one uses it again.
  player.join();
  set_button(joystick, SDL_GAMEPAD_BUTTON_EAST, 0);
  gamepad_events();
  set_axis(joystick, SDL_GAMEPAD_AXIS_LEFTY, -32768);
  set_axis(joystick, SDL_GAMEPAD_AXIS_RIGHT_TRIGGER, 32767);
  // Axis 1 is the left stick's Y, pushed to its negative end, and axis 5 the right trigger, fully
  // pulled.
  EXPECT_EQ(gamepad_events(), "axis 1- axis 5+ ");
  detach(device);
  EXPECT_EQ(gamepad_events(), "removed ");
  SDL_Quit();
  dlclose(sdl2);
}

TEST(RealFingersAndKeys, ArriveAsTheNewerLibraryReportsThem) {
  void* sdl2 = dlopen("libSDL2-2.0.so.0", RTLD_LAZY | RTLD_NOLOAD);
  if (!sdl2) GTEST_SKIP() << "this is SDL 3 itself";
  const auto push = reinterpret_cast<int (*)(void*)>(dlsym(sdl2, "SDL_PushEvent"));
  const auto arrives = [&](const auto& old_event, Uint32 type) {
    // An SDL 2 event takes 56 bytes and the push may copy them all, so the shorter structs below
    // are set into zeros of that size. The alignment suits their 64-bit members.
    alignas(8) char bytes[56]{};
    std::memcpy(bytes, &old_event, sizeof old_event);
    push(bytes);
    SDL_Event event{};
    // Events of other types are dropped. If the wanted one never comes, the last event seen is
    // returned, and the checks on its contents are what notices.
    while (SDL_PollEvent(&event) && event.type != type) {
    }
    return event;
  };
  SDL_SetHint("SDL_VIDEO_DRIVER", "dummy");
  ASSERT_TRUE(SDL_Init(SDL_INIT_VIDEO)) << SDL_GetError();
  SDL_Window* window = SDL_CreateWindow("", 1280, 720, 0);
  SDL_Renderer* renderer = SDL_CreateRenderer(window, "software");
  SDL_SetRenderLogicalPresentation(renderer, 640, 480, SDL_LOGICAL_PRESENTATION_LETTERBOX);
  SDL_RenderClear(renderer);
  SDL_RenderPresent(renderer);
  // SDL 2 has text input switched on from the start, SDL 3 does not.
  EXPECT_FALSE(SDL_TextInputActive(window));

  // The members are laid out as in SDL 2's finger event, where x and y are fractions of the
  // window.
  const struct {
    Uint32 type = 0x700, time = 0;
    Sint64 screen = 1, finger = 1;
    float x = 0.25f, y = 0.5f, dx = 0, dy = 0, pressure = 1;
    Uint32 window;
  } finger{.window = SDL_GetWindowID(window)};
  SDL_Event touched = arrives(finger, SDL_EVENT_FINGER_DOWN);
  SDL_ConvertEventToRenderCoordinates(renderer, &touched);
  // 640 x 480 fits 1280 x 720 at a scale of 1.5, so it is 960 wide between bars of 160. The finger
  // is at 0.25 * 1280 = 320 in the window, and (320 - 160) / 1.5 = 106.7 in the picture.
  EXPECT_NEAR(touched.tfinger.x, 106.7, 0.1);

  // This is SDL 2's key event. Its pressed state is one byte followed by the repeat flag, so down
  // = 1 sets the state and leaves repeat at 0 on a little-endian machine.
  const struct {
    Uint32 type = 0x300, time = 0, window = 0, down = 1;
    Sint32 place = SDL_SCANCODE_A, letter = U'ф';
  } cyrillic;
  // A layout without Latin letters must still give SDLK_A for the key at that place, or shortcuts
  // on letters would stop working.
  EXPECT_EQ(arrives(cyrillic, SDL_EVENT_KEY_DOWN).key.key, SDLK_A);
  SDL_DestroyRenderer(renderer);
  SDL_DestroyWindow(window);
  SDL_Quit();
  dlclose(sdl2);
}
#endif
