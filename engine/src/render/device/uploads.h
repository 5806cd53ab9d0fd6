// Meshes and textures on the device. A copy lives as long as somebody else holds its source.
#pragma once

#include <span>
#include <unordered_map>

#include "render/device/draw-record.h"
#include "render/device/renderer.h"
#include "render/device/results.h"

namespace kry::render::d3d11 {

struct MeshBuffer {
  std::weak_ptr<const Mesh> source;
  std::uint64_t revision = 0;
  Ref<ID3D11Buffer> vertices, indices, terrain_blend;
  std::array<float, 2> blend_heights{};  // that `terrain_blend` was made for
};

class Uploads {
 public:
  Uploads(ID3D11Device* device, ID3D11DeviceContext* immediate, RenderStatistics& statistics);

  Ref<ID3D11ShaderResourceView> image(UINT width, UINT height, DXGI_FORMAT format, const void* pixels, UINT pitch,
                                      bool mipmapped) const;
  ID3D11ShaderResourceView* image(const std::shared_ptr<const Texture>& texture, bool srgb);  // white for none
  ID3D11ShaderResourceView* white_image() const { return white_image_.get(); }
  Ref<ID3D11ShaderResourceView> visibility(const Scene& scene) const;

  MeshBuffer& mesh(const std::shared_ptr<const Mesh>& mesh);
  // Only for a mesh that is drawn where it stands, without a matrix.
  ID3D11Buffer* terrain_blend(MeshBuffer& buffers, const Mesh& mesh, const TerrainLayers& layers);
  ID3D11ShaderResourceView* instance_stream(std::span<const InstanceUniform> records);

  void drop_unused();
  void clear();

 private:
  struct Image {
    std::weak_ptr<const Texture> source;
    std::array<Ref<ID3D11ShaderResourceView>, 2> views;  // as stored; decoded from sRGB
  };

  Ref<ID3D11Buffer> buffer(std::span<const std::byte> bytes, UINT binding);

  ID3D11Device* device_;
  ID3D11DeviceContext* immediate_;
  RenderStatistics& statistics_;
  Ref<ID3D11ShaderResourceView> white_image_;
  std::unordered_map<const Mesh*, MeshBuffer> meshes_;
  std::unordered_map<const Texture*, Image> images_;
  Ref<ID3D11Buffer> instance_buffer_;
  Ref<ID3D11ShaderResourceView> instance_view_;
  std::size_t instance_capacity_ = 0;
};

}  // namespace kry::render::d3d11
