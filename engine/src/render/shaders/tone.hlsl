// The tone pass: linear radiance becomes the colours of the display.

// One triangle that covers the screen.
TonePixel tone_vertex(uint index : SV_VertexID) {
  float2 corner = float2(index == 1 ? 3 : -1, index == 2 ? 3 : -1);
  TonePixel output;
  output.position = float4(corner, 0, 1);
  output.uv = float2(corner.x * 0.5 + 0.5, 0.5 - corner.y * 0.5);
  return output;
}

float4 tone_pixel(TonePixel input) : SV_TARGET {
  float4 radiance = image.SampleLevel(point_sample, input.uv, 0);
  float3 x = clamp(radiance.rgb * physical.y * display.y, 0, 65504);  // far beyond white; its square stays finite
  return float4(linear_to_srgb(x * (2.51 * x + 0.03) / (x * (2.43 * x + 0.59) + 0.14)), saturate(radiance.a));
}
