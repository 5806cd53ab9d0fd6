// The programs of the scene's meshes: where a vertex goes, and the colour of a classic or a physical surface.

bool physical_path() { return KRY_PHYSICAL_PATH != 0 && physical.x > 0; }

float3 placed_normal(float4x4 placement, float3 n) {
  float3 a = float3(placement[0][0], placement[1][0], placement[2][0]);
  float3 b = float3(placement[0][1], placement[1][1], placement[2][1]);
  float3 c = float3(placement[0][2], placement[1][2], placement[2][2]);
  float det = dot(a, cross(b, c));
  if (physical_path() && abs(det) > 1e-10) return (n.x * cross(b, c) + n.y * cross(c, a) + n.z * cross(a, b)) / det;
  return n.x * a + n.y * b + n.z * c;
}

Pixel vertex_main(Vertex input, uint instance : SV_InstanceID) {
#if KRY_INSTANCED_PATH
  float4x4 placement = instance_data[instance_options.x + instance].model;
  float4 color = instance_data[instance_options.x + instance].tint;
#else
  float4x4 placement = model;
  float4 color = tint;
#endif
  float4 world = mul(placement, float4(input.position, 1));
  Pixel output = (Pixel)0;
  output.position = mul(view, world);
#if KRY_SHADING_PATH || KRY_LAYERED_TERRAIN
  output.normal = placed_normal(placement, input.normal);
#else
  output.normal = UP;
#endif
  output.color = input.color * color;
  output.uv = input.uv;
  output.world = world.xz;
  output.world_position = world.xyz;
#if KRY_CACHED_TERRAIN_BLEND
  output.terrain_blend = input.terrain_blend;
#elif KRY_VERTEX_TERRAIN_BLEND && KRY_LAYERED_TERRAIN
  output.terrain_blend = terrain_layer_weights(world.xyz, safe_normal(output.normal, UP));
#endif
#if KRY_VERTEX_SHADOW_PATH
  output.shadow = mul(shadow_view, world);
  output.broad_shadow_lengths = axis_lengths(shadow_view);
#endif
  return output;
}

float4 classic_surface(Pixel input) {
  float4 color = construction_color(image.Sample(linear_sample, input.uv) * input.color, input.world_position.y);
  float visibility = fog_size.z > 0 ? fog.SampleLevel(point_sample, grid_coordinate(input.world), 0).r : 1;
  if (visibility < HIDDEN_BELOW) return float4(0, 0, 0, 1);
  if (color.a < 0.01) discard;
  if (display.x > 0) {
    float facing = max(0, dot(safe_normal(input.normal, UP), safe_normal(light.xyz, UP)));
#if KRY_SHADOW_PATH
    facing *= broad_shadow(input, input.normal);
#endif
    float3 lighting = 0.55 + 0.45 * facing;
    int count = visibility < SEEN_FROM ? 0 : local_light_count();
    [loop] for (int i = 0; i < count; ++i) lighting += local_radiance(i, input.world_position);
    color.rgb *= lighting;
  }
  if (visibility < SEEN_FROM) color.rgb = half_seen(color.rgb, float3(0.299, 0.587, 0.114));
  return float4(saturate(color.rgb * display.y), color.a);
}

float4 material_texel(const Texture2D<float4> map, float2 uv) {
  [branch] if (material_options.y > 0) return map.Sample(repeat_sample, uv);
  return map.Sample(linear_sample, uv);
}

// Meshes have no tangents: they come from how position and texture coordinate change across the screen.
float3 mapped_normal(float3 n, float3 texel, Footprint position, float2 du, float2 dv) {
  float2 uv_extent = max(abs(du), abs(dv));
  float3 extent = max(abs(position.dx), abs(position.dy));
  float uv_scale = max(uv_extent.x, uv_extent.y), scale = max(extent.x, max(extent.y, extent.z));
  if (!(uv_scale > 0 && scale > 0)) return n;
  du /= uv_scale;
  dv /= uv_scale;
  float3 dx = position.dx / scale, dy = position.dy / scale;
  float det = du.x * dv.y - du.y * dv.x;
  if (!(det * det > dot(du, du) * dot(dv, dv) * 1e-12)) return n;
  float orientation = det < 0 ? -1 : 1;
  float3 tangent = (dx * dv.y - dy * du.y) * orientation, bitangent = (dy * du.x - dx * dv.x) * orientation;
  tangent = safe_normal(tangent - n * dot(n, tangent), float3(1, 0, 0));
  bitangent = cross(n, tangent) * (dot(cross(n, tangent), bitangent) < 0 ? -1 : 1);
  float3 m = texel * 2 - 1;
  m = safe_normal(float3(m.xy * surface.z, m.z), float3(0, 0, 1));
  return safe_normal(tangent * m.x + bitangent * m.y + n * m.z, n);
}

bool takes_light() { return KRY_SHADING_PATH != 0 && display.x > 0 && material_options.x <= 0; }

// What a pixel is made of, before any light falls on it.
struct Substance {
  Finish finish;
  float alpha;
  float3 normal, glow;
};

// These two take derivatives: call them before anything branches.
Substance object_substance(Pixel input, Footprint position) {
  float2 uv = input.uv * uv_transform.xy + uv_transform.zw;
  float2 du = ddx(uv), dv = ddy(uv);
  float4 texel = material_texel(image, uv);
  float3 orm = material_texel(orm_map, uv).rgb;
  Substance substance;
  substance.finish.base = texel.rgb * srgb_to_linear(input.color.rgb) * base_color.rgb;
  substance.finish.metallic = surface.x * orm.b;
  substance.finish.roughness = surface.y * orm.g;
  substance.finish.occlusion = lerp(1, orm.r, surface.w);
  substance.alpha = texel.a * input.color.a * base_color.a;
  substance.glow = material_texel(emissive_map, uv).rgb * emission.rgb * emission.w;
  substance.normal = safe_normal(input.normal, UP);
#if KRY_SHADING_PATH
  if (material_options.w > 0 && takes_light())
    substance.normal = mapped_normal(substance.normal, material_texel(normal_map, uv).rgb, position, du, dv);
#endif
  return substance;
}

