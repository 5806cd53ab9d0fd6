/*
 * Loads the table of sides and answers questions from it: names for saved games, and whether side
 * files are missing. load_side_table fills the table in use and must come before the others, as
 * side_table only hands out what is there. side_data_problem instead tries a set of folders with a
 * store and table of its own and leaves the loaded ones alone.
 */
#include "app/match/setup/seats/side-table.h"

#include <cstring>
#include <stdexcept>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/files/game-folder/mods/data-layout.h"
#include "app/screens/frontend/frontend-services.h"
#include "app/screens/frontend/frontend-session.h"
#include "assets/store/asset-store.h"
#include "data/asset-files.h"
#include "data/data-layout.h"
#include "data/languages.h"
#include "present/text/game-text.h"

namespace zq::app {
namespace {

// Answers what is wrong with them.
std::string load_sides(const AssetStore& assets, SideTable& sides) {
  const bool loaded =
      data::defs::load_side_data(data::defs::asset_files(assets), sides.table, sides.language_word.c_str());
  if (!loaded && !sides.table.error.empty()) return sides.table.error;
  // A load can fail without a text, or succeed and find nothing; both end here, where a table
  // without sides is the problem.
  return sides.table.count ? "" : "gamedata/sidedata.tdf contains no side definitions";
}

// The game's own names of folders, while another mod's may be in use.
struct OwnLayout {
  // Taken before the constructor's body switches the layout, as members are initialised first. The
  // destructor puts it back even when an exception leaves the scope.
  const data::defs::DataLayout in_use = data::defs::data_layout();
  OwnLayout() { data::defs::use_data_layout({}); }
  OwnLayout(const OwnLayout&) = delete;
  OwnLayout& operator=(const OwnLayout&) = delete;
  ~OwnLayout() { data::defs::use_data_layout(in_use); }
};

}  // namespace

const data::defs::SideTable& side_table(Runtime& runtime) { return runtime.sides.make().table; }

std::vector<std::string> saved_game_side_names(Runtime& runtime) {
  const data::defs::SideTable& table = side_table(runtime);
  std::vector<std::string> names;
  for (std::size_t i = 0; i < table.count; ++i) {
    const char* name = table.sides[i].name;
    // The length is bounded because a name may fill its whole field without a closing zero.
    names.push_back(translate_ui(present::sentence_case_caption({name, strnlen(name, sizeof SideDef::name)})));
  }
  return names;
}

void load_side_table(FrontendSession& session, SideTable& sides, AssetStore& assets) {
  // Set first, since loading the sides reads it.
  sides.language_word = data::languages::installed_word();
  if (const std::string problem = load_sides(assets, sides); !problem.empty()) throw std::runtime_error(problem);
  session.skirmish_ui.side_count = static_cast<i32>(sides.table.count);
}

std::string side_data_problem(const std::vector<std::filesystem::path>& folders, const std::string& language_word) {
  constexpr u64 remembered_entries = 16'384;
  // Has to be in force before the store looks through the folders. Declared first, it is also
  // undone last, after the store is gone.
  const OwnLayout layout;
  AssetStore assets{folders, remembered_entries};
  assets.discover(discovery_plan_of(nullptr), {});
  SideTable sides;
  sides.language_word = language_word;
  return load_sides(assets, sides);
}

void require_side_files(Runtime& runtime) {
  // Checked only for the plain game: a mod or a second content root turns it off.
  if (runtime.options.mod_profile || runtime.options.content_roots.size() > 1) return;
  const SideTable& sides = runtime.sides.make();
  // Room for one is enough, because the error names only the first missing file.
  data::defs::SideMissingFile missing[1];
  if (!data::defs::side_missing_files(data::defs::asset_files(runtime.assets), sides.table, sides.language_word.c_str(),
                                      missing)) {
    return;
  }
  throw std::runtime_error(missing[0].path + ", which GAMEDATA/SIDEDATA.TDF names for the " +
                           sides.table.sides[missing[0].side].name + " side, is missing");
}

}  // namespace zq::app
