/*
 * Keeps what the caller binds, and opens, closes and submits the batches that recorded commands go
 * into. Setters only store shared parts in bound_ and mark what changed; a later draw or dispatch
 * compares that with told_, which describes the open batch alone. record() opens a batch on
 * demand, and close_batch() ends it, after which an immediate context submits it and a deferred
 * one wraps it in a command list. A call without a result passes its failure to fail(), which
 * keeps it for FinishCommandList or removes the device.
 */
#include "context/context.h"

#include <cstring>

namespace direct3d11::native {
namespace {

// True when a slot has changed.
template <class Holder, class Slots, class Interface>
bool assign(Slots& slots, UINT first, UINT count, Interface* const* objects) {
  bool changed = false;
  // Slots past the end are ignored: with 16 slots, first 14 and count 4 write only slots 14 and
  // 15.
  for (UINT i = 0; i < count && first + i < slots.size(); ++i) {
    const auto& part = Holder::of(objects[i]);
    if (slots[first + i] == part) continue;
    slots[first + i] = part;
    changed = true;
  }
  return changed;
}

}  // namespace

void Context::Stage::set_program(const std::shared_ptr<ProgramPart>& next) {
  if (program == next) return;
  program = next;
  changed = true;
}

// Does not raise changed, because bind_constants looks at every constant slot on each draw and
// dispatch. A null buffer empties its slot.
void Context::Stage::set_constants(UINT first, UINT count, ID3D11Buffer* const* buffers) {
  for (UINT i = 0; i < count && first + i < constant_slots; ++i)
    constants[first + i] = buffers[i] ? static_cast<Buffer*>(buffers[i])->constants : nullptr;
}

void Context::Stage::set_resources(UINT first, UINT count, ID3D11ShaderResourceView* const* views) {
  // The result is or-ed in, so a call that alters nothing cannot hide an earlier change that no
  // descriptor set reflects yet.
  changed |= assign<View<ID3D11ShaderResourceView>>(resources, first, count, views);
}

void Context::Stage::set_samplers(UINT first, UINT count, ID3D11SamplerState* const* states) {
  changed |= assign<SamplerState>(samplers, first, count, states);
}

void Context::Stream::set(ID3D11Buffer* next, UINT next_stride, UINT next_offset) {
  static const std::shared_ptr<BufferPart> none;
  const auto& part = next ? static_cast<Buffer*>(next)->part : none;
  // The stride is stored even when buffer and offset are the same, and does not raise changed: for
  // vertices it belongs to the pipeline key, not to the binding command.
  stride = next_stride;
  if (buffer == part && offset == next_offset) return;
  buffer = part;
  offset = next_offset;
  changed = true;
}

Context::Context(Device& device, D3D11_DEVICE_CONTEXT_TYPE type)
    : device_(device), type_(type), device_reference_(deferred() ? &device : nullptr) {}

Context::~Context() = default;

// The immediate context shares its device's reference count, so holding either keeps both alive. A
// deferred one counts for itself.
ULONG Context::AddRef() { return deferred() ? Object::AddRef() : device_.AddRef(); }
ULONG Context::Release() { return deferred() ? Object::Release() : device_.Release(); }

void Context::GetDevice(ID3D11Device** device) {
  device_.AddRef();
  *device = &device_;
}

void Context::VSSetShader(ID3D11VertexShader* shader, ID3D11ClassInstance* const*, UINT) {
  bound_.vertex.set_program(Program<ID3D11VertexShader>::of(shader));
}
void Context::PSSetShader(ID3D11PixelShader* shader, ID3D11ClassInstance* const*, UINT) {
  bound_.pixel.set_program(Program<ID3D11PixelShader>::of(shader));
}
void Context::CSSetShader(ID3D11ComputeShader* shader, ID3D11ClassInstance* const*, UINT) {
  bound_.compute.set_program(Program<ID3D11ComputeShader>::of(shader));
}

void Context::VSSetConstantBuffers(UINT first, UINT count, ID3D11Buffer* const* buffers) {
  bound_.vertex.set_constants(first, count, buffers);
}
void Context::PSSetConstantBuffers(UINT first, UINT count, ID3D11Buffer* const* buffers) {
  bound_.pixel.set_constants(first, count, buffers);
}
void Context::CSSetConstantBuffers(UINT first, UINT count, ID3D11Buffer* const* buffers) {
  bound_.compute.set_constants(first, count, buffers);
}

void Context::VSSetShaderResources(UINT first, UINT count, ID3D11ShaderResourceView* const* views) {
  bound_.vertex.set_resources(first, count, views);
}
void Context::PSSetShaderResources(UINT first, UINT count, ID3D11ShaderResourceView* const* views) {
  bound_.pixel.set_resources(first, count, views);
}
void Context::CSSetShaderResources(UINT first, UINT count, ID3D11ShaderResourceView* const* views) {
  bound_.compute.set_resources(first, count, views);
}

void Context::PSSetSamplers(UINT first, UINT count, ID3D11SamplerState* const* states) {
  bound_.pixel.set_samplers(first, count, states);
}
void Context::CSSetSamplers(UINT first, UINT count, ID3D11SamplerState* const* states) {
  bound_.compute.set_samplers(first, count, states);
}

void Context::CSSetUnorderedAccessViews(UINT first, UINT count, ID3D11UnorderedAccessView* const* views, const UINT*) {
  bound_.compute.changed |= assign<View<ID3D11UnorderedAccessView>>(bound_.compute.outputs, first, count, views);
}

// Needs no changed flag: the layout's serial is part of the pipeline key, which is compared on
// each draw.
void Context::IASetInputLayout(ID3D11InputLayout* layout) { bound_.input_layout = InputLayout::of(layout); }

void Context::IASetVertexBuffers(UINT first, UINT count, ID3D11Buffer* const* buffers, const UINT* strides,
                                 const UINT* offsets) {
  for (UINT i = 0; i < count && first + i < vertex_streams; ++i)
    bound_.vertices[first + i].set(buffers[i], strides[i], offsets[i]);
}

void Context::IASetIndexBuffer(ID3D11Buffer* buffer, DXGI_FORMAT format, UINT offset) {
  // Only 32-bit indices are accepted. A null buffer passes with any format and unbinds; a refused
  // call leaves the old binding in place.
  if (buffer && format != DXGI_FORMAT_R32_UINT) return fail(E_INVALIDARG);
  bound_.indices.set(buffer, sizeof(std::uint32_t), offset);
}

void Context::OMSetRenderTargets(UINT count, ID3D11RenderTargetView* const* colors, ID3D11DepthStencilView* depth) {
  if (count > 1) return fail(E_INVALIDARG);
  const auto& color_part = View<ID3D11RenderTargetView>::of(count ? colors[0] : nullptr);
  const auto& depth_part = View<ID3D11DepthStencilView>::of(depth);
  // Binding the same targets again returns early, so the open rendering scope goes on. Otherwise
  // it ends here, and the next draw begins one on the new targets.
  if (bound_.color == color_part && bound_.depth == depth_part) return;
  end_rendering();
  bound_.color = color_part;
  bound_.depth = depth_part;
}

void Context::OMSetBlendState(ID3D11BlendState* state, const FLOAT*, UINT) { bound_.blending = BlendState::of(state); }

void Context::OMSetDepthStencilState(ID3D11DepthStencilState* state, UINT) {
  bound_.depth_test = DepthState::of(state);
}

void Context::RSSetViewports(UINT count, const D3D11_VIEWPORT* viewports) {
  // Only the first viewport counts. With none, the size becomes zero and prepare_draw skips draws
  // until another is set.
  bound_.viewport = count ? viewports[0] : D3D11_VIEWPORT{};
  told_.viewport = false;
}

void Context::ClearState() {
  end_rendering();
  bound_ = {};
}

void Context::End(ID3D11Asynchronous* query) {
  // The query takes the ticket of the open batch, so it is done when that whole batch has run, not
  // just the commands before this call.
  record([&](Batch& batch) { static_cast<Query*>(query)->value = batch.ticket; });
}

HRESULT Context::GetData(ID3D11Asynchronous* query, void* data, UINT size, UINT) {
  const Ticket& ticket = static_cast<Query*>(query)->value;
  if (deferred() || !ticket) return DXGI_ERROR_INVALID_CALL;
  // A caller that polls would otherwise wait on a batch still open here. The removal check comes
  // afterwards because the flush itself can fail and remove the device.
  flush_if_holding(ticket);
  if (FAILED(device_.GetDeviceRemovedReason())) return DXGI_ERROR_DEVICE_REMOVED;
  BOOL done = FALSE;
  if (const HRESULT result = result_of([&] { done = device_.queue.has_run(ticket); }); FAILED(result)) return result;
  if (data && size >= sizeof done) std::memcpy(data, &done, sizeof done);
  return done ? S_OK : S_FALSE;
}

void Context::Flush() {
  // Testing batch_ first keeps record() from opening an empty batch just to submit it.
  if (!deferred() && batch_) record([&](Batch&) { device_.queue.submit(close_batch()); });
}

HRESULT Context::FinishCommandList(BOOL restore, ID3D11CommandList** list) {
  if (!deferred() || !list) return DXGI_ERROR_INVALID_CALL;
  *list = nullptr;
  // With nothing recorded, record() opens a batch here, so an empty list is still a list. The
  // batch is closed even after an earlier failure, so the next list starts afresh.
  record([&](Batch&) {
    auto batch = close_batch();
    if (SUCCEEDED(failure_)) *list = new CommandList(&device_, std::move(batch));
  });
  if (!restore) bound_ = {};
  // Hands over the failure kept since the last list and resets it for the next.
  return std::exchange(failure_, S_OK);
}

void Context::ExecuteCommandList(ID3D11CommandList* list, BOOL restore) {
  if (deferred() || !list || !static_cast<CommandList*>(list)->value) return fail(DXGI_ERROR_INVALID_CALL);
  // Commands already recorded here must reach the queue before those of the list.
  Flush();
  const HRESULT result = result_of([&] { device_.queue.submit(std::move(static_cast<CommandList*>(list)->value)); });
  if (FAILED(result)) fail(result);
  if (!restore) ClearState();
}

void Context::fail(HRESULT result) {
  // A deferred context keeps its latest failure for FinishCommandList. An immediate one has
  // nowhere to report it and removes the device; a removal met while deferred does both.
  if (deferred() && result != DXGI_ERROR_DEVICE_REMOVED) {
    failure_ = result;
  } else {
    device_.remove(result);
    failure_ = deferred() ? result : S_OK;
  }
}

std::unique_ptr<Batch> Context::close_batch() {
  // Must come before batch_ is moved away, since it records the end of the scope into that batch.
  // Callers make sure that a batch is open.
  end_rendering();
  told_ = {};
  // A new batch has no buffers bound, so all streams must be bound again. The stages need no such
  // mark: with told_ empty, the next pipeline binding raises theirs.
  bound_.indices.changed = true;
  for (Stream& stream : bound_.vertices) stream.changed = true;
  auto batch = std::move(batch_);
  batch->end();
  return batch;
}

void Context::flush_if_holding(const Ticket& ticket) {
  // Does nothing for a ticket of another batch, such as one already submitted or one recorded by a
  // deferred context.
  if (batch_ && batch_->ticket == ticket) Flush();
}

}  // namespace direct3d11::native
