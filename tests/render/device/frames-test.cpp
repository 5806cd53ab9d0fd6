// What a frame costs and what it refuses: groups, caches, threads, bad scenes and a lost device.
#include <gtest/gtest.h>

#include <future>

#include "platform/memory/memory-samples.h"
#include "render/device/frame-targets.h"
#include "stage.h"
#include "support/sanitizers.h"

namespace kry::render::test {
namespace {

// Rows of 32 at a spacing of 7.5 keep even 1000 balls within 8 to 240.5 on both axes. They share
// one mesh, and differ just in what can vary inside a group: place, height and tint.
Scene crowd(int count) {
  Scene scene = physical_scene();
  const auto mesh = ball(3);
  for (int i = 0; i < count; ++i) {
    const Mat4 place = translation({8.0f + i % 32 * 7.5f, 3, 8.0f + i / 32 * 7.5f});
    scene.instances.push_back({.mesh = mesh,
                               .model = multiply(place, scaling({1, 1 + i % 3 * 0.5f, 1})),
                               .tint = {i % 5 / 4.0f, i % 7 / 6.0f, 2, 1}});
  }
  return scene;
}

const Camera over_all = from_above({128, 0, 128}, 260);

TEST(RenderFrames, AThousandEqualInstancesTakeOneDrawAndLookAsSingleOnes) {
  Stage stage;
  Scene scene = crowd(1000);
  scene.terrain_mesh = nullptr;
  scene.cast_shadows = false;
  const Picture grouped = stage.draw(scene, over_all);
  EXPECT_EQ(stage.statistics().draws, 1u);
  EXPECT_EQ(stage.statistics().instanced_instances, 1000u);
  EXPECT_EQ(stage.statistics().triangles, 1000 * scene.instances[0].mesh->indices.size() / 3);
  // Materials are told apart as objects and not by content, so an equal but separate one for each
  // ball breaks up the group.
  for (Instance& instance : scene.instances) instance.material = std::make_shared<Material>();
  const Picture single = stage.draw(scene, over_all);
  EXPECT_EQ(stage.statistics().draws, 1000u);
  EXPECT_EQ(stage.statistics().instanced_draws, 0u);
  // Two empty pictures would be equal as well, so this makes sure that the balls are there.
  EXPECT_GT(grouped.count([](Color c) { return c.b > 100; }), 8000);
  EXPECT_EQ(differing(grouped, single), 0);
}

TEST(RenderFrames, GroupsWhatItCanAndTellsTheObserverOfAll) {
  Stage stage;
  Scene scene = crowd(9);
  auto& instances = scene.instances;
  // Both instances get the same texture object, which lets them form a group of their own.
  instances[1].texture = instances[5].texture = plain({255, 0, 0, 255});
  instances[2].model = translation({9000, 0, 0});
  instances[3].translucent = true;
  instances[6].billboard = billboard_facing;
  instances[7].build_effect.construction_parameters.w = 1;
  for (unsigned i = 0; i < instances.size(); ++i) instances[i].pick_id = i + 1;
  std::string told;
  // The scene keeps a bare pointer to the string, which therefore has to outlive each draw.
  scene.draw_observer_context = &told;
  scene.draw_observer = [](void* text, const Instance& instance, const std::shared_ptr<const Mesh>&, const Mat4&, int,
                           bool in_view) {
    *static_cast<std::string*>(text) += std::to_string(instance.pick_id) + (in_view ? " " : "? ");
  };
  const Picture grouped = stage.draw(scene, over_all);
  // 0 is the terrain. The plain balls 1, 5 and 9 form a group, as do the textured 2 and 6. 3 is
  // reported but out of view, 7 and 8 are drawn singly for their billboard and build effect, and
  // the translucent 4 comes last. That makes six colour draws: the terrain, two groups and three
  // single balls.
  EXPECT_EQ(told, "0 1 5 9 2 6 3? 7 8 4 ");
  EXPECT_EQ(stage.statistics().instanced_draws, 2u);
  EXPECT_EQ(stage.statistics().instanced_instances, 5u);
  EXPECT_EQ(stage.statistics().draws, 6u + 9u);  // colours; shadows, without the translucent one

  for (Instance& instance : instances) instance.material = std::make_shared<Material>();
  EXPECT_EQ(differing(grouped, stage.draw(scene, over_all)), 0);
}

TEST(RenderFrames, ARepeatedFrameUploadsAndAllocatesNothing) {
  Stage stage(64, 64);
  Scene scene = unlit_scene();
  const auto mesh = quad();
  scene.instances = {{.mesh = mesh, .model = scaling({9, 9, 9})}};
  const Camera camera = eye_at({0, 0, 10}, {});
  stage.draw(scene, camera);
  // Four vertices of 48 bytes and six indices of 4 bytes, 216 in all.
  EXPECT_EQ(stage.statistics().mesh_bytes_uploaded, 4 * 48 + 6 * 4u);
  EXPECT_EQ(stage.statistics().target_allocations, 1u);
  stage.draw(scene, camera);
  EXPECT_EQ(stage.statistics().mesh_bytes_uploaded, 0u);
  EXPECT_EQ(stage.statistics().target_allocations, 0u);

  for (Vertex& vertex : mesh->vertices) vertex.color = {0, 1, 0, 1};
  // The vertices were changed in place, in the same mesh object, so the raised revision is what
  // marks the uploaded copy as out of date.
  ++mesh->revision;
  EXPECT_EQ(stage.draw(scene, camera).at(32, 20), (Color{0, 255, 0, 255}));
  std::string error;
  // A frame counts as completed only when the device has finished it, so the count of three is
  // read after waiting.
  EXPECT_TRUE(stage.renderer.wait_idle(error));
  EXPECT_EQ(stage.statistics().completed_frames, 3u);
}

TEST(RenderFrames, ShortLivedMeshesAndTexturesLeaveNothingBehind) {
  Stage stage(16, 16);
  const auto memory_after = [&](int frames) {
    for (int frame = 0; frame < frames; ++frame) {
      // Not `make_shared`: the next one may then lie at the same address.
      const std::shared_ptr<Mesh> mesh(new Mesh(*quad()));
      mesh->vertices.resize(4000);
      // The shade differs from one frame to the next, wrapping after 256. If a new texture at a
      // reused address were taken for the old one, the pixel read below would show the wrong
      // shade.
      const auto shade = static_cast<std::uint8_t>(frame);
      const std::shared_ptr<Texture> texture(
          new Texture{128, 128, std::vector<std::uint8_t>(128 * 128 * 4, shade), false});
      // Every fourth byte is alpha; it is made opaque so that the pixel has exactly the shade of
      // the texture.
      for (std::size_t i = 3; i < texture->pixels.size(); i += 4) texture->pixels[i] = 255;
      Scene scene = unlit_scene();
      scene.instances = {{.mesh = mesh, .model = scaling({99, 99, 1}), .texture = texture}};
      EXPECT_EQ(stage.target.draw(scene, eye_at({0, 0, 10}, {}))[0], shade);
    }
    zq::platform::MemorySample sample;
    EXPECT_TRUE(zq::platform::sample_process_memory(nullptr, &sample));
    return static_cast<std::int64_t>(sample.resident_now);
  };
  // The first 50 frames let pools and caches grow to their working size, so that only growth
  // beyond it is measured. Each frame brings 4000 * 48 bytes of vertices and 128 * 128 * 4 of
  // pixels, about 256 KB, or some 250 MB over 1000 frames.
  const std::int64_t settled = memory_after(50), later = memory_after(1000);
  // Both hold freed memory back.
  if (zq::test::with_sanitizers() || std::getenv("VK_INSTANCE_LAYERS")) return;
  EXPECT_LT(later - settled, 16 << 20) << "keeping all would take 250 MB";
}

TEST(RenderFrames, TwoRenderersOnTwoThreadsDrawOnePicture) {
  Scene scene = crowd(40);
  scene.atmosphere = scene.ambient_contact = true;
  // Each call has a renderer of its own, while the scene is shared and read by both threads at
  // once. The first picture, from another place, is thrown away, so the compared one comes from a
  // renderer that already holds state.
  const auto draw = [&] {
    Stage stage(160, 90);
    stage.draw(scene, over_all);
    return stage.draw(scene, eye_at({60, 30, 90}, {60, 5, 10}));
  };
  const Picture alone = draw();
  auto first = std::async(std::launch::async, draw), second = std::async(std::launch::async, draw);
  EXPECT_EQ(differing(alone, first.get()), 0);
  EXPECT_EQ(differing(alone, second.get()), 0);
}

TEST(RenderFrames, RefusesBadScenesAndThenDrawsAsBefore) {
  const auto with_material = [](Scene& s, const Material& m) { s.terrain_material = std::make_shared<Material>(m); };
  // A floor plane has four vertices. Four indices are no whole number of triangles, and in 0, 1, 4
  // the last points past the end.
  const auto with_indices = [](Scene& s, std::vector<std::uint32_t> indices) {
    const auto mesh = floor_plane(256);
    mesh->indices = std::move(indices);
    s.terrain_mesh = mesh;
  };
  // The bytes must match width times height: 4 by 3 takes 12, so 13 are refused, as are a width of
  // 0 and a cell size of 0.
  const auto with_grid = [](Scene& s, unsigned width, unsigned height, unsigned bytes) {
    s.visibility_width = width;
    s.visibility_height = height;
    s.visibility.resize(bytes);
  };
  const Material layered{.terrain_layers = std::make_shared<TerrainLayers>()};
  const struct {
    std::function<void(Scene&)> spoil;
    // An empty text means that the scene is accepted. Negative zero is such a case: it equals
    // zero, while -1e-30 is truly below it.
    const char* text;
  } cases[] = {
      {[](Scene& s) { s.sample_limit = 0; }, "Direct3D sample request and quality cap must be positive"},
      {[](Scene& s) { s.atmosphere = true, s.physical = false; },
       "Atmosphere and photographic environments require physical rendering"},
      {[](Scene& s) { s.photographic_environment = std::make_shared<PhotographicEnvironment>(); },
       "A photographic environment requires the atmosphere/sky path"},
      {[](Scene& s) { s.exposure = -1e-30f; }, "Invalid physical display exposure"},
      {[](Scene& s) { s.brightness = NAN; }, "Invalid physical display exposure"},
      {[](Scene& s) { s.exposure = -0.0f; }, ""},
      {[&](Scene& s) { with_grid(s, 0, 3, 0); }, "Invalid scene visibility grid"},
      {[&](Scene& s) { with_grid(s, 4, 3, 13); }, "Invalid scene visibility grid"},
      {[&](Scene& s) { with_grid(s, 4, 3, 12), s.visibility_cell_size = 0; }, "Invalid scene visibility grid"},
      {[&](Scene& s) {
         with_indices(s, {0, 1, 2, 3});
       },
       "Invalid scene mesh indices"},
      {[&](Scene& s) {
         with_indices(s, {0, 1, 4});
       },
       "Invalid scene mesh indices"},
      {[](Scene& s) {
         s.terrain_texture = std::make_shared<Texture>(Texture{2, 2, {1, 2, 3, 4}});
       },
       "Invalid scene texture"},
      {[&](Scene& s) { with_material(s, {.volume_kind = EffectKind{8}}); }, "Invalid volumetric material kind"},
      {[&](Scene& s) { with_material(s, layered); }, "Layered terrain requires all three base-colour maps"},
      {[&](Scene& s) { with_material(s, layered), s.physical = false; }, "Layered terrain requires physical rendering"},
  };
  Stage stage(64, 64);
  const Picture before = stage.draw(crowd(3), over_all);
  for (const auto& c : cases) {
    Scene scene = crowd(3);
    c.spoil(scene);
    EXPECT_EQ(refusal([&] { stage.draw(scene, over_all); }), c.text);
    // One stage serves all cases, so anything a refused scene left behind in the renderer would
    // show up in this picture.
    EXPECT_EQ(differing(before, stage.draw(crowd(3), over_all)), 0) << c.text;
  }
}

TEST(RenderFrames, RefusesWrongTargetsAndContexts) {
  Stage stage(8, 8), other(8, 8);
  const auto into = [&](ID3D11Texture2D* texture) {
    std::string error;
    return refusal([&] { stage.renderer.render_to_texture(texture, Scene{}, Camera{}, error); });
  };
  EXPECT_EQ(into(stage.target.texture()), "");
  EXPECT_EQ(into(nullptr), "A Direct3D render target is required");
  EXPECT_EQ(into(other.target.texture()), "Render target belongs to another Direct3D device");
  // The temporary target lives until the end of the whole expression, so its texture is still
  // valid during the call.
  EXPECT_EQ(into(OffscreenTarget(stage.renderer, 8, 8, DXGI_FORMAT_R16G16B16A16_FLOAT).texture()),
            "Direct3D target must be a single RGBA8 or BGRA8 render texture");

  auto* const device = static_cast<ID3D11Device*>(stage.renderer.device());
  direct3d11::Ref<ID3D11DeviceContext> immediate, deferred;
  // The immediate context belongs to the device of the first stage. Below it is paired with no
  // device, with that of the other stage and with its own, and only the last is accepted; a
  // deferred context is refused even with its own device.
  device->GetImmediateContext(immediate.put());
  device->CreateDeferredContext(0, deferred.put());
  constexpr const char* mismatch = "Direct3D 11 immediate context and matching device required";
  EXPECT_EQ(refusal([&] { Renderer(nullptr, immediate.get()); }), "A Direct3D context requires its device");
  EXPECT_EQ(refusal([&] { Renderer(device, deferred.get()); }), mismatch);
  EXPECT_EQ(refusal([&] { Renderer(other.renderer.device(), immediate.get()); }), mismatch);
  EXPECT_EQ(Renderer(device, immediate.get()).statistics().device_name, stage.statistics().device_name);

  // Simulates a lost device. The number in the message is DXGI_ERROR_DEVICE_REMOVED, 0x887A0005,
  // printed as an unsigned decimal.
  direct3d11_test_remove(DXGI_ERROR_DEVICE_REMOVED);
  EXPECT_EQ(into(stage.target.texture()), "Direct3D scene submission (HRESULT 2289696773)");
  std::string error;
  EXPECT_FALSE(stage.renderer.wait_idle(error));
  EXPECT_EQ(error, "Direct3D completion failed");
  // The simulated loss is not tied to this stage, so it has to be taken back before another test
  // draws.
  direct3d11_test_remove(S_OK);
}

TEST(RenderFrames, SamplesAreBoundedByMemory) {
  // The size needs 64 bits, since 4 << 30 overflows an int. The other sizes fit.
  EXPECT_EQ(d3d11::affordable_sample_count(std::uint64_t{4} << 30, 1920, 1080), 8u);
  EXPECT_EQ(d3d11::affordable_sample_count(100 << 20, 1024, 1024), 1u);
  EXPECT_EQ(d3d11::affordable_sample_count(100 << 20, 4096, 4096), 1u);
  // Memory would allow far more for 64 by 64 pixels, but the count stops at 16. At the other end
  // it does not fall below 1, however little memory there is for the picture.
  EXPECT_EQ(d3d11::affordable_sample_count(1 << 30, 64, 64), 16u);
}

TEST(RenderFrames, ASecondRendererPrefersAnotherAdapterWithoutADisplay) {
  const GraphicsDevice devices[] = {{1, true}, {2, false}, {3, true}, {4, true}};
  // The second argument is the id of the adapter in use, the answer an index into the list: 2
  // means the adapter with id 3, the first other one whose flag is set. Without such a one any
  // other adapter will do, then the same one again. An id that is not in the list gives no answer.
  EXPECT_EQ(auxiliary_device(devices, 1), 2u);
  EXPECT_EQ(auxiliary_device(std::span(devices).first(2), 1), 1u);
  EXPECT_EQ(auxiliary_device(std::span(devices).first(1), 1), 0u);
  EXPECT_EQ(auxiliary_device(devices, 9), std::nullopt);
}

}  // namespace
}  // namespace kry::render::test
