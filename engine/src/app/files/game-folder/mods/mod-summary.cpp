/*
 * Gathers what a list of mods shows for a folder: name, version, description and a small badge.
 * The name starts as the folder's, and the profile's texts replace it where they can be read.
 * Failures end as a plain description or a missing badge, so a broken mod still gets its entry.
 * Texts and pictures come from whoever made the mod, so sizes are limited before memory is taken,
 * and texts are reduced to one line.
 */
#include "app/files/game-folder/mods/mod-summary.h"

#include <algorithm>
#include <fstream>
#include <optional>

#include "app/core/text/text-paths.h"
#include "app/files/game-folder/mods/mod-choice.h"
#include "base/ascii.h"
#include "formats/documents/mod-manifest.h"
#include "formats/pictures/png.h"
#include "ui/frontend-renderer/placement-drawing.h"

namespace zq::app {
namespace {

namespace fs = std::filesystem;
namespace png = formats::png;
namespace zqmod = formats::zqmod;

constexpr std::uintmax_t most_badge_bytes = 262'144;
// Sides in pixels: a badge with a side over 256 is refused, and one over 64 is scaled down to 64.
constexpr u32 largest_badge = 256, kept_badge = 64;

std::optional<std::vector<u8>> read_small_file(const fs::path& path, std::uintmax_t most_bytes) {
  std::error_code error;
  if (!fs::is_regular_file(path, error)) return {};
  const std::uintmax_t size = fs::file_size(path, error);
  if (error || size > most_bytes) return {};
  std::vector<u8> bytes(static_cast<std::size_t>(size));
  std::ifstream file{path, std::ios::binary};
  file.read(reinterpret_cast<char*>(bytes.data()), static_cast<std::streamsize>(size));
  // The stream fails when the file has become shorter than its size said, so a half-filled buffer
  // isn't returned.
  return file ? std::optional{std::move(bytes)} : std::nullopt;
}

// Whatever begins a new line or controls a terminal becomes a blank.
std::string one_line(std::string_view text) {
  std::string line;
  while (!text.empty()) {
    const auto lead = static_cast<u8>(text.front());
    std::size_t length = 1;
    bool blank = lead < 0x20 || lead == 0x7F;
    // In UTF-8 the control characters U+0080 to U+009F are C2 followed by 80 to 9F. Both bytes go,
    // and one blank takes their place; a stray C2 is copied.
    if (lead == 0xC2 && text.size() > 1 && static_cast<u8>(text[1]) >= 0x80 && static_cast<u8>(text[1]) <= 0x9F)
      length = 2, blank = true;
    // The line separator U+2028 and the paragraph separator U+2029, three bytes each.
    if (text.starts_with("\xE2\x80\xA8") || text.starts_with("\xE2\x80\xA9")) length = 3, blank = true;
    line += blank ? ' ' : text.front();
    text.remove_prefix(length);
  }
  return line;
}

std::string folder_name(const fs::path& folder) {
  // A path that ends in a separator has no file name: for "mods/abc/" the parent is "mods/abc",
  // which gives "abc".
  return one_line(path_to_utf8(folder.has_filename() ? folder.filename() : folder.parent_path().filename()));
}

std::optional<std::string> text_of(const zqmod::Node& document, std::string_view key) {
  const zqmod::Node* value = find_entry(document, key);
  // Numbers are accepted because a version such as 1.2 may stand there without quotes.
  if (!value || (value->kind != zqmod::NodeKind::string && value->kind != zqmod::NodeKind::number)) return {};
  return one_line(value->text);
}

// On failure the summary is left as it was. An empty name or version doesn't replace what is
// there, so the folder's name stays.
bool read_profile_texts(const fs::path& file, ModSummary& summary) {
  const auto bytes = read_small_file(file, zqmod::max_manifest_bytes);
  zqmod::Node document;
  zqmod::ReadError error;
  if (!bytes || !read_document(*bytes, document, error)) return false;
  if (const auto name = text_of(document, "name"); name && !name->empty()) summary.name = *name;
  if (const auto version = text_of(document, "version"); version && !version->empty()) summary.version = *version;
  summary.description = text_of(document, "description").value_or("");
  return true;
}

// None when two differ only in the case of their letters.
std::optional<fs::path> badge_file(const fs::path& folder) {
  std::optional<fs::path> found;
  std::error_code error;
  for (fs::directory_iterator entry{folder, error}, end; !error && entry != end; entry.increment(error)) {
    if (!base::same_letters(path_to_utf8(entry->path().filename()), "zqmod.png")) continue;
    if (found) return {};
    found = entry->path();
  }
  return error ? std::nullopt : found;
}

// Appends four bytes for each pixel, whatever the colour type. Samples must be one byte each by
// now; types without alpha become opaque.
void append_pixel(std::vector<u8>& rgba, const png::Info& info, const u8* sample) {
  const auto add = [&rgba](u8 red, u8 green, u8 blue, u8 alpha) { rgba.insert(rgba.end(), {red, green, blue, alpha}); };
  switch (info.color_type) {
    case png::ColorType::grey: {
      // Small depths are stretched to the full range: with 2 bits the most is 3, so a sample of 2
      // becomes 2 * 255 / 3 = 170.
      const u32 most = info.bit_depth < 8 ? (1u << info.bit_depth) - 1 : 255;
      const u8 grey = static_cast<u8>(std::min<u32>(sample[0], most) * 255 / most);
      return add(grey, grey, grey, 255);
    }
    case png::ColorType::grey_alpha:
      return add(sample[0], sample[0], sample[0], sample[1]);
    case png::ColorType::palette: {
      // An index past the palette's end gets a default colour instead of reading beyond it.
      const png::Rgb colour = sample[0] < info.palette_size ? info.palette[sample[0]] : png::Rgb{};
      return add(colour.red, colour.green, colour.blue, 255);
    }
    default:
      return add(sample[0], sample[1], sample[2], info.color_type == png::ColorType::rgba ? sample[3] : u8{255});
  }
}

ModBadge scaled_down(ModBadge badge) {
  const u32 longest = std::max(badge.width, badge.height);
  if (longest <= kept_badge) return badge;
  // Rounds to the nearest and keeps at least one pixel: 200 x 100 becomes 64 x 32, while the short
  // side of 256 x 1 would come out as 0 and is raised to 1.
  const auto side = [longest](u32 length) { return std::max((length * kept_badge + longest / 2) / longest, 1u); };
  ModBadge smaller{side(badge.width), side(badge.height), {}};
  for (const u32 pixel :
       ui::frontend_renderer::resample_picture({badge.width, badge.height, badge.rgba}, smaller.width, smaller.height))
    for (const int shift : {0, 8, 16, 24}) smaller.rgba.push_back(static_cast<u8>(pixel >> shift));
  return smaller;
}

}  // namespace

// An empty badge stands for a failure of whatever kind. The PNG reader reports errors through the
// callback too, so the flag is checked next to each result.
ModBadge read_mod_badge(std::span<const u8> file) {
  if (file.size() > most_badge_bytes || !png::has_signature(file)) return {};
  bool failed = false;
  const png::Messages messages{.user = &failed,
                               .error = [](void* flag, const char*) { *static_cast<bool*>(flag) = true; }};
  png::Info info;
  if (!png::read_info(file, messages, info) || failed) return {};
  const png::Header header = header_of(info, messages);
  // Comes before the buffer is sized: with 256 x 256 pixels and four channels it takes 262,144
  // bytes at most.
  if (!header.width || !header.height || header.width > largest_badge || header.height > largest_badge ||
      (info.color_type == png::ColorType::palette && !info.palette_size))
    return {};
  constexpr png::Transforms to_bytes{.reduce_16 = true, .widen_small = true};
  const auto channels = static_cast<std::size_t>(png::channel_count(info.color_type));
  const std::size_t samples = std::size_t{header.width} * header.height * channels;
  // The buffer holds one byte for each sample, so the reader's own idea of a row must agree with
  // that before it writes there.
  if (row_bytes(header, to_bytes) * header.height != samples) return {};
  std::vector<u8> pixels(samples);
  if (read_image(file, info, to_bytes, messages, pixels) == png::ReadResult::failed || failed) return {};

  ModBadge badge{header.width, header.height, {}};
  badge.rgba.reserve(samples / channels * 4);
  for (std::size_t i = 0; i < samples; i += channels) append_pixel(badge.rgba, info, &pixels[i]);
  return scaled_down(std::move(badge));
}

ModSummary read_mod_summary(const fs::path& folder) {
  ModSummary summary;
  summary.name = folder_name(folder);
  std::error_code error;
  // Opened just to see whether it can be listed, which gives an unreadable folder its own
  // description.
  if (fs::directory_iterator{folder, error}; error) {
    summary.description = "The folder cannot be read";
    return summary;
  }
  std::string message;
  const std::optional<fs::path> profile = find_mod_profile(folder, message);
  // A message means that a profile is there but unclear, for instance two files differing in case.
  // That counts as having one, so the text below says it can't be read, not that it's absent.
  summary.has_profile = profile || !message.empty();
  if (!summary.has_profile) {
    summary.description = "No zqmod.yaml present";
  } else if (!profile || !read_profile_texts(*profile, summary)) {
    summary.description = "The zqmod.yaml cannot be read";
  }
  // Doesn't depend on the profile: a mod whose profile is missing or broken can still show its
  // badge.
  if (const auto badge = badge_file(folder)) {
    if (const auto bytes = read_small_file(*badge, most_badge_bytes)) summary.badge = read_mod_badge(*bytes);
  }
  return summary;
}

}  // namespace zq::app
