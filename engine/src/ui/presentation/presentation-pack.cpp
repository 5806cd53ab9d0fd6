/*
 * Finds pictures through a manifest in a folder and decodes them to opaque RGBA. Opening a pack
 * reads and checks only the manifest, first as plain text and then through the parser, and binds
 * its keys to paths; a picture is read when it is asked for. Manifest and pictures take the same
 * way through `resolve` and `read_file`. Each step that fails returns an empty result with its
 * reason in `message`, which callers pass on as it is.
 */
#include "ui/presentation/presentation-pack.h"

#include <algorithm>
#include <cstdio>
#include <fstream>
#include <set>

#include "base/ascii.h"
#include "formats/pictures/png.h"
#include "formats/tdf.h"

namespace zq::ui::frontend_renderer {
namespace {

namespace fs = std::filesystem;
namespace png = formats::png;

constexpr char manifest[] = "presentation.tdf";
constexpr u64 most_manifest = 32'768;
// The default limits serve `PresentationPack::picture` and are also the ceiling for limits that
// other callers bring.
constexpr PresentationPictureLimits largest;
constexpr std::string_view blanks = " \t\r\n";
constexpr char one_block[] = "presentation manifest requires one [presentation] block with version=1",
               not_inside[] = "picture is missing, not a regular file, or outside the presentation pack";

// Gives the manifest's key for an asset. Missions 2 to 25 of each side are counted from the first
// one, so their enumerators must follow one another without gaps: three after briefing_arm_02 is
// "briefing-arm-05".
std::string asset_key(std::size_t asset) {
  constexpr std::size_t missions = 24;
  const auto briefing = [](const char* side, std::size_t mission) {
    char key[32];
    std::snprintf(key, sizeof key, "briefing-%s-%02zu", side, mission);
    return std::string{key};
  };
  const auto first_arm = static_cast<std::size_t>(PresentationAsset::briefing_arm_02),
             first_core = static_cast<std::size_t>(PresentationAsset::briefing_core_02);
  if (asset >= first_arm && asset < first_arm + missions) return briefing("arm", asset - first_arm + 2);
  if (asset >= first_core && asset < first_core + missions) return briefing("core", asset - first_core + 2);
  switch (static_cast<PresentationAsset>(asset)) {
    case PresentationAsset::main_menu:
      return "main-menu";
    case PresentationAsset::briefing_arm_01:
      return briefing("arm", 1);
    case PresentationAsset::briefing_core_01:
      return briefing("core", 1);
    case PresentationAsset::campaign_arm_card:
      return "campaign-arm-card";
    case PresentationAsset::campaign_core_card:
      return "campaign-core-card";
    case PresentationAsset::single_player:
      return "single-player";
    case PresentationAsset::load_game:
      return "load-game";
    case PresentationAsset::skirmish:
      return "skirmish";
    case PresentationAsset::any_mission:
      return "any-mission";
    // Catches whatever has no case of its own, so a new asset needs one, or it would share this
    // key and `bind_pictures` would give the picture to the first of the two.
    default:
      return "loading";
  }
}

std::string_view trim(std::string_view text) {
  const std::size_t first = text.find_first_not_of(blanks);
  // Text of blanks alone gives an empty view; without the test, `substr` would throw for a start
  // at npos.
  return first == text.npos ? std::string_view{} : text.substr(first, text.find_last_not_of(blanks) - first + 1);
}

template <class Value = bool>
Value refuse(std::string& message, const char* why) {
  // Copies the text, so `why` may belong to a temporary that ends with the caller's statement.
  message = why;
  return Value{};
}

// --- Files, which must lie in the pack ---

bool inside(const fs::path& root, const fs::path& candidate) {
  // Compares whole steps, not letters, so "/packs/one" doesn't contain "/packs/one-more/a.png".
  // Both paths must be canonical, and the root doesn't count as inside itself.
  const auto [in_root, in_candidate] = std::mismatch(root.begin(), root.end(), candidate.begin(), candidate.end());
  return in_root == root.end() && in_candidate != candidate.end();
}

std::optional<fs::path> resolve(const fs::path& root, const fs::path& relative, std::string& message) {
  std::string steps = relative.generic_string();
  // Makes both kinds of slash part the steps on every platform; otherwise a backslash would hide
  // ".." from the test below where it is an ordinary letter.
  std::ranges::replace(steps, '\\', '/');
  const fs::path path = steps;
  // A colon is refused everywhere, because "C:a.png" has a root name on Windows but is a plain
  // file name elsewhere.
  if (path.empty() || path.is_absolute() || path.has_root_name() || steps.find(':') != steps.npos) {
    return refuse<std::optional<fs::path>>(message, "picture paths must be relative to the presentation pack");
  }
  if (std::ranges::any_of(path, [](const fs::path& step) { return step == "." || step == ".."; })) {
    return refuse<std::optional<fs::path>>(message, "picture paths cannot contain parent or current-directory steps");
  }
  std::error_code error;
  // Follows symbolic links and fails for what doesn't exist. The test for the pack has to come
  // after it, since a link within the folder may lead out of it.
  const fs::path found = fs::canonical(root / path, error);
  if (error || !inside(root, found) || !fs::is_regular_file(found, error)) {
    return refuse<std::optional<fs::path>>(message, not_inside);
  }
  return found;
}

std::optional<std::vector<u8>> read_file(const fs::path& path, u64 most, std::string& message) {
  using Bytes = std::optional<std::vector<u8>>;
  std::error_code error;
  const std::uintmax_t size = fs::file_size(path, error);
  // The size is checked before memory is taken for it, and an empty file is refused along with one
  // that is too large.
  if (error || !size || size > most) {
    return refuse<Bytes>(message, "presentation file is empty, unreadable or exceeds its byte limit");
  }
  std::vector<u8> bytes(static_cast<std::size_t>(size));
  std::ifstream stream{path, std::ios::binary};
  stream.read(reinterpret_cast<char*>(bytes.data()), static_cast<std::streamsize>(size));
  // Reading one byte further must meet the end: a file that has grown since its size was asked is
  // refused just like one that has become shorter.
  if (!stream || stream.peek() != std::ifstream::traits_type::eof()) {
    return refuse<Bytes>(message, "presentation file changed size or could not be read completely");
  }
  return bytes;
}

// --- The manifest ---

// The reader of definitions forgives much; a manifest has one block, and each key once.
bool unique_properties(std::string text, std::string& message) {
  // Works on the function's own copy, because comments are stripped in place and the parser later
  // gets the caller's text as it was.
  formats::tdf::strip_comments(text.data());
  const std::string_view all = trim(text);
  if (!all.starts_with('[')) return refuse(message, one_block);
  const std::size_t name_end = all.find(']');
  const std::string_view block = name_end == all.npos ? "" : trim(all.substr(name_end + 1));
  if (!block.starts_with('{') || !block.ends_with('}') || block.size() < 2) {
    return refuse(message, "presentation manifest has incomplete structure");
  }
  std::set<std::string> keys;
  for (std::string_view rest = trim(block.substr(1, block.size() - 2)); !rest.empty();) {
    const std::size_t equals = rest.find('='), end = rest.find(';');
    // A missing '=' is npos and so greater than `end`, which lets one test refuse both "a;" and
    // "a; b=c;". A last property without its semicolon is refused, too.
    if (end == rest.npos || equals > end) {
      return refuse(message, "presentation manifest has incomplete properties");
    }
    const std::string_view key = trim(rest.substr(0, equals));
    // Brackets or braces in a key mean that a nested block begins: after "a=b;" the text "[x]
    // {c=d;" would give the key "[x] {c".
    if (key.empty() || key.find_first_of("[]{}\r\n;") != key.npos) {
      return refuse(message, "presentation manifest has unsupported structure");
    }
    // Keys are compared in lower case, so "Loading" and "loading" are duplicates, just as
    // `bind_pictures` would take them for the same asset.
    if (!keys.insert(base::lower(key)).second) {
      return refuse(message, "presentation manifest contains a duplicate binding");
    }
    rest = trim(rest.substr(end + 1));
  }
  return true;
}

bool bind_pictures(const formats::tdf::Block& block, PresentationPack& pack, std::string& message) {
  for (u32 i = 0; i < block.property_count; ++i) {
    const formats::tdf::Property& property = block.properties[i];
    // Belongs to the manifest itself and is checked in `open`.
    if (base::same_letters(property.key, "version")) continue;
    std::size_t asset = 0;
    while (asset < pack.bindings.size() && !base::same_letters(property.key, asset_key(asset))) ++asset;
    // The search has run past the last asset, so a misspelt key fails the whole manifest and isn't
    // quietly skipped.
    if (asset == pack.bindings.size()) return refuse(message, "presentation manifest contains an unsupported binding");
    const std::string_view value = property.value;
    // Going through u8string makes the path read the bytes as UTF-8 on Windows as well, not in the
    // local code page. An empty value gives an empty path, which later counts as not bound.
    pack.bindings[asset] = fs::path{std::u8string{value.begin(), value.end()}};
  }
  return true;
}

// --- Pictures ---

std::optional<PresentationPicture> decode(std::span<const u8> file, const PresentationPictureLimits& limits,
                                          std::string& message) {
  using Picture = std::optional<PresentationPicture>;
  bool failed = false;
  png::Messages messages;
  // Errors come through this callback, which only raises the flag; it is therefore tested along
  // with the result of each reading step.
  messages.user = &failed;
  messages.error = [](void* user, const char*) { *static_cast<bool*>(user) = true; };
  png::Info info;
  if (!png::has_signature(file) || !png::read_info(file, messages, info) || failed) {
    return refuse<Picture>(message, "presentation picture has an invalid PNG header");
  }
  const bool colours = info.color_type == png::ColorType::rgb || info.color_type == png::ColorType::rgba;
  // Tested from the header, before memory is taken for the pixels. The product is formed in 64
  // bits, as two large sides could wrap in 32.
  if (!info.width || !info.height || info.width > limits.max_side || info.height > limits.max_side ||
      u64{info.width} * info.height > limits.max_pixels || info.bit_depth != 8 || !colours) {
    return refuse<Picture>(message, "presentation picture requires bounded 8-bit RGB or RGBA pixels");
  }
  const auto channels = static_cast<std::size_t>(png::channel_count(info.color_type));
  // The copying below finds pixel i at i * channels, which holds only when rows follow one another
  // without padding.
  if (png::row_bytes(info, {}) != u64{channels} * info.width) {
    return refuse<Picture>(message, "presentation picture has inconsistent row sizes");
  }
  const std::size_t pixels = std::size_t{info.width} * info.height;
  std::vector<u8> rows(pixels * channels);
  if (png::read_image(file, info, {}, messages, rows) != png::ReadResult::complete || failed) {
    return refuse<Picture>(message, "presentation picture could not be decoded completely");
  }
  // Filled with 255, so that the copy of three bytes a pixel leaves alpha opaque for RGB files,
  // too.
  PresentationPicture picture{info.width, info.height, std::vector<u8>(pixels * 4, 255)};
  for (std::size_t i = 0; i < pixels; ++i) {
    std::copy_n(&rows[i * channels], 3, &picture.pixels[i * 4]);
    // A single pixel that isn't fully opaque refuses the whole picture.
    if (channels == 4 && rows[i * 4 + 3] != 255) {
      return refuse<Picture>(message, "version 1 presentation plates must be opaque");
    }
  }
  return picture;
}

}  // namespace

std::optional<PresentationPack> PresentationPack::open(const fs::path& folder, std::string& message) {
  using Pack = std::optional<PresentationPack>;
  message.clear();
  PresentationPack pack;
  std::error_code error;
  // Must be canonical, since `inside` compares it step by step with canonical paths.
  pack.directory = fs::canonical(folder, error);
  if (error || !fs::is_directory(pack.directory, error)) {
    return refuse<Pack>(message, "presentation pack directory is unavailable");
  }
  const auto path = resolve(pack.directory, manifest, message);
  const auto bytes = path ? read_file(*path, most_manifest, message) : std::nullopt;
  if (!bytes) return std::nullopt;
  const std::string text{bytes->begin(), bytes->end()};
  // Has to come before `unique_properties`, where comments are stripped through a bare pointer,
  // for which a null byte would be the end of the text.
  if (text.find('\0') != text.npos) return refuse<Pack>(message, "presentation manifest contains a null byte");
  if (!unique_properties(text, message)) return std::nullopt;

  formats::tdf::OwnedDocument document;
  formats::tdf::ParseError problem;
  if (!document.parse(text, &problem)) return refuse<Pack>(message, formats::tdf::describe(problem).c_str());
  const formats::tdf::Block* block = formats::tdf::find_child(&document.root, "presentation");
  const char* version = formats::tdf::find_value(block, "version");
  // Besides version 1 this demands that nothing stands beside the block and that it has no blocks
  // within; the parser alone would accept both.
  if (!block || document.root.child_count != 1 || document.root.property_count || block->child_count || !version ||
      std::string_view{version} != "1") {
    return refuse<Pack>(message, one_block);
  }
  if (!bind_pictures(*block, pack, message)) return std::nullopt;
  return pack;
}

std::optional<PresentationPicture> PresentationPack::picture(PresentationAsset asset, std::string& message) const {
  message.clear();
  const auto index = static_cast<std::size_t>(asset);
  // An asset without a binding is no error: the result is empty and so is the message, by which
  // callers tell it from a failure.
  if (index >= bindings.size() || bindings[index].empty()) return std::nullopt;
  return load_presentation_picture(directory, bindings[index], message, largest);
}

std::optional<PresentationPicture> load_presentation_picture(const fs::path& root, const fs::path& relative,
                                                             std::string& message,
                                                             const PresentationPictureLimits& limits) {
  using Picture = std::optional<PresentationPicture>;
  message.clear();
  // Callers may narrow the limits but not go beyond the defaults, and 0 is refused instead of
  // meaning no limit.
  if (!limits.max_bytes || limits.max_bytes > largest.max_bytes || !limits.max_side ||
      limits.max_side > largest.max_side || !limits.max_pixels || limits.max_pixels > largest.max_pixels) {
    return refuse<Picture>(message, "presentation picture limits must be positive and within established bounds");
  }
  std::error_code error;
  // Made canonical here as well, because this function may be called with a folder that no pack
  // has resolved.
  const fs::path folder = fs::canonical(root, error);
  if (error) return refuse<Picture>(message, not_inside);
  const auto path = resolve(folder, relative, message);
  const auto file = path ? read_file(*path, limits.max_bytes, message) : std::nullopt;
  return file ? decode(*file, limits, message) : std::nullopt;
}

}  // namespace zq::ui::frontend_renderer
