// A sky from photographs.
#include "render/packs/photographic-environment.h"

#include <algorithm>

#include "base/text-paths.h"
#include "render/packs/manifest-text.h"
#include "render/packs/pack-files.h"

namespace kry::render {
namespace {

namespace fs = std::filesystem;

// With the width twice the height, the pixel limit allows at most 5792 x 2896. At 8 bytes a pixel
// two such panoramas exceed the resident limit, while two of 4096 x 2048 take 64 MiB each and fit.
constexpr std::uint64_t max_environment_bytes = 65536, max_sky_pixels = 1 << 24, max_resident_bytes = 192 << 20;
// One for the version, four for each of the two panoramas, two for intensity and yaw, and six for
// the sun. Each is required by name, so with exactly this count there is no room for an unknown or
// repeated one. A new field must raise it.
constexpr unsigned manifest_values = 17;
constexpr double radians_to_the_degree = 0.0174532925199433;

std::string_view required(const tdf::Block& section, const std::string& key) {
  const std::string_view text = value_of(section, key.c_str());
  refuse_unless(!text.empty(), "required field is missing");
  return text;
}

// Says what is wrong with a number's spelling.
void check_decimal(std::string_view text) {
  // Takes one byte off the front if it is among `bytes`. At the end of the text `substr` is empty,
  // so nothing is found and the loop in `digits` stops.
  const auto take = [&](std::string_view bytes) {
    const bool found = has_any(text.substr(0, 1), bytes);
    text.remove_prefix(found);
    return found;
  };
  const auto digits = [&] {
    bool any = false;
    while (take("0123456789")) any = true;
    return any;
  };
  take("+-");
  // Digits on one side of the point are enough: "5." and ".5" pass, "." does not. The declarations
  // run in order, so the whole part is taken before the point is looked for.
  const bool whole = digits(), fraction = take(".") && digits();
  refuse_unless(whole || fraction, "numeric field has no decimal mantissa");
  if (take("eE")) {
    take("+-");
    refuse_unless(digits(), "numeric exponent is malformed");
  }
  refuse_unless(text.empty(), "numeric field has trailing or nondecimal content");
}

double number(const tdf::Block& section, const std::string& key, double low, double high) {
  const std::string_view text = required(section, key);
  check_decimal(text);
  return or_refuse(decimal_number(text, low, high), "numeric field is invalid or out of bounds");
}

fs::path image_path(const fs::path& folder, std::string_view written) {
  const std::string text = with_slashes(written);
  // Backslashes are slashes by now, so "c:\sky" is caught as "c:/sky", with ":/" at position 1.
  refuse_unless(!text.starts_with('/') && text.find(":/") != 1, "image path must be relative");
  for (const std::string_view part : split(text, '/'))
    refuse_unless(part != "." && part != "..", "image path has a traversal component");
  // Throws a filesystem error of its own when the image does not exist. `folder` must be canonical
  // for the comparison that follows.
  const fs::path image = fs::canonical(folder / zq::base::path_from_utf8(text));
  refuse_unless(image == folder || contained(folder, image), "image escapes the asset directory");
  refuse_unless(fs::is_regular_file(image), "image is not a regular contained file");
  return image;
}

// `resident_bytes` runs on from one panorama to the next, so the limit holds for both together.
// Sizes are settled before any pixels are allocated.
std::shared_ptr<const LinearPanorama> panorama(const fs::path& folder, const tdf::Block& section,
                                               const std::string& key, std::uint64_t& resident_bytes) {
  const double width = number(section, key + "-width", 2, 8192), height = number(section, key + "-height", 1, 4096);
  // A whole height and a width of exactly twice that make the width whole too, so the casts below
  // lose nothing.
  refuse_unless(height == std::floor(height) && width == 2 * height && width * height <= max_sky_pixels,
                "panorama dimensions are invalid");
  LinearPanorama result{static_cast<std::uint32_t>(width), static_cast<std::uint32_t>(height)};
  result.restore = static_cast<float>(number(section, key + "-restore", 1, 256));
  int exponent = 0;
  // `frexp` gives a fraction from 0.5 up to 1, and exactly 0.5 for a power of two: 8 is 0.5 x 2^4
  // and passes, 6 is 0.75 x 2^3 and is refused.
  refuse_unless(std::frexp(result.restore, &exponent) == 0.5f, "storage restoration must be a power of two");
  const std::uint64_t values = std::uint64_t{4} * result.width * result.height, bytes = 2 * values;
  resident_bytes += bytes;
  refuse_unless(resident_bytes <= max_resident_bytes, "panoramas exceed the bounded resident byte budget");

  const fs::path image = image_path(folder, required(section, key));
  refuse_unless(fs::file_size(image) == bytes, "image size does not match the declared dimensions");
  result.pixels.resize(values);
  // The bytes land in the pixels unchanged: the file is bare half floats in the machine's own byte
  // order, with no header.
  refuse_unless(read_exactly(image, {reinterpret_cast<char*>(result.pixels.data()), bytes}) == FileRead::complete,
                "image read did not match checked size");
  const float peak = or_refuse(peak_radiance(result), "half-float image must be finite, nonnegative and opaque");
  // The peak already includes `restore`, so a stored 1000 with a restore of 256 is too bright for
  // lighting. The visible panorama may be that bright.
  refuse_unless(key != "lighting" || peak <= brightest_half,
                "solar-separated lighting exceeds the half-float probe range");
  return std::make_shared<const LinearPanorama>(std::move(result));
}

PhotographicEnvironment read_environment(const fs::path& folder, const fs::path& manifest) {
  refuse_unless(bounded_size(manifest, max_environment_bytes).has_value(), "manifest exceeds the bounded text limit");
  const auto document =
      parse_manifest(or_refuse(read_bounded(manifest, max_environment_bytes), "manifest read failed"));
  const tdf::Block* section = tdf::find_child(&document.root, "environment");
  // The count comes before the other fields are read. The range from 1 to 1 admits other spellings
  // of one, such as "1.0".
  refuse_unless(section && number(*section, "version", 1, 1) == 1 && document.root.child_count == 1 &&
                    section->child_count == 0 && section->property_count == manifest_values,
                "unsupported manifest structure or version");
  const auto single = [&](const char* key, double low, double high) {
    return static_cast<float>(number(*section, key, low, high));
  };
  const fs::path root = fs::canonical(folder);
  std::uint64_t resident_bytes = 0;
  PhotographicEnvironment environment;
  environment.visible = panorama(root, *section, "visible", resident_bytes);
  environment.lighting = panorama(root, *section, "lighting", resident_bytes);
  environment.intensity = single("intensity", 0.001, 16);
  environment.yaw = static_cast<float>(number(*section, "yaw-degrees", -360, 360) * radians_to_the_degree);
  environment.sun_direction = {single("sun-x", -1, 1), single("sun-y", 0, 1), single("sun-z", -1, 1)};
  // The vector is checked, not normalised: (0.6, 0.8, 0) passes, (0.6, 0.7, 0) with a length of
  // about 0.92 does not. The lower bound of 0 on "sun-y" keeps the sun from going below the
  // horizon.
  refuse_unless(std::abs(length(widen(environment.sun_direction)) - 1) <= 0.0001,
                "solar direction must be a unit vector above the horizon");
  environment.sun_color = {single("sun-r", 0, 4096), single("sun-g", 0, 4096), single("sun-b", 0, 4096)};
  return environment;
}

}  // namespace

std::optional<float> peak_radiance(const LinearPanorama& panorama) {
  // As whole numbers, half floats that are not negative keep their order. The negative ones lie above infinity.
  constexpr std::uint16_t one = 0x3C00, infinity = 0x7C00;
  std::uint16_t most = 0;
  // Needs four values to each pixel, or `k + 3` would run past the end. Without pixels the peak is
  // 0.
  for (std::size_t k = 0; k < panorama.pixels.size(); k += 4) {
    most = std::max({most, panorama.pixels[k], panorama.pixels[k + 1], panorama.pixels[k + 2]});
    // One comparison catches infinity, NaN and anything with the sign bit, which is 0x8000 or
    // more; a negative zero is refused too.
    if (most >= infinity || panorama.pixels[k + 3] != one) return std::nullopt;
  }
  // A normal half has an unwritten leading 1024: 0x3C00 has exponent 15 and mantissa 0, so 1024 x
  // 2^(15-25) = 1. With exponent 0 that 1024 is absent and the scale is that of exponent 1, so the
  // smallest value is 2^-24.
  const int exponent = most >> 10, mantissa = most & 1023;
  return std::ldexp(static_cast<float>(exponent ? 1024 + mantissa : mantissa), std::max(exponent, 1) - 25) *
         panorama.restore;
}

std::shared_ptr<const PhotographicEnvironment> load_photographic_environment(const fs::path& folder) {
  const fs::path manifest = folder / "environment.tdf";
  if (!fs::exists(manifest)) return nullptr;
  try {
    return std::make_shared<const PhotographicEnvironment>(read_environment(folder, manifest));
  } catch (const PackRefusal& refusal) {
    // Only refusals get this prefix. Filesystem errors, such as that of a missing image, pass
    // through with their own words and are `std::runtime_error` as well.
    throw std::runtime_error(std::string{"environment asset: "} + refusal.what());
  }
}

}  // namespace kry::render
