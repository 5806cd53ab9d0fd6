// The renderer: draws a scene through a camera into a texture of the caller, with Direct3D 11.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>

namespace kry::render {

struct Camera;
struct Scene;

struct RenderStatistics {
  // Of the last frame, shadow and depth passes included.
  std::uint64_t vertices = 0;
  std::uint64_t triangles = 0;
  std::uint64_t draws = 0;
  std::uint64_t mesh_bytes_uploaded = 0;
  std::uint64_t state_bindings = 0, skipped_bindings = 0;  // not counted
  double encode_ms = 0;

  // The card's own times, which reports have room for. They are not measured.
  struct StageSpans {
    std::uint64_t vertex = 0, fragment = 0;
  };
  double gpu_ms = 0;
  std::array<std::uint64_t, 5> pass_spans{};  // broad shadow, close shadow, world depth, colour, tone map
  std::array<StageSpans, 5> stage_spans{}, total_stage_spans{};
  std::uint64_t profiled_frames = 0;
  double profiled_command_ms = 0;
  bool gpu_profile = false, shared_memory = false;

  std::string device_name;
  std::uint32_t requested_samples = 1, active_samples = 1;
  double upload_wait_ms = 0;           // not measured
  std::uint64_t completed_frames = 0;  // at the last wait that succeeded

  // Of the last frame.
  std::uint64_t target_allocations = 0;
  std::uint64_t instanced_draws = 0, instanced_instances = 0;
  std::uint64_t cached_terrain_draws = 0;
};

enum class Completion : std::uint8_t { wait, flush };

// One thread at a time may use it. Failures of the device and bad scenes throw std::runtime_error.
class Renderer {
 public:
  // An ID3D11Device and its immediate ID3D11DeviceContext. Without them it makes a device of its own.
  explicit Renderer(void* device = nullptr, void* context = nullptr);
  Renderer(const Renderer&) = delete;
  Renderer& operator=(const Renderer&) = delete;
  ~Renderer();

  bool valid() const;
  const std::string& initialization_error() const;
  void* device() const;
  const RenderStatistics& statistics() const;

  // `texture` is an ID3D11Texture2D of this device: a render target of RGBA8 or BGRA8 with one sample.
  // False, with `error`, only when the wait fails.
  bool render_to_texture(void* texture, const Scene& scene, const Camera& camera, std::string& error,
                         Completion completion = Completion::wait);
  bool wait_idle(std::string& error);
  void clear_cache();

  struct Impl;

 private:
  std::unique_ptr<Impl> impl_;
};

struct GraphicsDevice {
  std::uint64_t identity = 0;  // the adapter's LUID
  bool headless = false;       // it has no display output
};

// The adapter for a second renderer: best another one, and of those one without a display.
std::optional<std::size_t> auxiliary_device(std::span<const GraphicsDevice> devices, std::uint64_t current);

}  // namespace kry::render
