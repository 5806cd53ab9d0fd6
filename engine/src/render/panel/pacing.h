// How often the panel of the combat cameras takes a scene, and at what size it has it drawn.
#pragma once

#include <chrono>
#include <cstdint>
#include <optional>

namespace kry::render {

using PanelClock = std::chrono::steady_clock;

inline double milliseconds_between(PanelClock::time_point from, PanelClock::time_point to) {
  return std::chrono::duration<double, std::milli>(to - from).count();
}

struct PictureSize {
  std::uint32_t width = 640, height = 360;
  bool operator==(const PictureSize&) const = default;
  float aspect() const { return static_cast<float>(width) / static_cast<float>(height); }
};

// The picture for an area of the panel: of its shape, within a budget of pixels.
PictureSize picture_size_for(int width, int height);

// Follows a size only when that has come to rest, so that dragging a window's edge does not make textures all the time.
class SettlingSize {
 public:
  bool update(PictureSize wanted, PanelClock::time_point now);  // true when the size in effect has changed
  PictureSize in_effect() const { return stable_; }

 private:
  std::optional<PictureSize> requested_;
  PictureSize stable_;
  std::optional<PanelClock::time_point> change_started_;
  PanelClock::time_point last_change_;
};

// Thirty scenes a second, without drift.
class ScenePacing {
 public:
  bool allows(PanelClock::time_point now) const { return !next_ || now >= *next_; }
  void accept(PanelClock::time_point now);

 private:
  std::optional<PanelClock::time_point> next_;
};

}  // namespace kry::render
