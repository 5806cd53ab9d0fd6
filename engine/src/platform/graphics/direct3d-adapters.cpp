/*
 * Describes the adapter behind SDL's Direct3D 11 renderer. The path goes from the renderer's
 * device property to its DXGI device, from there to the adapter, and then to the description,
 * whose UTF-16 name is turned into UTF-8. Any failure on the way gives false.
 */
#include "platform/graphics/direct3d-adapters.h"

#include <SDL3/SDL.h>

#include "base/utf8.h"
#include "platform/graphics/adapter-readers.h"

namespace zq::platform::render_probe::readers {
namespace {

using direct3d11::Ref;

// A template because the older and the newer description are separate types with the same names
// for these fields.
template <class Description>
void take_identity(const Description& description, AdapterFacts& facts) {
  facts.adapter = utf8_from_wide(description.Description);
  facts.vendor_id = description.VendorId;
  facts.device_id = description.DeviceId;
}

}  // namespace

std::string utf8_from_wide(std::span<const WCHAR> text) {
  constexpr u32 first_high = 0xd800, first_low = 0xdc00, kind = 0xfc00, replacement = 0xfffd;
  std::string utf8;
  for (std::size_t i = 0; i < text.size() && text[i]; ++i) {
    u32 character = text[i];
    if ((character & kind) == first_high && i + 1 < text.size() && (text[i + 1] & kind) == first_low) {
      // Each half carries ten bits: D83D DE00 gives 0x10000 + 0xF400 + 0x200 = 0x1F600. The index
      // moves on here, so the low half isn't read again.
      character = 0x10000 + ((character - first_high) << 10) + (text[++i] - first_low);
    } else if ((character & kind) == first_high || (character & kind) == first_low) {
      character = replacement;
    }
    base::append_utf8(utf8, character);
  }
  return utf8;
}

bool read_dxgi_adapter(IDXGIAdapter* adapter, AdapterFacts& facts) {
  // Only the newer interface has the flag for software; with the older one `reported_software`
  // stays as the caller left it.
  if (const auto newer = direct3d11::query<IDXGIAdapter1>(adapter)) {
    DXGI_ADAPTER_DESC1 description{};
    if (FAILED(newer->GetDesc1(&description))) return false;
    take_identity(description, facts);
    facts.reported_software = description.Flags & DXGI_ADAPTER_FLAG_SOFTWARE;
    return true;
  }
  DXGI_ADAPTER_DESC description{};
  if (FAILED(adapter->GetDesc(&description))) return false;
  take_identity(description, facts);
  return true;
}

// Direct3D 9 and 12 exist only on Windows, for which there is no build yet: their adapters stay undescribed.
bool read_direct3d_adapter(SDL_Renderer* renderer, AdapterFacts& facts) {
  if (facts.renderer != "direct3d11") return false;
  void* const device =
      SDL_GetPointerProperty(SDL_GetRendererProperties(renderer), "SDL.renderer.d3d11.device", nullptr);
  const auto dxgi = direct3d11::query<IDXGIDevice>(static_cast<ID3D11Device*>(device));
  Ref<IDXGIAdapter> adapter;
  return dxgi && SUCCEEDED(dxgi->GetAdapter(adapter.put())) && adapter && read_dxgi_adapter(adapter.get(), facts);
}

}  // namespace zq::platform::render_probe::readers
