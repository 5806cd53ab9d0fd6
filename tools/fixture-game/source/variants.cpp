// Variants: the game with something missing or too large, for checks of the program.
#include <functional>
#include <map>
#include <stdexcept>

#include "game-files.h"

namespace fixture {
namespace {

void remove(Game& game, std::string_view folder,
            const std::function<bool(const std::string& path, const Bytes& data)>& unwanted) {
  std::erase_if(game.packed,
                [&](const auto& file) { return file.first.starts_with(folder) && unwanted(file.first, file.second); });
}

// Only the two long campaigns.
void few(Game& game) {
  remove(game, "camps/fx", [](const auto&, const auto&) { return true; });
}

// A build page that ends far below the side column: its last button moves down.
void tall(Game& game) {
  constexpr std::string_view from = "\typos=24;", to = "\typos=430;";
  Bytes& page = game.packed.at("guis/armcom3.gui");
  std::string text(page.begin(), page.end());
  const std::size_t place = text.rfind(from);
  if (place == std::string::npos) throw std::logic_error("the last page of ARMCOM has another form");
  text.replace(place, from.size(), to);
  page.assign(text.begin(), text.end());
}

// Nothing to play a skirmish on, no saved games and no free choice of missions.
void bare(Game& game) {
  remove(game, "maps/", [](const std::string& path, const Bytes& data) {
    const std::string text(data.begin(), data.end());
    return path.ends_with(".ota") && text.find("Type=Network") != std::string::npos;
  });
  game.packed.erase("guis/loadgame.gui"), game.packed.erase("bitmaps/playanygame4.pcx");
}

}  // namespace

void make_variant(Game& game, const std::string& name) {
  static const std::map<std::string, void (*)(Game&)> variants = {{"few", few}, {"tall", tall}, {"bare", bare}};
  const auto found = variants.find(name);
  if (found == variants.end())
    throw std::runtime_error("there is no variant " + name + "; there are few, tall and bare");
  found->second(game);
  add_content_root(game);
}

}  // namespace fixture
