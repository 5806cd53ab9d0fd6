// A world material pack.
#include "render/packs/material-pack.h"

#include <algorithm>
#include <mutex>

#include "base/text-paths.h"
#include "formats/pictures/png.h"
#include "render/packs/manifest-text.h"
#include "render/packs/material-manifest.h"
#include "render/packs/pack-files.h"

namespace kry::render {
namespace {

namespace fs = std::filesystem;
namespace png = zq::formats::png;

constexpr std::uint64_t max_manifest_bytes = 262144, max_picture_bytes = 32 << 20;
// The largest picture takes 4 x 16,777,216 bytes decoded, or 64 MiB. That is also the smallest
// budget a manifest may set, so a single picture of any permitted size fits into an empty cache.
constexpr std::uint64_t max_side = 8192, max_pixels = 1 << 24;

using ChannelPaths = std::array<fs::path, material_channels>;
using Textures = std::map<fs::path, std::shared_ptr<const Texture>>;

// In the order of `MaterialBinding::maps`, as `read_property` fills it: `build` uses one index for
// both.
constexpr std::array channel_maps{&Material::base_color_map, &Material::normal_map, &Material::orm_map,
                                  &Material::emissive_map};

// 8192 x 2048 is exactly the most pixels allowed; 8192 x 4096 is refused although both sides are
// within bounds. The product is taken in 64 bits and only after the sides have passed, so it
// cannot overflow.
bool bounded_picture(std::uint64_t width, std::uint64_t height) {
  return width >= 1 && width <= max_side && height >= 1 && height <= max_side && width * height <= max_pixels;
}

// Throws for a path that is unsafe as written, but returns nothing for a file that is missing or
// lies outside. `build` needs the second case as a value to compare. Backslashes count as slashes
// in the check, so "a\..\b" has a ".." part on any platform.
std::optional<fs::path> find_file(const fs::path& root, std::string_view relative) {
  refuse_unless(descends_only(with_slashes(relative)), "world material paths must be safe relative file paths");
  return contained_file(root, root / zq::base::path_from_utf8(relative));
}

fs::path resolve(const fs::path& root, std::string_view relative) {
  return or_refuse(find_file(root, relative), "world material file is missing, not regular, or outside the pack");
}

// The size is tested twice, here and within `read_bounded`, so that a file of a bad size and one
// that changes in between get different words.
std::string read_file(const fs::path& path, std::uint64_t limit) {
  refuse_unless(bounded_size(path, limit).has_value(),
                "world material file is empty, unreadable, or exceeds its byte limit");
  return or_refuse(read_bounded(path, limit), "world material file changed size or could not be read completely");
}

// From the back, so that no pixel is overwritten before it has moved.
void add_alpha(std::vector<std::uint8_t>& pixels) {
  // Expects a buffer already sized for four bytes a pixel, with the three-byte pixels packed at
  // its front. With two pixels in 8 bytes, bytes 3 to 5 go to 4 to 7 first, then 0 to 2 to 0 to 3.
  // Source and target overlap, hence the copy in `pixel`.
  for (std::size_t k = pixels.size() / 4; k-- > 0;) {
    const std::uint8_t pixel[] = {pixels[3 * k], pixels[3 * k + 1], pixels[3 * k + 2], 255};
    std::ranges::copy(pixel, &pixels[4 * k]);
  }
}

// Stands in both places of `png::Messages`, so a report through either spoils the picture, even
// when the reader returns success.
void png_failed(void* failed, const char*) { *static_cast<bool*>(failed) = true; }

std::shared_ptr<const Texture> decode_channel(const fs::path& path, std::uint64_t bytes_left) {
  const std::string bytes = read_file(path, max_picture_bytes);
  const png::Bytes file{reinterpret_cast<const std::uint8_t*>(bytes.data()), bytes.size()};
  bool failed = false;
  const png::Messages messages{&failed, png_failed, png_failed};
  png::Info info;
  refuse_unless(png::has_signature(file) && png::read_info(file, messages, info) && !failed,
                "world material channel has an invalid PNG header");
  const bool rgb = info.color_type == png::ColorType::rgb;
  refuse_unless(bounded_picture(info.width, info.height) && info.bit_depth == 8 &&
                    (rgb || info.color_type == png::ColorType::rgba),
                "world material channel requires bounded 8-bit RGB or RGBA pixels");
  const std::uint64_t size = std::uint64_t{4} * info.width * info.height, row = png::row_bytes(info, {});
  // The size comes from the header alone, so a picture beyond the budget is refused before its
  // pixels are allocated.
  refuse_unless(size <= bytes_left, "world material pack exceeds its decoded texture cache budget");
  // With this the decoded rows are sure to fit: `row * info.height` is at most `size`, and `first`
  // below stays within the buffer. A 100 x 10 RGB picture fills 3,000 of its 4,000 bytes until
  // `add_alpha` spreads them.
  refuse_unless(row == (rgb ? 3 : 4) * info.width, "world material channel has inconsistent row sizes");
  Texture texture{info.width, info.height, std::vector<std::uint8_t>(size)};
  const auto result = png::read_image(file, info, {}, messages, std::span{texture.pixels}.first(row * info.height));
  refuse_unless(result == png::ReadResult::complete && !failed,
                "world material channel could not be decoded completely");
  if (rgb) add_alpha(texture.pixels);
  return std::make_shared<const Texture>(std::move(texture));
}

}  // namespace

// Copies of a pack share one of these. `root` and `manifest` are written in `open`, before the
// pack is handed out, and only read afterwards; that is why `has` needs no lock.
struct WorldMaterialPack::Impl {
  struct CachedMaterial {
    std::shared_ptr<const Material> material;
    ChannelPaths paths;
  };

