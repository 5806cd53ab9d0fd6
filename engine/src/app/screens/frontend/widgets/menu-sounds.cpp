#include "app/screens/frontend/widgets/menu-sounds.h"

#include "app/core/runtime/runtime.h"
#include "app/sound/music-host.h"
#include "app/sound/sounds.h"
#include "audio/music/music-host.h"

namespace zq::app {

void start_menu_music(Runtime& runtime) {
  music_main_menu(runtime);
  sounds(runtime).menu_loop = true;
  resume_menu_loop(runtime);
}

void resume_menu_loop(Runtime& runtime) {
  const Sounds* all = runtime.sounds.get();
  if (!all || !all->menu_loop || all->player.loop_playing() || music_track_plays(runtime.music.get())) return;
  play_alternate_sound(runtime, "BGM");
}

void choose_music(Runtime& runtime, audio::MusicAction action) {
  if (!runtime.match) {
    sounds(runtime).player.stop_loop();
    sounds(runtime).menu_loop = action != audio::MusicAction::stop;
  }
  settings_music_action(runtime, action);
}

void stop_menu_music(Runtime& runtime) {
  sounds(runtime).player.stop_stream();  // of a briefing that a client has left
  sounds(runtime).player.stop_loop();
  sounds(runtime).menu_loop = false;
  music_begin_match(runtime);
}

void play_menu_voice(Runtime& runtime, std::string_view name) {
  if (!sounds(runtime).menu_loop) play_alternate_sound(runtime, name);
}

}  // namespace zq::app
