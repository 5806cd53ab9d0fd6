/*
 * Opens the Vulkan device with a single queue and the features the layer relies on, and sets up
 * the memory blocks on it. The destructor undoes this in reverse. Serial numbers for the whole
 * process are counted here too.
 */
#include "gpu.h"

namespace direct3d11::native {

Gpu::Gpu(const Card& of) : card(of) {
  // The feature structs are declared last to first, so that each can point to the one before:
  // Vulkan 1.2, then 1.3, then robustness. nullDescriptor lets a binding be left empty.
  VkPhysicalDeviceRobustness2FeaturesEXT robustness{
      .sType = VK_STRUCTURE_TYPE_PHYSICAL_DEVICE_ROBUSTNESS_2_FEATURES_EXT, .nullDescriptor = VK_TRUE};
  VkPhysicalDeviceVulkan13Features version_3{.sType = VK_STRUCTURE_TYPE_PHYSICAL_DEVICE_VULKAN_1_3_FEATURES,
                                             .pNext = &robustness,
                                             .dynamicRendering = VK_TRUE};
  VkPhysicalDeviceVulkan12Features version_2{.sType = VK_STRUCTURE_TYPE_PHYSICAL_DEVICE_VULKAN_1_2_FEATURES,
                                             .pNext = &version_3,
                                             .timelineSemaphore = VK_TRUE};
  // Anisotropy follows the card, since asking for a missing feature makes vkCreateDevice fail. The
  // other features are required.
  const VkPhysicalDeviceFeatures features{.samplerAnisotropy = card.anisotropy,
                                          .shaderStorageImageWriteWithoutFormat = VK_TRUE};
  const float priority = 1;
  const VkDeviceQueueCreateInfo queue{.sType = VK_STRUCTURE_TYPE_DEVICE_QUEUE_CREATE_INFO,
                                      .queueFamilyIndex = card.queue_family,
                                      .queueCount = 1,
                                      .pQueuePriorities = &priority};
  const char* const extension = VK_EXT_ROBUSTNESS_2_EXTENSION_NAME;
  const VkDeviceCreateInfo info{.sType = VK_STRUCTURE_TYPE_DEVICE_CREATE_INFO,
                                .pNext = &version_2,
                                .queueCreateInfoCount = 1,
                                .pQueueCreateInfos = &queue,
                                .enabledExtensionCount = 1,
                                .ppEnabledExtensionNames = &extension,
                                .pEnabledFeatures = &features};
  check(vkCreateDevice(card.handle, &info, nullptr, &device));
  memory = std::make_unique<MemoryBlocks>(device, card);
}

Gpu::~Gpu() {
  // Members would be destroyed only after this body, when the device that the blocks must be freed
  // on is gone.
  memory.reset();
  vkDestroyDevice(device, nullptr);
}

std::uint64_t new_serial() {
  static std::atomic<std::uint64_t> last{0};
  // Counts up before returning, so the first serial is 1. The atomic step gives threads different
  // numbers.
  return ++last;
}

}  // namespace direct3d11::native
