/*
 * Turns placed instances into Direct3D draw calls, for a colour pass or a depth pass. The
 * constructor gathers the images that hold for the whole pass; the two draw overloads decide what
 * is reported and skipped, and both end in record_draw, which binds everything and issues the
 * call. The constants and the image table live in the object and carry over from draw to draw, so
 * a repeated material is not bound again. That saving holds only while nothing else binds pixel
 * images during the pass.
 */
#include "render/device/instance-drawing.h"

namespace kry::render::d3d11 {
namespace {

constexpr UINT all_samples = 0xffffffff;

// The fallback is one static object with a fixed address, so bind_material sees instances without
// a material as repeats of each other.
const Material& material_of(const Instance& instance) {
  static const Material plain;
  return instance.material ? *instance.material : plain;
}

// The programs would use the heights as they are, so the processor can work out the same blend.
bool has_plain_heights(const TerrainLayers& layers) {
  // With a minimum of 0, a maximum of 0 fails the second test and 0.5 passes it. A NaN in either
  // height fails a comparison, which turns the cached blend off.
  return std::abs(layers.min_height) <= farthest && layers.max_height >= layers.min_height + 0.001f &&
         layers.max_height <= farthest + 1;
}

void bind_vertices(ID3D11DeviceContext* commands, UINT slot, ID3D11Buffer* buffer, UINT stride) {
  const UINT offset = 0;
  commands->IASetVertexBuffers(slot, 1, &buffer, &stride, &offset);
}

}  // namespace

InstancePass::InstancePass(Renderer::Impl& renderer, const Scene& scene, Kind kind, const Draw& record,
                           ID3D11ShaderResourceView* visibility)
    : renderer_(renderer), commands_(renderer.commands.get()), scene_(scene), kind_(kind), record_(record) {
  // This assignment replaces the whole table, so it has to come before the single slots are
  // filled.
  images_ = renderer.sky_images(visibility);
  images_[specular_slot] = renderer.specular_cube.image.get();
  images_[diffuse_slot] = renderer.diffuse_cube.image.get();
  images_[brdf_slot] = renderer.brdf_table.image.get();
  // A depth pass may be drawing into one of the images below, and Direct3D does not let a resource
  // be depth target and shader input at once.
  if (kind == Kind::depth) return;
  images_[world_depth_slot] = renderer.world_depth.image.get();
  images_[broad_shadow_slot] = renderer.broad_shadow_depth.image.get();
  images_[close_shadow_slot] = renderer.close_shadow_depth.image.get();
}

void InstancePass::draw(const Placed& placed) {
  if (kind_ == Kind::color) {
    // The report comes before the view test, so the observer also hears of instances that are not
    // drawn, some of them with a null mesh.
    report(placed);
    // No mesh test is needed here, because place sets in_view only for a mesh that has indices.
    if (!placed.in_view) return;
  } else {
    // What the camera does not see may still cast a shadow.
    if (is_translucent(*placed.instance) || volume_kind(*placed.instance) != EffectKind::none) return;
    if (!placed.mesh || placed.mesh->indices.empty()) return;
  }
  record_draw(placed, 1, 0, nullptr);
}

void InstancePass::draw(const OpaqueGroup& group, ID3D11ShaderResourceView* stream) {
  if (group.followers.empty()) return draw(*group.leader);
  report(*group.leader);
  for (const Placed* follower : group.followers) report(*follower);
  // The leader counts too: three followers make four instances, at records first to first + 3 of
  // the stream. Mesh, texture and material are taken from the leader alone, as the grouping made
  // them equal for all members.
  record_draw(*group.leader, static_cast<UINT>(group.followers.size() + 1), group.first, stream);
}

void InstancePass::report(const Placed& placed) const {
  if (scene_.draw_observer)
    scene_.draw_observer(scene_.draw_observer_context, *placed.instance, placed.mesh, placed.model, -1, placed.in_view);
}

void InstancePass::record_draw(const Placed& placed, UINT count, UINT first, ID3D11ShaderResourceView* stream) {
  const Instance& instance = *placed.instance;
  const Material& material = material_of(instance);
  const Mesh& mesh = *placed.mesh;
  // Both checks run before anything is bound or counted, so a throw leaves the context and the
  // statistics as they were.
  if (material.volume_kind > EffectKind::wisp) throw std::runtime_error("Invalid volumetric material kind");
  if (material.terrain_layers && !scene_.physical)
    throw std::runtime_error("Layered terrain requires physical rendering");

  MeshBuffer& buffers = renderer_.uploads.mesh(placed.mesh);
  bind_vertices(commands_, 0, buffers.vertices.get(), sizeof(Vertex));
  commands_->IASetIndexBuffer(buffers.indices.get(), DXGI_FORMAT_R32_UINT, 0);

  // This and describe_instance write into record_, so both must run before the upload below. The
  // material part may be skipped as a repeat, but the instance part is written for each draw.
  bind_material(instance, material);
  describe_instance(record_, instance, scene_.physical);
  record_.model = placed.model;
  // Direct3D counts the instances of a draw from zero, so the start of the group travels in the
  // constants: with first = 5 and three instances, the records are 5, 6 and 7.
  record_.instance_options[0] = first;
  commands_->UpdateSubresource(renderer_.states.scene_uniforms.get(), 0, nullptr, &record_, 0, 0);

  ShaderVariants& shaders = renderer_.shaders;
  const Shading shading = shading_of(placed, material, count);
  commands_->VSSetShader(shaders.scene_vertex(shading), nullptr, 0);
  commands_->PSSetShader(kind_ == Kind::color ? shaders.scene_pixel(shading) : shaders.depth_pixel(), nullptr, 0);
  commands_->IASetInputLayout(shaders.scene_layout(shading));
  commands_->VSSetShaderResources(instance_slot, 1, &stream);
  if (shading.cached)
    bind_vertices(commands_, 1, renderer_.uploads.terrain_blend(buffers, mesh, *material.terrain_layers), sizeof(Vec3));
  bind_states(instance);

  RenderStatistics& statistics = renderer_.statistics;
  const auto indices = static_cast<UINT>(mesh.indices.size());
  if (shading.instanced) {
    commands_->DrawIndexedInstanced(indices, count, 0, 0, 0);
    ++statistics.instanced_draws;
    statistics.instanced_instances += count;
  } else {
    commands_->DrawIndexed(indices, 0, 0);
  }
  ++statistics.draws;
  statistics.vertices += std::uint64_t{count} * mesh.vertices.size();
  // The count is widened before the product so that it cannot wrap at 32 bits. Four instances of a
  // mesh with 36 indices add one draw and 4 * 12 = 48 triangles.
  statistics.triangles += std::uint64_t{count} * (indices / 3);
  statistics.cached_terrain_draws += shading.cached;
}

void InstancePass::bind_material(const Instance& instance, const Material& material) {
  const auto& texture = scene_.physical && material.base_color_map ? material.base_color_map : instance.texture;
  // Both pointers must match, since two instances can share a material and still bring different
  // textures of their own. Only addresses are compared, so a material must not change during a
  // pass.
  if (bound_material_ == &material && bound_texture_ == texture.get()) return;
  describe_material(record_, material);
  Uploads& uploads = renderer_.uploads;
  images_[image_slot] = uploads.image(texture, scene_.physical);
  images_[normal_slot] = uploads.image(material.normal_map, false);
  images_[orm_slot] = uploads.image(material.orm_map, false);
  images_[emissive_slot] = uploads.image(material.emissive_map, true);
  // Serves a material without layers, so that the loop still writes all nine terrain slots and no
  // image of an earlier terrain stays in the table.
  static const TerrainLayers no_layers;
  const TerrainLayers& layers = material.terrain_layers ? *material.terrain_layers : no_layers;
  for (UINT layer = 0; layer < 3; ++layer) {
    images_[layer_color_slots + layer] = uploads.image(layers.albedo_maps[layer], true);
    images_[layer_normal_slots + layer] = uploads.image(layers.normal_maps[layer], false);
    images_[layer_orm_slots + layer] = uploads.image(layers.orm_maps[layer], false);
  }
  bind_images(commands_, images_);
  bound_material_ = &material;
  bound_texture_ = texture.get();
}

Shading InstancePass::shading_of(const Placed& placed, const Material& material, UINT count) const {
  const TerrainLayers* layers = material.terrain_layers.get();
  // False without layers, which keeps the dereference in the cached test below from ever meeting a
  // null pointer.
  const bool vertex_blend = layers && scene_.cached_terrain_blend && !scene_.lighting && !scene_.cast_shadows;
  return {.physical = scene_.physical,
          .layered = layers != nullptr,
          .environment = scene_.atmosphere,
          .photographic = renderer_.environment.active != nullptr,
          .shadows = scene_.cast_shadows,
          .lighting = scene_.lighting,
          .vertex_blend = vertex_blend,
          .cached = vertex_blend && placed.model == identity() && has_plain_heights(*layers),
          .instanced = count > 1,
          .background = scene_.atmosphere && placed.instance->terrain_surface && scene_.visibility_width != 0,
          .volume = material.volume_kind};
}

// A volume is not tested against the depth: it fades where it meets the opaque world.
void InstancePass::bind_states(const Instance& instance) const {
  const FixedStates& states = renderer_.states;
  // Volumes get their own states only on the physical path; elsewhere translucency alone decides.
  // Where both hold, the volume's depth state wins.
  const bool volume = scene_.physical && is_volume(volume_kind(instance)), translucent = is_translucent(instance);
  commands_->OMSetBlendState((volume || translucent ? states.transparent_blend : states.opaque_blend).get(), nullptr,
                             all_samples);
  commands_->OMSetDepthStencilState((volume        ? states.screen_depth
                                     : translucent ? states.transparent_depth
                                                   : states.scene_depth)
                                        .get(),
                                    0);
}

}  // namespace kry::render::d3d11
