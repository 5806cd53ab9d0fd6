// Zip stream names: what the names in an archive mean, whatever program wrote it.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "base/numbers.h"

namespace zq::formats::zip::detail {

constexpr u16 zip64_field = 1;

// The first extra field with this id.
std::optional<std::span<const u8>> find_extra(std::span<const u8> extra, u16 id);

// UTF-8 with "/"; nothing when the name is marked as UTF-8 and isn't.
std::optional<std::string> decode_name(std::string_view stored, bool marked_utf8, std::span<const u8> extra, u8 host);

}  // namespace zq::formats::zip::detail
