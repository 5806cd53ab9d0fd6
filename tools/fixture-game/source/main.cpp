// fixture-game: writes the fixture game from its sources.
#include <fstream>
#include <iostream>
#include <stdexcept>

#include "game-files.h"

namespace fixture {
namespace {

constexpr std::uint8_t archive_key = 0x5A;

void write_file(const std::filesystem::path& path, const Bytes& data) {
  std::filesystem::create_directories(path.parent_path());
  std::ofstream out(path, std::ios::binary | std::ios::trunc);
  out.write(reinterpret_cast<const char*>(data.data()), static_cast<std::streamsize>(data.size()));
  if (!out.flush()) throw std::runtime_error("cannot write " + path.string());
}

void write_files(const std::filesystem::path& folder, const Files& files) {
  for (const auto& [path, data] : files) write_file(folder / path, data);
}

Game build(const std::filesystem::path& sources) {
  Game game;
  game.sources = sources;
  add_texts(game);
  add_palettes(game);
  add_textures(game);
  add_units(game);
  add_side_data(game);
  add_unit_pictures(game);
  add_fonts(game);
  add_common_art(game);
  add_panels(game);
  add_side_column(game);
  add_cursors(game);
  add_front_end_art(game);
  add_match_art(game);
  add_planets(game);
  add_sounds(game);
  add_music(game);
  add_sight_tables(game);
  add_features(game);
  add_effects(game);
  add_pictures(game);
  add_movies(game);
  add_maps(game);
  add_small_maps(game);
  add_campaigns(game);
  add_content_root(game);
  return game;
}

// Replaces a folder that this program has written before. The old one stays whole until the new one is.
void replace_folder(const std::filesystem::path& folder, const std::vector<const Files*>& files) {
  std::filesystem::path fresh = folder;
  fresh += ".new";
  std::filesystem::remove_all(fresh);
  for (const Files* some : files) write_files(fresh, *some);
  std::filesystem::remove_all(folder);
  std::filesystem::rename(fresh, folder);
}

void check_ours(const std::filesystem::path& folder) {
  if (std::filesystem::exists(folder) && !std::filesystem::is_empty(folder) &&
      !std::filesystem::exists(folder / "gamedata" / "content-root.tdf"))
    throw std::runtime_error(folder.string() + " holds something else; name an empty folder");
}

int run(const std::vector<std::string>& arguments) {
  if (arguments.size() != 2 && arguments.size() != 3) {
    std::cerr << "usage: fixture-game SOURCES FOLDER [FILES]\n"
                 "Writes the game into FOLDER, and into FILES once more as single files, to look at.\n";
    return 2;
  }
  for (std::size_t i = 1; i < arguments.size(); ++i) check_ours(arguments[i]);
  const Game game = build(arguments[0]);
  const Files archive = {{"content.hpi", archive_file(game.packed, archive_key)}};
  replace_folder(arguments[1], {&game.loose, &archive});
  if (arguments.size() == 3) replace_folder(arguments[2], {&game.loose, &game.packed});
  return 0;
}

}  // namespace
}  // namespace fixture

int main(int count, char** values) {
  try {
    return fixture::run({values + 1, values + count});
  } catch (const std::exception& error) {
    std::cerr << "fixture-game: " << error.what() << "\n";
    return 1;
  }
}
