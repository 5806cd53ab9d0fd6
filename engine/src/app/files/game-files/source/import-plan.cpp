/*
 * Decides which files of a source would be copied, to what target and part, and why the others
 * stay out; it copies nothing itself. plan_import sorts the listing, finds the mods, teaches
 * Folding the installed names and then takes the files one by one. That order matters: targets and
 * parts depend on the mods, and a claim is judged against the names learned before it. Folding
 * treats names that differ only in case as one, and the first to claim a name gets it.
 */
#include "app/files/game-files/source/import-plan.h"

#include <algorithm>
#include <unordered_map>

#include "app/core/text/text-paths.h"
#include "base/ascii.h"

namespace zq::app::game_files {
namespace {

// Names that are taken, under their small letters.
class Folding {
 public:
  struct Claim {
    enum class Outcome : u8 { granted, installed, clash };
    Outcome outcome;
    std::string name;  // the target, the installed file, or what is in the way
  };

  // Teaches the parent folders too: "a/b/c.txt" adds the folders "a" and "a/b" besides the file.
  void learn_installed(const SourceEntry& entry) {
    for (std::size_t end = entry.name.find('/'); end != std::string::npos; end = entry.name.find('/', end + 1)) {
      learn(folders_, entry.name.substr(0, end));
    }
    learn(entry.folder ? folders_ : installed_, entry.name);
  }

  // Walks down the wanted path folder by folder, then claims the file's name. Each folder takes
  // the spelling known first: with "Maps" installed, "maps/x/y.txt" becomes "Maps/x/y.txt", so no
  // second folder appears where case matters.
  Claim claim(std::string_view wanted, const std::string& source_name) {
    const auto components = components_of(wanted);
    std::string target;
    for (std::size_t i = 0; i + 1 < components.size(); ++i) {
      target += components[i];
      const std::string key = base::lower(target);
      // A file, installed or planned, stands where a folder is needed.
      if (installed_.contains(key)) return {Claim::Outcome::clash, installed_[key]};
      if (planned_.contains(key)) return {Claim::Outcome::clash, planned_[key]};
      target = folders_.try_emplace(key, target).first->second + "/";
    }
    target += last_component(wanted);
    const std::string key = base::lower(target);
    if (installed_.contains(key)) return {Claim::Outcome::installed, installed_[key]};
    if (folders_.contains(key)) return {Claim::Outcome::clash, folders_[key]};
    // Remembers the source's name, not the target, so a later clash can name the file that came
    // first: after "A.txt", "a.txt" clashes with "A.txt".
    const auto [planned, is_first] = planned_.try_emplace(key, source_name);
    return is_first ? Claim{Claim::Outcome::granted, target} : Claim{Claim::Outcome::clash, planned->second};
  }

 private:
  using Table = std::unordered_map<std::string, std::string>;
  // The first spelling stays; later ones with the same small letters change nothing.
  static void learn(Table& table, const std::string& name) { table.try_emplace(base::lower(name), name); }

  Table installed_, folders_;  // to their spelling
  Table planned_;              // to the name in the source
};

// The state of one planning run. find_mods must come before the first take, because one_mod and
// mod_keys are settled there.
struct Planner {
  ImportPlan plan{};
  Folding folding{};
  // In the order of plan.mods, so a place here is an index there. Stays empty when the source
  // itself is the mod.
  std::vector<std::string> mod_keys{};

  bool one_mod() const { return import_mode_of(plan) == ImportMode::mod; }
  bool of_chosen_files() const { return plan.kind == SourceKind::demo_installer || plan.kind == SourceKind::archives; }

  void find_mods(std::span<const SourceEntry> entries) {
    if (of_chosen_files()) return;
    const auto profile = std::ranges::find_if(
        entries, [](const SourceEntry& entry) { return entry.is_file() && is_mod_profile(entry.name); });
    if (plan.kind == SourceKind::additions_folder && profile != entries.end()) {
      // The empty place marks the source itself as the mod; import_mode_of recognises it by that.
      plan.mods = {read_mod(plan.source, "", path_to_utf8(plan.source.filename()), profile->online_only)};
    } else {
      plan.mods = read_mods(plan.source, entries);
      mod_keys = places_of(plan.mods);
    }
  }

  std::optional<LeftOutReason> reason_against(const SourceEntry& entry) const {
    if (entry.link) return LeftOutReason::link;
    // From an installer everything but links is wanted, so the rules for leaving files out are not
    // asked.
    if (plan.kind == SourceKind::demo_installer) return {};
    return left_out(entry.name, entry.size, plan.archives_at_top);
  }

  std::string wanted_target(const SourceEntry& entry) const {
    // Chosen files lose their folders: "x/y/a.txt" lands as "a.txt". A source that is one mod goes
    // below "mods/" and its folder name instead.
    if (of_chosen_files()) return std::string{last_component(entry.name)};
    return one_mod() ? "mods/" + plan.mods[0].folder + "/" + entry.name : entry.name;
  }

