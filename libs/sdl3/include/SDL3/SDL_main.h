// The program's main function, run by the library.
#pragma once

#include <SDL3/SDL.h>

int SDL_main(int argc, char* argv[]);

#ifndef SDL_MAIN_HANDLED
int main(int argc, char* argv[]) { return SDL_RunApp(argc, argv, SDL_main, nullptr); }
#define main SDL_main
#endif
