// The whole program on a sound device that writes to a file, on none at all, and on one that dies while it plays.
#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>

#include "support/command.h"
#include "support/places.h"

using namespace zq;

namespace {

struct SoundDevices : testing::Test {
  test::TemporaryFolder folder;
  const std::string file = (folder / "sound").string();
  std::string log;

  std::string game(const std::string& environment, const std::string& arguments) const {
    return "env SDL_VIDEO_DRIVER=dummy " + environment + " " + (test::program_folder() / "HalveksBrunmark").string() +
           " --skip-intro --resolution 640x480 --preferences-file " + (folder / "preferences.conf").string() + " " +
           arguments;
  }
  std::string game_on_disk(const std::string& output) const {
    return game("ZQ_SOUND_OUTPUT=" + output + " SDL_AUDIO_DRIVER=disk SDL_AUDIO_DISK_OUTPUT_FILE=" + file, "");
  }
  // The game runs until the shell's `condition` holds, or for ten minutes, and is then asked to end.
  bool play_until(const std::string& command, const std::string& condition) {
    const std::string output = (folder / "log").string();
    return test::run(command + " >" + output + " 2>&1 & game=$!; for i in $(seq 12000); do " + condition +
                         " && break; sleep 0.05; done; kill $game; wait $game; ended=$?; cat " + output +
                         "; exit $ended",
                     &log);
  }
  // The shell's condition for so many samples without the silence.
  std::string written(std::size_t samples) const {
    return "[ -f " + file + " ] && [ $(tr -d '\\0' <" + file + " | wc -c) -gt " +
           std::to_string(samples * sizeof(float)) + " ]";
  }
  std::size_t lines_with(const std::string& text) const {
    std::size_t count = 0;
    for (auto at = log.find(text); at != log.npos; at = log.find(text, at + 1)) ++count;
    return count;
  }
  // Without the silence, of which a busy machine makes more.
  std::vector<float> heard() const {
    const std::vector<u8> bytes = test::read_file(file);
    std::vector<float> samples(bytes.size() / sizeof(float));
    if (!samples.empty()) std::memcpy(samples.data(), bytes.data(), samples.size() * sizeof(float));
    std::erase(samples, 0.0f);
    return samples;
  }
};

}  // namespace

TEST_F(SoundDevices, TheMenuSoundsTheSameOnBothOutputs) {
  constexpr std::size_t compared = 20'000;
  std::vector<float> sounds[2];
  for (const int wave_out : {0, 1}) {
    std::filesystem::remove(file);
    ASSERT_TRUE(play_until(game_on_disk(wave_out ? "waveout" : "sdl"), written(compared))) << log;
    sounds[wave_out] = heard();
    ASSERT_GE(sounds[wave_out].size(), compared) << log;
    sounds[wave_out].resize(compared);
  }
  EXPECT_TRUE(sounds[0] == sounds[1]);
  EXPECT_EQ(lines_with("unavailable"), 0) << log;
}

TEST_F(SoundDevices, WithoutADeviceABattleIsFoughtInSilence) {
  for (const std::string output : {"sdl", "waveout"}) {
    log.clear();
    const std::string environment = "ZQ_SOUND_OUTPUT=" + output + " SDL_AUDIO_DRIVER=absent";
    ASSERT_TRUE(test::run(game(environment, "--benchmark 60 --combat 20"), &log)) << log;
    EXPECT_EQ(lines_with("music device unavailable: "), 1) << log;
  }
}

// The device writes into a pipe whose reader goes away. The next one is a file; the wave-out output stays silent.
TEST_F(SoundDevices, ADriverThatDiesIsReplacedAndTheGameGoesOn) {
  const std::string reader = "mkfifo " + file + "; { rm " + file + "; timeout 60 head -c 100000 >/dev/null; touch " +
                             file + ".left; } <" + file + " & ";
  ASSERT_TRUE(play_until(reader + game_on_disk("sdl"), written(20'000))) << log;
  EXPECT_EQ(lines_with("unavailable"), 0) << log;
  std::filesystem::remove(file);
  std::filesystem::remove(file + ".left");
  ASSERT_TRUE(play_until(reader + game_on_disk("waveout"), "[ -f " + file + ".left ] && sleep 1")) << log;
}
