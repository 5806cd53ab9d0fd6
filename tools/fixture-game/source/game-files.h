// The parts of the game, each adding its files to the whole.
#pragma once

#include <filesystem>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "files/archive-file.h"
#include "files/gaf-file.h"
#include "files/text-source.h"
#include "paint/canvas.h"
#include "paint/palette.h"

namespace fixture {

inline constexpr int sound_rate = 22050;  // samples a second

struct Game {
  std::filesystem::path sources;  // the folder `content`
  Files packed;                   // what goes into the archive
  Files loose;                    // what lies beside it
  Files visuals;                  // for screens of high resolution and the 3D view, a folder of their own
  std::vector<Block> units;       // complete definitions, in the order of their source, with the keys of the generator
  std::vector<Block> features;    // what may stand on maps, wrecks too
  std::map<std::string, std::string> planets;        // of each map, by the path of its terrain
  std::map<std::string, Sprite> stills;              // the pictures of standing features, by sequence
  std::map<std::string, std::vector<float>> sounds;  // samples of -1 to 1

  void text(const std::string& path, std::string_view utf8);  // brought to the game's code page
  void picture(const std::string& path, const Canvas& canvas);
  void sprites(const std::string& path, const std::vector<GafSequence>& sequences);
};

// The game's texts in its other languages: by language, then by their English form.
using Words = std::map<std::string, std::string>;
std::map<std::string, Words> other_languages(const Game& game);
const std::string& said(const Words& words, const std::string& text);  // the text itself where there is no other

// A text in the code page of the game's files.
std::string game_text(std::string_view utf8);

void add_texts(Game& game);  // the files of `content/texts` as they stand
void add_palettes(Game& game);
void add_textures(Game& game);
void add_units(Game& game);  // fills `units`, so it comes before all that is made from them
std::string unit_name(const Block& unit, std::string_view language);  // in English where there is no other
void add_side_data(Game& game);
void add_unit_pictures(Game& game);
void add_fonts(Game& game);
void add_common_art(Game& game);
void add_panels(Game& game);
void add_side_column(Game& game);
void add_cursors(Game& game);
void add_front_end_art(Game& game);
void add_match_art(Game& game);
void add_planets(Game& game);
void add_sounds(Game& game);
void add_music(Game& game);
Bytes wave_file(const std::vector<float>& samples);
void add_pictures(Game& game);  // after the features, which grow in them
void add_sight_tables(Game& game);
void add_features(Game& game);
void add_effects(Game& game);
void add_visuals(Game& game);
void add_map_icons(Game& game);
void add_movies(Game& game);  // after the features and the sounds
void add_maps(Game& game);
void add_small_maps(Game& game);
void add_shaped_maps(Game& game);
void add_campaigns(Game& game);
void add_content_root(Game& game);  // last: it counts the others' files

// Changes a whole game into one that a check asks for: "few", "tall", "bare" or "wild".
void make_variant(Game& game, const std::string& name);
void make_wild(Game& game);
Files import_sources(const Game& game);

}  // namespace fixture
