// A context: remembers what is bound, and turns it into Vulkan commands when something is drawn.
#pragma once

#include "bindings.h"
#include "device.h"

namespace direct3d11::native {

// Bindings outlive a batch while the knowledge of what was recorded does not, hence the split into
// Bound and Told. Anything added to Told must be right when reset to its defaults, because
// close_batch does that for each new batch.
class Context final : public Object<ID3D11DeviceContext, ID3D11DeviceChild> {
 public:
  Context(Device& device, D3D11_DEVICE_CONTEXT_TYPE type);
  ~Context() override;

  // context.cpp: its life, and what is bound.
  ULONG AddRef() override;
  ULONG Release() override;
  void GetDevice(ID3D11Device**) override;
  D3D11_DEVICE_CONTEXT_TYPE GetType() override { return type_; }
  void VSSetShader(ID3D11VertexShader*, ID3D11ClassInstance* const*, UINT) override;
  void PSSetShader(ID3D11PixelShader*, ID3D11ClassInstance* const*, UINT) override;
  void CSSetShader(ID3D11ComputeShader*, ID3D11ClassInstance* const*, UINT) override;
  void VSSetConstantBuffers(UINT, UINT, ID3D11Buffer* const*) override;
  void PSSetConstantBuffers(UINT, UINT, ID3D11Buffer* const*) override;
  void CSSetConstantBuffers(UINT, UINT, ID3D11Buffer* const*) override;
  void VSSetShaderResources(UINT, UINT, ID3D11ShaderResourceView* const*) override;
  void PSSetShaderResources(UINT, UINT, ID3D11ShaderResourceView* const*) override;
  void CSSetShaderResources(UINT, UINT, ID3D11ShaderResourceView* const*) override;
  void PSSetSamplers(UINT, UINT, ID3D11SamplerState* const*) override;
  void CSSetSamplers(UINT, UINT, ID3D11SamplerState* const*) override;
  void CSSetUnorderedAccessViews(UINT, UINT, ID3D11UnorderedAccessView* const*, const UINT*) override;
  void IASetInputLayout(ID3D11InputLayout*) override;
  void IASetPrimitiveTopology(D3D11_PRIMITIVE_TOPOLOGY) override {}  // there is only one
  void IASetVertexBuffers(UINT, UINT, ID3D11Buffer* const*, const UINT*, const UINT*) override;
  void IASetIndexBuffer(ID3D11Buffer*, DXGI_FORMAT, UINT) override;
  void OMSetRenderTargets(UINT, ID3D11RenderTargetView* const*, ID3D11DepthStencilView*) override;
  void OMSetBlendState(ID3D11BlendState*, const FLOAT*, UINT) override;
  void OMSetDepthStencilState(ID3D11DepthStencilState*, UINT) override;
  void RSSetState(ID3D11RasterizerState*) override {}  // there is only one
  void RSSetViewports(UINT, const D3D11_VIEWPORT*) override;
  void ClearState() override;
  void End(ID3D11Asynchronous*) override;
  HRESULT GetData(ID3D11Asynchronous*, void*, UINT, UINT) override;
  void Flush() override;
  HRESULT FinishCommandList(BOOL, ID3D11CommandList**) override;
  void ExecuteCommandList(ID3D11CommandList*, BOOL) override;

  // context-draws.cpp
  void Draw(UINT, UINT) override;
  void DrawIndexed(UINT, UINT, INT) override;
  void DrawIndexedInstanced(UINT, UINT, UINT, INT, UINT) override;
  void Dispatch(UINT, UINT, UINT) override;
  void ClearRenderTargetView(ID3D11RenderTargetView*, const FLOAT*) override;
  void ClearDepthStencilView(ID3D11DepthStencilView*, UINT, FLOAT, UINT8) override;

  // context-copies.cpp
  void GenerateMips(ID3D11ShaderResourceView*) override;
  void CopyResource(ID3D11Resource*, ID3D11Resource*) override;
  void UpdateSubresource(ID3D11Resource*, UINT, const D3D11_BOX*, const void*, UINT, UINT) override;
  void ResolveSubresource(ID3D11Resource*, UINT, ID3D11Resource*, UINT, DXGI_FORMAT) override;
  HRESULT Map(ID3D11Resource*, UINT, D3D11_MAP, UINT, D3D11_MAPPED_SUBRESOURCE*) override;
  void Unmap(ID3D11Resource*, UINT) override {}  // staging memory is mapped for good

 private:
  // The bindings of one shader stage. It shares ownership of the parts, so a caller may release
  // its interface objects while they are still bound.
  struct Stage {
    std::shared_ptr<ProgramPart> program;
    // Not covered by changed; bind_constants finds differences by itself.
    std::array<std::shared_ptr<Constants>, constant_slots> constants;
    std::array<std::shared_ptr<ViewPart>, resource_slots> resources;
    std::array<std::shared_ptr<SamplerPart>, sampler_slots> samplers;
    std::array<std::shared_ptr<ViewPart>, output_slots> outputs;
    bool changed = true;  // since its descriptor set was chosen

