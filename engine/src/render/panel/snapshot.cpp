// Snapshots of the panel of the combat cameras: its picture, its window, and the figures behind them.
#include <fstream>
#include <stdexcept>

#include "base/json-line.h"
#include "formats/pictures/png.h"
#include "render/panel/panel-window.h"
#include "render/panel/panel.h"
#include "render/scene/ray-hits.h"
#include "render/scene/terrain.h"

namespace kry::render {
namespace {

namespace forms = zq::platform::forms;
namespace png = zq::formats::png;
using std::filesystem::path;
using zq::base::JsonLine;

constexpr const char* picture_name = "close-up.png";

// Flushing before the test brings out errors that would otherwise show up when the stream closes,
// where nobody would see them. A file that couldn't be opened fails the same test.
void write_file(const path& file, std::string_view bytes, const char* failure) {
  std::ofstream out{file, std::ios::binary};
  if (!(out << bytes << std::flush)) throw std::runtime_error(failure);
}

void write_png(const path& file, std::uint32_t width, std::uint32_t height, png::Bytes pixels) {
  std::vector<std::uint8_t> bytes;
  // Four bytes a pixel, so 320 by 180 needs 230400. Multiplying as size_t keeps large pictures
  // from overflowing 32 bits.
  if (pixels.size() != std::size_t{4} * width * height ||
      !png::write({{width, height, 8, png::ColorType::rgba}, {}, pixels}, bytes))
    throw std::runtime_error("Cannot encode camera snapshot");
  write_file(file, {reinterpret_cast<const char*>(bytes.data()), bytes.size()}, "Cannot write camera snapshot");
}

// Height above the ground and the way it was found; either both are set or neither is.
struct Clearance {
  std::optional<float> height;
  std::optional<const char*> source;
};

// Prefers the height field and falls back to a ray against the terrain mesh. The result is
// negative when the eye is below the ground, and empty when neither way gives a finite height.
Clearance clearance_of(Vec3 eye, const CinematicPixels& frame) {
  if (const auto ground = frame.terrain ? terrain_height(*frame.terrain, eye.x, eye.z) : std::nullopt)
    return {eye.y - *ground, "canonical_render_heightfield"};
  if (!frame.terrain_mesh || !finite(eye)) return {};
  // The ray starts one unit above the eye and all finite vertices, so an eye under the terrain
  // still has the surface below the start. With the eye at 5 and flat ground at 12 it starts at 13
  // and yields -7. An infinite vertex would spoil that start and is skipped.
  float top = eye.y;
  for (const Vertex& vertex : frame.terrain_mesh->vertices)
    if (std::isfinite(vertex.position.y)) top = std::max(top, vertex.position.y);
  const auto hit = intersect_mesh(*frame.terrain_mesh, {eye.x, top + 1, eye.z}, {0, -1, 0}, identity());
  if (!hit || !std::isfinite(eye.y - hit->point.y)) return {};
  return {eye.y - hit->point.y, "rendered_terrain_mesh"};
}

JsonLine describe_view(const CinematicPixels& frame) {
  const Camera& camera = frame.cameras[0];
  const bool perspective = camera.is_perspective();
  const Vec3 eye = camera.eye_position(), forward = camera.ray_direction();
  // Widened before subtracting, so two points far from the origin don't lose their small
  // difference to rounding.
  const Vec3d to_focus = widen(camera.target) - widen(eye);
  const double distance = length(to_focus);
  const Clearance clearance = clearance_of(eye, frame);
  JsonLine view;
  view.add("index", 0).add("label", "Ground combat close-up").add("image", picture_name);
  view.add("projection", perspective ? "perspective" : "orthographic");
  view.add("eye", eye).add("forward", forward).add("focus_world", camera.target);
  view.add("yaw_radians", camera.yaw).add("pitch_radians", camera.pitch);
  // An orthographic camera has no field of view, so an empty value is given instead of an unused
  // number. The two planes below come from a separate pair of fields for each projection.
  view.add("vertical_fov_radians", perspective ? std::optional{camera.fov} : std::nullopt).add("aspect", camera.aspect);
  view.add("near_plane", perspective ? camera.perspective_near : camera.near);
  view.add("far_plane", perspective ? camera.perspective_far : camera.far);
  view.add("focus_ndc", camera.project(camera.target)).add("focus_distance", distance);
  // The cosine of the angle between the view and the focus, given a forward of unit length: 1
  // means that the camera looks straight at it. It is left empty when the eye is at the focus,
  // where the division would be by zero.
  view.add("forward_alignment", distance > 0 ? std::optional{dot(widen(forward), to_focus) / distance} : std::nullopt);
  view.add("terrain_clearance", clearance.height).add("terrain_clearance_source", clearance.source);
  return view;
}

// Left, top, right and bottom: a rectangle at 10, 20 of 100 by 50 becomes 10, 20, 110, 70.
std::array<int, 4> edges(forms::Rect r) { return {r.x, r.y, r.x + r.w, r.y + r.h}; }

std::string summary(const CinematicPixels& frame, const CinematicStatistics& s, bool docked, forms::Rect panel,
                    const forms::ForeignWindow& host) {
  // Without a host its frame is written as zeros, and the overlap below is false whatever the
  // panel's place.
  const forms::Rect game = host.exists ? host.frame : forms::Rect{0, 0, 0, 0};
  JsonLine json;
  json.add("scope", "runtime_camera_snapshot").add("tick", frame.tick).add("major_strike", frame.major_strike);
  json.add("display_device", s.display_device).add("render_device", s.render_device);
  json.add("completed_batches", s.completed_batches).add("presented_batches", s.presented_batches);
  json.add("discarded_batches", s.discarded_batches).add("displayed_fps", s.displayed_fps);
  json.add("frame_interval_ms", s.frame_interval_ms).add("maximum_frame_interval_ms", s.maximum_frame_interval_ms);
  json.add("encode_ms", s.encode_ms).add("transfer_ms", s.transfer_ms).add("convert_ms", s.convert_ms);
  json.add("frame_latency_ms", s.frame_latency_ms).add("major_strike_batches", s.major_strike_batches);
  json.add("docked", docked).add("width", frame.width).add("height", frame.height);
  json.add("main_window_frame", edges(game)).add("camera_window_frame", edges(panel));
  json.add("screen_visible_frame", edges(forms::work_area(game)));
  json.add("floating_window_overlap", !docked && host.exists && panel_window::intersect(game, panel));
  json.add("views", std::array{describe_view(frame)});
  return json.text() + '\n';
}

}  // namespace

void CinematicPanel::save_snapshot(const path& folder) {
  require_owner();
  // write_snapshot dereferences frame_ without a test, so its callers must make sure that there is
  // a picture.
  if (!showing_ || !frame_) throw std::runtime_error("A visible live frame is required for a panel snapshot");
  write_snapshot(folder);
}

void CinematicPanel::write_snapshot(const path& folder) {
  // create_directory reports false for a folder that already exists, so an earlier snapshot is
  // never overwritten. It makes one level, so the parent must be there. If a later step throws,
  // the folder and the files written so far remain.
  if (std::error_code error; !folder.is_absolute() || !std::filesystem::create_directory(folder, error))
    throw std::runtime_error("Camera snapshot directory must be a new absolute path");
  write_png(folder / picture_name, frame_->width, frame_->height, frame_->pixels[0]);
  // Prints the form as it is now, while the first file holds the picture's own pixels at their
  // full size.
  const forms::Picture window = form_.print();
  if (window.rgba.empty()) throw std::runtime_error("Cannot capture camera panel");
  write_png(folder / "native-panel.png", static_cast<std::uint32_t>(window.w), static_cast<std::uint32_t>(window.h),
            window.rgba);
  write_file(folder / "summary.json",
             summary(*frame_, statistics(), docked_, form_.frame(), forms::look_at_window(host_.window)),
             "Cannot write camera snapshot metadata");
}

// Not called by the engine.
CinematicPixels CinematicPanel::offscreen_frame(PanelHost host, Scene scene, const CameraPair& cameras,
                                                const path& folder, CinematicStatistics& statistics) {
  // Goes to the worker directly, because submit would drop the scene of a panel that isn't
  // showing. That also skips setting the aspect, so the cameras should already have that of 320 by
  // 180.
  constexpr PictureSize size{320, 180};
  constexpr std::chrono::seconds patience{90};
  host.offscreen = true;
  CinematicPanel panel{std::move(host)};
  panel.worker_.enqueue({std::move(scene), cameras, true, size});
  // Blocks the calling thread for up to 90 seconds.
  if (!panel.worker_.await(patience)) throw std::runtime_error("Offscreen camera worker timed out");
  // If the wait ended without a picture, the worker's failure text becomes the exception.
  if (!panel.take_picture()) throw std::runtime_error(panel.statistics().failure);
  panel.write_snapshot(folder);
  // Filled in after the files are written, so it is left untouched if anything before it throws.
  // The picture was taken without count_presented, so it isn't counted as presented.
  statistics = panel.statistics();
  // Returns a copy, since the panel and its hold on the frame end here.
  return *panel.frame_;
}

}  // namespace kry::render
