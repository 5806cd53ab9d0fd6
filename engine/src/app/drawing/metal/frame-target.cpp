/*
 * Owns the way of the rendered scene into an SDL texture. When SDL itself draws with Direct3D 11,
 * the renderer is given SDL's own texture and nothing has to be moved. Otherwise the scene goes
 * into a device texture, is copied to a staging texture, and is mapped and uploaded to a streaming
 * texture once the copy is done. The calls run in that order: prepare for the size, render, queue,
 * upload; `transfer_pending` ties the last two together, and a change of size releases everything
 * first.
 */
#include "app/drawing/metal/frame-target.h"

#include <stdexcept>

#include "direct3d11.h"
#include "platform/environment.h"
#include "render/device/renderer.h"
#include "render/scene/quality.h"

namespace zq::app {

// Defined here to keep Direct3D out of the header; the shared pointer remembers how to destroy it.
// `render_target` is a bare pointer to `picture` and must not outlive it. `staging` stays empty
// when the texture is shared with SDL.
struct FrameTarget::OnDevice {
  direct3d11::Ref<ID3D11DeviceContext> context;
  direct3d11::Ref<ID3D11Texture2D> picture, staging;
};

namespace {

namespace render = kry::render;

// Call it right after the failure, since a later SDL call may replace the message.
[[noreturn]] void throw_sdl_error() { throw std::runtime_error(SDL_GetError()); }

// Read once and kept for the whole run: unset or "1" gives 1, "0.5" gives 2, "0.25" gives 4. A
// value that throws leaves the static unset, so the next call reads it again.
i32 render_scale_divisor() {
  static const i32 divisor = [] {
    const std::string scale = platform::environment_value("KRY_RENDER_SCALE").value_or("1");
    if (scale != "1" && scale != "0.5" && scale != "0.25") throw std::runtime_error("Unsupported 3D resolution scale");
    return scale == "1" ? 1 : scale == "0.5" ? 2 : 4;
  }();
  return divisor;
}

void create_scene_texture(FrameTarget& target, SDL_TextureAccess access) {
  // On a little-endian machine this packed format lies in memory as R, G, B, A, which matches the
  // DXGI format of the readback textures.
  target.scene_texture =
      SDL_CreateTexture(target.compositor, SDL_PIXELFORMAT_ABGR8888, access, target.scene_width, target.scene_height);
  if (!target.scene_texture) throw_sdl_error();
}

void create_shared_target(FrameTarget& target) {
  create_scene_texture(target, SDL_TEXTUREACCESS_TARGET);
  void* texture =
      SDL_GetPointerProperty(SDL_GetTextureProperties(target.scene_texture), "SDL.texture.d3d11.texture", nullptr);
  if (!texture) throw std::runtime_error("The SDL Direct3D compositor did not expose its texture");
  target.on_device->picture = direct3d11::Ref{static_cast<ID3D11Texture2D*>(texture)};
}

// Two textures are needed because the one that the device renders into cannot be mapped for
// reading, and a staging texture cannot be rendered into. Both come from one description, as
// CopyResource wants equal size and format.
void create_readback_target(FrameTarget& target, ID3D11Device& device) {
  const auto create = [&](D3D11_USAGE usage, UINT binding, UINT access, direct3d11::Ref<ID3D11Texture2D>& texture) {
    const UINT width = static_cast<UINT>(target.scene_width), height = static_cast<UINT>(target.scene_height);
    const D3D11_TEXTURE2D_DESC description{width,  height, 1,       1,      DXGI_FORMAT_R8G8B8A8_UNORM,
                                           {1, 0}, usage,  binding, access, 0};
    if (FAILED(device.CreateTexture2D(&description, nullptr, texture.put())))
      throw std::runtime_error("Direct3D framebuffer cannot be created");
  };
  create(D3D11_USAGE_DEFAULT, D3D11_BIND_RENDER_TARGET, 0, target.on_device->picture);
  create(D3D11_USAGE_STAGING, 0, D3D11_CPU_ACCESS_READ, target.on_device->staging);
  create_scene_texture(target, SDL_TEXTUREACCESS_STREAMING);
}

// Smoothing a whole picture is more than a processor that also renders it can spare.
bool wants_nearest_upscale(SDL_Renderer* compositor) {
  const char* name = SDL_GetRendererName(compositor);
  return render_scale_divisor() >= 2 && render::quality_preset() == render::QualityPreset::low && name &&
         std::string_view{name} == "software";
}

}  // namespace

// Cheap to call for every frame: with the size unchanged it returns at once. A width of 1921 at
// divisor 2 gives 960; a width of 3 at divisor 4 would give 0 and is raised to 1.
void prepare_target(FrameTarget& target, render::Renderer& renderer, i32 width, i32 height) {
  if (target.scene_texture && target.frame_width == width && target.frame_height == height) return;
  release_target(target, &renderer);
  target.scene_width = std::max(width / render_scale_divisor(), 1);
  target.scene_height = std::max(height / render_scale_divisor(), 1);
  ID3D11Device& device = *static_cast<ID3D11Device*>(renderer.device());
  target.on_device = std::make_shared<FrameTarget::OnDevice>();
  device.GetImmediateContext(target.on_device->context.put());
  target.compositor_is_d3d11 ? create_shared_target(target) : create_readback_target(target, device);
  target.render_target = target.on_device->picture.get();
  target.nearest_upscale = wants_nearest_upscale(target.compositor);
  SDL_SetTextureBlendMode(target.scene_texture, SDL_BLENDMODE_NONE);
  SDL_SetTextureScaleMode(target.scene_texture, target.nearest_upscale ? SDL_SCALEMODE_NEAREST : SDL_SCALEMODE_LINEAR);
  // Recorded last: if a step above throws, the sizes are still the zeros left by the release, and
  // the next call builds anew.
  target.frame_width = width;
  target.frame_height = height;
}

void queue_native_frame(FrameTarget& target) {
  if (target.compositor_is_d3d11) return;
  // There is one staging texture, so a second copy would overwrite a picture that was not yet
  // uploaded.
  if (target.transfer_pending) throw std::runtime_error("A native framebuffer transfer is already pending");
  target.on_device->context->CopyResource(target.on_device->staging.get(), target.on_device->picture.get());
  // Sends the copy to the device now; a map that does not wait could otherwise keep finding it
  // unfinished.
  target.on_device->context->Flush();
  target.queued_at = std::chrono::steady_clock::now();
  target.transfer_pending = true;
}

// True also when nothing was pending, as with a shared texture. After false the transfer stays
// pending and the scene texture keeps its former picture.
bool upload_native_frame(FrameTarget& target, bool wait) {
  if (!target.transfer_pending) return true;
  D3D11_MAPPED_SUBRESOURCE mapped{};
  const UINT flags = wait ? 0 : UINT{D3D11_MAP_FLAG_DO_NOT_WAIT};
  const HRESULT result =
      target.on_device->context->Map(target.on_device->staging.get(), 0, D3D11_MAP_READ, flags, &mapped);
  if (result == DXGI_ERROR_WAS_STILL_DRAWING) {
    ++target.busy_presents;
    return false;
  }
  if (FAILED(result)) throw std::runtime_error("Direct3D framebuffer readback failed");
  // Rows may be padded, so the pitch comes from the mapping and not from the width.
  const bool updated =
      SDL_UpdateTexture(target.scene_texture, nullptr, mapped.pData, static_cast<int>(mapped.RowPitch));
  // Unmapped before the result is looked at, so a failed upload does not leave the staging texture
  // mapped.
  target.on_device->context->Unmap(target.on_device->staging.get(), 0);
  if (!updated) throw_sdl_error();
  target.transfer_pending = false;
  target.frame_uploaded = true;
  ++target.completed_frames;
  target.transfer_ms =
      std::chrono::duration<f64, std::milli>(std::chrono::steady_clock::now() - target.queued_at).count();
  return true;
}

void release_target(FrameTarget& target, render::Renderer* renderer) {
  // SDL batches its drawing; commands that still name the texture must go out before it is
  // destroyed.
  if (target.scene_texture) SDL_FlushRenderer(target.compositor);
  // The device may still be drawing into the target. A failed wait is ignored, because the release
  // has to go on even then.
  if (std::string ignored; target.render_target && renderer) renderer->wait_idle(ignored);
  target.overlay.reset();
  target.render_target = nullptr;
  target.on_device.reset();
  if (SDL_Texture* texture = std::exchange(target.scene_texture, nullptr)) SDL_DestroyTexture(texture);
  target.frame_width = target.frame_height = target.scene_width = target.scene_height = 0;
  target.transfer_pending = target.frame_uploaded = false;
}

}  // namespace zq::app