  void assign_part(PlannedFile& file) const {
    if (plan.kind == SourceKind::demo_installer) {
      file.part = Part::demo;
    } else if (one_mod()) {
      file.part = Part::mods;
      file.mod_index = 0;
    } else {
      file.part = part_of(file.target, file.bytes, plan.archives_at_top, mod_keys);
      if (file.part != Part::mods) return;
      file.mod_index =
          static_cast<std::size_t>(std::ranges::find(mod_keys, mod_key_of(file.target)) - mod_keys.begin());
    }
  }

  // The part is found from the target, so it must be set before the file is counted there.
  void add_file(const SourceEntry& entry, std::string target) {
    PlannedFile file{entry.name, std::move(target), entry.size, entry.size_known, entry.modified, entry.online_only};
    assign_part(file);
    add_to_part(plan.parts, file.part, entry);
    // An unknown size is not added but sets size_unknown, and then `bytes` covers just the files
    // whose size is known.
    if (file.size_known) plan.bytes += file.bytes;
    if (file.size_known && file.online_only) plan.online_bytes += file.bytes;
    plan.size_unknown |= !file.size_known;
    plan.files.push_back(std::move(file));
  }

  void take(const SourceEntry& entry) {
    // Folders aren't planned themselves, so an empty one leaves no trace in the plan.
    if (entry.folder) return;
    // Comes before the claim, so a file that is left out doesn't take a name from one that is
    // copied.
    if (const auto reason = reason_against(entry)) return plan.left_out.push_back({entry.name, entry.size, *reason});
    Folding::Claim claim = folding.claim(wanted_target(entry), entry.name);
    switch (claim.outcome) {
      case Folding::Claim::Outcome::granted:
        return add_file(entry, std::move(claim.name));
      case Folding::Claim::Outcome::installed:
        return plan.already_installed.push_back(std::move(claim.name));
      case Folding::Claim::Outcome::clash:
        plan.notes.push_back(claim.name + " and " + entry.name +
                             " differ only in capital letters; the game reads one of them. The first is copied.");
        // The name is moved away here, so the note above must be written first.
        return plan.left_out.push_back({entry.name, entry.size, LeftOutReason::same_but_case, std::move(claim.name)});
    }
  }
};

bool is_archive(const SourceEntry& entry) { return !entry.folder && is_archive_name(last_component(entry.name)); }

}  // namespace

// Parts that can't be switched are always on. A mod's file needs both the switch of its part and
// that of its own mod.
bool switched_on(const PlannedFile& file, const Switches& switches) {
  if (!switchable(file.part)) return true;
  return switches.parts[index_of(file.part)] && (!file.mod_index || switches.mod_on(*file.mod_index));
}

ImportPlan plan_import(SourceKind kind, const std::filesystem::path& source, std::string name,
                       std::vector<SourceEntry> entries, const InstalledSummary* installed) {
  Planner planner;
  // Refers into the planner, which the steps below fill; the move at the end takes the plan out
  // without copying its lists.
  ImportPlan& plan = planner.plan;
  plan.kind = kind;
  plan.source = source;
  plan.source_name = name.empty() ? path_to_utf8(source.filename()) : std::move(name);
  std::ranges::sort(entries, {}, &SourceEntry::name);  // which file is the first must not depend on the system
  plan.archives_at_top =
      kind == SourceKind::archives ? std::ranges::any_of(entries, is_archive) : holds_archives_at_top(entries);
  planner.find_mods(entries);
  // Without a summary no name counts as installed.
  if (installed) {
    for (const SourceEntry& entry : installed->entries) planner.folding.learn_installed(entry);
  }
  for (const SourceEntry& entry : entries) planner.take(entry);
  // Known only now, as the parts are filled while the files are taken.
  plan.demo = kind == SourceKind::demo_installer || plan.parts[index_of(Part::demo)].present();
  return std::move(plan);
}

// For the kinds other than a game folder or an installer the answer depends on plan.mods, so it
// holds once the mods are found: one mod with an empty place means `mod`, while one mod in a
// folder of "mods" still means `add`.
ImportMode import_mode_of(const ImportPlan& plan) {
  if (plan.kind == SourceKind::game_folder || plan.kind == SourceKind::demo_installer) return ImportMode::replace;
  return plan.mods.size() == 1 && plan.mods[0].place.empty() ? ImportMode::mod : ImportMode::add;
}

// An installer is a single file, so everything planned from it leads to the installer itself.
std::filesystem::path source_path_of(const ImportPlan& plan, const PlannedFile& file) {
  return plan.kind == SourceKind::demo_installer ? plan.source : plan.source / path_from_utf8(file.source);
}

}  // namespace zq::app::game_files
