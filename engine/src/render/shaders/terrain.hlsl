// Layered terrain: rock on slopes, dust on the flat, gravel in patches, each projected along the three axes.

// device/terrain-weights.cpp has its twin.
float3 terrain_layer_weights(float3 position, float3 normal) {
  float slope = 1 - saturate(abs(normal.y));
  float altitude = saturate((position.y - terrain_heights.x) / max(terrain_heights.y - terrain_heights.x, 1));
  float breakup = field_fbm(position * 0.035);
  float rock = smoothstep(0.12, 0.55, slope + altitude * 0.12 + (breakup - 0.5) * 0.12);
  float gravel = (1 - rock) * smoothstep(0.42, 0.72, breakup + slope * 0.35);
  return float3(rock, max(1 - rock - gravel, 0), gravel);
}

float3 terrain_projection(float3 normal) {
  float3 sharpened = pow(abs(normal), terrain_scales.w);
  return sharpened / max(sharpened.x + sharpened.y + sharpened.z, 1e-5);
}

// The texel of the projection along one axis.
float3 terrain_texel(const Texture2D<float4> map, Footprint p, int axis, float scale) {
  float2 uv = axis == 0 ? p.at.zy : axis == 1 ? p.at.xz : p.at.xy;
  float2 dx = axis == 0 ? p.dx.zy : axis == 1 ? p.dx.xz : p.dx.xy;
  float2 dy = axis == 0 ? p.dy.zy : axis == 1 ? p.dy.xz : p.dy.xy;
  return map.SampleGrad(terrain_repeat_sample, uv * scale, dx * scale, dy * scale).rgb;
}

// The first axis from this one on whose projection counts; 3 when there is none.
int next_axis(float3 projection, int axis) {
  return axis <= 0 && projection.x > 0 ? 0 : axis <= 1 && projection.y > 0 ? 1 : axis <= 2 && projection.z > 0 ? 2 : 3;
}

float3 unit_axis(int axis) { return float3(axis == 0, axis == 1, axis == 2); }

float3 terrain_sample(const Texture2D<float4> map, Footprint position, float3 projection, float scale) {
  float3 sum = 0;
  int axis = next_axis(projection, 0);
  [loop] while (axis < 3) {
    sum += dot(projection, unit_axis(axis)) * terrain_texel(map, position, axis, scale);
    axis = next_axis(projection, axis + 1);
    if (axis == 3) break;
  }
  return sum;
}

// The tilt of a mapped normal against its axis, turned from that axis onto the surface's normal.
float3 terrain_plane_delta(float3 mapped, float3 axis, float3 normal) {
  float3 delta = mapped - axis, r = cross(axis, normal);
  return delta + cross(r, delta) + cross(r, cross(r, delta)) / (1 + dot(axis, normal));
}

float3 terrain_normal_delta(const Texture2D<float4> map, Footprint position, float3 projection, float scale,
                            float strength, float3 normal) {
  if (strength <= 0) return float3(0, 0, 0);
  float3 sum = 0, signs = float3(normal.x < 0 ? -1 : 1, normal.y < 0 ? -1 : 1, normal.z < 0 ? -1 : 1);
  int axis = next_axis(projection, 0);
  [loop] while (axis < 3) {
    float3 t = terrain_texel(map, position, axis, scale) * 2 - 1;
    t = safe_normal(float3(t.xy * strength, t.z), float3(0, 0, 1));
    float3 mapped = axis == 0 ? float3(signs.x * t.z, t.y, t.x)
                  : axis == 1 ? float3(t.x, signs.y * t.z, t.y) : float3(t.x, t.y, signs.z * t.z);
    sum += dot(projection, unit_axis(axis)) * terrain_plane_delta(mapped, unit_axis(axis) * signs, normal);
    axis = next_axis(projection, axis + 1);
    if (axis == 3) break;
  }
  return sum;
}

struct Ground {
  Finish finish;
  float3 tilt;  // to be added to the normal
};

// `layer` has a 1 in the layer's place, and picks its values from the records.
void add_terrain_layer(inout Ground blend, float3 layer, float3 weights, const Texture2D<float4> colors,
                       const Texture2D<float4> normals, const Texture2D<float4> orms, Footprint position,
                       float3 projection, float3 normal) {
  float weight = dot(weights, layer), scale = dot(terrain_scales.xyz, layer);
  if (weight <= 0) return;
  blend.finish.base += weight * terrain_sample(colors, position, projection, scale);
  float3 orm = float3(1, 1, 0);
  if (terrain_occlusion.w > 0) orm = terrain_sample(orms, position, projection, scale);
  blend.finish.occlusion += weight * lerp(1, orm.r, dot(terrain_occlusion.xyz, layer));
  blend.finish.roughness += weight * orm.g * dot(terrain_roughness.xyz, layer);
  blend.finish.metallic += weight * orm.b * dot(terrain_metallic.xyz, layer);
#if KRY_SHADING_PATH
  if (display.x > 0)
    blend.tilt += weight * terrain_normal_delta(normals, position, projection, scale, dot(terrain_normal.xyz, layer), normal);
#endif
}

Ground layered_ground(Footprint position, float3 normal, float3 weights) {
  Ground blend = (Ground)0;
  float3 projection = terrain_projection(normal);
  add_terrain_layer(blend, float3(1, 0, 0), weights, terrain_rock, terrain_rock_normal, terrain_rock_orm, position,
                    projection, normal);
  add_terrain_layer(blend, float3(0, 1, 0), weights, terrain_dust, terrain_dust_normal, terrain_dust_orm, position,
                    projection, normal);
  add_terrain_layer(blend, float3(0, 0, 1), weights, terrain_gravel, terrain_gravel_normal, terrain_gravel_orm, position,
                    projection, normal);
  return blend;
}

// Ground without normal maps gets bumps from noise. `relief` is how the noise changes from pixel to pixel.
float3 relief_normal(float3 n, Footprint position, float2 relief) {
  float3 r1 = cross(position.dy, n), r2 = cross(n, position.dx);
  float det = dot(position.dx, r1);
  if (!isfinite(det) || abs(det) <= 1e-10) return n;
  return safe_normal(n - (relief.x * r1 + relief.y * r2) * 0.25 / det, n);
}
