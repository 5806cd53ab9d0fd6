// Texts: files that go into the game as they are written, and those that are counted or worked out.
#include <cmath>
#include <set>

#include "game-files.h"

namespace fixture {
namespace {

// Fills the game's file maps with texts copied from the sources and with tables worked out here.
// Computed texts are built as `Block` lists, written out by `text_of` and stored under a lowercase
// path. `add_side_data` reads `game.units`, so the units must be there first, and
// `add_content_root` must come last because it counts the paths already present.
std::string relative_path(const std::filesystem::path& path, const std::filesystem::path& folder) {
  return lower(std::filesystem::relative(path, folder).generic_string());
}

// The names go through a set, so a path in both maps counts once; `visuals` is not counted.
int count_files(const Game& game, std::string_view ending) {
  std::set<std::string> names;
  for (const Files* files : {&game.packed, &game.loose})
    for (const auto& [path, data] : *files)
      if (path.ends_with(ending)) names.insert(path);
  return static_cast<int>(names.size());
}

// What a builder may build: all that its pages show.
Block build_lists(const Game& game) {
  Block lists{"CANBUILD", {}, {}};
  for (const Block& unit : game.units) {
    std::vector<std::string> names;
    // Pages are read from 1 until one is missing, so a gap hides all pages after it.
    for (int page = 1; unit.has("_page" + std::to_string(page)); ++page)
      for (std::string& name : split(unit.get("_page" + std::to_string(page)))) names.push_back(std::move(name));
    // Goes before the numbering, so that free places leave no gaps in canbuild1, canbuild2 and so
    // on.
    std::erase(names, "IGPATCH");  // a free place
    if (names.empty()) continue;
    Block& list = lists.add(unit.name);
    for (std::size_t i = 0; i < names.size(); ++i) list.set("canbuild" + std::to_string(i + 1), names[i]);
  }
  return lists;
}

// The cells between an eye and one at (a, b). Halves go to the even neighbour, so that quarter turns meet without gaps.
std::vector<std::pair<int, int>> ray(int a, int b) {
  // One cell for each step along the longer side: (4, 2) gives (1, 0), (2, 1), (3, 2), (4, 2), as
  // 0.5 goes to 0 and 1.5 to 2.
  const int steps = std::max(a, b);
  std::vector<std::pair<int, int>> out;
  for (int i = 1; i <= steps; ++i)
    out.emplace_back(std::nearbyint(static_cast<double>(a * i) / steps),
                     std::nearbyint(static_cast<double>(b * i) / steps));
  return out;
}

// One quarter of what an eye sees `radius` cells far; the engine turns it to the other three.
std::set<std::string> sight_lines(int radius) {
  std::set<std::pair<int, int>> ends;
  for (int i = 0; i <= radius; ++i) ends.insert({radius, i});
  // Starts at 1, since (0, radius) belongs to the next quarter turn. The corner comes from both
  // loops, and the set keeps it once.
  for (int i = 1; i <= radius; ++i) ends.insert({i, radius});
  std::set<std::string> lines;
  for (const auto& [a, b] : ends) {
    std::string points;
    int count = 0;
    for (const auto& [x, y] : ray(a, b)) {
      // Radius 2 allows a sum of up to 6, so (2, 1) with 5 stays and (2, 2) with 8 goes.
      if (x * x + y * y > radius * radius + radius) continue;
      points += "," + std::to_string(x) + "," + std::to_string(y);
      ++count;
    }
    // Rays that come out equal are kept once, so the number of lines must be taken from the set.
    lines.insert(std::to_string(count) + points);
  }
  return lines;
}

}  // namespace

std::map<std::string, Words> other_languages(const Game& game) {
  std::map<std::string, Words> out;
  for (const Block& text : read_blocks(game.sources / "texts/gamedata/translate.tdf"))
    for (const auto& [language, words] : text.values) out[language][text.name] = words;
  return out;
}

// The result refers to one of the two arguments, so both must outlive it.
const std::string& said(const Words& words, const std::string& text) {
  const auto known = words.find(text);
  return known == words.end() ? text : known->second;
}

void add_texts(Game& game) {
  const std::filesystem::path folder = game.sources / "texts";
  for (const auto& entry : std::filesystem::recursive_directory_iterator(folder))
    if (entry.is_regular_file()) game.text(relative_path(entry.path(), folder), read_text(entry.path()));
}

void add_side_data(Game& game) {
  const std::vector<Block> source = read_blocks(game.sources / "sides.tdf");
  const Block& panel = source.at(0);
  std::vector<Block> out(source.begin() + 1, source.end());
  // The first block of the source is no side: its inner blocks replace those of each side after
  // it.
  for (Block& side : out) side.blocks = panel.blocks;
  out.push_back(build_lists(game));
  game.text("gamedata/sidedata.tdf", text_of(out));
}

void add_sight_tables(Game& game) {
  constexpr int classes = 20;
  std::vector<Block> out(1);
  out[0].name = "TABLEINFO", out[0].set("numtables", classes);
  for (int radius = 1; radius <= classes; ++radius) {
    Block table{"TABLE" + std::to_string(radius), {}, {}};
    const std::set<std::string> lines = sight_lines(radius);
    table.set("numlines", static_cast<int>(lines.size()));
    int number = 0;
    for (const std::string& line : lines) table.set("line" + std::to_string(++number), line);
    out.push_back(std::move(table));
  }
  game.text("gamedata/los.tdf", text_of(out));
}

void add_content_root(Game& game) {
  Block root{"ContentRoot", {}, {}};
  root.set("version", 1), root.set("independent", 1);
  root.set("units", count_files(game, ".fbi")), root.set("maps", count_files(game, ".ota"));
  const std::string text = text_of(root);
  game.loose["gamedata/content-root.tdf"].assign(text.begin(), text.end());
}

void add_palettes(Game& game) {
  game.packed["palettes/palette.pal"] = palette_file();
  game.packed["palettes/guipal.pal"] = interface_palette_file();
  game.packed["palettes/palette.lht"] = light_table();
  game.packed["palettes/palette.shd"] = shade_table();
  game.packed["palettes/palette.alp"] = alpha_table();
}

}  // namespace fixture
