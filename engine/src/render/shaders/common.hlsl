// Small functions of all programs: guards against bad numbers, colour curves, noise, the visibility grid.

static const float PI = 3.14159265359;
static const float3 UP = float3(0, 1, 0);
static const float HIDDEN_BELOW = 0.01;  // visibility of a cell
static const float SEEN_FROM = 0.9;

// A world position, and how it changes from one pixel to the next. Taken before anything branches.
struct Footprint {
  float3 at, dx, dy;
};

Footprint footprint_of(float3 value) {
  Footprint result;
  result.at = value;
  result.dx = ddx(value);
  result.dy = ddy(value);
  return result;
}

float3 safe_normal(float3 v, float3 fallback) {
  float squared = dot(v, v);
  return all(isfinite(v)) && squared > 1e-12 ? v * rsqrt(squared) : fallback;
}

float3 finite_radiance(float3 v) {
  return float3(isfinite(v.x) ? max(v.x, 0) : 0, isfinite(v.y) ? max(v.y, 0) : 0, isfinite(v.z) ? max(v.z, 0) : 0);
}

float3 finite_color(float3 v) { return min(finite_radiance(v), 65504); }  // the largest half float

float3 srgb_to_linear(float3 color) {
  float3 c = saturate(color);
  return lerp(pow((c + 0.055) / 1.055, 2.4), c / 12.92, step(c, 0.04045));
}

float3 linear_to_srgb(float3 color) {
  float3 c = saturate(color);
  return lerp(1.055 * pow(max(c, 0.0031308), 1 / 2.4) - 0.055, c * 12.92, step(c, 0.0031308));
}

float fifth_power(float x) {
  float squared = x * x;
  return squared * squared * x;
}

// device/terrain-weights.cpp has twins of these three.
float field_hash(float3 p) {
  float3 q = frac(p * 0.1031);
  q += dot(q, q.yzx + 33.33);
  return frac((q.x + q.y) * q.z);
}

float field_noise(float3 p) {
  float3 cell = floor(p), f = p - cell;
  f = f * f * (3 - 2 * f);
  float low = lerp(lerp(field_hash(cell), field_hash(cell + float3(1, 0, 0)), f.x),
                   lerp(field_hash(cell + float3(0, 1, 0)), field_hash(cell + float3(1, 1, 0)), f.x), f.y);
  float high = lerp(lerp(field_hash(cell + float3(0, 0, 1)), field_hash(cell + float3(1, 0, 1)), f.x),
                    lerp(field_hash(cell + float3(0, 1, 1)), field_hash(cell + float3(1, 1, 1)), f.x), f.y);
  return lerp(low, high, f.z);
}

float field_fbm(float3 p) {
  float sum = 0, weight = 0.5333333;
  [unroll] for (int octave = 0; octave < 4; ++octave) {
    sum += weight * field_noise(p);
    p = p * 2.03 + float3(17.7, 9.2, 13.1);
    weight *= 0.5;
  }
  return sum;
}

float gradient_noise(float2 pixel) { return frac(52.9829189 * frac(dot(pixel, float2(0.06711056, 0.00583715)))); }

// A drift along a closed curve, so that nothing jumps when the clock wraps at 4096 seconds.
float2 periodic_flow(float seconds, float speed) {
  float frequency = 6.2831853072 / 4096;
  float angle = (seconds > 2048 ? seconds - 4096 : seconds) * frequency;
  float half_sine = sin(angle * 0.5);
  return float2(sin(angle), 2 * half_sine * half_sine * 0.23) * speed / frequency;
}

float scattering_phase(float cosine, float g) {
  float d = max(1 + g * g - 2 * g * cosine, 0.0025);
  return (1 - g * g) / (12.5663706144 * d * sqrt(d));
}

float2 grid_coordinate(float2 world) { return world / max(fog_size.xy, 1e-6); }

// 1 without a grid, 0 outside it.
float cell_visibility(float2 world) {
  if (fog_size.z <= 0) return 1;
  float2 uv = grid_coordinate(world);
  return all(uv >= 0) && all(uv < 1) ? fog.SampleLevel(point_sample, uv, 0).r : 0;
}

float3 half_seen(float3 color, float3 luma_weights) { return lerp(color, dot(color, luma_weights) * 0.55, 0.8); }

// An alpha of -1 leaves the surface its own colour.
float4 selected_construction_band(float height, float4 parameters, float4 above, float4 below, float4 band) {
  if (parameters.w == 0) return float4(0, 0, 0, -1);
  uint depth = (uint)((int)floor(height - parameters.z + parameters.y) & 255);
  uint threshold = (uint)parameters.x;
  uint low = threshold > 4 ? threshold - 4 : 0;
  return depth < low ? below : depth < threshold ? band : above;
}

float4 construction_at(float height) {
  return selected_construction_band(height, construction_parameters, construction_above, construction_below,
                                    construction_band);
}

float4 construction_color(float4 color, float height) {
  float4 band = construction_at(height);
  return band.a == -1 ? color : band;
}

float4 construction_physical_color(float4 color, float height, out bool replaced) {
  float4 band = construction_at(height);
  replaced = band.a != -1;
  return replaced ? float4(srgb_to_linear(band.rgb), band.a) : color;
}
