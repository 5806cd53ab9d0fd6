/*
 * Builds the folder "world": a material pack for each look, a profile for each look and map, and a
 * register of the scenery. `add_world_packs` paints the common scenery once and hands a copy to
 * `add_look`, which adds the planet's three grounds and its boulder. The table `scenery` feeds
 * both `registry` and `common_scenery`, so that the materials named in the one are those bound in
 * the other. Maps come last, since each is tied to a look by the name of its planet.
 */
#include "world-packs.h"

#include <stdexcept>

#include "land/grounds.h"
#include "materials.h"
#include "paint/noise.h"

namespace fixture {
namespace {

// The grounds were painted as they are seen; here the sun and a blue sky are still to fall on them.
constexpr const char* before_daylight = "0.68,0.6,0.5,1";
// For a look without air. It takes away far less blue than the other, 0.92 against 0.5.
constexpr const char* before_sunlight_alone = "0.8,0.84,0.92,1";
// The width and height in texels of the scenery pictures, over which `field` spreads its bumps.
constexpr int scenery_side = 128;

struct Layer {
  GroundKind ground;
  int repeat;          // world units
  float relief;        // texels from the lowest to the highest
  float blending = 0;  // how far it takes on the colour of the planet's common ground
};

// `planet` must match the name in the game's list letter for letter. `name` becomes both the
// folder and the end of the profile's key.
struct Look {
  const char *planet, *name;
  Layer slopes, common, patches;  // the renderer's rock, dust and gravel
  bool air = true;
};

constexpr Layer cliffs{ground_rock, 96, 4, 0.15f};

// Some looks use one ground for several layers, as "Metal" does for all three; the shades in
// `add_look` tell them apart. Blending has no effect on the common layer, which would be mixed
// with itself.
constexpr Look looks[] = {
    {"Green planet", "green", cliffs, {ground_grass, 84, 1.6f}, {ground_meadow, 68, 1.6f, 0.45f}},
    {"Archipelago", "islands", {ground_sand, 104, 3, 0.1f}, {ground_grass, 84, 1.6f}, {ground_meadow, 68, 1.6f, 0.3f}},
    {"Slate", "slate", {ground_rock, 96, 4}, {ground_rock, 128, 3}, {ground_dust, 160, 3, 0.5f}},
    {"Wet Desert", "wet-desert", {ground_earth, 96, 3}, {ground_sand, 128, 3}, {ground_meadow, 68, 1.6f, 0.65f}},
    {"Desert", "desert", {ground_rock, 96, 4, 0.35f}, {ground_sand, 128, 3}, {ground_earth, 88, 3, 0.75f}},
    {"Lava", "lava", {ground_rock, 96, 4, 0.6f}, {ground_ash, 128, 3}, {ground_earth, 88, 3, 0.8f}},
    {"Red Planet", "red", {ground_rock, 96, 4, 0.6f}, {ground_red, 128, 3}, {ground_earth, 88, 3, 0.65f}},
    {"Lunar", "lunar", {ground_rock, 96, 4, 0.75f}, {ground_dust, 160, 3}, {ground_earth, 88, 3, 1}, false},
    {"Metal", "metal", {ground_plate, 96, 2}, {ground_plate, 192, 2}, {ground_plate, 192, 2}},
};

// The alpha stays at 1, as the sum leaves it alone. The ground must have at least one colour.
Colour mean_of(const Ground& ground) {
  Colour sum{};
  for (const Colour& c : ground.colours) sum.r += c.r, sum.g += c.g, sum.b += c.b;
  return scaled(sum, 1.0f / static_cast<float>(ground.colours.size()));
}

// `shade` keeps two layers of one ground apart.
Files layer_maps(const Layer& layer, const Look& look, float shade) {
  const Ground& ground = grounds()[layer.ground];
  // The mean colour that the finished picture is to have. With a blending of 0 it is the ground's
  // own, and with 1 that of the common ground, each times `shade`.
  const Colour own = mean_of(ground),
               wanted = scaled(mix(own, mean_of(grounds()[look.common.ground]), layer.blending), shade);
  return material_maps(ground_side, ground_side, [&](int x, int y) {
    const Colour c = ground.colours[y * ground_side + x];
    // Each channel is stretched by the ratio of the two means, which moves the mean and keeps the
    // pattern: from 0.4 to 0.5, a texel of 0.2 becomes 0.25. No channel's mean may be 0.
    return Texel{{c.r * wanted.r / own.r, c.g * wanted.g / own.g, c.b * wanted.b / own.b},
                 layer.relief * ground.relief[y * ground_side + x]};
  });
}

// `bumps` is the span of the noise over the whole picture: with 16, one texel is a step of 16 /
// 128 = 0.125.
float field(int x, int y, int bumps, int octaves, std::uint32_t seed) {
  const float scale = static_cast<float>(bumps) / scenery_side;
  return clouds(static_cast<float>(x) * scale, static_cast<float>(y) * scale, octaves, seed, bumps);
}

// Fine leaves lie over coarse boughs. The share of `bright` runs from -0.15, where both are 0, to
// 1, where both are 1; `mix` cuts off what is below 0.
Texel foliage(Colour deep, Colour bright, int x, int y) {
  const float leaf = smooth(0.25f, 0.75f, field(x, y, 26, 2, 12)), bough = field(x, y, 6, 2, 13);
  return {mix(deep, bright, 0.65f * leaf + 0.5f * (bough - 0.3f)), 3.5f * leaf + 5 * bough};
}

Texel leaves(int x, int y) { return foliage(rgb(0x2E5226), rgb(0x9CB850), x, y); }
Texel needles(int x, int y) { return foliage(rgb(0x183620), rgb(0x5A8C4A), x, y); }

Texel cactus(int x, int y) {
  // Goes from 1 at both ends of a group of eight texels to 1/7 at its two middle ones. That makes
  // 16 ribs over the picture, which has no seam because 8 divides 128.
  const float rib = std::abs(static_cast<float>(x % 8) - 3.5f) / 3.5f;
  return {mix(rgb(0x4C7444), rgb(0xC0CC84), 0.6f * rib + 0.4f * field(x, y, 6, 2, 14)), 2.5f * rib};
}

Texel glass(int x, int y) {
  const float vein = field(x, y, 5, 3, 15);
  return {mix(rgb(0x34547C), rgb(0xC4DCE4), vein), vein, 0.15f, 0.4f, scaled(rgb(0x3C8FD0), 0.3f * vein)};
}

Texel charred_wood(int x, int y) { return foliage(rgb(0x8A7460), rgb(0xFFE8C8), x, y); }

Texel ore(int x, int y) {
  // A vein runs where the noise crosses 0.5: full within 0.02 of it and gone at 0.07. A noise of
  // 0.545 is 0.045 away, which gives a half. `embers` draws its cracks in the same way.
  const float lumps = field(x, y, 14, 3, 16), vein = 1 - smooth(0.02f, 0.07f, std::abs(field(x, y, 5, 3, 17) - 0.5f));
  return {mix(mix(rgb(0x241E1A), rgb(0x5E5044), lumps), rgb(0xE4F2FF), 0.9f * vein), 4 * lumps, 0.8f - 0.5f * vein,
          0.35f * vein};
}

Texel embers(int x, int y) {
  // The cracks are sunk by 2 texels, and the glow follows them, so the stone between them stays
  // dark.
  const float lumps = field(x, y, 16, 3, 18), crack = 1 - smooth(0.01f, 0.05f, std::abs(field(x, y, 5, 2, 19) - 0.5f));
  return {mix(rgb(0x2C2623), rgb(0x857668), lumps * (1 - crack)), 4 * lumps - 2 * crack, 0.9f, 0,
          scaled(rgb(0xFF7A24), crack)};
}

struct Scenery {
  const char *feature, *family, *material;
  Texel (*texel)(int, int);  // null: the planet's own rock
  std::vector<std::string> more_maps{};
  int repeat = 24;  // world units
};

// Wrecks and walls are not here: they keep their models.
const Scenery scenery[] = {{"FXRock", "rock", "boulder", nullptr},
                           {"FXTree1", "shrub", "leaves", leaves},
                           {"FXTree2", "spire", "needles", needles},
                           {"FXTree3", "palm", "cactus", cactus},
                           {"FXTree4", "crystal", "glass", glass, {"orm", "emissive"}},
                           {"FXStump", "burnt", "charred-wood", charred_wood},
                           {"FXOre", "rock", "ore", ore, {"orm"}, 48},
                           {"FXVent", "vent", "embers", embers, {"emissive"}}};

// Variants are numbered from 1 in the order of the table, across all families. A new row in the
// middle therefore renumbers those after it.
Block registry(const Game& game) {
  Block all{"world-scenery", {}, {}};
  all.set("version", 1);
  int variant = 0;
  for (const Scenery& kind : scenery) {
    const auto feature = std::ranges::find(game.features, kind.feature, &Block::name);
    // A row whose feature the game lacks stops the build here, before an entry is made for it.
    if (feature == game.features.end()) throw std::runtime_error(std::string("there is no feature ") + kind.feature);
    Block& entry = all.add("feature:" + feature->name);
    entry.set("family", kind.family), entry.set("variant", ++variant),
        entry.set("description", feature->get("description"));
    entry.set("material", std::string("texture:") + kind.material), entry.set("height", feature->number("height"));
  }
  return all;
}

// Every planet holds all of it: a pack may name no file outside itself.
MaterialPack common_scenery() {
  MaterialPack pack;
  for (const Scenery& kind : scenery) {
    // The boulder is left out, as it takes on the colours of a planet. `add_look` binds it under
    // the same key, "texture:boulder", that the register names.
    if (!kind.texel) continue;
    Block& material = pack.bind(std::string("texture:") + kind.material,
                                material_maps(scenery_side, scenery_side, kind.texel, kind.more_maps));
    material.set("base-color-factor", "0.9,0.9,0.85,1"), material.set("world-tile-size", kind.repeat);
  }
  return pack;
}

// `pack` is taken by value: every look adds its grounds to a fresh copy of the common scenery, and
// not to the grounds of the look before.
void add_look(Files& files, Block& profiles, const Look& look, MaterialPack pack) {
  const std::string folder = std::string("packs/") + look.name;
  Block& profile = profiles.add(std::string("profile:") + look.name);
  profile.set("directory", folder), profile.set("atmosphere", look.air);
  // The role names both the profile's entry and the texture. The key is read back from the profile
  // for the binding, so the two cannot differ.
  const auto bind = [&](const std::string& role, const Layer& layer, float shade) {
    profile.set(role, "texture:terrain-" + role);
    Block& material = pack.bind(profile.get(role), layer_maps(layer, look, shade));
    material.set("base-color-factor", look.air ? before_daylight : before_sunlight_alone);
    material.set("world-tile-size", layer.repeat);
  };
  // The common ground keeps its full brightness and the others are darkened a little. Otherwise
  // the dust and gravel of "Metal", which are the same layer, would look alike.
  bind("rock", look.slopes, 0.92f), bind("dust", look.common, 1), bind("gravel", look.patches, 0.96f);
  // The repeat of 0 is not used: `layer_maps` does not read it, and the tile size is set below.
  // The blending is that of the slopes, so stones take on as much of the common ground as these
  // do.
  Block& boulder = pack.bind("texture:boulder", layer_maps({ground_rock, 0, 4, look.slopes.blending}, look, 1));
  boulder.set("world-tile-size", 64), boulder.set("roughness", "0.9");
  pack.add_to(files, "world/" + folder + "/");
}

}  // namespace

void add_world_packs(Files& files, const Game& game) {
  Block profiles{"world-profiles", {}, {}};
  profiles.set("version", 1);
  const MaterialPack common = common_scenery();
  // Every look is written, also one whose planet no map uses.
  for (const Look& look : looks) add_look(files, profiles, look, common);
  for (const auto& [map, planet] : game.planets) {
    const auto look = std::ranges::find(looks, planet, &Look::planet);
    // A planet without a look stops the build, so no map is left without a profile.
    if (look == std::end(looks)) throw std::runtime_error("the 3D view has no look for " + planet);
    profiles.add("terrain:" + lower(map)).set("profile", look->name);
  }
  // Written after both loops, because each of them adds to the profiles.
  files["world/world-profiles.tdf"] = bytes_of(text_of(profiles));
  files["world/scenery.tdf"] = bytes_of(text_of(registry(game)));
}

}  // namespace fixture
