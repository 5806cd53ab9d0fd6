/*
 * Decides from names alone which paths are accepted and what they are: archives, game resources or
 * music tracks. Paths are text with forward slashes, and the tests of kind work on the last name
 * or the first folder in lower case. The safety tests look at every component and refuse names
 * that Windows would treat specially. Nothing here touches the disk.
 */
#include "content/content-names.h"

#include <algorithm>
#include <charconv>
#include <initializer_list>
#include <stdexcept>

#include "base/ascii.h"
#include "base/text-paths.h"
#include "base/utf8.h"

namespace kry::content {
namespace {

using zq::base::lower;

constexpr std::size_t longest_path = 4096, longest_name = 32'767;
constexpr unsigned first_track = 2, last_track = 99;  // the disc's first track holds data

bool one_of(std::string_view text, std::initializer_list<std::string_view> all) {
  return std::ranges::find(all, text) != all.end();
}

// Without a slash, rfind gives npos, and adding 1 wraps to 0, so the whole path is the name.
std::string_view last_name(std::string_view path) { return path.substr(path.rfind('/') + 1); }

// In a folder "music", or in the one that is being read.
bool among_music(std::string_view path) {
  const std::size_t slash = path.rfind('/');
  return slash == path.npos || lower(last_name(path.substr(0, slash))) == "music";
}

bool forbidden(char c) {
  // The cast keeps the bytes of UTF-8 letters, which may be negative as char, from passing for
  // control characters.
  return static_cast<unsigned char>(c) < 0x20 || std::string_view{"\"*/:<>?\\|\x7F"}.find(c) != std::string_view::npos;
}

bool names_device(std::string_view name) {
  // Windows takes a device name for the device even with an extension, so "CON .txt" is cut to
  // "con" before the comparison.
  std::string stem = lower(name.substr(0, name.find('.')));
  stem.erase(stem.find_last_not_of(' ') + 1);
  if (one_of(stem, {"con", "prn", "aux", "nul", "conin$", "conout$"})) return true;
  if (!stem.starts_with("com") && !stem.starts_with("lpt")) return false;
  const std::string_view number = std::string_view{stem}.substr(3);
  return (number.size() == 1 && number[0] >= '0' && number[0] <= '9') || one_of(number, {"¹", "²", "³"});
}

}  // namespace

std::string path_text(const std::filesystem::path& path) { return zq::base::path_to_utf8(path); }

std::string path_generic(const std::filesystem::path& path) {
  const std::u8string text = path.generic_u8string();
  return {text.begin(), text.end()};
}

std::string extension_of(std::string_view path) {
  const std::string_view name = last_name(path);
  const std::size_t dot = name.rfind('.');
  // A dot at the front begins a hidden name, not an extension.
  return dot == name.npos || dot == 0 ? std::string{} : lower(name.substr(dot));
}

bool safe_component(std::string_view name) {
  return !name.empty() && name.size() <= longest_name && !name.ends_with(' ') && !name.ends_with('.') &&
         std::ranges::none_of(name, forbidden) && !names_device(name);
}

bool safe_relative_path(std::string_view path) {
  if (path.size() > longest_path) return false;
  // The end itself is still visited, so that "a/" yields an empty last name and is refused, as is
  // an empty path.
  for (std::size_t start = 0; start <= path.size();) {
    const std::size_t end = std::min(path.find('/', start), path.size());
    const std::string_view name = path.substr(start, end - start);
    if (name.starts_with('.') || !safe_component(name)) return false;
    start = end + 1;
  }
  // Bad encoding throws instead of answering false, and the message shows the name up to the first
  // bad byte.
  if (zq::base::well_formed_utf8(path)) return true;
  throw std::runtime_error("A name is not in UTF-8: " + std::string{path.substr(0, zq::base::find_invalid_utf8(path))} +
                           "…");
}

bool archive_extension(std::string_view path) { return one_of(extension_of(path), {".hpi", ".vmx", ".ufo", ".gp3"}); }

bool aiff_extension(std::string_view path) { return one_of(extension_of(path), {".aif", ".aiff"}); }

bool resource_path(std::string_view path) {
  const std::size_t slash = path.find('/');
  return slash != path.npos &&
         one_of(lower(path.substr(0, slash)),
                {"ai", "anims", "bitmaps", "camps", "data", "download", "features", "fonts", "gamedata", "guis", "maps",
                 "objects3d", "palettes", "scripts", "sounds", "textures", "unitpics", "units", "weapons"}) &&
         !one_of(extension_of(path), {".sh", ".exe", ".dll", ".com", ".bat", ".msi", ".cab", ".lnk"});
}

bool music_kinds(std::string_view path) {
  return among_music(path) && lower(last_name(path)) == "replacement-kinds.txt";
}

std::optional<std::string> music_target(std::string_view path) {
  const std::string extension = extension_of(path);
  if (!aiff_extension(path) && !one_of(extension, {".wav", ".flac", ".mp3", ".ogg"})) return {};
  if (!among_music(path)) return {};

  const std::string stem = lower(last_name(path.substr(0, path.size() - extension.size())));
  const std::size_t digits = stem.find_first_of("0123456789");
  if (digits == stem.npos || !one_of(stem.substr(0, digits), {"", "track", "track ", "audio track "})) return {};
  unsigned track = 0;  // stays that when the number is too large
  // Reading stops at the first character after the digits. As stem ends with a null, rest can be
  // compared as text.
  const char* rest = std::from_chars(stem.data() + digits, stem.data() + stem.size(), track).ptr;
  if (track < first_track || track > last_track || !one_of(rest, {"", " audio track"})) return {};
  // "Music/Track 07.aiff" becomes "music/7.wav": leading zeros go, and AIFF takes the extension of
  // what aiff_to_wave makes of it.
  return "music/" + std::to_string(track) + (aiff_extension(path) ? ".wav" : extension);
}

}  // namespace kry::content
