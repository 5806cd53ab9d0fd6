/*
 * Copies meshes and textures to the device and hands out the earlier copy while it still matches
 * its source. The caches are keyed by the source's address, with a weak pointer in each entry,
 * since an address can be used again once its object is gone. A mesh is also copied again when its
 * revision changes. The raw pointers returned stay owned here, so drop_unused and clear may end
 * them. The visibility grid is not cached: each call with a grid makes a new texture.
 */
#include "render/device/uploads.h"

#include <algorithm>
#include <limits>

#include "render/device/terrain-weights.h"

namespace kry::render::d3d11 {
namespace {

// Direct3D takes a buffer's size as a UINT, so larger sizes must be refused before the cast.
constexpr std::size_t most_bytes = std::numeric_limits<UINT>::max();

bool fits_texture(std::uint32_t width, std::uint32_t height) {
  return width >= 1 && width <= max_texture_side && height >= 1 && height <= max_texture_side;
}

bool valid_grid(const Scene& scene) {
  // One side is widened before the multiplication, so that the product of two 32-bit sides cannot
  // wrap and match a small grid by chance.
  if (scene.visibility.size() != std::size_t{scene.visibility_width} * scene.visibility_height) return false;
  if (scene.visibility_width == 0) return scene.visibility_height == 0;
  return fits_texture(scene.visibility_width, scene.visibility_height) && std::isfinite(scene.visibility_cell_size) &&
         scene.visibility_cell_size > 0;
}

// An empty list passes this test, but `buffer` then refuses its zero bytes.
bool valid_indices(const Mesh& mesh) {
  return mesh.indices.size() <= std::numeric_limits<UINT>::max() && mesh.indices.size() % 3 == 0 &&
         std::ranges::all_of(mesh.indices, [&](std::uint32_t index) { return index < mesh.vertices.size(); });
}

}  // namespace

Uploads::Uploads(ID3D11Device* device, ID3D11DeviceContext* immediate, RenderStatistics& statistics)
    : device_(device), immediate_(immediate), statistics_(statistics) {
  constexpr std::uint32_t white = 0xffffffff;
  white_image_ = image(1, 1, DXGI_FORMAT_R8G8B8A8_UNORM, &white, sizeof white, false);
}

Ref<ID3D11ShaderResourceView> Uploads::image(UINT width, UINT height, DXGI_FORMAT format, const void* pixels,
                                             UINT pitch, bool mipmapped) const {
  D3D11_TEXTURE2D_DESC description{
      width, height, 1, 1, format, {1, 0}, D3D11_USAGE_IMMUTABLE, D3D11_BIND_SHADER_RESOURCE, 0, 0};
  // An immutable texture would need the pixels of all levels at creation, and GenerateMips needs
  // both bind flags and the misc flag. So this kind is created empty, gets level 0 afterwards and
  // has the card make the smaller levels.
  if (mipmapped) {
    description.MipLevels = 0;  // all
    description.Usage = D3D11_USAGE_DEFAULT;
    description.BindFlags |= D3D11_BIND_RENDER_TARGET;
    description.MiscFlags = D3D11_RESOURCE_MISC_GENERATE_MIPS;
  }
  const D3D11_SUBRESOURCE_DATA data{pixels, pitch, 0};
  Ref<ID3D11Texture2D> texture;
  require(device_->CreateTexture2D(&description, mipmapped ? nullptr : &data, texture.put()), "Create scene texture");
  Ref<ID3D11ShaderResourceView> view;
  require(device_->CreateShaderResourceView(texture.get(), nullptr, view.put()), "Create scene image view");
  if (mipmapped) {
    immediate_->UpdateSubresource(texture.get(), 0, nullptr, pixels, pitch, 0);
    immediate_->GenerateMips(view.get());
  }
  return view;
}

ID3D11ShaderResourceView* Uploads::image(const std::shared_ptr<const Texture>& texture, bool srgb) {
  if (!texture) return white_image();
  Image& entry = images_[texture.get()];
  // A weak pointer that was never set counts as expired too, so one test covers both cases. The
  // assignment also drops both old views.
  if (entry.source.expired()) entry = {texture, {}};  // new, or another texture at the same address
  // One texture may be wanted in both readings; each is then a separate upload.
  auto& view = entry.views[srgb];
  if (view) return view.get();
  // The names are bound by position, so they depend on the order of the fields in Texture.
  const auto& [width, height, pixels, mipmaps] = *texture;
  if (!fits_texture(width, height) || pixels.size() != std::size_t{width} * height * 4)
    throw std::runtime_error("Invalid scene texture");
  view = image(width, height, srgb ? DXGI_FORMAT_R8G8B8A8_UNORM_SRGB : DXGI_FORMAT_R8G8B8A8_UNORM, pixels.data(),
               width * 4, mipmaps);
  return view.get();
}

Ref<ID3D11ShaderResourceView> Uploads::visibility(const Scene& scene) const {
  if (!valid_grid(scene)) throw std::runtime_error("Invalid scene visibility grid");
  // Without a grid the white texel stands in, which reads as a cell of 255 would.
  if (scene.visibility_width == 0) return white_image_;
  return image(scene.visibility_width, scene.visibility_height, DXGI_FORMAT_R8_UNORM, scene.visibility.data(),
               scene.visibility_width, false);
}

Ref<ID3D11Buffer> Uploads::buffer(std::span<const std::byte> bytes, UINT binding) {
  if (bytes.empty() || bytes.size() > most_bytes) throw std::runtime_error("Invalid Direct3D buffer size");
  const D3D11_BUFFER_DESC description{static_cast<UINT>(bytes.size()), D3D11_USAGE_IMMUTABLE, binding, 0, 0, 0};
  const D3D11_SUBRESOURCE_DATA data{bytes.data(), 0, 0};
  Ref<ID3D11Buffer> made;
  require(device_->CreateBuffer(&description, &data, made.put()), "Create geometry buffer");
  statistics_.mesh_bytes_uploaded += bytes.size();
  return made;
}

MeshBuffer& Uploads::mesh(const std::shared_ptr<const Mesh>& mesh) {
  MeshBuffer& entry = meshes_[mesh.get()];
  if (!entry.source.expired() && entry.revision == mesh->revision) return entry;
  if (!valid_indices(*mesh)) throw std::runtime_error("Invalid scene mesh indices");
  // Both buffers are made before the entry is touched, so a failure here leaves it stale and the
  // next call tries again.
  auto vertices = buffer(std::as_bytes(std::span(mesh->vertices)), D3D11_BIND_VERTEX_BUFFER);
  auto indices = buffer(std::as_bytes(std::span(mesh->indices)), D3D11_BIND_INDEX_BUFFER);
  // The terrain blend is emptied as well, because it was computed from the old vertices.
  return entry = {mesh, mesh->revision, std::move(vertices), std::move(indices), {}, {}};
}

ID3D11Buffer* Uploads::terrain_blend(MeshBuffer& buffers, const Mesh& mesh, const TerrainLayers& layers) {
  // The two heights are all that terrain_layer_weights reads of the layers, so other changes to
  // them need no new buffer.
  const std::array heights{layers.min_height, layers.max_height};
  if (buffers.terrain_blend && buffers.blend_heights == heights) return buffers.terrain_blend.get();
  std::vector<Vec3> weights;
  weights.reserve(mesh.vertices.size());
  for (const Vertex& vertex : mesh.vertices)
    weights.push_back(
        terrain_layer_weights(vertex.position, finite_unit(widen(vertex.normal)).value_or(Vec3{0, 1, 0}), layers));
  buffers.terrain_blend = buffer(std::as_bytes(std::span(weights)), D3D11_BIND_VERTEX_BUFFER);
  buffers.blend_heights = heights;
  return buffers.terrain_blend.get();
}

ID3D11ShaderResourceView* Uploads::instance_stream(std::span<const InstanceUniform> records) {
  if (records.empty()) return nullptr;
  if (records.size_bytes() > most_bytes) throw std::runtime_error("Instance stream exceeds Direct3D buffer limits");
  const auto bytes = static_cast<UINT>(records.size_bytes());
  // The buffer only grows: after 100 records, 60 go into the same buffer, while 101 need a new one
  // for exactly 101.
  if (instance_capacity_ < records.size()) {
    // Set to 0 first, so that a failure between here and the end of the block forces a rebuild
    // next time, and a new buffer is not used with an old view.
    instance_capacity_ = 0;
    const D3D11_BUFFER_DESC description{bytes,
                                        D3D11_USAGE_DEFAULT,
                                        D3D11_BIND_SHADER_RESOURCE,
                                        0,
                                        D3D11_RESOURCE_MISC_BUFFER_STRUCTURED,
                                        sizeof(InstanceUniform)};
    require(device_->CreateBuffer(&description, nullptr, instance_buffer_.put()), "Create instance stream");
    D3D11_SHADER_RESOURCE_VIEW_DESC view{};
    view.ViewDimension = D3D11_SRV_DIMENSION_BUFFER;
    view.Buffer.NumElements = static_cast<UINT>(records.size());
    require(device_->CreateShaderResourceView(instance_buffer_.get(), &view, instance_view_.put()),
            "Create instance stream view");
    instance_capacity_ = records.size();
  }
  // For a buffer the box counts bytes. Without it the update would cover the whole buffer and read
  // past the end of `records` whenever these are fewer than the capacity.
  const D3D11_BOX written{0, 0, 0, bytes, 1, 1};
  immediate_->UpdateSubresource(instance_buffer_.get(), 0, &written, records.data(), 0, 0);
  return instance_view_.get();
}

void Uploads::drop_unused() {
  const auto unused = [](const auto& entry) { return entry.second.source.expired(); };
  std::erase_if(meshes_, unused);
  std::erase_if(images_, unused);
}

// The white image stays, because missing textures still need it after a clear.
void Uploads::clear() {
  meshes_.clear();
  images_.clear();
  instance_view_.reset();
  instance_buffer_.reset();
  instance_capacity_ = 0;
}

}  // namespace kry::render::d3d11
