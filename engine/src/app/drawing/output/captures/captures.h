// Pictures and films of the running game, written to numbered files.
#pragma once

#include <filesystem>

#include "ui/console/hotkeys.h"

namespace zq::app {

class Runtime;

bool save_frame(Runtime&, const std::filesystem::path& file);  // what the screen shows, as a PCX file
std::filesystem::path screenshots_place(Runtime&);  // is made when it is missing; empty when there can be none
void capture_screenshot(Runtime&);                  // of a match, to the player's folder

// The console starts and stops a film; each frame that is drawn may become one of it.
void begin_film_capture(Runtime&, const std::string& folder);  // with a first frame
bool film_frame_due(Runtime&);
void capture_film_frame(Runtime&);

// Calls back with the name of each file that fits. The last part of the pattern may have one "*".
void list_save_files(Runtime&, const char* pattern, ui::console::FileFound found, void* context);
ui::console::HotkeyHost capture_host(Runtime&);

void forget_capture_time(Runtime&);  // the match doesn't make up for the time that writing took

}  // namespace zq::app
