#include "app/sound/music-host.h"

namespace zq::app {

void step_music(Runtime&) {}
void park_music_while_inactive(Runtime&) {}

}  // namespace zq::app
