// Movies: the name of the game, a short battle, two endings and the credits. Each is a still scene on which little
// moves, so that they stay small.
#include <algorithm>
#include <array>
#include <cmath>
#include <functional>

#include "files/smacker-writer.h"
#include "game-files.h"
#include "paint/fire.h"
#include "paint/kit.h"
#include "paint/titles.h"
#include "screens/scene.h"

namespace fixture {
namespace {

// Each film starts from one painted scene: `film` copies it for every frame, lets a function paint
// that frame's changes over the copy, and reduces the result to the game's palette. Cues tie
// sounds to frame numbers, and `soundtrack` mixes them into one track exactly as long as the
// pictures. The functions for the single films supply the scene, the cues and the painting. The
// samples come from `game.sounds`, so `add_sounds` has to run before `add_movies`.
constexpr int width = 640, frame_milliseconds = 66;

struct Cue {
  int frame;
  const char* sound;
};

// Sounds that overlap are added together, each at 0.7 of its volume, and the sum is clamped at the
// end. A sound that runs past the last frame is cut there, so the track never outlasts the
// pictures.
std::vector<std::int16_t> soundtrack(const Game& game, int frames, const std::vector<Cue>& cues) {
  // Multiplies before it divides, so that the whole numbers lose less than one sample. The start
  // of a cue is worked out the same way, which keeps sound and picture in step.
  const auto length = static_cast<std::size_t>(frames) * frame_milliseconds * sound_rate / 1000;
  std::vector<float> mix(length);
  for (const Cue& cue : cues) {
    const std::vector<float>& sound = game.sounds.at(cue.sound);
    const auto start = static_cast<std::size_t>(cue.frame) * frame_milliseconds * sound_rate / 1000;
    for (std::size_t i = 0; i < sound.size() && start + i < length; ++i) mix[start + i] += 0.7f * sound[i];
  }
  std::vector<std::int16_t> out;
  for (const float value : mix)
    out.push_back(static_cast<std::int16_t>(std::lround(std::clamp(value, -1.0f, 1.0f) * 32000)));
  return out;
}

// `draw` paints frame `f` over the scene.
Bytes film(const Game& game, const Canvas& scene, int frames, const std::vector<Cue>& cues,
           const std::function<void(Canvas& canvas, int f)>& draw) {
  // The size comes from the scene, not from `width`, so the credits can be wider than the other
  // films. One palette serves all frames.
  Movie movie;
  movie.width = scene.width, movie.height = scene.height, movie.frame_milliseconds = frame_milliseconds;
  Movie::Palette colours;
  for (std::size_t i = 0; i < 256; ++i) colours[i] = {palette()[i].r, palette()[i].g, palette()[i].b};
  movie.palettes = {colours};
  for (int f = 0; f < frames; ++f) {
    // A fresh copy each time: nothing painted in one frame stays for the next, so `draw` has to
    // paint all that should show at frame `f`.
    Canvas canvas = scene;
    draw(canvas, f);
    movie.frames.push_back(to_palette(canvas, 0).pixels);
  }
  MovieTrack track;
  track.rate = sound_rate, track.samples = soundtrack(game, frames, cues);
  movie.tracks = {track};
  return smacker_movie(movie);
}

// The name is written from the left by a bright spark.
Bytes opening(const Game& game) {
  constexpr int frames = 36;
  const Canvas sign = name_sign(game);
  return film(game, dusk_scene(game), frames,
              {{2, "fxnano"}, {8, "fxnano"}, {14, "fxnano"}, {21, "fxgreatboom"}, {24, "fxenter"}},
              [&](Canvas& canvas, int f) {
                // The pen goes from x = 150 at frame 0 to 500 at frame 20 and then runs on, so
                // that the fade from white to gold behind it can finish after the spark is gone.
                const float pen = 150 + 350 * static_cast<float>(f) / 20;
                for (int y = 40; y < 130; ++y)
                  for (int x = 0; x < width; ++x) {
                    // How far the pen has passed this column. At frame 10 the pen is at 325, so
                    // the column at 295 is 30 behind and has gone half the way from white to gold;
                    // columns ahead of the pen are skipped.
                    const float behind = pen - static_cast<float>(x);
                    if (sign.at(x, y).a < 0.5f || behind < 0) continue;
                    const Colour gold = mix(rgb(0xFFF7DC), rgb(0xF0A030), static_cast<float>(y - 52) / 64);
                    canvas.lay(x, y, mix(rgb(0xFFFFFF), gold, behind / 60));
                  }
                // The spark goes out after frame 21, the frame whose cue is the great boom.
                if (f <= 21) {
                  paint(canvas, Disc{pen, 84, 16}, rgb(0xFFC42E, 0.25f));
                  paint(canvas, Disc{pen, 84, 7}, rgb(0xFFF3B0, 0.8f));
                }
                if (f >= 24)
                  centred_caption(game, canvas, {10, 2, 1, rgb(0xF4F0DC), rgb(0xD0C89C), rgb(0x14181E)},
                                  "two sides, one plain", width / 2, 140);
              });
}

// A beam from (x0, y0) to (x1, y1) that begins at `frame`; where `hits` is set, an explosion
// follows at its far end.
struct Shot {
  int frame;
  float x0, y0, x1, y1;
  unsigned colour;
  bool hits;
};

// The shots drive both sound and picture: the cues are made from the same list that the painting
// goes through, so moving a shot to another frame moves its sounds too.
Bytes battle(const Game& game) {
  constexpr int frames = 40, glow = 3;
  const std::vector<Shot> shots = {{3, 84, 300, 494, 264, 0xFF4433, false},  {8, 500, 262, 150, 262, 0xFFB347, false},
                                   {13, 156, 258, 546, 228, 0xFF4433, true}, {19, 590, 300, 140, 350, 0xFFB347, false},
                                   {24, 84, 300, 494, 264, 0xFF4433, true},  {30, 60, 240, 590, 300, 0xFF4433, true}};
  // Each picture is 84 wide, so taking 42 from the end of the beam puts its middle there. The
  // painting below indexes twelve pictures.
  const std::vector<Canvas> fire = burst({84, 12, 12, {}, 0.5f, 0.1f});
  std::vector<Cue> cues;
  for (const Shot& shot : shots) {
    cues.push_back({shot.frame, "fxlaser"});
    if (shot.hits) cues.push_back({shot.frame + 1, "fxboom"});
  }
  return film(game, battle_scene(game, false), frames, cues, [&](Canvas& canvas, int f) {
    for (const Shot& shot : shots) {
      // A shot at frame 13 shows its beam in frames 13 to 15 and its explosion in frames 14 to 25,
      // with the boom at 14. The hit at frame 30 is still burning when the film ends.
      const int age = f - shot.frame;
      if (age >= 0 && age < glow) draw_beam(canvas, shot.x0, shot.y0, shot.x1, shot.y1, rgb(shot.colour));
      if (shot.hits && age >= 1 && age <= 12)
        canvas.lay(fire[static_cast<std::size_t>(age - 1)], static_cast<int>(shot.x1) - 42,
                   static_cast<int>(shot.y1) - 42);
    }
  });
}

// `core` picks the emblem, its colour and the title; the timing and the sounds are the same for
// both sides.
Bytes ending(const Game& game, bool core) {
  const Colour colour = core ? rgb(0xFF8A5A) : rgb(0x8FC4FF);
  return film(game, dusk_scene(game), 32, {{1, "fxswitchon"}, {10, "fxdone"}, {16, "fxheroselect"}},
              [&](Canvas& canvas, int f) {
                const float size = 96 * smooth(0, 14, static_cast<float>(f));
                if (size > 2) {
                  // The dark emblem is a little larger and lower and goes first, so that it stands
                  // out around the coloured one as an edge and a shadow.
                  draw_emblem(canvas, core, 320, 214, size + 5, rgb(0x08090C));
                  draw_emblem(canvas, core, 320, 210, size, colour);
                }
                if (f >= 16)
                  add_title(game, canvas, 320, 350, core ? "THE FORGES HOLD THE PLAIN" : "THE PLAIN IS FREE");
              });
}

// As wide as most screens.
Bytes credits(const Game& game) {
  struct Line {
    int top, size;
    const char* text;
  };
  constexpr std::array<Line, 5> lines = {{{96, 26, "Land, machines and sounds"},
                                          {130, 16, "worked out by a program"},
                                          {206, 26, "The program"},
                                          {240, 16, "written by its players"},
                                          {336, 26, "Thank you for playing"}}};
  constexpr int frames = 240, pace = 15;  // sixteen seconds, eleven of them with all there
  constexpr Extent wide{768, 480};
  // Picture 0 is the bare scene, and each later one is a copy of the picture before it with one
  // more line, so picture n shows n lines.
  std::vector<Canvas> written = {dusk_scene(game, wide)};
  std::vector<Cue> cues;
  for (const Line& line : lines) {
    // Taken before the new picture is added, so the size is the number that picture will get: the
    // first line sounds at frame 15 and the fifth at frame 75, with the closing sound.
    cues.push_back({pace * static_cast<int>(written.size()), written.size() < lines.size() ? "fxmessage" : "fxdone"});
    written.push_back(written.back());
    centred_heading(written.back(), wide.width / 2, line.top, line.text, line.size);
  }
  return film(game, written.front(), frames, cues, [&](Canvas& canvas, int f) {
    // Replaces the whole canvas. Frame 37 gives 37 / 15 = 2, so two lines show; from frame 75 on
    // the index stays at the last picture.
    canvas = written[std::min(static_cast<std::size_t>(f / pace), lines.size())];
  });
}

}  // namespace

void add_movies(Game& game) {
  game.loose["Data/1.zrb"] = opening(game);
  game.loose["Data/2.zrb"] = battle(game);
  game.loose["Data/3.zrb"] = ending(game, false);
  game.loose["Data/4.zrb"] = ending(game, true);
  game.loose["Data/5.zrb"] = credits(game);
}

}  // namespace fixture
