// fixture-game: writes the fixture game from its sources.
#include <fstream>
#include <iostream>
#include <map>
#include <stdexcept>

#include "game-files.h"
#include "packs/trial-packs.h"
#include "packs/unit-pack.h"
#include "packs/world-packs.h"

namespace fixture {
namespace {

constexpr std::uint8_t archive_key = 0x5A;

// Makes the folders first, since a stream does not create them.
void write_file(const std::filesystem::path& path, const Bytes& data) {
  std::filesystem::create_directories(path.parent_path());
  std::ofstream out(path, std::ios::binary | std::ios::trunc);
  out.write(reinterpret_cast<const char*>(data.data()), static_cast<std::streamsize>(data.size()));
  // Writes are buffered, so a full disk may show only on the flush. Left to the destructor, the
  // error would go unnoticed.
  if (!out.flush()) throw std::runtime_error("cannot write " + path.string());
}

void write_files(const std::filesystem::path& folder, const Files& files) {
  for (const auto& [path, data] : files) write_file(folder / path, data);
}

Game build(const std::filesystem::path& sources) {
  Game game;
  // Set before the first step, because the steps are handed nothing but the game and have no other
  // way to learn the path.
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
  add_map_icons(game);
  add_movies(game);
  add_maps(game);
  add_small_maps(game);
  add_shaped_maps(game);
  add_campaigns(game);
  add_content_root(game);
  return game;
}

// A folder that holds something else than what this program writes is left alone.
void check_ours(const std::filesystem::path& folder) {
  // An option that was not given arrives here as an empty path and passes, as do a folder that
  // does not exist yet and an empty one.
  if (folder.empty() || !std::filesystem::exists(folder) || std::filesystem::is_empty(folder)) return;
  // One of these files is enough. Each kind of output needs one of its own in the list, or the
  // next run would refuse to replace what this one wrote.
  for (const char* ours :
       {"gamedata/content-root.tdf", "presentation.tdf", "game/brunma1.hpi", "heavy/unit-visuals.uvp"})
    if (std::filesystem::exists(folder / ours)) return;
  throw std::runtime_error(folder.string() + " holds something else; name an empty folder");
}

// Replaces a folder that this program has written before. The old one stays whole until the new one is.
void replace_folder(const std::filesystem::path& folder, const std::vector<const Files*>& files) {
  // For a folder named out, the new files gather in out.new.
  std::filesystem::path fresh = folder;
  fresh += ".new";
  // Clears what an interrupted run may have left, which would otherwise mix with the new files.
  std::filesystem::remove_all(fresh);
  for (const Files* some : files) write_files(fresh, *some);
  // The old folder has to go first, as a rename does not replace a folder with files in it. If the
  // program stops between the two steps, the complete new one is still there under its .new name.
  std::filesystem::remove_all(folder);
  std::filesystem::rename(fresh, folder);
}

constexpr const char* usage =
    "usage: fixture-game SOURCES FOLDER [OPTIONS]\n"
    "Writes the game into FOLDER.\n"
    "  --variant NAME     changed for a check: few campaigns, a tall page, bare of maps,\n"
    "                     or wild: as odd as players' data may be\n"
    "  --files FOLDER     writes it once more as single files, to look at\n"
    "  --visuals FOLDER   writes the packs of the 3D view, and pictures for screens of high resolution\n"
    "  --trials FOLDER    writes unit packs for the tests of the tools\n"
    "  --import FOLDER    writes folders that a game, a mod and nothing can be imported from\n";

int run(const std::vector<std::string>& arguments) {
  // The keys double as the list of known options, and an empty value means not given.
  std::map<std::string, std::string> options = {
      {"--variant", ""}, {"--files", ""}, {"--visuals", ""}, {"--trials", ""}, {"--import", ""}};
  // Two folders and then pairs of name and value make the count even, so an option without its
  // value is caught here. An option given twice keeps its last value.
  bool understood = arguments.size() >= 2 && arguments.size() % 2 == 0;
  for (std::size_t i = 2; understood && i < arguments.size(); i += 2) {
    const auto option = options.find(arguments[i]);
    understood = option != options.end();
    if (understood) option->second = arguments[i + 1];
  }
  if (!understood) {
    std::cerr << usage;
    return 2;
  }
  // All targets are checked before anything is built or written, so a refusal leaves every folder
  // as it was.
  for (const std::string& folder :
       {arguments[1], options["--files"], options["--visuals"], options["--trials"], options["--import"]})
    check_ours(folder);

  Game game = build(arguments[0]);
  // Comes before the packing, so the change reaches the archive and all the optional outputs
  // below.
  if (!options["--variant"].empty()) make_variant(game, options["--variant"]);
  const Files archive = {{"content.hpi", archive_file(game.packed, archive_key)}};
  replace_folder(arguments[1], {&game.loose, &archive});
  // The same packed files as in the archive, but each on its own.
  if (!options["--files"].empty()) replace_folder(options["--files"], {&game.loose, &game.packed});
  if (!options["--visuals"].empty()) {
    add_visuals(game);
    add_unit_pack(game.visuals, prepare_units(game));
    add_world_packs(game.visuals, game);
    replace_folder(options["--visuals"], {&game.visuals});
  }
  if (!options["--trials"].empty()) {
    const Files packs = trial_packs(game);
    replace_folder(options["--trials"], {&packs});
  }
  if (!options["--import"].empty()) {
    const Files sources = import_sources(game);
    replace_folder(options["--import"], {&sources});
  }
  return 0;
}

}  // namespace
}  // namespace fixture

int main(int count, char** values) {
  // Exceptions end with 1, while a command line that is not understood returns 2 from run.
  try {
    return fixture::run({values + 1, values + count});
  } catch (const std::exception& error) {
    std::cerr << "fixture-game: " << error.what() << "\n";
    return 1;
  }
}
