#include "assets/zip/zip-stream-names.h"

#include <algorithm>

#include "assets/zip/zip.h"
#include "base/little-endian.h"
#include "base/utf8.h"

namespace zq::formats::zip::detail {
namespace {

constexpr u16 unicode_path_field = 0x7075;

// Code page 437 from byte 128 on: what names are in when nothing else is said.
constexpr std::u16string_view upper_half =
    u"ÇüéâäàåçêëèïîìÄÅÉæÆôöòûùÿÖÜ¢£¥₧ƒ"
    u"áíóúñÑªº¿⌐¬½¼¡«»░▒▓│┤╡╢╖╕╣║╗╝╜╛┐"
    u"└┴┬├─┼╞╟╚╔╩╦╠═╬╧╨╤╥╙╘╒╓╫╪┘┌█▄▌▐▀"
    u"αßΓπΣσµτΦΘΩδ∞φε∩≡±≥≤⌠⌡÷≈°∙·√ⁿ²■\u00A0";
static_assert(upper_half.size() == 128);

std::string from_code_page(std::string_view stored) {
  std::string name;
  for (const char c : stored) {
    const u8 byte = static_cast<u8>(c);
    base::append_utf8(name, byte < 128 ? byte : upper_half[byte - 128]);
  }
  return name;
}

// A version, the checksum of the name that it stands for, and the name in UTF-8.
std::optional<std::string> unicode_path(std::string_view stored, std::span<const u8> extra) {
  constexpr u64 start = 5;
  const auto field = find_extra(extra, unicode_path_field);
  if (!field || field->size() <= start || field->size() > start + longest_name || (*field)[0] != 1) return {};
  const u32 crc = crc32_of({reinterpret_cast<const u8*>(stored.data()), stored.size()});
  if (base::load<u32>(field->data() + 1) != crc) return {};
  std::string name{field->begin() + start, field->end()};
  return base::well_formed_utf8(name) ? std::optional{std::move(name)} : std::nullopt;
}

// Packers there write the bytes of the file system, and without a locale for it they don't say that it is UTF-8.
bool writes_utf8(u8 host) { return host == 3 || host == 19; }  // Unix, macOS

bool writes_backslashes(u8 host) { return host == 0 || host == 10 || host == 14; }  // MS-DOS, NTFS, VFAT

}  // namespace

std::optional<std::span<const u8>> find_extra(std::span<const u8> extra, u16 id) {
  while (extra.size() >= 4) {
    const u16 found = base::load<u16>(extra.data());
    const u64 size = base::load<u16>(extra.data() + 2);
    extra = extra.subspan(4);
    if (size > extra.size()) return {};
    if (found == id) return extra.first(size);
    extra = extra.subspan(size);
  }
  return {};
}

std::optional<std::string> decode_name(std::string_view stored, bool marked_utf8, std::span<const u8> extra, u8 host) {
  std::string name;
  if (marked_utf8) {
    if (!base::well_formed_utf8(stored)) return {};
    name = stored;
  } else {
    auto given = unicode_path(stored, extra);
    const bool as_it_stands = writes_utf8(host) && base::well_formed_utf8(stored);
    name = given ? std::move(*given) : as_it_stands ? std::string{stored} : from_code_page(stored);
  }
  if (writes_backslashes(host)) std::ranges::replace(name, '\\', '/');
  return name;
}

}  // namespace zq::formats::zip::detail
