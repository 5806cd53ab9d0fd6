// Volumes: smoke, fire and their kin, marched through the ellipsoid that a camera-facing quad stands for.
// vfx_evolution: phase, seconds, seed, density. vfx_profile: softness of the edge, heat, share of smoke, radius.

static const bool VOLUME_IS_FIRE = KRY_VOLUME_KIND == 2;
static const bool VOLUME_IS_HOT = KRY_VOLUME_KIND >= 2 && KRY_VOLUME_KIND <= 4;
static const bool VOLUME_IS_DUST = KRY_VOLUME_KIND == 5;
static const bool VOLUME_IS_WISP = KRY_VOLUME_KIND == 7;

float3 model_column(int index) { return float3(model[0][index], model[1][index], model[2][index]); }

// 0 at the quad's rim, so that its outline never shows. Call it before anything branches.
float canvas_coverage(float2 uv) {
  float2 c = uv * 2 - 1;
  float guard = max(0.18, 1.5 * max(length(ddx(c)), length(ddy(c))));
  float2 inside = 1 - smoothstep(1 - guard, 1, abs(c));
  return inside.x * inside.y;
}

float surface_fade(float apart, float width) {
  float v = saturate(apart / max(width, 0.001)), folded = saturate(2 * min(v, 1 - v));
  float curve = 0.5 * folded * folded;
  return v > 0.5 ? 1 - curve : curve;
}

// The stretch of a pixel's ray that lies in the ellipsoid, in front of what is opaque.
struct Passage {
  float3 origin, ray;              // in the world
  float3 unit_origin, unit_ray;    // where the ellipsoid is the unit ball
  float entry, exit, opaque;       // distances from the origin
};

Passage volume_passage(Pixel input) {
  float radius = vfx_profile.w;
  float3 x = model_column(0), y = model_column(1);
  float3 center = input.world_position - x * (input.uv.x - 0.5) - y * (0.5 - input.uv.y);
  float3x3 axes = float3x3(safe_normal(x, float3(1, 0, 0)), safe_normal(y, UP), safe_normal(cross(x, y), float3(0, 0, 1)));
  float3 extents = max(float3(length(x) * 0.5, length(y) * 0.5, radius * 0.55), 0.001);

  Passage passage;
  passage.ray = world_view_ray(input.world_position);
  passage.origin = perspective_view() ? atmosphere.origin.xyz : input.world_position - passage.ray * radius * 4;
  passage.unit_origin = mul(axes, passage.origin - center) / extents;
  passage.unit_ray = mul(axes, passage.ray) / extents;
  passage.opaque = 1e9;
  if (contact.projection.w > 0) {
    float3 wall;
    if (opaque_point(int2(input.position.xy), world_depth_size(), wall)) passage.opaque = dot(wall - passage.origin, passage.ray);
  }
  // Solved from the ray's nearest point, which keeps its precision far from the eye.
  float a = max(dot(passage.unit_ray, passage.unit_ray), 1e-12);
  float middle = -dot(passage.unit_origin, passage.unit_ray) / a;
  float3 nearest = passage.unit_origin + passage.unit_ray * middle;
  float half_length = sqrt(max(1 - dot(nearest, nearest), 0) / a);
  passage.entry = max(middle - half_length, 0);
  passage.exit = min(middle + half_length, passage.opaque);
  return passage;
}

struct Puff {
  float mass;  // 0: nothing here
  float radial, grain, detail, lift;
};

Puff volume_puff(float3 p, float3 turbulence) {
  Puff puff = (Puff)0;
  float3 swirl = turbulence * (VOLUME_IS_WISP ? 1.3 : 1.7);
  float3 warp = float3(field_noise(swirl + 5.3), field_noise(swirl.yzx + 19.7), field_noise(swirl.zxy + 37.1)) - 0.5;
  float3 shape = float3(p.x, VOLUME_IS_WISP ? p.y / max(vfx_profile.y, 1) : p.y, p.z);
  puff.radial = length(shape + warp * (VOLUME_IS_WISP ? 0.65 : VOLUME_IS_HOT ? 0.30 : 0.42));
  puff.lift = p.y + 0.3 * warp.y;
  float edge = 1 - smoothstep(max(0, 1 - vfx_profile.x), 1, puff.radial);
  float envelope = max(1 - puff.radial * puff.radial, 0);
  if (edge <= 0 || envelope <= 0) return puff;
  puff.grain = field_fbm(turbulence * 3.6 + warp * 2.4);
  puff.detail = VOLUME_IS_WISP ? 0.5 : field_noise(turbulence * 17.3 + warp * 3.1);
  float breakup = VOLUME_IS_WISP ? smoothstep(0.62, 0.95, 1 - abs(2 * puff.grain - 1))
                                 : smoothstep(0.32, 0.72, puff.grain + (puff.detail - 0.5) * 0.14);
  puff.mass = edge * envelope * breakup;
  return puff;
}

