/*
 * Checks the sound registry without playing anything: names turn into resource paths, entries get
 * indexes, settings decide the status of a sound, and volumes become gains. The registry tests
 * build their own Registry, so the indexes they expect follow from the order of their add calls.
 * select reads the registry together with a PlaybackState, while the gain and option functions
 * work on plain values.
 */
#include "audio/sound-registry.h"

#include <gmock/gmock.h>

#include <cmath>
#include <limits>

using namespace zq;
using namespace zq::audio::game_audio;

TEST(SoundRegistry, NamesBecomeResources) {
  const struct {
    const char *name, *resource;
  } cases[] = {{"BigButton", "sounds/BigButton.wav"},
               {"voice\\ack.WAV", "sounds/voice/ack.wav"},
               {"a.b/c", "sounds/a.b/c.wav"},
               {"", "sounds/.wav"}};
  for (const auto& c : cases) EXPECT_EQ(sound_resource(c.name), c.resource);
}

TEST(SoundRegistry, ANameKeepsItsFirstFile) {
  Registry registry;
  EXPECT_EQ(registry.add("Exit", "quit"), 0);
  EXPECT_EQ(registry.add("BigButton", "BIGBUTN"), 1);
  // Names match without regard to case; a second add returns the old index and drops the new file.
  EXPECT_EQ(registry.add("bigbutton", "other"), 1);
  EXPECT_EQ(registry.get(1)->file, "BIGBUTN");
  EXPECT_EQ(registry.add("", "x"), 2);
  EXPECT_EQ(registry.add("", "x"), 3) << "sounds without a name are never the same";
  // Without a name, resolve searches by file, ignoring case, and adds an entry at the next index
  // if none matches.
  EXPECT_EQ(registry.resolve(nullptr, "QUIT"), 0);
  EXPECT_EQ(registry.resolve(nullptr, "new"), 4);
  EXPECT_EQ(registry.find(""), -1);
  // The cast turns -1 into 65535, an index past the end, for which get returns null.
  EXPECT_EQ(registry.get(static_cast<u16>(registry.find("none"))), nullptr);

  const std::string name(40, 'n');
  registry.add(name, name);
  EXPECT_EQ(registry.find(name), -1);
  // A stored name is cut to 32 characters but the searched one is not, so the 40-character name
  // misses its own entry.
  EXPECT_EQ(registry.find(name.substr(0, 32)), 5);
  EXPECT_EQ(registry.get(5)->resource, "sounds/" + name + ".wav");
}

TEST(SoundRegistry, IsFullAtAThousandAndTwentyFour) {
  Registry registry;
  for (int i = 0; i < 1024; ++i) EXPECT_EQ(registry.add(std::to_string(i), "x"), i);
  // A full registry answers 0, which is also the first entry's index; only find shows that nothing
  // was stored.
  EXPECT_EQ(registry.add("one more", "x"), 0);
  EXPECT_EQ(registry.find("one more"), -1);
}

TEST(SoundRegistry, SettingsDecideWhatIsHeard) {
  Registry registry;
  registry.add("Click", "click");
  const struct {
    const char* name;
    PlaybackState state;
    SelectionStatus status;
    bool requested;
  } cases[] = {
      {"click", {.sound_on = true, .sound_mode = 1}, SelectionStatus::playable, true},
      {"Clack", {.sound_on = true, .sound_mode = 1}, SelectionStatus::unknown, false},
      {"click", {.sound_on = false, .sound_mode = 1}, SelectionStatus::sound_off, false},
      {"click", {.sound_on = true, .sound_mode = 8}, SelectionStatus::no_mode, false},
      {"click", {.sound_on = true, .sound_mode = 1, .suppressed = true}, SelectionStatus::suppressed, false},
      {"click", {.suppressed = true, .always_play = true}, SelectionStatus::playable, false},
  };
  for (const auto& c : cases) {
    const Selection selection = select(registry, c.name, true, c.state);
    EXPECT_EQ(selection.status, c.status);
    EXPECT_EQ(selection.requested, c.requested);
    // A known sound is handed back even when its status refuses it.
    EXPECT_EQ(selection.sound != nullptr, c.status != SelectionStatus::unknown);
  }
  EXPECT_TRUE(select_alternate(registry, "click", false, {}).alternate);

  const PlaybackState on{.sound_on = true, .sound_mode = 1};
  EXPECT_EQ(wave_file_route("x", on), WaveFileRoute::play);
  EXPECT_EQ(wave_file_route("", on), WaveFileRoute::silent);
  EXPECT_EQ(wave_file_route("", {.always_play = true}), WaveFileRoute::play_always);
}

TEST(SoundRegistry, GainsAndDefaults) {
  EXPECT_EQ(output_gain(65'535, 64), 1);
  EXPECT_EQ(output_gain(70'000, 100), 1);
  // 32768/65535 times 32/64 is about 0.25.
  EXPECT_NEAR(output_gain(32'768, 32), 0.25, 1e-4);
  EXPECT_NEAR(output_gain(65'535, 27), 0.4219, 1e-4);
  EXPECT_EQ(output_gain(0, 64), 0);
  const struct {
    f32 gain;
    i16 first, second;
  } cases[] = {
      {0.5f, 2, -2}, {2, 3, -3}, {-1, 0, 0}, {std::nanf(""), 0, 0}, {std::numeric_limits<f32>::infinity(), 0, 0}};
  for (const auto& c : cases) {
    std::vector<i16> samples{3, -3};
    // 3 at a gain of 0.5 is 1.5, rounded to 2. Gains above 1 act as 1; negative and non-finite
    // ones give silence.
    scale_pcm_s16(samples, c.gain);
    EXPECT_THAT(samples, testing::ElementsAre(c.first, c.second)) << c.gain;
  }
  SoundOptions options{.effects_volume = 1, .flags = 0x8f0a, .unit_chat = 1, .sound_3d = 1};
  restore_sound_options(options);
  EXPECT_EQ(options.effects_volume, 27u);
  // The upper byte survives, while the low byte goes from 0x0a to 0x79, which also clears bit 1.
  EXPECT_EQ(options.flags, 0x8f79);
  EXPECT_EQ(options.unit_chat, 10);
  EXPECT_EQ(options.sound_3d, 0u);
}
