#include "app/sound/music-host.h"

#include <cstdio>
#include <exception>
#include <utility>

#include "app/frontend/preference-host.h"
#include "app/runtime/runtime.h"
#include "assets/store/asset-store.h"
#include "audio/music/music-host.h"
#include "data/mods/mod-profile.h"

namespace zq::app {

struct MusicHostState {
  audio::MusicHost host;
  MusicHostState(const audio::MusicHost::Sources& sources, const audio::MusicChoices& choices,
                 audio::MusicPreferences preferences)
      : host(sources, choices, std::move(preferences)) {}
};

namespace {

audio::MusicChoices music_choices(const Runtime& runtime) {
  const auto number = [&](const char* name, u32 otherwise) {
    return read_preference_number(runtime, general_preferences, name).value_or(otherwise);
  };
  return {.volume = static_cast<i32>(number("musicvol", 32)),
          .cd_options = static_cast<u16>(number("musicmode", 1) & 1),
          .play_mode = static_cast<u8>(number("cdmode", 4))};
}

audio::MusicFiles music_files(const Runtime& runtime) {
  using data::mod_profile::MusicSource;
  const auto source = runtime.options.mod_profile ? runtime.options.mod_profile->ui.audio.music : MusicSource::cd;
  if (source == MusicSource::numbered_mp3) return audio::MusicFiles::numbered;
  return source == MusicSource::folder_scan ? audio::MusicFiles::folder : audio::MusicFiles::disc;
}

audio::MusicPreferences music_preferences(Runtime& runtime) {
  return {.read = [&](const char* name) { return read_preference_text(runtime, general_preferences, name); },
          .write = [&](const char* name,
                       const std::string& text) { write_preference_text(runtime, general_preferences, name, text); },
          .flush = [&] { flush_preferences(runtime); }};
}

// Null while the program is to be silent.
audio::MusicHost* music(Runtime& runtime) {
  if (runtime.music) return &runtime.music.get()->host;
  if (runtime.options.mute || runtime.options.headless_check) return nullptr;
  const auto roots = runtime.assets.loose_roots();
  const audio::MusicHost::Sources sources{
      .roots = {roots.begin(), roots.end()}, .game_folder = runtime.options.game_dir, .files = music_files(runtime)};
  audio::MusicHost& host = runtime.music.make(sources, music_choices(runtime), music_preferences(runtime)).host;
  try {
    host.read_replacement_kinds();
  } catch (const std::exception& error) {
    std::fprintf(stderr, "music: %s\n", error.what());
  }
  return &host;
}

}  // namespace

void music_main_menu(Runtime& runtime) {
  if (auto* host = music(runtime)) host->main_menu();
}

void music_begin_match(Runtime& runtime) {
  if (auto* host = music(runtime)) host->begin_match(0);
}

void step_music(Runtime& runtime) {
  if (!runtime.music) return;
  const bool panel_open = runtime.state.screen == Screen::music;
  runtime.music.get()->host.step(music_choices(runtime), panel_open, nullptr);
}

void park_music_while_inactive(Runtime& runtime) {
  if (runtime.music) runtime.music.get()->host.park_while_inactive(runtime.state.window_focused);
}

void apply_music_volume(Runtime& runtime) {
  if (!runtime.music) return;
  audio::MusicHost& host = runtime.music.get()->host;
  host.game.music_volume = music_choices(runtime).volume;
  music_apply_volume(host.session);
}

}  // namespace zq::app
