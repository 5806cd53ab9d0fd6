/*
 * Appends beams and billboards to the scene as translucent quads, all with the default effect
 * material. Meshes are shared between shapes: one quad serves all beams and one serves all sprites
 * of equal size and origin, while the instance's matrix does the stretching and turning. The
 * matrices come from state.view.camera at the time of the call, so the camera must be set for the
 * frame before shapes are added.
 */
#include "app/drawing/metal/scene/flat-shapes.h"

#include "app/drawing/metal/state.h"
#include "render/packs/transparent-colours.h"

namespace zq::app {
namespace {

namespace render = kry::render;
using formats::gaf::RenderedFrame;
using render::Vec3;

// The corners must go round the edge in order, since the two triangles share the diagonal from 0
// to 2.
SharedMesh quad(std::array<render::Vertex, 4> corners) {
  render::Mesh mesh{.vertices = {corners.begin(), corners.end()}, .indices = {0, 1, 2, 0, 2, 3}};
  fit_bounds(mesh);
  return std::make_shared<const render::Mesh>(std::move(mesh));
}

// One unit to the pixel, with the frame's own point at the origin.
SharedMesh billboard_quad(const RenderedFrame& frame) {
  // v runs down the picture while y runs up: with height 10 and origin_y 8 the top lies at 8 and
  // the bottom at -2.
  const auto corner = [&](f32 u, f32 v) {
    return render::Vertex{.position = {u * frame.width - frame.origin_x, frame.origin_y - v * frame.height, 0},
                          .normal = {0, 0, 1},
                          .uv = {u, v}};
  };
  return quad({corner(0, 0), corner(1, 0), corner(1, 1), corner(0, 1)});
}

// Reads the mask alongside the pixels, so both must be equally long; add_billboard checks that.
// The size is mixed in because the same bytes can form a picture of 2 by 8 or 4 by 4.
u64 content_hash(const RenderedFrame& frame) {
  constexpr u64 prime = 0x100000001b3;
  u64 hash = 0x14650fb0739d0383;
  for (std::size_t k = 0; k < frame.pixels.size(); ++k)
    hash = ((hash ^ frame.pixels[k]) * prime ^ frame.mask[k]) * prime;
  return hash ^ (u64{frame.width} << 32 | frame.height);
}

SharedTexture billboard_texture(MetalState& state, const RenderedFrame& frame) {
  SharedTexture& known = state.flat_shapes.by_content[content_hash(frame)];
  if (known) return known;
  render::Texture texture{frame.width, frame.height, std::vector<u8>(frame.pixels.size() * 4)};
  for (std::size_t k = 0; k < frame.pixels.size(); ++k) {
    std::copy_n(&state.palette[frame.pixels[k] * 4u], 3, &texture.pixels[k * 4]);
    // The mask alone decides what is seen; no palette index is transparent by itself.
    texture.pixels[k * 4 + 3] = frame.mask[k] ? 255 : 0;
  }
  render::dilate_transparent_rgb(texture);
  return known = std::make_shared<const render::Texture>(std::move(texture));
}

}  // namespace

void add_beam(MetalState& state, Vec3 from, Vec3 to, render::Vec4 colour) {
  SharedMesh& mesh = state.flat_shapes.beam_mesh;
  if (!mesh)
    mesh = quad({{{.position = {0, -0.5f, 0}},
                  {.position = {1, -0.5f, 0}},
                  {.position = {1, 0.5f, 0}},
                  {.position = {0, 0.5f, 0}}}});
  // `way` keeps its full length, so the mesh's x from 0 to 1 reaches from `from` to `to`. `side`
  // has length one and lies across both the beam and the camera's ray, which turns the flat side
  // to the viewer.
  const Vec3 way = to - from, side = normalize(cross(way, state.view.camera.ray_direction()));
  state.scene.instances.push_back({.mesh = mesh,
                                   .model = render::from_columns(way, side, cross(normalize(way), side), from),
                                   .tint = colour,
                                   .translucent = true,
                                   .material = state.materials.default_effect_material,
                                   .billboard = render::billboard_beam});
}

void add_billboard(MetalState& state, const RenderedFrame& frame, Vec3 position) {
  const std::size_t count = std::size_t{frame.width} * frame.height;
  // Empty frames, and frames whose pixels or mask do not match their size, are left out; the loops
  // behind this trust the lengths.
  if (!count || frame.pixels.size() != count || frame.mask.size() != count) return;
  // Spares hashing the pixels again when many sprites of one frame show the same picture.
  SharedTexture& texture = state.flat_shapes.by_frame[&frame];
  if (!texture) texture = billboard_texture(state, frame);
  SharedMesh& mesh = state.flat_shapes.quads[{frame.width, frame.height, frame.origin_x, frame.origin_y}];
  if (!mesh) mesh = billboard_quad(frame);
  const render::Camera& camera = state.view.camera;
  // `right` has no y part, so sprites stay level however the camera is pitched; only `up` follows
  // the pitch.
  const Vec3 right{-std::cos(camera.yaw), 0, std::sin(camera.yaw)}, up = cross(right, camera.ray_direction());
  state.scene.instances.push_back({.mesh = mesh,
                                   .model = render::from_columns(right, up, cross(right, up), position),
                                   .texture = texture,
                                   .translucent = true,
                                   .material = state.materials.default_effect_material,
                                   .billboard = render::billboard_facing});
}

}  // namespace zq::app
