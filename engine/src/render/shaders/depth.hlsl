// Depth passes: what is unseen or cut out of its image casts no shadow and hides nothing.

void depth_pixel(Pixel input) {
  if (cell_visibility(input.world) < SEEN_FROM) discard;
  bool classic = display.w > 0;
  float2 uv = classic ? input.uv : input.uv * uv_transform.xy + uv_transform.zw;
  float4 color;
  if (!classic && material_options.y > 0) {
    color = image.SampleLevel(point_repeat_sample, uv, 0);
  } else {
    color = image.SampleLevel(point_sample, uv, 0);
  }
  if (!classic) color.a *= input.color.a * base_color.a;
  if (construction_color(color, input.world_position.y).a <= (classic ? 0.5 : material_options.z)) discard;
}