Substance terrain_substance(Pixel input, Footprint position) {
  float3 n = safe_normal(input.normal, UP);
#if KRY_SHADING_PATH
  float relief = 0;
  if (terrain_heights.z > 0 && terrain_heights.w <= 0) relief = field_fbm(position.at * 0.075);
  float2 relief_steps = float2(ddx(relief), ddy(relief));
#endif
#if KRY_VERTEX_TERRAIN_BLEND
  float3 weights = input.terrain_blend;
#else
  float3 weights = terrain_layer_weights(position.at, n);
#endif
  Ground blend = layered_ground(position, n, weights);
#if KRY_SHADING_PATH
  if (display.x > 0) n = relief_normal(safe_normal(n + blend.tilt, n), position, relief_steps);
#endif
  Substance substance;
  substance.finish = blend.finish;
  substance.finish.base *= base_color.rgb;
  substance.alpha = input.color.a * base_color.a;
  substance.normal = n;
  substance.glow = 0;
  return substance;
}

float3 lit_surface(Pixel input, Footprint position, Finish finish, float3 n, float visibility) {
  float3 v = safe_normal(view_direction.xyz - position.at * view_direction.w, UP);
  float3 geometric = safe_normal(input.normal, n);
  // The triangle says which side is seen. Over a crest its smoothed normal leans away from the eye too, and
  // turning that one round would light the ground from below.
  float3 face = safe_normal(cross(position.dx, position.dy), geometric);
  if (dot(geometric, face) * dot(face, v) < 0) {
    n = -n;
    geometric = -geometric;
  }
  finish.occlusion = contact_indirect_occlusion(finish.occlusion, visibility, input.position.xy, position.at, geometric, v);
  float sunlit = 1;
#if KRY_SHADOW_PATH
  sunlit = regional_shadow(input, face);
#endif
#if KRY_ENVIRONMENT_PATH
  sunlit *= cloud_shadow(position);
#endif
  return analytic_environment(finish, n, v) + direct_brdf(finish, n, v, safe_normal(light.xyz, UP), sun.rgb) * sunlit +
         physical_local_lighting(finish, n, v, position.at, visibility);
}

// With its light and the air before it.
float4 explored_surface(Pixel input, Footprint position, Substance substance, float visibility) {
  bool replaced, translucent = alpha_options.x > 0;
  float4 color = construction_physical_color(float4(substance.finish.base, substance.alpha), position.at.y, replaced);
  if (color.a <= (translucent ? 0.01 : material_options.z)) discard;
  Finish finish = substance.finish;
  finish.base = saturate(color.rgb);
  finish.metallic = saturate(finish.metallic);
  finish.roughness = clamp(finish.roughness, 0.045, 1);

  float3 result = finish.base;
#if KRY_SHADING_PATH
  if (takes_light() && !replaced) result = lit_surface(input, position, finish, substance.normal, visibility);
#endif
  if (visibility >= SEEN_FROM && !replaced) result += substance.glow;
#if KRY_ENVIRONMENT_PATH
  result = aerial_perspective(result, position.at);
#endif
  if (visibility < SEEN_FROM) result = half_seen(result, float3(0.2126, 0.7152, 0.0722));
  return float4(result, translucent ? saturate(color.a) : 1);
}

float4 physical_surface(Pixel input) {
  Footprint position = footprint_of(input.world_position);
#if KRY_LAYERED_TERRAIN
  Substance substance = terrain_substance(input, position);
#else
  Substance substance = object_substance(input, position);
#endif
#if KRY_ENVIRONMENT_PATH && KRY_BACKGROUND_PATH
  float3 eye = atmosphere.origin.xyz, forward = atmosphere.forward.xyz;
  Footprint origin = footprint_of(perspective_view() ? eye : position.at - forward * dot(position.at - eye, forward));
  Footprint ray = footprint_of(world_view_ray(position.at));
#endif

  float visibility = cell_visibility(input.world);
  bool hidden = visibility < HIDDEN_BELOW;
#if KRY_ENVIRONMENT_PATH
  if (hidden && atmosphere.options.x > 0 && alpha_options.z <= 0) discard;
#endif
  float4 color = float4(0, 0, 0, 1);
  if (!hidden) color = explored_surface(input, position, substance, visibility);
#if KRY_ENVIRONMENT_PATH && KRY_BACKGROUND_PATH
  if (hidden && atmosphere.options.x > 0) color.rgb = ray_background(origin, ray);
#endif
  return float4(finite_color(color.rgb * physical.w), color.a);
}

float4 volume_surface(Pixel input) {
  float coverage = canvas_coverage(input.uv);
  float4 color = volume_effect(input, cell_visibility(input.world), coverage);
  if (color.a <= 0.003) discard;
  float3 result = finite_light(color.rgb);
#if KRY_ENVIRONMENT_PATH
  result = aerial_perspective(result, input.world_position);
#endif
  return float4(finite_color(result * physical.w), color.a);
}

float4 pixel_main(Pixel input) : SV_TARGET {
#if KRY_PHYSICAL_PATH && KRY_VOLUME_KIND
  if (physical_path()) return volume_surface(input);
#elif KRY_PHYSICAL_PATH
  if (physical_path()) return physical_surface(input);
#endif
  return classic_surface(input);
}
