// Camera feeds: what the panel of the combat cameras can show, with the viewpoints that the player has saved.
#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "render/scene/camera.h"

namespace kry::render {

enum class CameraFeedKind : std::uint8_t { live, first_commander, second_commander, saved };

struct CameraFeedEntry {
  std::string name;  // UTF-8
  CameraFeedKind kind = CameraFeedKind::saved;
  bool enabled = true;
  Camera camera{};  // of a saved one
};

struct CameraFeedList {
  static constexpr std::size_t built_in = 3, most_entries = 19;

  std::vector<CameraFeedEntry> entries{{"Live combat", CameraFeedKind::live},
                                       {"Coalition commander POV", CameraFeedKind::first_commander},
                                       {"Dominion commander POV", CameraFeedKind::second_commander}};
  std::array<std::size_t, 2> selected{};  // by each view
  bool cycle = false;

  const CameraFeedEntry& shown(std::size_t view) const { return entries[selected[view]]; }
  bool full() const { return entries.size() >= most_entries; }

  bool add(const Camera& camera);  // and shows it in view 0
  bool remove(std::size_t index);  // only a saved one
  void enable(std::size_t index, bool enabled);
  void advance(std::size_t view);  // to the next enabled feed, if there is one
};

std::string shown_name(const CameraFeedEntry& feed);  // of one that the player saved, as it was called then

// What cannot be read is left out; without a file there are the built-in feeds.
CameraFeedList load_camera_feeds(const std::filesystem::path& file);
bool store_camera_feeds(const CameraFeedList& feeds, const std::filesystem::path& file);  // false keeps the old file

}  // namespace kry::render
