/*
 * Finds what a played mod lacks before its games can start, and keeps such games from starting.
 * mod_start_gaps() gathers the commanders from the side table, compares them with the units that
 * the files define, and adds missing side files. The two start functions turn those gaps into a
 * warning: one before a start is tried, the other after a skirmish has failed to start.
 */
#include "app/screens/mods/start-gaps.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <exception>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/core/text/text-paths.h"
#include "app/files/game-folder/mods/unit-files.h"
#include "app/match/setup/seats/side-table.h"
#include "app/match/view/match-entry.h"
#include "app/screens/frontend/frontend-hosts.h"
#include "app/screens/frontend/frontend-services.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/widgets/focus.h"
#include "app/screens/notices/player-notices.h"
#include "app/screens/notices/start-notices.h"
#include "app/screens/settings/profile-layers.h"
#include "base/ascii.h"
#include "data/asset-files.h"
#include "data/data-layout.h"
#include "data/definitions/units.h"

namespace zq::app {
namespace {

namespace fs = std::filesystem;
using namespace data::defs;

// Room for the missing files that are listed. A higher count is cut: of 12 missing files 10 are
// named.
constexpr std::size_t most_side_files = 10;

// The unit that a file defines; empty when it can't be played.
std::string unit_of_file(const Files& files, std::string_view name) {
  UnitHeaderSources sources;
  std::copy_n(data_layout().network_version, 2, sources.network_version);
  UnitDef unit;
  // Only the header is read, which is enough for the unit's name and whether it is available.
  read_unit_header(files, name, sources, unit);
  return unit_def_is_unavailable(unit) ? "" : unit.unit_name;
}

std::optional<std::string> file_of_unit(const std::vector<std::string>& files, std::string_view unit) {
  const auto file = std::ranges::find_if(
      files, [&](std::string_view name) { return base::same_letters(name.substr(0, name.rfind('.')), unit); });
  return file != files.end() ? std::optional{*file} : std::nullopt;
}

// Usually each commander has a file of its name, and no other needs to be read.
bool commanders_have_files(const Files& files, const std::vector<std::string>& names,
                           const std::vector<SideCommander>& commanders) {
  return std::ranges::all_of(commanders, [&](const SideCommander& side) {
    // A side without a commander can't lack one, here as in find_mod_start_gaps().
    if (side.commander.empty()) return true;
    const auto file = file_of_unit(names, side.commander);
    // The file's name isn't proof enough: the unit inside has to have the commander's name and be
    // playable.
    return file && base::same_letters(unit_of_file(files, *file), side.commander);
  });
}

ModStartGaps unit_gaps(const Files& files, const std::vector<SideCommander>& commanders) {
  const std::vector<std::string> names = list_files(files, directory_name(DataDirectory::units), unit_extension());
  // The quick way reads at most one file for each side. Only when it fails are all unit files
  // read, which also finds commanders in files of other names.
  if (!names.empty() && commanders_have_files(files, names, commanders)) return {};
  std::vector<std::string> units;
  for (const std::string& name : names) {
    if (std::string unit = unit_of_file(files, name); !unit.empty()) units.push_back(std::move(unit));
  }
  return find_mod_start_gaps(units, commanders);
}

}  // namespace

// Works on plain lists, without files or a runtime. With no units at all, each side that names a
// commander is reported as well.
ModStartGaps find_mod_start_gaps(const std::vector<std::string>& units, const std::vector<SideCommander>& commanders) {
  ModStartGaps gaps;
  gaps.no_units = units.empty();
  for (const SideCommander& side : commanders) {
    const auto is_commander = [&side](const std::string& unit) { return base::same_letters(unit, side.commander); };
    if (!side.commander.empty() && std::ranges::none_of(units, is_commander)) gaps.missing_commanders.push_back(side);
  }
  return gaps;
}

// One content root without a mod profile is no mod; a second root makes it one.
bool plays_mod(const Options& options) { return options.mod_profile || options.content_roots.size() > 1; }

// Several roots come first, then the mod file's folder, then a single root, and the game's folder
// if none of these is there. With two roots and a mod file elsewhere, the answer is the first
// root.
fs::path played_mod_folder(const Options& options) {
  fs::path folder = options.game_dir;
  if (options.content_roots.size() > 1) {
    folder = options.content_roots.front();
  } else if (!options.mod_file.empty()) {
    folder = options.mod_file.parent_path();
  } else if (!options.content_roots.empty()) {
    folder = options.content_roots.front();
  }
  std::error_code error;
  const fs::path absolute = fs::absolute(folder, error);
  // Tidies the path by its text alone, so "a/../b" becomes "b" without a look at the disk. If no
  // absolute path can be had, the folder is used as it was given.
  return (error ? folder : absolute).lexically_normal();
}

ModStartGaps mod_start_gaps(Runtime& runtime) {
  if (!plays_mod(runtime.options)) return {};
  const Files files = asset_files(runtime.assets);
  const auto& sides = side_table(runtime);
  std::vector<SideCommander> commanders;
  for (u32 i = 0; i < sides.count; ++i) commanders.push_back({sides.sides[i].name, sides.sides[i].commander});
  // Units are checked only for a mod with a profile, side files for any mod.
  ModStartGaps gaps = runtime.options.mod_profile ? unit_gaps(files, commanders) : ModStartGaps{};
  std::array<SideMissingFile, most_side_files> missing;
  const std::size_t count = side_missing_files(files, sides, runtime.sides.get()->language_word.c_str(), missing);
  // The count can be higher than the entries that fit, so the loop stops at the array's end.
  for (std::size_t i = 0; i < std::min(count, missing.size()); ++i) {
    gaps.missing_side_files.push_back({sides.sides[missing[i].side].name, missing[i].path});
  }
  return gaps;
}

// True means that the start is refused and the caller must not go on with it. Gaps that don't keep
// games from starting let it pass.
bool refuse_incomplete_mod_start(Runtime& runtime, bool later) {
  if (!runtime.options.mod_profile) return false;
  const ModStartGaps gaps = mod_start_gaps(runtime);
  if (!gaps.games_refused()) return false;
  runtime.state.status_text = "This mod's games cannot start until its files are added to its folder";
  std::fprintf(stderr, "zaqmire: %s: %s\n", runtime.state.status_text.c_str(),
               path_to_utf8(played_mod_folder(runtime.options)).c_str());
  const Screen screen = runtime.state.screen;
  // In these cases the warning is left for the main menu instead of being shown over the present
  // screen.
  if (later || screen == Screen::loading || screen == Screen::match || frame_owned_by_package(runtime)) {
    show_mod_warning_on_main_menu(runtime.player_notices.make());
  } else {
    show_mod_warning(runtime, gaps);
  }
  return true;
}

// Passes the event on and turns an exception from the start into a message, so the player stays in
// the setup screen. The answer is false then.
bool start_skirmish_from_setup(Runtime& runtime, const ui::frontend_state::main_menu::Event& event) {
  FrontendSession& session = frontend_session(runtime);
  FrontendHosts& hosts = frontend_hosts(runtime);
  try {
    return front::skirmish_ui::handle_event(session.state, session.skirmish, session.preferences, session.skirmish_ui,
                                            event, hosts);
  } catch (const std::exception& error) {
    const std::string text = std::string{"Skirmish start failed: "} + error.what();
    std::fprintf(stderr, "zaqmire: %s\n", text.c_str());
    // The match may already exist when the start fails, so it is left before the setup screen is
    // built again.
    if (runtime.match) leave_match(runtime);
    setup(session.state, session.skirmish, session.preferences, session.skirmish_ui, hosts);
    // Missing files explain the failure better than the exception's text, so that text is shown
    // only if there are no such gaps.
    if (const ModStartGaps gaps = mod_start_gaps(runtime); gaps.games_refused()) {
      show_mod_warning(runtime, gaps);
    } else {
      show_frontend_message(runtime, text, 320);
    }
    return false;
  }
}

}  // namespace zq::app
