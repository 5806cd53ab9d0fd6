// Music: short pieces that are worked out from a scale and a beat.
#include <cmath>

#include "game-files.h"
#include "paint/noise.h"

namespace fixture {
namespace {

constexpr float tau = 6.2831853f;

float note(int step) {
  static constexpr int scale[] = {0, 2, 3, 5, 7, 8, 10};  // minor
  const int octave = (step + 700) / 7 - 100, degree = ((step % 7) + 7) % 7;
  return 110 * std::pow(2.0f, (static_cast<float>(scale[degree]) + 12 * static_cast<float>(octave)) / 12);
}

// Adds a tone that fades; its overtones give it the sound of a plucked string, a horn or a drum.
void play(std::vector<float>& out, float start, float length, float pitch, float volume, float overtones) {
  const auto first = static_cast<std::size_t>(start * sound_rate),
             count = static_cast<std::size_t>(length * sound_rate);
  for (std::size_t i = 0; i < count && first + i < out.size(); ++i) {
    const float t = static_cast<float>(i) / sound_rate,
                fade = std::min(1.0f, t / 0.01f) * std::exp(-3 * t / length) * std::min(1.0f, (length - t) / 0.02f);
    const float phase = tau * pitch * t;
    out[first + i] +=
        volume * fade * (std::sin(phase) + overtones * std::sin(2 * phase) + 0.5f * overtones * std::sin(3 * phase));
  }
}

bool is_battle(int track) { return track % 2 != 0; }

std::vector<float> piece(int track) {
  const bool battle = is_battle(track);
  const float beat = battle ? 0.25f : 0.36f;
  constexpr int beats = 24;
  std::vector<float> out(static_cast<std::size_t>(beat * beats * sound_rate));
  Dice dice(static_cast<std::uint32_t>(track) * 17);
  static constexpr int roots[] = {0, 5, 3, 4};
  int step = 7;
  for (int b = 0; b < beats; ++b) {
    const float at = beat * static_cast<float>(b);
    const int root = roots[(b / 6 + track) % 4] - 7;
    if (b % 3 == 0) play(out, at, beat * 3, note(root), 0.22f, 0.5f);
    if (battle || b % 6 == 0) play(out, at, 0.16f, b % 2 ? 58.0f : 72.0f, 0.3f, 0);
    if (dice.unit() < (battle ? 0.8f : 0.55f)) {
      step = std::clamp(step + dice.below(5) - 2, 3, 14);
      play(out, at, beat * 1.8f, note(step), 0.16f, 0.3f);
    }
  }
  return out;
}

}  // namespace

void add_music(Game& game) {
  std::string kinds;
  for (int track = 2; track <= 9; ++track) {
    const std::string number = std::to_string(track);
    game.loose["music/0" + number + ".wav"] = wave_file(piece(track));
    kinds += number + (is_battle(track) ? " 1\n" : " 0\n");
  }
  // Without it the engine takes all but the last for battle music.
  game.loose["music/replacement-kinds.txt"] = Bytes(kinds.begin(), kinds.end());
}

}  // namespace fixture
