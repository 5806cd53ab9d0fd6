/*
 * Loads the sound definitions and plays interface sounds, single resources and the looping
 * alternate sound. Names are looked up in the registry that load_all_sounds fills, so it has to
 * run before a name can be found. What is playable goes to the one player in Sounds, and a failure
 * there is reported as a sound problem, not thrown.
 */
#include "app/sound/sounds.h"

#include <SDL3/SDL.h>

#include <algorithm>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/sound/music-host.h"
#include "app/sound/playback.h"
#include "audio/output/output-choice.h"
#include "audio/output/sound-output.h"
#include "data/asset-files.h"
#include "platform/processes/threads.h"

namespace zq::app {
namespace {

using audio::game_audio::SelectionStatus;

constexpr i32 clean_up_period = 100;  // milliseconds

u32 effects_level(Runtime& runtime) {
  // A negative volume counts as 0; cast as it is, -1 would become 4294967295.
  return static_cast<u32>(std::max(frontend_session(runtime).preferences.fx_volume, 0));
}

}  // namespace

Sounds& sounds(Runtime& runtime) { return runtime.sounds.make(runtime.assets); }

const audio::game_audio::UnitSoundCatalog& unit_sound_catalog(Runtime& runtime) {
  if (!runtime.unit_sounds) {
    // Loaded into a local first, so a load that throws leaves runtime.unit_sounds empty and the
    // next call tries again.
    UnitSounds loaded;
    loaded.catalog.load(runtime.assets);
    runtime.unit_sounds.make(std::move(loaded));
  }
  return runtime.unit_sounds.get()->catalog;
}

bool load_all_sounds(Runtime& runtime) {
  Sounds& all = sounds(runtime);
  // The same table is filled again below, so what an earlier load left in it is released first.
  data::defs::sound_category_table_free(all.categories);
  data::defs::SoundCallbacks callbacks;
  callbacks.context = &all.registry;
  callbacks.clear = [](void* registry) { static_cast<audio::game_audio::Registry*>(registry)->clear(); };
  callbacks.add = [](void* registry, const char* name, const char* file) {
    // A definition that lacks its name or its file is passed over and doesn't end the load.
    if (name && file) static_cast<audio::game_audio::Registry*>(registry)->add(name, file);
  };
  return data::defs::load_all_sounds(data::defs::asset_files(runtime.assets), nullptr, callbacks, all.categories);
}

void apply_saved_volumes(Runtime& runtime) {
  sounds(runtime).player.set_volume(sounds(runtime).wave_volume, effects_level(runtime));
  apply_music_volume(frontend_session(runtime), runtime.music.get());
}

bool sounds_on(Runtime& runtime) {
  return frontend_session(runtime).preferences.sound_flags & ui::frontend_state::initialization::sound::mode_mask;
}

f32 movie_gain(Runtime& runtime) {
  if (!sounds_on(runtime)) return 0;
  return audio::game_audio::output_gain(sounds(runtime).wave_volume, effects_level(runtime));
}

std::string interface_sound_resource(Runtime& runtime, std::string_view name) {
  const auto selection =
      audio::game_audio::select(sounds(runtime).registry, name, false, interface_playback(runtime.options));
  return selection.status == SelectionStatus::playable ? selection.sound->resource : "";
}

const char* sound_file(const Sounds& sounds, std::string_view name) {
  const auto& registry = sounds.registry;
  const i16 number = registry.find(name);
  // The text belongs to the registry's entry, so don't keep the pointer across load_all_sounds,
  // which hands the loader a callback that clears the registry.
  return number < 0 ? nullptr : registry.get(static_cast<u16>(number))->file.c_str();
}

void play_interface_sound(Runtime& runtime, std::string_view name) {
  // The listener is told before the mute and mode tests, and get() is used so that telling it
  // doesn't create the sounds.
  if (const Sounds* all = runtime.sounds.get(); all && all->on_interface_sound) all->on_interface_sound(name);
  if (runtime.options.mute || !sounds_on(runtime)) return;
  Sounds& all = sounds(runtime);
  const auto selection = audio::game_audio::select(all.registry, name, false, interface_playback(runtime.options));
  std::string error;
  // A name that selection finds unplayable ends quietly here; only a failed start is reported.
  if (selection.status == SelectionStatus::playable && !all.player.play(selection, error)) {
    audio::tell_sound_problem("sound unavailable", error);
  }
}

void play_sound_resource(Runtime& runtime, std::string_view resource) {
  if (runtime.options.mute) return;
  std::string error;
  if (!sounds(runtime).player.play_resource(resource, error)) audio::tell_sound_problem("sound unavailable", error);
}

bool play_alternate_sound(Runtime& runtime, std::string_view name) {
  if (runtime.options.mute || runtime.options.headless_check || !sounds_on(runtime)) return false;
  Sounds& all = sounds(runtime);
  const auto selection =
      audio::game_audio::select_alternate(all.registry, name, false, interface_playback(runtime.options));
  // False covers both a sound that may not be heard and one that fails to start, so true means
  // that the loop runs.
  if (selection.status != SelectionStatus::playable) return false;
  std::string error;
  const bool plays = all.player.start_loop_resource(selection.sound->resource, error);
  if (!plays) audio::tell_sound_problem("menu BGM unavailable", error);
  return plays;
}

void collect_finished_sounds(Sounds* all, RunState& state) {
  const u32 now = platform::tick_ms();
  // The unsigned difference survives a wrap of the tick counter: from 4294967290 to 94 it is 100,
  // which is just enough for a clean-up.
  if (!all || static_cast<i32>(now - state.last_sound_cleanup) < clean_up_period) return;
  all->player.collect_finished();
  state.last_sound_cleanup = now;
}

}  // namespace zq::app
