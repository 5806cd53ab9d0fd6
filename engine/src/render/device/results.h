// What the renderer makes of Direct3D's answers.
#pragma once

#include <cstdint>
#include <stdexcept>
#include <string>

#include "direct3d11.h"

namespace kry::render::d3d11 {

using direct3d11::Ref;

inline void require(HRESULT result, const char* step) {
  if (SUCCEEDED(result)) return;
  throw std::runtime_error(std::string(step) + " (HRESULT " + std::to_string(static_cast<std::uint32_t>(result)) + ")");
}

// COM promises one fixed address per object only for its IUnknown, so both sides are queried for
// that before they are compared. A null on either side gives false, even against another null.
inline bool same_object(IUnknown* a, IUnknown* b) {
  return a && b && direct3d11::query<IUnknown>(a).get() == direct3d11::query<IUnknown>(b).get();
}

// The owner's reference from GetDevice is held by `owner` and ends with this call.
inline bool belongs_to(ID3D11DeviceChild* child, ID3D11Device* device) {
  Ref<ID3D11Device> owner;
  child->GetDevice(owner.put());
  return same_object(owner.get(), device);
}

}  // namespace kry::render::d3d11
