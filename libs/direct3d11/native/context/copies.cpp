// Copies: into resources, between them, and back to the processor.
#include <cstring>

#include "context/context.h"
#include "formats.h"

namespace direct3d11::native {
namespace {

// Copies, blits and resolves all name this one layout and record no transitions, so images have to
// be in it whenever a batch reaches them.
constexpr VkImageLayout general = VK_IMAGE_LAYOUT_GENERAL;

Texture& texture_of(ID3D11Resource* resource) {
  // The cast gives null for a null resource as well as for a buffer, so one check refuses both.
  auto* texture = dynamic_cast<Texture*>(resource);
  expect_argument(texture);
  return *texture;
}

// Sample counts are left to CopyResource, which compares them itself.
void expect_alike(const Texture& a, const Texture& b) {
  const D3D11_TEXTURE2D_DESC &x = a.description, &y = b.description;
  expect_argument(x.Width == y.Width && x.Height == y.Height && x.MipLevels == y.MipLevels &&
                  x.ArraySize == y.ArraySize && x.Format == y.Format);
}

VkImageSubresourceLayers level_of(const ImagePart& image, std::uint32_t level) {
  return {image.aspect, level, 0, image.layers};
}

// Blits take boxes as two corners, and the far one is exclusive: a 256 by 128 level gives {256,
// 128, 1}, where the 1 spans the single depth slice.
VkOffset3D far_corner(const ImagePart& image, std::uint32_t level) {
  const VkExtent3D extent = image.extent(level);
  return {static_cast<int>(extent.width), static_cast<int>(extent.height), 1};
}

}  // namespace

void Context::GenerateMips(ID3D11ShaderResourceView* view) {
  record([&](Batch& batch) {
    const auto& part = View<ID3D11ShaderResourceView>::of(view);
    expect_argument(part && part->image);
    // Blits are not allowed inside a rendering scope; the same holds for the copies and resolves
    // below.
    end_rendering();
    batch.keep(part);
    const ImagePart& image = *part->image;
    const std::uint32_t first = part->range.baseMipLevel;
    // Each level is made from the one before it: a view of levels 0 to 2 blits 0 to 1, then 1 to
    // 2. A view with a single level records nothing.
    for (std::uint32_t level = first + 1; level < first + part->range.levelCount; ++level) {
      const VkImageBlit halving{level_of(image, level - 1),
                                {{}, far_corner(image, level - 1)},
                                level_of(image, level),
                                {{}, far_corner(image, level)}};
      vkCmdBlitImage(batch.commands, image.handle, general, image.handle, general, 1, &halving, VK_FILTER_LINEAR);
      // Must stay inside the loop, because the next pass reads the level just written.
      batch.barrier();
    }
  });
}

void Context::CopyResource(ID3D11Resource* to, ID3D11Resource* from) {
  record([&](Batch& batch) {
    Texture &target = texture_of(to), &source = texture_of(from);
    expect_alike(target, source);
    // The source must have an image, so staging textures serve only as targets.
    expect_argument(source.image && source.description.SampleDesc.Count == target.description.SampleDesc.Count);
    end_rendering();
    const ImagePart& image = *source.image;
    batch.keep(source.image);
    if (target.staging) {
      batch.keep(target.staging);
      // Only level 0 reaches staging memory. Row length and image height stay zero, which means
      // tightly packed rows, the same layout that Map reports.
      const VkBufferImageCopy region{.imageSubresource = level_of(image, 0), .imageExtent = image.extent(0)};
      vkCmdCopyImageToBuffer(batch.commands, image.handle, general, target.staging->handle, 1, &region);
      // Tells Map which batch must have run before the staging memory holds this copy.
      target.written = batch.ticket;
    } else {
      batch.keep(target.image);
      for (std::uint32_t level = 0; level < image.levels; ++level) {
        const VkImageCopy region{level_of(image, level), {}, level_of(image, level), {}, image.extent(level)};
        vkCmdCopyImage(batch.commands, image.handle, general, target.image->handle, general, 1, &region);
      }
    }
    batch.barrier();
  });
}

void Context::UpdateSubresource(ID3D11Resource* resource, UINT subresource, const D3D11_BOX* box, const void* data,
                                UINT row_pitch, UINT) {
  record([&](Batch& batch) {
    expect_argument(data);
    const auto* buffer = dynamic_cast<Buffer*>(resource);
    // Constants take this path before end_rendering(), so updating them between draws does not
    // break the scope. The data must cover the whole buffer, hence no box.
    if (buffer && buffer->constants) {
      expect_argument(!box);
      write_constants(buffer->constants, data);
      // The shared bytes are what later batches start from. A deferred context leaves them alone,
      // since its list may run later or not at all; its new contents live in its own batch.
      if (!deferred()) std::memcpy(buffer->constants->bytes.data(), data, buffer->constants->bytes.size());
      return;
    }
    end_rendering();
    if (buffer) {
      // For buffers the box counts bytes: left 16 and right 48 write 32 bytes at offset 16. An
      // empty box writes nothing, and checking end is enough because begin lies below it whenever
      // something is written.
      const UINT begin = box ? box->left : 0, end = box ? box->right : buffer->description.ByteWidth;
      expect_argument(end <= buffer->description.ByteWidth);
      if (begin < end) batch.write(buffer->part, begin, data, end - begin);
    } else {
      const Texture& texture = texture_of(resource);
      expect_argument(texture.image != nullptr);
      batch.write(texture.image, subresource, box, data, row_pitch);
    }
    batch.barrier();
  });
}

void Context::ResolveSubresource(ID3D11Resource* to, UINT to_subresource, ID3D11Resource* from, UINT, DXGI_FORMAT) {
  record([&](Batch& batch) {
    const auto &target = texture_of(to).image, &source = texture_of(from).image;
    // Resolves just the first level and layer, whichever source subresource is asked for; formats
    // and sizes must match, as a resolve neither converts nor scales.
    expect_argument(target && source && to_subresource == 0 && target->format == source->format &&
                    target->width == source->width && target->height == source->height);
    end_rendering();
    batch.keep(target);
    batch.keep(source);
    const VkImageSubresourceLayers first{VK_IMAGE_ASPECT_COLOR_BIT, 0, 0, 1};
    const VkImageResolve region{first, {}, first, {}, source->extent(0)};
    vkCmdResolveImage(batch.commands, source->handle, general, target->handle, general, 1, &region);
    batch.barrier();
  });
}

HRESULT Context::Map(ID3D11Resource* resource, UINT subresource, D3D11_MAP, UINT flags,
                     D3D11_MAPPED_SUBRESOURCE* mapped) {
  // Uses result_of rather than record(), so a failure goes straight back to the caller without
  // removing the device, and no batch is opened.
  return result_of([&] {
    const Texture& texture = texture_of(resource);
    expect_argument(!deferred() && texture.staging && subresource == 0 && mapped);
    // The copy may still sit in the open batch, where waiting for it would be no use. Submitting
    // can remove the device, so that is checked next.
    flush_if_holding(texture.written);
    if (FAILED(device_.GetDeviceRemovedReason())) throw Failure{DXGI_ERROR_DEVICE_REMOVED};
    // A texture that was never copied into has no ticket and is mapped at once.
    if (texture.written && !device_.queue.has_run(texture.written)) {
      if (flags & D3D11_MAP_FLAG_DO_NOT_WAIT) throw Failure{DXGI_ERROR_WAS_STILL_DRAWING};
      if (*texture.written == 0) throw Failure{DXGI_ERROR_INVALID_CALL};  // its command list was never executed
      device_.queue.wait(texture.written);
    }
    // Rows are packed without padding: a width of 256 at 4 bytes each gives a pitch of 1024, and a
    // height of 64 gives a depth pitch of 65536.
    const UINT pitch = texture.description.Width * format_of(texture.description.Format).bytes;
    *mapped = {texture.staging->memory.bytes(), pitch, pitch * texture.description.Height};
  });
}

}  // namespace direct3d11::native
