// Small scenes for tests of the renderer, and the pictures that come of them.
#pragma once

#include <array>
#include <functional>
#include <string>

#include "render/device/offscreen.h"
#include "render/packs/photographic-environment.h"
#include "render/scene/camera.h"
#include "render/scene/scene.h"

namespace kry::render::test {

struct Color {
  int r = 0, g = 0, b = 0, a = 0;
  int light() const { return (r + g + b) / 3; }
  bool operator==(const Color&) const = default;
  friend std::ostream& operator<<(std::ostream& out, const Color& c);
};

struct Picture {
  int width = 0, height = 0;
  std::vector<std::uint8_t> rgba;
  Camera camera;

  Color at(int x, int y) const;
  Color at(Vec3 world) const;
  int count(const std::function<bool(Color)>& wanted) const;
};

// How many pixels differ by more than `tolerance` in a channel.
int differing(const Picture& a, const Picture& b, int tolerance = 0);

// With ZQ_PICTURES naming a folder, every picture is also written there, to be looked at.
class Stage {
 public:
  explicit Stage(int width = 320, int height = 180);
  Picture draw(const Scene& scene, Camera camera);  // takes the picture's aspect
  const RenderStatistics& statistics() const { return renderer.statistics(); }

  Renderer renderer;
  OffscreenTarget target;
};

// The text of what `work` throws; empty when it returns.
std::string refusal(const std::function<void()>& work);

std::shared_ptr<Mesh> ball(float radius);
std::shared_ptr<Mesh> floor_plane(float side);  // from the origin along x and z
std::shared_ptr<Mesh> quad();                   // 1 by 1 about the origin, facing +z
std::shared_ptr<Texture> painted(unsigned side, const std::function<Color(unsigned x, unsigned y)>& paint);
std::shared_ptr<Texture> plain(Color color);
Instance pane(Vec3 center, Vec2 size, Vec4 tint);
Instance volume(EffectKind kind, Vec3 center, float radius, Vec4 tint);

// Orthographic, from the south and above.
Camera from_above(Vec3 target, float view_height);
Camera eye_at(Vec3 eye, Vec3 towards);

Scene unlit_scene();
Scene physical_scene();  // a floor of 256 by 256 under the sun, without a sky

// `half_bits` gives red, green and blue for a place of the panorama.
std::shared_ptr<LinearPanorama> panorama(
    unsigned height, const std::function<std::array<std::uint16_t, 3>(float u, float v)>& half_bits);

}  // namespace kry::render::test
