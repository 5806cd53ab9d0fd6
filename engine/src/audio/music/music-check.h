// Music check: takes a match's music through calm, battle and calm again, and sees that each is really heard.
#pragma once

#include <functional>

#include "base/numbers.h"

namespace zq::audio {

class MusicHost;

struct MusicCheckMatch {
  u8 local_player = 0;
  std::function<void()> step;        // a frame of the program, as far as its music goes
  std::function<bool()> tells_hits;  // does the match tell the music of its combat?
  std::function<void()> hit;         // the local player hits a unit of his own
};

// Needs the routing probe and a sound device. Takes about ten seconds; throws what went wrong.
void check_music_categories(MusicHost& host, const MusicCheckMatch& match);

}  // namespace zq::audio
