// The air: sky, sun and clouds, their photographed stand-ins, distance haze, and what shows where the ground is hidden.

bool perspective_view() { return atmosphere.origin.w > 0; }

bool photographic_enabled() {
#if KRY_PHOTOGRAPHIC_PATH < 0
  return atmosphere.photographic.x > 0;
#else
  return KRY_PHOTOGRAPHIC_PATH != 0;
#endif
}

float3 world_view_ray(float3 position) {
  return perspective_view() ? safe_normal(position - atmosphere.origin.xyz, atmosphere.forward.xyz)
                            : atmosphere.forward.xyz;
}

float3 screen_view_ray(float2 screen) {
  float3 forward = atmosphere.forward.xyz;
  if (!perspective_view()) return forward;
  return safe_normal(forward + atmosphere.right.xyz * screen.x + atmosphere.up.xyz * screen.y, forward);
}

float air_density_at(float height) {
  return atmosphere.scatter.x * exp(-max(height - atmosphere.scatter.z, 0) * atmosphere.scatter.y);
}

float daylight() { return smoothstep(-0.12, 0.08, atmosphere.sun.y); }

float3 atmosphere_radiance(float3 ray, float height) {
  float mass = 1 / max(max(ray.y, 0) + 0.08, 0.08);
  float sun_mass = 1 / max(atmosphere.sun.y + 0.10, 0.05);
  float density = air_density_at(height);
  float3 rayleigh = float3(0.0058, 0.0135, 0.0331) * density * 4;
  float3 aerosol = atmosphere.haze.rgb * density * 0.012;
  float3 extinction = rayleigh + aerosol;
  float3 transmission = exp(-extinction * mass);
  float c = clamp(dot(ray, atmosphere.sun.xyz), -1, 1);
  float3 scattered = (rayleigh * 0.0596831037 * (1 + c * c) + aerosol * scattering_phase(c, atmosphere.haze.w)) /
                     max(extinction, 1e-5) * (1 - transmission);
  float3 above = scattered * exp(-extinction * sun_mass) * atmosphere.sun_color.rgb * 20 * daylight() +
                 atmosphere.sky_color.rgb * 0.06 * transmission;
  return finite_color(lerp(atmosphere.ground_color.rgb * 0.6, above, smoothstep(-0.18, 0.02, ray.y)) *
                      atmosphere.options.w);
}

// Noise fades to its mean where a pixel covers a whole cell of it, so far clouds do not shimmer.
float cloud_noise(float3 c, float footprint) {
  return footprint >= 1 ? 0.5 : lerp(field_noise(c), 0.5, smoothstep(0.25, 1, footprint));
}

float cloud_fbm(float3 c, float footprint) {
  float sum = 0, weight = 0.5333333;
  [unroll] for (int octave = 0; octave < 4; ++octave) {
    sum += weight * cloud_noise(c, footprint);
    c = c * 2.03 + float3(17.7, 9.2, 13.1);
    footprint *= 2.03;
    weight *= 0.5;
  }
  return sum;
}

float cloud_field(float3 p, float3 dx, float3 dy) {
  float wanted = atmosphere.clouds.x;
  if (wanted <= 0) return 0;
  float2 flow = periodic_flow(atmosphere.options.y, atmosphere.clouds.w);
  float2 wind = float2(1, 0.31) * flow.x + float2(-0.31, 1) * flow.y;
  float3 scale = float3(1, 0.28, 1) * atmosphere.clouds.y;
  float3 c = (p + float3(wind.x, 0, wind.y)) * scale;
  float footprint = max(length(dx * scale), length(dy * scale));
  float3 warp = float3(cloud_noise(c + 11.3, footprint), cloud_noise(c.yzx + 29.7, footprint),
                       cloud_noise(c.zxy + 47.1, footprint)) - 0.5;
  float cover = cloud_fbm(c * 0.8, footprint * 0.8);
  float billow = cloud_fbm(c * 4.3 + warp * 1.8, footprint * (4.3 + 1.8 * 2.6));
  float detail = cloud_noise(c * 18.7 + warp * 2.1, footprint * (18.7 + 2.1 * 2.6));
  float body = smoothstep(1 - wanted, min(1, 1.09 - wanted), cover);
  return saturate(body * smoothstep(0.24, 0.62, billow + detail * 0.18) - (1 - detail) * 0.07);
}

float cloud_shadow(Footprint position) {
  float3 to_sun = atmosphere.sun.xyz;
  if (atmosphere.options.x <= 0 || atmosphere.clouds.x <= 0 || to_sun.y < 0.05) return 1;
  float reach = (atmosphere.clouds.z - position.at.y) / to_sun.y;
  if (reach <= 0) return 1;
  float3 dx = position.dx, dy = position.dy;
  if (reach < 20000) {
    dx -= to_sun * dx.y / to_sun.y;
    dy -= to_sun * dy.y / to_sun.y;
  }
  return exp(-cloud_field(position.at + to_sun * min(reach, 20000), dx, dy) * 1.3);
}

// How the place where a ray meets a level plane moves, when its origin and direction move by this much.
float3 plane_hit_step(float3 ray, float reach, float3 origin_step, float3 ray_step) {
  float3 moved = origin_step + ray_step * reach;
  return moved - ray * moved.y / ray.y;
}

