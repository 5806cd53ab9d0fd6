// Stage input: the lines of a stage file that do what a player's hands do.
#pragma once

#include <SDL3/SDL.h>

#include <functional>

#include "app/outside/stage/stage-lines.h"

namespace zq::app {

namespace stage_input {

struct Click {
  f32 x = 0, y = 0;  // in the window
  SDL_Keymod modifiers = SDL_KMOD_NONE;
};
Click parse_click(const StageCall& call);

// Pointer, button down, button up, with the modifiers held for as long.
void dispatch_click(const Click& click, const std::function<void(SDL_Event&)>& sink);

}  // namespace stage_input

// Opens the chat line with the keyboard, and sends the text from it. Throws when the line doesn't obey.
void enter_console_text(Runtime&, const std::string& text);

void type_into_chat(const StageCall& call);
void move_stage_pointer(const StageCall& call);
void click_stage_pointer(const StageCall& call);
void press_stage_key(const StageCall& call);
void enter_console_line(const StageCall& call);
void open_settings_section(const StageCall& call);

}  // namespace zq::app
