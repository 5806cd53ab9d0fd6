// Notice texts: what the player is told about saved games that moved, mods that lack files, and games that were found.
#pragma once

#include <filesystem>
#include <string>

#include "ui/engine-settings/notices/notices.h"

namespace zq::app {

struct ModStartGaps;
struct MovesTold;

ui::engine_settings::Notice saves_moved_notice(const MovesTold& moves, const std::filesystem::path& saves_folder);
ui::engine_settings::Notice mod_files_missing_notice(const std::string& mod, const ModStartGaps& gaps,
                                                     const std::filesystem::path& mod_folder);
// `text`: from where the game is played and, on a line of its own, the folder.
ui::engine_settings::Notice found_notice(const std::string& text);

}  // namespace zq::app