  fs::path root;
  MaterialManifest manifest;

  std::mutex mutex;  // for what follows
  std::map<std::string, CachedMaterial> materials;
  Textures textures;
  // The bytes of the pixels in `textures`, never above `manifest.budget_bytes`. Nothing is taken
  // out of the cache: under a budget of 128 MiB two pictures of 4096 x 4096 use it up, and a third
  // is refused until the pack is opened again.
  std::uint64_t decoded_bytes = 0;

  // What a failed call has decoded is dropped, and counted nowhere.
  std::shared_ptr<const Material> build(const MaterialBinding& binding, const ChannelPaths& paths) {
    auto material = std::make_shared<Material>(binding.material);
    Textures fresh;
    std::uint64_t total = decoded_bytes;
    for (std::size_t channel = 0; channel < material_channels; ++channel) {
      const fs::path& path = paths[channel];
      if (path.empty()) continue;
      // For a path not yet cached this makes an empty entry in `fresh`, never in `textures`.
      // Channels that name the same file find each other's entry, so it is decoded and counted
      // once.
      auto& texture = (textures.contains(path) ? textures : fresh)[path];
      if (!texture) {
        texture = decode_channel(path, manifest.budget_bytes - total);
        // The path is resolved once more after decoding. If a link has been turned elsewhere or
        // the file is gone, the result differs from `path`, and the pixels are not kept.
        refuse_unless(find_file(root, binding.maps[channel]) == path,
                      "world material channel changed its resolved path during decoding");
        total += texture->pixels.size();
      }
      (*material).*channel_maps[channel] = texture;
    }
    textures.merge(fresh);
    decoded_bytes = total;
    return material;
  }

  // The lock is held while pictures are decoded: other lookups wait, and two threads that ask for
  // one key do not decode it twice. Paths are resolved before the cache is asked, so a missing
  // file is refused even for a material already built. When `build` throws, nothing is stored and
  // the next call tries again.
  std::shared_ptr<const Material> material(const std::string& key) {
    const std::lock_guard lock{mutex};
    const auto binding = manifest.bindings.find(key);
    if (binding == manifest.bindings.end()) return nullptr;
    ChannelPaths paths;
    for (std::size_t channel = 0; channel < material_channels; ++channel)
      if (!binding->second.maps[channel].empty()) paths[channel] = resolve(root, binding->second.maps[channel]);
    auto cached = materials.find(key);
    if (cached == materials.end())
      cached = materials.emplace(key, CachedMaterial{build(binding->second, paths), paths}).first;
    refuse_unless(cached->second.paths == paths,
                  "world material binding changed its resolved file path; reopen the pack");
    return cached->second.material;
  }
};

// Reads the manifest but no picture: a missing or broken one comes to light when `material` is
// asked for its key.
std::optional<WorldMaterialPack> WorldMaterialPack::open(const fs::path& folder, std::string& error) {
  error.clear();
  try {
    WorldMaterialPack pack;
    Impl& impl = *(pack.impl_ = std::make_shared<Impl>());
    std::error_code failure;
    // Must be canonical, since `contained` compares it part by part with canonical file paths.
    impl.root = fs::canonical(folder, failure);
    refuse_unless(!failure && fs::is_directory(impl.root, failure), "world material pack directory is unavailable");
    impl.manifest = parse_material_manifest(read_file(resolve(impl.root, "world-materials.tdf"), max_manifest_bytes));
    return pack;
  } catch (const PackRefusal& refusal) {
    error = refusal.what();
  } catch (const std::exception&) {
    error = "world material pack could not be opened safely";
  }
  return std::nullopt;
}

bool WorldMaterialPack::has(std::string_view key) const {
  const auto normal = key_of(key);
  return normal && impl_ && impl_->manifest.bindings.contains(*normal);
}

std::shared_ptr<const Material> WorldMaterialPack::material(std::string_view key, std::string& error) const {
  error.clear();
  try {
    const std::string normal = or_refuse(key_of(key), "world material lookup has an invalid semantic key");
    // A pack without state falls through to null without an error, just like a key that is not
    // bound.
    if (impl_) return impl_->material(normal);
  } catch (const PackRefusal& refusal) {
    error = refusal.what();
  } catch (const std::exception&) {
    error = "world material binding could not be resolved safely";
  }
  return nullptr;
}

bool opaque_pack_texture(const Texture& texture) {
  if (!bounded_picture(texture.width, texture.height)) return false;
  // The loop below trusts this: alpha is at 3, 7, 11 and so on, and the last one is the last byte.
  if (texture.pixels.size() != std::size_t{4} * texture.width * texture.height) return false;
  for (std::size_t alpha = 3; alpha < texture.pixels.size(); alpha += 4)
    if (texture.pixels[alpha] != 255) return false;
  return true;
}

}  // namespace kry::render
