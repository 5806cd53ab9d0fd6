/*
 * Turns SPIR-V programs and draw states into Vulkan pipelines, and keeps each one with the program
 * that made it. A program's constructor walks its code for the resources it touches and builds its
 * own descriptor set layout from them. A request for a pipeline is looked up by key under the
 * program's lock; on a miss the set layouts are joined in a fixed order and the pipeline is built
 * on that. Constants are set 0, this program's resources set 1, a pixel program's set 2.
 */
#include "pipelines.h"

#include <algorithm>
#include <set>

#include "bindings.h"
#include "spirv.h"

namespace direct3d11::native {
namespace {

VkDescriptorType descriptor_type(std::uint32_t binding) {
  if (binding >= first_structured_binding) return VK_DESCRIPTOR_TYPE_STORAGE_BUFFER;
  if (binding >= first_output_binding) return VK_DESCRIPTOR_TYPE_STORAGE_IMAGE;
  return binding >= first_sampler_binding ? VK_DESCRIPTOR_TYPE_SAMPLER : VK_DESCRIPTOR_TYPE_SAMPLED_IMAGE;
}

// One text declares the resources of all its programs; each uses a few.
std::vector<VkDescriptorSetLayoutBinding> used_resources(spirv::Words code, VkShaderStageFlags stage) {
  // Variable ids mapped to binding numbers. One pass is enough, because SPIR-V puts decorations
  // before function bodies: an id's binding is known by the time code uses it.
  std::map<std::uint32_t, std::uint32_t> bindings;
  // Holds each binding once, even when two variables share a number; a set layout may not list one
  // twice.
  std::set<std::uint32_t> used;
  spirv::for_each_instruction(code, [&](std::uint32_t op, spirv::Words w) {
    // Four words is the least that a binding decoration, a load or a call takes, so w[3] and
    // subspan(4) below stay in range.
    if (w.size() < 4) return;
    // w[0] is the opcode word, so w[1] is the decorated id and w[3] its binding. Bindings below
    // the first texture's are not collected.
    if (op == spirv::op_decorate && w[2] == spirv::binding && w[3] >= first_texture_binding) bindings[w[1]] = w[3];
    const bool reads = op == spirv::op_load || op == spirv::op_access_chain || op == spirv::op_array_length;
    // A variable counts as used when it is the pointer of a load, access chain or array length, at
    // w[3], or an argument of a call, from w[4] on. For other instructions `reads` is false and
    // the span is empty.
    for (const std::uint32_t id : op == spirv::op_function_call ? w.subspan(4) : w.subspan(3, reads))
      if (const auto found = bindings.find(id); found != bindings.end()) used.insert(found->second);
  });
  std::vector<VkDescriptorSetLayoutBinding> resources;
  for (const std::uint32_t binding : used) {
    expect_argument(binding < first_structured_binding + resource_slots);
    resources.push_back({binding, descriptor_type(binding), 1, stage});
  }
  return resources;
}

// The result points into `bindings`, which must outlive its use. A program without resources gets
// an empty layout, which keeps the set numbers in place.
VkDescriptorSetLayoutCreateInfo set_layout_info(std::span<const VkDescriptorSetLayoutBinding> bindings) {
  return {.sType = VK_STRUCTURE_TYPE_DESCRIPTOR_SET_LAYOUT_CREATE_INFO,
          .bindingCount = static_cast<std::uint32_t>(bindings.size()),
          .pBindings = bindings.data()};
}

// Gives Vulkan's many-at-once call the shape of its other create functions, one info in and one
// handle out, so `create` can take it like those.
VkResult create_drawing(VkDevice device, const VkGraphicsPipelineCreateInfo* info, const void*, VkPipeline* made) {
  return vkCreateGraphicsPipelines(device, VK_NULL_HANDLE, 1, info, nullptr, made);
}

VkResult create_computing(VkDevice device, const VkComputePipelineCreateInfo* info, const void*, VkPipeline* made) {
  return vkCreateComputePipelines(device, VK_NULL_HANDLE, 1, info, nullptr, made);
}

void create_drawing_pipeline(const Gpu& gpu, const PipelineKey& key,
                             std::span<const VkPipelineShaderStageCreateInfo> stages,
                             std::span<const VkVertexInputAttributeDescription> attributes, Pipeline& pipeline) {
  // Only streams that an attribute reads are declared. With attributes on stream 1 alone, the list
  // holds just stream 1 with strides[1]; without an input layout it is empty.
  std::vector<VkVertexInputBindingDescription> streams;
  for (std::uint32_t stream = 0; stream < vertex_streams; ++stream)
    if (std::ranges::count(attributes, stream, &VkVertexInputAttributeDescription::binding))
      streams.push_back({stream, key.strides[stream], VK_VERTEX_INPUT_RATE_VERTEX});
  const VkPipelineVertexInputStateCreateInfo input{
      .sType = VK_STRUCTURE_TYPE_PIPELINE_VERTEX_INPUT_STATE_CREATE_INFO,
      .vertexBindingDescriptionCount = static_cast<std::uint32_t>(streams.size()),
      .pVertexBindingDescriptions = streams.data(),
      .vertexAttributeDescriptionCount = static_cast<std::uint32_t>(attributes.size()),
      .pVertexAttributeDescriptions = attributes.data()};
  const VkPipelineInputAssemblyStateCreateInfo assembly{
      .sType = VK_STRUCTURE_TYPE_PIPELINE_INPUT_ASSEMBLY_STATE_CREATE_INFO,
      .topology = VK_PRIMITIVE_TOPOLOGY_TRIANGLE_LIST};
  const VkPipelineViewportStateCreateInfo viewport{
      .sType = VK_STRUCTURE_TYPE_PIPELINE_VIEWPORT_STATE_CREATE_INFO, .viewportCount = 1, .scissorCount = 1};
  const VkPipelineRasterizationStateCreateInfo raster{
      .sType = VK_STRUCTURE_TYPE_PIPELINE_RASTERIZATION_STATE_CREATE_INFO, .lineWidth = 1};
  const VkPipelineMultisampleStateCreateInfo samples{.sType = VK_STRUCTURE_TYPE_PIPELINE_MULTISAMPLE_STATE_CREATE_INFO,
                                                     .rasterizationSamples = key.samples};
  const VkPipelineDepthStencilStateCreateInfo depth{.sType = VK_STRUCTURE_TYPE_PIPELINE_DEPTH_STENCIL_STATE_CREATE_INFO,
                                                    .depthTestEnable = key.depth_test.enabled,
                                                    .depthWriteEnable = key.depth_test.writes,
                                                    .depthCompareOp = key.depth_test.comparison};
  const Blending& blending = key.blending;
  // The write mask goes over unconverted, because red, green, blue and alpha are 1, 2, 4 and 8 in
  // both interfaces.
  const VkPipelineColorBlendAttachmentState color{blending.enabled, blending.source,       blending.destination,
                                                  VK_BLEND_OP_ADD,  blending.source_alpha, blending.destination_alpha,
                                                  VK_BLEND_OP_ADD,  blending.written};
  // One or zero: a key without a color format makes a pipeline with no color attachment.
  const std::uint32_t colors = key.color_format != VK_FORMAT_UNDEFINED;
  const VkPipelineColorBlendStateCreateInfo blend{.sType = VK_STRUCTURE_TYPE_PIPELINE_COLOR_BLEND_STATE_CREATE_INFO,
                                                  .attachmentCount = colors,
                                                  .pAttachments = &color};
  // Viewport and scissor are set while recording, so they are not in the key and changing them
  // needs no new pipeline.
  const VkDynamicState changing[] = {VK_DYNAMIC_STATE_VIEWPORT, VK_DYNAMIC_STATE_SCISSOR};
  const VkPipelineDynamicStateCreateInfo dynamic{.sType = VK_STRUCTURE_TYPE_PIPELINE_DYNAMIC_STATE_CREATE_INFO,
                                                 .dynamicStateCount = std::size(changing),
                                                 .pDynamicStates = changing};
  // Attachment formats take the place of a render pass, so a pipeline fits only targets whose
  // formats and sample count match its key.
  const VkPipelineRenderingCreateInfo targets{.sType = VK_STRUCTURE_TYPE_PIPELINE_RENDERING_CREATE_INFO,
                                              .colorAttachmentCount = colors,
                                              .pColorAttachmentFormats = &key.color_format,
                                              .depthAttachmentFormat = key.depth_format};
  pipeline.handle.create(gpu, create_drawing,
                         VkGraphicsPipelineCreateInfo{.sType = VK_STRUCTURE_TYPE_GRAPHICS_PIPELINE_CREATE_INFO,
                                                      .pNext = &targets,
                                                      .stageCount = static_cast<std::uint32_t>(stages.size()),
                                                      .pStages = stages.data(),
                                                      .pVertexInputState = &input,
                                                      .pInputAssemblyState = &assembly,
                                                      .pViewportState = &viewport,
                                                      .pRasterizationState = &raster,
                                                      .pMultisampleState = &samples,
                                                      .pDepthStencilState = &depth,
                                                      .pColorBlendState = &blend,
                                                      .pDynamicState = &dynamic,
                                                      .layout = pipeline.layout});
}

}  // namespace

// Vertex and compute programs share the first half of the bindings, since no pipeline holds both;
// pixel programs have the second half. Pixel slot 3 is thus binding constant_slots + 3.
ConstantLayout::ConstantLayout(std::shared_ptr<Gpu> on) : Part(std::move(on)) {
  std::array<VkDescriptorSetLayoutBinding, 2 * constant_slots> bindings;
  for (std::uint32_t slot = 0; slot < constant_slots; ++slot) {
    constexpr auto type = VK_DESCRIPTOR_TYPE_UNIFORM_BUFFER_DYNAMIC;
    bindings[slot] = {slot, type, 1, VK_SHADER_STAGE_VERTEX_BIT | VK_SHADER_STAGE_COMPUTE_BIT};
    bindings[constant_slots + slot] = {constant_slots + slot, type, 1, VK_SHADER_STAGE_FRAGMENT_BIT};
  }
  handle.create(*gpu, vkCreateDescriptorSetLayout, set_layout_info(bindings));
}

ProgramPart::ProgramPart(std::shared_ptr<ConstantLayout> constants, VkShaderStageFlagBits stage,
                         std::span<const std::uint32_t> code)
    : Part(constants->gpu), constants_(std::move(constants)), stage_(stage) {
  expect_argument(code.size() > spirv::header_words && code[0] == spirv::magic);
  resources = used_resources(code, stage);
  resource_layout.create(*gpu, vkCreateDescriptorSetLayout, set_layout_info(resources));
  module_.create(
      *gpu, vkCreateShaderModule,
      VkShaderModuleCreateInfo{
          .sType = VK_STRUCTURE_TYPE_SHADER_MODULE_CREATE_INFO, .codeSize = code.size_bytes(), .pCode = code.data()});
}

VkPipelineShaderStageCreateInfo ProgramPart::stage_info() const {
  return {.sType = VK_STRUCTURE_TYPE_PIPELINE_SHADER_STAGE_CREATE_INFO,
          .stage = stage_,
          .module = module_,
          .pName = "main"};
}

std::unique_ptr<Pipeline> ProgramPart::pipeline_with_layout(const ProgramPart* pixel) const {
  std::vector<VkDescriptorSetLayout> sets{constants_->handle, resource_layout};
  if (pixel) sets.push_back(pixel->resource_layout);
  auto pipeline = std::make_unique<Pipeline>();
  pipeline->layout.create(*gpu, vkCreatePipelineLayout,
                          VkPipelineLayoutCreateInfo{.sType = VK_STRUCTURE_TYPE_PIPELINE_LAYOUT_CREATE_INFO,
                                                     .setLayoutCount = static_cast<std::uint32_t>(sets.size()),
                                                     .pSetLayouts = sets.data()});
  return pipeline;
}

// The key alone decides what is found; `pixel` and `input` are read only on a miss. They must
// therefore be the objects whose serials are in the key, with null for an absent one.
const Pipeline& ProgramPart::drawing_pipeline(const PipelineKey& key, const ProgramPart* pixel,
                                              const InputLayoutPart* input) {
  // Held while the pipeline is built, so a second thread that wants the same key waits and then
  // finds it.
  const std::lock_guard lock(mutex_);
  // A miss inserts an empty slot, filled only once the pipeline is complete. If building throws,
  // the slot stays null and the next call tries again. Returned references stay valid while the
  // map grows.
  std::unique_ptr<Pipeline>& kept = pipelines_[key];
  if (kept) return *kept;
  auto pipeline = pipeline_with_layout(pixel);
  std::vector stages{stage_info()};
  if (pixel) stages.push_back(pixel->stage_info());
  std::span<const VkVertexInputAttributeDescription> attributes;
  if (input) attributes = input->attributes;
  create_drawing_pipeline(*gpu, key, stages, attributes, *pipeline);
  return *(kept = std::move(pipeline));
}

const Pipeline& ProgramPart::computing_pipeline() {
  const std::lock_guard lock(mutex_);
  // A dispatch has none of the states in the key, so the default key serves as the one slot. Slot
  // and lock work as in drawing_pipeline.
  std::unique_ptr<Pipeline>& kept = pipelines_[{}];
  if (kept) return *kept;
  auto pipeline = pipeline_with_layout(nullptr);
  pipeline->handle.create(
      *gpu, create_computing,
      VkComputePipelineCreateInfo{
          .sType = VK_STRUCTURE_TYPE_COMPUTE_PIPELINE_CREATE_INFO, .stage = stage_info(), .layout = pipeline->layout});
  return *(kept = std::move(pipeline));
}

}  // namespace direct3d11::native
