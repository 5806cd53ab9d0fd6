// Sounds: synthesised from content/sounds.txt, and what units say with them.
#include <cmath>

#include "game-files.h"
#include "paint/noise.h"

namespace fixture {
namespace {

// Turns a text of sounds into samples: a `sound` line opens a sound, and each `tone` or `noise`
// line after it adds a layer to the latest one. The finished samples go out as wave files and also
// stay in `game.sounds`, from which the movies mix their tracks. A second table then gives each
// unit its sounds for events, which needs `game.units` to be filled already.
constexpr int rate = sound_rate;

struct Sound {
  std::string name;
  std::vector<float> samples;
};

// Rises for `attack` seconds, then falls away `fall` times in its length.
struct Swell {
  // With a `fall` of 4 the fading factor ends at e^-4, about 0.02, and the last hundredth of a
  // second takes the rest down to zero.
  float length, attack, fall;
  float operator()(float t) const {
    const float end = std::min(1.0f, (length - t) / 0.01f);  // no click at the end
    return std::min(1.0f, t / attack) * std::exp(-fall * t / length) * end;
  }
};

// `phase` counts whole turns, not radians, and just its fraction matters. Square and saw peak at
// 0.6 where the sine reaches 1. A shape with an unknown name gives the plain sine.
float wave(const std::string& shape, float phase) {
  const float turn = phase - std::floor(phase);
  if (shape == "square") return turn < 0.5f ? 0.6f : -0.6f;
  if (shape == "saw") return 1.2f * turn - 0.6f;
  const float pure = std::sin(6.2831853f * turn);
  return shape == "soft" ? 0.75f * pure + 0.25f * std::sin(12.566371f * turn) : pure;
}

// Adds to the samples that are there, so layers may overlap, and lengthens the sound where this
// layer ends later. `seed` fixes the noise, so the same text gives the same sound.
void add_layer(Sound& sound, const Line& line, std::uint32_t seed) {
  const bool tone = line.word(0) == "tone";
  const float start = line.number(1), length = line.number(2), from = line.number(3), to = line.number(4),
              volume = line.number(5);
  const std::string shape = line.option("shape", "pure");
  const float shake = std::stof(line.option("shake", "0"));
  const Swell swell{length, std::stof(line.option("attack", "0.004")), std::stof(line.option("fall", "4"))};
  const auto first = static_cast<std::size_t>(start * rate), count = static_cast<std::size_t>(length * rate);
  if (sound.samples.size() < first + count) sound.samples.resize(first + count);
  Dice dice(seed);
  float phase = 0, low = 0, lower = 0;
  for (std::size_t i = 0; i < count; ++i) {
    // The pitch slides by equal ratios: from 400 to 100 it passes 200 at half the length. Both
    // ends have to be above zero.
    const float t = static_cast<float>(i) / rate, pitch = from * std::pow(to / from, t / length);
    float value = 0;
    if (tone) {
      // Summed step by step, since the pitch changes: each sample goes on from the phase of the
      // last, without jumps in the wave.
      phase += pitch / rate;
      value = wave(shape, phase);
    } else {
      // Two low-pass filters in a row dull the noise above `pitch`; the factor 2.2 makes up for
      // some of the loudness they take.
      const float open = 1 - std::exp(-6.2831853f * pitch / rate);
      low += open * (dice.between(-1, 1) - low), lower += open * (low - lower);
      value = 2.2f * lower;
    }
    // Swings the volume between 0.3 and 1, `shake` times a second.
    if (shake > 0) value *= 0.65f + 0.35f * std::sin(6.2831853f * shake * t);
    sound.samples[first + i] += volume * swell(t) * value;
  }
}

}  // namespace

// 16 bits a sample, one channel.
Bytes wave_file(const std::vector<float>& samples) {
  // Two bytes a sample. The size after "RIFF" leaves out the first 8 of the 44 bytes of the
  // header, hence 36 more than the samples.
  const auto size = static_cast<std::uint32_t>(2 * samples.size());
  ByteWriter out;
  out.text("RIFF"), out.u32(36 + size), out.text("WAVEfmt "), out.u32(16);
  out.u16(1), out.u16(1), out.u32(rate), out.u32(2 * rate), out.u16(2), out.u16(16);
  out.text("data"), out.u32(size);
  for (const float sample : samples)
    out.u16(
        static_cast<std::uint32_t>(static_cast<std::int32_t>(std::lround(std::clamp(sample, -1.0f, 1.0f) * 32000))));
  return std::move(out.data);
}

void add_sounds(Game& game) {
  std::vector<Sound> sounds;
  std::uint32_t seed = 0;
  for (const Line& line : read_lines(game.sources / "sounds.txt")) {
    if (line.word(0) == "sound") {
      sounds.push_back({line.word(1), {}});
    } else if (line.word(0) != "tone" && line.word(0) != "noise") {
      line.fail("a layer is a tone or noise");
    } else {
      if (sounds.empty()) line.fail("a layer belongs to a sound");
      add_layer(sounds.back(), line, ++seed);
    }
  }
  for (Sound& sound : sounds) {
    game.packed["sounds/" + sound.name + ".wav"] = wave_file(sound.samples);
    // Moves the samples away, so the wave file has to be made first.
    game.sounds[sound.name] = std::move(sound.samples);
  }

  const std::vector<Block> voices = read_blocks(game.sources / "voices.tdf");
  std::vector<Block> out;
  for (const Block& unit : game.units) {
    Block says{unit.name, {}, {}};
    // A unit takes the blocks named "all" and those of its `_script`; a commander takes
    // "commander" in place of its script.
    for (const Block& voice : voices)
      if (voice.name == "all" || voice.name == (unit.number("commander") ? "commander" : unit.get("_script")))
        for (const auto& [event, sound] : voice.values) says.set(event, sound);
    out.push_back(std::move(says));
  }
  game.text("gamedata/sound.tdf", text_of(out));
}

}  // namespace fixture