float3 flame_radiance(Puff puff, float3 p, bool energy) {
  float core = saturate((1 - puff.radial) * 1.3 + (puff.grain - 0.4) * 1.8 + (puff.detail - 0.5) * 0.25) *
               smoothstep(0.40, 0.72, puff.grain + 0.12 * puff.detail) * (1 - smoothstep(0.32, 0.94, puff.radial));
  if (VOLUME_IS_FIRE) core *= 1 - smoothstep(-0.5, 0.9, puff.lift);
  if (energy) core = exp(-18 * dot(p, p)) * (0.7 + 0.3 * puff.grain);
  float3 cool = energy ? float3(0.19, 0.06, 1.0) : float3(1.0, 0.08, 0.004);
  float3 warm = energy ? float3(0.16, 0.85, 1.0) : float3(1.0, 0.58, 0.08);
  float3 white = energy ? float3(0.90, 0.98, 1.0) : float3(1.0, 0.92, 0.72);
  return lerp(lerp(cool, warm, saturate(1.7 * core)), white, core * core * core) * vfx_profile.y * core * core;
}

// An alpha of 0 where there is nothing to draw.
float4 volume_effect(Pixel input, float visibility, float coverage) {
  float phase = vfx_evolution.x, seconds = vfx_evolution.y, seed = vfx_evolution.z * 79.31, radius = vfx_profile.w;
  if (visibility < SEEN_FROM || cell_visibility(model_column(3).xz) < SEEN_FROM) return float4(0, 0, 0, 0);
  if (radius <= 0 || vfx_evolution.w <= 0 || coverage <= 0) return float4(0, 0, 0, 0);
  Passage passage = volume_passage(input);
  if (passage.exit <= passage.entry) return float4(0, 0, 0, 0);

  bool energy = VOLUME_IS_FIRE && input.color.b > 1.5 * input.color.r;
  float3 pigment = srgb_to_linear(input.color.rgb);
  float3 smoke = VOLUME_IS_HOT ? float3(0.07, 0.065, 0.06) : VOLUME_IS_DUST ? pigment * 0.45 : pigment;
  float3 lit = smoke * (sky.rgb * (0.65 + 2 * scattering_phase(dot(passage.ray, atmosphere.sun.xyz), 0.35)) + sun.rgb * 0.06);
  float flicker = 0.85 + 0.15 * sin(phase * 6.2831853 + seed);
  float2 flow = periodic_flow(seconds, 0.45);
  float rise = VOLUME_IS_WISP ? -flow.x - phase * 1.4 - seconds * 0.35 : -flow.x + phase * 0.2;
  float3 drift = float3(seed + flow.y, rise, seed * 0.37 + flow.y * 0.31);

  int samples = VOLUME_IS_WISP ? 5 : 8;
  float stride = (passage.exit - passage.entry) / samples;
  float jitter = VOLUME_IS_WISP ? gradient_noise(input.position.xy) : 0.5;
  float3 gathered = 0;
  float transmission = 1;
  [loop] for (int i = 0; i < samples; ++i) {
    float reach = passage.entry + (i + jitter) * stride;
    float3 p = passage.unit_origin + passage.unit_ray * reach;
    Puff puff = volume_puff(p, (passage.origin + passage.ray * reach) / max(radius * 0.6, 0.5) + drift);
    if (puff.mass <= 0) continue;
    float density = puff.mass * vfx_evolution.w * surface_fade(passage.opaque - reach, clamp(radius * 0.08, 0.15, 2));
    if (energy) density *= exp(-8 * dot(p, p));
    float absorption = 1 - exp(-density * stride / max(radius * 0.35, 0.01));
    float3 radiance = lit * exp(-0.65 * density) * (0.55 + 0.45 * puff.grain);
    if (VOLUME_IS_HOT) radiance = lerp(flame_radiance(puff, p, energy) * flicker + 0.2 * radiance, radiance, vfx_profile.z);
    gathered += transmission * absorption * radiance;
    transmission *= 1 - absorption;
  }
  if (VOLUME_IS_HOT) gathered *= pigment;
  return float4(gathered / max(1 - transmission, 0.001), saturate((1 - transmission) * input.color.a * coverage));
}
