/*
 * Builds small scenes, draws them offscreen and gives back pictures that a test can measure.
 * Stage::draw sets the camera's aspect from its target, draws, and stores that camera beside the
 * pixels, so that a world point can later be projected to the pixel that shows it. The helpers for
 * meshes, textures, cameras and scenes make new objects on each call and share nothing, so a test
 * may change what it gets. The only shared state is the count of kept pictures for each test name.
 */
#include "stage.h"

#include <gtest/gtest.h>

#include "formats/pictures/png.h"
#include "support/command.h"

namespace kry::render::test {
namespace {

void keep(const Picture& picture) {
  const char* folder = std::getenv("ZQ_PICTURES");
  if (!folder) return;
  static std::mutex mutex;
  static std::map<std::string, int> numbers;
  const std::lock_guard lock(mutex);
  // There is no current test outside a running one, so with the folder set, pictures may only be
  // drawn inside a test.
  std::string name = testing::UnitTest::GetInstance()->current_test_info()->name();
  // Names of parameterized tests contain a slash, which would be read as a folder.
  std::ranges::replace(name, '/', '-');
  zq::formats::png::Image image{};
  image.width = picture.width;
  image.height = picture.height;
  image.bit_depth = 8;
  image.color_type = zq::formats::png::ColorType::rgba;
  image.pixels = picture.rgba;
  std::vector<std::uint8_t> file;
  if (!zq::formats::png::write(image, file)) return;
  zq::test::write_file(std::filesystem::path(folder) / (name + "-" + std::to_string(++numbers[name]) + ".png"), file);
}

}  // namespace

std::ostream& operator<<(std::ostream& out, const Color& c) {
  return out << c.r << "," << c.g << "," << c.b << "," << c.a;
}

Color Picture::at(int x, int y) const {
  // Only the final index is checked, and a bad one throws. An x beyond the width runs on into the
  // next rows: at(325, 0) in a picture 320 wide is (5, 1). The loops over all pixels rely on this
  // with at(i, 0).
  const std::uint8_t* p = &rgba.at(static_cast<std::size_t>(y * width + x) * 4);
  return {p[0], p[1], p[2], p[3]};
}

Color Picture::at(Vec3 world) const {
  const Vec2 screen = camera.project(world).value();
  EXPECT_TRUE(std::abs(screen.x) < 1 && std::abs(screen.y) < 1) << "the point is not in the picture";
  // Projected coordinates run from -1 to 1 with y upwards, while rows count downwards, so y is
  // flipped. The middle (0, 0) of a 320 by 180 picture becomes (160, 90).
  return at(static_cast<int>((screen.x + 1) / 2 * width), static_cast<int>((1 - screen.y) / 2 * height));
}

int Picture::count(const std::function<bool(Color)>& wanted) const {
  int found = 0;
  for (int i = 0; i < width * height; ++i) found += wanted(at(i, 0));
  return found;
}

int differing(const Picture& a, const Picture& b, int tolerance) {
  int found = 0;
  for (int i = 0; i < a.width * a.height; ++i) {
    const Color p = a.at(i, 0), q = b.at(i, 0);
    // The largest difference of the three colours decides; alpha is not compared. Both pictures
    // must have the same size, as the loop runs over that of the first.
    found += std::max({std::abs(p.r - q.r), std::abs(p.g - q.g), std::abs(p.b - q.b)}) > tolerance;
  }
  return found;
}

// The target is built on the renderer, so the renderer must stay declared before it in the class.
Stage::Stage(int width, int height) : target(renderer, width, height) {}

Picture Stage::draw(const Scene& scene, Camera camera) {
  camera.aspect = static_cast<float>(target.width()) / target.height();
  Picture picture{static_cast<int>(target.width()), static_cast<int>(target.height()), target.draw(scene, camera),
                  camera};
  keep(picture);
  return picture;
}

std::string refusal(const std::function<void()>& work) {
  try {
    work();
  } catch (const std::exception& error) {
    return error.what();
  }
  return {};
}

std::shared_ptr<Mesh> ball(float radius) {
  constexpr unsigned rings = 16, sectors = 24;
  auto mesh = std::make_shared<Mesh>();
  for (unsigned ring = 0; ring <= rings; ++ring) {
    for (unsigned sector = 0; sector <= sectors; ++sector) {
      const Vec2 uv{static_cast<float>(sector) / sectors, static_cast<float>(ring) / rings};
      const float around = 2 * pi * uv.x, down = pi * uv.y;
      const Vec3 normal{std::sin(down) * std::sin(around), std::cos(down), std::sin(down) * std::cos(around)};
      // Taken before the push, so a is the index of the vertex about to be added and b the one
      // below it, 25 further on. The last sector repeats the first with u = 1, which lets a
      // texture close at the seam.
      const unsigned a = mesh->vertices.size(), b = a + sectors + 1;
      mesh->vertices.push_back({.position = normal * radius, .normal = normal, .uv = uv});
      if (ring < rings && sector < sectors) mesh->indices.insert(mesh->indices.end(), {a, b, a + 1, a + 1, b, b + 1});
    }
  }
  fit_bounds(*mesh);
  return mesh;
}

std::shared_ptr<Mesh> floor_plane(float side) {
  auto mesh = std::make_shared<Mesh>();
  for (const Vec2 uv : {Vec2{0, 0}, Vec2{1, 0}, Vec2{0, 1}, Vec2{1, 1}})
    mesh->vertices.push_back({.position = {uv.x * side, 0, uv.y * side}, .uv = uv});
  // This order makes both triangles face up: the edge along z crossed with the edge along x gives
  // +y.
  mesh->indices = {0, 2, 1, 1, 2, 3};
  fit_bounds(*mesh);
  return mesh;
}

std::shared_ptr<Mesh> quad() {
  // Reuses the floor's corners and indices. With v running down the pane the same order of corners
  // faces +z, and the bounds must be fitted again once the positions have moved.
  auto mesh = floor_plane(1);
  for (Vertex& vertex : mesh->vertices) {
    vertex.position = {vertex.uv.x - 0.5f, 0.5f - vertex.uv.y, 0};
    vertex.normal = {0, 0, 1};
  }
  fit_bounds(*mesh);
  return mesh;
}

std::shared_ptr<Texture> painted(unsigned side, const std::function<Color(unsigned, unsigned)>& paint) {
  auto texture = std::make_shared<Texture>(Texture{side, side});
  for (unsigned i = 0; i < side * side; ++i) {
    const Color c = paint(i % side, i / side);
    for (const int channel : {c.r, c.g, c.b, c.a}) texture->pixels.push_back(static_cast<std::uint8_t>(channel));
  }
  return texture;
}

std::shared_ptr<Texture> plain(Color color) {
  return painted(1, [&](unsigned, unsigned) { return color; });
}

Instance pane(Vec3 center, Vec2 size, Vec4 tint) {
  // The scaling acts before the translation, so the size leaves the centre where it is.
  return {.mesh = quad(), .model = multiply(translation(center), scaling({size.x, size.y, 1})), .tint = tint};
}

Instance volume(EffectKind kind, Vec3 center, float radius, Vec4 tint) {
  Instance instance = pane(center, {2 * radius, 2 * radius}, tint);
  instance.billboard = billboard_facing;
  instance.material = std::make_shared<Material>(Material{.volume_kind = kind});
  instance.vfx_evolution = {0.3f, 1, 0.4f, 5};
  instance.vfx_profile = {0.4f, kind == EffectKind::wisp ? 1.0f : 14.0f, 0.1f, radius};
  return instance;
}

Camera from_above(Vec3 target, float view_height) { return {.target = target, .view_height = view_height}; }

Camera eye_at(Vec3 eye, Vec3 towards) {
  const Vec3 forward = normalize(towards - eye);
  // Yaw 0 looks along +z, and looking down gives a positive pitch. The two points must differ, or
  // there is no direction to normalize.
  return {.yaw = std::atan2(forward.x, forward.z),
          .pitch = -std::asin(forward.y),
          .projection = perspective_projection,
          .eye = eye};
}

Scene unlit_scene() { return {.clear_color = {0, 0, 0, 1}, .cast_shadows = false, .lighting = false}; }

Scene physical_scene() {
  return {.terrain_mesh = floor_plane(256),
          .terrain_texture = plain({150, 150, 150, 255}),
          .sun_direction = {-1, 1, 0},
          .shadow_map_size = 1024,
          .physical = true,
          .ambient_contact = false};
}

std::shared_ptr<LinearPanorama> panorama(unsigned height,
                                         const std::function<std::array<std::uint16_t, 3>(float, float)>& half_bits) {
  auto made = std::make_shared<LinearPanorama>(LinearPanorama{2 * height, height});
  for (unsigned i = 0; i < made->width * height; ++i) {
    // Asks at texel centres, so u and v never reach 0 or 1: with height 4 the first u is 0.5 / 8 =
    // 0.0625.
    const auto [r, g, b] = half_bits((i % made->width + 0.5f) / made->width, (i / made->width + 0.5f) / height);
    made->pixels.insert(made->pixels.end(), {r, g, b, 0x3c00});
  }
  return made;
}

}  // namespace kry::render::test
