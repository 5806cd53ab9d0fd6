// What only those need who play with gamepads.
#pragma once

#include <SDL3/SDL.h>

inline constexpr SDL_EventType SDL_EVENT_GAMEPAD_STEAM_HANDLE_UPDATED = SDL_EventType(0x65B);

bool SDL_HasGamepad();
Uint64 SDL_GetGamepadSteamHandle(SDL_Gamepad* gamepad);  // 0: SDL 2 doesn't tell it
