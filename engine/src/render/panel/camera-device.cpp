/*
 * Draws scenes on a Direct3D 11 device of its own and hands the pictures back as bytes in ordinary
 * memory. The constructor picks an adapter, opens the device there and builds the renderer on it;
 * with a host device it may prefer another adapter than the display's. Each drawing renders into a
 * target texture, copies that to a staging texture and reads the rows from it. Both textures are
 * kept between drawings of the same size. Failed steps throw with the name of the step.
 */
#include "render/panel/camera-device.h"

#include <stdexcept>

namespace kry::render {
namespace {

using direct3d11::Ref;

// The code is printed as a signed decimal: 0x887A0005 appears as -2005270523.
void check(HRESULT result, const char* step) {
  if (FAILED(result))
    throw std::runtime_error(std::string{step} + " (" + std::to_string(static_cast<std::int32_t>(result)) + ")");
}

Ref<IDXGIAdapter> adapter_of(ID3D11Device* device, const char* query_step, const char* read_step) {
  Ref<IDXGIDevice> dxgi;
  check(device->QueryInterface(__uuidof(IDXGIDevice), dxgi.put_void()), query_step);
  Ref<IDXGIAdapter> adapter;
  check(dxgi->GetAdapter(adapter.put()), read_step);
  return adapter;
}

// Packs the adapter's locally unique id into one number: a high part of 1 and a low part of 5 give
// 4294967301. The inner cast keeps a negative high part to its 32 bits.
std::uint64_t identity_of(const Ref<IDXGIAdapter>& adapter, const char* step) {
  DXGI_ADAPTER_DESC description{};
  check(adapter->GetDesc(&description), step);
  const LUID id = description.AdapterLuid;
  return std::uint64_t{static_cast<std::uint32_t>(id.HighPart)} << 32 | id.LowPart;
}

// Beside a graphics card the processor is listed too. It would take from the match what the card has to spare.
bool is_software(const Ref<IDXGIAdapter>& adapter) {
  // An adapter without the newer interface, or one that fails to describe itself, counts as
  // hardware.
  const auto newer = direct3d11::query<IDXGIAdapter1>(adapter.get());
  DXGI_ADAPTER_DESC1 description{};
  return newer && SUCCEEDED(newer->GetDesc1(&description)) && (description.Flags & DXGI_ADAPTER_FLAG_SOFTWARE);
}

Ref<IDXGIAdapter> best_adapter_beside(const Ref<IDXGIAdapter>& display, std::uint64_t display_identity) {
  Ref<IDXGIFactory> factory;
  check(display->GetParent(__uuidof(IDXGIFactory), factory.put_void()), "Query adapter list");
  std::vector<Ref<IDXGIAdapter>> adapters;
  std::vector<GraphicsDevice> devices;
  for (UINT index = 0;; ++index) {
    Ref<IDXGIAdapter> adapter;
    const HRESULT result = factory->EnumAdapters(index, adapter.put());
    // The regular end of the list; other failures throw.
    if (result == DXGI_ERROR_NOT_FOUND) break;
    check(result, "Enumerate camera adapters");
    const std::uint64_t identity = identity_of(adapter, "Read camera adapter");
    // The display's own adapter stays in the list even if it is software. Skipping comes before
    // both insertions, so the two lists keep the same indices.
    if (identity != display_identity && is_software(adapter)) continue;
    Ref<IDXGIOutput> output;
    // The second value is true for an adapter with no screen attached.
    devices.push_back({identity, FAILED(adapter->EnumOutputs(0, output.put()))});
    adapters.push_back(std::move(adapter));
  }
  const auto chosen = auxiliary_device(devices, display_identity);
  // The choice is an index into the devices and so fits the adapters too. Without a choice the
  // cameras share the display's adapter.
  return chosen ? adapters[*chosen] : display;
}

}  // namespace

CameraDevice::CameraDevice(ID3D11Device* host, bool keep_to_its_adapter) {
  Ref<IDXGIAdapter> adapter;
  if (host) {
    adapter = adapter_of(host, "Query display adapter", "Read display adapter");
    display_identity_ = identity_of(adapter, "Read display identity");
    if (!keep_to_its_adapter) adapter = best_adapter_beside(adapter, display_identity_);
  }
  // Without a host the adapter is null, and the system's default hardware is opened.
  open(host, adapter.get());
  renderer_ = std::make_unique<Renderer>(device_.get(), context_.get());
  if (!renderer_->valid()) throw std::runtime_error(renderer_->initialization_error());
  // Asked of the device that was really opened, since opening may have fallen back to another
  // adapter than the one chosen.
  render_identity_ =
      identity_of(adapter_of(device_.get(), "Query camera identity", "Read camera adapter"), "Read camera identity");
  if (!display_identity_) display_identity_ = render_identity_;
}

// Tries the given adapter, then the host's own, and last the WARP software device. Only a failure
// of the last attempt to create a device is reported by its code.
void CameraDevice::open(ID3D11Device* host, IDXGIAdapter* adapter) {
  const auto create = [&](IDXGIAdapter* on, D3D_DRIVER_TYPE type) {
    return D3D11CreateDevice(on, type, nullptr, 0, nullptr, 0, D3D11_SDK_VERSION, device_.put(), nullptr,
                             context_.put());
  };
  // Direct3D demands the unknown driver type when an adapter is named, and refuses it together
  // with the hardware type.
  HRESULT result = create(adapter, adapter ? D3D_DRIVER_TYPE_UNKNOWN : D3D_DRIVER_TYPE_HARDWARE);
  // An adapter is only given when there is a host, so the host can be asked here.
  if (FAILED(result) && adapter)
    result = create(adapter_of(host, "Query primary fallback", "Read primary fallback").get(), D3D_DRIVER_TYPE_UNKNOWN);
  if (FAILED(result)) check(create(nullptr, D3D_DRIVER_TYPE_WARP), "Create camera graphics device");
}

void CameraDevice::fit_textures(PictureSize size) {
  if (readback_ && size == size_) return;
  size_ = size;
  D3D11_TEXTURE2D_DESC description{};
  description.Width = size.width;
  description.Height = size.height;
  description.MipLevels = description.ArraySize = description.SampleDesc.Count = 1;
  description.Format = DXGI_FORMAT_R8G8B8A8_UNORM;
  description.Usage = D3D11_USAGE_DEFAULT;
  description.BindFlags = D3D11_BIND_RENDER_TARGET;
  check(device_->CreateTexture2D(&description, nullptr, target_.put()), "Create camera target");
  // The processor cannot map the render target itself. The staging texture differs only in usage
  // and access, because a resource copy needs the same size and format.
  description.Usage = D3D11_USAGE_STAGING;
  description.BindFlags = 0;
  description.CPUAccessFlags = D3D11_CPU_ACCESS_READ;
  check(device_->CreateTexture2D(&description, nullptr, readback_.put()), "Create camera readback");
}

std::vector<std::uint8_t> CameraDevice::draw(const Scene& scene, const Camera& camera, PictureSize size,
                                             DrawingTimes& times) {
  fit_textures(size);
  const std::size_t row_bytes = std::size_t{size.width} * 4;
  std::vector<std::uint8_t> pixels;
  // Reserves the full picture before the texture is mapped, so adding rows does not allocate while
  // it is.
  pixels.reserve(row_bytes * size.height);

  const auto started = PanelClock::now();
  // The reading waits. The renderer's own wait would give up on a busy processor's first picture.
  if (std::string error; !renderer_->render_to_texture(target_.get(), scene, camera, error, Completion::flush))
    throw std::runtime_error(error);
  const auto drawn = PanelClock::now();
  context_->CopyResource(readback_.get(), target_.get());
  D3D11_MAPPED_SUBRESOURCE mapped{};
  // The copy was only queued. Mapping without flags blocks until the graphics device has finished
  // drawing and copying, so the transfer time includes what was left of the drawing.
  check(context_->Map(readback_.get(), 0, D3D11_MAP_READ, 0, &mapped), "Read camera pixels");
  const auto arrived = PanelClock::now();
  const auto* row = static_cast<const std::uint8_t*>(mapped.pData);
  // The driver may pad its rows. At a width of 100 a row has 400 bytes; with a pitch of 512, 400
  // are taken and the pointer moves on by 512.
  for (std::uint32_t y = 0; y < size.height; ++y, row += mapped.RowPitch)
    pixels.insert(pixels.end(), row, row + row_bytes);
  context_->Unmap(readback_.get(), 0);

  times.encode_ms += milliseconds_between(started, drawn);
  times.transfer_ms += milliseconds_between(drawn, arrived);
  times.convert_ms += milliseconds_between(arrived, PanelClock::now());
  return pixels;
}

}  // namespace kry::render
