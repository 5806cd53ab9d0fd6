// The sun's shadows, from a broad map of the whole view and a close one around the eye.
// Options of a map: enabled, constant bias, bias for each unit of slope, largest bias.

float2 shadow_coordinate(float4 clip_position) {
  return float2(clip_position.x * 0.5 + 0.5, 0.5 - clip_position.y * 0.5);
}

bool inside_shadow_map(float4 clip_position) {
  float2 uv = shadow_coordinate(clip_position);
  return all(uv >= 0) && all(uv <= 1) && clip_position.z >= 0 && clip_position.z <= 1;
}

float3 axis_lengths(float4x4 light_view) {
  return max(float3(length(light_view[0].xyz), length(light_view[1].xyz), length(light_view[2].xyz)), 1e-10);
}

float shadow_receiver_bias(float3 normal, float3 to_light, float4 options) {
  if (options.z <= 0) return options.y;
  float c = abs(dot(safe_normal(normal, UP), safe_normal(to_light, UP)));
  float slope = sqrt(max(1 - c * c, 0)) / max(c, 0.2);
  return min(options.y + options.z * slope, options.w);
}

// How the depth of the receiving plane changes across the map.
float2 receiver_gradient(float3 normal, float4x4 light_view, float3 lengths) {
  float3 n = safe_normal(normal, UP);
  float3 scale = all(lengths > 0) ? lengths : axis_lengths(light_view);
  float3 along = float3(dot(n, light_view[0].xyz), dot(n, light_view[1].xyz), dot(n, light_view[2].xyz)) / scale;
  float facing = (along.z < 0 ? -1 : 1) * max(abs(along.z), 0.05);
  return float2(-along.x / scale.x, along.y / scale.y) * 2 * scale.z / facing;
}

float directional_shadow(float4 clip_position, float3 normal, float3 to_light, float4 options, float4x4 light_view,
                         const Texture2D<float> map, float3 lengths) {
  if (options.x <= 0 || !inside_shadow_map(clip_position)) return 1;
  float2 uv = shadow_coordinate(clip_position);
  if (options.z <= 0) return map.SampleCmpLevelZero(shadow_linear_compare, uv, clip_position.z - options.y);

  // Each of the four texels is compared with the depth that the receiver's plane has there.
  float2 size;
  map.GetDimensions(size.x, size.y);
  float2 gradient = receiver_gradient(normal, light_view, lengths);
  float depth = clip_position.z - shadow_receiver_bias(normal, to_light, options);
  float2 texel = uv * size - 0.5, first = floor(texel), fraction = texel - first;
  float lit = 0;
  [unroll] for (int i = 0; i < 4; ++i) {
    float2 corner = float2(i & 1, i >> 1);
    float2 center = (clamp(first + corner, 0, size - 1) + 0.5) / size;
    float2 weight = lerp(1 - fraction, fraction, corner);
    lit += weight.x * weight.y * map.SampleCmpLevelZero(shadow_point_compare, center, depth + dot(gradient, center - uv));
  }
  return lit;
}

float broad_shadow(Pixel input, float3 normal) {
  return directional_shadow(input.shadow, normal, light.xyz, shadow_options, shadow_view, broad_shadow_map,
                            input.broad_shadow_lengths);
}

// 1 well inside the close map, falling to 0 at its edges and its far end.
float close_shadow_weight(float3 position, float4 clip_position) {
  float depth = dot(position - view_direction.xyz, close_shadow.region.xyz), reach = close_shadow.region.w;
  if (close_shadow.bias.x <= 0 || depth <= 0 || depth >= reach || !inside_shadow_map(clip_position)) return 0;
  float2 size, uv = shadow_coordinate(clip_position), edge = min(uv, 1 - uv);
  close_shadow_map.GetDimensions(size.x, size.y);
  return smoothstep(0, 2 / size.x, min(edge.x, edge.y)) * (1 - smoothstep(reach * 0.875, reach, depth));
}

float regional_shadow(Pixel input, float3 normal) {
  float4 clip_position = mul(close_shadow.view, float4(input.world_position, 1));
  float weight = close_shadow_weight(input.world_position, clip_position);
  float broad = 1, close = 1;
  if (weight < 1) broad = broad_shadow(input, normal);
  if (weight > 0) {
    close = directional_shadow(clip_position, normal, light.xyz, close_shadow.bias, close_shadow.view, close_shadow_map,
                               float3(0, 0, 0));
  }
  return lerp(broad, close, weight);
}
