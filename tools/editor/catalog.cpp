#include "editor/catalog.h"

#include <algorithm>
#include <stdexcept>

#include "app/files/game-folder/mods/data-layout.h"
#include "app/files/game-folder/mods/mod-choice.h"
#include "base/ascii.h"
#include "content/bundled-content.h"
#include "content/installed-content.h"
#include "editor/document/section-tree.h"

namespace kry::editor::native {
namespace {

namespace fs = std::filesystem;

std::string key_of(const std::string& file) { return zq::base::lower(fs::path{file}.stem().string()); }

void take_palette(Catalog& catalog) {
  try {
    const auto bytes = catalog.store->read("palettes/palette.pal").bytes;
    catalog.has_palette = bytes.size() == catalog.palette.size();
    if (catalog.has_palette) std::ranges::copy(bytes, catalog.palette.begin());
  } catch (const std::exception&) {
    // The preview is grey then.
  }
}

// A builder has pages "NAME1", "NAME2" and so on, to which downloads add.
void take_build_buttons(Catalog& catalog, const std::string& pages, const std::string& downloads) {
  const auto read = [&](const std::string& file) {
    try {
      const auto bytes = catalog.store->read(file).bytes;
      return Node::parse(std::string(bytes.begin(), bytes.end()));
    } catch (const std::exception&) {
      return Node{};  // the game shows no such page either
    }
  };
  for (const std::string& file : catalog.store->list_effective(pages, ".gui")) {
    std::string builder = key_of(file);
    if (!builder.empty()) builder.pop_back();
    if (!catalog.units.contains(builder)) continue;
    for (const Node& button : read(file).children) {
      const Node* common = button.find("COMMON");
      if (common) catalog.build_buttons[builder].insert(zq::base::lower(common->get("name")));
    }
  }
  for (const std::string& file : catalog.store->list_effective(downloads, ".tdf")) {
    for (const Node& entry : read(file).children)
      catalog.build_buttons[zq::base::lower(entry.get("UNITMENU"))].insert(zq::base::lower(entry.get("UNITNAME")));
  }
}

}  // namespace

Palette grayscale_palette() {
  Palette palette;
  for (std::size_t i = 0; i < palette.size(); ++i) palette[i] = static_cast<std::uint8_t>(i % 4 == 3 ? 255 : i / 4);
  return palette;
}

void check_cancel(const std::atomic<bool>* cancel) {
  if (cancel && *cancel) throw std::runtime_error(cancelled_text);
}

bool Catalog::able(std::string_view unit, std::string_view ability) const try {
  const auto bytes = store->read(unit_folder + "/" + std::string{unit} + unit_ending).bytes;
  const Node text = Node::parse(std::string(bytes.begin(), bytes.end()));
  const Node* info = text.find("UNITINFO");
  return !info || info->number(ability) != 0;
} catch (const std::exception&) {
  return true;
}

bool Catalog::builds(std::string_view builder, std::string_view unit) const {
  std::vector<std::string> builders{zq::base::lower(builder)};
  std::set<std::string> built;
  for (std::size_t i = 0; i < builders.size(); ++i) {
    const auto buttons = build_buttons.find(builders[i]);
    if (buttons == build_buttons.end()) continue;
    for (const std::string& name : buttons->second)
      if (built.insert(name).second) builders.push_back(name);
  }
  return built.contains(zq::base::lower(unit));
}

std::shared_ptr<Catalog> load_catalog(const fs::path& folder, const std::atomic<bool>* cancel, const fs::path& mod) {
  check_cancel(cancel);
  auto catalog = std::make_shared<Catalog>();
  catalog->root = folder;
  catalog->mod = mod;
  catalog->store = content::open_store(folder, mod);
  const zq::AssetStore& store = *catalog->store;
  // A mod may call its folder of units otherwise.
  const auto folders = mod.empty() ? std::vector{folder} : std::vector{mod, folder};
  const auto layout = zq::app::data_layout_of(zq::app::resolve_folder_profile(folders, {}).profile.get());
  const std::string& units = zq::base::said_of(layout.directories, zq::data::defs::DataDirectory::units);
  catalog->unit_folder = units;
  catalog->unit_ending = "." + layout.unit_extension;
  for (const std::string& file : store.list_effective_recursive(units, catalog->unit_ending)) {
    check_cancel(cancel);
    catalog->units.insert(key_of(file));
  }
  catalog->map_files = store.list_effective_recursive("maps", ".tnt");
  for (const std::string& file : catalog->map_files) catalog->maps.insert(key_of(file));
  for (const std::string& file : store.list_effective_recursive("features", ".tdf")) {
    check_cancel(cancel);
    const auto bytes = store.read(file).bytes;
    try {
      const Node definitions = Node::parse(std::string(bytes.begin(), bytes.end()));
      for (const Node& section : definitions.children) catalog->features.insert(zq::base::lower(section.name));
    } catch (const std::exception& error) {
      throw std::runtime_error(file + ": " + error.what());
    }
  }
  if (catalog->units.empty()) throw std::runtime_error("This folder has no readable unit definitions");
  take_palette(*catalog);
  take_build_buttons(*catalog, zq::base::said_of(layout.directories, zq::data::defs::DataDirectory::guis),
                     zq::base::said_of(layout.directories, zq::data::defs::DataDirectory::download));
  check_cancel(cancel);
  return catalog;
}

std::shared_ptr<Catalog> load_initial_catalog(const fs::path& program_folder, const fs::path& candidate,
                                              const std::optional<fs::path>& remembered,
                                              const std::atomic<bool>* cancel) {
  check_cancel(cancel);
  if (remembered && !remembered->empty()) return load_catalog(*remembered, cancel);
  const auto bundled = content::bundled_directory(program_folder);
  if (std::error_code ignored; fs::is_directory(candidate, ignored)) {
    try {
      return load_catalog(candidate, cancel);
    } catch (const std::exception&) {
      check_cancel(cancel);
      if (!bundled) throw;
    }
  }
  return bundled ? load_catalog(*bundled, cancel) : nullptr;
}

}  // namespace kry::editor::native
