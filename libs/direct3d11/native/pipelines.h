// Programs, and the pipelines that join them with the fixed states of a draw.
#pragma once

#include <array>
#include <compare>
#include <span>
#include <vector>

#include "gpu.h"

namespace direct3d11::native {

inline constexpr std::uint32_t vertex_streams = 2;

struct InputLayoutPart {
  const std::uint64_t serial = new_serial();
  std::vector<VkVertexInputAttributeDescription> attributes;
};

struct Blending {
  bool enabled = false;
  VkBlendFactor source = VK_BLEND_FACTOR_ONE, destination = VK_BLEND_FACTOR_ZERO;
  VkBlendFactor source_alpha = VK_BLEND_FACTOR_ONE, destination_alpha = VK_BLEND_FACTOR_ZERO;
  std::uint8_t written = D3D11_COLOR_WRITE_ENABLE_ALL;
  auto operator<=>(const Blending&) const = default;
};

struct DepthTest {
  bool enabled = true, writes = true;
  VkCompareOp comparison = VK_COMPARE_OP_LESS;
  auto operator<=>(const DepthTest&) const = default;
};

// All that tells two pipelines of one vertex program apart.
struct PipelineKey {
  std::uint64_t pixel_program = 0, input_layout = 0;  // serials
  std::array<std::uint32_t, vertex_streams> strides{};
  Blending blending;
  DepthTest depth_test;
  VkFormat color_format = VK_FORMAT_UNDEFINED, depth_format = VK_FORMAT_UNDEFINED;
  VkSampleCountFlagBits samples = VK_SAMPLE_COUNT_1_BIT;
  auto operator<=>(const PipelineKey&) const = default;
};

struct Pipeline {
  Owned<VkPipelineLayout, vkDestroyPipelineLayout> layout;
  Owned<VkPipeline, vkDestroyPipeline> handle;
};

// The layout of set 0.
struct ConstantLayout : Part {
  explicit ConstantLayout(std::shared_ptr<Gpu> on);
  Owned<VkDescriptorSetLayout, vkDestroyDescriptorSetLayout> handle;
};

class ProgramPart : public Part {
 public:
  ProgramPart(std::shared_ptr<ConstantLayout> constants, VkShaderStageFlagBits stage,
              std::span<const std::uint32_t> code);

  // Made on first use, and kept as long as this program.
  const Pipeline& drawing_pipeline(const PipelineKey& key, const ProgramPart* pixel, const InputLayoutPart* input);
  const Pipeline& computing_pipeline();

  const std::uint64_t serial = new_serial();
  std::vector<VkDescriptorSetLayoutBinding> resources;  // only those that it reads or writes
  Owned<VkDescriptorSetLayout, vkDestroyDescriptorSetLayout> resource_layout;

 private:
  VkPipelineShaderStageCreateInfo stage_info() const;
  std::unique_ptr<Pipeline> pipeline_with_layout(const ProgramPart* pixel) const;

  std::shared_ptr<ConstantLayout> constants_;
  VkShaderStageFlagBits stage_;
  Owned<VkShaderModule, vkDestroyShaderModule> module_;
  std::mutex mutex_;
  std::map<PipelineKey, std::unique_ptr<Pipeline>> pipelines_;
};

}  // namespace direct3d11::native
