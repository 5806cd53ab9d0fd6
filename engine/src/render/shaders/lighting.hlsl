// Light on a surface: from one direction, from the local lights, and from all around.

struct Finish {
  float3 base;
  float metallic, roughness, occlusion;
};

float3 head_on_reflectance(Finish finish) { return lerp(0.04, finish.base, finish.metallic); }

float3 direct_brdf(Finish finish, float3 n, float3 v, float3 l, float3 radiance) {
  float nv = max(dot(n, v), 1e-4), nl = max(dot(n, l), 0);
  if (nl <= 0) return float3(0, 0, 0);
  float3 h = safe_normal(v + l, n);
  float nh = max(dot(n, h), 0), a = finish.roughness * finish.roughness, aa = a * a;
  float spread = nh * nh * (aa - 1) + 1;
  float distribution = aa / max(PI * spread * spread, 1e-8);
  float masking = 0.5 / max(nl * sqrt(nv * nv * (1 - aa) + aa) + nv * sqrt(nl * nl * (1 - aa) + aa), 1e-5);
  float3 f0 = head_on_reflectance(finish);
  float3 fresnel = f0 + (1 - f0) * fifth_power(1 - saturate(dot(v, h)));
  return ((1 - fresnel) * (1 - finish.metallic) * finish.base / PI + distribution * masking * fresnel) * radiance * nl;
}

int local_light_count() { return min((int)display.z, 16); }

bool local_light_source_visible(float3 position) { return cell_visibility(position.xz) >= SEEN_FROM; }

// A light in a hidden cell would give away what happens there.
float3 local_radiance(int index, float3 position) {
  float4 source = local_lights[index].position_radius, color = local_lights[index].color_intensity;
  float apart = length(source.xyz - position);
  if (!(source.w > 0 && apart < source.w)) return float3(0, 0, 0);
  if (!local_light_source_visible(source.xyz)) return float3(0, 0, 0);
  float attenuation = 1 - apart / source.w;
  return color.rgb * color.w * attenuation * attenuation;
}

float3 physical_local_lighting(Finish finish, float3 n, float3 v, float3 position, float visibility) {
  float3 sum = 0;
  int count = visibility < SEEN_FROM ? 0 : local_light_count();
  [loop] for (int i = 0; i < count; ++i) {
    float3 radiance = local_radiance(i, position);
    if (all(radiance == 0)) continue;
    sum += direct_brdf(finish, n, v, safe_normal(local_lights[i].position_radius.xyz - position, n), radiance);
  }
  return sum;
}

float3 filtered_environment_light(Finish finish, float3 n, float nv, float3 reflected) {
  float3 f0 = head_on_reflectance(finish);
  float2 dfg = environment_brdf.SampleLevel(linear_sample, float2(nv, finish.roughness), 0).xy;
  float3 weight = saturate(lerp(dfg.xxx, dfg.yyy, f0) * (1 + f0 * (1 / max(dfg.y, 0.05) - 1)));
  uint width, height, levels;
  specular_environment.GetDimensions(0, width, height, levels);
  float3 specular = specular_environment.SampleLevel(linear_sample, reflected, finish.roughness * (levels - 1)).rgb;
  float3 diffuse = diffuse_environment.SampleLevel(linear_sample, n, 0).rgb;
  float specular_visibility = saturate(pow(max(nv + finish.occlusion, 0), exp2(-16 * finish.roughness - 1)) - 1 + finish.occlusion);
  return (1 - weight) * (1 - finish.metallic) * finish.base * diffuse * finish.occlusion +
         weight * specular * specular_visibility;
}

float3 hemisphere_light(Finish finish, float3 n, float nv, float3 reflected) {
  float3 f0 = head_on_reflectance(finish);
  float3 average = (sky.rgb + ground.rgb) * 0.5, gradient = sky.rgb - ground.rgb;
  float3 diffuse = max(average + gradient * n.y / 3, 0);
  float3 specular = max(average + gradient * reflected.y * (1 - finish.roughness * finish.roughness) * 0.5, 0);
  float3 fresnel = f0 + (max(1 - finish.roughness, f0) - f0) * fifth_power(1 - nv);
  return ((1 - fresnel) * (1 - finish.metallic) * finish.base * diffuse + fresnel * specular) * finish.occlusion;
}

float3 analytic_environment(Finish finish, float3 n, float3 v) {
  float nv = max(dot(n, v), 0);
  float3 reflected = reflect(-v, n);
#if KRY_ENVIRONMENT_PATH
  if (atmosphere.options.x > 0) return filtered_environment_light(finish, n, nv, reflected) * physical.z;
#endif
  return hemisphere_light(finish, n, nv, reflected) * physical.z;
}
