/*
 * Sorts files by name, and by size for the demo's installer, into the parts of the game, and tells
 * which files an import leaves out and why. Names are split at "/" first: a single component is
 * judged by part_at_top, a deeper one by its first folder. left_out is a separate test with its
 * own order of reasons, and part_of does not call it. Nothing here opens a file or keeps state, so
 * the same arguments give the same answer.
 */
#include "app/files/game-files/game-parts.h"

#include <algorithm>

#include "app/core/text/text-paths.h"
#include "app/files/game-folder/demo-setup.h"
#include "assets/zip/zip.h"
#include "base/ascii.h"
#include "base/enum-rows.h"

namespace zq::app::game_files {
namespace {

using Names = std::span<const std::string_view>;

constexpr std::string_view update_archive = "rev31.gp3";
constexpr std::string_view base_archives[] = {"brunma1.hpi", "brunma2.hpi", "brunma3.hpi", "brunma4.hpi", "worlds.hpi"};
constexpr std::string_view velmoran_archives[] = {"vmdata.vmx", "vmmaps.vmx", "vmmiss.vmx"};
constexpr std::string_view sordane_archives[] = {"sodata.vmx", "somaps.vmx"};
constexpr std::string_view system_files[] = {"thumbs.db", "desktop.ini"};

constexpr std::string_view archive_extensions[] = {".hpi", ".ufo", ".vmx"};
constexpr std::string_view extra_extensions[] = {".ufo", ".vmx", ".hpi", ".gp3"};
constexpr std::string_view movie_extensions[] = {".zrb"};
constexpr std::string_view music_extensions[] = {".mp3", ".ogg", ".wav", ".flac"};
constexpr std::string_view program_extensions[] = {".exe", ".dll", ".msi", ".cab", ".lnk", ".scr"};
constexpr std::string_view help_file_extensions[] = {".ico", ".pdf", ".doc", ".rtf", ".hlp", ".chm", ".cnt"};
constexpr std::string_view uninstaller_extensions[] = {".dat", ".exe", ".ini", ".msg"};

// Case does not matter: "WORLDS.HPI" matches "worlds.hpi".
bool one_of(std::string_view name, Names names) {
  return std::ranges::any_of(names, [name](std::string_view one) { return base::same_letters(name, one); });
}

// The piece compared starts at the last dot and includes it, so the lists must hold their
// extensions with the dot. A name without a dot has no extension.
bool has_extension(std::string_view file_name, Names extensions) {
  const std::size_t dot = file_name.rfind('.');
  return dot != file_name.npos && one_of(file_name.substr(dot), extensions);
}

// Accepts "sordane1.hpi" to "sordane8.hpi": 7 letters, a digit and 4 more characters make 12. The
// size is tested first because name[7] and substr(8) need it.
bool is_sordane_archive(std::string_view name) {
  return name.size() == 12 && base::same_letters(name.substr(0, 7), "sordane") && name[7] >= '1' && name[7] <= '8' &&
         base::same_letters(name.substr(8), ".hpi");
}

// In "unins000.exe" the digits start at 5 and end at 8, which leaves ".exe" to look up.
// "unins.exe" has no digits, so `end` stays at 5 and it is refused; "unins000" has nothing after
// them and is refused too.
bool is_uninstaller(std::string_view name) {
  constexpr std::string_view beginning = "unins";
  if (!base::same_letters(name.substr(0, beginning.size()), beginning)) return false;
  const std::size_t end = name.find_first_not_of("0123456789", beginning.size());
  return end != name.npos && end > beginning.size() && one_of(name.substr(end), uninstaller_extensions);
}

// The order matters: the known archives also have extensions from `extra_extensions`, so testing
// those first would turn "worlds.hpi" into an extra. The size is asked last, and counts only where
// the source has no archives at its top.
Part part_at_top(std::string_view name, u64 size, bool archives_at_top) {
  if (one_of(name, base_archives)) return Part::game_archives;
  if (base::same_letters(name, update_archive)) return Part::update_31c;
  if (one_of(name, velmoran_archives)) return Part::velmoran;
  if (one_of(name, sordane_archives) || is_sordane_archive(name)) return Part::sordane;
  if (has_extension(name, extra_extensions)) return Part::extra;
  return !archives_at_top && has_installer_size(size) ? Part::demo : Part::other;
}

}  // namespace

ui::game_files::PartKind part_kind(Part part) {
  using ui::game_files::PartKind;
  constexpr base::EnumRow<Part, PartKind> kinds[] = {{Part::game_archives, PartKind::game_archives},
                                                     {Part::update_31c, PartKind::update},
                                                     {Part::velmoran, PartKind::velmoran},
                                                     {Part::sordane, PartKind::sordane},
                                                     {Part::extra, PartKind::extra},
                                                     {Part::music, PartKind::music},
                                                     {Part::movies, PartKind::movies},
                                                     {Part::mods, PartKind::mod},
                                                     {Part::other, PartKind::left_out},
                                                     {Part::demo, PartKind::demo_installer}};
  // A part added to the enum needs a row here at its own place, and a new `part_count`, or the
  // build stops.
  static_assert(std::size(kinds) == part_count && base::rows_in_order(kinds));
  return base::said_of(kinds, part);
}

// The views point into the text behind `name`, which must outlive them. "a//b/" gives "a" and "b".
std::vector<std::string_view> components_of(std::string_view name) {
  std::vector<std::string_view> components;
  while (!name.empty()) {
    const std::string_view component = name.substr(0, name.find('/'));
    if (!component.empty()) components.push_back(component);
    // The last component has no slash behind it; the minimum keeps the removal from going past the
    // end.
    name.remove_prefix(std::min(component.size() + 1, name.size()));
  }
  return components;
}

// Without a slash rfind gives npos, and npos + 1 wraps to 0, so the whole name is returned. A name
// that ends with a slash gives an empty one.
std::string_view last_component(std::string_view name) { return name.substr(name.rfind('/') + 1); }

bool is_archive_name(std::string_view file_name) {
  return has_extension(file_name, archive_extensions) || base::same_letters(file_name, update_archive);
}
bool is_music_track(std::string_view file_name) { return has_extension(file_name, music_extensions); }
bool is_mod_profile(std::string_view file_name) { return base::same_letters(file_name, "zqmod.yaml"); }

bool has_installer_size(u64 size) { return size == demo_1997().installer_size; }

bool marks_game(std::string_view file_name, u64 size) {
  return is_archive_name(file_name) || is_mod_profile(file_name) || has_installer_size(size);
}

bool is_hidden(std::string_view component) {
  return component.starts_with('.') || base::same_letters(component, "__MACOSX");
}

// Needs a file below the mod's own folder: "Mods/Winter/a.ufo" gives "mods/winter", while
// "mods/a.ufo" lies in no mod and gives an empty key.
std::string mod_key_of(std::string_view name) {
  const auto components = components_of(name);
  if (components.size() < 3 || !base::same_letters(components[0], "mods")) return {};
  return "mods/" + base::lower(components[1]);
}

// `mod_keys` must have the form that mod_key_of returns, since they are compared letter by letter,
// case included. Anything below "music" is music, whatever its depth or extension, but a movie
// must lie directly in "data": "data/a.zrb" is one, "data/b/a.zrb" is not.
Part part_of(std::string_view name, u64 size, bool archives_at_top, std::span<const std::string> mod_keys) {
  const auto components = components_of(name);
  if (components.empty()) return Part::other;
  if (components.size() == 1) return part_at_top(components[0], size, archives_at_top);
  if (base::same_letters(components[0], "music")) return Part::music;
  if (components.size() == 2) {
    const bool movie = base::same_letters(components[0], "data") && has_extension(components[1], movie_extensions);
    return movie ? Part::movies : Part::other;
  }
  const std::string key = mod_key_of(name);
  return !key.empty() && std::ranges::find(mod_keys, key) != mod_keys.end() ? Part::mods : Part::other;
}

std::optional<LeftOutReason> left_out(std::string_view name, u64 size, bool archives_at_top) {
  if (name.empty() || name.ends_with('/') || !formats::zip::name_is_safe(name)) return LeftOutReason::unusable_name;
  const std::string_view own = last_component(name);
  // One hidden folder anywhere in the path is enough to leave the file out. This comes before the
  // installer's exception, so a hidden installer is left out as well.
  if (std::ranges::any_of(components_of(name), is_hidden) || one_of(own, system_files)) {
    return LeftOutReason::system_file;
  }
  // Must come before the tests below, which would refuse an installer named "*.exe" as a program.
  if (has_installer_size(size) && !archives_at_top) return {};  // a program, but the demo is played from it
  if (is_uninstaller(own)) return LeftOutReason::uninstaller;
  if (has_extension(own, program_extensions)) return LeftOutReason::program;
  if (has_extension(own, help_file_extensions)) return LeftOutReason::document;
  return {};
}

ui::game_files::PartsPresent parts_of(const std::vector<std::filesystem::path>& archives) {
  ui::game_files::PartsPresent present{};
  for (const auto& archive : archives) {
    // With no size, no mod keys and archives said to be at the top, the bare file name alone
    // decides. Neither the demo nor a mod can come out of this call.
    const Part part = part_of(path_to_utf8(archive.filename()), 0, true, {});
    present[index_of(part_kind(part))] = true;
  }
  return present;
}

}  // namespace zq::app::game_files
