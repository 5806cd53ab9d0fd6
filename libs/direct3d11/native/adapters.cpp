/*
 * Finds the usable Vulkan devices once and presents them through the DXGI factory and adapter
 * interfaces. The first call of cards() makes the instance, examines each device, drops those that
 * lack a needed feature and sorts the rest. Factories and adapters hold no device data of their
 * own: an adapter refers to its entry in that list, so the list must stay unchanged and in place
 * for the life of the process.
 */
#include "adapters.h"

#include <algorithm>
#include <optional>
#include <span>

namespace direct3d11::native {
namespace {

// Never destroyed: that would unload the drivers, and what they keep for good would look like a leak.
VkInstance instance() {
  // Made once, at the first call. A failure is remembered as a null handle, which find_cards turns
  // into an empty list.
  static const VkInstance only = [] {
    const VkApplicationInfo application{.sType = VK_STRUCTURE_TYPE_APPLICATION_INFO, .apiVersion = VK_API_VERSION_1_3};
    const VkInstanceCreateInfo info{.sType = VK_STRUCTURE_TYPE_INSTANCE_CREATE_INFO, .pApplicationInfo = &application};
    VkInstance made = VK_NULL_HANDLE;
    return vkCreateInstance(&info, nullptr, &made) == VK_SUCCESS ? made : VK_NULL_HANDLE;
  }();
  return only;
}

// The first queue family that can both draw and compute, as a batch records all its commands for a
// single family. Empty when no family has both flags.
std::optional<std::uint32_t> drawing_queue(VkPhysicalDevice device) {
  std::uint32_t count = 0;
  vkGetPhysicalDeviceQueueFamilyProperties(device, &count, nullptr);
  std::vector<VkQueueFamilyProperties> families(count);
  vkGetPhysicalDeviceQueueFamilyProperties(device, &count, families.data());
  constexpr VkQueueFlags needed = VK_QUEUE_GRAPHICS_BIT | VK_QUEUE_COMPUTE_BIT;
  for (std::uint32_t family = 0; family < count; ++family)
    if ((families[family].queueFlags & needed) == needed) return family;
  return std::nullopt;
}

// Vulkan's device UUID stays the same from one process to the next, so its hash gives a repeatable
// identity. The low 32 bits of the hash go to the first field, the high 32 bits to the second.
LUID identity_of(VkPhysicalDevice device) {
  VkPhysicalDeviceIDProperties ids{.sType = VK_STRUCTURE_TYPE_PHYSICAL_DEVICE_ID_PROPERTIES};
  VkPhysicalDeviceProperties2 properties{.sType = VK_STRUCTURE_TYPE_PHYSICAL_DEVICE_PROPERTIES_2, .pNext = &ids};
  vkGetPhysicalDeviceProperties2(device, &properties);
  std::uint64_t hash = 0xcbf29ce484222325;  // FNV-1a
  for (const std::uint8_t byte : ids.deviceUUID) hash = (hash ^ byte) * 0x100000001b3;
  return {static_cast<DWORD>(hash), static_cast<LONG>(hash >> 32)};
}

DXGI_ADAPTER_DESC1 describe(const Card& card) {
  DXGI_ADAPTER_DESC1 description{};
  const char* name = card.properties.deviceName;
  // Stops one short of the array, so the zero from the initialization above remains as terminator.
  // The cast keeps bytes over 127 from turning negative on the way.
  for (std::size_t i = 0; i + 1 < std::size(description.Description) && name[i]; ++i)
    description.Description[i] = static_cast<unsigned char>(name[i]);
  description.VendorId = card.properties.vendorID;
  description.DeviceId = card.properties.deviceID;
  const bool own_memory = card.properties.deviceType == VK_PHYSICAL_DEVICE_TYPE_DISCRETE_GPU;
  for (const VkMemoryHeap& heap : std::span(card.memory.memoryHeaps, card.memory.memoryHeapCount)) {
    // A discrete card with an 8 GB local heap and a 16 GB host heap reports 8 dedicated and 16
    // shared. An integrated one with the same heaps reports 24 shared.
    const bool dedicated = own_memory && (heap.flags & VK_MEMORY_HEAP_DEVICE_LOCAL_BIT);
    (dedicated ? description.DedicatedVideoMemory : description.SharedSystemMemory) += heap.size;
  }
  description.AdapterLuid = identity_of(card.handle);
  description.Flags = card.is_processor() ? DXGI_ADAPTER_FLAG_SOFTWARE : 0;
  return description;
}

std::optional<Card> examine(VkPhysicalDevice device) {
  Card card{.handle = device};
  vkGetPhysicalDeviceProperties(device, &card.properties);
  if (card.properties.apiVersion < VK_API_VERSION_1_3) return std::nullopt;
  // Starts out as zeros: a driver that doesn't know this structure leaves nullDescriptor false,
  // and the device is turned down below.
  VkPhysicalDeviceRobustness2FeaturesEXT robustness{.sType =
                                                        VK_STRUCTURE_TYPE_PHYSICAL_DEVICE_ROBUSTNESS_2_FEATURES_EXT};
  VkPhysicalDeviceFeatures2 features{.sType = VK_STRUCTURE_TYPE_PHYSICAL_DEVICE_FEATURES_2, .pNext = &robustness};
  vkGetPhysicalDeviceFeatures2(device, &features);
  const auto family = drawing_queue(device);
  if (!family || !robustness.nullDescriptor || !features.features.shaderStorageImageWriteWithoutFormat)
    return std::nullopt;
  card.queue_family = *family;
  // On the processor it makes layered terrain four times as slow.
  card.anisotropy = features.features.samplerAnisotropy && !card.is_processor();
  vkGetPhysicalDeviceMemoryProperties(device, &card.memory);
  // Comes last, as it reads the properties and memory heaps filled in above.
  card.description = describe(card);
  return card;
}

std::vector<Card> find_cards() {
  std::uint32_t count = 0;
  if (!instance() || vkEnumeratePhysicalDevices(instance(), &count, nullptr) != VK_SUCCESS) return {};
  std::vector<VkPhysicalDevice> devices(count);
  // VK_INCOMPLETE is above VK_SUCCESS and passes: the devices written are still good, and count
  // then says how many there are.
  if (vkEnumeratePhysicalDevices(instance(), &count, devices.data()) < VK_SUCCESS) return {};
  std::vector<Card> found;
  for (VkPhysicalDevice device : std::span(devices).first(count))
    if (const auto card = examine(device)) found.push_back(*card);
  // Discrete cards first, then other graphics devices, then the processor. Being stable, the sort
  // leaves equals in the driver's order.
  std::ranges::stable_sort(found, {}, [](const Card& card) {
    return card.is_processor() ? 2 : card.properties.deviceType == VK_PHYSICAL_DEVICE_TYPE_DISCRETE_GPU ? 0 : 1;
  });
  return found;
}

class Factory final : public Object<IDXGIFactory, IDXGIObject> {
 public:
  HRESULT GetParent(REFIID, void** parent) override {
    *parent = nullptr;
    return E_NOINTERFACE;
  }
  HRESULT EnumAdapters(UINT index, IDXGIAdapter** adapter) override {
    *adapter = nullptr;
    // Callers count up from 0 until DXGI_ERROR_NOT_FOUND, so an index past the list must end in
    // just that code.
    return result_of([&] {
      if (index >= cards().size()) throw Failure{DXGI_ERROR_NOT_FOUND};
      *adapter = new Adapter(cards()[index]);
    });
  }
};

}  // namespace

const std::vector<Card>& cards() {
  // Filled once: a device that appears later isn't seen until the process starts again.
  static const auto* const all = new std::vector<Card>(find_cards());  // devices may outlive the statics
  return *all;
}

// Reports no outputs, even for index 0, so a loop over them ends at once.
HRESULT Adapter::EnumOutputs(UINT, IDXGIOutput** output) {
  *output = nullptr;
  return DXGI_ERROR_NOT_FOUND;
}

HRESULT Adapter::GetDesc(DXGI_ADAPTER_DESC* description) {
  *description = card.description;
  return S_OK;
}

HRESULT Adapter::GetDesc1(DXGI_ADAPTER_DESC1* description) {
  *description = card.description;
  return S_OK;
}

}  // namespace direct3d11::native

// Each call makes a new factory, also when it comes from Adapter::GetParent; they all share
// cards(). The reference in `made` goes at the return, so only the one from QueryInterface keeps
// the factory alive.
HRESULT CreateDXGIFactory(REFIID wanted, void** factory) {
  direct3d11::Ref<IDXGIFactory> made;
  *made.put() = new (std::nothrow) direct3d11::native::Factory;
  return made ? made->QueryInterface(wanted, factory) : E_OUTOFMEMORY;
}