float3 behind_clouds(float3 color, Footprint ray, Footprint origin, float sunlight, int samples) {
  if (ray.at.y <= 0.0001 || atmosphere.clouds.x <= 0) return color;
  float reach = (atmosphere.clouds.z - origin.at.y) / ray.at.y;
  float far_weight = 1 - smoothstep(20000, 70000, reach);
  if (reach <= 0 || far_weight <= 0) return color;
  float3 to_sun = atmosphere.sun.xyz;
  float3 hit = origin.at + ray.at * reach;
  float3 dx = plane_hit_step(ray.at, reach, origin.dx, ray.dx), dy = plane_hit_step(ray.at, reach, origin.dy, ray.dy);

  // An odd number of samples along the ray, the middle one at the hit; then one more towards the sun.
  float along_ray = 0, towards_sun = 0;
  [loop] for (int i = 0; i <= samples; ++i) {
    float3 offset = i < samples ? ray.at * (i - (samples - 1) * 0.5) * 80 : to_sun * 140;
    float field = cloud_field(hit + offset, dx, dy);
    along_ray += i < samples ? field : 0;
    towards_sun += i == samples || i == samples / 2 ? field : 0;
  }
  float transmission = exp(-along_ray * 2.55 / samples * far_weight);
  float rim = scattering_phase(dot(ray.at, to_sun), 0.55) * 0.45;
  float sun_depth = towards_sun * 0.8 * rsqrt(0.25 + 0.75 * to_sun.y * to_sun.y);
  float3 lit = atmosphere.sky_color.rgb * 0.48 + atmosphere.sun_color.rgb * (0.35 + rim) * exp(-sun_depth) * sunlight;
  return lerp(lit * atmosphere.options.w, color, transmission);
}

float3 sky_radiance(Footprint ray, Footprint origin, bool with_sun_disk, int cloud_samples) {
  float3 color = atmosphere_radiance(ray.at, origin.at.y);
  float sunlight = smoothstep(-0.02, 0.03, atmosphere.sun.y);
  if (with_sun_disk) {
    // 1 - cos, in a form that stays exact for the sun's small angles.
    float3 apart = ray.at - atmosphere.sun.xyz;
    float2 half_sines = sin(atmosphere.options.z * float2(0.75, 1.35) * 0.5);
    float2 rims = 2 * half_sines * half_sines;
    float disk = 1 - smoothstep(rims.x, rims.y, 0.5 * dot(apart, apart));
    color += atmosphere.sun_color.rgb * disk * atmosphere.sun.w * sunlight * atmosphere.options.w;
  }
  return finite_color(behind_clouds(color, ray, origin, sunlight, cloud_samples));
}

float3 photographic_radiance(float3 ray, const Texture2D<float4> panorama, float scale, float mip) {
  float c = cos(atmosphere.photographic.y), s = sin(atmosphere.photographic.y);
  float3 turned = float3(c * ray.x - s * ray.z, ray.y, s * ray.x + c * ray.z);
  float2 uv = float2(atan2(turned.x, turned.z) / 6.28318530718 + 0.5, acos(clamp(turned.y, -1, 1)) / PI);
  return finite_radiance(panorama.SampleLevel(panorama_sample, uv, mip).rgb * scale);
}

float3 photographic_haze(float3 ray) {
  return photographic_radiance(ray, lighting_panorama, atmosphere.photographic.w, 3) * atmosphere.options.w;
}

// A photograph may be brighter than a half float until the pre-exposure has been applied.
float3 finite_light(float3 color) { return photographic_enabled() ? finite_radiance(color) : finite_color(color); }

float3 aerial_perspective(float3 color, float3 position) {
  if (atmosphere.options.x <= 0 || atmosphere.scatter.w <= 0) return color;
  float3 offset = position - atmosphere.origin.xyz;
  float reach = perspective_view() ? length(offset) : max(atmosphere.forward.w + dot(offset, atmosphere.forward.xyz), 0);
  float height = (position.y + atmosphere.origin.y) * 0.5;
  float3 transmission = exp(-float3(1.2, 1.05, 0.85) * air_density_at(height) * atmosphere.scatter.w * min(reach, 1e6));
  float3 ray = world_view_ray(position), scattered;
  if (photographic_enabled()) {
    scattered = photographic_haze(ray);
  } else {
    scattered = lerp(atmosphere.haze.rgb * 0.35 * daylight() * atmosphere.options.w, atmosphere_radiance(ray, height), 0.65);
  }
  return finite_light(color * transmission + scattered * (1 - transmission));
}

// The sky, but where the ray would meet hidden ground a bank of haze.
float3 ray_background(Footprint origin, Footprint ray) {
  float3 above;
  if (photographic_enabled()) {
    above = photographic_radiance(ray.at, visible_panorama, atmosphere.photographic.z, 0) * atmosphere.options.w;
  } else {
    above = sky_radiance(ray, origin, true, 3);
  }
  if (fog_size.z <= 0 || ray.at.y >= -1e-6) return above;
  float reach = (atmosphere.scatter.z - origin.at.y) / ray.at.y;
  if (!isfinite(reach) || (perspective_view() && reach < 0)) return above;
  float3 hit = origin.at + ray.at * reach;
  if (cell_visibility(hit.xz) >= HIDDEN_BELOW) return above;

  float3 horizon = safe_normal(float3(ray.at.x, 0.025, ray.at.z), float3(0, 0.025, 1)), bank;
  if (photographic_enabled()) {
    bank = photographic_haze(horizon);
  } else {
    bank = atmosphere_radiance(horizon, atmosphere.scatter.z);
  }
  return lerp(above, aerial_perspective(bank, hit), smoothstep(0, 0.02, -ray.at.y));
}
