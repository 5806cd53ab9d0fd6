// Bank image: a save bank as the bytes of a file, and as a text that people can read.
#pragma once

#include <filesystem>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/numbers.h"

namespace zq::data::persist {

struct Bank;

// Empty for a bank without accounts, and for one that is too large. With `pack` accounts are packed where that helps.
std::vector<u8> bank_write_image(const Bank& bank, std::string_view description, bool pack);

// What an image must be and what of it is wanted.
struct ImageFilter {
  std::optional<std::string_view> description;  // as it was written with
  std::optional<std::string_view> account;      // only this one
};
// Fills the bank, and answers why it could not; empty when it could.
std::string bank_read_image(Bank& bank, std::span<const u8> image, const ImageFilter& filter);

// The old file stays when the new one cannot be written. The audit goes beside it, with the ending ".cpa", if it can.
bool bank_write_file(const Bank& bank, const std::filesystem::path& path, std::string_view description,
                     bool audit = false);
std::string bank_read_file(Bank& bank, const std::filesystem::path& path, const ImageFilter& filter);

std::string bank_format_audit(const Bank& bank);

}  // namespace zq::data::persist
