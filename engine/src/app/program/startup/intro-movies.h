// Intro movies: the two that the game begins with.
#pragma once

#include "app/core/options/options.h"

namespace zq::app {

struct HostDisplay;

// In the program's window, or without a picture when there is none. What can't be played is told and passed over.
void play_intro_movies(const Options& options, HostDisplay* display);

f32 starting_movie_volume(const Options& options);  // by the game's own settings, before anything else has read them

}  // namespace zq::app
