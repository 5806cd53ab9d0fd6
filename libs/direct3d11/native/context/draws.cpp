// Draws, dispatches and clears: what is bound becomes a pipeline and descriptor sets, only when it has changed.
#include <algorithm>
#include <cstring>

#include "context/context.h"

namespace direct3d11::native {
namespace {

// Describes an empty slot. For a null buffer Vulkan requires offset 0 and the whole size, and the
// device must have null descriptors enabled.
constexpr VkDescriptorBufferInfo no_buffer{VK_NULL_HANDLE, 0, VK_WHOLE_SIZE};

// Without a clear value the old contents are loaded, so a scope that was interrupted by a copy or
// dispatch can be resumed without losing what was drawn.
VkRenderingAttachmentInfo attachment(const ViewPart& view, const VkClearValue* clear) {
  return {.sType = VK_STRUCTURE_TYPE_RENDERING_ATTACHMENT_INFO,
          .imageView = view.handle,
          .imageLayout = VK_IMAGE_LAYOUT_GENERAL,
          .loadOp = clear ? VK_ATTACHMENT_LOAD_OP_CLEAR : VK_ATTACHMENT_LOAD_OP_LOAD,
          .storeOp = VK_ATTACHMENT_STORE_OP_STORE,
          .clearValue = clear ? *clear : VkClearValue{}};
}

// A template because Stage is a private type of Context, which a free function cannot name.
template <class Stage>
const std::shared_ptr<ViewPart>& view_at(const Stage& stage, std::uint32_t binding) {
  // Tested from the highest range down, so the order of the tests matters. Textures and structured
  // buffers share one array: slot 2 is reached both as first_texture_binding + 2 and as
  // first_structured_binding + 2.
  if (binding >= first_structured_binding) return stage.resources[binding - first_structured_binding];
  if (binding >= first_output_binding) return stage.outputs[binding - first_output_binding];
  return stage.resources[binding - first_texture_binding];
}

}  // namespace

void Context::Draw(UINT count, UINT first) {
  record([&](Batch& batch) {
    if (prepare_draw()) vkCmdDraw(batch.commands, count, 1, first, 0);
  });
}

void Context::DrawIndexed(UINT count, UINT first, INT base_vertex) {
  DrawIndexedInstanced(count, 1, first, base_vertex, 0);
}

void Context::DrawIndexedInstanced(UINT count, UINT instances, UINT first, INT base_vertex, UINT first_instance) {
  record([&](Batch& batch) {
    const Stream& indices = bound_.indices;
    // The last index read must lie within the buffer: first 6 and count 30 at 4 bytes need 144
    // bytes after the offset. Widening first to 64 bits before the addition keeps a large sum from
    // wrapping round and passing.
    expect_argument(indices.buffer &&
                    indices.offset + (VkDeviceSize{first} + count) * indices.stride <= indices.buffer->size);
    if (prepare_draw()) vkCmdDrawIndexed(batch.commands, count, instances, first, base_vertex, first_instance);
  });
}

void Context::Dispatch(UINT x, UINT y, UINT z) {
  Stage& stage = bound_.compute;
  // Without a program nothing is recorded, and no batch is opened.
  if (!stage.program) return;
  record([&](Batch& batch) {
    // Vulkan forbids dispatches inside a rendering scope. The next draw opens a new one that loads
    // the targets.
    end_rendering();
    batch.keep(stage.program);
    // Overwrites what the last draw left here, so the next draw sees another program and binds its
    // own pipeline again. It must precede the bind calls, which read the layout from it.
    told_.pipeline = &stage.program->computing_pipeline();
    told_.program = stage.program.get();
    // Forces the resource set to be bound for this pipeline. An equal set already written in this
    // batch is found again rather than rewritten.
    stage.changed = true;
    vkCmdBindPipeline(batch.commands, VK_PIPELINE_BIND_POINT_COMPUTE, told_.pipeline->handle);
    bind_constants(VK_PIPELINE_BIND_POINT_COMPUTE, stage, nullptr);
    bind_resources(VK_PIPELINE_BIND_POINT_COMPUTE, first_stage_set, stage);
    vkCmdDispatch(batch.commands, x, y, z);
    // Makes what the shader wrote visible to the commands that follow.
    batch.barrier();
  });
}

void Context::ClearRenderTargetView(ID3D11RenderTargetView* view, const FLOAT* color) {
  record([&](Batch&) {
    expect_argument(view && color);
    const VkClearValue value{.color = {.float32 = {color[0], color[1], color[2], color[3]}}};
    // The clear is done by the load operation of a scope without draws. It ends at once, and a
    // following draw begins its own with the bound targets.
    begin_rendering(View<ID3D11RenderTargetView>::of(view), nullptr, &value);
    end_rendering();
  });
}

void Context::ClearDepthStencilView(ID3D11DepthStencilView* view, UINT flags, FLOAT depth, UINT8) {
  // Only depth is cleared; a request for stencil alone records nothing.
  if (!(flags & D3D11_CLEAR_DEPTH)) return;
  record([&](Batch&) {
    expect_argument(view);
    const VkClearValue value{.depthStencil = {depth, 0}};
    begin_rendering(nullptr, View<ID3D11DepthStencilView>::of(view), &value);
    end_rendering();
  });
}

void Context::begin_rendering(const std::shared_ptr<ViewPart>& color, const std::shared_ptr<ViewPart>& depth,
                              const VkClearValue* clear) {
  end_rendering();
  // Starts at the largest size and shrinks to the smallest attachment: a 1920 by 1080 color target
  // with a 1024 by 1024 depth target gives 1024 by 1024. Callers attach at least one view, or the
  // area would stay unbounded.
  VkRect2D area{{0, 0}, {~0u, ~0u}};
  const auto attach = [&](const std::shared_ptr<ViewPart>& view) {
    if (!view) return VkRenderingAttachmentInfo{};
    batch_->keep(view);
    // Takes the size of the mip level that the view shows, not of the whole image.
    const VkExtent3D extent = view->image->extent(view->range.baseMipLevel);
    area.extent = {std::min(area.extent.width, extent.width), std::min(area.extent.height, extent.height)};
    return attachment(*view, clear);
  };
  // Both views must be attached before info is filled, since each call may shrink the area it
  // reads.
  const VkRenderingAttachmentInfo color_attachment = attach(color), depth_attachment = attach(depth);
  const VkRenderingInfo info{.sType = VK_STRUCTURE_TYPE_RENDERING_INFO,
                             .renderArea = area,
                             .layerCount = 1,
                             .colorAttachmentCount = color ? 1u : 0u,
                             .pColorAttachments = &color_attachment,
                             .pDepthAttachment = depth ? &depth_attachment : nullptr};
  vkCmdBeginRendering(batch_->commands, &info);
  // Keeps draws within the render area, and is set again with each scope because the area may
  // differ.
  vkCmdSetScissor(batch_->commands, 0, 1, &area);
  told_.rendering = true;
  told_.program = nullptr;  // a new scope is told its pipeline again
}

void Context::end_rendering() {
  // The flag is tested before batch_ is touched, which lets setters call this when no batch is
  // open.
  if (!std::exchange(told_.rendering, false)) return;
  vkCmdEndRendering(batch_->commands);
  batch_->barrier();
}

// False when nothing could be seen of the draw.
bool Context::prepare_draw() {
  const D3D11_VIEWPORT& view = bound_.viewport;
  // A missing pixel program does not stop the draw, since depth can still be written. Returning
  // here comes before begin_rendering, so a skipped draw opens no scope.
  if (!bound_.vertex.program || (!bound_.color && !bound_.depth) || view.Width <= 0 || view.Height <= 0) return false;
  if (!told_.rendering) begin_rendering(bound_.color, bound_.depth, nullptr);
  // The flip starts at the bottom edge with a negative height: a 800 by 600 viewport at the origin
  // becomes y 600 and height -600.
  if (!std::exchange(told_.viewport, true)) {
    // Upside down, so that y points up in clip space as it does in Direct3D.
    const VkViewport viewport{view.TopLeftX, view.TopLeftY + view.Height, view.Width, -view.Height, view.MinDepth,
                              view.MaxDepth};
    vkCmdSetViewport(batch_->commands, 0, 1, &viewport);
  }
  // Comes first of the bindings: it sets the pipeline whose layout the others use, and marks both
  // stages changed when the pipeline is a new one.
  bind_drawing_pipeline();
  bind_streams();
  bind_constants(VK_PIPELINE_BIND_POINT_GRAPHICS, bound_.vertex, &bound_.pixel);
  bind_resources(VK_PIPELINE_BIND_POINT_GRAPHICS, first_stage_set, bound_.vertex);
  bind_resources(VK_PIPELINE_BIND_POINT_GRAPHICS, pixel_stage_set, bound_.pixel);
  return true;
}

void Context::bind_drawing_pipeline() {
  const auto &vertex = bound_.vertex.program, &pixel = bound_.pixel.program;
  // Collects the state that a drawing pipeline is built from. A serial of 0 stands for no pixel
  // program or no input layout.
  PipelineKey key{.pixel_program = pixel ? pixel->serial : 0,
                  .blending = bound_.blending,
                  .depth_test = bound_.depth_test,
                  .color_format = bound_.color ? bound_.color->image->format : VK_FORMAT_UNDEFINED,
                  .depth_format = bound_.depth ? bound_.depth->image->format : VK_FORMAT_UNDEFINED,
                  .samples = (bound_.color ? bound_.color : bound_.depth)->image->samples};
  if (bound_.input_layout) {
    key.input_layout = bound_.input_layout->serial;
    for (const auto& attribute : bound_.input_layout->attributes) {
      // An attribute without a buffer fails the call. Strides enter the key just for the slots
      // that the layout reads, so one left in an unused slot does not lead to another pipeline.
      expect_argument(bound_.vertices[attribute.binding].buffer != nullptr);
      key.strides[attribute.binding] = bound_.vertices[attribute.binding].stride;
    }
  }
  // The vertex program is compared apart from the key, because pipelines are looked up in the
  // program itself.
  if (told_.program == vertex.get() && told_.key == key) return;
  batch_->keep(vertex);
  if (pixel) batch_->keep(pixel);
  told_.pipeline = &vertex->drawing_pipeline(key, pixel.get(), bound_.input_layout.get());
  told_.program = vertex.get();
  told_.key = key;
  vkCmdBindPipeline(batch_->commands, VK_PIPELINE_BIND_POINT_GRAPHICS, told_.pipeline->handle);
  // Other programs may read other resources through other layouts, so both sets have to be chosen
  // again.
  bound_.vertex.changed = bound_.pixel.changed = true;
}

void Context::bind_streams() {
  for (std::uint32_t slot = 0; slot < vertex_streams; ++slot) {
    Stream& stream = bound_.vertices[slot];
    // An empty slot is skipped before its flag is cleared, so the flag stays up until a buffer is
    // there to bind.
    if (!stream.buffer || !std::exchange(stream.changed, false)) continue;
    batch_->keep(stream.buffer);
    const VkBuffer buffer = stream.buffer->handle;
    const VkDeviceSize offset = stream.offset;
    vkCmdBindVertexBuffers(batch_->commands, slot, 1, &buffer, &offset);
  }
  Stream& indices = bound_.indices;
  // Returns from the whole method, so the index buffer has to stay the last step.
  if (!indices.buffer || !std::exchange(indices.changed, false)) return;
  batch_->keep(indices.buffer);
  vkCmdBindIndexBuffer(batch_->commands, indices.buffer->handle, indices.offset, VK_INDEX_TYPE_UINT32);
}

Slice Context::write_constants(const std::shared_ptr<Constants>& constants, const void* data) {
  // Takes new room for every write instead of overwriting, because draws already recorded in this
  // batch still read the old place when they run.
  const Slice slice = batch_->upload_room(constants->bytes.size());
  std::memcpy(slice.bytes, data, constants->bytes.size());
  // Points the existing entry at the new place. Of two updates with a draw between them, that draw
  // keeps the first slice and later ones get the second.
  for (auto& [written, place] : told_.constants)
    if (written == constants) return place = slice;
  return told_.constants.emplace_back(constants, slice).second;
}

Slice Context::constants_in_batch(const std::shared_ptr<Constants>& constants) {
  // The first use in a batch copies in the buffer's shared bytes; later uses take the latest
  // place, including one written by UpdateSubresource.
  for (const auto& [written, place] : told_.constants)
    if (written == constants) return place;
  return write_constants(constants, constants->bytes.data());
}

// New contents are only a new offset, as long as they lie in the same upload buffer.
void Context::bind_constants(VkPipelineBindPoint point, const Stage& first, const Stage* second) {
  std::array<std::uint32_t, 2 * constant_slots> offsets{};
  bool moved = !told_.constant_set;
  for (std::uint32_t slot = 0; slot < offsets.size(); ++slot) {
    const Stage* stage = slot < constant_slots ? &first : second;
    VkDescriptorBufferInfo range = no_buffer;
    if (stage && stage->constants[slot % constant_slots]) {
      const auto& constants = stage->constants[slot % constant_slots];
      const Slice slice = constants_in_batch(constants);
      // The range starts at 0 and the slice's position goes into offsets, so moving within the
      // same upload buffer leaves the set valid.
      range = {slice.buffer, 0, constants->bytes.size()};
      offsets[slot] = slice.offset;
    }
    VkDescriptorBufferInfo& told = told_.constant_ranges[slot];
    moved |= told.buffer != range.buffer || told.range != range.range;
    told = range;
  }
  if (moved) {
    // Cleared before asking for a new set: the ranges above are already updated, so if the request
    // fails, the old set would wrongly seem to match them next time.
    told_.constant_set = VK_NULL_HANDLE;
    told_.constant_set = batch_->descriptor_set(device_.constant_layout->handle);
    std::array<VkWriteDescriptorSet, 2 * constant_slots> writes;
    for (std::uint32_t slot = 0; slot < writes.size(); ++slot)
      writes[slot] = {.sType = VK_STRUCTURE_TYPE_WRITE_DESCRIPTOR_SET,
                      .dstSet = told_.constant_set,
                      .dstBinding = slot,
                      .descriptorCount = 1,
                      .descriptorType = VK_DESCRIPTOR_TYPE_UNIFORM_BUFFER_DYNAMIC,
                      .pBufferInfo = &told_.constant_ranges[slot]};
    vkUpdateDescriptorSets(device_.gpu->device, writes.size(), writes.data(), 0, nullptr);
  }
  // Recorded on every draw and dispatch, since dynamic offsets can only be given by binding. There
  // must be one for each slot, empty ones included.
  vkCmdBindDescriptorSets(batch_->commands, point, told_.pipeline->layout, constant_set, 1, &told_.constant_set,
                          offsets.size(), offsets.data());
}

void Context::bind_resources(VkPipelineBindPoint point, std::uint32_t set, Stage& stage) {
  if (!stage.changed || !stage.program || stage.program->resources.empty()) return;
  // The batch keeps all that its sets name, so within it an address stands for one object.
  set_key_.assign(1, stage.program.get());
  for (const VkDescriptorSetLayoutBinding& resource : stage.program->resources) {
    if (resource.descriptorType == VK_DESCRIPTOR_TYPE_SAMPLER) {
      set_key_.push_back(stage.samplers[resource.binding - first_sampler_binding].get());
    } else {
      set_key_.push_back(view_at(stage, resource.binding).get());
    }
  }
  // A new key starts with a null handle. If writing the set fails, that null stays and the next
  // attempt writes it again.
  VkDescriptorSet& written = told_.resource_sets[set_key_];
  if (!written) written = write_resource_set(stage);
  vkCmdBindDescriptorSets(batch_->commands, point, told_.pipeline->layout, set, 1, &written, 0, nullptr);
  // Lowered only after the set is bound, so a failure on the way leaves the stage marked.
  stage.changed = false;
}

VkDescriptorSet Context::write_resource_set(const Stage& stage) {
  // Resource slots count twice, as each can be read both as a texture and as a structured buffer.
  constexpr std::size_t most = 2 * resource_slots + sampler_slots + output_slots;
  const VkDescriptorSet set = batch_->descriptor_set(stage.program->resource_layout);
  std::array<VkDescriptorImageInfo, most> images;
  std::array<VkWriteDescriptorSet, most> writes;
  std::uint32_t count = 0;
  for (const VkDescriptorSetLayoutBinding& resource : stage.program->resources) {
    // The writes hold pointers into images, so the array must keep its place until
    // vkUpdateDescriptorSets has read it. Both info pointers are always set; Vulkan reads the one
    // that fits the descriptor type.
    VkDescriptorImageInfo& image = images[count] = {.imageLayout = VK_IMAGE_LAYOUT_GENERAL};
    VkWriteDescriptorSet& write = writes[count++] = {.sType = VK_STRUCTURE_TYPE_WRITE_DESCRIPTOR_SET,
                                                     .dstSet = set,
                                                     .dstBinding = resource.binding,
                                                     .descriptorCount = 1,
                                                     .descriptorType = resource.descriptorType,
                                                     .pImageInfo = &image,
                                                     .pBufferInfo = &no_buffer};
    if (resource.descriptorType == VK_DESCRIPTOR_TYPE_SAMPLER) {
      const auto& chosen = stage.samplers[resource.binding - first_sampler_binding];
      // Null descriptors do not extend to samplers, so an empty slot gets the device's plain
      // sampler.
      const auto& sampler = chosen ? chosen : device_.plain_sampler;
      batch_->keep(sampler);
      image.sampler = sampler->handle;
    } else if (const auto& view = view_at(stage, resource.binding)) {
      // With no view bound, this is skipped and the write keeps its null image and no_buffer,
      // which makes a null descriptor.
      batch_->keep(view);
      image.imageView = view->handle;
      write.pBufferInfo = &view->records;
    }
  }
  vkUpdateDescriptorSets(device_.gpu->device, count, writes.data(), 0, nullptr);
  return set;
}

}  // namespace direct3d11::native
