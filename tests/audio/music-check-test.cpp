/*
 * Plays generated music through the real SDL output, with SDL's dummy driver in place of a sound
 * card. Each test installs the output for the whole program, writes WAVE files and their kinds
 * into a temporary folder and lets a host play them. The host lives in an inner scope, so it is
 * gone before the output is taken away again.
 */
#include "audio/music/music-check.h"

#include <SDL3/SDL.h>
#include <gtest/gtest.h>

#include <fstream>
#include <stdexcept>

#include "audio/music/music-host.h"
#include "audio/output/output-choice.h"
#include "audio/output/sdl-output.h"
#include "audio/output/sound-output.h"
#include "audio/routing-probe.h"
#include "audio/wave-file.h"
#include "support/places.h"

using namespace zq;
using namespace zq::audio;

static MusicPreferences nothing_kept() {
  return {.read = [](const char*) { return std::optional<std::string>{}; },
          .write = [](const char*, const std::string&) {},
          .flush = [] {}};
}

TEST(MusicCheck, HearsCalmAndBattleOnTheRealWay) {
  SDL_SetHint(SDL_HINT_AUDIO_DRIVER, "dummy");
  const auto output = sdl_sound_output_create();
  set_sound_output(output.get());
  routing_probe::enable();
  const test::TemporaryFolder folder;
  std::filesystem::create_directory(folder / "music");
  for (const char* track : {"2", "3", "4"}) {
    test::write_file(folder / (std::string("music/") + track + ".wav"),
                     test::wave_file(std::vector<i16>(44'100 * 60, 500), 2));
  }
  // Pairs of track and kind: 2 and 4 become calm (0) and 3 becomes battle (1), so both categories
  // have something to play.
  std::ofstream{folder / "music/replacement-kinds.txt"} << "2 0 3 1 4 0";
  {
    MusicHost host{{.roots = {}, .game_folder = folder.path()}, {}, nothing_kept()};
    host.read_replacement_kinds();
    bool bound = true;
    const MusicCheckMatch match{.step = [&] { host.step(host.choices(), false, nullptr); },
                                .tells_hits = [&] { return bound; },
                                .hit = [&] { music_note_hit(host.session, 0, 0); }};
    EXPECT_NO_THROW(check_music_categories(host, match));
    // The match holds `bound` by reference, so the same object now says that it cannot tell hits,
    // and the check has to throw.
    bound = false;
    EXPECT_THROW(check_music_categories(host, match), std::runtime_error);
  }
  // Only a raw pointer was installed; it is cleared before `output` is destroyed at the end of the
  // test.
  set_sound_output(nullptr);
}

// The system's sound service ends during a battle that nobody touches, and is there again.
TEST(MusicCheck, MusicGoesOnWithAnotherDeviceByItself) {
  SDL_SetHint(SDL_HINT_AUDIO_DRIVER, "dummy");
  const auto output = sdl_sound_output_create();
  set_sound_output(output.get());
  const test::TemporaryFolder folder;
  std::filesystem::create_directory(folder / "music");
  test::write_file(folder / "music/2.wav", test::wave_file(std::vector<i16>(44'100 * 60, 500), 2));
  std::ofstream{folder / "music/replacement-kinds.txt"} << "2 0";
  {
    MusicHost host{{.roots = {}, .game_folder = folder.path()}, {}, nothing_kept()};
    host.read_replacement_kinds();
    host.begin_match(0);
    while (SDL_WasInit(SDL_INIT_AUDIO)) SDL_QuitSubSystem(SDL_INIT_AUDIO);
    // SDL counts how often a subsystem was initialised, hence the loop before this until none is
    // left. One ordinary step must be enough to start the output again.
    host.step(host.choices(), false, nullptr);
    EXPECT_TRUE(output->started());
    routing_probe::enable();
    routing_probe::begin_phase("another device");
    EXPECT_NO_THROW(routing_probe::wait_for_mix(60'000));
    routing_probe::end_phase();
  }
  set_sound_output(nullptr);
}
