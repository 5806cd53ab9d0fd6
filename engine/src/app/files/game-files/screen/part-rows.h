// Part rows: a plan, or what is installed, as the rows of the game-files screen.
#pragma once

#include "app/files/game-files/staging/import-run.h"

namespace zq::app::game_files {

// What a row stands for, besides its kind.
struct RowSource {
  Part part = Part::other;
  std::optional<std::size_t> mod_index{};
  std::string mod_name{};  // of an installed one, for `part_files`
};

struct PartRows {
  std::vector<ui::game_files::PartRow> rows;
  std::vector<RowSource> sources;  // one for each
};

PartRows plan_rows(const ImportPlan& plan, const Switches& switches);
PartRows installed_rows(const InstalledSummary& installed);

Switches switches_of(std::span<const ui::game_files::PartRow> rows, std::span<const RowSource> sources,
                     Switches switches);
// True when a row looks different now.
bool show_copy_states(std::span<ui::game_files::PartRow> rows, std::span<const RowSource> sources,
                      const RunSnapshot& run);

ui::game_files::PartsPresent parts_present(const InstalledSummary& installed);
// The parts and mods that these files belong to, for the player.
std::vector<std::string> names_of_removals(const InstalledSummary& installed, std::span<const std::string> files);

}  // namespace zq::app::game_files
