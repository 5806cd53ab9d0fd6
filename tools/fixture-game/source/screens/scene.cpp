/*
 * Paints landscapes that serve as backgrounds: a shore in the evening, a shore with two armies,
 * and the land of a planet. Each starts from a Land that is rendered through its tiles into a
 * Canvas. Trees, features and units are then laid on top, shadows before what throws them, and
 * dimming comes last so that it tints everything alike. Tree and feature sprites are taken from
 * game.stills and units from game.units, so these have to be filled before a scene is asked for.
 */
#include "screens/scene.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "land/worlds.h"
#include "paint/letters.h"
#include "paint/noise.h"
#include "units/model.h"
#include "units/unit-models.h"

namespace fixture {
namespace {

// Builds a coast with water towards the top of the picture and land below, from waves and noise
// that depend on position alone, so an extent gives the same shore each time.
Land shore(Extent extent) {
  Land land;
  land.width = extent.width / cell_pixels, land.height = extent.height / cell_pixels + 5, land.sea_level = 40;
  // The number of rows is made even because a tile spans two cells, as the lookup in picture_of
  // shows.
  land.height += land.height % 2;
  for (int j = 0; j < land.height; ++j)
    for (int k = 0; k < land.width; ++k) {
      const auto x = static_cast<float>(k * cell_pixels), z = static_cast<float>(j * cell_pixels);
      const float coast = z - 130 - 70 * std::sin(x / 130) + 170 * (drifts(x / 200, z / 200, 3, 71) - 0.5f);
      const float hill = smooth(0.5f, 0.62f, drifts(x / 150, z / 150, 3, 72)) * smooth(90, 200, coast);
      // From deep water at 12 the ground climbs by 34 to 46, just above the sea level of 40, then
      // by 14 to 60 inland and by up to 34 on hills. The highest sum, 94, fits the byte.
      land.heights.push_back(
          static_cast<std::uint8_t>(12 + 34 * smooth(-60, 20, coast) + 14 * smooth(20, 120, coast) + 34 * hill));
    }
  land.grounds = [](float x, float z) {
    Grounds g;
    // Grass is 1 everywhere, while meadow can reach 2.5 and earth 3 where their noise is high, so
    // each can outweigh it in patches.
    g.grass = 1, g.meadow = 2.5f * smooth(0.5f, 0.6f, drifts(x / 130, z / 130, 4, 73)),
    g.earth = 3 * smooth(0.6f, 0.68f, drifts(x / 110, z / 110, 3, 74));
    return g;
  };
  return land;
}

// Reads each pixel through the tile map. A row of the map has land.width / 2 tiles, and a tile
// holds 1024 pixels, 32 by 32: pixel (70, 40) lies in column 2 and row 1, at 8 * 32 + 6 = 262
// within the tile.
Canvas picture_of(const Land& land, Extent extent) {
  const PaintedLand painted = paint_land(land);
  Canvas out(extent.width, extent.height);
  for (int y = 0; y < extent.height; ++y)
    for (int x = 0; x < extent.width; ++x) {
      const std::size_t tile =
          painted.tile_map[static_cast<std::size_t>(y / tile_pixels * (land.width / 2) + x / tile_pixels)];
      out.at(x, y) = palette_colour(
          painted.tiles[tile * 1024 + static_cast<std::size_t>(y % tile_pixels * tile_pixels + x % tile_pixels)]);
    }
  return out;
}

// Darkens what is there instead of painting a colour, so where two shadows of depth 0.3 overlap,
// 0.7 * 0.7 = 0.49 of the brightness remains. Parts beyond the edge are skipped.
void lay_shadow(Canvas& scene, const Canvas& figure, int left, int top, float depth = 0.45f) {
  for (int y = 0; y < figure.height; ++y)
    for (int x = 0; x < figure.width; ++x)
      if (figure.at(x, y).a > 0.5f && scene.inside(left + x, top + y))
        scene.at(left + x, top + y) = scaled(scene.at(left + x, top + y), 1 - depth);
}

// Places are given for a scene of 640 by 480 and scaled to the real size wherever they are used.
struct Actor {
  const char* unit;
  int x, y;
  float turn;
};

// Whether a tree with its foot there would stand under one of them, or reach into him.
bool in_the_way(const Canvas& scene, const std::vector<Actor>& actors, int x, int y) {
  return std::ranges::any_of(actors, [&](const Actor& actor) {
    // Reaches further down than up, as a tree rises from its foot and would cover someone standing
    // behind it. An actor at (70, 300) in a full-size scene keeps feet out of x 25 to 115 and y
    // 271 to 369.
    const int across = x - actor.x * scene.width / 640, down = y - actor.y * scene.height / 480;
    return std::abs(across) < 46 && down > -30 && down < 70;
  });
}

void plant(const Game& game, Canvas& scene, const Land& land, std::uint32_t seed,
           const std::vector<Actor>& actors = {}) {
  Dice dice(seed);
  // Rows run from back to front, so nearer trees cover farther ones. They continue 30 beyond the
  // lower edge, because the crown of a tree rooted there can still reach into the picture.
  for (int y = 40; y < scene.height + 30; y += 13)
    for (int i = 0; i < scene.width / 70; ++i) {
      const auto x = dice.between(0, static_cast<float>(scene.width));
      const bool wood =
          drifts(x / 120, static_cast<float>(y) / 120, 3, 75) > 0.56f && land.height_at(x, static_cast<float>(y)) > 52;
      if (!wood || dice.unit() > 0.6f) continue;
      // Drawn before the check for actors, so a tree left out for their sake uses up as many
      // throws as one that is planted, and the rest of the wood stays the same with or without an
      // army.
      const std::string kind = dice.unit() < 0.5f ? "tree1" : "tree2";
      if (in_the_way(scene, actors, static_cast<int>(x), y)) continue;
      for (const char* part : {"shad", ""}) {
        const Sprite& sprite = game.stills.at(kind + part);
        const int left = static_cast<int>(x) - sprite.origin_x, top = y - sprite.origin_y;
        if (*part) {
          lay_shadow(scene, to_canvas(sprite), left, top, 0.3f);
        } else {
          scene.lay(to_canvas(sprite), left, top);
        }
      }
    }
}

// Shadows lie on the land, what throws them stands on it, the nearest in front.
void lay_features(const Game& game, Canvas& scene, MapPlan& plan) {
  std::ranges::sort(plan.placed, {}, &PlacedFeature::row);
  for (const PlacedFeature& placed : plan.placed) {
    const std::string& name = plan.features[static_cast<std::size_t>(placed.kind)];
    // The result is used without a check, so each feature of the plan has to exist in
    // game.features.
    const Block& block = *std::ranges::find(game.features, name, &Block::name);
    const auto corner = [&](const Sprite& sprite) {
      // The sprite's origin goes to the middle of the footprint. Multiplying before halving keeps
      // the half cell of odd sizes: column 3 with a footprint of 1 gives 3.5 cells.
      return std::pair{placed.column * cell_pixels + block.number("footprintx", 1) * cell_pixels / 2 - sprite.origin_x,
                       placed.row * cell_pixels + block.number("footprintz", 1) * cell_pixels / 2 - sprite.origin_y};
    };
    if (const auto shadow = game.stills.find(block.get("seqnameshad")); shadow != game.stills.end()) {
      const auto [left, top] = corner(shadow->second);
      lay_shadow(scene, to_canvas(shadow->second), left, top, 0.3f);
    }
    if (const auto still = game.stills.find(block.get("seqname")); still != game.stills.end()) {
      const auto [left, top] = corner(still->second);
      scene.lay(to_canvas(still->second), left, top);
    }
  }
}

void enlist(const Game& game, Canvas& scene, const std::vector<Actor>& actors) {
  for (const Actor& actor : actors)
    for (const Block& unit : game.units) {
      // An actor whose name matches no unit is left out without an error.
      if (unit.name != actor.unit) continue;
      const Canvas figure =
          battlefield_view(unit_model(game, unit), unit.get("side") == "CORE" ? 1 : 0, 3, actor.turn).reduced(2);
      // The place in the list of actors is the middle of the figure, so half of its size is taken
      // off. Those later in the list are laid over earlier ones.
      const int left = actor.x * scene.width / 640 - figure.width / 2,
                top = actor.y * scene.height / 480 - figure.height / 2;
      lay_shadow(scene, figure, left + 5, top + 5);
      scene.lay(figure, left, top);
    }
}

// Evening: blue above, dark at the rims.
void dim(Canvas& scene, Colour tint, float by) {
  for (int y = 0; y < scene.height; ++y)
    for (int x = 0; x < scene.width; ++x) {
      const float u = static_cast<float>(x) / static_cast<float>(scene.width) - 0.5f,
                  v = static_cast<float>(y) / static_cast<float>(scene.height) - 0.5f;
      Colour& c = scene.at(x, y);
      // The tint comes first, then a darkening by distance from the centre, which takes away up to
      // half. It begins at 0.3; a corner lies at about 0.71, close to its full strength at 0.75.
      c = scaled(mix(c, tint, by), 1 - 0.5f * smooth(0.3f, 0.75f, std::hypot(u, v)));
    }
}

Canvas evening(const Game& game, Colour tint, Extent extent) {
  const Land land = shore(extent);
  Canvas out = picture_of(land, extent);
  // The seed is the one that battle_scene uses, so at the same extent both show the same shore,
  // with the same trees except where armies stand.
  plant(game, out, land, 5);
  dim(out, tint, 0.62f);
  return out;
}

}  // namespace

// A wide faint stroke makes the glow, and a narrow one, mixed towards white, lies on top as the
// core.
void draw_beam(Canvas& scene, float x0, float y0, float x1, float y1, Colour colour) {
  paint(
      scene,
      [&](float x, float y) {
        return Stroke{x0, y0, x1, y1, 2.4f}(x, y);
      },
      faded(colour, 0.35f));
  paint(scene, Stroke{x0, y0, x1, y1, 0.9f}, mix(colour, rgb(0xFFFFFF), 0.6f));
}

Canvas dusk_scene(const Game& game, Extent extent) {
  // Painted at the first call and kept for the rest of the run, so it shows the sprites of the
  // game passed then. Other extents are painted anew at each call.
  static const Canvas screen = evening(game, rgb(0x0C1622), {});  // many pictures begin with it
  return extent.width == screen.width && extent.height == screen.height ? screen : evening(game, rgb(0x0C1622), extent);
}

Canvas ember_scene(const Game& game, Extent extent) { return evening(game, rgb(0x2A1008), extent); }

Canvas planet_scene(const Game& game, const std::string& planet, Extent extent) {
  MapPlan plan("", "", extent.width / cell_pixels);
  // Derived from the letters of the name, so a planet looks the same in every run.
  const std::uint32_t seed = std::accumulate(planet.begin(), planet.end(), 0u);  // no two planets have the same hills
  settle(game, plan, planet, {{}, 40, 0.8f, seed});
  Canvas out = picture_of(plan.land, extent);
  // Sorts the plan's features by row while laying them, so the plan is changed, though not used
  // again afterwards.
  lay_features(game, out, plan);
  dim(out, rgb(0x0A1016), 0.5f);
  return out;
}

Canvas battle_scene(const Game& game, bool firing, Extent extent) {
  const Land land = shore(extent);
  Canvas out = picture_of(land, extent);
  const std::vector<Actor> armies = {
      {"ARMFLASH", 70, 300, -1.2f}, {"ARMPW", 140, 262, -1.4f}, {"ARMPW", 52, 236, -1.5f},   {"ARMSAM", 36, 372, -1.2f},
      {"ARMWAR", 128, 350, -1.3f},  {"CORAK", 508, 262, 1.4f},  {"CORMIST", 590, 300, 1.2f}, {"CORAK", 560, 226, 1.5f},
      {"CORFAV", 500, 352, 1.0f},   {"CORAK", 596, 384, 1.3f}};
  // Trees are planted before the armies are laid, but have to know their places already in order
  // to keep clear of them.
  plant(game, out, land, 5, armies);
  enlist(game, out, armies);
  if (firing) {
    const float across = static_cast<float>(extent.width) / 640, down = static_cast<float>(extent.height) / 480;
    // The ends lie near the actors at (70, 300) and (508, 262), those of the second beam near
    // (140, 262) and (560, 226). They are separate numbers, so whoever moves one of these actors
    // has to move the beam as well.
    draw_beam(out, 84 * across, 300 * down, 494 * across, 264 * down, rgb(0xFF4433));
    draw_beam(out, 156 * across, 258 * down, 546 * across, 228 * down, rgb(0xFFB347));
  }
  dim(out, rgb(0x14243A), 0.28f);
  return out;
}

}  // namespace fixture
