// Unit thumbnails: large pictures of units, from the folder that the high-resolution screens come from.
#pragma once

#include <filesystem>
#include <map>
#include <set>
#include <string>

#include "ui/presentation/presentation-pack.h"

namespace zq::app {

struct UnitThumbnail {
  ui::frontend_renderer::PresentationPicture picture;
  ui::frontend_renderer::RgbaPicture view;  // of the picture
  u64 last_used = 0, serial = 0;
};

class UnitThumbnails {
 public:
  void next_frame() { ++frame_; }
  // Null when there is none. Good as long as the unit is asked for in every frame.
  const UnitThumbnail* find(const std::filesystem::path& visuals, std::string_view unit);

 private:
  const UnitThumbnail* load(const std::filesystem::path& visuals, const std::string& name);
  bool make_room(u64 bytes);

  std::map<std::string, UnitThumbnail> thumbnails_;
  std::set<std::string> missing_;
  u64 bytes_ = 0, serial_ = 0, frame_ = 0;
};

}  // namespace zq::app
