// Adapters: the Vulkan devices of this machine that can do what the layer needs.
#pragma once

#include <vulkan/vulkan.h>

#include <vector>

#include "object.h"

namespace direct3d11::native {

struct Card {
  VkPhysicalDevice handle = VK_NULL_HANDLE;
  VkPhysicalDeviceProperties properties{};
  VkPhysicalDeviceMemoryProperties memory{};
  bool anisotropy = false;
  std::uint32_t queue_family = 0;
  DXGI_ADAPTER_DESC1 description{};

  bool is_processor() const { return properties.deviceType == VK_PHYSICAL_DEVICE_TYPE_CPU; }
};

// The best first, the processor last. The first call loads the drivers.
const std::vector<Card>& cards();

class Adapter final : public Object<IDXGIAdapter1, IDXGIAdapter, IDXGIObject> {
 public:
  explicit Adapter(const Card& of) : card(of) {}
  HRESULT GetParent(REFIID wanted, void** parent) override { return CreateDXGIFactory(wanted, parent); }
  HRESULT EnumOutputs(UINT, IDXGIOutput** output) override;
  HRESULT GetDesc(DXGI_ADAPTER_DESC* description) override;
  HRESULT GetDesc1(DXGI_ADAPTER_DESC1* description) override;

  const Card& card;
};

}  // namespace direct3d11::native
