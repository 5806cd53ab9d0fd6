/*
 * Starts and stops the music of the menus and plays voices only while no loop is running.
 */
#include "app/screens/frontend/widgets/menu-sounds.h"

#include "app/core/runtime/runtime.h"
#include "app/sound/music-host.h"
#include "app/sound/sounds.h"

namespace zq::app {

void start_menu_music(Runtime& runtime) {
  music_main_menu(runtime);
  // Asked after music_main_menu, so "BGM" is only the fallback when that left no loop.
  if (!sounds(runtime).player.has_loop()) play_alternate_sound(runtime, "BGM");
}

void stop_menu_music(Runtime& runtime) {
  sounds(runtime).player.stop_stream();  // of a briefing that a client has left
  sounds(runtime).player.stop_loop();
  // Last, so the stops above cannot silence what it starts.
  music_begin_match(runtime);
}

void play_menu_voice(Runtime& runtime, std::string_view name) {
  if (!sounds(runtime).player.has_loop()) play_alternate_sound(runtime, name);
}

}  // namespace zq::app
