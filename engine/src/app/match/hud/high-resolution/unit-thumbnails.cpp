/*
 * Keeps square pictures of units in memory, read from disk the first time a unit is asked for.
 * find cleans the name, looks in the cache and falls back to load, which checks the picture and
 * has make_room drop old ones first. The frame counter ties these together: next_frame has to run
 * once a frame, since a picture's last frame decides whether it may be dropped.
 */
#include "app/match/hud/high-resolution/unit-thumbnails.h"

#include <algorithm>
#include <cstdio>

#include "base/ascii.h"

namespace zq::app {
namespace {

constexpr ui::frontend_renderer::PresentationPictureLimits limits{
    .max_bytes = 2u << 20, .max_side = 1024, .max_pixels = 1u << 20};
constexpr u64 most_bytes = 32u << 20;
constexpr std::size_t most_missing = 256, longest_name = 31;

// The name becomes part of a path, so only digits, lower-case letters and underscores pass, which
// leaves no dots or separators. find lowers the case first.
bool names_file(std::string_view name) {
  return !name.empty() && name.size() <= longest_name &&
         std::ranges::all_of(name, [](char c) { return (c >= '0' && c <= '9') || (c >= 'a' && c <= 'z') || c == '_'; });
}

}  // namespace

const UnitThumbnail* UnitThumbnails::find(const std::filesystem::path& visuals, std::string_view unit) {
  const std::string name = base::lower(unit);
  if (!names_file(name) || missing_.contains(name)) return nullptr;
  const auto found = thumbnails_.find(name);
  if (found == thumbnails_.end()) return load(visuals, name);
  found->second.last_used = frame_;
  return &found->second;
}

const UnitThumbnail* UnitThumbnails::load(const std::filesystem::path& visuals, const std::string& name) {
  std::string problem;
  auto picture = load_presentation_picture(visuals, "unit-thumbnails/" + name + ".png", problem, limits);
  if (!picture || picture->width != picture->height || (picture->width != 256 && picture->width != 512)) {
    // Noted names aren't looked for on disk again. Once 256 are noted, further failures are tried
    // anew at each call.
    if (missing_.size() < most_missing) missing_.insert(name);
    return nullptr;
  }
  // Lack of room isn't noted as missing, so the unit gets another try at the next call.
  if (!make_room(picture->pixels.size())) return nullptr;
  bytes_ += picture->pixels.size();
  UnitThumbnail& added = thumbnails_[name];
  added.picture = std::move(*picture);
  // Taken from the picture in its final place, after the move. Map entries stay where they are
  // until erased, so the view and the returned pointer outlast other insertions.
  added.view = added.picture.view();
  added.last_used = frame_;
  added.serial = ++serial_;
  std::fprintf(stderr, "native build picture bound: %s\n", name.c_str());
  return &added;
}

// What this frame shows stays.
bool UnitThumbnails::make_room(u64 bytes) {
  while (bytes_ + bytes > most_bytes) {
    const auto oldest =
        std::ranges::min_element(thumbnails_, {}, [](const auto& entry) { return entry.second.last_used; });
    // If even the oldest was used in this frame, all were, and nothing may go.
    if (oldest == thumbnails_.end() || oldest->second.last_used == frame_) return false;
    bytes_ -= oldest->second.picture.pixels.size();
    thumbnails_.erase(oldest);
  }
  return true;
}

}  // namespace zq::app
