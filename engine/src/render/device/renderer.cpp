/*
 * Opens or takes over a Direct3D 11 device and draws scenes into textures given by the caller. A
 * frame is checked, recorded on a deferred context as one command list, and then executed on the
 * immediate context. Bookkeeping about prepared environment light moves forward at submission, not
 * while recording, so a frame that fails halfway claims nothing. Waiting uses an event query with
 * a deadline.
 */
#include "render/device/renderer.h"

#include <chrono>
#include <thread>

#include "platform/graphics/direct3d-adapters.h"
#include "render/device/renderer-state.h"
#include "render/scene/loading-phase.h"

namespace kry::render {

using namespace d3d11;

namespace {

using Clock = std::chrono::steady_clock;
constexpr auto completion_deadline = std::chrono::seconds(30);

void check_scene(const Scene& scene) {
  if (scene.sample_count == 0 || scene.sample_limit == 0) throw std::runtime_error(no_samples_text);
  if ((scene.atmosphere || scene.photographic_environment) && !scene.physical)
    throw std::runtime_error("Atmosphere and photographic environments require physical rendering");
  if (scene.photographic_environment && !scene.atmosphere)
    throw std::runtime_error("A photographic environment requires the atmosphere/sky path");
  // Refuses NaN and infinity as well as negative factors.
  const auto usable = [](float factor) { return std::isfinite(factor) && factor >= 0; };
  if (scene.physical && !(usable(scene.exposure) && usable(scene.brightness)))
    throw std::runtime_error("Invalid physical display exposure");
}

D3D11_TEXTURE2D_DESC describe_target(ID3D11Texture2D* texture, ID3D11Device* device) {
  if (!belongs_to(texture, device)) throw std::runtime_error("Render target belongs to another Direct3D device");
  D3D11_TEXTURE2D_DESC target;
  texture->GetDesc(&target);
  // Multisampled targets and texture arrays are refused, as are formats other than the two with
  // four bytes a pixel.
  if (target.SampleDesc.Count != 1 || target.ArraySize != 1 || !(target.BindFlags & D3D11_BIND_RENDER_TARGET) ||
      (target.Format != DXGI_FORMAT_R8G8B8A8_UNORM && target.Format != DXGI_FORMAT_B8G8R8A8_UNORM))
    throw std::runtime_error("Direct3D target must be a single RGBA8 or BGRA8 render texture");
  return target;
}

// Clears what is counted per frame; the device name, the sample counts and the number of completed
// frames stay.
void reset_frame_counts(RenderStatistics& s) {
  s.vertices = s.triangles = s.draws = s.mesh_bytes_uploaded = s.target_allocations = 0;
  s.instanced_draws = s.instanced_instances = s.cached_terrain_draws = 0;
}

struct RecordedFrame {
  Ref<ID3D11CommandList> list;
  bool encodes_environment = false;
};

RecordedFrame record_frame(Renderer::Impl& r, ID3D11Texture2D* texture, const D3D11_TEXTURE2D_DESC& target,
                           DXGI_FORMAT color_format, const Scene& scene, const Camera& camera) {
  RecordedFrame frame;
  // The environment, the depth maps and the shadows are recorded before the passes, which come
  // last. The multisample count must already be in the statistics, because prepare_frame reads it
  // here.
  try {
    r.states.bind(r.commands.get());
    frame.encodes_environment = r.prepare_environment(scene, camera);
    const bool with_world_depth = r.prepare_world_depth(scene, camera, target.Width, target.Height);
    r.prepare_shadows(scene, camera);
    r.statistics.target_allocations =
        prepare_frame(r.targets, r.device.get(), texture, color_format, r.statistics.active_samples, scene.physical);
    r.record_passes(scene, camera, with_world_depth);
  } catch (...) {
    // Finishing the list also resets the deferred context. The unfinished list is dropped with the
    // frame, and the exception goes on to the caller.
    r.commands->FinishCommandList(FALSE, frame.list.put());  // half a frame must not begin the next
    throw;
  }
  require(r.commands->FinishCommandList(FALSE, frame.list.put()), "Finish scene commands");
  return frame;
}

void submit(Renderer::Impl& r, const RecordedFrame& frame) {
  {
    const LoadingPhase phase("d3d.scene.execute", frame.encodes_environment);
    // TRUE restores the immediate context's state afterwards, so a host that shares the context
    // finds its own bindings again.
    r.immediate->ExecuteCommandList(frame.list.get(), TRUE);
  }
  if (frame.encodes_environment) {
    // From here the cubes hold the light of the recorded key. Had recording thrown, the former key
    // and flags would still stand.
    r.prepared_key = r.pending_key;
    r.environment_ready = r.brdf_ready = true;
  }
  ++r.submitted_frames;
  // ExecuteCommandList returns no result, so a lost device is looked for separately.
  require(r.device->GetDeviceRemovedReason(), "Direct3D scene submission");
}

}  // namespace

// Accepts a device with its context, a device alone, or neither; a context alone is refused. With
// neither it tries the hardware driver and then the software one, WARP. A given pair is checked
// for belonging together, since a foreign context could not run lists made by this device.
OpenDevice::OpenDevice(ID3D11Device* given_device, ID3D11DeviceContext* given_context)
    : device(given_device), immediate(given_context) {
  if (immediate && !device) throw std::runtime_error("A Direct3D context requires its device");
  const auto create = [&](D3D_DRIVER_TYPE type) {
    return D3D11CreateDevice(nullptr, type, nullptr, 0, nullptr, 0, D3D11_SDK_VERSION, device.put(), nullptr, nullptr);
  };
  if (!device && FAILED(create(D3D_DRIVER_TYPE_HARDWARE)))
    require(create(D3D_DRIVER_TYPE_WARP), "Create Direct3D device");
  if (!immediate) device->GetImmediateContext(immediate.put());
  if (!belongs_to(immediate.get(), device.get()) || immediate->GetType() != D3D11_DEVICE_CONTEXT_IMMEDIATE ||
      device->GetFeatureLevel() < D3D_FEATURE_LEVEL_11_0)
    throw std::runtime_error("Direct3D 11 immediate context and matching device required");
  require(device->CreateDeferredContext(0, commands.put()), "Create scene command context");

  Ref<IDXGIDevice> dxgi;
  require(device->QueryInterface(__uuidof(IDXGIDevice), dxgi.put_void()), "Query Direct3D adapter");
  Ref<IDXGIAdapter> adapter;
  require(dxgi->GetAdapter(adapter.put()), "Get Direct3D adapter");
  DXGI_ADAPTER_DESC identity{};
  require(adapter->GetDesc(&identity), "Read Direct3D adapter identity");
  // Stands in when no budget can be queried. Taking the larger figure helps adapters with little
  // memory of their own: 128 MB dedicated and 8 GB shared count as 8 GB.
  adapter_memory =
      std::max(identity.DedicatedVideoMemory + identity.DedicatedSystemMemory, identity.SharedSystemMemory);
  adapter3 = direct3d11::query<IDXGIAdapter3>(adapter.get());
  statistics.device_name = zq::platform::render_probe::readers::utf8_from_wide(identity.Description);
  if (statistics.device_name.empty()) throw std::runtime_error("Cannot encode Direct3D adapter identity");
}

// Asks again on each call, since the system changes the budget while programs run. A failed query
// or a budget of zero falls back to the adapter's memory.
std::uint64_t OpenDevice::memory_budget() const {
  DXGI_QUERY_VIDEO_MEMORY_INFO memory{};
  const bool told = adapter3 && SUCCEEDED(adapter3->QueryVideoMemoryInfo(0, DXGI_MEMORY_SEGMENT_GROUP_LOCAL, &memory));
  return told && memory.Budget ? memory.Budget : adapter_memory;
}

Renderer::Renderer(void* device, void* context)
    : impl_(std::make_unique<Impl>(static_cast<ID3D11Device*>(device), static_cast<ID3D11DeviceContext*>(context))) {}

// Lets the device finish the submitted work before the members are released. A failure has nobody
// left to hear it.
Renderer::~Renderer() {
  std::string ignored;
  wait_idle(ignored);
}

// A renderer that could not be made has thrown, so one that exists is valid.
bool Renderer::valid() const { return impl_->initialization_error.empty(); }
const std::string& Renderer::initialization_error() const { return impl_->initialization_error; }
void* Renderer::device() const { return impl_->device.get(); }
const RenderStatistics& Renderer::statistics() const { return impl_->statistics; }

// Reports in two ways: bad input and failed recording or submission throw, while a failed wait
// returns false with the text in error. With Completion::flush it returns true as soon as the
// commands are handed over.
bool Renderer::render_to_texture(void* untyped_texture, const Scene& scene, const Camera& camera, std::string& error,
                                 Completion completion) {
  error.clear();
  Impl& r = *impl_;
  auto* const texture = static_cast<ID3D11Texture2D*>(untyped_texture);
  if (!texture) throw std::runtime_error("A Direct3D render target is required");
  check_scene(scene);
  r.statistics.requested_samples = scene.sample_count;
  // Holds until the real count is known, so a target refused below does not leave the last frame's
  // count standing.
  r.statistics.active_samples = 1;
  const D3D11_TEXTURE2D_DESC target = describe_target(texture, r.device.get());
  // Physical scenes are drawn in half floats, whatever the target's format. The sample count is
  // therefore checked against this format and not the target's.
  const DXGI_FORMAT color_format = scene.physical ? DXGI_FORMAT_R16G16B16A16_FLOAT : target.Format;
  // The smaller of the scene's own limit and what memory allows at this size.
  const std::uint32_t cap =
      std::min(scene.sample_limit, affordable_sample_count(r.memory_budget(), target.Width, target.Height));
  r.statistics.active_samples =
      supported_sample_count(r.device.get(), scene.sample_count, cap, color_format, DXGI_FORMAT_D32_FLOAT);

  const Clock::time_point started = Clock::now();
  reset_frame_counts(r.statistics);
  r.uploads.drop_unused();
  const RecordedFrame frame = record_frame(r, texture, target, color_format, scene, camera);
  submit(r, frame);
  // Covers recording and submission, but not the wait below.
  r.statistics.encode_ms = std::chrono::duration<double, std::milli>(Clock::now() - started).count();

  if (completion == Completion::flush) {
    r.immediate->Flush();
    return true;
  }
  const LoadingPhase phase("d3d.scene.wait", frame.encodes_environment);
  return wait_idle(error);
}

bool Renderer::wait_idle(std::string& error) {
  error.clear();
  const auto fail = [&](const char* text) {
    error = text;
    return false;
  };
  // An event query is signalled once the device has finished all commands issued before its End.
  // The flush hands them over, so that the polling below has something to wait for.
  Impl& r = *impl_;
  const D3D11_QUERY_DESC event{D3D11_QUERY_EVENT, 0};
  Ref<ID3D11Query> query;
  if (FAILED(r.device->CreateQuery(&event, query.put()))) return fail("Cannot create Direct3D completion query");
  r.immediate->End(query.get());
  r.immediate->Flush();
  const Clock::time_point deadline = Clock::now() + completion_deadline;
  // GetData gives S_FALSE while work is pending, which is neither S_OK nor a failure, so the loop
  // sleeps a millisecond and asks again.
  for (HRESULT result; (result = r.immediate->GetData(query.get(), nullptr, 0, 0)) != S_OK;) {
    if (FAILED(result)) return fail("Direct3D completion failed");
    if (Clock::now() > deadline) return fail("Direct3D completion deadline expired");
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
  // Reached only when the query is signalled; after a failure or an expired deadline the older
  // count stays.
  r.statistics.completed_frames = r.submitted_frames;
  return true;
}

// Releases uploads, targets, photographs and cubes. The ready flag must fall with the cubes, or
// the next frame would take them for filled. The BRDF table is kept, and so is its flag.
void Renderer::clear_cache() {
  Impl& r = *impl_;
  r.uploads.clear();
  r.targets = {};
  r.environment.adopt(nullptr, r.uploads);
  r.source_cube = r.specular_cube = r.diffuse_cube = {};
  r.environment_ready = false;
  std::string ignored;
  wait_idle(ignored);  // a device frees what its last frame needed only with the commands after it
}

// Picks a device other than the current one where possible, with headless ones first. For a
// current device, one with a display and a headless one, the ranks are 2, 1 and 0, so the index is
// 2. Equal ranks go to the earlier device, and a lone current device is returned itself. If the
// current identity is not in the list, there is no answer.
std::optional<std::size_t> auxiliary_device(std::span<const GraphicsDevice> devices, std::uint64_t current) {
  if (std::ranges::find(devices, current, &GraphicsDevice::identity) == devices.end()) return std::nullopt;
  const auto rank = [&](const GraphicsDevice& device) {
    return device.identity == current ? 2 : device.headless ? 0 : 1;
  };
  return static_cast<std::size_t>(std::ranges::min_element(devices, {}, rank) - devices.begin());
}

}  // namespace kry::render
