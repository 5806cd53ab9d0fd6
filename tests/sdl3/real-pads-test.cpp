// A controller that SDL 2 finds reaches the program as a gamepad of SDL 3.
#include <SDL3/SDL.h>
#include <gtest/gtest.h>

#if __has_include(<dlfcn.h>)
#include <dlfcn.h>

#include <string>

namespace {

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
  void* sdl2 = dlopen("libSDL2-2.0.so.0", RTLD_LAZY | RTLD_NOLOAD);
  if (!sdl2) GTEST_SKIP() << "this is SDL 3 itself";
  // SDL 2's own virtual joysticks stand in for hardware.
  const auto attach = reinterpret_cast<int (*)(int, int, int, int)>(dlsym(sdl2, "SDL_JoystickAttachVirtual"));
  const auto open = reinterpret_cast<void* (*)(int)>(dlsym(sdl2, "SDL_JoystickOpen"));
  const auto set_button = reinterpret_cast<int (*)(void*, int, Uint8)>(dlsym(sdl2, "SDL_JoystickSetVirtualButton"));
  const auto set_axis = reinterpret_cast<int (*)(void*, int, Sint16)>(dlsym(sdl2, "SDL_JoystickSetVirtualAxis"));
  const auto detach = reinterpret_cast<int (*)(int)>(dlsym(sdl2, "SDL_JoystickDetachVirtual"));
  ASSERT_TRUE(SDL_Init(SDL_INIT_GAMEPAD)) << SDL_GetError();
  gamepad_events();

  const int device = attach(SDL_JOYSTICK_TYPE_GAMEPAD, 6, 15, 0);
  void* joystick = open(device);
  ASSERT_TRUE(joystick);
  set_axis(joystick, SDL_GAMEPAD_AXIS_RIGHT_TRIGGER, -32768);
  EXPECT_EQ(gamepad_events(), "added ");
  set_button(joystick, SDL_GAMEPAD_BUTTON_DPAD_UP, 1);
  EXPECT_EQ(gamepad_events(), "down 11 ");
  set_button(joystick, SDL_GAMEPAD_BUTTON_DPAD_UP, 0);
  EXPECT_EQ(gamepad_events(), "up 11 ");
  set_axis(joystick, SDL_GAMEPAD_AXIS_LEFTY, -32768);
  set_axis(joystick, SDL_GAMEPAD_AXIS_RIGHT_TRIGGER, 32767);
  EXPECT_EQ(gamepad_events(), "axis 1- axis 5+ ");
  detach(device);
  EXPECT_EQ(gamepad_events(), "removed ");
  SDL_Quit();
  dlclose(sdl2);
}
#endif
