// Contact occlusion: how much of the sky the neighbours on the screen hide from a pixel, by their horizons.

static const int CONTACT_SLICES = 4;
static const int CONTACT_STEPS = 6;

float2 world_depth_size() {
  float2 size;
  world_depth.GetDimensions(size.x, size.y);
  return max(size, 1);
}

bool unproject(float2 uv, float depth, out float3 position) {
  float4 p = mul(contact.world_from_clip, float4(2 * uv.x - 1, 1 - 2 * uv.y, depth, 1));
  position = p.xyz / p.w;
  return abs(p.w) >= 1e-8 && all(isfinite(position));
}

// What is opaque at this texel; false where nothing is.
bool opaque_point(int2 texel, float2 size, out float3 position) {
  float depth = world_depth.Load(int3(texel, 0));
  bool found = unproject((float2(texel) + 0.5) / size, depth, position);
  return found && depth < 1;
}

struct Horizon {
  float neutral, cosine;
  int2 last_texel;
};

Horizon open_horizon(float angle, int2 texel) {
  Horizon horizon;
  horizon.neutral = cos(angle);
  horizon.cosine = horizon.neutral;
  horizon.last_texel = texel;
  return horizon;
}

void contact_horizon_sample(inout Horizon horizon, float2 uv, float2 size, float3 center, float3 n, float3 v) {
  if (any(uv <= 0) || any(uv >= 1)) return;
  int2 texel = int2(uv * size);
  if (all(texel == horizon.last_texel)) return;
  horizon.last_texel = texel;
  float3 position;
  if (!opaque_point(texel, size, position)) return;
  float radius = contact.options.x;
  float3 delta = position - center;
  float squared = dot(delta, delta);
  if (squared < 1e-8 || dot(delta, n) <= radius * contact.options.z) return;
  float weight = saturate(1 - squared / (radius * radius));
  horizon.cosine = max(horizon.cosine, lerp(horizon.neutral, dot(delta, v) * rsqrt(squared), weight));
}

float contact_arc(float horizon, float normal_angle) {
  return 0.25 * (-cos(2 * horizon - normal_angle) + cos(normal_angle) + 2 * horizon * sin(normal_angle));
}

float ambient_contact_visibility(float2 pixel, float3 position, float3 n, float3 v) {
  if (contact.options.y <= 0) return 1;
  float radius = contact.options.x;
  float2 size = world_depth_size(), uv = pixel / size;
  float reach = view_direction.w > 0 ? dot(position - view_direction.xyz, contact.projection.xyz) : 1;
  if (!isfinite(reach) || reach <= 0) return 1;
  float screen_radius = min(contact.projection.w * radius / reach, contact.options.w);
  if (!isfinite(screen_radius) || screen_radius < 1) return 1;
  float depth = world_depth.Load(int3(int2(pixel), 0));
  float3 center;
  bool found = unproject(uv, depth, center);
  if (!found || depth >= 1 || length(center - position) > radius * 0.25) return 1;

  float jitter = gradient_noise(pixel), visible = 0, open = 0;
  [loop] for (int slice = 0; slice < CONTACT_SLICES; ++slice) {
    float angle = (slice + jitter) * PI / CONTACT_SLICES;
    float2 omega = float2(cos(angle), sin(angle));
    float3 beside;
    unproject(uv + omega / size, depth, beside);
    float3 direction = safe_normal(beside - center - v * dot(beside - center, v), float3(1, 0, 0));
    float3 axis = cross(direction, v);
    float3 projected = n - axis * dot(n, axis);
    float weight = length(projected);
    if (weight < 1e-5) continue;
    float normal_angle = sign(dot(direction, projected)) * acos(saturate(dot(projected, v) / weight));
    Horizon ahead = open_horizon(normal_angle + PI / 2, int2(pixel));
    Horizon behind = open_horizon(normal_angle - PI / 2, int2(pixel));
    [loop] for (int i = 0; i < CONTACT_STEPS; ++i) {
      float fraction = (i + 0.5 + jitter * 0.5) / CONTACT_STEPS;
      float2 offset = omega * max(1, fraction * fraction * screen_radius) / size;
      contact_horizon_sample(ahead, uv + offset, size, center, n, v);
      contact_horizon_sample(behind, uv - offset, size, center, n, v);
    }
    float low = normal_angle + clamp(-acos(clamp(behind.cosine, -1, 1)) - normal_angle, -PI / 2, PI / 2);
    float high = normal_angle + clamp(acos(clamp(ahead.cosine, -1, 1)) - normal_angle, -PI / 2, PI / 2);
    visible += weight * (contact_arc(low, normal_angle) + contact_arc(high, normal_angle));
    open += weight * (contact_arc(normal_angle - PI / 2, normal_angle) + contact_arc(normal_angle + PI / 2, normal_angle));
  }
  return lerp(1, max(0.15, saturate(visible / max(open, 1e-5))), contact.options.y);
}

float contact_indirect_occlusion(float occlusion, float visibility, float2 pixel, float3 position, float3 n, float3 v) {
  if (alpha_options.x > 0 || visibility < SEEN_FROM) return occlusion;
  return min(occlusion, ambient_contact_visibility(pixel, position, n, v));
}
