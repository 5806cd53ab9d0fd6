/*
 * Tells by where the asset store finds a file whether a mod brings it: the place has to lie below
 * a content root other than the last.
 */
#include "app/screens/frontend/pictures/game-panels.h"

#include <algorithm>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "assets/store/asset-store.h"
#include "data/data-layout.h"

namespace zq::app {
namespace {

namespace fs = std::filesystem;

bool lies_in(const fs::path& file, const fs::path& folder) {
  const fs::path inner = file.lexically_normal(), outer = folder.lexically_normal();
  // Compares whole path components, so that `mods/ab` doesn't count as inside `mods/a`.
  return std::mismatch(outer.begin(), outer.end(), inner.begin(), inner.end()).first == outer.end();
}

}  // namespace

bool mod_brings(const Options& options, AssetStore& assets, const std::string& file) {
  const auto& roots = options.content_roots;  // the game's own last
  if (roots.size() < 2) return false;
  const auto loose = assets.loose_path(file);
  // A loose file decides before the archives are asked; a file found in neither isn't a mod's.
  const auto source = loose ? loose : assets.providing_archive(file);
  return source &&
         std::any_of(roots.begin(), roots.end() - 1, [&](const fs::path& root) { return lies_in(*source, root); });
}

bool mod_brings_panel(Runtime& runtime, const std::string& name) {
  const Options& options = runtime.options;
  const bool mixed = options.mod_profile && options.mod_file.empty() && options.content_roots.size() < 2;
  if (mixed || options.archives.size() > 1) return true;  // what is the game's there, nobody knows
  // One of these files is enough. The common art is asked for with each panel, so a mod that
  // replaces it brings every panel.
  return mod_brings(options, runtime.assets, data::defs::gui_path(name + ".gui")) ||
         mod_brings(options, runtime.assets, "anims/" + name + ".gaf") ||
         mod_brings(options, runtime.assets, "bitmaps/" + name + ".pcx") ||
         mod_brings(options, runtime.assets, "anims/commongui.gaf");
}

}  // namespace zq::app
