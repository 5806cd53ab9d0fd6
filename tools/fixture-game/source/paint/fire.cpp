/*
 * Paints fire and smoke as lists of canvases, one for each frame, from seeded noise, so the same
 * arguments give the same pictures. The painters turn a pixel's place and the frame's time into a
 * density or warmth, bend it with clouds, and leave pixels below a threshold unpainted. Fire takes
 * its colour from a ramp that runs from cold to hot, while smoke puffs mix two given colours.
 */
#include "paint/fire.h"

#include "paint/noise.h"

namespace fixture {
namespace {

Colour along(const std::vector<Colour>& ramp, float t) {
  t = std::clamp(t, 0.0f, 1.0f) * static_cast<float>(ramp.size() - 1);
  // The cap at size - 2 lets t = 1 end on the last colour without reading past it, so a ramp needs
  // two colours or more. With seven colours, 0.5 becomes 3.0 and gives exactly ramp[3].
  const std::size_t i = std::min(static_cast<std::size_t>(t), ramp.size() - 2);
  return mix(ramp[i], ramp[i + 1], t - static_cast<float>(i));
}

const std::vector<Colour>& fire_ramp() {
  static const std::vector<Colour> ramp = {rgb(0x2B2522), rgb(0x4A2A1C), rgb(0x9C2A0C), rgb(0xE8641A),
                                           rgb(0xFFB63E), rgb(0xFFEFA8), rgb(0xFFFFFF)};
  return ramp;
}

}  // namespace

Colour heat(float warmth) { return along(fire_ramp(), warmth); }

std::vector<Canvas> burst(const Burst& of) {
  const std::vector<Colour>& ramp = of.ramp.empty() ? fire_ramp() : of.ramp;
  const float half = static_cast<float>(of.side) / 2;
  std::vector<Canvas> out;
  for (int f = 0; f < of.frames; ++f) {
    // Reaches 1 in the last frame, which takes at least two frames.
    const float t = static_cast<float>(f) / static_cast<float>(of.frames - 1);
    // Grows fast, then slows: with a side of 32 it is 4.7 pixels at first, 12.2 halfway and 14.7
    // at the end.
    const float reach = half * 0.92f * (0.32f + 0.68f * (1 - (1 - t) * (1 - t)));
    Canvas frame(of.side, of.side);
    for (int y = 0; y < of.side; ++y)
      for (int x = 0; x < of.side; ++x) {
        // The term with rise moves the centre up; at rise = 1 it ends on the upper edge.
        const float dx = static_cast<float>(x) + 0.5f - half,
                    dy = static_cast<float>(y) + 0.5f - half + of.rise * t * half;
        const float radius = std::hypot(dx, dy) / reach;
        // Lumps that move outwards with the front.
        const float size = half / 3.2f, out_x = dx / (0.55f + 0.45f * t) / size + 40,
                    out_y = dy / (0.55f + 0.45f * t) / size + 40;
        const float lumps = clouds(out_x, out_y, 3, of.seed);
        const float dense = 1.18f - radius + 0.9f * (lumps - 0.5f) -
                            1.25f * smooth(0.25f + 0.55f * of.smoke, 1.12f, t) * (0.55f + lumps * 0.8f);
        if (dense <= 0.18f) continue;
        const float warmth =
            1.25f * dense * (1 - 0.95f * smooth(0.05f, 0.85f, t)) + 0.35f * (lumps - 0.45f) * (1 - t) + 0.08f * lumps;
        frame.at(x, y) = along(ramp, warmth);
      }
    out.push_back(std::move(frame));
  }
  return out;
}

std::vector<Canvas> puff(int side, int frames, Colour light, Colour dark, std::uint32_t seed) {
  const float half = static_cast<float>(side) / 2;
  std::vector<Canvas> out;
  for (int f = 0; f < frames; ++f) {
    const float t = static_cast<float>(f) / static_cast<float>(frames - 1),
                reach = half * (0.34f + 0.66f * std::sqrt(t));
    Canvas frame(side, side);
    for (int y = 0; y < side; ++y)
      for (int x = 0; x < side; ++x) {
        const float dx = static_cast<float>(x) + 0.5f - half, dy = static_cast<float>(y) + 0.5f - half;
        const float lumps = clouds(dx / 5 + 30, dy / 5 + 30 + 2 * t, 2, seed);
        const float dense = 1.15f - std::hypot(dx, dy) / reach + 1.1f * (lumps - 0.5f);
        // Sprites can't be half transparent: what is thin has even gaps instead, and more of them as it drifts apart.
        static constexpr float gaps[2][2] = {{0.1f, 0.6f}, {0.8f, 0.35f}};
        // The thresholds are 0.08, 0.48, 0.64 and 0.28 in each square of 2 x 2 pixels. A density
        // of 0.6 fills three of the four at t = 0, but at t = 1 it counts as 0.15 and fills one.
        if (dense * (1 - 0.75f * t) <= 0.8f * gaps[y & 1][x & 1]) continue;
        frame.at(x, y) = mix(dark, light, 0.5f - 0.5f * (dx + dy) / side + 0.5f * (lumps - 0.5f));
      }
    out.push_back(std::move(frame));
  }
  return out;
}

std::vector<Canvas> flames(int width, int height, int frames, std::uint32_t seed) {
  std::vector<Canvas> out;
  for (int f = 0; f < frames; ++f) {
    Canvas frame(width, height);
    // Dividing by frames, not frames - 1, keeps the last frame from being a copy of the first:
    // climb 8 would show the same noise as climb 0.
    const float climb = static_cast<float>(f) / static_cast<float>(frames) * 8;  // noise rows; it repeats after 8
    for (int y = 0; y < height; ++y)
      for (int x = 0; x < width; ++x) {
        const float across = (static_cast<float>(x) + 0.5f) / static_cast<float>(width) * 2 - 1;
        const float up = 1 - (static_cast<float>(y) + 0.5f) / static_cast<float>(height);
        const float lick = clouds(across * 2.5f + 4, up * -3.5f + climb + 8, 2, seed, 8);
        const float foot = std::max(0.0f, 0.3f - up) / 0.3f;  // round, not cut off
        const float warmth = 1.15f - up * 1.15f - (0.75f + 1.6f * foot * foot) * across * across - 0.5f * foot * foot +
                             1.3f * (lick - 0.5f);
        // The cap stops the ramp just past its sixth colour, so flames stay pale yellow at their
        // hottest and don't turn white.
        if (warmth > 0.3f) frame.at(x, y) = heat(std::min(0.84f, 0.2f + 0.62f * warmth));
      }
    out.push_back(std::move(frame));
  }
  return out;
}

}  // namespace fixture