    void set_program(const std::shared_ptr<ProgramPart>& next);
    void set_constants(UINT first, UINT count, ID3D11Buffer* const* buffers);
    void set_resources(UINT first, UINT count, ID3D11ShaderResourceView* const* views);
    void set_samplers(UINT first, UINT count, ID3D11SamplerState* const* states);
  };
  // A bound buffer, used for each vertex slot and for the indices, whose stride is set to four
  // bytes.
  struct Stream {
    std::shared_ptr<BufferPart> buffer;
    UINT stride = 0, offset = 0;
    // Starts true, so the first draw that finds a buffer here binds it.
    bool changed = true;

    void set(ID3D11Buffer* next, UINT next_stride, UINT next_offset);
  };
  // What the caller has bound.
  struct Bound {
    Stage vertex, pixel, compute;
    std::shared_ptr<InputLayoutPart> input_layout;
    std::array<Stream, vertex_streams> vertices;
    Stream indices;
    std::shared_ptr<ViewPart> color, depth;
    // Held by value, like depth_test, because both are copied into the pipeline key and compared
    // there.
    Blending blending;
    DepthTest depth_test;
    D3D11_VIEWPORT viewport{};
  };
  // What the open batch has been told.
  struct Told {
    // rendering is true exactly between vkCmdBeginRendering and vkCmdEndRendering. viewport is
    // false when the next draw must record it again.
    bool rendering = false, viewport = false;
    // Used for comparison. The batch keeps the program alive, so its address cannot be reused by
    // another while this is set. Null forces the next draw to bind a pipeline.
    const ProgramPart* program = nullptr;
    PipelineKey key;
    // Belongs to the latest draw or dispatch alike. The binding methods take their layout from it,
    // so it must be set before they run.
    const Pipeline* pipeline = nullptr;
    // Where the latest contents of each constant buffer lie within this batch, at most one entry
    // per buffer.
    std::vector<std::pair<std::shared_ptr<Constants>, Slice>> constants;
    // The first half is for the vertex or compute stage, the second for the pixel stage. If
    // constant_slots were 4, slot 1 of the pixel stage would be entry 5.
    std::array<VkDescriptorBufferInfo, 2 * constant_slots> constant_ranges{};
    VkDescriptorSet constant_set = VK_NULL_HANDLE;
    std::map<std::vector<const Part*>, VkDescriptorSet> resource_sets;  // by the program and all that it reads
  };

  // A call without a result reports its failure later: at the end of the list, or as the device's removal.
  template <class Record>
  void record(Record&& commands) {
    // Opening the batch happens inside result_of too, so failing to begin one is reported in the
    // same way as a failure in the commands.
    const HRESULT result = result_of([&] {
      if (!batch_) batch_ = device_.queue.begin_batch();
      commands(*batch_);
    });
    if (FAILED(result)) fail(result);
  }
  void fail(HRESULT result);
  bool deferred() const { return type_ == D3D11_DEVICE_CONTEXT_DEFERRED; }
  // Needs an open batch, so it is called from within record().
  std::unique_ptr<Batch> close_batch();
  void flush_if_holding(const Ticket& ticket);

  void begin_rendering(const std::shared_ptr<ViewPart>& color, const std::shared_ptr<ViewPart>& depth,
                       const VkClearValue* clear);
  // May be called at any time, even without a batch; it does nothing unless a scope is open.
  void end_rendering();
  bool prepare_draw();
  void bind_drawing_pipeline();
  void bind_streams();
  // second is null for compute, which leaves the upper half of the slots empty.
  void bind_constants(VkPipelineBindPoint point, const Stage& first, const Stage* second);
  void bind_resources(VkPipelineBindPoint point, std::uint32_t set, Stage& stage);
  VkDescriptorSet write_resource_set(const Stage& stage);
  Slice constants_in_batch(const std::shared_ptr<Constants>& constants);
  // Places data in the batch and remembers where; the buffer's own bytes stay as they are.
  Slice write_constants(const std::shared_ptr<Constants>& constants, const void* data);

  Device& device_;
  // Declared before device_reference_, whose initializer calls deferred() and so reads this.
  // Swapping the two would read it uninitialized.
  const D3D11_DEVICE_CONTEXT_TYPE type_;
  Ref<ID3D11Device> device_reference_;  // of a deferred one; the immediate one is a member of its device
  Bound bound_;
  Told told_;
  std::vector<const Part*> set_key_;  // kept for its room
  // Null between batches; the next record() opens one.
  std::unique_ptr<Batch> batch_;
  // Holds a failure only in a deferred context, until FinishCommandList returns it.
  HRESULT failure_ = S_OK;
};

}  // namespace direct3d11::native
