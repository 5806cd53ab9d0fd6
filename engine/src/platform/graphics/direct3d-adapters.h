// What DXGI tells about an adapter.
#pragma once

#include <span>
#include <string>

#include "direct3d11.h"
#include "platform/graphics/render-probe.h"

namespace zq::platform::render_probe::readers {

// Up to the first zero, if there is one. Half a surrogate pair becomes the replacement character.
std::string utf8_from_wide(std::span<const WCHAR> text);

bool read_dxgi_adapter(IDXGIAdapter* adapter, AdapterFacts& facts);

}  // namespace zq::platform::render_probe::readers
