// Services of the front end: messages, translations, pictures behind screens, and the states' wishes.
#pragma once

#include <string>

#include "ui/frontend/resource-cache.h"

struct SDL_Window;

namespace zq::ui::frontend_state {
enum class Step : u32;
}

namespace zq::app {

class Runtime;
struct Options;
struct RunState;

// In the player's language, when there is a translation.
std::string translate_ui(const std::string& text);

// A box with an OK button; the text wraps at `wrap_width` pixels.
void show_frontend_message(Runtime&, const std::string& text, i32 wrap_width, bool with_button = true,
                           bool fit_width = true);
void open_help(Runtime&);  // the pages about keys and mouse
bool help_shown();
// Says that something can't be done: on the error stream, in the status text, and in a box of the system.
void show_unsupported(RunState&, const Options&, SDL_Window*, const std::string& text);

// Puts a picture of the folder "bitmaps" behind the open screen; no name takes it away.
bool load_named_background(Runtime&, const char* name, ui::frontend::PaletteLoad what = {});

void run_frontend_step(Runtime&, ui::frontend_state::Step);
void set_app_mode(Runtime&, i32 mode);

}  // namespace zq::app
