/*
 * Reads a game folder into a catalog of lower-case unit, map and feature names, with the palette
 * for previews. The store is opened first and kept in the catalog, since later reads of maps go
 * through it. A folder without units is refused, while a missing palette only leaves the preview
 * grey. A cancel flag is looked at between the steps and ends the loading by an exception.
 */
#include "editor/catalog.h"

#include <algorithm>
#include <stdexcept>

#include "base/ascii.h"
#include "content/bundled-content.h"
#include "content/installed-content.h"
#include "editor/document/section-tree.h"

namespace kry::editor::native {
namespace {

namespace fs = std::filesystem;

// "units/ArmCom.fbi" gives "armcom".
std::string key_of(const std::string& file) { return zq::base::lower(fs::path{file}.stem().string()); }

void take_palette(Catalog& catalog) {
  try {
    const auto bytes = catalog.store->read("palettes/palette.pal").bytes;
    // Only a file of exactly 1024 bytes is copied; with another size the grey palette stays whole.
    catalog.has_palette = bytes.size() == catalog.palette.size();
    if (catalog.has_palette) std::ranges::copy(bytes, catalog.palette.begin());
  } catch (const std::exception&) {
    // The preview is grey then.
  }
}

}  // namespace

Palette grayscale_palette() {
  Palette palette;
  // Byte 42 belongs to colour 10 and becomes 10, while byte 43 is the spare one and becomes 255.
  for (std::size_t i = 0; i < palette.size(); ++i) palette[i] = static_cast<std::uint8_t>(i % 4 == 3 ? 255 : i / 4);
  return palette;
}

void check_cancel(const std::atomic<bool>* cancel) {
  if (cancel && *cancel) throw std::runtime_error(cancelled_text);
}

std::shared_ptr<Catalog> load_catalog(const fs::path& folder, const std::atomic<bool>* cancel) {
  check_cancel(cancel);
  auto catalog = std::make_shared<Catalog>();
  catalog->root = folder;
  catalog->store = content::open_store(folder);
  const zq::AssetStore& store = *catalog->store;
  for (const std::string& file : store.list_effective_recursive("units", ".fbi")) {
    check_cancel(cancel);
    catalog->units.insert(key_of(file));
  }
  catalog->map_files = store.list_effective_recursive("maps", ".tnt");
  for (const std::string& file : catalog->map_files) catalog->maps.insert(key_of(file));
  for (const std::string& file : store.list_effective_recursive("features", ".tdf")) {
    check_cancel(cancel);
    const auto bytes = store.read(file).bytes;
    const Node definitions = Node::parse(std::string(bytes.begin(), bytes.end()));
    // One file may define many features, so their names come from its sections, not from the file
    // name.
    for (const Node& section : definitions.children) catalog->features.insert(zq::base::lower(section.name));
  }
  if (catalog->units.empty()) throw std::runtime_error("This folder has no readable unit definitions");
  take_palette(*catalog);
  check_cancel(cancel);
  return catalog;
}

std::shared_ptr<Catalog> load_initial_catalog(const fs::path& program_folder, const fs::path& candidate,
                                              const std::optional<fs::path>& remembered,
                                              const std::atomic<bool>* cancel) {
  check_cancel(cancel);
  // A remembered folder is final: if it can't be loaded the error goes to the caller, and no other
  // folder is tried.
  if (remembered && !remembered->empty()) return load_catalog(*remembered, cancel);
  const auto bundled = content::bundled_directory(program_folder);
  if (std::error_code ignored; fs::is_directory(candidate, ignored)) {
    try {
      return load_catalog(candidate, cancel);
    } catch (const std::exception&) {
      // Cancelling arrives here as an ordinary exception, so the flag is checked again; otherwise
      // a cancelled load would go on with the bundled folder.
      check_cancel(cancel);
      if (!bundled) throw;
    }
  }
  return bundled ? load_catalog(*bundled, cancel) : nullptr;
}

}  // namespace kry::editor::native
