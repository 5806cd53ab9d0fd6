// Playback in the program: a recorded game becomes the running match.
#pragma once

#include "app/outside/network/network-play.h"

namespace zq::app {

// Plays the staged recording, else the file that the options name. Throws with the recording's name and what is wrong.
void start_demo_playback(NetworkPlay&);
void end_demo_playback(NetworkPlay&);  // its match stays, and stands still

// One tick, and what was recorded for it. A tick that fails is reported and counted.
void step_demo_frame(NetworkPlay&);
void demo_frame(NetworkPlay&);  // once a frame

// Plays to the end or for so many ticks, prints how it went, and answers the exit code.
int run_headless_demo(NetworkPlay&, u64 ticks);

std::vector<u8> read_recording_file(const std::string& path);  // throws

}  // namespace zq::app
