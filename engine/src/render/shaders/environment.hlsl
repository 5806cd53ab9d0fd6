// The sky as a background and as a source of light: its cube, the cube's filtered levels, and the BRDF table.

static const uint FILTER_SAMPLES = 128;
static const uint BRDF_SAMPLES = 256;

float3 cube_direction(uint face, float2 p) {
  return normalize(face == 0 ? float3(1, -p.y, -p.x) : face == 1 ? float3(-1, -p.y, p.x)
                 : face == 2 ? float3(p.x, 1, p.y)   : face == 3 ? float3(p.x, -1, -p.y)
                 : face == 4 ? float3(p.x, -p.y, 1)  : float3(-p.x, -p.y, -1));
}

float4 sky_pixel(TonePixel input) : SV_TARGET {
  float2 screen = float2(input.uv.x * 2 - 1, 1 - input.uv.y * 2);
  float3 origin = atmosphere.origin.xyz;
  if (!perspective_view()) origin += atmosphere.right.xyz * screen.x + atmosphere.up.xyz * screen.y;
  return float4(finite_color(ray_background(footprint_of(origin), footprint_of(screen_view_ray(screen))) * physical.w), 1);
}

float4 environment_pixel(TonePixel input) : SV_TARGET {
  Footprint ray = footprint_of(cube_direction((uint)filter_options.z, input.uv * 2 - 1));
  Footprint origin = footprint_of(atmosphere.origin.xyz);
  if (photographic_enabled())
    return float4(photographic_radiance(ray.at, lighting_panorama, atmosphere.photographic.w, 0), 1);
  return float4(sky_radiance(ray, origin, false, 1), 1);
}

#if KRY_ENVIRONMENT_REFERENCE_SAMPLES
// What device/light/environment-samples.cpp prepares, worked out here instead.
float radical_inverse(uint index) { return reversebits(index) * 2.3283064365386963e-10; }

float4 filter_sample(uint index) {
  uint size, height, levels;
  source_environment.GetDimensions(0, size, height, levels);
  float phi = 2 * PI * index / FILTER_SAMPLES, v = radical_inverse(index), pdf;
  float2 around = float2(cos(phi), sin(phi));
  float3 direction;
  if (filter_options.y > 0) {
    direction = float3(around * sqrt(v), sqrt(1 - v));
    pdf = direction.z / PI;
  } else {
    float alpha = max(filter_options.x * filter_options.x, 1e-5), aa = alpha * alpha;
    float squared = (1 - v) / (1 + (aa - 1) * v), spread = (aa - 1) * squared + 1;
    direction = float3(around * 2 * sqrt(max(squared, 0) * max(1 - squared, 0)), 2 * squared - 1);
    pdf = aa / max(PI * spread * spread, 1e-8) / 4;
  }
  float texel_angle = 4 * PI / (6.0 * size * size);
  return float4(direction, clamp(0.5 * log2(1 / max(FILTER_SAMPLES * pdf * texel_angle, 1e-8)) + 1, 0, levels - 1));
}

float4 brdf_sample(uint index) {
  float phi = 2 * PI * index / BRDF_SAMPLES;
  return float4(radical_inverse(index), sin(phi), cos(phi), 0);
}
#else
float4 filter_sample(uint index) { return prepared_filter_samples[index]; }
float4 brdf_sample(uint index) { return prepared_brdf_samples[index]; }
#endif

[numthreads(8, 8, 1)] void filter_environment(uint3 id : SV_DispatchThreadID) {
  uint width, height, faces;
  filtered_environment.GetDimensions(width, height, faces);
  if (id.x >= width || id.y >= height || id.z >= 6) return;
  float3 n = cube_direction(id.z, (float2(id.xy) + 0.5) / width * 2 - 1);
  bool diffuse = filter_options.y > 0;
  if (filter_options.x <= 0 && !diffuse) {
    filtered_environment[id] = source_environment.SampleLevel(linear_sample, n, 0);
    return;
  }
  float3 tangent = normalize(cross(abs(n.z) < 0.999 ? float3(0, 0, 1) : float3(1, 0, 0), n));
  float3 bitangent = cross(n, tangent), sum = 0;
  float weights = 0;
  [loop] for (uint i = 0; i < FILTER_SAMPLES; ++i) {
    float4 s = filter_sample(i);
    if (s.z <= 0) continue;
    float3 l = tangent * s.x + bitangent * s.y + n * s.z;
    float weight = diffuse ? 1 : max(dot(n, l), 0);
    sum += source_environment.SampleLevel(linear_sample, l, s.w).rgb * weight;
    weights += weight;
  }
  filtered_environment[id] = float4(finite_color(sum / max(weights, 1e-5)), 1);
}

[numthreads(8, 8, 1)] void integrate_environment(uint3 id : SV_DispatchThreadID) {
  float nv = (id.x + 0.5) / 64, roughness = (id.y + 0.5) / 64;
  float alpha = roughness * roughness, a = alpha * alpha;
  float3 v = float3(sqrt(1 - nv * nv), 0, nv);
  float2 sum = 0;
  [loop] for (uint i = 0; i < BRDF_SAMPLES; ++i) {
    float4 s = brdf_sample(i);
    float squared = (1 - s.x) / (1 + (alpha + 1) * ((alpha - 1) * s.x));
    float3 h = float3(s.zy * sqrt(max(1 - squared, 0)), sqrt(max(squared, 0)));
    float vh = max(dot(v, h), 0), nl = saturate(2 * vh * h.z - v.z), nh = max(h.z, 1e-5);
    if (nl <= 0) continue;
    float masking = nl * sqrt(nv * nv * (1 - a) + a) + nv * sqrt(nl * nl * (1 - a) + a);
    float c = 0.5 / max(masking, 1e-5) * nl * vh / nh;
    sum += float2(fifth_power(1 - vh) * c, c);
  }
  integrated_brdf[id.xy] = sum * 4 / BRDF_SAMPLES;
}
