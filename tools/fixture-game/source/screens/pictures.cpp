// Backgrounds of the screens, put together from content/pictures.txt.
#include <algorithm>
#include <array>
#include <map>
#include <span>

#include "files/picture-files.h"
#include "paint/kit.h"
#include "paint/letters.h"
#include "paint/titles.h"
#include "screens/scene.h"

namespace fixture {
namespace {

constexpr int spark_nibble = 13;  // sparks of the main menu run along pixels whose index ends in this or more

// Entries for the sign, bright and ending in a spark's number, from top to bottom; all other pixels get entries that
// don't.
Sprite main_menu(const Game& game) {
  // The loops and the row arithmetic below take this scene to be 640 by 480.
  Canvas scene = battle_scene(game, true);
  const Canvas sign = name_sign(game);
  for (int y = 0; y < 480; ++y)
    for (int x = 0; x < 640; ++x) {
      // The sign is looked up at eight offsets around the pixel and the strongest cover counts.
      // This darkens the scene in a rim around the letters; the sign itself is not laid here, as
      // its pixels need chosen entries rather than blended colours.
      float halo = 0;
      for (const auto& [dx, dy] : {std::pair{-3, 0}, std::pair{3, 0}, std::pair{0, -3}, std::pair{0, 4},
                                   std::pair{2, 2}, std::pair{-2, 2}, std::pair{2, -2}, std::pair{-2, -2}})
        if (sign.inside(x + dx, y + dy)) halo = std::max(halo, sign.at(x + dx, y + dy).a);
      scene.lay(x, y, rgb(0x0A0F16), 0.85f * halo);
    }
  scene.lay(panel(168, 152), 236, 284);
  centred_caption(game, scene, {10, 2, 1, rgb(0xF4F0DC), rgb(0xD0C89C), rgb(0x14181E)}, "a small game to begin with",
                  320, 134);

  Sprite out = to_palette(scene, 0.015f);
  std::array<std::uint8_t, 256> quiet{};  // the nearest entry along which no spark runs
  for (int i = 0; i < 256; ++i)
    quiet[static_cast<std::size_t>(i)] = nearest_without(static_cast<std::uint8_t>(i), spark_nibble);
  // Six bands of 11 rows from y = 52 down, with the ends held by the clamp. Row 80 gives 28 / 11 =
  // 2, hence entry 191, and 191 is 11 * 16 + 15, an index ending in 15.
  constexpr std::uint8_t gold[] = {255, 95, 191, 14, 190, 189};
  for (int y = 0; y < 480; ++y)
    for (int x = 0; x < 640; ++x) {
      std::uint8_t& pixel = out.pixels[static_cast<std::size_t>(y * 640 + x)];
      // Quieting comes before the gold. The other way round it would move the sign's own pixels to
      // entries without sparks too.
      pixel = quiet[pixel];
      if (sign.at(x, y).a > 0.5f) pixel = gold[std::min(5, std::max(0, (y - 52) / 11))];
    }
  return out;
}

// As dark as behind the screens of high resolution.
Canvas veiled(Canvas scene) {
  for (Colour& colour : scene.pixels) colour = mix(colour, rgb(0x04070A), 0.45f);
  return scene;
}

// The size on the line is used for "plain" only; the other scenes come in their default extent.
// Nothing is returned after line.fail, so this relies on that call not coming back.
Canvas backdrop(const Game& game, const Line& line) {
  const std::string& scene = line.word(4);
  if (scene == "plain") return panel(line.whole(2), line.whole(3));
  if (scene == "evening") return dusk_scene(game);
  if (scene == "dusk") return veiled(dusk_scene(game));
  if (scene == "ember") return veiled(ember_scene(game));
  line.fail("there is no scene " + scene);
}

// One ink fills all three colours of the pen. Measuring and drawing of labels share this pen, as
// the check for room would mean nothing with another.
const Pen label_pen = [] {
  const Colour ink = rgb(0xB4C8D8);
  return Pen{7, 1, 1, ink, ink, ink};
}();

// A label ends before the next one of its row and before the frame that it stands in.
void check_room(const Game& game, std::span<const Line> lines, const Line& label, const Words& words) {
  constexpr int gap = 6;
  const int x = label.whole(1), y = label.whole(2);
  // Starts as the width of the picture and shrinks. For a label at x = 20 in a plate that ends at
  // 110, with another label of the same y at 90, the end is 90, which leaves 90 - 20 - 6 = 64
  // pixels for the text.
  int end = lines.front().whole(2);
  for (const Line& other : lines.subspan(1)) {
    const int left = other.whole(1), top = other.whole(2);
    if (other.word(0) == "label" && top == y && left > x) end = std::min(end, left);
    if (other.word(0) != "plate" && other.word(0) != "field") continue;
    // Only frames that hold the label's starting point count, with right and bottom edges
    // exclusive.
    const int right = left + other.whole(3), bottom = top + other.whole(4);
    if (x >= left && x < right && y >= top && y < bottom) end = std::min(end, right);
  }
  const std::string text = game_text(said(words, label.word(3)));
  // Without a canvas draw_caption only measures. The text is the translated one, so a label that
  // fits in one language can still fail in another.
  if (x + draw_caption(nullptr, letters_of(game), label_pen, text, 0, 0) + gap > end)
    label.fail("there is no room for \"" + text + "\"");
}

// Draws one part onto what is there already, so plates and fields have to stand in the list before
// the words that go on them.
void add_part(const Game& game, Canvas& canvas, const Line& line, const Words& words) {
  const std::string& what = line.word(0);
  const int x = line.whole(1), y = line.whole(2);
  if (what == "title") {
    add_title(game, canvas, x, y, said(words, line.word(3)));
  } else if (what == "heading") {
    add_heading(canvas, x, y, said(words, line.word(3)));
  } else if (what == "label") {
    draw_caption(&canvas, letters_of(game), label_pen, game_text(said(words, line.word(3))), x, y);
  } else if (what == "plate") {
    canvas.lay(panel(line.whole(3), line.whole(4)), x, y);
  } else if (what == "field") {
    canvas.lay(trough(line.whole(3), line.whole(4)), x, y);
  } else {
    line.fail("there is no part " + what);
  }
}

// `lines` begin with the picture itself.
Canvas painted(const Game& game, std::span<const Line> lines, const Words& words) {
  Canvas out = backdrop(game, lines.front());
  for (const Line& line : lines.subspan(1)) {
    if (line.word(0) == "label") check_room(game, lines, line, words);
    add_part(game, out, line, words);
  }
  return out;
}

// Only kinds that carry words are looked up, because the fourth word of a plate or field is its
// width. Pictures with none of a language's words get no copy for it.
bool speaks(std::span<const Line> lines, const Words& words) {
  return std::ranges::any_of(lines, [&](const Line& line) {
    const std::string& what = line.word(0);
    return (what == "heading" || what == "title" || what == "label") && words.contains(line.word(3));
  });
}

}  // namespace

// Cuts the list into runs, each from one "picture" line up to the next, and paints a run once
// without translated words and once more for each language that has some of its words.
void add_pictures(Game& game) {
  const std::vector<Line> lines = read_lines(game.sources / "pictures.txt");
  const std::map<std::string, Words> languages = other_languages(game);
  for (auto first = lines.begin(), end = first; first != lines.end(); first = end) {
    if (first->word(0) != "picture") first->fail("a part belongs to a picture");
    end = std::find_if(first + 1, lines.end(), [](const Line& line) { return line.word(0) == "picture"; });
    const std::string& name = first->word(1);
    const std::span<const Line> picture(first, end);
    // The main menu is stored directly, since its palette entries are already chosen. Further
    // lines of such a picture are not drawn, and there are no copies for languages.
    if (first->word(4) == "battle") {
      game.packed["bitmaps/" + name + ".pcx"] = pcx_file(main_menu(game));
      continue;
    }
    game.picture("bitmaps/" + name + ".pcx", painted(game, picture, {}));
    // The game looks for a picture in the player's language first.
    for (const auto& [language, words] : languages) {
      if (!speaks(picture, words)) continue;
      game.picture("bitmaps-" + lower(language) + "/" + name + ".pcx", painted(game, picture, words));
    }
  }
}

}  // namespace fixture
