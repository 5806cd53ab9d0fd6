/*
 * Turns an import plan, or a summary of what is installed, into rows for the game-files screen,
 * and turns the player's switches on those rows back into choices of parts and mods. Rows and
 * their sources grow in step through `add`, so one index serves both lists; `switches_of` and
 * `show_copy_states` rely on that. While a copy runs, `show_copy_states` overwrites the state of
 * each row from a snapshot of the run. Two more functions condense the installed summary: which
 * kinds are present, and whose files a list of removals holds.
 */
#include "app/files/game-files/screen/part-rows.h"

#include <algorithm>
#include <utility>

#include "app/files/game-files/staging/import-state.h"
#include "ui/game-files/contents.h"
#include "ui/game-files/texts.h"

namespace zq::app::game_files {
namespace {

using ui::game_files::PartKind;
using ui::game_files::PartRow;
using ui::game_files::PartState;

// The order here is the order of the rows. The demo and the mods are absent because their rows are
// added separately.
constexpr Part parts_with_rows[] = {Part::game_archives, Part::update_31c, Part::velmoran, Part::sordane,
                                    Part::extra,         Part::music,      Part::movies};

void add(PartRows& all, PartRow row, RowSource source) {
  all.rows.push_back(std::move(row));
  all.sources.push_back(std::move(source));
}

// More files than names means that the list was cut, which the ellipsis shows: names "a" and "b"
// with 3 files give "a, b, …".
std::string joined_names(const PartSummary& summary) {
  std::string text;
  for (const std::string& name : summary.names) text += (text.empty() ? "" : ", ") + name;
  return summary.files > summary.names.size() ? text + ", …" : text;
}

PartRow row_of_part(Part part, const PartSummary& summary) {
  return {.kind = part_kind(part),
          .detail = part == Part::music ? "" : joined_names(summary),
          .bytes = summary.bytes,
          .bytes_exact = summary.sizes_known,
          .count = part == Part::music ? summary.tracks : summary.files,
          .state = summary.present() ? PartState::present : PartState::missing};
}

PartRow row_of_mod(const ModFound& mod) {
  return {.kind = PartKind::mod,
          .name = mod.title.empty() ? mod.folder : mod.title,
          .state = mod.problems.empty() ? PartState::present : PartState::refused,
          .problems = mod.problems};
}

// One file of unknown size makes the sum inexact for good, in whatever order the files come. Files
// of 10 and 5 bytes and one of unknown size add 3 to the count but 15 to the bytes.
void count_file(PartRow& row, u64 bytes, bool size_known) {
  ++row.count;
  if (size_known) row.bytes += bytes;
  row.bytes_exact &= size_known;
}

// A missing part stays missing and a row that is switched off shows no state; only for the others
// does the run decide.
PartState state_in_run(const PartRow& row, const RowSource& source, const RunSnapshot& run) {
  if (row.state == PartState::missing) return PartState::missing;
  if (!row.included) return PartState::none;
  CopyState state = run.part_states[index_of(source.part)];
  if (source.mod_index) {
    // An index past the end of the snapshot's mod states counts as not begun instead of being read
    // out of range.
    state = *source.mod_index < run.mod_states.size() ? run.mod_states[*source.mod_index] : CopyState::not_begun;
  }
  return state == CopyState::complete  ? PartState::done
         : state == CopyState::copying ? PartState::waiting
                                       : PartState::planned;
}

}  // namespace

PartRows plan_rows(const ImportPlan& plan, const Switches& switches) {
  PartRows all;
  if (plan.demo) {
    add(all, {.kind = PartKind::demo_installer, .bytes = plan.bytes, .count = static_cast<u32>(plan.files.size())},
        {Part::demo});
    return all;
  }
  const bool whole_game = import_mode_of(plan) == ImportMode::replace;  // what it lacks is told too
  for (const Part part : parts_with_rows) {
    const PartSummary& summary = plan.parts[index_of(part)];
    // A replacement also lists the parts that the source lacks, as missing rows; other modes list
    // just what is there. An absent extra part gets no row in either case.
    if (!summary.present() && (!whole_game || part == Part::extra)) continue;
    PartRow row = row_of_part(part, summary);
    row.optional = summary.present() && switchable(part);
    row.included = switches.parts[index_of(part)];
    add(all, std::move(row), {part});
  }
  // Mod rows follow the part rows, so this offset leads from a file's mod index to its row: after
  // 4 part rows, mod index 2 is row index 6.
  const std::size_t first_mod = all.rows.size();
  for (std::size_t i = 0; i < plan.mods.size(); ++i) {
    PartRow row = row_of_mod(plan.mods[i]);
    row.optional = true;
    row.included = switches.mod_on(i);
    add(all, std::move(row), {Part::mods, i});
  }
  for (const PlannedFile& file : plan.files) {
    if (file.mod_index) count_file(all.rows[first_mod + *file.mod_index], file.bytes, file.size_known);
  }
  return all;
}

PartRows installed_rows(const InstalledSummary& installed) {
  PartRows all;
  for (const Part part : parts_with_rows) {
    if (!installed.parts[index_of(part)].present()) continue;
    PartRow row = row_of_part(part, installed.parts[index_of(part)]);
    row.removable = part != Part::game_archives;
    add(all, std::move(row), {part});
  }
  for (std::size_t i = 0; i < installed.mods.size(); ++i) {
    const ModFound& mod = installed.mods[i];
    PartRow row = row_of_mod(mod);
    row.detail = mod.place;
    row.removable = true;
    for (const SourceEntry& entry : installed.entries) {
      // A file counts towards a mod when the key made from its name equals the mod's place.
      if (entry.is_file() && mod_key_of(entry.name) == mod.place) count_file(row, entry.size, entry.size_known);
    }
    add(all, std::move(row), {Part::mods, i, std::string{last_component(mod.place)}});
  }
  if (installed.demo_only) {
    add(all, {.kind = PartKind::demo_installer, .bytes = installed.parts[index_of(Part::demo)].bytes}, {Part::demo});
  }
  if (installed.demo_leftover) {
    add(all,
        {.kind = PartKind::demo_data, .bytes = installed.demo_bytes, .state = PartState::damaged, .removable = true},
        {});
  }
  return all;
}

// Starts from the switches passed in and changes only those that have an optional row, so a part
// without such a row keeps its earlier choice.
Switches switches_of(std::span<const PartRow> rows, std::span<const RowSource> sources, Switches switches) {
  for (std::size_t i = 0; i < rows.size(); ++i) {
    if (!rows[i].optional) continue;
    if (sources[i].mod_index) {
      // `at` checks the index: the list must already have an entry for each mod row.
      switches.mods.at(*sources[i].mod_index) = rows[i].included;
    } else {
      switches.parts[index_of(sources[i].part)] = rows[i].included;
    }
  }
  return switches;
}

// The row's state is both read and overwritten here, so a row that is missing at the start stays
// missing through each later call.
bool show_copy_states(std::span<PartRow> rows, std::span<const RowSource> sources, const RunSnapshot& run) {
  bool changed = false;
  for (std::size_t i = 0; i < rows.size(); ++i) {
    const PartState state = state_in_run(rows[i], sources[i], run);
    changed |= std::exchange(rows[i].state, state) != state;
  }
  return changed;
}

ui::game_files::PartsPresent parts_present(const InstalledSummary& installed) {
  ui::game_files::PartsPresent present{};
  for (const Part part : parts_with_rows)
    present[index_of(part_kind(part))] = installed.parts[index_of(part)].present();
  present[index_of(PartKind::mod)] = !installed.mods.empty();
  present[index_of(PartKind::demo_installer)] = installed.parts[index_of(Part::demo)].present();
  present[index_of(PartKind::demo_data)] = installed.demo_bytes != 0;
  return present;
}

// Gives each name once, in the order of first appearance. The whole game folder among the files
// outranks the rest and makes a single name.
std::vector<std::string> names_of_removals(const InstalledSummary& installed, std::span<const std::string> files) {
  const std::vector<std::string> mod_keys = places_of(installed.mods);
  std::vector<std::string> names;
  for (const std::string& file : files) {
    if (file == whole_game_folder) return {ui::game_files::tr("all game files")};
    const Part part = part_of(file, 0, true, mod_keys);
    std::string name = part == Part::other ? file : part_kind_name(part_kind(part));
    // The search result is used unchecked: `part_of` must report mods only for files whose key is
    // the place of an installed mod, which is why it is given `mod_keys`.
    if (part == Part::mods) name = std::ranges::find(installed.mods, mod_key_of(file), &ModFound::place)->title;
    if (std::ranges::find(names, name) == names.end()) names.push_back(std::move(name));
  }
  return names;
}

}  // namespace zq::app::game_files
