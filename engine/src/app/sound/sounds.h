// Sounds of the program: those of its screens, the loop of the menu, and what units say.
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "audio/sound-problems.h"
#include "audio/unit-sounds.h"
#include "audio/wav-player.h"
#include "data/definitions/sounds.h"

namespace zq::app {

class Runtime;
struct RunState;

struct Sounds {
  explicit Sounds(const AssetStore& assets) : player(assets) {}

  audio::game_audio::Registry registry;
  data::defs::SoundCategoryTable categories;
  audio::game_audio::SdlWavPlayer player;
  u32 wave_volume = 65'535;
  std::function<void(std::string_view name)> on_interface_sound;  // for checks; also when nothing is heard
};

struct UnitSounds {
  audio::game_audio::UnitSoundCatalog catalog;
};

Sounds& sounds(Runtime&);
const audio::game_audio::UnitSoundCatalog& unit_sound_catalog(Runtime&);  // throws when the game has none

bool load_all_sounds(Runtime&);  // the names of the game's definitions; false when they can't be read
void apply_saved_volumes(Runtime&);
bool sounds_on(Runtime&);  // in the player's settings
f32 movie_gain(Runtime&);  // how loud movies are, from 0 to 1

std::string interface_sound_resource(Runtime&, std::string_view name);  // empty when it wouldn't be heard
const char* sound_file(const Sounds&, std::string_view name);           // null when the game has no such sound

// A sound that can't be played is one line on the error stream.
void play_interface_sound(Runtime&, std::string_view name);
void play_sound_resource(Runtime&, std::string_view resource);
bool play_alternate_sound(Runtime&, std::string_view name);  // again and again, in place of the one before
void collect_finished_sounds(Sounds*, RunState&);            // once a frame

}  // namespace zq::app
