// Effects: smoke, explosions, shots and the marks of the radar; and the discs that units see without hills.
#include "game-files.h"
#include "paint/fire.h"
#include "paint/noise.h"

namespace fixture {
namespace {

// Paints each effect as a run of canvases, then turns them into palette sprites set about their
// centres and gathers these in a named sequence. `animation` does this for plain effects and makes
// them play once; `add_effects` afterwards sets those that loop, by name. The greatest explosion
// and the discs of sight build their frames themselves, as they need layers or exact pixels. All
// ends in two files, one for the effects and one for the discs.
GafSequence animation(const std::string& name, const std::vector<Canvas>& frames, int duration = 2,
                      float grain = 0.05f) {
  std::vector<Sprite> sprites;
  for (const Canvas& frame : frames) sprites.push_back(centred(to_palette(frame, grain)));
  GafSequence out = sequence(name, std::move(sprites), duration);
  out.wraps = false;
  return out;
}

// A small glowing ball with a tail of light that flickers.
std::vector<Canvas> shell(int side, Colour core, Colour rim) {
  // The size alternates between 0.82 and 0.94 of the half width, which makes the flicker: 3.28 and
  // 3.76 pixels for a side of 8. The core sits slightly up and to the left of the middle.
  const float middle = static_cast<float>(side) / 2;
  std::vector<Canvas> out;
  for (int f = 0; f < 4; ++f) {
    Canvas frame(side, side);
    const float size = middle * (0.82f + 0.12f * static_cast<float>(f & 1));
    paint(frame, Disc{middle, middle, size}, rim);
    paint(frame, Disc{middle - 0.2f, middle - 0.2f, size * 0.62f}, core);
    out.push_back(std::move(frame));
  }
  return out;
}

// One mark for each player's colour, with a dark edge so that it shows on any ground.
std::vector<Canvas> marks(int side, bool round) {
  const auto full = static_cast<float>(side);
  std::vector<Canvas> out;
  for (int player = 0; player < 10; ++player) {
    Canvas mark(side, side);
    const Colour colour = player_colour(player);
    // The round mark is a dark disc with a coloured one over it whose radius is one less, which
    // leaves an edge of one pixel: radii 3 and 2 for a side of 6. The square is filled to its
    // border with the player's colour.
    if (round) {
      paint(mark, Disc{full / 2, full / 2, full / 2}, rgb(0x14181E));
      paint(mark, Disc{full / 2, full / 2, full / 2 - 1}, colour);
    } else {
      paint(mark, Box{0, 0, full, full}, colour);
    }
    out.push_back(std::move(mark));
  }
  return out;
}

// Around the mark of whom the player points at, which shows through it.
Canvas frame(int side) {
  // Four strips, each one pixel thick, are painted along the sides, and the middle is left bare.
  // It takes no player's colour, so `add_effects` repeats the same picture ten times, as many as
  // there are marks.
  const auto full = static_cast<float>(side);
  Canvas out(side, side);
  for (const Box edge :
       {Box{0, 0, full, 1}, Box{0, full - 1, full, full}, Box{0, 0, 1, full}, Box{full - 1, 0, full, full}})
    paint(out, edge, rgb(0xFFFFFF));
  return out;
}

// The greatest explosion has its sparks in a layer above the fire.
GafSequence layered(const std::string& name, const std::vector<Canvas>& fire, std::uint32_t seed) {
  GafSequence out;
  out.name = name, out.wraps = false;
  for (std::size_t f = 0; f < fire.size(); ++f) {
    Canvas sparks(fire[f].width, fire[f].height);
    // Runs from just above 0 to exactly 1 at the last frame, where the sparks have shrunk to
    // nothing.
    const float t = static_cast<float>(f + 1) / static_cast<float>(fire.size()),
                middle = static_cast<float>(sparks.width) / 2;
    // Starts again from the same seed in every frame, so each spark keeps its angle and its reach
    // and flies in a straight line. A draw added inside the loop has to happen in every frame
    // alike, or the sparks would jump about.
    Dice dice(seed);
    for (int i = 0; i < 26; ++i) {
      // The square root makes sparks fast at first and slow later: a quarter of the way through
      // the time they have gone half their distance. The height is pressed to 0.8.
      const float angle = dice.between(0, 6.2831853f), far = dice.between(0.5f, 1) * middle * std::sqrt(t),
                  size = 1.8f * (1 - t);
      // Sparks of half a pixel or less are left out. With twelve frames they show in the first
      // eight: the size is 0.6 in the eighth and 0.45 in the ninth.
      if (size > 0.5f)
        paint(sparks, Disc{middle + far * std::cos(angle), middle + far * std::sin(angle) * 0.8f, size},
              heat(1.1f - 0.6f * t));
    }
    const Sprite low = centred(to_palette(fire[f], 0.05f));
    // The fire is used twice, as the picture of the frame itself and as the lower of its two
    // layers; the sparks lie on top.
    GafFrame frame{low, 2, Stored::automatic, {low, centred(to_palette(sparks, 0))}};
    out.frames.push_back(std::move(frame));
  }
  return out;
}

// Sixteen discs with radii from 5 to 20. The side is always odd, so that one pixel is the exact
// middle.
GafSequence sight_discs() {
  GafSequence out;
  out.name = "vismask";
  for (int k = 0; k < 16; ++k) {
    const int radius = 5 + k, side = 2 * radius + 1;
    Sprite disc{side, side, radius, radius, Bytes(static_cast<std::size_t>(side * side))};
    // The extra `radius` in the limit stands for a circle half a pixel wider, which rounds the
    // disc off better than the bare square. For radius 5 the limit is 30: (5, 2) gives 29 and is
    // inside, (5, 3) gives 34 and is not.
    for (int y = -radius; y <= radius; ++y)
      for (int x = -radius; x <= radius; ++x)
        if (x * x + y * y <= radius * radius + radius)
          disc.pixels[static_cast<std::size_t>((y + radius) * side + x + radius)] = 255;
    out.frames.push_back({std::move(disc), 1, Stored::raw, {}});
  }
  return out;
}

}  // namespace

void add_effects(Game& game) {
  // Each list of colours runs from dark to light and is handed to `burst`; explosions that name
  // none pass an empty list.
  const std::vector<Colour> water = {rgb(0x2A6F8E), rgb(0x5FA5BD), rgb(0x9FD6E0), rgb(0xDFF5F6), rgb(0xFFFFFF)};
  const std::vector<Colour> molten = {rgb(0x4A1208), rgb(0x9C2A0C), rgb(0xE8641A), rgb(0xFFC24A), rgb(0xFFF6C0)};
  const std::vector<Colour> bright = {rgb(0x403A36), rgb(0xB04010), rgb(0xFF9C30), rgb(0xFFF0B0), rgb(0xFFFFFF)};
  // The order counts: further down, "explode3" is reached by its place, 7, so an entry put in
  // before it would move the raw frame to another effect.
  std::vector<GafSequence> out = {
      animation("smoke 1", puff(22, 12, rgb(0xC8CCD0), rgb(0x8C9298), 3), 3),
      animation("smoke 2", puff(26, 12, rgb(0x5A5450), rgb(0x1E1B1A), 4), 3),
      animation("flamestream", burst({22, 10, 5, {}, 0.2f, 0}), 2),
      animation("fire1", flames(24, 32, 10, 6), 3),
      animation("alfboom1", burst({48, 12, 7, bright, 0.3f, 0}), 2),
      animation("explosion", burst({24, 9, 8, bright, 0.1f, 0}), 2),
      animation("explode2", burst({32, 10, 9, {}, 0.3f, 0}), 2),
      animation("explode3", burst({52, 12, 10, {}, 0.5f, 0.1f}), 2),
      animation("explode4", burst({72, 12, 11, {}, 0.6f, 0.15f}), 2),
      layered("explode5", burst({84, 12, 12, {}, 0.5f, 0.1f}), 77),
      animation("nuke1", burst({288, 14, 13, {}, 0.8f, 0.35f}), 4),
      animation("h2oboom2", burst({44, 12, 14, water, 0.2f, 0.5f}), 2),
      animation("lavasplash", burst({44, 12, 15, molten, 0.3f, 0.4f}), 2),
      animation("cannonshell", shell(8, rgb(0xFFF6D8), rgb(0xE08A2A)), 2, 0),
      animation("plasmasm", shell(8, rgb(0xF0FFF4), rgb(0x2FD08A)), 2, 0),
      animation("plasmamd", shell(10, rgb(0xFFFFFF), rgb(0x4FA8FF)), 2, 0),
      animation("ultrashell", shell(12, rgb(0xFFFFFF), rgb(0xFF5A2A)), 2, 0),
      animation("radlogo", marks(4, false), 1, 0),
      animation("radlogohigh", std::vector(10, frame(6)), 1, 0),
      animation("nuclogo", marks(6, true), 1, 0),
  };
  Canvas shadow(10, 10);  // of a shot
  paint(shadow, Disc{5, 5, 3.5f}, rgb(0x08090C));
  out.push_back(animation("shadow", {shadow}, 1, 0));
  // One frame is stored without compression, though much of it is transparent: readers meet all ways of storing.
  out[7].frames.back().stored = Stored::raw;
  // `animation` has switched wrapping off for all of these, so shots and flames have to be set
  // again here. A name without a match changes nothing and gives no error.
  for (const char* looping : {"fire1", "flamestream", "cannonshell", "plasmasm", "plasmamd", "ultrashell"})
    for (GafSequence& sequence : out)
      if (sequence.name == looping) sequence.wraps = true;
  game.sprites("anims/fx.gaf", out);
  game.sprites("anims/vismasks.gaf", {sight_discs()});
}

}  // namespace fixture
