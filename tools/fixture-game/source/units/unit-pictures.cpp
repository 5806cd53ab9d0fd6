// Portraits of the units: for the information panel and for the build buttons.
#include "units/unit-pictures.h"

#include "game-files.h"
#include "paint/noise.h"
#include "units/model.h"
#include "units/unit-models.h"

namespace fixture {
namespace {

// The ground and the sky that a unit stands before, in the colours of its home.
Canvas stage(int side, const std::string& home, const std::string& moves) {
  const bool core = home == "CORE";
  const Colour sky = core ? rgb(0x4A2C30) : rgb(0x24405E), haze = core ? rgb(0xC58A5E) : rgb(0x9CC3D4);
  const Colour ground = core ? rgb(0x5C4634) : rgb(0x4C6240), water = rgb(0x2A5F7E);
  // Behind a flyer the sky fills nearly the whole picture; for the others it ends about halfway
  // down.
  const float horizon = moves == "air" ? 0.95f : 0.52f;
  Canvas out(side, side);
  for (int y = 0; y < side; ++y)
    for (int x = 0; x < side; ++x) {
      const float u = static_cast<float>(x) / static_cast<float>(side),
                  v = static_cast<float>(y) / static_cast<float>(side);
      const float cloud = clouds(u * 3, v * 9, 3, 17);
      Colour c = mix(sky, haze, smooth(0, horizon, v) * 0.8f + 0.35f * (cloud - 0.5f));
      if (v > horizon) {
        // `near` runs from 0 at the horizon to 1 at the bottom. Dividing by it, plus a little to
        // avoid zero, makes the grain finer towards the horizon, as on a plain seen from above.
        const float near = (v - horizon) / (1 - horizon),
                    grain = clouds(u * 7 / (0.3f + near), 5 / (0.15f + near), 2, 18);
        c = mix(mix(haze, moves == "water" ? water : ground, 0.45f + 0.55f * near), rgb(0x10141A),
                0.1f + 0.22f * grain);
      }
      const float corner = std::hypot(u - 0.5f, v - 0.5f);
      out.at(x, y) = scaled(c, 1.05f - 0.55f * smooth(0.35f, 0.75f, corner));
    }
  return out;
}

// Flying is asked first, so a flyer with a water depth still counts as air.
std::string way_of(const Block& unit) {
  if (unit.number("canfly")) return "air";
  return unit.number("minwaterdepth") > 0 ? "water" : "land";
}

}  // namespace

Canvas unit_picture(const Game& game, const Block& unit, int side) {
  const std::string home = unit.get("side"), way = way_of(unit);
  Canvas out = stage(side, home, way);
  const Canvas figure = portrait(unit_model(game, unit), home == "CORE" ? 1 : 0, side);
  if (way != "air") {
    const auto full = static_cast<float>(side);
    for (int y = 0; y < side; ++y)
      for (int x = 0; x < side; ++x) {
        // An oval shadow under the unit, where d is 1 on the rim. With side 96 its centre is at
        // (53.8, 80.6) and it reaches 40.3 sideways and 12.5 up and down. A flyer gets none.
        const float d = std::hypot((static_cast<float>(x) - full * 0.56f) / (full * 0.42f),
                                   (static_cast<float>(y) - full * 0.84f) / (full * 0.13f));
        out.lay(x, y, rgb(0x0A0D12), 0.55f * (1 - smooth(0.35f, 1, d)));
      }
  }
  // The figure comes last, so that it covers the shadow and the ground.
  out.lay(figure, 0, 0);
  return out;
}

void add_unit_pictures(Game& game) {
  for (const Block& unit : game.units)
    game.picture("unitpics/" + lower(unit.name) + ".pcx", unit_picture(game, unit, 96));
}

}  // namespace fixture
