// Materials, world profiles and photographic skies: what is read from a pack, and what is refused.
#include <gmock/gmock.h>

#include "formats/pictures/png.h"
#include "render/packs/damage.h"
#include "render/packs/photographic-environment.h"
#include "render/packs/terrain-material.h"
#include "render/packs/transparent-colours.h"
#include "render/packs/world-profile.h"

namespace kry::render {
namespace {

namespace fs = std::filesystem;
namespace png = zq::formats::png;
using namespace std::string_literals;
using testing::ElementsAre;

// Builds packs of materials, world profiles and photographic skies in temporary folders and checks
// both what is read from them and which error each damage brings. Every kind of pack has one sound
// tree and one load function, which checks the loaded values and turns the outcome into a text
// that is empty on success. The shared helpers then feed that function changed, shortened and
// linked versions of the tree. Pictures are encoded when the program starts, before the trees that
// hold them.
std::string picture(std::vector<std::uint8_t> pixels, png::ColorType type = png::ColorType::rgb, unsigned rows = 1) {
  png::Image image{};
  image.width = pixels.size() / png::channel_count(type) / rows;
  image.height = rows;
  image.color_type = type;
  image.pixels = pixels;
  std::vector<std::uint8_t> file;
  EXPECT_TRUE(png::write(image, file));
  return {file.begin(), file.end()};
}

// Keys, file endings and blanks vary on purpose. One picture, maps/b.png, serves as rock's normal
// map and as dust's colour and orm map. The manifest does not name clear.png and grey.png; they
// wait for damages that point a material at them.
const Tree materials = {
    {"world-materials.tdf",
     "[world-materials]{version=1;\n"
     "[Texture:Terrain-Rock]{base-color=maps/a.png;normal=maps/b.png;roughness= 0.5 ;world-tile-size=32;}\n"
     "[texture:terrain-dust]{base-color=maps/b.png;orm=maps/b.png;metallic=0.25;}\n"
     "[texture:terrain-gravel]{base-color=c.PNG;}\n"
     "[default:water]{base-color-factor=0.1,0.2,0.3,0.4;alpha-mode=blend;uv-transform=2,3,-1,1e0;}}"},
    {"maps/a.png", picture({1, 2, 3, 4, 5, 6})},
    {"maps/b.png", picture({7, 8, 9})},
    {"c.PNG", picture({10, 11, 12, 255}, png::ColorType::rgba)},
    {"clear.png", picture({10, 11, 12, 254}, png::ColorType::rgba)},
    {"grey.png", picture({10}, png::ColorType::grey)}};

// Three by two heights, all 10, at a spacing of 16.
const Terrain level_ground{3, 2, 16, {10, 10, 10, 10, 10, 10}};

// Opening alone does not show damage to pictures, so the terrain material is built as well, which
// needs rock, dust and gravel.
std::string load_ground(const fs::path& folder) {
  std::string error;
  const auto pack = WorldMaterialPack::open(folder, error);
  const bool built = pack && build_terrain_material(level_ground, *pack, error);
  EXPECT_EQ(built, error.empty());
  return error;
}

TEST(MaterialPack, HandsOutItsMaterialsAndSharesTheirPictures) {
  const TemporaryFolder folder;
  write_tree(folder.path(), materials);
  std::string error;
  const auto pack = WorldMaterialPack::open(folder.path(), error).value();
  const auto rock = pack.material("texture:terrain-rock", error), water = pack.material("default:Water", error);
  ASSERT_TRUE(rock && water) << error;
  // The file has three channels, and the missing alpha is filled with 255.
  EXPECT_THAT(rock->base_color_map->pixels, ElementsAre(1, 2, 3, 255, 4, 5, 6, 255));
  // Equal pointers: both materials share the one decoded picture.
  EXPECT_EQ(rock->normal_map, pack.material("texture:terrain-dust", error)->base_color_map);
  EXPECT_EQ(water->base_color, (Vec4{0.1f, 0.2f, 0.3f, 0.4f}));
  // The last two numbers of uv-transform are the offset.
  EXPECT_EQ(water->uv_offset, (Vec2{-1, 1}));
  EXPECT_TRUE(water->translucent);
  // A key that the pack lacks gives no material and no error, so callers have to test both.
  EXPECT_FALSE(pack.material("default:object", error));
  EXPECT_EQ(error, "");

  const auto ground = build_terrain_material(level_ground, pack, error);
  // The ground measures (3 - 1) * 16 = 32 by (2 - 1) * 16 = 16, and rock's tile size is 32, hence
  // 1 and 0.5.
  EXPECT_EQ(ground->uv_scale, (Vec2{1, 0.5f}));
  // Rock's own 0.5 is passed over for 0.82, as rock has no orm map.
  EXPECT_THAT(ground->terrain_layers->roughness, ElementsAre(0.82f, 0.8f, 0.9f)) << "the pack's only with an orm map";
  EXPECT_THAT(ground->terrain_layers->metallic, ElementsAre(0, 0.25f, 0));
  // All heights are 10, yet the top is 11, so the range of heights does not shrink to nothing.
  EXPECT_EQ(ground->terrain_layers->max_height, 11);
  EXPECT_FALSE(build_terrain_material(level_ground, pack, {"texture:a", "texture:b", "texture:c"}, error));
  EXPECT_EQ(error, "");

  // The link stays within the pack and leads to a good picture. It is refused because the path no
  // longer resolves to the file that was bound at opening.
  fs::remove(folder / "maps/a.png");
  fs::create_symlink("b.png", folder / "maps/a.png");
  EXPECT_FALSE(pack.material("texture:terrain-rock", error));
  EXPECT_EQ(error, "world material binding changed its resolved file path; reopen the pack");
}

TEST(MaterialPack, RefusesDamage) {
  const std::string invalid = "world material property is invalid or outside its supported range: ";
  const std::string outside = "world material file is missing, not regular, or outside the pack";
  // The version is compared as text, so 01 fails. Blanks around a number pass, but a plus sign on
  // the cache size does not. Names of properties ignore case, which makes ORM a second orm, while
  // the value Blend is not taken for blend. A path with .. is refused even where it leads back to
  // the same file. An alpha of 254 is already too little for an opaque terrain layer.
  expect_refusals(
      materials, "world-materials.tdf",
      {{"version=1;", "version=1;texture-cache-mib= 256 ;", ""},
       {"version=1;", "version=1;texture-cache-mib=+64;",
        "world material texture cache must be an integer from 64 through 512 MiB"},
       {"version=1;", "version=1;name=x;", "world material manifest contains an unsupported root property"},
       {"version=1", "version=01",
        "world material manifest requires one bounded [world-materials] block with version=1"},
       {"version=1", "version=\0"s, "world material manifest contains a null byte"},
       {"c.PNG;", "c.PNG", "world material manifest has unsupported or incomplete structure"},
       {"metallic=", "ORM=", "world material manifest contains a duplicate property"},
       {"metallic=", "shine=", "world material manifest contains an unsupported property"},
       {"terrain-dust", "terrain-rock", "world material manifest has an invalid or duplicate semantic key"},
       {"default:water", "terrain:maps/../a.tnt", "world material manifest has an invalid or duplicate semantic key"},
       {"default:water", "terrain:maps/Embar Plateau.tnt", ""},
       {" 0.5 ", "0.5f", invalid + "roughness"},
       {" 0.5 ", "nan", invalid + "roughness"},
       {",0.4", "", invalid + "base-color-factor"},
       {"blend", "Blend", invalid + "alpha-mode"},
       {"maps/a", "maps/../maps/a", invalid + "base-color"},
       {"maps/a", "/etc/a", invalid + "base-color"},
       {"maps/a", "maps\\a", invalid + "base-color"},
       {"maps/a", "maps/none", outside},
       {"c.PNG", "grey.png", "world material channel requires bounded 8-bit RGB or RGBA pixels"},
       {"c.PNG", "clear.png", "terrain layer albedos require bounded opaque mipmapped standalone pixels"},
       {"c.PNG", "maps/a.png", "terrain rock, dust and gravel require distinct albedo pixels"},
       {"metallic=0.25", "base-color-factor=1,1,0.5,1", "terrain layer albedos require a shared color factor"},
       {"terrain-dust", "other", "terrain layers require all three rock, dust and gravel bindings"}},
      load_ground);
  // The first change spoils the signature at the start of the file, the second its closing chunk,
  // after a sound header.
  expect_refusals(materials, "maps/a.png",
                  {{"PNG", "GIF", "world material channel has an invalid PNG header"},
                   {"IEND", "IE", "world material channel could not be decoded completely"}},
                  load_ground);
  for (const char* file : {"world-materials.tdf", "maps/a.png"}) expect_cuts_refused(materials, file, load_ground);
  for (const char* name : {"world-materials.tdf", "maps", "c.PNG"})
    EXPECT_EQ(load_with_link_out(materials, name, load_ground), outside) << name;
}

// The profile is defined as Desert and referred to as DESERT and desert. The pack's own manifest
// is empty, which is enough here, because load_world_profile accepts the tree without reading
// materials from it.
const Tree profiles = {
    {"world/world-profiles.tdf",
     "[world-profiles]{version=1;\n"
     "[Profile:Desert]{directory=packs/desert;atmosphere=1;rock=Texture:A;dust=texture:b;gravel=texture:c;}\n"
     "[terrain:maps/embar plateau.tnt]{profile=DESERT;}\n"
     "[terrain:maps/other.tnt]{profile=desert;}}"},
    {"world/packs/desert/world-materials.tdf", ""}};

// An empty answer means that the file is sound, not that a profile was found: a map without a
// section gives the same. The values are checked when there is a profile.
std::string load_profile(const fs::path& folder) {
  std::string error;
  if (const auto profile = load_world_profile(folder, "Embar Plateau", error)) {
    // The loader answers with the resolved path, so the expected one is resolved too, in case the
    // temporary folder itself lies behind a link.
    EXPECT_EQ(profile->directory, fs::canonical(folder / "world/packs/desert"));
    EXPECT_THAT(profile->layers, ElementsAre("texture:a", "texture:b", "texture:c"));
    EXPECT_TRUE(profile->atmosphere);
  }
  return error;
}

TEST(WorldProfile, IsFoundOnlyInASoundFile) {
  // Several damages sit in the section of the other map, not of the one asked for, so the whole
  // file must be checked before anything is answered. After embar becomes amber, the map just has
  // no profile. Embar Plateau and texture:a clash with entries that differ from them in case
  // alone.
  expect_refusals(profiles, "world/world-profiles.tdf",
                  {{"other", "another", ""},
                   {"embar", "amber", ""},
                   {"other", "Embar Plateau", "world profile sections must be unique and flat"},
                   {"other.tnt", "other.ota", "world profile has an unsupported section"},
                   {"profile=desert", "profile=moon", "world map refers to an undefined profile"},
                   {"profile=desert", "profile=..", "world map profile is invalid"},
                   {"profile=desert", "name=desert", "world map binding is invalid"},
                   {"packs/desert", "packs/../..", "world profile directory or atmosphere is invalid"},
                   {"Profile:Desert", "Profile:..", "world profile descriptor is invalid"},
                   {"gravel=", "sand=", "world profile has an unsupported property"},
                   {"texture:b", "texture:a", "world profile layers must be distinct"},
                   {"texture:b", "texture:", "world profile layer key is invalid"},
                   {"version=1", "version=2", "world profiles require one bounded version 1 block"}},
                  load_profile);
  expect_cuts_refused(profiles, "world/world-profiles.tdf", load_profile);
  // The folder and the manifest are guarded by separate checks, each with its own message.
  EXPECT_EQ(load_with_link_out(profiles, "world/packs/desert", load_profile),
            "selected world packet escapes its bounded directory");
  EXPECT_EQ(load_with_link_out(profiles, "world/world-profiles.tdf", load_profile),
            "world profile manifest is outside its bounded directory");
}

TEST(WorldProfile, IsNotWantedOfMapsThatPlayersMake) {
  const TemporaryFolder folder;
  write_tree(folder.path(), profiles);
  // Brackets, semicolons and equals signs have a meaning in the file, but in a map's name they
  // must do no more than fail to match. The old error text has to be cleared as well.
  for (const char* name : {"Amber Plateau", "My map [2]", "a;b=c", ""}) {
    std::string error = "old";
    EXPECT_FALSE(load_world_profile(folder.path(), name, error)) << name;
    EXPECT_EQ(error, "") << name;
  }
}

// Two pixels whose colours are all 1024.
const std::string bright_pixels = "\0\x64\0\x64\0\x64\0\x3C\0\x64\0\x64\0\x64\0\x3C"s;
// Numbers come in several legal spellings, such as 2. and .2e1. Two pixels of four half floats
// make the 16 bytes of each picture. The sun's direction has length 1, as 0.36 + 0.64 = 1.
// Lighting restored by 32 reaches 1024 * 32 = 32768, within the range of a half float.
const Tree sky = {
    {"environment.tdf",
     "[Environment]{VERSION=1;visible=sky/seen.raw;visible-width=2.;visible-height=+1;visible-restore=256;"
     "lighting=light.raw;lighting-width=.2e1;lighting-height=1;lighting-restore=32;intensity=2;"
     "yaw-degrees=-90;sun-x=0.6;sun-y=0.8;sun-z=0;sun-r=3;sun-g=2;sun-b=1e+0;}"},
    {"sky/seen.raw", bright_pixels},
    {"light.raw", bright_pixels}};

// This loader throws where the others fill in a text. The prefix is checked once here and cut off,
// so the tables below can leave it out.
std::string load_sky(const fs::path& folder) try {
  const auto environment = load_photographic_environment(folder);
  // Element 7 is the alpha of the second pixel, and 0x3C00 is 1 as a half float.
  EXPECT_EQ(environment->visible->pixels.at(7), 0x3C00);
  EXPECT_EQ(environment->lighting->restore, 32);
  EXPECT_FLOAT_EQ(environment->yaw, -pi / 2);
  EXPECT_EQ(environment->sun_color, (Vec3{3, 2, 1}));
  return "";
} catch (const std::runtime_error& failure) {
  const std::string text = failure.what(), prefix = "environment asset: ";
  EXPECT_TRUE(text.starts_with(prefix)) << text;
  return text.substr(prefix.size());
}

TEST(PhotographicEnvironment, IsReadOnlyFromASoundFolder) {
  // A folder without a manifest is no error; the answer is just empty.
  EXPECT_FALSE(load_photographic_environment(TemporaryFolder{}.path()));
  // Unlike the material manifest, this one takes no blank before a number. A sun-z of 0.02 makes
  // the squared length 1.0004, which is too far from 1. A width of 4 with height 1 breaks the
  // shape of two to one; 4 by 2 keeps it but needs 64 bytes where the file has 16. Restoring by 64
  // gives 65536, just above the largest half float, 65504.
  expect_refusals(sky, "environment.tdf",
                  {{"intensity=2", "intensity=16", ""},
                   {"intensity=2", "intensity=2;more=1", "unsupported manifest structure or version"},
                   {"intensity=2", "brightness=2", "required field is missing"},
                   {"VERSION=1;", "", "required field is missing"},
                   {"intensity=2", "intensity= 2", "numeric field has no decimal mantissa"},
                   {"intensity=2", "intensity=1e", "numeric exponent is malformed"},
                   {"intensity=2", "intensity=0x10", "numeric field has trailing or nondecimal content"},
                   {"sun-y=0.8", "sun-y=-0.8", "numeric field is invalid or out of bounds"},
                   {"sun-z=0", "sun-z=0.02", "solar direction must be a unit vector above the horizon"},
                   {"width=2.", "width=4", "panorama dimensions are invalid"},
                   {"2.;visible-height=+1", "4;visible-height=2", "image size does not match the declared dimensions"},
                   {"restore=32", "restore=3", "storage restoration must be a power of two"},
                   {"restore=32", "restore=64", "solar-separated lighting exceeds the half-float probe range"},
                   {"=light.raw", "=sky/../light.raw", "image path has a traversal component"},
                   {"=light.raw", "=C:\\light.raw", "image path must be relative"},
                   {"=light.raw", "=/etc/passwd", "image path must be relative"},
                   {"=light.raw", "=sky", "image is not a regular contained file"}},
                  load_sky);
  const std::string bad_value = "half-float image must be finite, nonnegative and opaque";
  // Each change hits the high byte of a half float, since the low byte comes first. 0x7C00 is
  // infinity, 0x8000 is minus zero, refused for its sign, and 0x3800 is an alpha of 0.5.
  expect_refusals(sky, "sky/seen.raw",
                  {{"\x64", "\x7C", bad_value}, {"\x64", "\x80", bad_value}, {"\x3C", "\x38", bad_value}}, load_sky);
  expect_cuts_refused(sky, "environment.tdf", load_sky);
  EXPECT_EQ(load_with_link_out(sky, "sky", load_sky), "image escapes the asset directory");
}

TEST(TransparentColours, ComeFromTheNearestPixelThatShows) {
  // The three clear pixels lie between one that is opaque and one with alpha 1, which already
  // counts as showing. The middle one is two steps from both and takes the colour of the left one.
  // Alpha itself stays 0.
  Texture texture{5, 1, {9, 0, 0, 255, 1, 1, 1, 0, 1, 1, 1, 0, 1, 1, 1, 0, 0, 7, 0, 1}};
  dilate_transparent_rgb(texture);
  EXPECT_THAT(texture.pixels, ElementsAre(9, 0, 0, 255, 9, 0, 0, 0, 9, 0, 0, 0, 0, 7, 0, 0, 0, 7, 0, 1));
}

}  // namespace
}  // namespace kry::render
