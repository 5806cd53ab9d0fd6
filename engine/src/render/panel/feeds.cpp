/*
 * Keeps the list of camera feeds in step with the views that show them, and stores it as text. The
 * built-in feeds stay at the front, saved viewpoints follow, and views refer to feeds by index.
 * Removing or disabling a feed therefore has to move the views that point at or beyond it. The
 * file begins with a version and the flags of the built-in feeds, followed by a line for each
 * saved viewpoint. Loading accepts what it can and otherwise falls back to the default list.
 */
#include "render/panel/feeds.h"

#include <fstream>
#include <iomanip>
#include <sstream>

#include "base/utf8.h"
#include "data/languages.h"
#include "platform/storage/atomic-write.h"

namespace kry::render {
namespace {

constexpr unsigned format_version = 1;
constexpr std::size_t longest_name = 256;
constexpr float target_distance = 256;

// False at the end of what can be read.
bool read_viewpoint(std::istream& in, CameraFeedList& feeds) {
  std::string name;
  bool enabled = false;
  Camera camera{.projection = perspective_projection};
  in >> std::quoted(name) >> enabled >> camera.eye.x >> camera.eye.y >> camera.eye.z >> camera.yaw >> camera.pitch >>
      camera.fov;
  // A malformed number ends the reading here too, since the stream stays failed; viewpoints read
  // earlier are kept.
  if (!in) return false;
  // True without adding an entry: the record was read whole, so only this one is dropped and the
  // next can follow.
  if (name.size() > longest_name || !zq::base::well_formed_utf8(name)) return true;
  if (!finite(camera.eye) || !finite(Vec3{camera.yaw, camera.pitch, camera.fov})) return true;
  // Stops a little short of straight up or down, which is about 1.5708.
  camera.pitch = std::clamp(camera.pitch, -1.5f, 1.5f);
  camera.fov = std::clamp(camera.fov, 0.15f, 2.4f);
  // The target is not in the file. It is worked out from the angles after they have been limited.
  camera.target = camera.eye + camera.ray_direction() * target_distance;
  feeds.entries.push_back({std::move(name), CameraFeedKind::saved, enabled, camera});
  return true;
}

}  // namespace

bool CameraFeedList::add(const Camera& camera) {
  if (full()) return false;
  // Taken before the insertion, when the size is the index that the new entry will get.
  selected[0] = entries.size();
  // With just the three built-in feeds the number is 3 - 3 + 1 = 1.
  entries.push_back({std::string{zq::data::languages::interface_text("Custom POV")} + " " +
                         std::to_string(entries.size() - built_in + 1),
                     CameraFeedKind::saved, true, camera});
  return true;
}

bool CameraFeedList::remove(std::size_t index) {
  if (index < built_in || index >= entries.size()) return false;
  entries.erase(entries.begin() + static_cast<std::ptrdiff_t>(index));
  for (std::size_t view = 0; view < selected.size(); ++view) {
    // Later entries have moved down by one: after removing 4, a view at 5 goes to 4, a view at 4
    // goes to feed 0, and a view at 2 stays.
    if (selected[view] >= index) selected[view] = selected[view] == index ? 0 : selected[view] - 1;
    // Feed 0 may be disabled, so a view sent there may have to move on.
    if (!shown(view).enabled) advance(view);
  }
  return true;
}

void CameraFeedList::enable(std::size_t index, bool enabled) {
  if (index >= entries.size()) return;
  entries[index].enabled = enabled;
  for (std::size_t view = 0; view < selected.size(); ++view)
    if (!enabled && selected[view] == index) advance(view);
}

// Tries every entry once and ends with the one it started from, so with none enabled the selection
// is unchanged. From 3 of 4 entries it tries 0, 1, 2 and 3.
void CameraFeedList::advance(std::size_t view) {
  for (std::size_t step = 0; step < entries.size(); ++step) {
    selected[view] = (selected[view] + 1) % entries.size();
    if (shown(view).enabled) return;
  }
}

// Built-in names are translated each time they are shown; a saved name was put together in the
// language of its day.
std::string shown_name(const CameraFeedEntry& feed) {
  if (feed.kind == CameraFeedKind::saved) return feed.name;
  return std::string{zq::data::languages::interface_text(feed.name)};
}

CameraFeedList load_camera_feeds(const std::filesystem::path& file) {
  CameraFeedList feeds;
  std::ifstream in{file};
  // Keeps the decimal point a point whatever language the program runs in; storing does the same.
  in.imbue(std::locale::classic());
  unsigned version = 0;
  std::array<unsigned, CameraFeedList::built_in> flags{};
  // A missing file fails here as well. The flags are applied only after the whole header was read,
  // so a broken one changes nothing.
  if (!(in >> version >> flags[0] >> flags[1] >> flags[2]) || version != format_version) return feeds;
  for (std::size_t i = 0; i < flags.size(); ++i) feeds.entries[i].enabled = flags[i] != 0;
  while (!feeds.full() && read_viewpoint(in, feeds)) {
  }
  return feeds;
}

bool store_camera_feeds(const CameraFeedList& feeds, const std::filesystem::path& file) {
  std::ostringstream out;
  out.imbue(std::locale::classic());
  // Nine significant digits bring a float back exactly.
  out << std::setprecision(9) << format_version;
  for (std::size_t i = 0; i < CameraFeedList::built_in; ++i) out << ' ' << feeds.entries[i].enabled;
  out << '\n';
  for (const auto& [name, kind, enabled, camera] : feeds.entries) {
    if (kind != CameraFeedKind::saved) continue;
    out << std::quoted(name) << ' ' << enabled;
    for (const float value : {camera.eye.x, camera.eye.y, camera.eye.z, camera.yaw, camera.pitch, camera.fov})
      out << ' ' << value;
    out << '\n';
  }
  std::error_code shown_by_the_write;
  // The result is not looked at: without the folder the write below fails and returns false.
  std::filesystem::create_directories(file.parent_path(), shown_by_the_write);
  return zq::platform::write_file_atomically(file, out.view().data(), out.view().size());
}

}  // namespace kry::render
