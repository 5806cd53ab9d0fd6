// Notices over the main menu about the player's files.
#pragma once

namespace zq::app {

class Runtime;

void tell_saves_moved(Runtime&);  // where earlier saved games went

}  // namespace zq::app
