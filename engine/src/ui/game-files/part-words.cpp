// The words of the rows that list the game's parts.
#include "base/enum-rows.h"
#include "ui/game-files/contents.h"
#include "ui/game-files/texts.h"

namespace zq::ui::game_files {
namespace {

// Turns a PartRow into the texts of its row: name, detail, hint and size. The functions keep no
// state and draw nothing; an empty string means that there is nothing to show. Several answers
// depend on whether the user is still choosing what to copy, which this first test decides from
// the step: only then are parts called optional, left-out files counted and hints given.
bool choosing(const Model& model) { return model.step == Step::ready_to_copy; }

// Zero takes the plural form, so the callers test for it first and never show "0 tracks".
std::string counted(u32 count, std::string_view one, std::string_view more) {
  return count == 1 ? tr(one) : fill(more, {{"n", std::to_string(count)}});
}

// A count wins over row.detail. While choosing, 12 tracks give "12 tracks · optional", and with
// neither count nor detail just "optional" remains.
std::string music_detail(const Model& model, const PartRow& row) {
  const std::string tracks = row.count ? counted(row.count, "1 track", "{n} tracks") : row.detail;
  if (!choosing(model)) return tracks;
  return tracks.empty() ? tr("optional") : fill("{tracks} · optional", {{"tracks", tracks}});
}

std::string left_out_detail(const Model& model, const PartRow& row) {
  const std::string kinds = tr("Windows programs, shortcuts, icons, manuals and help files");
  if (!choosing(model) || row.count == 0) return kinds;
  return row.count == 1 ? fill("{kinds} · 1 file", {{"kinds", kinds}})
                        : fill("{kinds} · {n} files", {{"kinds", kinds}, {"n", std::to_string(row.count)}});
}

}  // namespace

std::string part_kind_name(PartKind kind) {
  constexpr base::EnumRow<PartKind, const char*> names[] = {{PartKind::game_archives, "Game archives"},
                                                            {PartKind::update, "3.1c update"},
                                                            {PartKind::velmoran, "Velmoran"},
                                                            {PartKind::sordane, "Sordane"},
                                                            {PartKind::extra, "Extra units and maps"},
                                                            {PartKind::music, "Music"},
                                                            {PartKind::movies, "Movies"},
                                                            {PartKind::mod, "Mod"},
                                                            {PartKind::left_out, "Left out"},
                                                            {PartKind::demo_installer, "The Brunmark demo (1997)"},
                                                            {PartKind::demo_data, "The demo's unpacked data"}};
  // Stops the build if a kind is added without a name, or if the rows leave the enum's order.
  static_assert(std::size(names) == part_kinds && base::rows_in_order(names));
  return tr(base::said_of(names, kind));
}

// Only a mod with a name of its own uses row.name; other rows, and nameless mods, get the name of
// their kind.
std::string part_name(const PartRow& row, bool say_mod) {
  if (row.kind != PartKind::mod || row.name.empty()) return part_kind_name(row.kind);
  return say_mod ? fill("Mod: {name}", {{"name", row.name}}) : row.name;
}

// A mod with listed problems counts as refused whatever its state says.
bool part_refused(const PartRow& row) {
  return row.state == PartState::refused || (row.kind == PartKind::mod && !row.problems.empty());
}

std::string part_detail(const Model& model, const PartRow& row) {
  // Tested before the kind, so a missing part never shows a description of contents it does not
  // have.
  if (row.state == PartState::missing) return tr(row.kind == PartKind::update ? "Not found" : "not found");
  switch (row.kind) {
    case PartKind::extra:
      return !row.detail.empty() || row.count == 0 ? row.detail : counted(row.count, "1 file", "{n} files");
    case PartKind::music:
      return music_detail(model, row);
    case PartKind::movies:
      return tr(choosing(model) ? "intro and endings · optional" : "intro and endings");
    case PartKind::mod:
      // For a refused mod this replaces row.detail.
      return part_refused(row) ? tr("its mod profile cannot be used") : row.detail;
    case PartKind::left_out:
      return left_out_detail(model, row);
    case PartKind::demo_installer:
      return tr("installer recognised by its size; checked when it is unpacked");
    case PartKind::demo_data:
      return tr("no longer used now that the full game is here");
    default:
      return row.detail;
  }
}

// The short form shortens the update's hint to one word but drops the expansions' hint entirely.
std::string part_hint(const Model& model, const PartRow& row, bool short_form) {
  if (!choosing(model)) return {};
  const bool missing = row.state == PartState::missing;
  if (row.kind == PartKind::update && missing) {
    return tr(short_form ? "Recommended" : "Recommended: shared games with players who have it may not match.");
  }
  const bool expansion = row.kind == PartKind::velmoran || row.kind == PartKind::sordane;
  return expansion && !missing && !short_form ? tr("Shared games need the same files on every machine") : "";
}

std::string part_size(const PartRow& row) {
  if (row.state == PartState::missing) return {};
  const std::string size = size_text(row.bytes);
  // An inexact size is a lower bound and is worded as one.
  return row.bytes_exact ? size : fill("at least {size}", {{"size", size}});
}

}  // namespace zq::ui::game_files
