/*
 * Loads the table of sides into the runtime and checks that the files it names exist.
 * load_side_table has to run first: require_side_files uses the table and the language word it
 * stored. Loading also passes the number of sides on to the skirmish screen.
 */
#include "app/match-setup/side-table.h"

#include <stdexcept>

#include "app/frontend/frontend-session.h"
#include "app/runtime/runtime.h"
#include "data/asset-files.h"
#include "data/languages.h"

namespace zq::app {

const data::defs::SideTable& side_table(Runtime& runtime) { return runtime.sides.make().table; }

void load_side_table(Runtime& runtime) {
  SideTable& sides = runtime.sides.make();
  sides.language_word = data::languages::installed_word();
  const bool loaded =
      data::defs::load_side_data(data::defs::asset_files(runtime.assets), sides.table, sides.language_word.c_str());
  // A failure without an error text gets past this line, and is then caught if it left no sides.
  if (!loaded && !sides.table.error.empty()) throw std::runtime_error(sides.table.error);
  if (!sides.table.count) throw std::runtime_error("gamedata/sidedata.tdf contains no side definitions");
  frontend_session(runtime).skirmish_ui.side_count = static_cast<i32>(sides.table.count);
}

void require_side_files(Runtime& runtime) {
  // With a mod profile or several content roots the check is skipped.
  if (runtime.options.mod_profile || runtime.options.content_roots.size() > 1) return;
  const SideTable& sides = runtime.sides.make();
  // Room for one entry is enough, since the message names a single file.
  data::defs::SideMissingFile missing[1];
  if (!data::defs::side_missing_files(data::defs::asset_files(runtime.assets), sides.table, sides.language_word.c_str(),
                                      missing)) {
    return;
  }
  throw std::runtime_error(missing[0].path + ", which GAMEDATA/SIDEDATA.TDF names for the " +
                           sides.table.sides[missing[0].side].name + " side, is missing");
}

}  // namespace zq::app
