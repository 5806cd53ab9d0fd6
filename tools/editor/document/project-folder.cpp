// The project folder: what a document is saved as, and what the game can play as it lies.
#include <atomic>
#include <chrono>
#include <fstream>
#include <stdexcept>

#include "editor/document/document.h"
#include "editor/document/map-import.h"
#include "platform/storage/files.h"
#include "platform/storage/folder-exchange.h"

namespace kry::editor {
namespace {

namespace fs = std::filesystem;
using std::to_string;

template <class Bytes>
void write(const fs::path& path, const Bytes& bytes) {
  std::ofstream file{path, std::ios::binary};
  file.write(reinterpret_cast<const char*>(bytes.data()), static_cast<std::streamsize>(bytes.size()));
  // Flushing here brings out a failed write while it can still be reported. A file that could not
  // be opened fails at this point as well.
  if (!file.flush()) throw std::runtime_error("Unable to write " + path.string());
}

// Applied both on writing and on opening, because these identifiers become file names in the
// campaign.
const std::string& checked_following(const std::string& id) {
  if (!valid_identifier(id)) throw std::runtime_error("Invalid following mission identifier");
  return id;
}

Node manifest_of(const State& state) {
  Node root;
  Node& project = root.child("MapProject");
  project.set("FormatVersion", "1");
  project.set("MapId", state.map_id);
  project.set("Faction", state.faction);
  // Numbers keep the section names apart. On opening, the sections are recognized by prefix and
  // taken in their stored order.
  for (std::size_t i = 0; i < state.sources.size(); ++i)
    project.child("Source" + to_string(i)).set("Path", state.sources[i]);
  for (std::size_t i = 0; i < state.following.size(); ++i) {
    project.child("Following" + to_string(i)).set("MapId", checked_following(state.following[i]));
  }
  return root;
}

// This map is MISSION0, so following entry 0 becomes MISSION1. The identifiers are not checked
// here; write_package builds the manifest first, which does that.
Node campaign_of(const State& state, const std::string& mission_name) {
  Node root;
  root.child("HEADER").set("CampaignSide", state.faction);
  root.child("MISSION0").set("MissionFile", state.map_id + ".ota");
  root.child("MISSION0").set("MissionName", mission_name);
  for (std::size_t i = 0; i < state.following.size(); ++i) {
    Node& mission = root.child("MISSION" + to_string(i + 1));
    mission.set("MissionFile", state.following[i] + ".ota");
    mission.set("MissionName", state.following[i]);  // else the game lists it as "Error -- Unnamed Mission"
  }
  return root;
}

// With a closing slash a path has no name, and a link at its end is followed.
fs::path plain(const fs::path& path) {
  const fs::path normal = fs::absolute(path).lexically_normal();
  // For example, "/a/b/" has an empty last part, and its parent path is "/a/b".
  return normal.has_filename() ? normal : normal.parent_path();
}

// The counter keeps two saves of one process apart even if the clock shows the same time for both.
std::string fresh_suffix() {
  static std::atomic<std::uint64_t> saves = 0;
  const std::chrono::nanoseconds now = std::chrono::steady_clock::now().time_since_epoch();
  return to_string(now.count()) + '-' + to_string(saves++);
}

// Only a project is ever replaced.
bool holds_project(const fs::path& folder) {
  // Looks at the link itself, so even a link that leads nowhere counts as existing and is refused.
  const fs::file_status status = fs::symlink_status(folder);
  if (!fs::exists(status)) return false;
  std::error_code ignored;
  if (fs::is_symlink(status) || !fs::is_regular_file(folder / "manifest.tdf", ignored)) {
    throw std::runtime_error("Destination exists and is not a map project");
  }
  // Opened just for its checks: a folder that fails to load as a project throws here and is not
  // replaced.
  Document::open(folder);
  return true;
}

// The old project then lies where the new one was made.
void replace(const fs::path& target, const fs::path& staging, const fs::path& previous) {
  // If the names can be swapped in one go, nothing more is needed. Otherwise the target is moved
  // aside, leaving a moment without a project under its name.
  if (zq::platform::exchange_names(staging, target)) return;
  fs::rename(target, previous);
  try {
    fs::rename(staging, target);
  } catch (...) {
    // Puts the old project back before the failure is passed on.
    fs::rename(previous, target);
    throw;
  }
  // Takes the place of the staging folder, which save then removes.
  fs::rename(previous, staging);
}

}  // namespace

void Document::write_package(const fs::path& folder) const {
  // Comes before any folder is created, since the identifier becomes part of the file names below.
  if (!valid_identifier(map_id)) {
    throw std::runtime_error("Map ID must use letters, digits, underscores or hyphens, up to 48 characters");
  }
  fs::create_directories(folder / "maps");
  fs::create_directories(folder / "camps/briefs");
  write(folder / "maps" / (map_id + ".tnt"), terrain_bytes());
  // The briefing's name is set in a copy, so saving does not alter the mission being edited.
  Node briefed = mission;
  Node& briefed_header = briefed.child("GlobalHeader");
  briefed_header.set("Brief", map_id);
  write(folder / "maps" / (map_id + ".ota"), briefed.serialize());
  write(folder / "manifest.tdf", manifest_of(*this).serialize());
  write(folder / "camps" / (map_id + ".tdf"),
        campaign_of(*this, briefed_header.get("MissionName", map_id)).serialize());
  write(folder / "camps/briefs" / (map_id + ".txt"), briefing);
}

// Writes the whole package into a staging folder beside the target and gives it the target's name
// once it is complete. A failure before that step leaves an existing project untouched.
void Document::save(const fs::path& destination, bool remember) {
  if (destination.empty()) throw std::runtime_error("Choose a package destination");
  const fs::path target = plain(destination), parent = target.parent_path();
  if (!target.has_filename()) throw std::runtime_error("Invalid package destination");
  const bool existed = holds_project(target);
  fs::create_directories(parent);

  // Staging in the same parent keeps the renames within one folder. A target "isle" is staged as
  // ".isle.saving-" with the suffix.
  const std::string hidden = '.' + target.filename().string(), suffix = fresh_suffix();
  const fs::path staging = parent / (hidden + ".saving-" + suffix);
  // False means that the name is already taken; that folder is then neither used nor removed.
  if (!fs::create_directory(staging)) throw std::runtime_error("Unable to create staging package");
  try {
    write_package(staging);
    // Reads the new package back, so one that cannot be opened does not replace the old.
    open(staging);
    // The contents are flushed before the rename, and the parent's names after it, so that the new
    // name does not reach the disk ahead of its files.
    zq::platform::flush_tree(staging);
    existed ? replace(target, staging, parent / (hidden + ".previous-" + suffix)) : fs::rename(staging, target);
    zq::platform::flush_names(parent);
    // After a replacement this folder holds the old project. After a plain rename nothing is
    // there, and the call does nothing.
    fs::remove_all(staging);
  } catch (...) {
    std::error_code ignored;
    // Errors of the cleanup are ignored so that they do not hide the one that caused it.
    fs::remove_all(staging, ignored);
    throw;
  }
  // Without remembering, the path and the saved revision stay, and so does the answer of dirty().
  if (!remember) return;
  path = target;
  saved_revision = revision;
}

Document Document::open(const fs::path& given) {
  const fs::path folder = plain(given);
  if (fs::is_symlink(folder)) throw std::runtime_error("Map project cannot be a symbolic link");
  const Node manifest = Node::parse(read_text(folder / "manifest.tdf"));
  const Node* project = manifest.find("MapProject");
  // A missing version reads as -1 and is refused like an unknown one.
  if (!project || project->number("FormatVersion", -1) != 1)
    throw std::runtime_error("Unsupported map project version");
  const std::string id = project->get("MapId");
  if (!valid_identifier(id)) throw std::runtime_error("Invalid map identifier in project");
  for (const char* name : {"maps", "camps", "camps/briefs"}) {
    if (fs::is_symlink(folder / name)) throw std::runtime_error("Project directories cannot be symbolic links");
  }

  Document document = import_map(folder / "maps" / (id + ".tnt"), folder / "maps" / (id + ".ota"));
  document.map_id = id;
  document.faction = project->get("Faction", "ARM");
  // The import has listed the package's own files as sources; the recorded ones from the manifest
  // take their place.
  document.sources.clear();
  document.briefing = read_text(folder / "camps/briefs" / (id + ".txt"));
  for (const Node& section : project->children) {
    if (section.name.starts_with("Source")) document.sources.push_back(section.get("Path"));
    if (section.name.starts_with("Following")) document.following.push_back(checked_following(section.get("MapId")));
  }
  document.path = folder;
  return document;
}

void Document::export_package(const fs::path& destination) const {
  refuse_errors(validate());
  // Saving changes the path and the saved revision, so a copy takes these changes and the document
  // still belongs to its own project.
  Document{*this}.save(destination, true);
}

}  // namespace kry::editor
