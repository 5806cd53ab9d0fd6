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
  add_sight_tables(game);
  add_features(game);
  add_effects(game);
  add_maps(game);
  add_content_root(game);
  return game;
}

// Only a folder that this program has written before is replaced.
bool may_replace(const std::filesystem::path& folder) {
  return !std::filesystem::exists(folder) || std::filesystem::is_empty(folder) ||
         std::filesystem::exists(folder / "gamedata" / "content-root.tdf");
}

int run(const std::vector<std::string>& arguments) {
  const bool unpacked = arguments.size() == 3 && arguments[2] == "--unpacked";
  if (arguments.size() != 2 && !unpacked) {
    std::cerr << "usage: fixture-game SOURCES FOLDER [--unpacked]\n"
                 "Writes the game into FOLDER; with --unpacked as single files, to look at.\n";
    return 2;
  }
  const std::filesystem::path folder = arguments[1];
  if (!may_replace(folder)) throw std::runtime_error(folder.string() + " holds something else; name an empty folder");
  const Game game = build(arguments[0]);

  // The old game stays whole until the new one is.
  std::filesystem::path fresh = folder;
  fresh += ".new";
  std::filesystem::remove_all(fresh);
  write_files(fresh, game.loose);
  if (unpacked) {
    write_files(fresh, game.packed);
  } else {
    write_file(fresh / "content.hpi", archive_file(game.packed, archive_key));
  }
  std::filesystem::remove_all(folder);
  std::filesystem::rename(fresh, folder);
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
